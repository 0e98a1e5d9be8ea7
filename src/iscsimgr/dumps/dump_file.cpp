#include "iscsimgr/dumps/dump_file.h"

#include <fcntl.h>
#include <sys/stat.h>
#include <unistd.h>

#include <cerrno>
#include <utility>

#include "iscsimgr/ground/trace.h"

namespace iscsi {

DumpFile::DumpFile(std::string name, Readers readers)
    : path(std::move(name)),
      descriptor_(::open(path.c_str(), O_WRONLY | O_CREAT | O_TRUNC | O_CLOEXEC,
                         readers == kOwnerOnly ? 0600 : 0666)) {
    struct stat facts {};
    regular_ = *this && ::fstat(descriptor_, &facts) == 0 && S_ISREG(facts.st_mode);
    if (regular_ && readers == kOwnerOnly && (facts.st_mode & 077) && ::fchmod(descriptor_, 0600) != 0)
        close();
}

DumpFile::~DumpFile() { close(); }

Status DumpFile::write(base::Bytes data) {
    while (!data.empty()) {
        const ssize_t written = ::write(descriptor_, data.data(), data.size());
        if (written > 0)
            data = data.subspan(static_cast<std::size_t>(written));
        else if (written == 0 || errno != EINTR)
            return FAIL(ISCSI_FILE_ERROR, kErrors, "Error writing %s !\n", path.c_str());
    }
    return ISCSI_OK;
}

Status DumpFile::close() {
    if (!*this || ::close(std::exchange(descriptor_, -1)) == 0) return ISCSI_OK;
    return FAIL(ISCSI_FILE_ERROR, kErrors, "Error writing %s !\n", path.c_str());
}

void DumpFile::discard() {
    close();
    if (regular_) ::unlink(path.c_str());
}

}  // namespace iscsi
