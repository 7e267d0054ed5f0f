// The sections of an object's menu that make new objects. Each entry sends one text, and so is one step to undo.

#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/base/Names.h"
#include "Orvo/src/viewer/PostViewerPopup.h"
#include "yol/GuiApplication/Icons.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/ViewUtilities.h"

using namespace QStringUtils;

namespace {

// Makes planes, plots, volumes, points, streamlines and chart series from the picked object and
// the picked point. The menu entries gather parameters with the describe methods and withLooks(),
// and insert() then names the new object, sends its text and asks for its editor. Chart series
// take another path, through addChartSeries(), which hands a whole collection of objects to the
// engine. Entries that need pickPoint_ are disabled without it, and the methods behind them read
// it unchecked. The looks of new objects come from flags that the colour and render menus set.
bool isVectorVariable(const QString& name) {
    return engine().doesObjectExist("/VECTOR VARIABLE:" + name) ||
           engine().doesObjectExist("/USER VECTOR VARIABLE:" + name);
}

// A user's variables are objects of types of their own, so a scalar and a vector each have two
// possible paths, and a name counts if one of the four exists.
bool isVariable(const QString& name) {
    return isVectorVariable(name) || engine().doesObjectExist("/SCALAR VARIABLE:" + name) ||
           engine().doesObjectExist("/USER SCALAR VARIABLE:" + name);
}

// Gives a path only; the object comes into being when text or parameters with this path are sent.
QString newPath(const QString& type) {
    return typeNameToPath(type, engine().getUniqueObjectName(type, toTitleCase(type)));
}

// The line break separates this command from text that follows it, as when insertOnPicked() puts
// it ahead of the new object.
QString visibility(const QString& path, bool isVisible) {
    return ViewUtilities::getSetObjectVisibilityZAQ(path, isVisible) + '\n';
}

// Makes an object, shows it and opens its editor.
void insert(const QString& type, const ParamMap& values, const QString& textBefore = {}) {
    const QString path = newPath(type);
    // The order matters: textBefore may make something that the new object refers to, such as the
    // plane under a plot, and the object must exist before it can be shown.
    engine().sendZAQ(textBefore + EngineInterface::makeZAQ({{path, values}}) + visibility(path, true));
    mainWindow().editOnNextUpdate(path);
}

QString domainsOf(const QString& path) {
    const ParamMap object = engine().getObjectParamsByPath(path);
    // Takes the object's own domains, then its turbo domains, and "All Domains" if both are empty.
    // Objects under the data reader's path get "All Domains" whatever they hold.
    const QString own = object.value("Domain List"), domains = own.isEmpty() ? object.value("Turbo Domain List") : own;
    return domains.isEmpty() || path.startsWith(paths::dataReader) ? "All Domains" : domains;
}

// The cases that a series has a line for, each with what follows the name of that line.
std::vector<QStringPair> chartLineCases() {
    std::vector<QStringPair> cases;
    // A comparison takes precedence over the plain list of loaded cases. Its difference is no case
    // with a name to look up, so its label serves in both places.
    if (isCaseComparisonActive())
        for (const QString& label : caseComparisonLabels())
            cases.emplace_back(
                label, " (" + (label == differenceCaseLabel() ? label : caseNameForComparisonLabel(label)) + ')');
    else if (hasMultipleCases())
        for (const QString& name : loadedCaseNames())
            cases.emplace_back(name, " (" + name + ')');
    else
        cases.emplace_back();
    return cases;
}

void addChartSeries(const QString& chart, const QString& location, ParamCollection objects = {}) {
    const auto seriesPath = [&chart](int number) {
        return chart + "/CHART SERIES:Chart Series " + QString::number(number);
    };
    // The count is just a starting point, because series may have been deleted. If 1 and 3 are
    // left, the count of 2 suggests 3, which is taken, so the new one is number 4.
    int number = engine().countObjectsByTypeAndPath("CHART SERIES", chart) + 1;
    while (engine().doesObjectExist(seriesPath(number)))
        ++number;
    const QString series = seriesPath(number), name = "Series " + QString::number(number);
    // The caller may have put the chart itself into the collection, so that a new chart and its
    // first series are made together.
    objects[series] = {{"Series Name", name}, {"Location", location}};
    int line = 0;
    // Lines are numbered from 1 within the series. With loaded cases run1 and run2, series 2 gets
    // the lines "Series 2 (run1)" and "Series 2 (run2)".
    for (const auto& [caseName, suffix] : chartLineCases())
        objects[series + "/CHART LINE:Chart Line " + QString::number(++line)] = {{"Line Name", name + suffix},
                                                                                 {"Case Name", caseName}};
    engine().setParameters(objects);
    mainWindow().editOnNextUpdate(series);
}

} // namespace

void PostViewerPopup::addInsertMenu(QMenu& parent) {
    if (monitorRunActive_)
        return;
    QMenu& menu = *parent.addMenu(QUserMsg("Insert"));
    const auto add = [&menu](const QString& icon, const QString& text, const std::function<void()>& action) {
        return menu.addAction(yol::getIcon(icon), QUserMsg(text), action);
    };
    // Without a picked point the entry stays in the menu but is greyed out. This is what allows
    // the actions to dereference pickPoint_.
    const auto addAtPoint = [&](const QString& icon, const QString& text, const std::function<void()>& action) {
        add(icon, text, action)->setEnabled(pickPoint_.has_value());
    };
    // Where describePlot() finds no variable, it has told the user already, and nothing is
    // inserted. The actions below copy this lambda, as they outlive this method.
    const auto plotOnPicked = [this](const QString& type) {
        if (const auto plot = describePlot(type))
            insertOnPicked(type, *plot);
    };

    const bool isWireframe = picked_.type == "WIREFRAME";
    // A wireframe is kept out even if the engine counts it as a surface, because its plots go on
    // an automatic plane instead.
    if (!isWireframe && engine().isObjectInCategory(picked_.path, "surface")) {
        add("vector", "Vector Plot", [plotOnPicked] { plotOnPicked("VECTOR"); });
        add("contour", "Contour Plot", [plotOnPicked] { plotOnPicked("CONTOUR"); });
    }
    // The volume is bounded by the picked surface, which insertOnPicked() enters as its location
    // and then hides.
    if (picked_.type == "PLANE" || picked_.type == "ISOSURFACE")
        add("volume", "Volume", [this] {
            insertOnPicked("VOLUME", {{"Option", "From Surface"},
                                      {"Volume Intersection Mode", "Intersection"},
                                      {"Draw Lines", "On"},
                                      {"Specular Lighting", "On"},
                                      {"Surface Drawing", "Flat Shading"},
                                      {"Colour Mode", "Constant"},
                                      {"Colour", "0, 1, 0"}});
        });
    for (int axis = 0; axis < 3; ++axis)
        addAtPoint("plane" + axisNames[axis], axisPlaneOptions[axis],
                   [this, axis] { insert("PLANE", describePlane(axis)); });
    if (isWireframe) {
        // If no axis is chosen, nothing is made.
        addAtPoint("plane", "Auto Plane", [this] {
            if (const auto axis = chooseAutoPlaneAxis())
                insert("PLANE", describePlane(*axis));
        });
        addAtPoint("vector", "Vector Plot on Auto Plane", [this] { insertOnAutoPlane("VECTOR"); });
        addAtPoint("contour", "Contour Plot on Auto Plane", [this] { insertOnAutoPlane("CONTOUR"); });
    }
    // The point is read when the entry is clicked, not when the menu is built.
    addAtPoint("point", "Point", [this] { insert("POINT", {{"Option", "XYZ"}, {"Point", pointText(*pickPoint_)}}); });
    addStreamlineItems(menu);
}

void PostViewerPopup::addStreamlineItems(QMenu& menu) {
    static const QStringList noSeeds = {"SUBDOMAIN", "STREAMLINE", "WIREFRAME", "VOLUME RENDERING", "INTERNAL POINT"};
    // Matches names that end in one of these after a dot: "Water.Velocity" fits, while plain
    // "Velocity" and "Water.Velocity u" do not.
    static const QRegularExpression velocity(
        R"(\.(Velocity|Superficial Velocity|Velocity in Stn Frame|MFR Velocity)$)");
    if (isTrack() || noSeeds.contains(picked_.type))
        return;
    const QIcon icon = yol::getIcon("streamline");
    // Where plain "Velocity" exists, one entry is enough. Otherwise the user chooses among the
    // velocities with a prefix.
    if (isVectorVariable("Velocity")) {
        menu.addAction(icon, QUserMsg("Streamline"), [this] { drawStreamlines("Velocity"); });
        return;
    }
    QMenu& choices = *menu.addMenu(icon, QUserMsg("Streamline"));
    for (const QString& path : engine().getObjectPathsByCategory("vector-variable"))
        if (const QString name = getNameFromPath(path); name.contains(velocity))
            choices.addAction(name, [this, name] { drawStreamlines(name); });
    // Without a matching variable the submenu would be empty, so its entry is hidden.
    choices.menuAction()->setVisible(!choices.isEmpty());
}

ParamMap PostViewerPopup::withLooks(ParamMap values, const QString& rangeParameter) const {
    // These three replace values of the same name in the map. The range parameter is passed in
    // because contours use "Contour Range".
    values[rangeParameter] = newPlotLocalRange_ ? "Local" : "Global";
    values["Lighting"] = stringFromBool(newPlotLighting_);
    values["Specular Lighting"] = stringFromBool(newPlotSpecular_);
    return values;
}

ParamMap PostViewerPopup::describePlane(int axis) const {
    // Indexed by axis, which must be 0, 1 or 2: axis 2 gives "0, 0, 1", a plane across z through
    // the picked point.
    static const QStringList normals = {"1, 0, 0", "0, 1, 0", "0, 0, 1"};
    ParamMap plane =
        withLooks({{"Option", "Point and Normal"}, {"Point", pointText(*pickPoint_)}, {"Normal", normals[axis]}});
    const QString variable = variableLists_.getDefaultVariableFor(picked_.path);
    // Without a default variable the plane gets a constant colour, since colouring by variable
    // would have nothing to show.
    plane["Colour Mode"] = variable.isEmpty() ? "Constant" : "Variable";
    if (!variable.isEmpty())
        plane["Colour Variable"] = variable;
    return plane;
}

// A contour or vector plot, as yet without its location. Without a variable for it, the user is told.
std::optional<ParamMap> PostViewerPopup::describePlot(const QString& type) {
    if (type == "VECTOR") {
        // The suggested name is used only if the engine has such a vector variable; otherwise
        // control falls through to the message at the end.
        if (const QString variable = variableLists_.getVectorVariableFor(picked_.path); isVectorVariable(variable))
            return ParamMap{{"Variable", variable},
                            {"Colour Mode", "Use Plot Variable"},
                            {"Colour Variable", variable},
                            {"Locator Sampling Method", "Equally Spaced"}};
    } else {
        // The default variable comes first, and the one that colours the picked object is the
        // second choice.
        for (const QString& variable : {variableLists_.getDefaultVariableFor(picked_.path), value("Colour Variable")})
            if (isVariable(variable))
                return withLooks({{"Colour Variable", variable}}, "Contour Range");
    }
    MessageHandler::displayMessage(QUserMsg(
        QString("No appropriate variable for the %1 Plot can be found.\nUse the Object Editor to create a %1 Plot.")
            .arg(toTitleCase(type))));
    return {};
}

// The axis along which the pick is nearest to the middle: on an edge of the domain, that of the edge.
std::optional<int> PostViewerPopup::chooseAutoPlaneAxis() const {
    constexpr float ambiguous = 0.05f;
    // The nearest axis is expected at the front, as the others are measured against it. Distances
    // of 0.10, 0.12 and 0.40 leave the first two axes for chooseAxis(), because they differ by
    // less than 0.05; with 0.10, 0.30 and 0.40 just the first is left.
    const auto distances = DomainBox::current().distancesFromMiddle(*pickPoint_);
    std::vector<int> axes;
    for (const auto& [axis, distance] : distances)
        if (distance - distances.front().distance < ambiguous)
            axes.push_back(axis);
    return chooseAxis(QUserMsg("Ambiguous Plane Orientation"),
                      QUserMsg("In which direction would you like the normal to point?"), axes);
}

// The new object takes the place of the picked one in the picture.
void PostViewerPopup::insertOnPicked(const QString& type, ParamMap values) {
    values["Domain List"] = domainsOf(picked_.path);
    // Locations are listed by name, not by path.
    values["Location List"] = picked_.name;
    // Hiding the picked object goes into the same text as making the new one, so undoing brings
    // both back to where they were.
    insert(type, values, visibility(picked_.path, false));
    recordHiddenObject(picked_.path);
}

void PostViewerPopup::insertOnAutoPlane(const QString& type) {
    // The variable is looked for first, so the user is not asked for a direction when no plot can
    // be made anyway.
    auto plot = describePlot(type);
    const auto axis = plot ? chooseAutoPlaneAxis() : std::nullopt;
    if (!axis)
        return;
    // The name is needed before the plane exists, because the plot has to list it as its location.
    const QString plane = newPath("PLANE");
    (*plot)["Domain List"] = domainsOf(picked_.path);
    (*plot)["Location List"] = getNameFromPath(plane);
    // The plane is made first, as the plot lies on it, and is hidden so that the plot alone is
    // seen. Unlike in insertOnPicked(), the picked object stays visible.
    insert(type, *plot, EngineInterface::makeZAQ({{plane, describePlane(*axis)}}) + visibility(plane, false));
}

void PostViewerPopup::drawStreamlines(const QString& variable) {
    // Seeds are spread evenly over a surface; on other objects they start from the vertices.
    // Either way the maximum is set to 25 items.
    const bool isSurface = engine().isObjectInCategory(picked_.path, "surface");
    insert("STREAMLINE", withLooks({{"Streamline Type", "3D Streamline"},
                                    {"Location List", picked_.name},
                                    {"Variable", variable},
                                    {"Locator Sampling Method", isSurface ? "Equally Spaced" : "Vertex"},
                                    {"Reduction or Max Number", "Max Number"},
                                    {"Maximum Number of Items", "25"},
                                    {"Colour Mode", "Use Plot Variable"},
                                    {"Colour Variable", variable}}));
}

// ---- Charts of a line

void PostViewerPopup::addChartItems(QMenu& menu) {
    const QIcon icon = yol::getIcon("chart");
    menu.addAction(icon, QUserMsg("Create New Chart"), [this] { createNewChart(); });
    QMenu& charts = *menu.addMenu(QUserMsg("Add to Chart"));
    // The path of the chart is copied into each action, as the list is gone when the entry is
    // clicked.
    for (const QString& chart : engine().getObjectPathsByType("CHART"))
        charts.addAction(icon, getNameFromPath(chart), [this, chart] { addChartSeries(chart, picked_.path); });
    // Hidden as long as there is no chart to add to.
    charts.menuAction()->setVisible(!charts.isEmpty());
}

void PostViewerPopup::createNewChart() {
    // The variable that colours the line is preferred, then the default for it, and at last "X",
    // so that the chart has something to plot.
    QString variable = value("Colour Variable");
    if (variable.isEmpty())
        variable = variableLists_.getDefaultVariableFor(picked_.path);
    if (variable.isEmpty())
        variable = "X";
    const QString chart = newPath("CHART");
    const ParamMap settings = {{"Chart Title", "Chart of " + variable},
                               {"Default Chart X Variable", "Chart Count"},
                               {"Default Chart Y Variable", variable}};
    // The settings travel with the first series, so chart and series reach the engine in one call.
    addChartSeries(chart, picked_.name, {{chart, settings}});
}
