#pragma once

// What the pages for tables, comments and the report share.

#include <functional>
#include <optional>
#include <QColor>
#include <QKeySequence>

class QToolBar;
class QWidget;

struct Tool {
    const char* text = nullptr; // English; without one, a separator
    const char* icon = "";
    std::function<void()> run = {};
    QKeySequence shortcut = {}; // while the focus is on the page
};
QToolBar* makeToolBar(QWidget* page, const char* title, const std::vector<Tool>& tools);

// The name dialog for a new "Table" or "Comment", which then opens on its page.
void askForNewItem(QWidget* parent, const QString& title, const QString& type);
// With the action "table" or "comment"; what the file brings is opened.
void loadItem(const QString& type, const QString& file, const QString& name);
// "HTML", "CSV", "TEXT" or "STATE", after the extension or else after the filter of the file dialog.
QString itemFileFormat(const QString& file, const QString& filter);
