#pragma once

#include "Orvo/src/turbo/TurboPlotPanel.h"

// One of the four turbo charts, with the lines along which it takes its values. Each Apply makes them anew.
class TurboChartPanel : public TurboPlotPanel {
    Q_OBJECT
  public:
    static QStringList kinds();
    static QString chartPath(const QString& kind);
    static QStringList linePaths(); // of all kinds, whether they exist or not

    TurboChartPanel(QWidget* parent, const QString& kind);
    void showPlot() override;
    bool ensureChart();          // false when it cannot be made
    static void followMachine(); // the blades of another one have other names

  Q_SIGNALS:
    void lineForChartCreated();

  protected:
    ParamCollection readState() override;
    bool execute(ParamCollection state) override;

  private:
    void addLineRows();
    void addAxes();
    void readAxes(ParamCollection& state, const QString& line) const;

    QString kind_;
};
