#pragma once

class AppWindow;

// Lets every area add its pages and provide its commands. The engine runs and the 3-D view is there.
void plugInAreas(AppWindow& window);

// Those of this area's own that need no more of the window than the others do.
void plugInNewObjects(AppWindow& window);      // newObject, deleteView, duplicateView
void plugInCommandEditor(AppWindow& window);   // showCommandEditor, editObjectZAQ
void plugInPictures(AppWindow& window);        // print, and what the 3-D view asks for
void plugInOptions(AppWindow& window);         // editOptions
void plugInVariables(AppWindow& window);       // the page, and newVariable
void plugInReportTemplates(AppWindow& window); // runAutoReport, refreshReport
void plugInAnimationFiles(AppWindow& window);  // loadAnimation, saveAnimationAs
void plugInHelp(AppWindow& window);            // help, about
