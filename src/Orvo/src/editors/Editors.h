#pragma once

// Which editor serves which type of object. An editor is a form (yol/GuiWidgets/FormBuilder.h); those of this area
// stand in LocationEditors.cpp, PlotEditors.cpp and their neighbours.

#include <functional>
#include <QStringList>

class QWidget;
class ZAQObjectEditor;

// Never null: a type without an editor of its own gets one that is made from its definition. The editor shows an object
// after setPath and updateZAQ.
ZAQObjectEditor* createObjectEditor(QWidget* parent, const QString& type, const QString& name);

// For the areas above this one.
using EditorMaker = std::function<ZAQObjectEditor*(QWidget* parent, const QString& type, const QString& name)>;
void registerEditor(const QString& type, EditorMaker maker);
QStringList typesWithEditors();
