#pragma once

#include "yol/GuiWidgets/ZAQObjectEditor.h"

// Up to six lines of text, each with a value that the engine fills in, in the picture or at a point of the scene.
class TextEditor : public ZAQObjectEditor {
  public:
    TextEditor(QWidget* parent, const QString& name);
    void setDefaultGuiState() override;
};
