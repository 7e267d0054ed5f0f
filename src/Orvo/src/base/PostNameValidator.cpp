/*
 * Gathers the taken names once, at construction, so objects made later do not count. The engine is
 * asked again only for a taken name whose type is VARIABLE.
 */
#include "Orvo/src/base/PostNameValidator.h"

#include "Orvo/src/base/Queries.h"
#include "yol/GuiProxy/EngineInterface.h"

yol::PostNameValidator::PostNameValidator() {
    for (const QStringVector& names : {engine().getAllObjectNames(), getSystemVariables()})
        taken_.insert(names.begin(), names.end());
}

bool yol::PostNameValidator::isValidName(const ZAQPath& path) const {
    const QString name = MakeQString(path.getLastName());
    return !taken_.contains(name) || (path.getLastType() == "VARIABLE" && isVariableFreeForFormula(name));
}
