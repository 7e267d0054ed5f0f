/*
 * Brings the variable objects of one owner in line with the list of variables it now has. Owners
 * stand as a list of paths in each object, so several can share a variable. First the owner is
 * taken off variables that have left the list, then each entry is created or updated with the
 * owner's path.
 */
#include "Corvane/src/variables/RelatedVariables.h"

#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/Error/SystemMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

namespace {

void giveUpOthers(const std::string& owner, const std::vector<trovdi::DIVariableInfo>& kept) {
    for (const std::string& path : ObjectDB::instance()->getAllObjectPathsByCategory("variable")) {
        ZAQObject* variable = ObjectDB::instance()->getObjectByPath(path);
        std::string owners = variable ? variable->getValue("Related Object") : "";
        // Variables of the user stay untouched, even when they name this owner and aren't in the
        // list.
        if (!StringUtilities::isInList(owners, owner) || variable->isA("user-variable"))
            continue;
        // A component is judged by the vector it is taken from, so it stays as long as that vector
        // is in the list, which needn't name the component.
        const bool isComponent = variable->getValue("Recipe") == "Vector Component";
        const std::string name = isComponent ? variable->getValue("Variable") : variable->getName();
        if (std::ranges::find(kept, name, &trovdi::DIVariableInfo::name) != kept.end())
            continue;
        // With owners A and B, giving up A leaves the variable to B; it is deleted only when B
        // gives it up as well.
        StringUtilities::removeFromList(owners, owner);
        if (owners.empty())
            ObjectDB::instance()->deleteObject(path);
        else
            variable->setValue("Related Object", owners);
    }
}

} // namespace

void setRelatedVariables(const ZAQObject& owner, const std::vector<trovdi::DIVariableInfo>& variables) {
    giveUpOthers(owner.getPath(), variables);
    std::set<std::string> made; // the cases of one object may each bring the same variable
    for (const trovdi::DIVariableInfo& info : variables) {
        const VariableZAQObject* known = VariableUtilities::findVariableObject(info.name);
        // Type 1 is a scalar, any other a vector. A conflict ends the call by an exception, with
        // the removals and the entries before it already done.
        if (known && known->getType() != (info.type == 1 ? "SCALAR VARIABLE" : "VECTOR VARIABLE"))
            throw internal::error(
                SystemMsg("Variable %1 already exists with different type than expected.").arg(info.name));
        std::string others = known ? known->getValue("Related Object") : "";
        StringUtilities::removeFromList(others, owner.getPath());
        // Settings are replaced only at the first entry of a name, and only if no other owner has
        // the variable. The insertion stands left of the "or" so that the name is noted in either
        // case.
        VariableUtilities::createVariableZAQObject(info,
                                                   {.keepsSettings = !made.insert(info.name).second || !others.empty(),
                                                    .canBeOverwritten = false,
                                                    .relatedObject = owner.getPath(),
                                                    .isLocal = true});
    }
}

// The units serve only to find the dimensions; min and max are stored as given, without
// conversion.
trovdi::DIVariableInfo describeVariable(const std::string& name, const std::string& group, const std::string& units,
                                        float min, float max) {
    trovdi::DIVariableInfo info;
    info.name = name;
    info.group = group;
    const UnitDimensions dimensions = UnitsConverter::instance().dimsFromUnits(units);
    for (int quantity = 0; quantity < UnitDimensions::count; ++quantity)
        info.dimensions[quantity] = dimensions.getValue(quantity);
    info.ranges.min = min;
    info.ranges.max = max;
    return info;
}

} // namespace yol
