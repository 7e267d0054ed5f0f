#pragma once

#include <QStringList>

class QMenu;

// The files of one kind that were used last, the newest first. They are kept in the preferences.
class RecentFiles {
  public:
    static RecentFiles results() { return RecentFiles("Recent Res File "); }
    static RecentFiles states() { return RecentFiles("Recent State File "); }
    static RecentFiles sessions() { return RecentFiles("Recent Session File "); }

    QStringList list() const;
    void add(const QString& file) const;
    // For a file that is about to be opened: when it is gone, the user is told and it leaves the list.
    bool checkExistence(const QString& file) const;

    void fill(QMenu& menu, const QString& command) const; // each entry runs the command with its file

  private:
    explicit RecentFiles(const char* key) : key_(key) {}
    void store(const QStringList& files) const;

    QString key_;
};
