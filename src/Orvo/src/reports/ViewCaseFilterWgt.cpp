/*
 * Lets the user choose through a menu which case the view in a viewport shows. The choice is kept
 * by the engine as a parameter of the view and not in the widget, so it is read again when needed,
 * and the menu is filled afresh when it opens. Nothing here listens to the engine:
 * updateVisibility has to be called when views or cases have changed.
 */
#include "Orvo/src/reports/ViewCaseFilterWgt.h"

#include "Orvo/src/base/CaseComparison.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/ViewUtilities.h"
#include "yol/GuiUtilities/QUserMsg.h"

namespace {

// This English text is the value that the engine gets. Comparisons use it, and labelForCase
// translates it just for display.
const QString allCases = "All Cases", filterName = "Valid Case";

QString labelForCase(const QString& value, bool showsTime = true) {
    return value == allCases ? QUserMsg(allCases).str()
                             : getCaseDisplayName(value, false, showsTime).replace('&', "&&");
}

QStringList listCases(bool withDifference) {
    QStringList values = {allCases};
    const bool isComparing = isCaseComparisonActive();
    if (isComparing)
        values << firstCaseLabel() << secondCaseLabel();
    if (isComparing && withDifference)
        values << differenceCaseLabel();
    // During a comparison the two compared cases are listed above under their labels, so just
    // those with index 0, which take no part in it, are added by name.
    for (const QString& name : loadedCaseNames())
        if (!isComparing || caseComparisonIndex(name) == 0)
            values << name;
    return values;
}

} // namespace

ViewCaseFilterWgt::ViewCaseFilterWgt(int viewport) : viewport_(viewport) {
    setObjectName("Case Filter");
    setMenu(new QMenu(this));
    setPopupMode(InstantPopup);
    setAutoRaise(true);
    setFocusPolicy(Qt::NoFocus);
    connect(menu(), &QMenu::aboutToShow, this, &ViewCaseFilterWgt::fillMenu);
    hide();
}

// Looked up at each call, because another view may have come into the viewport.
QString ViewCaseFilterWgt::viewPath() const {
    const QString name = ViewUtilities::getViewNameForViewportNum(viewport_);
    return name.isEmpty() ? name : QStringUtils::typeNameToPath("VIEW", name);
}

QString ViewCaseFilterWgt::validCase() const {
    const QString value = engine().getObjectParamValueByPath(viewPath(), filterName);
    // A view without a filter has an empty value, which stands for all cases.
    return value.isEmpty() ? allCases : caseComparisonLabel(value);
}

void ViewCaseFilterWgt::fillMenu() {
    menu()->clear();
    const QString current = validCase();
    for (const QString& value :
         listCases(!QStringUtils::isTrue(engine().getObjectParamValueByPath(viewPath(), "Hide Difference Case")))) {
        QAction* entry = menu()->addAction(labelForCase(value), this, [this, value] {
            // Choosing the entry that is already checked sends nothing to the engine.
            if (value != validCase())
                engine().setParameters({{viewPath(), {{filterName, value}}}});
        });
        entry->setCheckable(true);
        entry->setChecked(value == current);
    }
}

// Once it has gone, nobody could lift the filter.
void ViewCaseFilterWgt::updateVisibility() {
    const bool isNeeded = hasMultipleCases() && !viewPath().isEmpty();
    if (isNeeded)
        setText(labelForCase(validCase()) + "  "); // room for the arrow
    else if (!isHidden() && validCase() != allCases)
        engine().setParameters({{viewPath(), {{filterName, allCases}}}});
    // Comes last, because the branch above tells by the old visibility whether there may be a
    // filter to lift.
    setVisible(isNeeded);
}

void ViewCaseFilterWgt::hideTime() {
    if (!isHidden())
        setText(labelForCase(validCase(), false) + "  ");
}
