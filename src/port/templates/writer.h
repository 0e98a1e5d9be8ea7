// From an image to its text form: the lines of a template, each with the value that the image holds.
#pragma once
#include "port/templates/data_file.h"

struct TemplateText {
    std::string text;
    const TemplateLine* invalid = nullptr;  // where it ended early: no field, bad bounds, or beyond the image
};
TemplateText text_of(const Template& layout, base::Bytes image);

// Saves a region by a hexadecimal template; `caller` stands before the lines of the log. The file is written
// whole or not at all. 0; kFileOpenFailed for either file; kTemplateAborted.
constexpr int kTemplateAborted = 11;
int save_by_template(const char* caller, const Template& layout, base::Bytes image, const std::string& file);
int WriteMpiBufferToFile(base::Bytes image, const DataFile& layout, const std::string& file);
