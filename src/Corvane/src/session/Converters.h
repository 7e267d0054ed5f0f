#pragma once

#include "Corvane/src/session/EditableText.h"
#include "yol/Error/ErrorMsg.h"

namespace yol {

// A text on its way from the release that wrote it to the current one.
struct OldText {
    Statements statements;
    bool showsAtOnce = true;     // else old visibility settings become actions at the end of the text
    std::vector<ErrorMsg> notes; // for the user

    void note(const MessageText& text, const CodePlace& place = CodePlace::current()) {
        notes.emplace_back(text, errorType::warning, place);
    }
};

// Each rewrites what has changed at its step. Some ask which objects the engine holds now.

void convertPre11To11(OldText&); // ConvertPre11.cpp
// Viewers, viewports, cameras and the visibility of objects become views. isOld: other rules have found old words in
// the text. yol::zaq::error for a layout of viewports in a text that knows of none.
void updateViewObjects(OldText&, bool isOld); // ConvertViews.cpp

void convert11To12(OldText&); // ConvertCharts.cpp
void convert12To13(OldText&);
void convert170To171(OldText&);

void convert13To14(OldText&); // ConvertObjects.cpp
void convert14To145(OldText&);
void convert145To15(OldText&);
void convert160To170(OldText&);
void convert172To180(OldText&);
void convert180To181(OldText&);
void convertVariableNames(OldText&);

} // namespace yol
