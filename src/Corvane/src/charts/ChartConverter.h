#pragma once

#include "yol/ZAQCore/ConvertibleObject.h"

namespace yol {

// A chart in a report: its picture among the report's files, and the HTML, text or XML that names it.
class ChartConverter : public StateConverterIF {
  public:
    void convert(DataConversionInfo&) override;
};

} // namespace yol
