#pragma once

#include <optional>
#include <QColor>

class QWidget;

// Asks the user for a colour; none when he cancels. A new colour stays among the dialog's custom colours.
std::optional<QColor> chooseColour(QWidget* parent, const QColor& current);
