/*
 * Builds the export form for three modes on top of the engine's object EXPORT and prepares the
 * action that writes the file. The constructor lays out two tabs whose conditions and rules react
 * to the form's values, above all to "Export Type", from which formatOf() derives the extension
 * and the location parameter. open() puts the editor in a dialog, and start() then loads the
 * engine's values and adapts them to the mode. Before the export, isReadyToApply() looks for
 * missing choices and completes the file name, and mayWrite() settles overwriting and picks the
 * action.
 */
#include "Orvo/src/files/ExportEditor.h"

#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/base/Queries.h"
#include "Orvo/src/widgets/LocationNames.h"
#include "Orvo/src/widgets/LocatorParamWgt.h"
#include "Orvo/src/widgets/VariableWidgets.h"
#include "yol/GuiApplication/ConfigStoreBase.h"
#include "yol/GuiApplication/FileSelectionDialogBase.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/GuiUnitSystemHandler.h"
#include "yol/GuiWidgets/NumberWidgets.h"
#include "yol/GuiWidgets/TextWidgets.h"

namespace {

// What an export type entails. The file type selects the file dialog's setting and the default
// folder; the extension has no dot; location is null where there is no location to choose.
struct Format {
    QString type;
    const char *fileType, *extension;
    const char* location; // the parameter that says what is written
};

// The type must match the value of "Export Type" letter by letter. The first entry also serves as
// the fallback for a value that is not listed, so Generic has to stay in front.
const Format formats[] = {
    {"Generic", "Post Export Save CSV", "csv", "Location List"},
    {"BC Profile", "Post Export Save CSV", "csv", "Location List"},
    {"Case Summary", "Post Export Save XML", "xml", nullptr},
    {"Geometry Only", "Post Export Save CSV", "csv", "Location List"},
    {"STL", "Post Export Save STL", "stl", "Location List"},
    {"VORYN", "Voryn Export", "sfe", "VORYN Export Locator"},
    {"External Data", "Post Export Save MRLX", "mrlx", "Location"},
};

// Returns a copy, because the extension can depend on a second parameter: VORYN gives "sfe", but
// "xml" once its file format is "Simulation". An empty or unknown type counts as Generic.
Format formatOf(const Values& values) {
    const Format* known = std::ranges::find(formats, values["Export Type"], &Format::type);
    Format format = known == std::end(formats) ? formats[0] : *known;
    if (format.type == "VORYN" && values["VORYN File Format"] == "Simulation")
        format.extension = "xml";
    return format;
}

Condition typeIs(const QStringList& types) {
    return isOneOf("Export Type", types);
}

// Fits the file name to the present type, so that "a.csv" becomes "a.stl" on a change from Generic
// to STL. An empty name stays empty; otherwise it would turn into a bare extension and no longer
// count as missing.
void followExtension(const Values& values) {
    if (const QString file = values["Export File"]; !file.isEmpty())
        values.set("Export File", QStringUtils::setFileExtension(file, formatOf(values).extension));
}

// For other programs the list leaves out "Current" and the systems in ownOnly. The entry "Current"
// shows the name of the system in use, but its value remains "Current".
Choices unitSystems(bool forOtherPrograms) {
    static const QStringList ownOnly = {"Custom", "US Customary", "English Engineering", "British Technical"};
    const yol::GuiUnitSystemHandler& units = *yol::GuiUnitSystemHandler::instance();
    Choices systems;
    if (!forOtherPrograms)
        systems.push_back(
            Choice::named("Current", QUserMsg("Current").str() + " ( " + units.getCurrentSystem() + " )"));
    for (const QString& name : units.getUnitSystemNames())
        if (!forOtherPrograms || !ownOnly.contains(name))
            systems.push_back(Choice::named(name));
    return systems;
}

// Gives the message for the first gap found, or an empty string when the choices are complete. The
// location is looked up through formatOf(), so each mode is checked on its own parameter, and a
// Case Summary, whose location is null, skips that check.
QString findMissingChoice(const Values& values) {
    const char* location = formatOf(values).location;
    if (values["Export File"].isEmpty())
        return "Please specify a filename.";
    if (location && values[location].isEmpty())
        return "Please select a Location to export.";
    if (values["Export Type"] == "BC Profile" && values["Spatial Variables"].isEmpty())
        return "Please select at least one spatial field.";
    return {};
}

// Ties a note to a function of the form's values: the rule computes the text anew from them. It
// captures the row and the reader by value, since it outlives this call.
void setNote(const Row& note, Reader<QString> text) {
    note.rule([note, text](const Values& values) { note->setValue(text(values)); });
}

// --- Locations and variables

void followType(LocatorOptions& locations, const QString& type) {
    // Generic and BC Profile take several locations that carry variables; for the other types,
    // such as STL, a single surface is chosen.
    locations.multiple = type == "Generic" || type == "BC Profile";
    locations.categories = {locations.multiple ? "has-variable" : "surface"};
}

void addGeometry(const Rows& rows) {
    const Condition isProfile = typeIs({"BC Profile"});
    const Rows geometry = rows.checkGroup("Export Geometry", "Export Geometry Information");
    // A BC Profile shows the group without its check box, so the geometry cannot be switched off
    // there; for Generic the box comes back.
    geometry.shownIf(typeIs({"Generic", "BC Profile"})).rule([geometry, isProfile](const Values& values) {
        geometry.as<ParamWgtGroup>().setCheckVisibility(!isProfile.holds(values));
    });
    geometry.row("Export Connectivity", "Line and Face Connectivity").labelIf(isProfile, "Face Connectivity");
    geometry.row("Export Node Numbers", "Node Numbers").shownIf(!isProfile);
}

void addVariables(const Rows& rows, const QString& name, VariableListParamWgt::Kind kind, const Condition& isShown) {
    auto& list = rows.add<VariableListParamWgt>(name, {}, kind).shownIf(isShown).as<VariableListParamWgt>();
    list.setVisibleRows(kind == VariableListParamWgt::all ? 8 : 4);
}

// Lists the fixed variables of a profile as rich text. A profile without an entry, such as
// "Custom", gets an empty list, but the note is hidden for that one.
QString bcProfileDescription(const Values& values) {
    static const QHash<QString, QStringList> variables = {
        {"Inlet Velocity", {"Velocity Vector *"}},
        {"Inlet Total Pressure", {"Total Pressure *", "Total Temperature *", "Velocity Direction *"}},
        {"Inlet Direction", {"Velocity Direction *"}},
        {"Inlet Supersonic", {"Velocity Vector *", "Pressure", "Temperature"}},
        {"Outlet Pressure", {"Pressure"}},
        {"Wall", {"Velocity Vector *", "Temperature"}},
    };
    const QString profile = values["BC Profile Type"];
    QString text =
        QUserMsg("For the <b>%1</b> profile,<br>the following variables will be exported: <br>").arg(profile);
    for (const QString& variable : variables.value(profile))
        text += QString("&nbsp;").repeated(6) + "<i>" + variable + "</i> <br>";
    // The footnote is for starred variables, so "Outlet Pressure" with its plain "Pressure" goes
    // without. The search covers the introduction too, which therefore must not contain a star.
    if (text.contains('*'))
        text += "<br>&nbsp;&nbsp;" + QUserMsg("<i>* 'in Stn Frame' if available</i><br>").str();
    return text;
}

// --- Loads for the structural solver

QString forcesNote(const Values& values) {
    // Follows a chain of objects: the chosen user surface, its associated boundary, that
    // boundary's case, the case's results file and at last the expert parameter in it. A broken
    // link at the surface or boundary ends in a message that names it; with no surface chosen the
    // note is empty.
    const QString name = values["VORYN Export Locator"];
    if (name.isEmpty())
        return {};
    const auto read = [](const QString& path, const char* parameter) {
        return engine().getObjectParamValueByPath(path, parameter);
    };
    // The locator may hold a full path or a bare name: "Load" becomes "/USER SURFACE:Load", while
    // "/USER SURFACE:Load" stays.
    const QString surface = name.startsWith('/') ? name : "/USER SURFACE:" + name;
    if (read(surface, "Option").compare("VORYN", Qt::CaseInsensitive) != 0)
        return "This USER SURFACE is not valid for Voryn export.";
    const QString boundary = read(surface, "Associated Boundary");
    // The boundary's name counts only while its flag is on, so both are tested.
    if (!QStringUtils::isTrue(read(surface, "Associated Boundary Specified")) || boundary.isEmpty())
        return "No associated boundary is specified for this Voryn surface.";
    // Starts as false, so if the call leaves it untouched the note says that the reference
    // pressure is excluded.
    bool isIncluded = false;
    getExpertParamValue("include pref in forces",
                        caseResultsFile(read(getNamedPath(boundary, "region2d"), "Case Name")), isIncluded);
    return isIncluded ? "Calculated forces for the associated file include the reference pressure. To exclude it, set "
                        "the expert parameter: 'include pref in forces = f'."
                      : "Calculated forces for the associated file exclude the reference pressure. To include it, set "
                        "the expert parameter: 'include pref in forces = t'.";
}

void addStructuralLoads(const Rows& rows) {
    // Editing the format also changes the file name, because formatOf() gives "xml" for
    // "Simulation" and "sfe" otherwise.
    rows.add<ComboParamWgt>("VORYN File Format", "File Format")
        .choices({{"VORYN", "Voryn Load Commands (SFE or D)"}, {"Simulation", "QZ Simulation Input (XML)"}})
        .onEdit(followExtension);
    rows.add<ComboParamWgt>("VORYN Export Data", "Export Data")
        .choices({{"Element Pressure", "Normal Stress Vector"},
                  {"Element Shear", "Tangential Stress Vector"},
                  {"Element Stress", "Stress Vector"},
                  {"Element Convection", "Heat Transfer Coefficient"},
                  {"Element Heat Flux", "Heat Flux"},
                  {"Node Temperature", "Temperature"}});
    // The reference pressure matters for pressure and stresses; with heat or temperature data the
    // note is hidden.
    setNote(
        rows.note({}).shownIf(isOneOf("VORYN Export Data", {"Element Pressure", "Element Stress", "Element Shear"})),
        forcesNote);

    const Rows bulk = rows.checkGroup("VORYN Specify Reference Temperature", "Specify reference (bulk) temperature")
                          .shownIf(is("VORYN Export Data", "Element Convection"));
    bulk.add<FloatParamWgt>("VORYN Reference Temperature", "Bulk Temperature")
        .as<FloatParamWgt>()
        .setQuantityType("Temperature");
    bulk.add<FloatParamWgt>("VORYN Supplemental HTC", "Supplemental HTC")
        .as<FloatParamWgt>()
        .setQuantityType("Heat Transfer Coefficient");
    bulk.note(
        "Supplemental Heat Transfer Coefficient will replace any negative HTC at nodes where the choice of bulk "
        "temperature is not physical. When it is set to a non-zero value, the local bulk temperature will also be "
        "adjusted to maintain correct heat flow at such nodes.");
}

// --- The second tab

void addFormatting(const Rows& rows) {
    const Condition isGeneric = typeIs({"Generic"});
    const Rows vectors = rows.group("Vector Variables").shownIf(isGeneric);
    // The group is hidden for a BC Profile, but its parameter still holds a value. If "Components"
    // was chosen for Generic and the type changes to BC Profile, the rule puts it back to
    // "Scalar".
    vectors.radio("Vector Display", "Vector Display", {"Components", "Scalar"}).rule([](const Values& values) {
        if (!typeIs({"Generic", "Geometry Only", "STL"}).holds(values))
            values.set("Vector Display", "Scalar");
    });
    vectors.add<ComboParamWgt>("Vector Brackets", "Brackets")
        .choices({{"-", "None"}, {"()", "( )"}, {"<>", "< >"}, {"{}", "{ }"}, {"[]", "[ ]"}})
        .enabledIf(is("Vector Display", "Components"));

    // Faces and lines count on all their nodes.
    const Rows undefined = rows.checkGroup("Export Null Data", "Include Nodes With Undefined Variable");
    // Connectivity refers to nodes that must then be in the file, so it switches this group on and
    // hides its check box, which keeps the user from switching it off again. The token for
    // undefined values can still be chosen.
    undefined.shownIf(typeIs({"Generic", "BC Profile"})).rule([undefined](const Values& values) {
        if (values.isOn("Export Connectivity") && !values.isOn("Export Null Data"))
            values.set("Export Null Data", "True");
        undefined.as<ParamWgtGroup>().setCheckVisibility(!values.isOn("Export Connectivity"));
    });
    undefined.add<ComboParamWgt>("Null Token")
        .choices(namesAsChoices({"0", "<null>", "null", "nil", "n/a", "<>", "-", "~"}));
    rows.row("Precision").range(1, 20);

    const Rows text = rows.section().shownIf(isGeneric);
    // The quotation marks are part of the first three values, which is why they are raw strings;
    // they keep a blank or comma visible as the parameter's value. "TAB" goes without them.
    text.add<ComboParamWgt>("Separator")
        .choices({{R"(", ")", "Comma Space"}, {R"(" ")", "Space"}, {R"(",")", "Comma"}, {"TAB", "Tab"}});
    text.row("Include File Information", "Include File Info Header");
    text.row("Include Header");
    text.note(
        "<b>Note:</b> Setting these parameters to a value other than those noted below may prevent the exported "
        "file from being readable on Import:<br>&nbsp;&nbsp;Vector Display = <i>Scalar</i><br>&nbsp;&nbsp;Separator "
        "= <i>Comma Space</i> or <i>Comma</i><br>&nbsp;&nbsp;Include Header = <i>On</i><br>");
}

} // namespace

// Blocks until the dialog is closed. The titles are indexed by mode, so their order must follow
// that of ExportType.
bool ExportEditor::open(QWidget* parent, ExportType mode) {
    const char* const titles[] = {"Export", "Export Stavra Load File", "Export External Data File"};
    DialogWindow window(parent, QUserMsg(titles[mode]));
    auto* editor = new ExportEditor(mode);
    window.setWidget(editor);
    window.setHelpButtonVisible(false);
    window.getAcceptButton()->setText(QUserMsg("Save"));
    window.setCharWidth(76);
    window.setCharHeight(mode == VorynExport ? 30 : 40);
    // Connected before start(), so that the file name filled in there also reaches the button.
    connect(editor->getForm().find("Export File"), &ParamWgt::valueChanged, &window,
            [&window](const QString& file) { window.enableOkButton(!file.isEmpty()); });
    editor->start();
    return yol::gui::runModal(window) == QDialog::Accepted;
}

// Lays out the form but loads no values; start() does that once the form is complete. The help
// words are indexed by mode, like the titles in open(). There is no apply row, as the dialog's own
// button takes its place.
ExportEditor::ExportEditor(ExportType mode)
    : ZAQObjectEditor(nullptr, "EXPORT", {.type = "EXPORT", .applyRow = false}), mode_(mode) {
    const QString helpWords[] = {"", "Voryn", "External Data"};
    const FormBuilder form(*this, "Export Editor");
    setCaptionEnabled(false);
    addOptions(form.tab("Options", helpWords[mode]));
    addFormatting(form.tab("Formatting", helpWords[mode]));
}

void ExportEditor::addOptions(const Rows& rows) {
    const Row file = rows.add<FileParamWgt>("Export File", "File");
    file.rule([file](const Values& values) { file.as<FileParamWgt>().setFileType(formatOf(values).fileType); });
    // The row exists in each mode, though GenericExport alone shows it: formatOf() and the
    // conditions read its value. The types of the other two modes are not among the choices;
    // start() sets them.
    rows.add<ComboParamWgt>("Export Type", "Type")
        .choices({"Generic", "BC Profile", "Case Summary", "Geometry Only", "STL"})
        .onEdit(followExtension)
        ->setShown(mode_ == GenericExport);

    const Condition hasValues = typeIs({"Generic", "BC Profile"}), isProfile = typeIs({"BC Profile"});
    // Each mode writes its location to a parameter of its own, the same one that the table of
    // formats names. If the two differ, findMissingChoice() looks at the wrong parameter.
    if (mode_ == VorynExport) {
        rows.add<LocatorParamWgt>("VORYN Export Locator", "Location", LocatorOptions{.types = {"USER SURFACE"}});
    } else if (mode_ == ExternalDataExport) {
        rows.add<LocatorParamWgt>("Location", {}, LocatorOptions{.categories = {"region2d"}, .multiple = true});
    } else {
        const Rows locations = rows.section().shownIf(!typeIs({"Case Summary"}));
        const Row list = locations.add<LocatorParamWgt>("Location List", "Locations", LocatorOptions{.multiple = true});
        // The type can change while the dialog is open, so the rule adjusts the locator's options
        // to it.
        list.rule(
            [list](const Values& values) { followType(list.as<LocatorParamWgt>().options(), values["Export Type"]); });
        locations.add<StringParamWgt>("Export Location Aliases", "Name Aliases");
        locations
            .add<LocatorParamWgt>("Export Coord Frame", "Coord Frame",
                                  LocatorOptions{.types = {"COORDINATE FRAME"}, .entries = {"Global"}})
            .shownIf(hasValues);
    }
    rows.add<ComboParamWgt>("Export Units System", "Unit System").choices(unitSystems(mode_ == ExternalDataExport));
    rows.row("Export Variable Type", "Boundary Data").shownIf(!typeIs({"Case Summary", "Geometry Only", "STL"}));

    // The structural loads need none of the rows below, so the mode ends here, as the external
    // data does after its own variables.
    if (mode_ == VorynExport)
        return addStructuralLoads(rows);
    if (mode_ == ExternalDataExport) {
        addVariables(rows, "External Export Data", VariableListParamWgt::external, always());
        const Rows more = rows.rollingGroup("Select Additional Variables");
        more.as<ParamWgtGroup>().rollUp();
        return addVariables(more, "Additional Variable List", VariableListParamWgt::scalars, always());
    }
    rows.add<ComboParamWgt>("BC Profile Type", "Profile Type")
        .choices({"Inlet Velocity", "Inlet Total Pressure", "Inlet Direction", "Inlet Supersonic", "Outlet Pressure",
                  "Wall", "Custom"})
        .shownIf(isProfile);
    addGeometry(rows);
    const Rows spatial = rows.rollingGroup("Spatial Fields").shownIf(isProfile);
    // Can start rolled up because start() fills in X,Y,Z when the list is empty.
    spatial.as<ParamWgtGroup>().rollUp();
    addVariables(spatial, "Spatial Variables", VariableListParamWgt::spatial, always());
    // The user picks variables for Generic and for a custom profile. The other profiles have a
    // fixed set, so the note below takes the place of the list.
    const Condition isCustom = is("BC Profile Type", "Custom");
    addVariables(rows, "Variable List", VariableListParamWgt::all, typeIs({"Generic"}) || (isProfile && isCustom));
    setNote(rows.note({}).shownIf(isProfile && !isCustom), bcProfileDescription);
}

// Loads the settings of the last export and adapts them to this mode. The type comes first, since
// the extension and the default folder are derived from it.
void ExportEditor::start() {
    updateZAQ();
    const Values values(getForm(), {});
    // Taken before the type changes, to tell whether the file name has to follow. After "a.csv"
    // from a Generic export, the VORYN mode makes it "a.sfe"; if the extension stays the same, the
    // name is left alone, even with an ending of the user's own.
    const QString lastExtension = formatOf(values).extension;
    if (mode_ != GenericExport)
        values.set("Export Type", mode_ == VorynExport ? "VORYN" : "External Data");
    else if (typeIs({"VORYN", "External Data"}).holds(values))
        values.set("Export Type", "Generic");
    if (formatOf(values).extension != lastExtension)
        followExtension(values);

    // Where the engine's value is not one of this dialog.
    for (const char* name : {"Export Units System", "BC Profile Type", "VORYN File Format", "VORYN Export Data"})
        if (const auto* list = qobject_cast<ComboParamWgt*>(values.widget(name))) {
            // A name without a combo box in this mode has been skipped by the cast. A value that
            // is not offered gives way to the first choice, as with "US Customary" when external
            // data is exported.
            const Choices choices = list->getChoices();
            if (std::ranges::find(choices, list->getValue(), &Choice::value) == choices.end())
                values.set(name, choices.front().value);
        }
    if (values["Spatial Variables"].isEmpty())
        values.set("Spatial Variables", "X,Y,Z");
    // A relative name is placed in the default folder of the file type; an absolute path stays as
    // it is.
    const QDir folder = ConfigStoreBase::baseInstance()->getSaveFileDefaultDir(formatOf(values).fileType);
    values.set("Export File", folder.absoluteFilePath(values["Export File"]));
}

// Goes from the cheap checks to the one that may ask the user: mayWrite() comes last, so nobody is
// asked about overwriting when something else stops the export.
bool ExportEditor::isReadyToApply() {
    const Values values(getForm(), {});
    if (const QString missing = findMissingChoice(values); !missing.isEmpty()) {
        MessageHandler::displayMessage(QUserMsg(missing), QMessageBox::Information, QUserMsg("Warning"));
        return false;
    }
    // "a" becomes "a.csv" for Generic, while a typed ending such as "a.txt" is kept. This has to
    // precede mayWrite(), which must see the final name.
    if (QFileInfo(values["Export File"]).suffix().isEmpty())
        followExtension(values);
    return ZAQObjectEditor::isReadyToApply() && mayWrite(values["Export File"]);
}

bool ExportEditor::mayWrite(const QString& file) {
    // simplified() also trims, so a blank at either end of the name is refused as well.
    if (file != file.simplified() || file.endsWith('\\')) { // the engine would read another name
        MessageHandler::displayMessage(
            QUserMsg("'%1' cannot be used: a file name must not hold tabs or several blanks in a row.").arg(file),
            QMessageBox::Warning);
        return false;
    }
    // With a remote host the file is not on this machine, so the local checks are skipped, and the
    // action below overwrites without asking.
    const bool isRemote = ConfigStoreBase::baseInstance()->getUseRemoteHost();
    if (!isRemote && !FileChecker::isGoodForWriting(file))
        return false;
    // Consent holds for one name: if the export is tried again with the same file, the user is not
    // asked twice, but another existing file brings the question back.
    if (!isRemote && QFileInfo::exists(file) && file != overwrittenFile_) {
        if (!askToOverwrite(QUserMsg("File already exists...\n%1").arg(file)))
            return false;
        overwrittenFile_ = file;
    }
    // For this export alone.
    setAction(isRemote || file == overwrittenFile_ ? ">export overwrite=true" : ">export");
    return true;
}
