#pragma once

#include "yol/GuiWidgets/ChoiceWidgets.h"

// Chooses a colour map; the menu beside it makes, edits, copies and deletes maps without leaving the editor.
class ColourMapSelectorParamWgt : public ColourMapParamWgt {
    Q_OBJECT
  public:
    ColourMapSelectorParamWgt(QWidget* parent, const QString& name);

  protected:
    virtual QString defaultValue() const { return "Default Colour Map"; }

  private:
    QString currentColourMapName() const;
    QString askForNewName(const QString& title, const QString& model = {});
    void runEditor(const QString& name);
    void menuSelectInsert();
    void menuSelectDuplicate();
    void menuSelectDelete();
};

// Offers only the maps that are transparent somewhere.
class TransparencyMapParamWgt : public ColourMapSelectorParamWgt {
    Q_OBJECT
  public:
    TransparencyMapParamWgt(QWidget* parent, const QString& name);

  protected:
    QString defaultValue() const override { return "Transparency"; }
    QString describe(const QString& value) const override;
};
