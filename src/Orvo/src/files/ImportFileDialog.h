#pragma once

#include <QString>

class QWidget;

// Asks for a file of one of the kinds fileKinds::generic (surfaces and lines, also STL), drelinParticleTracks and
// vorynSurface, and for what goes with it. Gives the import action; empty when the user cancels.
// The dialog starts with the choices made last, and with the file of its kind that was imported last.
QString runImportDialog(QWidget* parent, const QString& kind);

// "blade-surf_1.cdb" gives "bladesurf1cdb", with a number behind it when an object has that name.
QString proposeImportObjectName(const QString& fileName);
