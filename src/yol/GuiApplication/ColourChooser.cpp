/*
 * Runs Qt's own colour dialog modally and files an accepted colour among its custom colours,
 * unless one with the same RGB is there already.
 */
#include "yol/GuiApplication/ColourChooser.h"

#include "yol/GuiApplication/MessageHandler.h"

#include <QColorDialog>

namespace {

void rememberCustomColour(const QColor& colour) {
    static int nextSlot = 0;
    for (int slot = 0; slot < QColorDialog::customCount(); ++slot)
        if (QColorDialog::customColor(slot).rgb() == colour.rgb())
            return;
    QColorDialog::setCustomColor(nextSlot, colour);
    // After the last slot the count returns to 0, so new colours then overwrite the oldest
    // entries.
    nextSlot = (nextSlot + 1) % QColorDialog::customCount();
}

} // namespace

std::optional<QColor> chooseColour(QWidget* parent, const QColor& current) {
    QColorDialog dialog(current, parent);
    dialog.setOption(QColorDialog::DontUseNativeDialog);
    if (yol::gui::runModal(dialog) != QDialog::Accepted)
        return {};
    rememberCustomColour(dialog.selectedColor());
    return dialog.selectedColor().toRgb();
}
