#pragma once

class MainWindowIF;

// Adds the pages "Table Viewer", "Comment Viewer" and "Report Viewer", the editors of the report's sections, the probe
// and the case filters of the viewports. It provides the commands editInViewerWorkspace, newInViewerWorkspace and
// closeInViewerWorkspace (each with the path of a table or comment), sendPendingComment, generatingNewReport,
// publishReport, showProbeTool and probePoint ("x,y,z|variable|case", in base units).
void plugInReports(MainWindowIF& window);
