#pragma once

#include <QString>

class QWidget;

// The help pages: Markdown files in YOL_HELP_DIR, else in data/help. "topics.txt" there tells the page for an
// identifier.
namespace HelpServer {

void showHelp(const QString& topic);
void showContents();
void showHelpFor(QWidget* widget); // the topic of the nearest HelpLink around it, else the contents
void closeHelp();

} // namespace HelpServer
