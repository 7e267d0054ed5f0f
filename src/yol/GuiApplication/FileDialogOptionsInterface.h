#pragma once

#include <QStringList>

namespace yol {

// What the file dialog remembers from one use to the next. The key is the name of a file type.
class FileDialogOptionsInterface {
  public:
    virtual ~FileDialogOptionsInterface() = default;
    virtual QString getDefaultDir(const QString& key, bool save) const = 0; // empty when none is known
    virtual void setDefaultDir(const QString& key, bool save, const QString& dir) = 0;
    virtual QStringList getFixedRecentDirs() const = 0; // always offered beside the file list
};

} // namespace yol
