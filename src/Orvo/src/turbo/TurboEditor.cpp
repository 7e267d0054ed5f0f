/*
 * Builds the form for one turbo component and ties it to the domain that holds the component.
 * editObject chooses the component and refits the selectors to its domain, doUpdateZAQ names the
 * button after the component's state, and applyState adds what the engine needs to initialise or
 * update it. A domain may hold several components, so component_ and the path together identify
 * what is edited. Whether it is initialised or shares its domain is asked of the engine each time,
 * not remembered.
 */
#include "Orvo/src/turbo/TurboEditor.h"

#include "Orvo/src/base/Queries.h"
#include "Orvo/src/widgets/LocatorParamWgt.h"
#include "Orvo/src/widgets/Tabs.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QUserMsg.h"

namespace {

// What is made of the component's coordinates cannot define them.
Row addSelector(const Rows& rows, const QString& name, const QString& label, const QString& category) {
    return rows.add<LocatorParamWgt>(
        name, label,
        LocatorOptions{.categories = {category}, .excluded = {"turbo-object"}, .multiple = true, .allowEmpty = true});
}

void addRegions(const Rows& rows) {
    const QString withoutPeriodics = "Turbo 360 Case without Periodics";
    for (const QString kind : {"Hub", "Shroud", "Blade", "Inlet", "Outlet"})
        addSelector(rows, kind + " Region", kind, "region2d");
    // Both periodic selectors are disabled while the 360 case without periodics is on, as there
    // are then no such regions to name.
    for (const QString kind : {"Periodic 1", "Periodic 2"})
        addSelector(rows, kind + " Region", kind, "mesh-density").enabledIf(!isOn(withoutPeriodics));
    rows.row(withoutPeriodics, "360 Case without Periodics");
}

void addBackgroundMesh(const Rows& rows) {
    rows.row("Background Mesh Generation Method", "Method");
    for (const QString kind : {"Hub", "Shroud", "Inlet", "Outlet"}) {
        rows.row(kind + " Curve Mode", kind + " Curve");
        // The line selector appears only in the mode that takes the curve from a line.
        addSelector(rows, kind + " Line Object", kind + " Line", "line").shownIf(is(kind + " Curve Mode", "From Line"));
    }
    rows.row("Background Mesh Density", "Density").range(200, 20000);
}

void addDefinition(const Rows& tab) {
    const Rows regions = tab.rollingGroup("Turbo Regions"), mesh = tab.rollingGroup("Background Mesh");
    addRegions(regions);
    addBackgroundMesh(mesh);
    // The two groups act as an accordion: rolling one down rolls the other up. They are connected
    // before the first is opened, so that this already acts on the second.
    auto *first = &regions.as<ParamWgtGroup>(), *second = &mesh.as<ParamWgtGroup>();
    QObject::connect(first, &ParamWgtGroup::rolledDown, second, &ParamWgtGroup::rollUp);
    QObject::connect(second, &ParamWgtGroup::rolledDown, first, &ParamWgtGroup::rollUp);
    first->rollDown();
}

} // namespace

TurboEditor::TurboEditor(QWidget* parent) : ZAQObjectEditor(parent, {}, {.type = "DOMAIN"}) {
    setCaptionEnabled(true);
    getDefaultButton()->hide(); // the defaults name no regions
    const FormBuilder form(*this, "Turbo Domain Editor");
    addDefinition(form.tab("Definition"));
    addInstancing(form.tab("Instancing"), true);
    const Rows data = form.tab("Data Instancing");
    addDataInstancing(data);
    // The rows handle is captured by value, because the local one is gone when the callback runs.
    // The tab's state is worked out from the path of the object being edited, so it follows a
    // change of domain.
    data.whileInSight([data](const Values& values) { data->setEnabled(isObjectCaseTBR(values.objectPath())); });
}

void TurboEditor::editObject(const TurboComponent& component) {
    // The same component again only needs fresh values. The path is compared too, since components
    // of two domains may have the same name.
    if (component.name == component_ && component.domain == getPath())
        return updateZAQ();
    // When the edits can't be settled, the editor must stay with the old component, so nothing may
    // be changed before this.
    if (!settleEdits())
        return;
    // Name and path must be set before the loop, where sharesDomain reads the path and the filter
    // uses the name.
    component_ = component.name;
    setPath(component.domain);
    for (LocatorParamWgt* selector : getTabs()->widget(0)->findChildren<LocatorParamWgt*>()) {
        selector->updateDomainList(component.domain);
        // For a component R1 the prefix is "R1:", and it is needed only where the domain has other
        // components whose regions would be offered too.
        selector->setPrefixFilter(component_ + ':', sharesDomain());
    }
    setCaptionText(QUserMsg("Details of <b>%1</b>").arg(component.label().toHtmlEscaped()));
    updateZAQ();
}

bool TurboEditor::isInitialised() const {
    return QStringUtils::isInList(engine().getObjectParamValueByPath(getPath(), "Initialized Components"), component_);
}

// A comma means more than one name: "R1,S1" is shared, while "R1" or an empty list is not.
bool TurboEditor::sharesDomain() const {
    return engine().getObjectParamValueByPath(getPath(), "Component List").contains(',');
}

void TurboEditor::doUpdateZAQ() {
    ZAQObjectEditor::doUpdateZAQ();
    getApplyButton()->setText(QUserMsg(isInitialised() ? "Apply" : "Initialize"));
}

void TurboEditor::applyState(ParamCollection& state, QStringList& deletedPaths) {
    // The empty key stands for the edited domain. Indexing creates its entry if missing, so these
    // parameters are sent even when the user has changed nothing.
    ParamMap& domain = state[QString()];
    domain["Domain Type"] = "Turbo Component";
    // Left out only for an initialised component that has its domain to itself. In a shared domain
    // the name tells the engine which one the new values concern.
    if (sharesDomain() || !isInitialised())
        domain["Components to Update"] = component_;
    // The base class comes last, so that it receives the state with the additions above.
    ZAQObjectEditor::applyState(state, deletedPaths);
}
