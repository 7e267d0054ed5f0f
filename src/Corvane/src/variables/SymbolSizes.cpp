/*
 * Registers two result parameters whose callbacks work out symbol sizes from the ranges of the
 * coordinate variables. Both rest on getSizeOfOne(), the length of a symbol of size 1, and the
 * turbo factor compares the same share of the Theta range with it.
 */
#include "Corvane/src/variables/SymbolSizes.h"

#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/Reads.h"
#include "yol/ZAQCore/ResultParameters.h"

namespace yol {

namespace {

constexpr double symbolPart = 0.05;

// A figure keeps the sizes that it was made with.
float getExtent(const char* variable) {
    VariableZAQObject* object = VariableUtilities::findVariableObject(variable);
    const ViewZAQObject* figure = ViewportManagerZAQObject::getShownFigure();
    const VariableZAQObject::Range range =
        object ? object->getRange(false, figure ? Reads::findCasesOf(*figure) : "") : VariableZAQObject::Range();
    // A variable that is missing or has no known range counts as 0, so the largest of the other
    // extents decides.
    return range.isKnown() ? range.max - range.min : 0;
}

float getSizeOfOne() {
    return static_cast<float>(symbolPart * std::max({getExtent("X"), getExtent("Y"), getExtent("Z")}));
}

std::string findFactor(const ZAQObject&, const std::string&) {
    return StringUtilities::toString(getSizeOfOne(), "%12g");
}

std::string findTurboFactor(const ZAQObject&, const std::string&) {
    // With a largest extent of 4 a symbol of size 1 is 0.2 long, and a Theta range of 6 gives 6 *
    // 0.05 / 0.2 = 1.5. If either extent is 0 the factor is 1, which also keeps the division from
    // zero.
    const float extent = getExtent("Theta"), size = extent == 0 ? 0 : getSizeOfOne();
    return StringUtilities::toString(size == 0 ? 1.f : static_cast<float>(extent * symbolPart / size), "%12g");
}

} // namespace

void defineSymbolSizes() {
    ResultParameters::define("Symbol Size Conversion Factor", findFactor);
    ResultParameters::define("MTS Symbol Size Conversion Factor", findTurboFactor);
}

} // namespace yol
