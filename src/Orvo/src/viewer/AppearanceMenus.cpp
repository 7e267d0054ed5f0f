// The sections of an object's menu that change how it looks.

#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/base/TurboPlots.h"
#include "Orvo/src/viewer/PostViewerPopup.h"
#include "Orvo/src/widgets/ColourMaps.h"
#include "Orvo/src/widgets/DomainListExpander.h"
#include "Orvo/src/widgets/LocationNames.h"
#include "Orvo/src/widgets/VariableWidgets.h"
#include "yol/GuiApplication/ColourChooser.h"
#include "yol/GuiApplication/GenericSelectionDialog.h"
#include "yol/GuiApplication/Icons.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QUserMsg.h"
#include "yol/GuiWidgets/TextWidgets.h"

using namespace QStringUtils;

namespace {

// Builds the submenus for colour, rendering, symbols, sampling and averaging of the picked object.
// Each submenu reads the current parameters with value() while it is built, to mark or disable
// entries, and its actions run later and hand new parameters to modify(). Choosing a colour
// variable is different: applyColourVariable() writes the text for the engine itself, since
// another object may have to change with the plot. limitsFor() decides for both scalar and vector
// variables what happens to the user's own range. Some choices are also kept in members, such as
// newPlotLighting_, which the insert menu reads for new objects.
constexpr int maxListed = 35;
const QString samplingMethod = "Locator Sampling Method", averagingMode = "Circumferential Average Mode";

// Compares eight bits per channel and leaves out alpha, so a grey stored as 0.5 still matches
// after it has been written as text and read back.
bool isSameColour(const QString& text, const QColor& colour) {
    return ColourParamWgt::toColour(text).rgb() == colour.rgb();
}

// The colour fills 14 by 14 pixels inside a picture of 16 by 16, and the dark grey rim of one
// pixel keeps white visible on a light menu.
QIcon swatch(const QColor& colour) {
    QPixmap picture(16, 16);
    picture.fill(Qt::darkGray);
    QPainter(&picture).fillRect(1, 1, 14, 14, colour);
    return picture;
}

} // namespace

// ---- Colour

void PostViewerPopup::addColourMenu(QMenu& parent) {
    QMenu& menu = *parent.addMenu(QUserMsg("Color"));
    addRangeItem(menu);
    const QString variable = value("Colour Variable");
    // endsWith() accepts both "Variable" and "Use Plot Variable". For a plot in a constant colour
    // the current choice is passed as an empty string, so that its leftover colour variable is not
    // taken for the one shown.
    const bool showsVariable = isContour() || value("Colour Mode").endsWith("Variable");
    addChoices(menu, Texts::names, variableLists_.getVariablesFor(variable, locations(), maxListed),
               showsVariable ? variable : QString(), [this](const QString& name) { applyColourVariable(name); });
    // The result may be empty; applyColourVariable() then returns without a change.
    menu.addAction(QUserMsg("Other..."),
                   [this] { applyColourVariable(variableLists_.getFirstVariableFor(locations())); });
    menu.addSeparator();
    if (!isContour())
        addConstantColourMenu(*menu.addMenu(QUserMsg("Constant")));
    menu.addSeparator();
    addColourMapMenu(*menu.addMenu(QUserMsg("Color Map")));
}

void PostViewerPopup::addRangeItem(QMenu& menu) {
    // Contours keep their range under a parameter name of their own. An empty value means that
    // there is no range to switch, and the entry is left out.
    const QString parameter = isContour() ? "Contour Range" : "Range";
    if (value(parameter).isEmpty())
        return;
    // The entry offers the opposite of the present state. Whatever is not "Global", a user's own
    // range included, is offered the way back to the global range.
    const bool toLocal = value(parameter) == "Global";
    menu.addAction(yol::getIcon(toLocal ? "localRange" : "globalRange"),
                   QUserMsg(toLocal ? "Color with Local Range" : "Color with Global Range"),
                   [this, parameter, toLocal] {
                       modify({{parameter, toLocal ? "Local" : "Global"}});
                       // Remembered beyond this object: withLooks() gives the same kind of range
                       // to objects inserted later.
                       newPlotLocalRange_ = toLocal;
                   });
    menu.addSeparator();
}

void PostViewerPopup::addConstantColourMenu(QMenu& menu) {
    std::vector<std::pair<const char*, QColor>> colours = {
        {"Red", Qt::red},       {"Green", Qt::green}, {"Blue", Qt::blue},
        {"Yellow", Qt::yellow}, {"Cyan", Qt::cyan},   {"Magenta", Qt::magenta},
        {"Black", Qt::black},   {"White", Qt::white}, {"Grey", QColor::fromRgbF(0.5f, 0.5f, 0.5f)}};
    // The last custom colour goes to the front of the list, and is absent until one has been
    // chosen.
    if (customColour_)
        colours.insert(colours.begin(), {"Custom", *customColour_});
    const auto apply = [this](const QColor& colour) {
        modify({{"Colour Mode", "Constant"}, {"Colour", ColourParamWgt::toValue(colour)}});
    };
    for (const auto& [name, colour] : colours) {
        // The colour is copied into the action, which runs long after this loop and its vector are
        // gone.
        QAction* entry = menu.addAction(swatch(colour), QUserMsg(name), [apply, colour = colour] { apply(colour); });
        entry->setCheckable(true);
        // Entries are ticked independently of each other: if the custom colour is pure red, both
        // "Custom" and "Red" have a tick.
        entry->setChecked(value("Colour Mode") == "Constant" && isSameColour(value("Colour"), colour));
    }
    // The dialog starts from the last custom colour, or white. If it gives none, neither the
    // object nor customColour_ changes; otherwise emplace() stores the colour and returns it for
    // apply().
    menu.addAction(yol::getIcon("rgb"), QUserMsg("Custom..."), [this, apply] {
        if (const auto colour = chooseColour(&mainWindow(), customColour_.value_or(Qt::white)))
            apply(customColour_.emplace(*colour));
    });
}

void PostViewerPopup::addColourMapMenu(QMenu& menu) {
    // The placeholder name is replaced by that of the actual default map, because both the mark in
    // the list and the "Edit" entry need the name of a real map.
    QString current = getNameFromPath(value("Colour Map"));
    if (current == "Default Colour Map")
        current = engine().getDefaultColourMapName();
    menu.addAction(QUserMsg("Insert"), [] { mainWindow().newObject("Color Map"); });
    if (isContour() || value("Colour Mode").endsWith("Variable"))
        menu.addAction(QUserMsg("Edit"), [current] { mainWindow().editObject(colourMapPathForName(current)); });
    menu.addSeparator();

    const auto apply = [this](const QString& name) {
        if (name.isEmpty())
            return;
        // A map has no effect on a constant colour, so choosing one also switches the object to
        // colouring by variable. Contours are left without a "Colour Mode", as elsewhere in this
        // menu.
        modify(isContour() ? ParamMap{{"Colour Map", name}}
                           : ParamMap{{"Colour Map", name}, {"Colour Mode", "Variable"}});
    };
    const QStringVector all = engine().getColourMapNames();
    // With 40 maps, the first 35 are listed here and the others are reached through the dialog
    // below.
    addChoices(menu, Texts::names, QStringList(all.begin(), all.end()).mid(0, maxListed), current, apply);
    if (std::ssize(all) >= maxListed)
        menu.addAction(QUserMsg("Other..."),
                       [apply, current] { apply(GenericSelectionDialog::chooseColourMap(&mainWindow(), current)); });
}

// What becomes of the user's own limits of the colours when they show another variable.
ParamMap PostViewerPopup::limitsFor(const QString& variable) const {
    // Must be called before the new variable is sent, because it compares that with the "Colour
    // Variable" still in the object. An empty result means that the range stays as it is.
    const QString parameter = isContour() ? "Contour Range" : "Range", range = value(parameter);
    if (range != "User Specified" && range != "Value List")
        return {};
    if (!areOfOneQuantity(value("Colour Variable"), variable))
        return {{parameter, "Global"}}; // those numbers mean nothing for it
    ParamMap limits;
    const QString units = UnitsOffer::forVariable(variable).preferred;
    // Limits of the same quantity are carried over in the preferred units of the new variable: a
    // minimum of 1 bar becomes 100000 Pa if Pa is preferred. A number that cannot be converted
    // keeps its value and takes those units. Text that is not a number is left alone, and so is a
    // "Value List".
    for (const QString limit : {"Min", "Max"})
        if (const auto number = NumberText::parse(value(limit)); number && range == "User Specified")
            limits[limit] = withUnits(number->in(units).value_or(number->value), units);
    return limits;
}

void PostViewerPopup::applyColourVariable(const QString& variable) {
    if (variable.isEmpty())
        return;
    // A plot on a turbo location shows what that has averaged.
    QString shown = variable, text;
    // Only contour and vector plots are placed on other locations by a list, so for other objects
    // this stays empty and the plain variable is used. If several turbo locations are listed, the
    // first one decides.
    const QStringList turbo =
        isContour() || isVector() ? getLocationPaths(value("Location List")).filter("TURBO") : QStringList();
    // The test for an empty list has to come first, as turbo[0] would otherwise read past its end.
    if (const QString mode = turbo.isEmpty() ? QString() : engine().getObjectParamValueByPath(turbo[0], averagingMode);
        !mode.isEmpty()) {
        // The location must itself be given the variable to average, and this text goes ahead of
        // the plot's, which then refers to the averaged variable by its derived name.
        text = EngineInterface::makeZAQ({{turbo[0], {{"Colour Variable", variable}}}});
        shown = getCAVariableName(variable, getNameFromPath(turbo[0]), mode);
    }
    // The limits are judged by the plain variable, not by the name of its average.
    ParamMap values = limitsFor(variable);
    values["Colour Variable"] = shown;
    if (!isContour())
        values["Colour Mode"] = "Variable";
    text += makeTurboLegendTitle(picked_.path, variable);
    engine().sendZAQ(text + EngineInterface::makeZAQ({{picked_.path, values}}, {}, ">autolegend"));
    // The plain name is recorded, so that the choice can be used again on locations without
    // averaging.
    variableLists_.addRecentVariable(variable);
}

// ---- Faces, lines and symbols

void PostViewerPopup::addRenderMenu(QMenu& parent) {
    QMenu& menu = *parent.addMenu(QUserMsg("Render"));
    // An empty value means that the object lacks the parameter. The entry is then hidden rather
    // than left out, so callers can still connect to the action they get back.
    const auto addIfKnown = [&](const char* text, const QString& parameter) {
        QAction* entry = addSwitch(menu, text, parameter);
        entry->setVisible(!value(parameter).isEmpty());
        return entry;
    };
    // Contours have switches for lines and bands instead, from addContourItems().
    if (!isContour()) {
        addIfKnown("Show Mesh Lines", "Draw Lines");
        addIfKnown("Show Faces", "Draw Faces");
    }
    if (picked_.type != "VOLUME RENDERING") {
        QMenu& transparency = *menu.addMenu(QUserMsg("Transparency"));
        // The first element spells out std::pair, from which the type of the others in bare braces
        // follows. The levels run from 0, opaque, to 1, invisible.
        for (const auto& [label, level] :
             {std::pair{"Opaque", "0"}, {"0.25", "0.25"}, {"0.5", "0.5"}, {"0.75", "0.75"}, {"Fully Transparent", "1"}})
            transparency.addAction(QUserMsg(label), [this, level = level] { modify({{"Transparency", level}}); });
    }
    menu.addSeparator();
    // triggered() comes from the user's click and not from setting the tick in code, so just a
    // deliberate choice is remembered for new objects.
    connect(addIfKnown("Lighting", "Lighting"), &QAction::triggered, [this](bool isLit) { newPlotLighting_ = isLit; });
    QAction* specular = addIfKnown("Specular", "Specular Lighting");
    // Highlights depend on lighting, so the entry is greyed out while that is off.
    specular->setEnabled(isOn("Lighting"));
    connect(specular, &QAction::triggered, [this](bool shines) { newPlotSpecular_ = shines; });
}

void PostViewerPopup::addContourItems(QMenu& menu) {
    addSwitch(menu, "Show Contour Lines", "Draw Contours");
    addSwitch(menu, "Show Contour Bands", "Fringe Fill");
    const bool usesFaces = isOn("Use Face Values");
    // If face values are in use already, the engine is not asked, and "Face" stays in the list as
    // the marked choice.
    const bool hasFaceData =
        usesFaces || isTrue(engine().sendQuery("domains have face data, " +
                                               DomainListExpander().expandDomainList(value("Domain List"))));
    addChoices(*menu.addMenu(QUserMsg("Variable Location")), Texts::words,
               hasFaceData ? QStringList{"Vertex", "Face"} : QStringList{"Vertex"}, usesFaces ? "Face" : "Vertex",
               [this](const QString& place) {
                   modify({{"Use Face Values", stringFromBool(place == "Face")}});
               });
    addChoices(*menu.addMenu(QUserMsg("Number of Contours")), Texts::names, {"6", "11", "16", "21", "51", "101"},
               value("Number of Contours"), [this](const QString& count) {
                   modify({{"Number of Contours", count}});
               });
}

void PostViewerPopup::addSymbolMenu(QMenu& parent) {
    QMenu& menu = *parent.addMenu(QUserMsg("Symbol"));
    // Objects without this parameter count as showing symbols, so that their size can be changed.
    const bool hasSymbols = value("Draw Symbols").isEmpty() || isOn("Draw Symbols");
    if (isTrack() || picked_.type == "STREAMLINE") { // what is shown alone cannot be switched off
        const QString lines = isTrack() ? "Draw Tracks" : "Draw Streams";
        // With symbols and lines both on, either can be switched off. With symbols alone, their
        // switch is disabled; with lines alone, theirs is. One of the two thus stays visible.
        addSwitch(menu, "Show Symbols", "Draw Symbols")->setEnabled(!hasSymbols || isOn(lines));
        addSwitch(menu, "Show Lines", lines)->setEnabled(hasSymbols);
        menu.addSeparator();
    }
    bool isNumber = false;
    const double size = value("Symbol Size").toDouble(&isNumber);
    for (const auto& [label, icon, newSize] :
         {std::tuple{"Reduce Size", "reduce", size / 2}, {"Enlarge Size", "enlarge", size * 2}})
        menu.addAction(yol::getIcon(icon), QUserMsg(label),
                       [this, text = QString::number(newSize)] {
                           modify({{"Symbol Size", text}});
                       })
            ->setEnabled(hasSymbols && isNumber);
}

void PostViewerPopup::addVectorVariableMenu(QMenu& parent) {
    QMenu& menu = *parent.addMenu(QUserMsg("Vector Variable"));
    const auto apply = [this](const QString& name) {
        if (name.isEmpty())
            return;
        // Read first, as the limits depend on the colour variable that is about to be replaced.
        // The new vector variable then serves for both the arrows and their colours.
        ParamMap values = limitsFor(name);
        values.insert({{"Variable", name}, {"Colour Mode", "Use Plot Variable"}, {"Colour Variable", name}});
        modify(values);
        variableLists_.addRecentVectorVariable(name);
    };
    const QString current = value("Variable");
    addChoices(menu, Texts::names, variableLists_.getVectorVariablesFor(current, locations()), current, apply);
    menu.addAction(QUserMsg("Other..."),
                   [this, apply] { apply(variableLists_.getFirstVectorVariableFor(locations())); });
}

// ---- Sampling and averaging

void PostViewerPopup::addSamplingMenu(QMenu& menu) {
    addChoices(*menu.addMenu(QUserMsg("Sampling")), Texts::words,
               {"Equally Spaced", "Random", "Rectangular Grid", "Vertex", "Face Center", "Free Edge"},
               value(samplingMethod), [this](const QString& method) {
                   modify({{samplingMethod, method}});
               });
}

void PostViewerPopup::addNumberMenu(QMenu& parent) {
    const QString method = value(samplingMethod);
    if (method == "Rectangular Grid")
        return;
    const bool isCloud = picked_.type == "POINT CLOUD";
    // Decides which parameter holds the count. A point cloud with "Random" uses the number of
    // samples, while a vector plot with "Random" uses a maximum. Tracks use a maximum whatever the
    // method.
    const bool countsSamples = !isTrack() && (method == "Equally Spaced" || (isCloud && method == "Random"));
    const QStringList counts =
        isCloud || isVector() ? QStringList{"20", "100", "500", "1000", "5000"} : QStringList{"10", "25", "50", "100"};
    const char* title = isCloud      ? (countsSamples ? "Number of Samples" : "Number of Points")
                        : isVector() ? "Number of Vectors"
                        : isTrack()  ? "Number of Tracks"
                                     : "Number of Streamlines";
    QMenu& menu = *parent.addMenu(QUserMsg(title));
    if (countsSamples)
        return addChoices(menu, Texts::words, counts, value("Number of Samples"), [this](const QString& count) {
            modify({{"Number of Samples", count}});
        });

    // The mode parameter is named after one of its own values: tracks have "Reduction or Max
    // Tracks" with the value "Max Tracks", other objects "Reduction or Max Number" with "Max
    // Number".
    const QString limited = isTrack() ? "Max Tracks" : "Max Number", mode = "Reduction or " + limited,
                  maximum = isTrack() ? "Maximum Number of Tracks" : "Maximum Number of Items";
    QString current = value(maximum);
    // "All" is stored as a reduction by a factor of 1. Another factor, such as 3, matches no
    // entry, so nothing is passed as current.
    if (value(mode) == "Reduction")
        current = value("Reduction Factor").toDouble() == 1 ? "All" : "";
    // The parameter names are locals and are copied, since the action runs after this method has
    // returned.
    addChoices(menu, Texts::words, counts + QStringList{"All"}, current, [=, this](const QString& count) {
        modify(count == "All" ? ParamMap{{mode, "Reduction"}, {"Reduction Factor", "1.0"}}
                              : ParamMap{{mode, limited}, {maximum, count}});
    });
}

void PostViewerPopup::addAveragingMenu(QMenu& menu) {
    // Of the internal turbo surfaces, just those with "Meridional" in their name get this menu.
    if (picked_.type == "INTERNAL TURBO SURFACE" && !picked_.name.contains("Meridional"))
        return;
    const QStringList modes = {"None", "Length", "Area", "Mass"};
    // A turbo surface is offered the first two modes, "None" and "Length"; other objects get all
    // four.
    addChoices(*menu.addMenu(QUserMsg("Circ. Averaging")), Texts::words,
               picked_.type == "TURBO SURFACE" ? modes.first(2) : modes, value(averagingMode),
               [this](const QString& mode) {
                   modify({{averagingMode, mode}});
               });
}
