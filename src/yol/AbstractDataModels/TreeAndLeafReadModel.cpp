#include "yol/AbstractDataModels/TreeAndLeafReadModel.h"

#include "yol/Utilities/StringUtilities.h"

namespace yol {

namespace {

std::string parameterOf(const ZAQPath& path) {
    return path.getComponent(path.size() - 1);
}

} // namespace

void TreeAndLeafReadModel::getChildObjectPathsByType(const ZAQPath& path, const std::string& type, Paths& out) {
    Paths children;
    getChildObjectPaths(path, children);
    std::copy_if(children.begin(), children.end(), std::back_inserter(out),
                 [&](const ZAQPath& child) { return child.getLastType() == type; });
}

void TreeAndLeafReadModel::getChildObjectNamesByType(const ZAQPath& path, const std::string& type, Names& out) {
    Paths children;
    getChildObjectPathsByType(path, type, children);
    for (const ZAQPath& child : children)
        out.push_back(child.getLastName());
}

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
    const Names items = StringUtilities::splitValue(getParameterValue(path, name));
    out.insert(out.end(), items.begin(), items.end());
}

void TreeAndLeafReadModel::intToExtObjectPaths(PathIterator first, PathIterator last, Paths& out) {
    out.insert(out.end(), first, last);
}

void TreeAndLeafReadModel::extToIntObjectPaths(PathIterator first, PathIterator last, Paths& out) {
    out.insert(out.end(), first, last);
}

template <class Call>
void TreeAndLeafReadModel::tellObservers(Call call) {
    const auto attachedNow = observers_;
    for (TreeModelObserver* observer : attachedNow)
        if (std::find(observers_.begin(), observers_.end(), observer) != observers_.end())
            call(*observer);
}

TreeAndLeafReadModel::~TreeAndLeafReadModel() {
    tellObservers([&](TreeModelObserver& observer) { observer.onTreeModelDestroyed(this); });
}

void TreeAndLeafReadModel::attach(TreeModelObserver* observer) {
    detach(observer);
    observers_.push_back(observer);
}

void TreeAndLeafReadModel::detach(TreeModelObserver* observer) {
    std::erase(observers_, observer);
}

void TreeAndLeafReadModel::notify(const TreeModelChange& change) {
    tellObservers([&](TreeModelObserver& observer) { observer.onTreeModelUpdate(this, change); });
}

} // namespace yol
