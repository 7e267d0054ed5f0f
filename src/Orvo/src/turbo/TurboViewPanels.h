#pragma once

#include "Orvo/src/turbo/TurboPlotPanel.h"

// A plot that has a view of its own.
class TurboViewPanel : public TurboPlotPanel {
    Q_OBJECT
  public:
    void showPlot() override;
    void resetPlot() override;

    void initialize(); // makes the view
    void fitLater() { isUnfitted_ = true; }
    void fitIfDue();       // once it is on screen
    void promote();        // draws the plot with copies of its objects, which are the user's own
    void showChartLines(); // new ones, if the user wants them in this view

  protected:
    struct Setup {
        QString title, macro; // of the page, and in comments
        QString mainObject, view;
        ParamMap viewSettings;
        QStringList shownAtFirst = {};
        bool showsChartLines = false;
    };
    TurboViewPanel(QWidget* parent, const Setup& setup);

    // Gives the path that each of the plot's objects is written under.
    using Naming = std::function<QString(const QString& path)>;
    virtual void write(TurboMacroText& text, ParamCollection state, const Naming& named, bool isInternal) = 0;
    bool execute(ParamCollection state) override;

    void addInstancing();
    void readInstancing(ParamCollection& state) const;

  private:
    void writeInstancing(TurboMacroText& text, const ParamMap& instancing) const;

    Setup setup_;
    bool isUnfitted_ = false; // the view is new, or the machine is
    bool hadSeveralCases_ = false;
};

// Hub, shroud, blades and the other regions of the machine.
class RegionsPanel : public TurboViewPanel {
    Q_OBJECT
  public:
    explicit RegionsPanel(QWidget* parent);

  protected:
    ParamCollection readState() override;
    void write(TurboMacroText& text, ParamCollection state, const Naming&, bool) override;
};

// A surface of constant span, unrolled.
class BladeToBladePanel : public TurboViewPanel {
    Q_OBJECT
  public:
    explicit BladeToBladePanel(QWidget* parent);

  protected:
    ParamCollection readState() override;
    void write(TurboMacroText& text, ParamCollection state, const Naming& named, bool isInternal) override;
};

// The section along the axis, with values that are averaged round it.
class MeridionalPanel : public TurboViewPanel {
    Q_OBJECT
  public:
    explicit MeridionalPanel(QWidget* parent);

  protected:
    ParamCollection readState() override;
    void write(TurboMacroText& text, ParamCollection state, const Naming& named, bool isInternal) override;
};
