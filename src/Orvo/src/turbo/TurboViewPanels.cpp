/*
 * Turns the forms of three pages, for the 3-D view, the blade-to-blade plot and the meridional
 * plot, into engine objects and back. The base class runs the sequence: it creates the view when
 * needed, has the page write its state into one macro text and sends that. The pages supply
 * readState and write, which share a collection keyed by object path, with the main object under
 * the empty key and loose check boxes under a made-up path. The same write serves applying and
 * promoting: a naming function maps each path to itself or to that of a copy, and isInternal tells
 * the two uses apart.
 */
#include "Orvo/src/turbo/TurboViewPanels.h"

#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/base/TurboPlots.h"
#include "Orvo/src/turbo/TurboChartPanel.h"
#include "Orvo/src/turbo/TurboComponent.h"
#include "Orvo/src/turbo/TurboViews.h"
#include "Orvo/src/widgets/DomainListExpander.h"
#include "Orvo/src/widgets/LocationNames.h"
#include "Orvo/src/widgets/LocatorParamWgt.h"
#include "Orvo/src/widgets/VariableWidgets.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/Look.h"
#include "yol/GuiProxy/ViewUtilities.h"

using namespace QStringUtils;
using namespace turbo;

namespace {

// Keys of the states that are no single objects.
const QString options = "/OPTIONS", instancing = "/DOMAIN";

const QString plotType = "Turbo View Plot Type", domainList = "Turbo Domain List";
// These texts are labels and keys at once: addOption uses them for the row, and readState and
// write look the values up by them.
const QString showsPlot = "Show Blade-to-Blade plot", showsLines = "Show chart location lines",
              showsWireframe = "Show blade wireframe", showsMesh = "Show sample mesh";

// The order counts, as RegionsPanel cuts its three columns out of this list by position. The names
// count too: " Region" is appended to look up the paths, as in "Periodic 1 Region".
const QStringList regionKinds = {"Hub", "Shroud", "Blade", "Inlet", "Outlet", "Periodic 1", "Periodic 2"};

// The object that a blade-to-blade plot of each type shows.
const QStringMap bladeToBladePlots = {{"Colour", bladeToBladeSurface},
                                      {"Contour", bladeToBladeContour},
                                      {"Vector", bladeToBladeVector},
                                      {"Stream", bladeToBladeStream}};

// ---- Rows

Row addOption(const Rows& rows, const QString& name) {
    return rows.ofChild(options).add<SimpleLogicalParamWgt>(name, name);
}

Rows addPlotType(const Rows& rows, const Choices& types) {
    const Rows group = rows.group("Plot Type");
    group.radio(plotType, "", types).bare();
    return group;
}

Rows rowsOfType(const Rows& rows, const char* type) {
    return rows.section().shownIf(is(plotType, type));
}

// The parameter for the range is named differently on surfaces ("Range") and contours ("Contour
// Range"), hence the argument.
void addColourVariable(const Rows& rows, const QString& range) {
    const VariableSource variable = {valueOf("Colour Variable"), valueOf("Colour Variable Boundary Values")};
    addVariable(rows, "Colour Variable");
    addVariableRange(rows, {.variable = variable, .type = range, .offersValueList = false});
    addBoundaryValues(rows, "Colour Variable Boundary Values", variable.name);
}

void addContour(const Rows& rows) {
    addColourVariable(rows, "Contour Range");
    rows.row("Number of Contours", "# of Contours").range(2, 10000);
}

// The meridional page leaves the sampling rows out, because its write sets the sampling itself.
void addVectors(const Rows& rows, bool withSampling) {
    addPlotVariable(rows, {.selection = VariableOptions::vectors});
    if (withSampling) {
        // The two rows exclude each other: a number of points for equal spacing, a reduction
        // factor for vertices.
        const Condition isSpaced = is("Locator Sampling Method", "Equally Spaced");
        rows.row("Locator Sampling Method", "Sampling").choices({"Equally Spaced", "Vertex"});
        rows.row("Number of Samples", "# of Points").range(1, 100000).shownIf(isSpaced);
        rows.row("Reduction Factor", "Factor").range(1, 1e6).shownIf(!isSpaced);
    }
    rows.row("Symbol Size").slider(0, 10);
    rows.row("Normalized");
    rows.row("Symbol").choices({"Line Arrow", "Arrow2D", "Arrow3D", "Arrowhead", "Arrowhead3D", "Fish3D"});
}

// ---- Objects

// The values, with those of `over` in place of their own.
ParamMap with(ParamMap values, ParamMap over) {
    // merge leaves alone the keys that `over` already has. Span 0.5 and Lines On, overlaid with
    // Lines Off, give Span 0.5 and Lines Off. In nested calls the outermost argument therefore
    // wins.
    over.merge(values);
    return over;
}

ParamMap faces() {
    return {{"Draw Faces", "On"}, {"Draw Lines", "Off"}};
}

// The meridional page passes "0" to draw the sample mesh and "90 [degree]" for an outline, and its
// readState tells the two apart by this angle.
ParamMap edges(const char* angle) {
    return {{"Draw Faces", "Off"}, {"Draw Lines", "On"}, {"Render Edge Angle", angle}};
}

ParamMap onSurface(const QString& surface) {
    return {{"Location List", getNameFromPath(surface)}};
}

ParamMap legendOf(const QString& plot) {
    return {{"Legend Plot", getNameFromPath(plot)}, {"Legend X Justification", "Left"}};
}

// "/CONTOUR:Meridional Contour Copy 1" for "/INTERNAL CONTOUR:Meridional Contour".
QString pathOfCopy(const QString& path) {
    // Takes the first free name: "X Copy", then "X Copy 1", then "X Copy 2". The engine learns of
    // a copy when the macro text is sent, so repeated calls within one write return the same name,
    // and surface and plot stay matched.
    const QString base = getNameFromPath(path) + " Copy";
    QString name = base;
    for (int number = 1; engine().doesObjectExistByName(name); ++number)
        name = base + ' ' + QString::number(number);
    return typeNameToPath(getTypeFromPath(path).remove("INTERNAL "), name);
}

// Shows at most one of the four plots and hides the others; an empty shownPlot hides them all.
void showBladeToBladeIn(TurboMacroText& text, const QString& view, const QString& shownPlot) {
    for (const auto& [type, plot] : bladeToBladePlots)
        text.show(view, {plot}, plot == shownPlot);
}

bool isBladeToBladePlotShownIn3DView() {
    return std::ranges::any_of(bladeToBladePlots, [](const auto& plot) { return isShownIn(regionsView, plot.second); });
}

// Falls back on the coloured surface for a type that is not in the table, such as one that was
// never stored.
QString bladeToBladePlotOf(const QString& type) {
    return bladeToBladePlots.contains(type) ? bladeToBladePlots.at(type) : bladeToBladeSurface;
}

// The figures of a view that show its plot itself, no copies of it: they follow the page.
QStringList findFollowers(const QString& view, const QString& plotKind) {
    const auto isOfPlot = [&plotKind](const QString& path) { return getTurboPlotKind(path) == plotKind; };
    // The plot kind alone is not enough: the 3-D view can show the blade-to-blade plot too, and a
    // figure of it has another transform.
    const QString transform = engine().getObjectParamValueByPath(view, "Coord Transform");
    QStringList figures;
    for (const QString& path : engine().getObjectPathsByType("VIEW")) {
        const ParamMap figure = engine().getObjectParamsByPath(path);
        // An empty kind would match paths whose own kind is empty, so it finds no figures at all.
        if (!plotKind.isEmpty() && isTrue(figure.value("Is A Figure")) &&
            figure.value("Coord Transform") == transform &&
            std::ranges::any_of(qStringToQStringList(figure.value("Object Visibility List")), isOfPlot))
            figures << path;
    }
    return figures;
}

} // namespace

// ---- What they share

TurboViewPanel::TurboViewPanel(QWidget* parent, const Setup& setup)
    : TurboPlotPanel(parent, setup.title, setup.mainObject), setup_(setup) {}

// The view has to exist before it can be shown, and it is fitted once it is on the screen.
void TurboViewPanel::showPlot() {
    initialize();
    showTurboView(setup_.view);
    fitIfDue();
}

// Clearing the flag makes the fit happen once for a new view, so a camera that the user has moved
// since is left alone.
void TurboViewPanel::fitIfDue() {
    if (std::exchange(isUnfitted_, false))
        fitNewView(setup_.view);
}

// Clearing hadSeveralCases_ lets the next initialize pin the case again. The meridional page has
// no "Domain" row, so the search for it may find nothing.
void TurboViewPanel::resetPlot() {
    TurboPlotPanel::resetPlot();
    hadSeveralCases_ = isUnfitted_ = false;
    if (ParamWgt* domain = getForm().find("Domain", instancing))
        domain->setValue({});
}

void TurboViewPanel::initialize() {
    // exchange returns the old flag and stores the new one. The first call gives !false, so it
    // pins. With several cases the flag is now true and later calls do not pin; with a single case
    // it stays false, and the first call after a second case arrives pins once more.
    const bool pinsCase = !std::exchange(hadSeveralCases_, hasMultipleCases()); // once: the user may choose another
    TurboMacroText text(setup_.macro, "initialize");
    const QString transform = "/DEFAULT INSTANCE TRANSFORM:Default Transform",
                  fromDomain = "Instancing Info From Domain";
    // Copies of the user's own choice, which all objects follow, are his to bring back.
    const Look lookOrStep(isTrue(engine().getObjectParamValueByPath(transform, fromDomain)));
    text.set(transform, {{fromDomain, "On"}});
    // The page's own settings win over the general ones where both name a parameter.
    text.set(setup_.view, with(turboViewSettings(pinsCase), setup_.viewSettings));
    // Camera and first objects are given to a new view alone; an existing one keeps what the user
    // has made visible. The question has to be asked before the text is sent, since sending
    // creates the view.
    if (!engine().doesObjectExist(setup_.view)) {
        isUnfitted_ = true;
        text.set(cameraOf(setup_.view), {});
        text.show(setup_.view, setup_.shownAtFirst);
        if (setup_.showsChartLines)
            text.show(setup_.view, TurboChartPanel::linePaths());
    }
    text.send();
}

bool TurboViewPanel::execute(ParamCollection state) {
    TurboMacroText text(setup_.macro, "execute");
    // In single-view mode the page's view may not be the one in the current viewport. showPlot
    // sends its own text, so the view is there before anything below refers to it.
    const bool isCovered = showsSingleView() && ViewUtilities::getViewPathForCurrentViewport() != setup_.view;
    if (isCovered || !engine().doesObjectExist(setup_.view)) // by a new figure; an undo has taken it
        showPlot();
    writeInstancing(text, state[instancing]);
    write(text, state, std::identity(), true);
    // The blade-to-blade page has no such option, and its stored choice stays as it is. Elsewhere
    // the choice is kept in setup_, from which showChartLines can repeat it.
    if (state[options].contains(showsLines)) {
        setup_.showsChartLines = isTrue(state[options][showsLines]);
        text.show(setup_.view, TurboChartPanel::linePaths(), setup_.showsChartLines);
    }
    // Follows the calls that set visibility, so that the figures take on the new state of the view
    // and not the previous one.
    text.showAlike(setup_.view, findFollowers(setup_.view, getTurboPlotKind(setup_.mainObject)));
    return text.run();
}

// Writes the form's current values under the names of copies. isInternal is false, so write leaves
// out what belongs to the page itself, such as the legend and the remembered plot type. Instancing
// is not written either.
void TurboViewPanel::promote() {
    if (!isReadyToApply())
        return;
    TurboMacroText text(setup_.macro, "execute");
    write(text, getState(), pathOfCopy, false);
    text.send();
}

// Applies the last stored choice without writing the rest of the form.
void TurboViewPanel::showChartLines() {
    TurboMacroText text(setup_.macro, "execute");
    text.show(setup_.view, TurboChartPanel::linePaths(), setup_.showsChartLines);
    text.send();
}

void TurboViewPanel::addInstancing() {
    const Rows group = rows().group("Graphical Instancing").ofChild(instancing);
    const LocatorOptions domains = {
        .types = {"DOMAIN"}, .multiple = true, .allowEmpty = true, .dialogTitle = "Domain Selector"};
    // The number of copies belongs to the domain, so choosing another domain brings that domain's
    // number into the form. Nothing is sent to the engine here.
    group.add<LocatorParamWgt>("Domain", "Domain", domains).onEdit([this](const Values& values) {
        ParamCollection state = {{instancing, {{"Domain", values["Domain"]}}}};
        readInstancing(state);
        showHeld(state);
    });
    group.row("Number of Copies", "# of Copies").range(1, 10000).enabledIf(!is("Domain", ""));
}

void TurboViewPanel::readInstancing(ParamCollection& state) const {
    // The chosen domain is a matter of the form, not of an engine object, so it is taken from
    // there. When several are chosen, the first in the set supplies the number; with none it is
    // "1".
    const QStringSet domains = DomainListExpander().expandDomains(getState()[instancing]["Domain"]);
    state[instancing]["Number of Copies"] =
        domains.empty() ? "1" : engine().getObjectParamValueByPath(*domains.begin(), "Number of Copies");
}

// Domains that already have the number are skipped, so the view is centred again when something
// really changes. With 4 in the form, a domain with 1 copy is set and one with 4 is passed over.
void TurboViewPanel::writeInstancing(TurboMacroText& text, const ParamMap& values) const {
    for (const QString& domain : DomainListExpander().expandDomains(values.value("Domain")))
        if (const QString copies = values.value("Number of Copies");
            copies != engine().getObjectParamValueByPath(domain, "Number of Copies")) {
            text.set(domain, {{"Number of Copies", copies}});
            text.centre(setup_.view);
        }
}

// ---- 3-D

RegionsPanel::RegionsPanel(QWidget* parent)
    : TurboViewPanel(parent, {.title = "3D View",
                              .macro = "Turbo 3D Views",
                              .mainObject = "/BOUNDARY",
                              .view = regionsView,
                              .viewSettings = {{"Coord Transform", "Cartesian"}},
                              .shownAtFirst = {"/WIREFRAME:Wireframe"}}) {
    addDomains(rows().ofChild(options));
    const Rows parts = rows().group("Parts to Draw").sideBySide();
    // Gives the columns Hub, Shroud, Blade, then Inlet, Outlet, then Periodic 1, Periodic 2. A new
    // kind in the list means new slices here.
    for (const QStringList& kinds : {regionKinds.first(3), regionKinds.sliced(3, 2), regionKinds.last(2)}) {
        const Rows column = parts.section();
        // The first column has three boxes and the others two; without the alignment the shorter
        // ones would not start level with it.
        parts->layout()->setAlignment(&column.container(), Qt::AlignTop);
        for (const QString& kind : kinds)
            addOption(column, kind);
    }
    // The condition ignores the form's values and asks the engine, as there is no plot to show
    // before its surface exists.
    addOption(rows(), showsPlot).enabledIf({[](const Values&) {
        return engine().doesObjectExist(bladeToBladeSurface);
    }});
    addOption(rows(), showsLines);
    const Rows look = rows().group({}), drawn = look.sideBySide();
    drawn.row("Draw Faces", "Show Faces");
    drawn.row("Draw Lines", "Show Mesh Lines");
    look.row("Colour", "Color");
    addInstancing();
}

ParamCollection RegionsPanel::readState() {
    // Faces, lines and colour are starting values and are not read from the regions: one form
    // speaks for many regions, whose looks may differ. The next write gives them all the form's
    // look.
    ParamCollection state = {{"", with(faces(), {{"Colour", "0.6, 0.6, 0.6"}})}};
    // One visible path is enough for "On". A hub shown in one domain of three ticks the box, and
    // the next write shows it in every domain on the list.
    const auto areShown = [](const QStringList& paths) {
        return stringFromBool(std::ranges::any_of(paths, std::bind_front(isShownIn, regionsView)));
    };
    state[options] = {{"Domain List", "All Domains"},
                      {showsPlot, stringFromBool(isBladeToBladePlotShownIn3DView())},
                      {showsLines, areShown(TurboChartPanel::linePaths())}};
    for (const QString& kind : regionKinds) {
        QStringList paths;
        for (const QString& domain : engine().getObjectPathsByType("DOMAIN"))
            paths += getTurboRegionPaths(domain, kind + " Region");
        state[options][kind] = areShown(paths);
    }
    readInstancing(state);
    return state;
}

// The naming is ignored: the page writes to the regions themselves and makes no copies.
void RegionsPanel::write(TurboMacroText& text, ParamCollection state, const Naming&, bool) {
    const ParamMap& wanted = state[options];
    const QStringSet domains = DomainListExpander().expandDomains(wanted.value("Domain List"));
    // Goes through all domains and not just the chosen ones, since the regions of the others must
    // be hidden. With A on the list and Hub ticked, the hub of A is shown and that of B is hidden.
    for (const QString& domain : engine().getObjectPathsByType("DOMAIN"))
        for (const QString& kind : regionKinds)
            for (const QString& region : getTurboRegionPaths(domain, kind + " Region")) {
                text.set(region, state[QString()]);
                text.show(regionsView, {region}, domains.contains(domain) && isTrue(wanted.value(kind)));
            }
    // The blade-to-blade page stores its plot type on its surface, which is how this page learns
    // which of the four plots to show.
    const QString plot = bladeToBladePlotOf(engine().getObjectParamValueByPath(bladeToBladeSurface, plotType));
    showBladeToBladeIn(text, regionsView, isTrue(wanted.value(showsPlot)) ? plot : QString());
}

// ---- Blade to blade

BladeToBladePanel::BladeToBladePanel(QWidget* parent)
    : TurboViewPanel(parent, {.title = "Blade-to-Blade Plot",
                              .macro = "Blade to Blade",
                              .mainObject = bladeToBladeSurface,
                              .view = bladeToBladeView,
                              .viewSettings = {{"Coord Transform", "2D Blade-to-blade"}},
                              .shownAtFirst = {bladeToBladeSurface, bladeToBladeLegend}}) {
    addDomains(rows(), domainList);
    rows().row("Span").range(0, 1).slider(0, 1);
    // The shift is a parameter of the view and not of the surface, so the row is bound to the
    // view's path.
    rows().ofChild(bladeToBladeView).row("Angular Coord Shift", "Angular Shift").slider(-360, 360, "degree");
    // In a pair, the first text is the stored value and the second the label. "Colour" must stay
    // as it is, being a key of bladeToBladePlots and the type that write tests for.
    const Rows plot = addPlotType(rows(), {{"Colour", "Color"}, "Contour", "Vector", "Stream"});
    addColourVariable(rowsOfType(plot, "Colour"), "Range");
    addContour(rowsOfType(plot, "Contour").ofChild(bladeToBladeContour));
    addVectors(rowsOfType(plot, "Vector").ofChild(bladeToBladeVector), true);
    const Rows stream = rowsOfType(plot, "Stream").ofChild(bladeToBladeStream);
    addPlotVariable(stream, {.selection = VariableOptions::vectors});
    stream.row("Number of Samples", "# of Points").range(1, 100000);
    addInstancing();
}

ParamCollection BladeToBladePanel::readState() {
    ParamCollection state = {{"", readObject(bladeToBladeSurface)}};
    for (const QString& path : {bladeToBladeView, bladeToBladeContour, bladeToBladeVector, bladeToBladeStream})
        state[path] = readObject(path);
    // A reference into state, so the defaults filled in below end up in the result.
    ParamMap& surface = state[QString()];
    if (!engine().doesObjectExist(bladeToBladeSurface))
        surface["Span"] = "0.5";
    // The form and write both need a type from the table; a missing or unknown one becomes
    // "Colour".
    if (!bladeToBladePlots.contains(surface[plotType]))
        surface[plotType] = "Colour";
    if (!engine().doesObjectExist(bladeToBladeVector))
        state[bladeToBladeVector]["Locator Sampling Method"] = "Equally Spaced";
    if (!engine().doesObjectExist(bladeToBladeStream))
        state[bladeToBladeStream]["Number of Samples"] = "25";
    readInstancing(state);
    return state;
}

void BladeToBladePanel::write(TurboMacroText& text, ParamCollection state, const Naming& named, bool isInternal) {
    const ParamMap& form = state[QString()];
    // For "Colour" the plot is the surface itself; the other types draw a separate object that
    // lies on it.
    const QString type = form.value(plotType), surface = named(bladeToBladeSurface), plot = bladeToBladePlotOf(type);

    // The surface is written for every type, since contours, vectors and streamlines need it as
    // their location. Its colour is constant unless the type is "Colour".
    ParamMap slice = {{domainList, form.value(domainList)}, {"Option", "Constant Span"}, {"Surface Type", "Slice"},
                      {"Span", form.value("Span")},         {averagingMode, "None"},     {"Colour Mode", "Constant"}};
    // "Colour" takes the whole form, with its range and variable, and its "Variable" mode
    // overrides the constant one. Other types keep the bare slice without faces; vectors and
    // streamlines get its outline, contours not even that.
    if (type == "Colour")
        slice = with(with(form, slice), with(faces(), {{"Colour Mode", "Variable"}}));
    else
        slice = with(slice, with(edges("90 [degree]"), {{"Draw Lines", stringFromBool(type != "Contour")}}));
    // readState and the 3-D page read the type back from here. A copy is an ordinary object and is
    // written without one.
    slice[plotType] = isInternal ? type : QString();
    text.set(surface, slice);

    // Uses the mapped name, so a promoted plot lies on the promoted surface and not on the page's
    // own.
    ParamMap drawn = with(state[plot], onSurface(surface));
    if (type == "Vector")
        drawn = with(drawn, {{"Colour Mode", "Use Plot Variable"}, {"Reduction or Max Number", "Reduction"}});
    // The stream rows offer a number of points and no sampling method, so the method is fixed here
    // to the one that uses such a number.
    if (type == "Stream")
        drawn = with(drawn, {{"Colour Mode", "Use Plot Variable"},
                             {"Locator Sampling Method", "Equally Spaced"},
                             {"Streamline Type", "Surface Streamline"}});
    // For "Colour" the surface has been written already, and the values gathered in drawn are not
    // used.
    if (type != "Colour")
        text.set(named(plot), drawn);
    text.show(bladeToBladeView, {surface}, type != "Contour");
    // For "Colour" no path matches, so all three are hidden.
    for (const QString& other : {bladeToBladeContour, bladeToBladeVector, bladeToBladeStream})
        text.show(bladeToBladeView, {named(other)}, other == plot);
    if (!isInternal)
        return;

    // From here on it is about the page's own legend, the 3-D view and the camera, which promoting
    // must not touch.
    text.set(bladeToBladeLegend, with(legendOf(plot), {{"Legend Title Mode", "Variable"}}));
    text.show(bladeToBladeView, {bladeToBladeLegend});
    // When one of the four plots is visible in the 3-D view, it is exchanged for that of the new
    // type; otherwise that view stays as it is.
    if (isBladeToBladePlotShownIn3DView())
        showBladeToBladeIn(text, regionsView, plot);
    const QString shift = "Angular Coord Shift";
    // Compares the form with what the engine still holds, so it has to happen before the text is
    // sent.
    const bool isShifted = state[bladeToBladeView][shift] != readObject(bladeToBladeView)[shift];
    if (isShifted)
        text.set(bladeToBladeView, state[bladeToBladeView]);
    // Moving the plot, or making it for the first time, calls for centring. A change of span or
    // variable leaves the camera alone.
    if (isShifted || !engine().doesObjectExist(surface))
        text.centre(bladeToBladeView);
}

// ---- Meridional

MeridionalPanel::MeridionalPanel(QWidget* parent)
    : TurboViewPanel(parent, {.title = "Meridional Plot",
                              .macro = "Meridional",
                              .mainObject = meridionalSurface,
                              .view = meridionalView,
                              .viewSettings = {{"Coord Transform", "2D Meridional"}, {"Hide Difference Case", "true"}},
                              .shownAtFirst = {meridionalSurface, meridionalLegend},
                              .showsChartLines = true}) {
    addDomains(rows(), domainList);
    rows().row("Streamwise Points", "Stream Samples").range(2, 10000);
    rows().row("Span Points", "Span Samples").range(2, 10000);
    const Rows plot = addPlotType(rows(), {"Outline", {"Colour", "Color"}, "Contour", "Vector"});
    addColourVariable(rowsOfType(plot, "Colour"), "Range");
    addContour(rowsOfType(plot, "Contour").ofChild(meridionalContour));
    addVectors(rowsOfType(plot, "Vector").ofChild(meridionalVector), false);
    // An outline shows no variable, so there is nothing to average.
    addAveraging(plot.section().shownIf(!is(plotType, "Outline")));
    for (const QString& option : {showsWireframe, showsMesh, showsLines})
        addOption(rows(), option);
}

ParamCollection MeridionalPanel::readState() {
    ParamCollection state = {{"", readObject(meridionalSurface)}};
    ParamMap& surface = state[QString()];
    // These defaults mean that a new plot opens with its mesh: lines are on and the angle is 0,
    // which is read below as "Show sample mesh".
    if (!engine().doesObjectExist(meridionalSurface))
        surface = with(surface,
                       with(edges("0"), {{"Streamwise Points", "50"}, {"Span Points", "15"}, {averagingMode, "Area"}}));
    if (!QStringList{"Outline", "Contour", "Vector"}.contains(surface[plotType]))
        surface[plotType] = "Colour";
    // write stores the name of an averaged variable in these two objects. It is split here, so
    // that the form shows the plain variable and the next write does not average an averaged one.
    for (const auto& [path, variable] :
         {QStringPair{meridionalContour, "Colour Variable"}, {meridionalVector, "Variable"}}) {
        state[path] = readObject(path);
        state[path][variable] = splitAveragedVariable(state[path][variable], getName()).first;
    }
    // "0" with lines on counts as a mesh, "90 [degree]" as an outline. An angle that cannot be
    // parsed gives no mesh.
    const auto edgeAngle = NumberText::parse(surface["Render Edge Angle"]); // an outline has lines too
    state[options] = {{showsWireframe, stringFromBool(isShownIn(meridionalView, meridionalWireframe))},
                      {showsMesh, stringFromBool(isTrue(surface["Draw Lines"]) && edgeAngle && edgeAngle->value == 0)},
                      {showsLines, "On"}};

    // The user may have given a component other blades.
    const QString blades =
        engine().doesObjectExist(meridionalWireframe) ? getBladePaths(surface[domainList]).join(',') : QString();
    // Both sides are split before comparing, so that the way the list is written does not count as
    // a change. No update is asked for, as the page is still in the middle of reading its state.
    if (!blades.isEmpty() && splitValue(blades) != splitValue(readObject(meridionalWireframe)["Location List"]))
        engine().sendZAQWithoutUpdate(EngineInterface::makeZAQ({{meridionalWireframe, {{"Location List", blades}}}}));
    return state;
}

void MeridionalPanel::write(TurboMacroText& text, ParamCollection state, const Naming& named, bool isInternal) {
    const ParamMap &form = state[QString()], &wanted = state[options];
    const QString type = form.value(plotType), surface = named(meridionalSurface);
    const bool isOutline = type == "Outline", hasMesh = isTrue(wanted.value(showsMesh));
    // "Outline" and "Colour" are both drawn by the surface itself.
    const QString plot = type == "Contour"  ? meridionalContour
                         : type == "Vector" ? meridionalVector
                                            : meridionalSurface;
    // Contour and vector rows hold a variable of their own; the surface's variable serves for the
    // other two types.
    const QString variable = type == "Contour"  ? state[plot]["Colour Variable"]
                             : type == "Vector" ? state[plot]["Variable"]
                                                : form.value("Colour Variable");

    // The angle is chosen here, and the faces and lines that edges() sets are overridden just
    // below. A contour with mesh ends with angle 0, faces off and lines on; a coloured plot
    // without mesh with 90 degrees, faces on and lines off.
    ParamMap sample = with(form, edges(hasMesh ? "0" : "90 [degree]"));
    sample = with(sample, {{"Option", "Constant Theta"},
                           {"Surface Type", "Sample"},
                           {plotType, isInternal ? type : QString()},
                           {"Colour Mode", isOutline ? "Constant" : "Variable"},
                           {"Colour Variable", variable},
                           {"Draw Faces", stringFromBool(type == "Colour")},
                           {"Draw Lines", stringFromBool(hasMesh || isOutline)}});
    // If the surface is set to one variable and the contour shows another, the limits entered for
    // the first would be applied to the second.
    if (variable != form.value("Colour Variable")) // the ends of a range are in the units of that one
        sample["Range"] = "Global";
    text.set(surface, sample);
    // A contour or vector plot without mesh hides the surface, which is still written because the
    // plot lies on it.
    text.show(meridionalView, {surface}, plot == meridionalSurface || hasMesh);

    // The name is built from the variable, the surface and the averaging mode. In a promotion the
    // surface is the copy, so the copied plot refers to the copy's average.
    const QString averaged = getCAVariableName(variable, getNameFromPath(surface), form.value(averagingMode));
    const ParamMap drawn = with(state[plot], onSurface(surface));
    if (type == "Contour")
        text.set(named(plot), with(drawn, {{"Colour Variable", averaged}}));
    // Vectors sit on the vertices of the sampled surface with a factor of 1.0, so their density
    // follows from the stream and span samples in the form.
    if (type == "Vector")
        text.set(named(plot), with(drawn, {{"Variable", averaged},
                                           {"Colour Mode", "Use Plot Variable"},
                                           {"Locator Sampling Method", "Vertex"},
                                           {"Reduction or Max Number", "Reduction"},
                                           {"Reduction Factor", "1.0"}}));
    for (const QString& other : {meridionalContour, meridionalVector})
        text.show(meridionalView, {named(other)}, other == plot);

    // The legend is titled with the plain variable, not with the longer averaged name, and is
    // hidden for an outline, which has no colours to explain.
    if (isInternal) {
        text.set(meridionalLegend,
                 with(legendOf(plot), {{"Legend Title Mode", "User Specified"}, {"Legend Title", variable}}));
        text.show(meridionalView, {meridionalLegend}, !isOutline);
    }
    // Without blades the wireframe is neither written nor shown, whatever the check box says.
    const QString blades = getBladePaths(form.value(domainList)).join(',');
    if (!blades.isEmpty())
        text.set(meridionalWireframe, with(edges("0"), {{"Location List", blades},
                                                        {"Line Colour", "0.6, 0.6, 0.6"},
                                                        {"Line Colour Mode", "User Specified"},
                                                        {"Line Width", "2"}}));
    text.show(meridionalView, {meridionalWireframe}, !blades.isEmpty() && isTrue(wanted.value(showsWireframe)));
    // The text has not been sent yet, so a missing surface means a first write. Later ones leave
    // the camera where the user has put it.
    if (!engine().doesObjectExist(meridionalSurface))
        text.centre(meridionalView);
}
