/*
 * Presents the expressions as a tree of two levels: the root has the folder, and the folder has a
 * node for each expression. The model keeps no copy of them, so children and parameters are asked
 * from ExpressionLibrary at each call.
 */
#include "Orvo/src/expressions/ExpressionTreeModel.h"

#include "Orvo/src/base/Names.h"
#include "Orvo/src/expressions/ExpressionLibrary.h"

namespace yol {

static const ZAQPath folder = "/Expressions";

ZAQPath ExpressionTreeModel::nodeOf(const std::string& expression) {
    ZAQPath node = folder;
    node.push_back("EXPRESSION", expression);
    return node;
}

void ExpressionTreeModel::getChildObjectPaths(const ZAQPath& node, Paths& out) {
    if (node.isRoot())
        out.push_back(folder);
    else if (node == folder)
        for (const auto& [name, definition] : ExpressionLibrary::all())
            out.push_back(nodeOf(name.toStdString()));
}

bool ExpressionTreeModel::hasParameter(const ZAQPath& node, const std::string& name) {
    // A parameter with an empty value counts as absent, so "Parameterized Type" is missing for an
    // expression without a role.
    return !getParameterValue(node, name).empty();
}

std::string ExpressionTreeModel::getParameterValue(const ZAQPath& node, const std::string& name) {
    if (node.getLastType() != "EXPRESSION")
        return {};
    const QString expression = MakeQString(node.getLastName());
    if (name == "Expression Value")
        return ExpressionLibrary::definition(expression).toStdString();
    const std::string role = ExpressionLibrary::platformRole(expression).toStdString();
    // The role "input" gives "inputparameter".
    if (name == "Icon Type")
        return role.empty() ? "expression" : role + "parameter";
    return name == "Parameterized Type" ? role : "";
}

ZAQPath ExpressionTreeModel::intToExtObjectPath(const ZAQPath& node) const {
    return node.getLastType() == "EXPRESSION" ? paths::expressions.toStdString() + "/" + node.getLastName()
                                              : "/EMPTY PATH";
}

ZAQPath ExpressionTreeModel::extToIntObjectPath(const ZAQPath& path) const {
    // Undoes intToExtObjectPath() for an expression. Other paths pass unchanged, whereas that one
    // turns other nodes into "/EMPTY PATH".
    return path.getParentPath() == paths::expressions.toStdString() ? nodeOf(path.getLastName()) : path;
}

} // namespace yol
