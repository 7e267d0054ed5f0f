#pragma once

#include <QIcon>

namespace yol {

// The icon of a name, drawn in the colours of the palette. It is data/icons/NAME.svg, or the one that
// data/icons/names.txt gives for the name, or the icon NAME of the Breeze theme ("document-open"). An ending such as
// ".xpm" is ignored. Null for an empty name; a lettered square for an unknown one.
QIcon getIcon(const QString& name);
bool hasIcon(const QString& name);

bool isDarkTheme();

} // namespace yol
