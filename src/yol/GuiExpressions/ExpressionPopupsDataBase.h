#pragma once

#include <QString>
#include <set>

// What can stand in an expression at present, as the engine and the language tell it. Nothing is kept here: the
// engine's proxy keeps its answers until something changes.
class ExpressionPopupsDataBase {
  public:
    struct Item {
        QString label;
        QString text;   // to insert
        int cursor = 0; // from the end of the text
        bool operator<(const Item& other) const { return std::tie(label, text) < std::tie(other.label, other.text); }
    };
    using Items = std::set<Item>;

    Items getLocations(const QString& type);
    std::set<int> getAllVariableLevels(); // 1: those that most users need
    Items getVariables(int level);
    Items getExpressionNames();
    Items getLocatorFuncNames(); // "areaAve()@", with the cursor between the parentheses if something goes there
    Items getWylFuncNames();     // sqrt
    Items getConstants();

  protected:
    template <class Names>
    static Items asItems(const Names& names) {
        Items items;
        for (const QString& name : names)
            items.insert({name, name});
        return items;
    }
};
