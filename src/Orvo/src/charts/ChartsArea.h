#pragma once

class MainWindowIF;

// The page "Chart Viewer", which shows the chart that is edited, and charts in windows of their own.
// Commands: showChart(path), showChartInViewer(path), printChart.
void plugInCharts(MainWindowIF& window);
