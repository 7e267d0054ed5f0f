#pragma once

#include "Corvane/src/charts/ChartUpdater.h"
#include "yol/ZAQCore/ConvertibleObject.h"
#include "yol/ZAQCore/ZAQObjectClass.h"

namespace yol {

class ChartSeriesZAQObject;
class ChartZAQObject;

// CHART LINE: how the data of its series look for one case.
class ChartLineZAQObject : public ZAQObjectClass<ChartLineZAQObject> {
  public:
    void initialize(const std::string& parentPath, const std::string& name) override;
    void calculate(const std::string& event) override;

    ChartSeriesZAQObject& getSeries() const;
    bool isValid() const { return getBoolValue("Is Valid"); } // false: left over from a case that has gone
    bool isShown() const { return isValid() && getBoolValue("Chart Line Visibility"); }
    bool isDifference() const;   // of two compared cases
    std::string getCase() const; // the loaded one that its "Case Name" stands for; "" for all

    // Whose look the line has, also when "Case:1" has come to stand for another case; "Difference" for that.
    std::string getOwner() const;
    void takeCase(const std::string& caseName);    // the new "Case Name"
    void exchangeLooks(ChartLineZAQObject& other); // with their cases

  private:
    std::string shownAs_, shown_; // the last "Case Name", and what it stood for
};

// CHART SERIES: where data come from: a location, a text file, or the monitors of a run.
class ChartSeriesZAQObject : public ZAQObjectClass<ChartSeriesZAQObject> {
  public:
    void initialize(const std::string& parentPath, const std::string& name) override;
    void calculate(const std::string& event) override;

    ChartZAQObject& getChart() const;
    std::vector<ChartLineZAQObject*> getLines() const;
    std::vector<ChartLineZAQObject*> getValidLines() const;

    // A parameter that chooses data: its own, or else the chart's of that name with "Default " before it.
    std::string getSetting(const std::string& parameter) const;
    bool isOn(const std::string& setting) const;

    bool isRegular() const { return getValue("Chart Series Type") == "Regular"; }
    bool dataFromMonDatabase() const { return getValue("Chart Series Type") == "From Monitor Data"; }
    bool dataFromFile() const; // of its own, not of a case
    bool plotsExpression() const;
    std::string getSource() const; // the file, the expression or the locations; "" for the monitors of cases

    std::string getKindOfLocation() const; // what its names mean first (ObjectNames.h)
};

// CHART: variables along locations ("XY"), over the timesteps and as their spectrum ("Time"), or as a "Histogram".
//
//     CHART: Profile
//       Default Chart X Variable = X
//       Default Chart Y Variable = Pressure
//       CHART SERIES: Centre
//         Location = Line 1
//       END
//     END
//     > chart print, chart name=Profile, filename=profile.png
//
// Each series gets a line for each case. A time chart loads every timestep, so it waits for "> chart refresh", a print
// or an export; the others follow each change at once.
class ChartZAQObject : public ZAQObjectClass<ChartZAQObject>, public ConvertibleObject {
  public:
    ChartZAQObject();
    static ChartZAQObject& find(const std::string& name); // throws zaq::invalid
    static std::vector<ChartZAQObject*> getAll();

    void initialize(const std::string& parentPath, const std::string& name) override;
    void calculate(const std::string& event) override;

    bool isTimeChart() const { return getValue("Chart Type") == "Time"; }
    bool isHistogramChart() const { return getValue("Chart Type") == "Histogram"; }
    bool isFFTChart() const { return isTimeChart() && getBoolValue("Is FFT Chart"); }
    bool isRefreshRequired() const { return isTimeChart() && getBoolValue("Refresh Required"); }
    // "Min X" and the like, for an axis in these units; a plain number is in them already.
    double getLimit(const std::string& parameter, const std::string& units) const;
    // The user's range for the axis "X" or "Y"; nothing when it is automatic, or of another quantity than the values.
    std::optional<std::pair<double, double>> findRange(const std::string& axis, const std::string& units) const;

    std::vector<ChartSeriesZAQObject*> getSeries() const;
    // The valid ones that "Chart Lines Order" names, in that order.
    std::vector<std::pair<ChartSeriesZAQObject*, ChartLineZAQObject*>> getLinesInOrder() const;
    void addToLinesOrder(const std::string& series, const std::string& line);
    void tidyLinesOrder(); // each line once, and none that have gone

    ChartUpdater& getChartUpdater() { return updater_; }
    const ChartUpdater& getChartUpdater() const { return updater_; }

  protected:
    void findDependencies(const ParameterFacets&, const std::string& value, std::vector<Dependency>& found,
                          std::set<std::string>& mentioned) const override;

  private:
    using LineNames = std::vector<std::pair<std::string, std::string>>; // series and line
    LineNames getLinesOrder() const;
    void setLinesOrder(const LineNames&);

    ChartUpdater updater_{*this};
};

} // namespace yol
