#pragma once

#include "yol/ZAQCore/ConvertibleObject.h"

namespace yol {

// Logos, title, author, date and the place of the contents.
struct TitlePageConverter : StateConverterIF {
    void convert(DataConversionInfo& info) override;
};

} // namespace yol
