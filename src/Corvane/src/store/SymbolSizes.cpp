/*
 * Works out two factors for the size of symbols from the ranges of the coordinate variables and
 * writes them as text to the symbol control object. The first is a twentieth of the largest extent
 * among X, Y and Z, or 0 while one of them has no range. The second is made from the first and the
 * range of Theta.
 */
#include "Corvane/src/store/SymbolSizes.h"

#include "yol/Units/Quantity.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

constexpr double symbolPart = 0.05;

float getExtent(const ZAQObject& variable) {
    return static_cast<float>(Quantity(variable.getValue("VarMax")).convertToBase().getVal() -
                              Quantity(variable.getValue("VarMin")).convertToBase().getVal());
}

float getLargestExtent() {
    float largest = 0;
    for (const char* axis : {"X", "Y", "Z"}) {
        const ZAQObject* variable = ObjectDB::instance()->getObjectByPath(std::string("/SCALAR VARIABLE:") + axis);
        if (!variable || variable->getValue("VarMax").empty()) // no case shows anything yet
            return 0;
        largest = std::max(largest, getExtent(*variable));
    }
    return largest;
}

float getTurboFactor(float factor) {
    const ZAQObject* theta = ObjectDB::instance()->getObjectByPath("/SCALAR VARIABLE:Theta");
    if (!theta || factor == 0)
        return 1;
    const float extent = theta->getValue("VarMax").empty() ? 0 : getExtent(*theta);
    // Comes to the ratio of both extents: with a largest extent of 2 the factor is 0.1, and a
    // Theta extent of 6 gives 6 * 0.05 / 0.1 = 3. A zero on either side gives 1.
    return extent == 0 ? 1 : static_cast<float>(extent * symbolPart / factor);
}

} // namespace

void updateSymbolSizeConversionFactors() {
    ZAQObject* control = ObjectDB::instance()->getObjectByPath("/SYMBOL CONTROL");
    if (!control)
        return;
    const float factor = static_cast<float>(symbolPart * getLargestExtent());
    control->setValue("Symbol Size Conversion Factor", StringUtilities::toString(factor, "%12g"));
    control->setValue("MTS Symbol Size Conversion Factor", StringUtilities::toString(getTurboFactor(factor), "%12g"));
}

} // namespace yol
