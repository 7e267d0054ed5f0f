#pragma once

#include <QString>
#include <vector>

struct ResultsFile {
    QString path;
    QString type; // one of fileKinds
    bool hasUnits = true;
};

// What the user is told about the results that he loads. He can turn each notice off.
class LoadNotices {
  public:
    void showBeforeLoad(const ResultsFile& file, const QString& multiConfigurationOption); // once for all
    static void showAfterLoad(const std::vector<ResultsFile>& files);

  private:
    bool isSequenceExplained_ = false;
};

// Both are false when the user cancels.
bool confirmLoadWarning(const QString& text);
bool checkFileInUse(const QString& file); // asks only when another program may be writing it
