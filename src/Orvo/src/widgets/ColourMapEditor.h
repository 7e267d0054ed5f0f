#pragma once

#include "yol/GuiWidgets/ZAQObjectEditor.h"

class ColourMapPanel;
class Rows;

// The points of a gradient, or the two colours of a zebra map, and where the map is kept. Maps of the system are only
// shown.
class ColourMapEditor : public ZAQObjectEditor {
    Q_OBJECT
  public:
    ColourMapEditor(QWidget* parent, const QString& name);

    void getDefaultState(ParamMap& state) override;
    using ZAQObjectEditor::applyState;
    bool canClose() override { return settleEdits(); }

  protected:
    void applyState(ParamCollection& state, QStringList& deletedPaths) override;

  private:
    void addStyle(const Rows& rows);
    void addPointProperties(const Rows& rows);
    void addPointButtons(const Rows& rows);
    void addStorageOptions(const Rows& rows);
    void changeType();
    void makeZebra(int secondPoint);
    void showPoint();
    void takeTypedPosition();
    bool isDefault() const;

    ColourMapPanel* preview_;
    ParamWgt *colour_, *position_, *transparency_;
    QString shownPath_;
    std::map<QString, QString> coloursByType_; // put aside while the other style is tried
};
