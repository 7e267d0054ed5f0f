/*
 * Builds the form of a text object and switches on the first text item in its default state. The
 * position has two meanings, a fraction of the picture or a point of the scene, and Position Mode
 * decides which; range, depth, units and picking all have to change with it.
 */
#include "Orvo/src/editors/TextEditor.h"

#include "Orvo/src/widgets/Tabs.h"
#include "yol/GuiWidgets/NumberWidgets.h"

namespace {

void addLocation(const Rows& location) {
    const Condition isInScene = is("Position Mode", "Three Coords");
    const Row mode = location.row("Position Mode");
    location.row("X Justification").shownIf(!isInScene);
    location.row("Y Justification").shownIf(!isInScene);
    const Row position = location.row("Text Position", "Position").slider([isInScene](const Values& values, int axis) {
        return isInScene.holds(values) ? Range::ofCoordinate(axis) : Range{0, 1};
    });
    position.rule([isInScene, &point = position.as<Float3ParamWgt>()](const Values& values) {
        const bool hasDepth = isInScene.holds(values);
        point.showZ(hasDepth);
        point.setPickable(hasDepth);
        point.setQuantityType(hasDepth ? "Length" : "");
        // In the picture a justification other than None fixes the direction. In the scene the
        // justification rows are hidden, so a value left in them must not lock the coordinate.
        point.enableX(hasDepth || values["X Justification"] == "None");
        point.enableY(hasDepth || values["Y Justification"] == "None");
    });
    // A place in the picture means nothing in the scene, nor the other way round.
    mode.onEdit([isInScene](const Values& values) {
        const QString zero = withUnits("0", UnitsOffer::forQuantity("Length").preferred);
        // The scene gets three zeros with the preferred length unit. The picture gets two plain
        // numbers, the middle of its range from 0 to 1.
        values.set("Text Position", isInScene.holds(values) ? QStringList(3, zero).join(", ") : QString("0.5, 0.5"));
    });
    location.row("Text Rotation", "Rotation").slider(0, 360, "degree");
}

} // namespace

TextEditor::TextEditor(QWidget* parent, const QString& name) : ZAQObjectEditor(parent, name, {.type = "TEXT"}) {
    const FormBuilder form(*this, "Text Editor");
    addTextItems(form.tab("Definition"));
    addLocation(form.tab("Location").group("Location"));
    const Rows appearance = form.tab("Appearance");
    appearance.row("Text Height", "Height").slider(0, 1);
    appearance.row("Text Colour Mode", "Color Mode");
    appearance.row("Colour", "Color").enabledIf(is("Text Colour Mode", "User Specified"));
    appearance.row("Font");
}

void TextEditor::setDefaultGuiState() {
    // Without this item switched on, the default state would not ensure a line of text to fill in.
    getForm().find("Text Item Active", textItemPath(1))->setValue("On");
}
