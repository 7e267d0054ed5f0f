#include "Corvane/src/streamlines/StreamlinesArea.h"

#include "Corvane/src/streamlines/StreamlineCalcFunc.h"
#include "Corvane/src/streamlines/StreamlineZAQObject.h"
#include "yol/DynamicLoader/Calculations.h"

namespace yol {

void registerStreamlines() {
    StreamlineZAQObject::registerBaseType();
    Calculations::add("StreamlineCalcFunc", new StreamlineCalcFunc);
}

} // namespace yol
