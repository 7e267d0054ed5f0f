/*
 * Fills the insertion menus that fields for expressions offer. ExpressionPopups registers itself
 * with the ConfigStoreBase as the provider; populateMenu() then fills a menu by its type, with
 * entries or with sub-menus that are types of their own. The entries come from
 * PostExpressionPopupsData, which looks them up when called. Lists that may grow long are cut at
 * menuLimit; for variables, expressions and locations a dialog behind "Other..." offers the uncut
 * list.
 */
#include "Orvo/src/expressions/ExpressionPopups.h"

#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/base/Queries.h"
#include "yol/GuiApplication/ConfigStoreBase.h"
#include "yol/GuiApplication/GenericSelectionDialog.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiApplication/PreferencesIF.h"
#include "yol/GuiProxy/EngineInterface.h"

#include <ranges>

using MenuType = yol::ExpressionPopupsIF::EPMenuType;

namespace {

constexpr size_t menuLimit = 30;

// Locations with a sub-menu of their own, in the order of these.
const std::pair<MenuType, QString> locationMenus[] = {
    {MenuType::composite, "COMPOSITE"},
    {MenuType::compositePeriodic, "COMPOSITE PERIODIC"},
    {MenuType::compositeInterBlock, "COMPOSITE INTER BLOCK"},
    {MenuType::primitive3d, "PRIMITIVE3D"},
    {MenuType::primitive2d, "PRIMITIVE2D"},
    {MenuType::subdomain, "SUBDOMAIN"},
};

// Empty for a type without an entry in the table, which is how getMenuTitleForType() tells
// location menus from the rest.
QString locationTypeOf(MenuType type) {
    const auto menu = std::ranges::find(locationMenus, type, &std::pair<MenuType, QString>::first);
    return menu == std::end(locationMenus) ? QString() : menu->second;
}

} // namespace

// --- The lists

QStringSet PostExpressionPopupsData::getCases() {
    QStringSet names;
    for (const QString& name : loadedCaseNames())
        names.insert(getCaseDisplayName(name, false, false));
    return names;
}

QStringSet PostExpressionPopupsData::getAllLocationTypes() {
    QStringSet types;
    for (const QString& path : engine().getObjectPathsByCategory("has-variable"))
        if (!isCaseDifferenceObject(path))
            types.insert(QStringUtils::getTypeFromPath(path));
    types.erase("DIFFERENCE OBJECT");
    return types;
}

QStringSet PostExpressionPopupsData::getCommonlyUsedVariables() {
    return {"Length", "Area", "Volume", "Normal", "Normal X", "Normal Y", "Normal Z"};
}

ExpressionPopupsDataBase::Items PostExpressionPopupsData::getResultsExpressionNames() {
    return asItems(QStringSetUtils::qStringToQStringSet(getResultsExpressions()));
}

// --- The menus

ExpressionPopups::ExpressionPopups(QObject* parent) : ExpressionPopupsBase(parent) {
    ConfigStoreBase::baseInstance()->setExpressionPopupsProvider(this);
}

ExpressionPopups::~ExpressionPopups() {
    // The store can be gone before this object. If it is still there, it must not keep a pointer
    // to a destroyed provider.
    if (ConfigStoreBase* store = ConfigStoreBase::baseInstance())
        store->setExpressionPopupsProvider(nullptr);
}

QString ExpressionPopups::getMenuTitleForType(MenuType type) const {
    if (!locationTypeOf(type).isEmpty())
        return QUserMsg(QStringUtils::toTitleCase(locationTypeOf(type)));
    if (type == locatorFunctions)
        return "Lumora";
    if (type == annotations || type == resultsExpressions)
        return QUserMsg(type == annotations ? "Annotations" : "Results Expressions (Beta)");
    return ExpressionPopupsBase::getMenuTitleForType(type);
}

QString ExpressionPopups::getMenuIconNameForType(MenuType type) const {
    return type == annotations
               ? "text"
               : ExpressionPopupsBase::getMenuIconNameForType(type == resultsExpressions ? expressions : type);
}

void ExpressionPopups::populateMenu(MenuType type, QMenu& menu) {
    switch (type) {
    case variables:
        return addVariables(menu);
    case expressions:
        return addExpressions(menu);
    case resultsExpressions:
        return addItems(menu, data_.getResultsExpressionNames(), menuLimit);
    case constants:
        return addItems(menu, data_.getConstants());
    case locations:
        return addLocations(menu);
    case functions:
        addPopupToMenu(locatorFunctions, &menu);
        return addPopupToMenu(expressionFunctions, &menu);
    case locatorFunctions:
        return addItems(menu, data_.getLocatorFuncNames());
    case expressionFunctions:
        return addItems(menu, data_.getWylFuncNames());
    case annotations:
        // With one case its entries stand directly in the menu. With several, each has a sub-menu
        // under its name, as the entries of different cases have the same labels.
        for (const QString& name : data_.getCases())
            addAnnotations(hasMultipleCases() ? *menu.addMenu(name) : menu, name);
        return;
    default:
        return addItems(menu, data_.getLocations(locationTypeOf(type)), menuLimit);
    }
}

void ExpressionPopups::addItems(QMenu& menu, const Items& items, size_t most) {
    // The default of SIZE_MAX must not reach take(), whose count is signed: it would turn
    // negative. The minimum keeps the count within the size of the list.
    for (const auto& item : items | std::views::take(std::min(most, items.size())))
        addItem(menu, item);
}

void ExpressionPopups::addOther(QMenu& menu, const char* title, const Items& all) {
    QStringList names;
    for (const auto& item : all)
        names << item.text;
    // The action runs after this function has returned, so it holds its own copy of the names. Of
    // the title it copies just the pointer, so callers must pass a literal or another text that
    // lives on.
    menu.addAction(QUserMsg("Other..."), this, [=, this] {
        GenericSelectionDialog dialog(QApplication::activeWindow(), QUserMsg(title), names, {});
        if (yol::gui::runModal(dialog) == QDialog::Accepted)
            insertTextIntoEditor(dialog.getValue());
    });
}

void ExpressionPopups::addVariables(QMenu& menu) {
    const QStringSet common = data_.getCommonlyUsedVariables();
    Items all, offered;
    for (const int level : data_.getAllVariableLevels())
        for (const auto& variable : data_.getVariables(level)) {
            all.insert(variable);
            // Variables of level 1 are offered directly, others just when they are in common use;
            // the rest can be reached through the dialog.
            if (level == 1 || common.contains(variable.label))
                offered.insert(variable);
        }
    addItems(menu, offered, menuLimit);
    // Compares with what the menu really shows: 50 variables of which 12 are offered need the
    // dialog (50 > 12), as do 40 of 40 (40 > 30), but 20 of 20 do not.
    if (all.size() > std::min(offered.size(), menuLimit))
        addOther(menu, "Variable Selector", all);
}

void ExpressionPopups::addExpressions(QMenu& menu) {
    const Items all = data_.getExpressionNames();
    addItems(menu, all, menuLimit);
    if (preferences().getBoolValue("Enable Beta Features") && !data_.getResultsExpressionNames().empty())
        addPopupToMenu(resultsExpressions, &menu);
    if (all.size() > menuLimit)
        addOther(menu, "Expression Selector", all);
}

void ExpressionPopups::addLocations(QMenu& menu) {
    QStringSet types = data_.getAllLocationTypes();
    // Types with a sub-menu are left out of the flat list, so that their locations don't take up
    // its thirty places.
    for (const auto& [menuType, type] : locationMenus)
        types.erase(type);
    Items all;
    for (const QString& type : types)
        all.merge(data_.getLocations(type));
    addItems(menu, all, menuLimit);
    bool isCut = all.size() > menuLimit;
    for (const auto& [menuType, type] : locationMenus) {
        // Emptiness and size are read before the merge, which can move entries out of ofType. What
        // is merged here serves the dialog alone, as the flat list was filled above.
        Items ofType = data_.getLocations(type);
        if (!ofType.empty())
            addPopupToMenu(menuType, &menu);
        // The sub-menus are cut as well, so one with 31 locations calls for the dialog even when
        // the flat list is short.
        isCut = isCut || ofType.size() > menuLimit;
        all.merge(ofType);
    }
    if (isCut)
        addOther(menu, "Location", all);
}

void ExpressionPopups::addAnnotations(QMenu& menu, const QString& caseName) {
    const auto add = [&](QMenu& place, const char* label, const QStringList& question) {
        // For the case "A" and the question {"filedate", "DD/MM/YY"} the entry inserts fileInfo(
        // "filedate", "DD/MM/YY", "A" ) and a blank after it.
        addItem(place, {QUserMsg(label), "fileInfo( \"" + question.join("\", \"") + "\", \"" + caseName + "\" ) "});
    };
    add(menu, "Time Step", {"timestep"});
    add(menu, "Time Value", {"timevalue"});
    QMenu& name = *menu.addMenu(QUserMsg("File Name"));
    add(name, "Name", {"filename"});
    add(name, "Path", {"filepath"});
    QMenu& date = *menu.addMenu(QUserMsg("File Date"));
    for (const char* format : {"DD/MM/YY", "DD MMM YY", "DD MMMM YYYY", "MMMM DD, YYYY"})
        add(date, format, {"filedate", format});
    QMenu& time = *menu.addMenu(QUserMsg("File Time"));
    for (const char* format : {"h:m:s t", "H:m:s", "h:m t", "H:m"})
        add(time, format, {"filetime", format});
}
