/*
 * Answers questions about a tree by translating the path, asking the wrapped model and translating
 * paths in the answer back. Internal paths are those of this adaptor, external ones those of the
 * wrapped model. The single-path functions are virtual and carry all translation, so a derived
 * class that overrides that pair changes every method here.
 */
#include "yol/AbstractDataModels/TreeModelAdaptorBase.h"

namespace yol {

TreeModelAdaptorBase::TreeModelAdaptorBase(refcnt_ptr<TreeAndLeafReadModel> model) : model_(std::move(model)) {}

bool TreeModelAdaptorBase::hasObject(const ZAQPath& path) const {
    return model_->hasObject(intToExtObjectPath(path));
}

void TreeModelAdaptorBase::getChildObjectPaths(const ZAQPath& path, Paths& out) {
    // Collected apart from `out`, which may already hold paths of this model that must not be
    // translated again.
    Paths children;
    model_->getChildObjectPaths(intToExtObjectPath(path), children);
    extToIntObjectPaths(children.begin(), children.end(), out);
}

bool TreeModelAdaptorBase::hasParameter(const ZAQPath& path, const std::string& name) {
    return model_->hasParameter(intToExtObjectPath(path), name);
}

std::string TreeModelAdaptorBase::getParameterValue(const ZAQPath& path, const std::string& name) {
    return model_->getParameterValue(intToExtObjectPath(path), name);
}

void TreeModelAdaptorBase::getParamValueAsList(const ZAQPath& path, const std::string& name, Names& out) {
    // Passed on whole instead of splitting the value here, so the wrapped model's own way of
    // making lists is kept.
    model_->getParamValueAsList(intToExtObjectPath(path), name, out);
}

void TreeModelAdaptorBase::getParameterNames(const ZAQPath& path, Names& out) {
    model_->getParameterNames(intToExtObjectPath(path), out);
}

void TreeModelAdaptorBase::intToExtObjectPaths(PathIterator first, PathIterator last, Paths& out) {
    std::transform(first, last, std::back_inserter(out), [&](const ZAQPath& path) { return intToExtObjectPath(path); });
}

void TreeModelAdaptorBase::extToIntObjectPaths(PathIterator first, PathIterator last, Paths& out) {
    std::transform(first, last, std::back_inserter(out), [&](const ZAQPath& path) { return extToIntObjectPath(path); });
}

} // namespace yol
