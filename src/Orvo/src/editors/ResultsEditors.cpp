/*
 * Lays out the forms of objects that belong to a case and keeps their editors usable over a
 * reload. The constructors fill tabs with rows through FormBuilder, while isValidAfterReload looks
 * for the object among the loaded cases and moves the editor to the path it finds. showOnApply
 * only sets an action, so nothing becomes visible before that action is run.
 */
#include "Orvo/src/editors/ResultsEditors.h"

#include "Orvo/src/base/Queries.h"
#include "Orvo/src/widgets/LocationNames.h"
#include "Orvo/src/widgets/Tabs.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/ViewUtilities.h"

namespace {

// Shows the neighbour by its display name instead of the raw value. An empty parameter means there
// is no domain on that side, and the row is hidden.
void addNeighbour(const Rows& rows, const QString& parameter, const QString& label) {
    rows.fact(parameter);
    rows.display(label, [parameter](const Values& values) { return getLocationDisplayName(values[parameter]); })
        .shownIf(!is(parameter, ""));
}

} // namespace

bool CaseObjectEditor::isValidAfterReload() {
    // The first case under which the type and name of this object exist in the engine wins. If
    // there is none, the path stays as it was and false is returned.
    for (const QString& casePath : engine().getObjectPathsByType("CASE"))
        if (const QString path = casePath + QStringUtils::typeNameToPath(getType(), getName());
            engine().doesObjectExist(path)) {
            setPath(path);
            return true;
        }
    return false;
}

void CaseObjectEditor::showOnApply() {
    setAction(ViewUtilities::getSetObjectVisibilityZAQ(getPath(), true));
}

ResObjectEditor::ResObjectEditor(QWidget* parent, const QString& name, const QString& type)
    : CaseObjectEditor(parent, name, {.type = type, .autoLegend = true}) {
    addSurfaceTabs(FormBuilder(*this, "Boundary Editor"));
}

DomainEditor::DomainEditor(QWidget* parent, const QString& name) : CaseObjectEditor(parent, name, {.type = "DOMAIN"}) {
    const FormBuilder form(*this, "Domain Editor");
    addInstancing(form.tab("Instancing"), true);

    const Rows info = form.tab("Info"), statistics = info.group("Mesh Statistics");
    for (const QString count : {"Nodes", "Elements", "Tetrahedra", "Wedges", "Pyramids", "Hexahedra", "Polyhedra"})
        statistics.readOnly("Number of " + count, count);
    const Rows attributes = info.group("Other Attributes");
    for (const auto& [parameter, label] : {QStringPair{"Angular Velocity", "Angular Velocity (Domain Motion)"},
                                           {"Solid Motion Angular Velocity", "Angular Velocity (Solid Motion)"},
                                           {"Reference Pressure", "Reference Pressure"}})
        attributes.readOnly(parameter, label).shownIf(!is(parameter, ""));
    addNeighbour(attributes, "UpStream Domain", "Previous Domain");
    addNeighbour(attributes, "DownStream Domain", "Next Domain");

    const Rows data = form.tab("Data Instancing");
    addDataInstancing(data);
    // The case of the domain decides whether the whole tab can be used, so the answer comes from
    // the object path and not from a parameter.
    data.whileInSight([data](const Values& values) { data->setEnabled(isObjectCaseTBR(values.objectPath())); });
}
