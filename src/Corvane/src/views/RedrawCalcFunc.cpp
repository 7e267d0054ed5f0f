#include "Corvane/src/views/RedrawCalcFunc.h"

#include "yol/GeometricZAQ/ViewerClient.h"

namespace yol {

void RedrawCalcFunc::operator()(ZAQObject*, const std::string&) {
    ViewerClient().redrawAll();
}

} // namespace yol
