// A file that a dump is streamed into, under a name that the caller has given. An earlier file of that name
// gives way only to a whole dump. Nobody else can read it: an adapter's memory holds the CHAP secrets.
#pragma once
#include <string>

#include "base/replacement.h"
#include "iscsimgr/ground/status.h"

namespace iscsi {

class DumpFile {
  public:
    explicit DumpFile(std::string path);
    explicit operator bool() const { return static_cast<bool>(file_); }

    // ISCSI_FILE_ERROR when not all has reached the file.
    Status write(base::Bytes data);
    Status close();

    Status break_off(Status reason);  // the start of a dump is still of use to support

    const std::string path;

  private:
    Status written(bool done) const;

    base::file::Replacement file_;
};

}  // namespace iscsi
