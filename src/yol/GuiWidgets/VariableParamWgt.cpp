/*
 * Offers variables in a combo box and, through its button, in a selection dialog. Both begin with
 * getVariablePathsToAddToSelector, which filters by kind and by owning object; the list then drops
 * the less common variables and puts the additional words in front. The engine is asked for paths
 * while the choices are plain names, and describe marks names that the engine does not know.
 */
#include "yol/GuiWidgets/VariableParamWgt.h"

#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QStringUtils.h"
#include "yol/GuiWidgets/LocatorSelectionDialog.h"

namespace {

Choices sortedNames(const QStringList& paths) {
    QStringList names;
    for (const QString& path : paths)
        names << QStringUtils::getNameFromPath(path);
    names.sort(Qt::CaseInsensitive);
    // Objects at different paths may share a name. The comparison is case-sensitive, so "p" and
    // "P" both stay.
    names.removeDuplicates();
    return namesAsChoices(names);
}

} // namespace

VariableParamWgt::VariableParamWgt(QWidget* parent, const QString& name, const VariableOptions& options)
    : ComboParamWgt(parent, name, {.expression = options.expression}), options_(options) {
    setChoiceSource([this] { return listCommonVariables(); });
    connect(addButton("…", "Variable Selector"), &QToolButton::clicked, this, [this] {
        if (const QString chosen = chooseVariable(getValue()); !chosen.isEmpty())
            edit(chosen);
    });
}

QStringList VariableParamWgt::getVariablePathsToAddToSelector() const {
    // Indexed by VariableOptions::Selection, so the order must follow that enum.
    static const char* const categories[] = {"variable", "scalar-variable", "vector-variable"};
    const QStringList related = relatedObjects_ ? relatedObjects_() : QStringList();
    auto owners = engine().getParamForAllObjects("Related Object");
    // An owner may be given as a full path or as the name behind the colon: "Track 1" matches
    // "/TRACK:Track 1". Owners with "CASE COMPARISON" pass whatever the related objects are.
    const auto isOffered = [&](const QString& owner) {
        return related.contains(owner) || owner.contains("CASE COMPARISON") ||
               std::ranges::any_of(related, [&](const QString& path) { return path.endsWith(':' + owner); });
    };
    QStringList paths;
    for (const QString& path : engine().getObjectPathsByCategory(categories[options_.selection])) {
        const QStringList own = QStringUtils::qStringToQStringList(owners[path], ',');
        // Without a relatedObjects_ function everything is offered. One that returns an empty list
        // still holds back variables that belong to other objects.
        if (!relatedObjects_ || own.isEmpty() || std::ranges::any_of(own, isOffered))
            paths << path;
    }
    return paths;
}

Choices VariableParamWgt::listCommonVariables() const {
    auto levels = engine().getParamForAllObjects("User Level");
    QStringList paths = getVariablePathsToAddToSelector();
    paths.removeIf([&](const QString& path) {
        const bool isCoordinate = QStringList{"X", "Y", "Z"}.contains(QStringUtils::getNameFromPath(path));
        // Coordinates and the user's own variables stay at any level. A missing level reads as 0
        // and stays too.
        return !isCoordinate && !path.startsWith("/USER") && levels[path].toInt() > 1;
    });
    Choices choices = namesAsChoices(additions_);
    std::ranges::copy(sortedNames(paths), std::back_inserter(choices));
    return choices;
}

QString VariableParamWgt::chooseVariable(const QString& current) {
    LocatorSelectionDialog dialog(this, translated("Variable Selector"),
                                  LocatorSelectionDialog::listOf(sortedNames(getVariablePathsToAddToSelector())),
                                  QStringUtils::qStringToQStringList(current, ','), options_.multiple);
    return yol::gui::runModal(dialog) == QDialog::Accepted ? dialog.getValue() : QString();
}

QString VariableParamWgt::describe(const QString& value) const {
    QStringList names;
    for (const QString& item : QStringUtils::qStringToQStringList(value, ',')) {
        const QString name = item.startsWith('/') ? QStringUtils::getNameFromPath(item) : item;
        // Additional words need not be objects in the engine, so they are looked up first and not
        // marked as missing.
        names << (additions_.contains(name) || engine().doesObjectExistByName(name) ? name : markedAsMissing(name));
    }
    return names.join(", ");
}
