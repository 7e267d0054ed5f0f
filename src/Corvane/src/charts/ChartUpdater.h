#pragma once

#include "Corvane/src/charts/ChartSpectrum.h"
#include "yol/Error/ErrorMsg.h"

#include <functional>

namespace yol {

class ChartLineZAQObject;
class ChartSeriesZAQObject;
class ChartZAQObject;
class UserMsg;
class ZAQObject;

UserMsg explainEmptySeries(const ChartSeriesZAQObject&);

// Keeps the numbers of one chart, and computes what is missing of them: the data of each series, then from these the
// spectra of the lines.
class ChartUpdater {
  public:
    explicit ChartUpdater(ChartZAQObject& chart) : chart_(chart) {}

    // Without force a time chart only notes that it needs a refresh. The chart becomes that of the ChartViewer.
    void updateChart(bool force);

    // The same without the cases that were loaded after the chart was made ("Default Case Name"), while this runs: what
    // has been published for one design stays as it is beside others.
    void showOwnCases(const std::function<void()>& publish);
    std::vector<ZAQObject*> getCases() const; // that are shown now

    void clearAllData();
    void clearDataForSeries(const std::string& series);
    void clearSpectra() { hasSpectra_ = false; }
    // What the next update clears, it does for another timestep being shown. That changes no history.
    void keepDataUntilUpdate() { keepsData_ = true; }

    // What the chart is drawn from, for when all that it shows comes back as it is now.
    struct Numbers {
        XYDataStorage data;
        std::vector<double> binEdges;
        std::map<std::string, std::string> files;
        std::string inputs, spectrumInputs;
    };
    Numbers getNumbers() const { return {data_, binEdges_, files_, inputs_, spectrumInputs_}; }
    void comeBack(const Numbers& numbers);

    // These are null when there is nothing, or when the chart waits for a refresh.
    const XYData* findValues(const ChartSeriesZAQObject&, const ChartLineZAQObject&) const;
    const ChartSpectrum* findSpectrum(const ChartSeriesZAQObject&, const ChartLineZAQObject&) const;
    // What is drawn for the line: of an FFT chart its spectrum.
    const XYData* findData(const ChartSeriesZAQObject&, const ChartLineZAQObject&) const;
    // Of a chart that is up to date, for whoever puts it into a file: a series without any values is a shortfall.
    void reportEmptySeries() const;
    std::vector<ErrorMsg> findEmptySeries() const;                       // a warning for each
    const std::vector<double>& getBinEdges() const { return binEdges_; } // none: the histogram has no values

  private:
    bool isFrozen() const;
    void giveBack(const Numbers& numbers);
    void keepForReturn(); // the numbers, before some of them go: the user may stop what replaces them
    bool returnToKept();  // what is there then is right again
    void noticeOtherInputs();
    void validateLines();
    std::vector<ChartSeriesZAQObject*> getMissingSeries() const;
    void gatherChartData(const std::vector<ChartSeriesZAQObject*>&);
    void addDifferenceLine(const ChartSeriesZAQObject&);
    void computeSpectra();
    // Of the first line with some.
    using FindLine = const XYData* (ChartUpdater::*)(const ChartSeriesZAQObject&, const ChartLineZAQObject&) const;
    std::string findUnits(FindLine find, ChartValues XYData::*axis) const;
    void keepUnits();
    void tellOfLostPoints();
    void tellOfPlainColumns();
    void keepUnitsOf(const std::string& parameter, const std::string& units);

    ChartZAQObject& chart_;
    XYDataStorage data_;
    std::map<std::string, std::map<std::string, ChartSpectrum>> spectra_; // as in data_
    std::vector<double> binEdges_;
    // What the data depend on without an event that tells of a change:
    std::string inputs_, spectrumInputs_;
    std::map<std::string, std::string> files_; // by series
    std::vector<std::string> ownCases_;        // none: the chart shows all
    std::string lostAlong_;                    // the axes whose logarithm leaves points out
    std::set<std::string> plainColumns_;       // of files: without units on an axis with some
    bool hasSpectra_ = false;
    bool isUpdating_ = false;
    bool keepsData_ = false;
};

} // namespace yol
