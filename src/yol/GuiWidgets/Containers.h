#pragma once

#include "yol/GuiWidgets/ParamWgt.h"

class QBoxLayout;
class QCheckBox;

// Parameter widgets one under the other, or side by side, without a frame. What is asked of it goes to all of them.
class ParamWgtContainer : public ParamWgt {
    Q_OBJECT
  public:
    explicit ParamWgtContainer(QWidget* parent = nullptr, Qt::Orientation orientation = Qt::Vertical);

    void addParamWgt(ParamWgt* widget, int stretch = 0);
    void addWidgetToLayout(QWidget* widget, int stretch = 0); // any other widget
    void addSeparator();
    void deleteParamWgt(ParamWgt* widget);

    using ParamWgt::getState;
    using ParamWgt::setState;
    void setState(const ParamCollection& state) override;
    void getState(ParamCollection& state, QStringList& deletedPaths) const override;
    void getNullState(ParamCollection& state) const override;
    ParamWgt* findParamWgt(const QString& name, const QString& parentPath) override;
    void collectProblems(std::vector<ParamWgt*>& widgets) override;
    void refresh() override;

  protected:
    ParamWgtContainer(QWidget* parent, const QString& name); // calls setContent
    void setContent(QWidget* content, Qt::Orientation orientation);

  private:
    QBoxLayout* layout_ = nullptr;
    std::vector<ParamWgt*> widgets_;
};

// A page of an editor or a dialog: its rows stand at the top.
class ParamPanel : public ParamWgtContainer {
    Q_OBJECT
  public:
    explicit ParamPanel(QWidget* parent = nullptr);
};

// Rows in a frame, under a title. With a check box its value is "On" or "Off", and it folds away while it is off.
class ParamWgtGroup : public ParamWgtContainer {
    Q_OBJECT
  public:
    enum GroupBoxType { plain, rolling, checked };
    static constexpr int margin = 8;

    // The name is that of the logical parameter of a checked group.
    ParamWgtGroup(QWidget* parent, const QString& name, GroupBoxType type = plain);

    void setLabel(const QString& text) override;
    QString getLabel() const override;
    void setCheckVisibility(bool isVisible); // without its box the group counts as on
    void rollUp() { setRolledDown(false); }
    void rollDown() { setRolledDown(true); }

  Q_SIGNALS:
    void rolledDown();

  protected:
    void doSetValue(const QString& value) override;
    void paintEvent(QPaintEvent* event) override;

  private:
    void setRolledDown(bool isDown);
    void followCheck();

    QLabel* title_;
    QCheckBox* check_ = nullptr;
    QToolButton* rollButton_ = nullptr;
    QWidget* content_;
};
