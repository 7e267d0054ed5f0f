#include "yol/GeometricZAQ/InCase.h"

#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ObjectNames.h"

namespace yol {

const InCase* InCase::current_ = nullptr;
InCase::HasOwnTimes InCase::hasOwnTimes_ = nullptr;

static std::string findCasesOfNumbers(const std::string& casePath, InCase::HasOwnTimes hasOwnTimes) {
    const std::string own = getActiveCasePath();
    if (casePath.empty() || own.empty() || !hasOwnTimes)
        return OwnCases::getNames();
    const std::string name = ZAQPath(casePath).getLastName();
    return casePath == own || hasOwnTimes(name, ZAQPath(own).getLastName()) ? name : OwnCases::getNames();
}

InCase::InCase(const GeometricZAQObject& object, const std::string& casePath)
    : object_(object), casePath_(casePath), ownCases_(findCasesOfNumbers(casePath, hasOwnTimes_)), outer_(current_) {
    current_ = this;
}

std::string InCase::find(const GeometricZAQObject& object) {
    for (const InCase* each = current_; each; each = each->outer_)
        if (&each->object_ == &object)
            return each->casePath_;
    return "";
}

} // namespace yol
