#include "nicmgr/api/flash/image_source.h"

#include <unistd.h>

#include "base/file.h"
#include "nicmgr/ground/trace.h"

ImageSource::~ImageSource() {
    if (temporary_) ::unlink(path_.c_str());
}

CNA_STATUS ImageSource::need_bytes() {
    if (has_bytes_) return CNA_STATUS_OK;
    auto content = base::file::read(path_);
    if (!content) {
        LOG_ERROR("unable to open file [%s]", path_.c_str());
        return CNA_STATUS_FILE_ACCESS;
    }
    bytes_ = read_ = std::move(*content);
    has_bytes_ = true;
    LOG_DEBUG("buffered %zu bytes from image [%s]", bytes_.size(), path_.c_str());
    return CNA_STATUS_OK;
}

CNA_STATUS ImageSource::need_file() {
    if (has_file_) return CNA_STATUS_OK;
    const std::optional<std::string> written = base::file::write_temporary("/tmp/nicimage", bytes_);
    has_file_ = temporary_ = written.has_value();
    path_ = written.value_or("/tmp/nicimage");
    if (has_file_) return CNA_STATUS_OK;
    LOG_ERROR("unable to write the image to [%s]", path_.c_str());
    return CNA_STATUS_FILE_ACCESS;
}
