#pragma once

class MainWindowIF;

// Adds the pages "Outline", "Expressions" and "Calculators", and provides the commands that open objects, each on its
// page: editObject, editNewObject, editOnNextUpdate (a path); showCalculator (its name); newExpression;
// setCurrentView; resetPanels.
void plugInOutline(MainWindowIF& window);
