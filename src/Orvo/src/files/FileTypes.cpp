/*
 * Lists the kinds of file that the dialog can ask for, each with its title, open mode, name
 * filters, message, suffix and help id. knownFileTypes() builds the list anew on each call, so the
 * filters for results and movies follow the beta preference and the environment at that moment.
 * The type names are keys: the option panels, the import dialog and callers of getFileName() find
 * a type by them, so a name changed here has to change there too.
 */
#include "Orvo/src/files/FileTypes.h"

#include "yol/GuiApplication/PreferencesIF.h"
#include "yol/GuiUtilities/QUserMsg.h"

namespace {

// Gives the form that Qt's file dialog expects, with the patterns in parentheses after the label:
// "AVI" and "*.avi" become "AVI (*.avi)". FileSelectionDialog recognises the table formats by the
// part up to the parenthesis.
QString filter(const char* label, const QString& patterns) {
    return QUserMsg(label).str() + " (" + patterns + ")";
}

// Serves both "Load Results" and "Replace Results", so the two offer the same files.
QStringList resultsFilters() {
    const QString rulmex = "*.rxp *.grid *.soln *.droplet *.crystal *.swimsol";
    // Patterns without a wildcard, such as res or name.lun, match a file of just that name.
    // "*.d*mp*" takes in run.dmp as well as run.dump1.
    QString readable =
        "res *.res *.mres *.def *.gtm *.trov *.trn *.bak *.res.err *.d*mp* name.lun grd *.grd rso *.rso "
        "*.cgns *.cgs *.rst *.rth *.rmg *.rfl *.inn *.brfl *.brmg *.brst *.brth *.cdb *.inp *.cas "
        "*.cas.gz *.dat *.dat.gz *.cdat *.cdat.gz *.msh *.msh.gz *.KDNEUT *.kdneut *.wqdb *.cmdb *.plind";
    // The preference affects just the combined filter; the separate RULMEX filter below is listed
    // either way.
    if (preferences().getBoolValue("Enable Beta Features"))
        readable += " " + rulmex;
    return {filter("All Readable Files", readable),
            filter("Trov", "res *.res *.mres *.trn *.bak *.res.err *.def *.gtm *.trov"),
            filter("DRELIN", "*.cas *.cas.gz *.dat *.dat.gz *.cdat *.cdat.gz *.msh *.msh.gz"),
            filter("Voryn", "*.rst *.rth *.rmg *.rfl *.inn *.brfl *.brmg *.brst *.brth *.inp *.cdb"),
            filter("Voryn Meshing", "*.cmdb *.wqdb"),
            filter("RULMEX", rulmex),
            filter("KODAV Neutral Files", "*.kdneut *.KDNEUT"),
            filter("CGNS", "*.cgns *.cgs"),
            filter("Pellor", "*.plind"),
            filter("Trov-Rimbeck", "name.lun grd *.grd rso *.rso"),
            filter("Trov-4", "*.d*mp*"),
            filter("All Files", "*")};
}

// Gives six filters, or ten with the extended codecs. The combined filter comes after the single
// formats, next to last.
QStringList movieFilters() {
    QStringList filters = {filter("Windows Media Video", "*.wmv"), filter("MPEG4", "*.mp4"), filter("AVI", "*.avi"),
                           filter("MPEG1", "*.mpg")};
    QString all = "*.mp4 *.avi *.wmv *.mpg";
    // Only the exact value "1" switches these on; an unset variable or another text such as "true"
    // does not.
    if (qEnvironmentVariable("TROV_EXTENDED_VIDEO_CODECS") == "1") {
        filters << filter("Apple Quicktime", "*.mov") << filter("MPEG2", "*.mp2") << filter("Shockwave Flash", "*.swf")
                << filter("Animated GIF", "*.gif");
        // Keeps the combined filter in step with the four formats just added; a new format needs
        // both lines.
        all += " *.mov *.mp2 *.swf *.gif";
    }
    return filters << filter("All Animation Files", all) << filter("All Files", "*");
}

} // namespace

std::vector<KnownFileType> knownFileTypes() {
    using enum YOLFileType::OpenModes;
    std::vector<KnownFileType> types;
    // Appends one type and derives its help id from the name: "Load Results" gets "Load Results
    // Dialog". The name itself is not translated, as it serves as a key, while title and message
    // go through QUserMsg.
    const auto add = [&](const char* name, const char* title, YOLFileType::OpenModes mode, const QStringList& filters,
                         const char* message = "", const char* suffix = "") {
        types.push_back({{name, QUserMsg(title), mode, filters, QUserMsg(message), suffix}, QString(name) + " Dialog"});
    };
    // Changes the entry added last, so a call must directly follow the add() that it belongs to.
    const auto help = [&](const char* id) { types.back().helpId = id; }; // where it is not named after the type

    const QString all = filter("All Files", "*"), state = filter("Lumora State", "*.cst");
    const QString session = filter("Lumora Session", "*.cse"), animation = filter("Lumora Animation", "*.can");
    const QString csv = filter("Comma Separated Values", "*.csv"), data = filter("Text Files", "*.txt *.dat");
    const QString stl = filter("STL Files", "*.stl");
    // Shared by saving and loading of comments, with the state format first.
    const QStringList comment = {state, filter("HTML Files", "*.htm *.html"), filter("Text Files", "*.txt")};
    const char* const noResults = "Selected Results file does not exist.\nChoose new file.";
    const char* const stateExists = "State File Already Exists...\n";

    // clang-format off
    add("Load Results", "Load Results File", open, resultsFilters(), noResults);
    add("Solution Monitoring", "Select a Run Directory (.dir)", directory, {filter("All Folders", "*")});
    // A type of its own although its filters and message are those of "Load Results": under this
    // name it gets no panel of load options.
    add("Replace Results", "Replace Results File", open, resultsFilters(), noResults);
    // The first filter is the union of the three that follow it; a new pattern in one of them
    // belongs there too.
    add("Load Timesteps", "Add Timestep Files", open,
        {filter("All Results", "res *.res *.trn *.bak *.res.err"), filter("Trov-Solver Results", "res *.res *.trn"),
         filter("Trov-Solver Backup Results", "*.bak"), filter("Trov-Solver Error Results", "*.res.err"), all});
    add("Read State", "Load State File", open, {state, all}, "Selected State file does not exist.\nChoose new file.");
    add("TROV4PT", "Select Trov-4 Particle Track File", open, {filter("Trov-4 Particle Track Files", "*.trk"), data, all});

    // The four exports share the title "Export" and are told apart by their names alone.
    add("Post Export Save CSV", "Export", save, {csv, all});
    help("Post Export Dialog Save CSV");
    add("Post Export Save MRLX", "Export", save, {filter("Voryn External Data", "*.mrlx"), all});
    help("Post Export Dialog Save MRLX");
    add("Post Export Save XML", "Export", save, {filter("Case Summary Files", "*.xml"), all});
    help("Post Export Dialog Save XML");
    add("Post Export Save STL", "Export", save, {stl, all});
    help("Post Export Dialog Save STL");
    // The suffix is given without its dot, as in the other entries that have one.
    add("Voryn Export", "Export Stavra Load File", save,
        {filter("All Stavra Load Files", "*.sfe *.xml"), filter("Stavra SFE Load Files", "*.sfe"),
         filter("Stavra XML Load Files", "*.xml"), all}, "", "sfe");

    // TableExportOptions::enableFor() compares the labels "HTML", "Text" and "Comma Separated
    // Values - Excel Readable" with the chosen filter, so renaming one here alone would leave its
    // options disabled.
    add("Save Table", "Save Table to a file", save,
        {state, filter("HTML", "*.html *.htm"), filter("Comma Separated Values - Excel Readable", "*.csv"),
         filter("Text", "*.txt")}, "File already exists...");
    // The field for the table name is enabled by filters that contain "*.csv", here the first and
    // the last.
    add("Load Table", "Load Table from a file", open, {filter("All Readable Files", "*.cst *.csv"), state, csv});
    add("Save Comment", "Save Comment to a file", save, comment, "File already exists...");
    // The sum is a new list, so the combined filter is added for loading and the shared list stays
    // as it is for saving.
    add("Load Comment", "Load Comment from a file", open,
        comment + QStringList{filter("All Readable Files", "*.txt *.htm *.html *.cst")});
    add("Open Image", "Open an Image file", open,
        {filter("All Image Files", "*.png *.jpg *.jpeg"), filter("PNG Format", "*.png"),
         filter("JPEG Format", "*.jpg *.jpeg")});
    add("Output Directory", "Output Directory", directory, {all});
    add("Publish Report", "Publish Report", save,
        {filter("All Export Files", "*.htm *.html *.txt"), filter("QRB Format", "*.qrb"),
         filter("HTML Format", "*.htm *.html"), filter("Text Format", "*.txt"), all});
    add("Load Report Template", "Load Report Template File", open,
        {filter("All Report Files", "*.cst *.cse"), filter("State", "*.cst"), filter("Session", "*.cse"), all});
    // Same filter, message and suffix as "Save State"; the separate name gives it its own title
    // and help page.
    add("Save Report State", "Save Report State", save, {state}, stateExists, "cst");
    help("Save Report Template Dialog");
    add("Print Chart", "Save Picture", save,
        {filter("Output Format", "*.bmp *.png *.xpm *.pbm"), filter("PNG", "*.png"), filter("Windows Bitmap", "*.bmp"),
         filter("XPM", "*.xpm"), filter("PBM", "*.pbm")});

    add("Save State", "Save State", save, {state}, stateExists, "cst");
    add("Play Session", "Play Session File", open, {session, all},
        "Selected Session file does not exist.\nChoose new file.");
    add("Record Session", "Set Session File", save, {session}, "", "cse"); // its caller asks: overwrite or append?
    add("Load Macro", "Open Macro File", open, {session, all});
    add("Load Animation", "Load Animation", open, {animation, all},
        "Selected Animation file does not exist.\nChoose new file.");
    add("Save Animation", "Save Animation", save, {animation}, "Animation File Already Exists...\n", "can");

    // ImportFileDialog.cpp asks for this type, "Import DRELIN PT" and "Import Surface Or Line
    // Data" by name.
    add("Import Stavra", "Import Stavra CDB Surface", open,
        {filter("All Voryn Stavra Mesh Files", "*.xml *.cdb"), filter("Voryn Stavra CDB Mesh Files", "*.cdb"),
         filter("Voryn Stavra XML Mesh Files", "*.xml"), all});
    help("Import Voryn Dialog");
    add("Import Generic", "Import Trov Data File", open, {csv, data, all});
    add("Import Monitor Data", "Import Monitor Data", open,
        {filter("Results File", "*.res *.mres"), filter("Monitor Data Text File", "*.mon"), all});
    add("Import DRELIN PT", "Import DRELIN Particle Track File", open,
        {filter("DRELIN Particle Track files", "*.xml"), all});
    help("Import DRELIN Particle Track Dialog");
    add("Import STL", "Import STL File", open, {filter("STL files", "*.stl"), all});
    // Offers STL files too, for which the import dialog shows its length units.
    add("Import Surface Or Line Data", "Import Surface Or Line Data File", open, {csv, data, stl, all});
    add("Load Image", "Load Image", open, {filter("Image Files", "*.bmp *.jpg *.png *.ppm"), all},
        "Selected Image does not exist.\nChoose new file.");
    add("Save Movie", "Save Movie", save, movieFilters(), "", "mpg"); // who plays it is asked
    help("Save MPEG Dialog");
    // clang-format on
    return types;
}
