#pragma once

#include "yol/GuiApplication/FileSelectionDialogBase.h"

struct KnownFileType {
    YOLFileType type;
    QString helpId;
};

// Every kind of file that Lumora asks for.
std::vector<KnownFileType> knownFileTypes();
