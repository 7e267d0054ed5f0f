/*
 * Supplies defaults so that a concrete model need only answer for an object path with a parameter
 * name. Calls with a path alone are split and passed to the virtual overloads that take a name,
 * and so reach the derived class.
 */
#include "yol/AbstractDataModels/TreeAndLeafReadModel.h"

#include "yol/Utilities/StringUtilities.h"

namespace yol {

namespace {

// For the components a, b, c this is c, and the parent object is a, b. The path must have at least
// one component.
std::string parameterOf(const ZAQPath& path) {
    return path.getComponent(path.size() - 1);
}

} // namespace

bool TreeAndLeafReadModel::hasParameter(const ZAQPath& path) {
    return hasParameter(path.getParentObject(), parameterOf(path));
}

std::string TreeAndLeafReadModel::getParameterValue(const ZAQPath& path) {
    return getParameterValue(path.getParentObject(), parameterOf(path));
}

void TreeAndLeafReadModel::getParamValueAsList(const ZAQPath& path, Names& out) {
    getParamValueAsList(path.getParentObject(), parameterOf(path), out);
}

void TreeAndLeafReadModel::getParamValueAsList(const ZAQPath& path, const std::string& name, Names& out) {
    // Built on getParameterValue(), so a model that overrides only that gets matching lists.
    // Entries already in `out` stay.
    const Names items = StringUtilities::splitValue(getParameterValue(path, name));
    out.insert(out.end(), items.begin(), items.end());
}

void TreeAndLeafReadModel::intToExtObjectPaths(PathIterator first, PathIterator last, Paths& out) {
    out.insert(out.end(), first, last);
}

void TreeAndLeafReadModel::extToIntObjectPaths(PathIterator first, PathIterator last, Paths& out) {
    out.insert(out.end(), first, last);
}

} // namespace yol
