/*
 * Edits a colour map: its style, its colour points and where it is kept. The preview panel holds
 * the colours and the selected point; the rows for colour, position and transparency are only a
 * view of that point, filled by showPoint and written back through the panel. Switching between
 * gradient and zebra goes through changeType, which remembers the colours of each style until
 * another map is shown or the object is updated without pending edits. On applying, the map is
 * also made the default or saved to the preferences where that is asked for.
 */
#include "Orvo/src/widgets/ColourMapEditor.h"

#include "Orvo/src/widgets/ColourMapPanel.h"
#include "Orvo/src/widgets/ColourMaps.h"
#include "yol/GuiApplication/Icons.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiWidgets/FormBuilder.h"
#include "yol/GuiWidgets/NumberWidgets.h"
#include "yol/GuiWidgets/TextWidgets.h"

namespace {

const QString colours = "Colour Map Colours", mapType = "Colour Map Type", divisions = "Colour Map Divisions",
              storage = "Colour Map Storage Type";
// Rows of the form only. They have no parameter in the engine and are derived from the storage
// type and the default map.
const QString forOtherCases = "Make available for other cases", asDefault = "Set as default";

ParamMap parametersOfMap(const QString& name) {
    return engine().getObjectParamsByPath(colourMapPathForName(name));
}

} // namespace

ColourMapEditor::ColourMapEditor(QWidget* parent, const QString& name)
    : ZAQObjectEditor(parent, name, {.type = "COLOUR MAP"}) {
    const Rows tab = FormBuilder(*this, "Colour Map Editor").tab("Definition");
    // Maps of the system can be looked at but not changed: style, points and the preview all
    // depend on this.
    const Condition isOwn = !is(storage, "System");
    addStyle(tab.section().enabledIf(isOwn));
    const Rows columns = tab.sideBySide();
    // Must exist before the rows and buttons below, which use the panel or copy its pointer.
    preview_ = &columns.add<ColourMapPanel>(colours).as<ColourMapPanel>();
    tab.rule([this, isOwn](const Values& values) {
        // 0 divisions tells the panel that the map isn't a zebra.
        preview_->setZebraDivisions(values[mapType] == "Zebra" ? values[divisions].toInt() : 0);
        preview_->setEditable(isOwn.holds(values));
        getDefaultButton()->setEnabled(isOwn.holds(values));
    });
    const Rows point = columns.group("Color Point Properties");
    addPointProperties(point.section().enabledIf(isOwn));
    addPointButtons(point);
    point.note("Hint: Use the mouse to drag or insert color points in the Preview.");
    addStorageOptions(tab);

    connect(preview_, &ColourMapPanel::pointSelected, this, &ColourMapEditor::showPoint);
    connect(preview_, &ColourMapPanel::basicColourAsked, this,
            [colour = static_cast<ColourParamWgt*>(colour_)](int direction) {
                if (colour->isEnabled())
                    direction > 0 ? colour->goNext() : colour->goPrevious();
            });
    connect(this, &ZAQObjectEditor::updatedZAQ, this, [this] {
        // The exchange always notes the path now shown. Only if it is the same as before and edits
        // are pending does the rest stay away, so that an update from the engine doesn't wipe out
        // what the user is doing.
        if (std::exchange(shownPath_, getPath()) == getPath() && hasUnappliedEdits())
            return;
        // Colours remembered for the other style belong to the former state of the map.
        coloursByType_.clear();
        setRegisteredValue(asDefault, QStringUtils::stringFromBool(isDefault()));
        showPoint();
    });
}

void ColourMapEditor::addStyle(const Rows& rows) {
    rows.radio(mapType, "Color Map Style").onEdit([this](const Values&) { changeType(); });
    rows.row(divisions, "Divisions").range(2, 99).enabledIf(is(mapType, "Zebra")).onEdit([this](const Values&) {
        // Stripes are built anew from the first two points, so a change of their number keeps both
        // colours.
        makeZebra(1);
    });
}

void ColourMapEditor::addPointProperties(const Rows& rows) {
    const auto recolour = [this](const Values&) {
        const QColor colour = ColourParamWgt::toColour(colour_->getValue());
        // The row shows transparency and the map stores opacity: 25 % becomes 0.75. Values outside
        // 0 to 100 are clamped first.
        const float opacity = 1 - std::clamp(transparency_->getValue().toFloat(), 0.f, 100.f) / 100;
        preview_->setPointColour({colour.redF(), colour.greenF(), colour.blueF(), opacity});
    };
    colour_ = &rows.add<ColourParamWgt>("Colour", "Color").local("0, 0, 0").onEdit(recolour).as<ParamWgt>();
    // Has no onEdit like its neighbours, because moving a point at each typed digit could run into
    // other points. The position is taken when editing ends.
    position_ = &rows.add<FloatParamWgt>("Colour Position", "Position (%)")
                     .local("0")
                     .enabledIf({[this](const Values&) { return preview_->isSelectionMovable(); }})
                     .as<ParamWgt>();
    transparency_ = &rows.add<FloatParamWgt>("Transparency", "Transparency (%)")
                         .local("0")
                         .slider(0, 100)
                         .onEdit(recolour)
                         .as<ParamWgt>();
    connect(position_->findChild<QLineEdit*>(), &QLineEdit::editingFinished, this, &ColourMapEditor::takeTypedPosition);
}

void ColourMapEditor::addPointButtons(const Rows& rows) {
    const Rows line = rows.sideBySide();
    const auto add = [&](const char* icon, const char* text, std::function<void()> run,
                         std::function<bool()> isPossible) {
        auto* button = new QToolButton;
        button->setText(translated(text));
        button->setToolTip(button->text());
        button->setIcon(yol::getIcon(icon));
        button->setFocusPolicy(Qt::TabFocus);
        connect(button, &QToolButton::clicked, this, [this, run] {
            preview_->setFocus(); // the keys go on from there
            run();
        });
        line.container().addWidgetToLayout(button);
        // A button without a condition is always enabled.
        line.rule([button, isPossible](const Values&) { button->setEnabled(!isPossible || isPossible()); });
    };
    ColourMapPanel* map = preview_;
    add(
        "new", "Insert", [map] { map->insertPoint(); }, [map] { return map->canInsert(); });
    add(
        "trash", "Delete", [map] { map->deletePoint(); }, [map] { return map->isSelectionMovable(); });
    add("up", "Previous", [map] { map->selectNeighbour(1); }, {});
    add("down", "Next", [map] { map->selectNeighbour(-1); }, {});
    add(
        "", "Distribute", [map] { map->distribute(); },
        [map] { return map->canChangePoints() && map->colourMap().getNumColours() > 2; });
    line.container().addWidgetToLayout(new QWidget, 1);
}

void ColourMapEditor::addStorageOptions(const Rows& rows) {
    rows.hidden(storage);
    rows.add<SimpleLogicalParamWgt>(forOtherCases)
        .local("Off")
        .onEdit([](const Values& values) { values.set(storage, values.isOn(forOtherCases) ? "Preferences" : "State"); })
        .rule([](const Values& values) {
            values.set(forOtherCases, QStringUtils::stringFromBool(values[storage] != "State"));
        })
        .enabledIf(!isOn(asDefault) && !is(storage, "System"));
    rows.add<SimpleLogicalParamWgt>(asDefault)
        .local("Off")
        .onEdit([](const Values& values) {
            // A default map has to outlast the current state, so it moves to the preferences.
            if (values[storage] == "State")
                values.set(storage, "Preferences");
        })
        .enabledIf({[this](const Values&) { return !isDefault(); }});
}

bool ColourMapEditor::isDefault() const {
    return engine().getDefaultColourMapName() == getName();
}

void ColourMapEditor::getDefaultState(ParamMap& state) {
    ZAQObjectEditor::getDefaultState(state);
    // A new map starts as a copy of the default one in colours, style and divisions. What the
    // default lacks keeps the value of the base class.
    const ParamMap model = parametersOfMap(engine().getDefaultColourMapName());
    for (const QString& name : {colours, mapType, divisions})
        state[name] = model.value(name, state[name]);
    if (isStateApplied()) // it stays where it is kept
        state[storage] = getValue(storage);
}

void ColourMapEditor::showPoint() {
    const auto [position, colour] = preview_->selectedPoint();
    const auto show = [](ParamWgt* row, float percent) {
        if (std::abs(row->getValue().toFloat() - percent) > 1e-4f) // what is being typed stays as it is
            row->setValue(QString::number(percent, 'g', 5));
    };
    colour_->setValue(QString("%1, %2, %3").arg(colour.red).arg(colour.green).arg(colour.blue));
    show(position_, 100 * position);
    show(transparency_, 100 * (1 - colour.opacity));
    getForm().update();
}

void ColourMapEditor::takeTypedPosition() {
    QLineEdit& field = *position_->findChild<QLineEdit*>();
    // editingFinished also comes when the field merely loses the focus; without typed text there
    // is nothing to take.
    if (!field.isModified())
        return;
    field.setModified(false); // the question below takes the focus
    bool isNumber = false;
    const float position = yol::ColourMap::fround(position_->getValue().toFloat(&isNumber) / 100, 5);
    // The point's own position is no conflict, and neither are the ends at 0 and 1, for which no
    // question is asked.
    const bool isTaken = position > 0 && position < 1 && position != preview_->selectedPoint().position &&
                         preview_->colourMap().hasColourAtIndex(position);
    // The answer is the index of the button, so 0 means Replace. Text that is no number moves
    // nothing.
    if (isNumber && (!isTaken || MessageHandler::ask(
                                     QUserMsg("Color Exists"),
                                     QUserMsg("Another color exists at this position. Do\nyou wish to replace color?"),
                                     {QUserMsg("&Replace"), QUserMsg("&Cancel")}) == 0))
        preview_->movePoint(position);
    // Shows where the point really is, which also puts back the old position after Cancel or a
    // text that is no number.
    position_->setValue(QString::number(100 * preview_->selectedPoint().position, 'g', 5));
}

// Rebuilds the stripes from two colours: the first point's, and that of the given point or, if
// negative, of the last one. Does nothing for a gradient or with fewer than two points.
void ColourMapEditor::makeZebra(int secondPoint) {
    const auto points = preview_->colourMap().getPoints();
    if (points.size() < 2 || getValue(mapType) != "Zebra")
        return;
    const yol::Colour second = secondPoint < 0 ? points.back().colour : points[secondPoint].colour;
    const auto zebra = yol::ColourMap::makeZebra(points.front().colour, second, getValue(divisions).toInt(), 5);
    preview_->setValue(yol::MakeQString(zebra.toString()));
}

void ColourMapEditor::changeType() {
    const bool isZebra = getValue(mapType) == "Zebra";
    // The style has already changed when this runs, so the colours still in the preview belong to
    // the other one: if it is now Zebra, they are kept as "Gradient".
    coloursByType_[isZebra ? "Gradient" : "Zebra"] = preview_->getValue();
    if (const auto before = coloursByType_.find(getValue(mapType)); before != coloursByType_.end()) {
        preview_->setValue(before->second);
        makeZebra(1);
    } else if (isZebra) {
        // The colours are still those of the gradient, so its two ends become the stripes.
        makeZebra(-1);
    } else {
        // No gradient was seen for this map yet. The default map provides one, or Rainbow if the
        // default is itself a zebra.
        const ParamMap model = parametersOfMap(engine().getDefaultColourMapName());
        preview_->setValue((model.value(mapType) == "Gradient" ? model : parametersOfMap("Rainbow")).value(colours));
    }
    preview_->selectPoint(0);
}

void ColourMapEditor::applyState(ParamCollection& state, QStringList& deletedPaths) {
    const QString name = getName();
    const bool becomesDefault = QStringUtils::isTrue(getValue(asDefault));
    // Read before the base class applies the state, since the storage type known to the engine may
    // change with it. A map that moves out of the preferences has to be saved too, so that they no
    // longer hold it.
    const bool touchesPreferences = getValue(storage) == "Preferences" || colourMapStorage(name) == "Preferences";
    ZAQObjectEditor::applyState(state, deletedPaths);
    if (becomesDefault && isStateApplied())
        makeDefaultColourMap(name);
    else if (touchesPreferences)
        saveUserColourMaps({name});
}
