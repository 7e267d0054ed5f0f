/*
 * Fills two combo boxes from what the engine has loaded, one with cases and one with fluids and
 * particle materials. On each refresh they build the list anew and then check whether the current
 * value is still offered, replacing it if need be. The new choices must be set before the value.
 */
#include "Orvo/src/widgets/CaseParamWgt.h"

#include "Orvo/src/base/CaseComparison.h"
#include "yol/GuiApplication/Icons.h"
#include "yol/GuiProxy/EngineInterface.h"

namespace {

bool offers(const Choices& choices, const QString& value) {
    return std::ranges::count(choices, value, &Choice::value) > 0;
}

} // namespace

CaseParamWgt::CaseParamWgt(QWidget* parent, const QString& name, const CaseOptions& options)
    : ComboParamWgt(parent, name), options_(options) {}

Choices CaseParamWgt::listCases() const {
    const QStringVector cases = loadedCaseNames();
    const bool isComparing = options_.followComparison && isCaseComparisonActive();
    Choices choices;
    if (options_.emptyEntry)
        choices.emplace_back("");
    // The value is the list of all names joined into one text, by whose comma isAllCasesSelected
    // recognises it.
    if (options_.allCases && cases.size() > 1 && !options_.transientOnly)
        choices.push_back(Choice::named(QStringUtils::qStringVectorToQString(cases), translated("All Cases")));
    for (const QString& name : cases)
        if (!options_.transientOnly || isCaseTransient(name)) {
            // While cases are compared, the value is the label of the case and not its name, so a
            // switch changes the values of the whole list.
            const QString value = isComparing ? caseComparisonLabel(name) : name;
            choices.push_back(Choice::named(value, getCaseDisplayName(value, false, true)));
        }
    if (isComparing && options_.difference)
        choices.push_back(Choice::named(differenceCaseLabel(), translated("Difference")));
    return choices;
}

void CaseParamWgt::updateListFromZAQ() {
    const Choices choices = listCases();
    setChoices(choices);
    getCombo()->setEnabled(choices.size() > 1);
    if (offers(choices, getValue()))
        return;
    // The same case under its other name, or else the first.
    for (const QString& other : {caseComparisonLabel(getValue()), caseNameForComparisonLabel(getValue())})
        if (!other.isEmpty() && offers(choices, other))
            return setValue(other);
    // With keepsMissing the value stays although no entry matches it.
    if (!options_.keepsMissing)
        setValue(choices.empty() ? QString() : choices.front().value);
}

FluidParamWgt::FluidParamWgt(QWidget* parent, const QString& name) : ComboParamWgt(parent, name) {
    setChoices({"All Fluids"});
    setValue("All Fluids");
}

void FluidParamWgt::doRefresh() {
    Choices choices = {"All Fluids"};
    for (const QString& fluid : engine().getFluids())
        choices.push_back(Choice::named(fluid));
    for (const QString& material : engine().getParticles())
        choices.push_back(Choice::named(material, material, yol::getIcon("particle")));
    setChoices(choices);
    // A fluid that is gone gives way to the entry that exists in every list.
    if (!offers(choices, getValue()))
        setValue("All Fluids");
}
