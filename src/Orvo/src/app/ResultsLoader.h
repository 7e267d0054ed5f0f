#pragma once

#include <QStringList>

class AppWindow;

// Every way of opening results ends here: it picks and checks the files, asks what they call for, has the engine load
// them, and gives the notices that they deserve. Provides loadResults.
class ResultsLoader {
  public:
    explicit ResultsLoader(AppWindow& window);

    // Asks for files when there are none. The mode is empty, "append", or arguments for the converter of meshes;
    // without a choice for files of several configurations, the preference holds.
    bool load(QStringList files, const QString& mode = {}, const QString& multiConfigurationOption = {});
    static QStringList findNotLoaded(QStringList files); // those that no case shows

  private:
    AppWindow& window_;
};
