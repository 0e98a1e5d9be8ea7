// A file that a dump is streamed into, under a name that the caller has given.
#pragma once
#include <string>

#include "base/bytes.h"
#include "iscsimgr/ground/status.h"

namespace iscsi {

class DumpFile {
  public:
    enum Readers { kAnybody, kOwnerOnly };  // the latter also when the file was there before

    explicit DumpFile(std::string path, Readers readers = kAnybody);  // creates it, or makes it empty
    ~DumpFile();
    DumpFile(const DumpFile&) = delete;
    DumpFile& operator=(const DumpFile&) = delete;
    explicit operator bool() const { return descriptor_ >= 0; }

    // ISCSI_FILE_ERROR when not all has reached the file.
    Status write(base::Bytes data);
    Status close();

    void discard();  // a device or a pipe stays

    const std::string path;

  private:
    int descriptor_;
    bool regular_ = false;
};

}  // namespace iscsi
