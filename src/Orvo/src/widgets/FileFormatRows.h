#pragma once

#include "yol/GuiWidgets/FormBuilder.h"

// Runs when the user has chosen a file in the dialog, or has finished typing its name.
void onFileChosen(const Row& file, std::function<void()> run);
bool isBeingTyped(const Row& file);

// Keeps the name of a file and a choice of formats in agreement. The values of the choice are extensions.
void tieFileToFormat(const Row& file, const Row& format);
// The name with the extension of the format, in place of those of other formats: "a.b.png" gives "a.b.bmp".
QString withExtension(QString file, const ComboParamWgt& format);
