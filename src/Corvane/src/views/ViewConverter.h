#pragma once

#include "yol/ZAQCore/ConvertibleObject.h"

namespace yol {

// A view as a numbered figure of a report: prints it among the report's resources, as a picture and on request as a
// scene that can be turned, and writes the text that shows it. The view stays in viewport 1.
struct ViewConverter : StateConverterIF {
    void convert(DataConversionInfo& info) override;
};

} // namespace yol
