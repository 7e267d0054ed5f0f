/*
 * Builds the form for comparing two cases and keeps its two sides on different cases. Edits of a
 * side go through keepCasesApart, which either loads a second copy of the case or moves the other
 * side to another case; a rule on the form fills empty sides and remembers the last pair that
 * differed. Switching the comparison on goes through checkBladeRows, which may switch it off
 * again. The two timestep selectors load their own steps, at once when one is chosen and once more
 * on Apply.
 */
#include "Orvo/src/editors/CompareEditor.h"

#include "Orvo/src/animation/TimestepSelector.h"
#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/base/Names.h"
#include "Orvo/src/base/Queries.h"
#include "Orvo/src/files/FileLoadParameters.h"
#include "Orvo/src/widgets/CaseParamWgt.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiApplication/PreferencesIF.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiWidgets/FormBuilder.h"

namespace {

const QString active = "Mode Is Active";
const QString caseNames[] = {"Case Name 1", "Case Name 2"};

// True when the user goes on. The preference says whether the warning is to come again.
bool warn(QWidget* parent, const QString& preference, const char* title, const QString& text, const char* goOn) {
    QMessageBox box(QMessageBox::Warning, QUserMsg(title), text, QMessageBox::Ok | QMessageBox::Cancel, parent);
    box.button(QMessageBox::Ok)->setText(QUserMsg(goOn));
    box.setCheckBox(new QCheckBox(QUserMsg("Don't show this warning again.")));
    const bool goesOn = yol::gui::runModal(box) == QMessageBox::Ok;
    // The tick counts only together with going on. After Cancel the warning comes again, whatever
    // the box says.
    if (goesOn && box.checkBox()->isChecked()) {
        preferences().setPrefValue(preference, false);
        preferences().saveData();
    }
    return goesOn;
}

// True without asking when the user has turned this warning off earlier. The hint about swapping
// is added only with several cases, since a single one has nothing to swap with.
bool confirmSecondCaseLoad(QWidget* parent) {
    const QString preference = "Show Duplicate Results Load Warning";
    QString text =
        QUserMsg("To compare two timesteps from the selected\ncase, a second copy of the same results file \nwill "
                 "need to be loaded in order to continue.");
    if (hasMultipleCases())
        text += translated("\nSelect Cancel to swap the case 1 and case 2 values.");
    return !preferences().getBoolValue(preference) || warn(parent, preference, "Copy Case", text, "Load Now");
}

// The list is separated by commas, so one comma is enough to know that there are two steps or
// more.
bool hasSeveralTimesteps(const QString& caseName) {
    return engine().getObjectParamValueByPath(casePath(caseName), "Timestep List").contains(',');
}

// Empty when there is no case besides the taken one. Callers must be ready for that.
QString firstCaseBut(const QString& taken) {
    const QStringVector cases = loadedCaseNames();
    const auto other = std::ranges::find_if(cases, [&](const QString& name) { return name != taken; });
    return other == cases.end() ? QString() : *other;
}

} // namespace

CompareEditor::CompareEditor(QWidget* parent, const QString& name)
    : ZAQObjectEditor(parent, name, {.type = "CASE COMPARISON", .parentPath = paths::dataReader}) {
    setCaptionText(QUserMsg("Case Comparison"));
    const Rows tab = FormBuilder(*this, "Case Comparison Editor").tab("Definition");
    tab.row(active, "Case Comparison Active").onEdit([this](const Values&) { checkBladeRows(); });
    const Rows settings = tab.section().enabledIf(isOn(active));
    for (const int side : {0, 1})
        settings
            .add<CaseParamWgt>(caseNames[side], side == 0 ? "Case 1" : "Case 2", CaseOptions{.emptyEntry = side == 1})
            .onEdit([this, side](const Values&) { keepCasesApart(side); });
    // Fills the sides in order, each with the first case that the other does not have. With A and
    // B loaded and both sides empty, Case 1 gets A and then Case 2 gets B. With A alone, Case 2
    // stays empty.
    tab.rule([this](const Values& values) {
        for (const int side : {0, 1}) {
            if (values[caseNames[side]].isEmpty())
                values.set(caseNames[side], firstCaseBut(values[caseNames[1 - side]]));
            // Stored only while the sides differ. When the user picks the same case twice, the
            // earlier choice is therefore still here for keepCasesApart.
            if (values[caseNames[0]] != values[caseNames[1]])
                lastCases_[side] = values[caseNames[side]];
        }
    });

    addTimestepSelectors(settings);

    const Rows options = settings.group("Comparison Options");
    options.row("Synchronize Camera on Activate", "Synchronize camera in active views");
    options.row("Absolute Value of Difference", "Use absolute difference for scalar variables");
    options.row("Same Mesh Detection Mode", "Mesh Detection")
        .choices({{"Auto Detect", "Auto-detect same mesh"},
                  {"Same Mesh", "Meshes are identical"},
                  {"Different Mesh", "Meshes are different"}});
}

void CompareEditor::addTimestepSelectors(const Rows& rows) {
    // One case with several steps is enough to show both columns. The selector of a case with a
    // single step is then disabled.
    const Rows both = rows.sideBySide().shownIf({[](const Values& values) {
        return std::ranges::any_of(caseNames, [&](const QString& side) { return hasSeveralTimesteps(values[side]); });
    }});
    for (const int side : {0, 1}) {
        const Rows column = both.section();
        column.note(side == 0 ? "Case 1:" : "Case 2:");
        TimestepSelector* selector = timesteps_[side] = new TimestepSelector(this, TimestepSelector::compact);
        column.container().addWidgetToLayout(selector);
        connect(selector, &TimestepSelector::timestepChosen, selector, &TimestepSelector::loadSelectedTimestep);
        column.whileInSight([selector, side](const Values& values) {
            selector->setCase(values[caseNames[side]]);
            selector->setEnabled(selector->getTimestepCount() > 1);
        });
    }
}

void CompareEditor::applyState(ParamCollection& state, QStringList& deletedPaths) {
    // Loads the steps before the comparison itself is applied. A hidden or disabled selector
    // offers no choice and is passed over.
    for (TimestepSelector* selector : timesteps_)
        if (selector->isVisible() && selector->isEnabled())
            selector->loadSelectedTimestep();
    ZAQObjectEditor::applyState(state, deletedPaths);
}

// Asks before a comparison with a TBR case. The answer is stored as the permission, and without it
// the comparison goes back to Off. When the warning is turned off, the stored permission decides
// alone: the box can only be ticked for good by going on, so it is then normally the consent given
// at that time.
void CompareEditor::checkBladeRows() {
    const QString warning = "Show TBR Case Comparison Warning", permission = "Enable TBR Case Comparison";
    const auto hasBladeRows = [this](const QString& side) {
        return !getValue(side).isEmpty() && isFileTBR(getValue(side));
    };
    if (!QStringUtils::isTrue(getValue(active)) || std::ranges::none_of(caseNames, hasBladeRows))
        return;
    if (preferences().getBoolValue(warning)) {
        const QString text =
            QUserMsg("Comparing a TBR case may show results that are incorrect.\nAre you sure you want to continue?");
        preferences().setPrefValue(permission,
                                   warn(this, warning, "Transient Blade Row Case Comparison", text, "Continue"));
        preferences().saveData();
    }
    if (!preferences().getBoolValue(permission))
        setRegisteredValue(active, "Off");
}

// Returns early when the sides differ or a second copy has settled the matter. Otherwise the other
// side takes what this one had before, which swaps them: from A and B, choosing B as Case 1 gives
// B and A. Without a usable earlier choice the first other case is taken.
void CompareEditor::keepCasesApart(int changed) {
    const QString chosen = getValue(caseNames[changed]), before = lastCases_[changed];
    if (chosen.isEmpty() || chosen != getValue(caseNames[1 - changed]) ||
        (hasSeveralTimesteps(chosen) && handleSameCase(chosen)))
        return;
    const QString other = before.isEmpty() || before == chosen ? firstCaseBut(chosen) : before;
    setRegisteredValue(caseNames[other.isEmpty() ? changed : 1 - changed], other); // the only case stays on its side
}

// True when the sides now hold the case and its copy. False, after Cancel or a failed load, makes
// the caller part the sides in its own way.
bool CompareEditor::handleSameCase(const QString& caseName) {
    // There is no question when a case with the same results file is already loaded.
    if (findCaseWithSameResultsFile(caseName).isEmpty() && !confirmSecondCaseLoad(this))
        return false;
    const QString copy = getDataReaderLoadZAQ(caseName);
    if (copy.isEmpty())
        return false;
    updateZAQ(); // there is one more case
    // Both sides are written, whichever the user changed: the original becomes Case 1 and the copy
    // Case 2.
    setRegisteredValue(caseNames[0], caseName);
    setRegisteredValue(caseNames[1], copy);
    setRegisteredValue(active, "On");
    return true;
}
