#pragma once

#include <QSize>
#include <QString>

class QWidget;

// Asks for file, format and size, and has the engine print the chart: as it looks in the size that it is shown in.
void saveChartPicture(QWidget* parent, const QString& chartPath, QSize shown);
