#pragma once

#include <QStringList>

class MacroCalculator;
class QWidget;

// The macros that tell the performance and the noise of a machine, and a calculator that has loaded them.
QStringList getTurboMacroNames();
MacroCalculator* makeTurboCalculator(QWidget* parent);
