/*
 * Answers the questions of a tree model by passing them on to the engine's proxy, with paths and
 * names turned into QString on the way in and texts into std::string on the way out. No answer is
 * kept here between calls.
 */
#include "yol/GuiTrees/EITreeAndLeafModel.h"

#include "yol/GuiProxy/EngineInterface.h"

namespace yol {

namespace {

QString toText(const ZAQPath& path) {
    return QString::fromStdString(path.getFullPath());
}

} // namespace

bool EITreeAndLeafModel::hasObject(const ZAQPath& path) const {
    return EngineInterface::instance()->doesObjectExist(toText(path));
}

void EITreeAndLeafModel::getChildObjectPaths(const ZAQPath& path, Paths& out) {
    // Appends to out, which is not cleared first.
    for (const QString& child : EngineInterface::instance()->getObjectsByParent(toText(path)))
        out.emplace_back(child.toStdString());
}

bool EITreeAndLeafModel::hasParameter(const ZAQPath& path, const std::string& name) {
    return EngineInterface::instance()->doesParamExist(toText(path), QString::fromStdString(name));
}

std::string EITreeAndLeafModel::getParameterValue(const ZAQPath& path, const std::string& name) {
    return EngineInterface::instance()
        ->getObjectParamValueByPath(toText(path), QString::fromStdString(name))
        .toStdString();
}

void EITreeAndLeafModel::getParameterNames(const ZAQPath& path, Names& out) {
    // Only the names are passed on, again appended to out; the values that come with them are
    // dropped.
    for (const auto& [name, value] : EngineInterface::instance()->getObjectParamsByPath(toText(path)))
        out.push_back(name.toStdString());
}

} // namespace yol
