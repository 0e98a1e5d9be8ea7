#include "iscsimgr/dumps/dump_file.h"

#include <utility>

#include "base/file.h"
#include "iscsimgr/ground/trace.h"

namespace iscsi {

DumpFile::DumpFile(std::string name) : path(std::move(name)), file_(path, base::file::kOnlyForUs) {}

Status DumpFile::write(base::Bytes data) { return written(file_.write(data)); }
Status DumpFile::close() { return written(file_.commit()); }

Status DumpFile::break_off(Status reason) {
    file_.commit_if_first();
    return reason;
}

Status DumpFile::written(bool done) const {
    return done ? ISCSI_OK : FAIL(ISCSI_FILE_ERROR, kErrors, "Error writing %s !\n", path.c_str());
}

}  // namespace iscsi
