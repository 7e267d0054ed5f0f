#include "Corvane/src/streamlines/StreamlinesArea.h"

#include "Corvane/src/streamlines/StreamlineCalcFunc.h"
#include "Corvane/src/streamlines/StreamlineZAQObject.h"
#include "yol/DynamicLoader/SharedLibrary.h"

namespace yol {

void registerStreamlines() {
    StreamlineZAQObject::registerBaseType();
    SharedLibrary::registerModule("StreamlineCalcFunc", new StreamlineCalcFunc);
}

} // namespace yol
