#pragma once

#include <QStringList>

// The short lists of variables in menus: which are offered for an object, and which were used last. All are names.
//
// A variable that belongs to objects (a track's diameter) passes only a filter that has the path of one of them; the
// filters "" and "_ALL_" let everything pass.
class VariableListUtilities {
  public:
    // Sorted: the common ones, those of the user (at most so many, when that is above 0), and those chosen before.
    QStringList getVariablesFor(const QString& current, const QString& filter, int maxUserVariables = -1);
    QStringList getVectorVariablesFor(const QString& current, const QString& filter);
    QString getDefaultVariableFor(const QString& filter) const; // the most recent one that fits
    QString getVectorVariableFor(const QString& path);          // for vectors on that object

    // The user chooses among all; empty on Cancel.
    QString getFirstVariableFor(const QString& filter) { return chooseVariableFromCategory("variable", filter); }
    QString getFirstVectorVariableFor(const QString& filter) {
        return chooseVariableFromCategory("vector-variable", filter);
    }

    void addRecentVariable(const QString& name);
    void addRecentVectorVariable(const QString& name);
    void clearLists();
    void setAllowRelatedObjectVariables(bool allow) { allowsRelated_ = allow; }

  private:
    QStringList pathsIn(const QString& category, const QString& filter) const;
    QStringList listFor(const QString& category, const QString& current, const QString& filter, int maxUserVariables);
    QString chooseVariableFromCategory(const QString& category, const QString& filter);

    QStringList extraVariables_, recentVariables_, recentVectorVariables_;
    bool allowsRelated_ = true;
};
