#pragma once

// The rows of a chart, a series and a line. The forms of the last two are given "Chart Type" and "Is FFT Chart".

#include "yol/GuiWidgets/FormBuilder.h"

void addGeneralRows(const Rows& tab);
// A series of monitor data brings its own variables.
void addXAxisRows(const Rows& tab, const Condition& isMonitored);
void addYAxisRows(const Rows& tab, const Condition& isMonitored);
void addChartDisplayRows(const Rows& tab);
void addSeriesRows(const Rows& rows);
void addLineRows(const Rows& rows);

inline Condition isTimeChart() {
    return is("Chart Type", "Time");
}
inline Condition isHistogram() {
    return is("Chart Type", "Histogram");
}
inline Condition isSpectrum() {
    return isTimeChart() && isOn("Is FFT Chart");
}

// Variable, boundary values and absolute value of the data "X", "Y" or "Time". The prefix is "Default " for the chart.
void addDataRows(const Rows& rows, const QString& prefix, const QString& data, const Condition& hasVariable = always());
