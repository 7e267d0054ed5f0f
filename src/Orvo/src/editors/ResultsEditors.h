#pragma once

// Editors of the objects that come with a results file.

#include "yol/GuiWidgets/ZAQObjectEditor.h"

// When its case is unloaded, it turns to the object of the same name in another.
class CaseObjectEditor : public ZAQObjectEditor {
  public:
    using ZAQObjectEditor::ZAQObjectEditor;
    bool isValidAfterReload() override;

  protected:
    void showOnApply();
};

// Boundaries and regions of the mesh: only their look. Apply shows them.
class ResObjectEditor : public CaseObjectEditor {
  public:
    ResObjectEditor(QWidget* parent, const QString& name, const QString& type);

  protected:
    void updateAction() override { showOnApply(); }
};

class DomainEditor : public CaseObjectEditor {
  public:
    DomainEditor(QWidget* parent, const QString& name);
};

// Tracks of the results, and those that the user takes from there or from a file.
class ParticleTrackEditor : public CaseObjectEditor {
  public:
    ParticleTrackEditor(QWidget* parent, const QString& name, const QString& type);
    void getDefaultState(ParamMap& state) override;

  protected:
    void updateAction() override;

  private:
    void rereadPTDataFile();
};
