/*
 * Fills the options dialog with pages each time it is about to be shown. A page function describes
 * its rows through Rows, and addFormPage then finds the named rows and binds each to the
 * preference of that name, so a row's key decides where its value is kept. The form pages share
 * one Form, which lets a row on one page react to or set a row on another. The page for solution
 * units holds an editor of its own and is bound by hand.
 */
#include "Orvo/src/options/OptionsArea.h"

#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/files/SolutionUnitsEditor.h"
#include "Orvo/src/options/OptionWidgets.h"
#include "yol/GuiApplication/PreferencesDialogBase.h"
#include "yol/GuiWidgets/FormBuilder.h"
#include "yol/GuiWidgets/NumberWidgets.h"
#include "yol/GuiWidgets/TextWidgets.h"

#include <QFormLayout>
#include <QScrollArea>

namespace {

// Each row is named after its preference.

const QString nextLoadNote = "Changes made in this section will take effect the <b>next</b> time you load a file.";

// The key is the name of the stored preference and must stay as it is, even where it is spelled
// unlike the label. The returned Row lets callers chain rules such as onEdit.
Row addSwitch(const Rows& rows, const QString& key, const QString& label) {
    return rows.add<SimpleLogicalParamWgt>(key, label);
}

Row addChoice(const Rows& rows, const QString& key, const QString& label, const Choices& choices) {
    return rows.add<ComboParamWgt>(key, label).choices(choices);
}

void generalPage(const Rows& rows) {
    // The limit of 0.1 also sets the step of the arrows, which is a hundredth of it: 0.001.
    rows.add<DecimalParamWgt>("Interpolation Tolerance", "Interpolation tolerance", 0.1);
    rows.note("This tolerance controls variable interpolation accuracy on or near boundary surfaces. The value is "
              "specified as a percentage of domain extents.");
    rows.group("Angular Shift for Rotating Locations")
        .radio("Domain Rotation Behaviour", {},
               {"Automatic", {"Always Rotate", "Always rotate"}, {"Never Rotate", "Never rotate"}})
        .bare();

    const Rows beta = rows.group("Beta Features");
    addSwitch(beta, "Enable Beta Features", "Enable Beta Features");
    beta.note("A restart may be required for this option to take effect.");
    addSwitch(beta, "FSI Read 3D Data First", "VORYN Import: Read 3D elements when CDB file has both 2D and 3D types ");
    beta.note("Turn this on if you are transferring 3D temperature data and want to ensure that 3D elements are read "
              "from a CDB file that contains both 2D and 3D element types. If no 3D elements exist, then 2D elements "
              "are read as usual.");
    // The check box of this group is itself a preference, and the rows added through octree belong
    // to the group.
    const Rows octree = beta.checkGroup("Enable FSI Octree Surface Mapping", "Enable Octree FSI Surface Mapping");
    octree.add<LayerToleranceParamWgt>("FSI Octree Surface Mapping Layer Tolerance");
    octree.note("If a number nodes remain unmapped after importing an VORYN surface, try increasing or decreasing the "
                "Layer Tolerance to reduce or eliminate the number of unmapped nodes.");
}

void filesPage(const Rows& rows) {
    rows.note(nextLoadNote);
    const Rows general = rows.group("General");
    addSwitch(general, "Show Duplicate Results Load Warning",
              "Warn prior to loading the same results file more than once");
    addSwitch(general.group("Multi-Domain"), "Show Domain Selector", "Show domain selector before load");

    const Rows solver = rows.group("TROV");
    const QString massFlow = "Mass Flow Expression Method Used for Physical Surfaces";
    // The same text serves as the group's title and the row's key, so the row's label stays empty.
    // The values stored are "Interpolated" and "Approximated", not the long sentences.
    solver.group(massFlow).add<RadioColumnParamWgt>(
        massFlow, {},
        Choices{{"Interpolated", "Use surface shape approximated by the nearest control volume faces\n"
                                 "(not recommended for cases with GGI interfaces)"},
                {"Approximated", "Use surface mass flows computed from interpolated nodal values\n"
                                 "(recommended for general cases)"}});
    addSwitch(solver.group("Transient"), "Load Vars From Nearest Timestep",
              "Load missing variables from nearest FULL timestep");
    addSwitch(solver.group("Turbo"), "Dont Prompt Auto Template", "Don't prompt to auto-load reports");
    // An edit here copies the new value to the switch for auto-splitting on the Turbo page, so
    // "On" sets "On" there too. It works in one direction only: that switch can still be changed
    // by itself afterwards, and doing so leaves this one alone.
    addSwitch(solver, "Disable Region Load", "Don't load mesh regions").onEdit([](const Values& values) {
        values.set("Disable Autosplit Multicomponent Domains", values["Disable Region Load"]);
    });
    solver.note("<b>Note</b> that regions are needed for turbo initialization of multi-component domains.");

    // Both are made in one declaration because the second is a group inside the first.
    const Rows others = rows.group("Files other than TROV"), variables = others.group("Variables");
    addSwitch(variables, "Precalculate Global Ranges", "Pre-calculate global variable ranges");
    addSwitch(variables, "Convert to TROV5 Variable Names", "Translate variable names to TROV-Solver style names");
    variables.note("<b>Note</b> If this option is turned off, some features that rely on specific variable naming may "
                   "not work. Examples are mass flows, forces, reports and macros.");
    const Rows drelin = others.group("DRELIN");
    addSwitch(drelin, "Enable DRELIN Interior Face Zone Load", "Load interior face zones");
    addSwitch(drelin, "Show Constructed Drelin File History on Load", "Show Constructed Drelin File History on Load");
    addSwitch(drelin, "Show Drelin Old File Variable Warning", "Show warning for incompatible variables in old files");
    drelin.note("<b>Note</b> that Lumora has no reader for these files.");
    addSwitch(others.group("CGNS"), "Define CGNS Vectors", "Define vector variables");
}

void turboPage(const Rows& rows) {
    rows.note(nextLoadNote);
    addSwitch(rows, "Dont Prompt Auto Turbo Init", "Don't prompt for auto-initialization when in Turbo tab");
    addSwitch(rows, "Disable Autosplit Multicomponent Domains", "Disable auto-splitting of multi-component domains");
    addSwitch(rows, "Disable Automatic Component Ordering", "Disable automatic component ordering");
    addSwitch(rows, "Reduce Component Spacing in Blade to Blade View",
              "Reduce component spacing in Blade-to-Blade view");
    addSwitch(rows, "Enable TBR Case Comparison", "Enable TBR Case Comparison");
    const Rows names = rows.group("Additional Turbo Region Name Mapping");
    names.note("Names are <b>not</b> case sensitive");
    // The key is built from the label's part before the bracket: "Inlet (inlet, inflow)" is stored
    // as "Inlet Region Names", "Periodic 1 (per1, periodic 1)" as "Periodic 1 Region Names".
    // Changing that part of a label therefore changes which preference the row is bound to, while
    // the names in brackets can be reworded freely.
    for (const QString label :
         {"Hub (hub)", "Shroud (shroud)", "Blade (blade)", "Inlet (inlet, inflow)", "Outlet (outlet, outflow)",
          "Periodic 1 (per1, periodic 1)", "Periodic 2 (per2, periodic 2)"})
        names.add<StringParamWgt>(label.section(" (", 0, 0) + " Region Names", label);
}

// Mode decides between two sections, and a type within each decides which of its rows are shown.
// Rows that are hidden keep their names and are still bound to their preferences.
void addBackground(const Rows& rows) {
    const QString mode = "Viewer Background Type", colourType = "Viewer Background Colour Type",
                  imageType = "Viewer Background Image Type";
    // The first string of a pair is the value, the second the text on screen. Rules compare
    // values, so they test for "Colour" although the user reads "Color".
    addChoice(rows, mode, "Mode", {{"Colour", "Color"}, "Image"});

    const Rows colours = rows.section().shownIf(is(mode, "Colour"));
    addChoice(colours, colourType, "Color Type",
              {"Solid", "Top-Bottom Gradient", "Left-Right Gradient", "Diagonal Gradient"});
    colours.add<ColourParamWgt>("Viewer Background Colour", "Color");
    // This takes both conditions: the section needs the mode "Colour", and the row a type other
    // than "Solid", since a single colour has no second end.
    colours.add<ColourParamWgt>("Viewer Background Colour 2", "Color 2").shownIf(!is(colourType, "Solid"));

    const Rows image = rows.section().shownIf(is(mode, "Image"));
    // Two strings within braces are also how a value and its text are written, as in {"Colour",
    // "Color"}. Naming Choice for each makes it plain that these are two choices.
    addChoice(image, imageType, "Image Type", Choices{Choice("Predefined"), Choice("Custom")});
    addChoice(image, "Viewer Background Image", "Image", {"Mountains", "Earth West", "Earth East"})
        .shownIf(is(imageType, "Predefined"));
    // A section within the image section, so that one rule covers both the file and its mapping.
    const Rows custom = image.section().shownIf(is(imageType, "Custom"));
    custom.add<FileParamWgt>("Viewer Background Image File", "Load Image", "Load Image");
    addChoice(custom, "Viewer Background Image Mapping", "Mapping", Choices{Choice("Flat"), Choice("Spherical")});
}

void viewerPage(const Rows& rows) {
    const Rows highlighting = rows.checkGroup("Object Highlighting");
    addChoice(highlighting, "Viewer Highlight Type", "Type", {"Surface Mesh", "Wireframe", "Bounding Box"});
    addSwitch(highlighting, "Pregenerate Region Highlight", "Pre-generate region highlight");
    addBackground(rows.group("Background"));
    // The arrow reaches through the Row to the widget itself, for a setting that the builder's
    // chained calls aren't used for here.
    addChoice(rows, "VORYN Logo Type", "VORYN Logo", {"White", "Black", "None"})
        ->setToolTip(
            translated("The view shows a logo where VORYN_COMMON_IMAGES_DIR names a folder with its pictures."));
    rows.add<ColourParamWgt>("Global Text Colour", "Text Color");
    rows.add<ColourParamWgt>("Global Edge Colour", "Edge Color");
    const Rows switches = rows.sideBySide();
    addSwitch(switches, "Viewer Axis Visibility", "Axis Visibility");
    addSwitch(switches, "Viewer Ruler Visibility", "Ruler Visibility");
    addSwitch(switches, "Viewer Unlimited Zoom", "Unlimited Zoom");

    const Rows stereo = rows.group("Stereo");
    addChoice(stereo, "Viewer Eye Point", "Mode", Choices{Choice("Normal"), Choice("Stereo")});
    // The strength can be changed only while the mode differs from "Normal", that is, for
    // "Stereo".
    stereo.add<StrengthParamWgt>("Viewer Eye Separation", "Stereo Effect").enabledIf(!is("Viewer Eye Point", "Normal"));
    stereo.note(
        "<b>Note:</b> The stereo <b>Mode</b> setting only takes effect the next time you run the application."
        "<br>For stereo viewing to work, you need to turn on 'Stereo' in your graphic card, have a display that "
        "supports stereo, and ensure that your view is set to Perspective mode (Right-click in viewer &gt; "
        "Projection &gt; Perspective).");
}

void advancedPage(const Rows& rows) {
    rows.add<IntParamWgt>("Command Timeout", "Cmd Timeout").range(400, 1000);
}

// Steps depend on each other: the panel joins the form before build adds rows to it, and the rows
// must exist before they are looked up for binding.
void addFormPage(PreferencesDialogBase& dialog, Form& form, const QString& title, void (*build)(const Rows&)) {
    QFormLayout& layout = dialog.addPage(title);
    auto* panel = new ParamPanel;
    // Uses the last part of the title: "Lumora/Files" gives "Options Dialog:Files", and "Lumora",
    // which has no slash, gives "Options Dialog:Lumora".
    panel->setHelpId("Options Dialog:" + title.section('/', -1));
    form.addPanel(panel);
    build(Rows(form, *panel, {}));
    // The search also goes into nested groups and composite rows. Parts without a name, such as
    // the number and radio buttons of the layer tolerance, are skipped, as their owner's row
    // carries the value for them. The two functions keep a plain pointer to the row, so they must
    // not be called after the panel is gone.
    for (ParamWgt* row : panel->findChildren<ParamWgt*>())
        if (!row->getName().isEmpty())
            dialog.bind(
                row->getName(), [row](const QString& value) { row->setValue(value); },
                [row] { return row->getValue(); });

    auto* page = new QScrollArea;
    page->setFrameShape(QFrame::NoFrame);
    // Lets the panel grow with the page's width instead of staying at its preferred size.
    page->setWidgetResizable(true);
    // The scroll area becomes the owner of the panel here.
    page->setWidget(panel);
    // QScrollArea::setWidget switches on the background filling of the widget it is given, so
    // switching it off has to come after that call. Otherwise the panel would paint over the
    // dialog's own background.
    page->viewport()->setAutoFillBackground(false);
    panel->setAutoFillBackground(false);
    layout.addRow(page);
}

// This editor has a plain yes or no rather than a row's string, so the bound functions convert:
// text to bool when a value is shown, bool to text when it is read back. Being outside the Form,
// the page is not covered by its check for problems.
void addSolutionUnitsPage(PreferencesDialogBase& dialog) {
    auto* units = new SolutionUnitsEditor(
        &dialog, {.boxLabel = translated("Don't prompt for Solution Units before loading results"),
                  .note = translated("Note that this request will be ignored when loading <b>TROV-Solver Results</b>, "
                                     "where the Solution Units are automatically read from the file.")});
    dialog.addPage("Lumora/Solution Units").addRow(units);
    dialog.bind(
        "Dont Prompt Solution Units",
        [units](const QString& value) { units->setDontShowAgain(QStringUtils::isTrue(value)); },
        [units] { return QStringUtils::stringFromBool(units->dontShowAgain()); });
}

void addPages(PreferencesDialogBase& dialog) {
    // One form for all form pages. With one form for each page, "Disable Region Load" under Files
    // could not set its counterpart under Turbo.
    auto* form = new Form(&dialog);
    // The check gives the text of the problem in the row that findProblem returns, or an empty
    // string when it returns none.
    dialog.addCheck([form] {
        const ParamWgt* faulty = form->findProblem();
        return faulty ? faulty->getProblem() : QString();
    });
    // Pages are added in this order, with "Lumora" ahead of the pages whose titles place them
    // below it.
    addFormPage(dialog, *form, "Lumora", generalPage);
    addFormPage(dialog, *form, "Lumora/Files", filesPage);
    addSolutionUnitsPage(dialog);
    addFormPage(dialog, *form, "Lumora/Turbo", turboPage);
    addFormPage(dialog, *form, "Lumora/Viewer", viewerPage);
    addFormPage(dialog, *form, "Lumora/Advanced", advancedPage);
    // Has to follow the last page, as rules and edits refer to rows by name and some of those are
    // on later pages.
    form->setState({}); // runs the rules
    dialog.setCharWidth(116);
    dialog.setCharHeight(42);
    dialog.setCurrentPanel("Lumora");
}

} // namespace

void plugInOptionPages(MainWindowIF& window) {
    // Connected for as long as the window lives. Each signal hands over a dialog, which gets
    // widgets and a Form of its own, so nothing is carried from one showing to the next except
    // through the preferences.
    QObject::connect(&window, &MainWindowIF::optionsAboutToShow, addPages);
}
