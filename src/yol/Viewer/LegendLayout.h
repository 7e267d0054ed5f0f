#pragma once

#include "ogl/proto/Records.h"

namespace yol {

class ColourMap;
struct LegendSpec;

// The drawing of a legend: bar, outline, ticks and texts.
LabelRecord layOutLegend(const LegendSpec& legend, const ColourMap& colourMap);

} // namespace yol
