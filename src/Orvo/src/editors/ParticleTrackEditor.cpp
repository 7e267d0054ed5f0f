/*
 * Builds the editor of particle tracks, both for the user's own objects and for those that belong
 * to the results. Three conditions at the top sort an object by the source of its tracks: results,
 * track file or import. They decide which rows the source, limit and filter sections offer.
 * Helpers read materials, diameters, injections and boundaries from the engine, so that the form
 * offers what the tracks contain. The constructor puts the sections together, and the other
 * methods supply defaults, show result objects on apply and import a file again.
 */
#include "Orvo/src/editors/EditorForms.h"
#include "Orvo/src/editors/ResultsEditors.h"
#include "Orvo/src/widgets/FormatWidgets.h"
#include "Orvo/src/widgets/LocationNames.h"
#include "Orvo/src/widgets/LocatorParamWgt.h"
#include "Orvo/src/widgets/Tabs.h"
#include "yol/GuiApplication/PreferencesIF.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QStringActionBuilder.h"
#include "yol/GuiWidgets/TextWidgets.h"

using namespace QStringUtils;

namespace {

// Written as a negation, so that an Option with no value counts as results too. Exactly one of
// this condition and the next two holds for any object.
Condition isFromResults() {
    return !is("Option", "From File");
}

Condition isImported() {
    return is("Option", "From File") && is("Track File Type", "DRELIN");
}

// Takes whatever the other two leave: an object from a file whose type is not DRELIN, including
// one whose type is not known yet.
Condition isFromTrackFile() {
    return !isFromResults() && !isImported();
}

// Several objects can list the same material: "A, B" and "B, C" become A, B, C. The sorting also
// settles which material getDefaultState takes as the first.
QStringList collectTrackMaterials() {
    QStringList materials;
    for (const auto& [path, list] : engine().getParamForAllObjects("Particle Track Material List"))
        materials += qStringToQStringList(list);
    materials.sort();
    materials.removeDuplicates();
    return materials;
}

// What the tracks themselves know. A user's object from the results shows the tracks of its material.
QStringList readFromTracks(const Values& values, const QString& parameter) {
    // Only the form of a user's object has a Track Material widget, as addSource adds it there
    // alone. So the test for the widget tells the two kinds of object apart; without it a result
    // object would look for tracks of a material that it cannot name.
    const bool isOfMaterial = isFromResults().holds(values) && values.widget("Track Material");
    QStringList items;
    for (const QString& path :
         getLocationPaths(isOfMaterial ? "Res PT for " + values["Track Material"] : values.objectPath()))
        items += qStringToQStringList(engine().getObjectParamValueByPath(path, parameter));
    return items;
}

RangeSource rangeAlongTracks(const QString& quantity) {
    return [quantity](const Values& values, int) {
        const bool isOfMaterial = isFromResults().holds(values) && values.widget("Track Material");
        // A result object carries its material in its name: "Res PT for Water" gives Water, the
        // part after the separator.
        const QString material =
            isOfMaterial ? values["Track Material"] : getNameFromPath(values.objectPath()).section(" PT for ", 1);
        const Range range = Range::ofVariable(material + ".Particle " + quantity, "Conservative");
        // Not every case has the variable under the first name, so an empty range leads to a
        // second try: for Time and Water, first Water.Particle Time, then Water.Particle Traveling
        // Time.
        return range.isEmpty() ? Range::ofVariable(material + ".Particle Traveling " + quantity, "Conservative")
                               : range;
    };
}

// Uses the first entry alone if several were read. With no tracks value(0) gives an empty text
// instead of failing.
Range diameters(const Values& values, int) {
    return Range::fromTexts(readFromTracks(values, "Diameter Min").value(0),
                            readFromTracks(values, "Diameter Max").value(0));
}

// Two conditions that enclose some diameters must both hold.
bool areDiametersEnclosed(const Values& values) {
    // The second diameter's units are used for the comparison, so 1 mm counts as larger than 500
    // micron. If a number cannot be read, the first is taken as not larger.
    const auto first = NumberText::parse(values["Particle Diameter"]),
               second = NumberText::parse(values["Particle Diameter Two"]);
    // Two letters suffice, since gte and lte behave here like gt and lt. "> 1" with "< 5" gives
    // gtlt and encloses the diameters between; so does "< 5" with "> 1", where the first is larger
    // and ltgt is expected. "> 5" with "< 1" gives gtlt where ltgt is expected, so either may
    // hold. N/A matches neither pattern.
    const QString conditions =
        values["Particle Diameter Condition"].left(2) + values["Particle Diameter Condition Two"].left(2);
    const bool isFirstLarger = first && second && first->in(second->units) > second->value;
    return conditions == (isFirstLarger ? "ltgt" : "gtlt");
}

void addSource(const Rows& geometry, bool isUsers) {
    if (isUsers) {
        // Results are offered as a source only if some object lists track materials; otherwise the
        // file is the only choice.
        geometry.row("Option", "Method").shownIf(!isImported()).choices([](const Values&) {
            const Choice file("From File", "TROV-4 Tracks From File");
            return collectTrackMaterials().isEmpty() ? Choices{file} : Choices{"From Res", file};
        });
        // Two of the source conditions read this parameter, so the form has to know it.
        geometry.fact("Track File Type");
        geometry.add<FileParamWgt>("Input File", "File", "TROV4PT").shownIf(isFromTrackFile());
    }
    addDomains(geometry).shownIf(isFromResults());
    if (isUsers) {
        geometry.add<ComboParamWgt>("Track Material", "Material").usedIf(isFromResults()).choices([](const Values&) {
            return namesAsChoices(collectTrackMaterials());
        });
        geometry.add<MultiSelectComboParamWgt>("Injection Filter", "Injections")
            .shownIf(isImported())
            .choices([](const Values& values) {
                Choices injections;
                // The path is the stored value and the display name only its label, so injections
                // with similar names stay distinct.
                for (const QString& path : readFromTracks(values, "Injection Filter List"))
                    injections.push_back(Choice::named(path, getLocationDisplayName(path)));
                return injections;
            });
    }
    const Condition byFactor = is("Reduction or Max Tracks", "Reduction");
    geometry.row("Reduction or Max Tracks", "Reduction Type")
        .choices({{"Max Tracks", "Maximum Number of Tracks"}, {"Reduction", "Reduction Factor"}});
    geometry.row("Maximum Number of Tracks", "Max Tracks").range(1, 1e9).shownIf(!byFactor);
    geometry.row("Reduction Factor", "Reduction").range(1, 1e6).shownIf(byFactor);
}

void addLimits(const Rows& limits) {
    const Row option = limits.row("Limit Track Option", "Limits Option");
    // The original choices are fetched before they are replaced, as the lambda returns them for
    // tracks from results and imports. The list must not be empty, because its first entry is the
    // one left for a track file.
    option.choices([all = option.as<ComboParamWgt>().getChoices()](const Values& values) {
        if (!isFromTrackFile().holds(values))
            return all;
        // The value is moved to the remaining choice only during an edit. Showing an existing
        // object leaves its setting as it is.
        if (values.isEdit())
            values.set("Limit Track Option", all.front().value);
        return Choices{all.front()};
    });
    const Rows specified = limits.section().shownIf(is("Limit Track Option", "User Specified"));
    specified.row("Track Limit Type", "Limit Type").choices([](const Values& values) {
        return Choices{"Time", isImported().holds(values) ? "Diameter" : "Distance"};
    });
    // The names are put together from both loops, with the blank inside the end: "Track Start
    // Time", "Track End Time", "Track Start Distance" and "Track End Distance". They have to match
    // the object's parameters letter by letter.
    for (const QString quantity : {"Time", "Distance"})
        for (const char* end : {"Start ", "End "})
            specified.row("Track " + (end + quantity), end + quantity)
                .slider(rangeAlongTracks(quantity))
                .shownIf(is("Track Limit Type", quantity));
}

void addDiameterFilter(const Rows& rows) {
    const Choices conditions = {{"gt", ">"}, {"gte", ">="}, {"lt", "<"}, {"lte", "<="}, {"eq", "=="}};
    // Only the second condition can be N/A, which turns the filter into a single comparison and
    // disables the second diameter.
    Choices optionalConditions = conditions;
    optionalConditions.insert(optionalConditions.begin(), Choice("NA", "N/A"));
    rows.row("Filter On Diameter", "Diameter");
    const Rows filter = rows.section().shownIf(isOn("Filter On Diameter"));
    filter.row("Particle Diameter Condition", "").choices(conditions);
    filter.row("Particle Diameter", "").slider(diameters);
    filter.row("Particle Diameter Condition Two", "OR")
        .labelIf({areDiametersEnclosed}, "AND")
        .choices(optionalConditions);
    filter.row("Particle Diameter Two", "").slider(diameters).enabledIf(!is("Particle Diameter Condition Two", "NA"));
}

// The text in end is part of the parameter names as well as of the labels: Start leads to "Filter
// On Start", "Starting Boundary" and "Start Boundary List". It is no free wording.
void addBoundaryFilter(const Rows& rows, const QString& end, const QStringList& categories) {
    rows.row("Filter On " + end, end + " Region");
    const LocatorOptions options = {
        .categories = categories, .multiple = true, .dialogTitle = end + "ing Boundary Selector"};
    const Row row = rows.add<LocatorParamWgt>(end + "ing Boundary", "", options).shownIf(isOn("Filter On " + end));
    // Narrows the selector to the boundaries that the tracks list as their start or end. The
    // lambda owns a copy of end because it runs after this function has returned.
    row.whileInSight([end, &locator = row.as<LocatorParamWgt>()](const Values& values) {
        locator.setAllowedNames(readFromTracks(values, end + " Boundary List"));
    });
    startWithFirstLocation(row);
}

void addFilter(const Rows& filter) {
    filter.row("Filter On Track Selection", "Track");
    filter.row("Track Selection", "").shownIf(isOn("Filter On Track Selection"));
    // The sources differ in what they allow: a selection of tracks is open to all, diameters to
    // results and imports, and boundaries to results alone.
    addDiameterFilter(filter.section().enabledIf(!isFromTrackFile()));
    const Rows boundaries = filter.section().enabledIf(isFromResults());
    addBoundaryFilter(boundaries, "Start", {"region2d", "pir"});
    addBoundaryFilter(boundaries, "End", {"region2d"});
    filter.radio("Any All Condition", "");
}

void addSymbolTab(const Rows& tab) {
    // Read once, while the tab is built. A change of the preference does not reach an editor that
    // already exists.
    const bool hasBetaFeatures = preferences().getBoolValue("Enable Beta Features");
    const Condition byDiameter = is("Symbol Size Option", "Particle Diameter");
    const Rows symbols = tab.checkGroup("Draw Symbols", "Show Symbols");
    symbols.row("Symbol Max Time Selection", "Max Time is");
    symbols.row("Symbol Start Time", "Max Time").enabledIf(is("Symbol Max Time Selection", "User Specified"));
    symbols.row("Symbol Stop Time", "Min Time");
    symbols.row("Symbol Time Interval", "Interval");
    symbols.add<ComboParamWgt>("Track Symbol", "Symbol").choices(pathSymbols());
    const Condition mayBeAbsolute = hasBetaFeatures ? always() : byDiameter;
    // The scale type is disabled when the size no longer follows the diameter. An Absolute left
    // behind could then not be changed by the user, so it goes back to Relative first.
    symbols.row("Symbol Size Option", "Size Option").onEdit([mayBeAbsolute](const Values& values) {
        if (!mayBeAbsolute.holds(values))
            values.set("Symbol Scale Type", "Relative");
    });
    symbols.radio("Symbol Scale Type", "Scale Type").enabledIf(mayBeAbsolute);
    symbols.row("Symbol Size", "Scale").slider(0, 10);
    if (hasBetaFeatures)
        symbols.row("Size Range Factor", "Size Range\nFactor (Beta)")
            .slider(-10, 1)
            .shownIf(byDiameter && is("Symbol Scale Type", "Relative"));

    addPathShape(tab.checkGroup("Draw Tracks", "Show Tracks"), "Track Drawing Mode", "Track Type", "Track Line Width",
                 "Track Size");
    addNumberStyle(tab.checkGroup("Show Track Labels", "Show Track Numbers"));
}

void addInfoTab(const Rows& info) {
    info.display("File", valueOf("Input File")).shownIf(isImported());
    info.readOnly("Number of Tracks", "Total Tracks");
    info.readOnly("Track Index Range", "Index Range");
    info.readOnly("Number of Displayed Tracks", "Total Shown");
    info.add<MultiLineParamWgt>("Tracks Displayed", "Tracks", true);
}

} // namespace

ParticleTrackEditor::ParticleTrackEditor(QWidget* parent, const QString& name, const QString& type)
    : CaseObjectEditor(parent, name, {.type = type, .autoLegend = true}) {
    const FormBuilder form(*this, "Particle Track Editor");
    const Rows geometry = form.tab("Geometry");
    addSource(geometry, type == "PARTICLE TRACK");
    addLimits(geometry.group({}));
    addFilter(geometry.checkGroup("Activate Filter", "Filter"));
    addColourTab(form);
    addSymbolTab(form.tab("Symbol"));
    addRenderTab(form, FaceRender::symbols);
    addViewTab(form);
    addInfoTab(form.tab("Info"));

    QPushButton* reread = getExtraButton();
    reread->setText(translated("Reread"));
    reread->setToolTip(translated("Reread the Data file."));
    connect(reread, &QPushButton::clicked, this, &ParticleTrackEditor::rereadPTDataFile);
    // The button belongs to imports alone, since rereadPTDataFile sends a fixed import type. Its
    // visibility follows the source by a rule, as the user can switch it while the form is open.
    geometry.rule([reread](const Values& values) { reread->setVisible(isImported().holds(values)); });
}

// The general defaults come first, because the entries for the source have to replace them.
// Without any material the track material becomes empty and the source a file.
void ParticleTrackEditor::getDefaultState(ParamMap& state) {
    ZAQObjectEditor::getDefaultState(state);
    const QStringList materials = collectTrackMaterials();
    state["Option"] = materials.isEmpty() ? "From File" : "From Res";
    state["Track Material"] = materials.value(0);
    // For an applied object a reset covers the other settings but keeps the source, so these three
    // take their values from the form again.
    if (isStateApplied()) // the tracks stay the same
        for (const char* source : {"Option", "Track Material", "Input File"})
            state[source] = getValue(source);
}

void ParticleTrackEditor::updateAction() {
    if (getType() == "RES PARTICLE TRACK")
        showOnApply();
}

// Imports the file anew under the name that the form holds, instead of asking the object to update
// itself.
void ParticleTrackEditor::rereadPTDataFile() {
    sendZAQ(yol::QStringActionBuilder("import")
                .addParam("filename", getValue("Input File"))
                .addParam("type", "DRELIN PT")
                .getZAQ());
}
