#include "yol/GeometricZAQ/InCase.h"

#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ObjectNames.h"

namespace yol {

const InCase* InCase::current_ = nullptr;
InCase::StandsStill InCase::standsStill_ = nullptr;

static std::string findCasesOfNumbers(const std::string& casePath, InCase::StandsStill standsStill) {
    const std::string own = getActiveCasePath();
    if (casePath.empty() || own.empty() || !standsStill)
        return OwnCases::getNames();
    const std::string name = ZAQPath(casePath).getLastName();
    return casePath == own || standsStill(ZAQPath(own).getLastName(), name) ? name : OwnCases::getNames();
}

InCase::InCase(const GeometricZAQObject& object, const std::string& casePath)
    : object_(object), casePath_(casePath), ownCases_(findCasesOfNumbers(casePath, standsStill_)), outer_(current_) {
    current_ = this;
}

std::string InCase::find(const GeometricZAQObject& object) {
    for (const InCase* each = current_; each; each = each->outer_)
        if (&each->object_ == &object)
            return each->casePath_;
    return "";
}

} // namespace yol
