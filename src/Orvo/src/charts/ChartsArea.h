#pragma once

class MainWindowIF;

// The page "Chart Viewer", which shows the chart that is edited; charts in windows of their own; the chart editor.
// Commands: showChart(path), showChartInViewer(path), printChart.
void plugInCharts(MainWindowIF& window);
