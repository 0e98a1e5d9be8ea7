#include "nicmgr/api/flash/image_source.h"

#include <unistd.h>

#include <filesystem>

#include "base/file.h"
#include "nicmgr/ground/trace.h"

ImageSource::ImageSource(const char* path) : path_(path), read_(base::file::read(path)) {
    has_bytes_ = read_.has_value();
    has_file_ = !has_bytes_ || std::filesystem::is_regular_file(path);  // nothing else can be read again
    if (!has_bytes_) return;
    bytes_ = *read_;
    LOG_DEBUG("buffered %zu bytes from image [%s]", bytes_.size(), path);
}

ImageSource::~ImageSource() {
    if (temporary_) ::unlink(path_.c_str());
}

CNA_STATUS ImageSource::need_bytes() const {
    if (has_bytes_) return CNA_STATUS_OK;
    LOG_ERROR("unable to open file [%s]", path_.c_str());
    return CNA_STATUS_FILE_ACCESS;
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
