#pragma once

// What the chart editor shows in windows of their own.

#include "yol/GuiProxy/ParamMap.h"

#include <QStringList>

class ParamWgt;
class QWidget;

void editHistogramValues(ParamWgt& divisions, const QString& variable);
// "5 [mm], 2 [cm]" in rising order, whatever their units.
QStringList sortDivisions(QStringList divisions);

void editReferences(QWidget* parent);
void exportChart(QWidget* parent, const QString& chartName);

// HTML. The headings are those of the peaks of a spectrum; other lines have none.
QString describeLineStatistics(const QString& name, const QString& path, const QStringList& peakHeadings);
