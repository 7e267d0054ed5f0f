#pragma once

#include "yol/ZAQCore/ConvertibleObject.h"

#include <string>

namespace yol {

// A comment's heading, which the contents list, and its text with the markup that is harmless. In XML a heading begins
// a section that lasts until the next heading of its level.
struct CommentConverter : StateConverterIF {
    void convert(DataConversionInfo& info) override;
};

// The value of "src" for a picture file: a published report gets a copy of it. Empty when it is left out.
std::string pictureSource(const std::string& file, DataConversionInfo& info);
// An element of an XML report that holds markup.
std::string xmlText(const std::string& name, const std::string& html);

} // namespace yol
