#pragma once

#include <QString>
#include <set>
#include <vector>

struct ResultsFile {
    QString path;
    QString type; // one of fileKinds
    bool hasUnits = true;
};

// What the user is told about the results that he loads. He can turn each notice off.
class LoadNotices {
  public:
    void showBeforeLoad(const ResultsFile& file, const QString& multiConfigurationOption); // each once for all files
    static void showAfterLoad(const std::vector<ResultsFile>& files);

  private:
    std::set<QString> shown_;
};

// Both are false when the user cancels.
bool confirmLoadWarning(const QString& text);
bool checkFileInUse(const QString& file); // asks only when another program may be writing it
