// The image of an update. A host gives a file or bytes; some routes need the other. The file is read before
// anybody waits for the adapter: it may be a pipe, or lie on a server that does not answer.
#pragma once
#include <optional>
#include <string>
#include <vector>

#include "base/bytes.h"
#include "nicmgr/types.h"

class ImageSource {
  public:
    explicit ImageSource(const char* path);
    explicit ImageSource(base::Bytes content) : bytes_(content), has_bytes_(true), has_file_(false) {}
    ~ImageSource();
    ImageSource(const ImageSource&) = delete;
    ImageSource& operator=(const ImageSource&) = delete;

    CNA_STATUS need_bytes() const;
    CNA_STATUS need_file();  // a private one, which goes with this object

    base::Bytes bytes() const { return bytes_; }
    std::optional<base::Bytes> read_bytes() const {
        return has_bytes_ ? std::optional(bytes_) : std::nullopt;
    }
    const std::string& path() const { return path_; }

  private:
    std::string path_ = "BUFFER";  // in messages, while there is no file
    std::optional<std::vector<u8>> read_;
    base::Bytes bytes_;
    bool has_bytes_, has_file_, temporary_ = false;
};
