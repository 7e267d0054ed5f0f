#pragma once

#include "yol/GuiWidgets/FormBuilder.h"

class ListParamWgt;
class QLabel;

// The series of a chart and their lines, as one widget of the chart's form. It holds the values of all of them, and
// shows one series in itself and one line in getLinePage(). What the engine has and it lacks is to be deleted.
class ChartSeriesPanel : public ParamWgt {
  public:
    ChartSeriesPanel(QWidget* parent, const QString& name, const Values& chart);

    QWidget* getLinePage() const { return linePage_; }
    void setState(const ParamCollection& state) override;
    void getState(ParamCollection& state, QStringList& deletedPaths) const override;
    void showItems(); // also after the chart's own values have changed

    QStringList getSeriesPaths() const;
    ParamMap valuesOf(const QString& path) const; // with the defaults
    QStringList getLocations() const;             // the paths of those of all series
    QString findNamesakeLine() const;             // one that the user has named like another of its series
    bool isMonitorSeriesChosen() const;
    void addSeries();
    void selectSeries(const QString& path, const QString& parameterToFocus = {});
    void selectLine(const QString& path);
    void followChartType();

    bool stepHistory(bool isUndo); // of adding and deleting; false when there is no such step
    void clearHistory();

  private:
    struct Item { // the series or line in sight
        QString path;
        Form form;
        ParamWgtContainer* rows = nullptr;
        ListParamWgt* list = nullptr;
    };

    Rows buildPage(Item& item, QWidget* page, const QString& type, const QString& hint);
    void show(Item& item);
    void store(Item& item);
    void listLines(const QStringList& paths);
    QStringList getLinePaths() const; // the valid ones, in the order of the legend
    QString describeSeries(const QString& path) const;
    QString describeLine(const QString& path) const;
    void deleteSeries();
    void moveLine(int direction);
    void showStatistics() const;

    Values chart_;
    ParamCollection objects_;
    std::vector<ParamCollection> undo_, redo_;
    Item series_, line_;
    QWidget* linePage_;
    QLabel* noSeries_;
    QString chartPath_;
    bool isShowing_ = false;
};
