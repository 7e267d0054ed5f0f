#pragma once

#include <QString>
#include <set>

// What can stand in an expression at present.
class ExpressionPopupsDataIF {
  public:
    struct Item {
        QString label;
        QString text;   // to insert
        int cursor = 0; // from the end of the text
        bool operator<(const Item& other) const { return std::tie(label, text) < std::tie(other.label, other.text); }
    };
    using Items = std::set<Item>;

    virtual ~ExpressionPopupsDataIF() = default;

    virtual std::set<QString> getCases() = 0;
    virtual std::set<QString> getAllLocationTypes() = 0;
    virtual Items getLocations(const QString& type) = 0;

    virtual std::set<int> getAllVariableLevels() = 0; // 1: those that most users need
    virtual Items getVariables(int level) = 0;
    virtual std::set<QString> getCommonlyUsedVariables() = 0; // whatever their level

    virtual Items getExpressionNames() = 0;
    virtual Items getResultsExpressionNames() = 0;
    virtual Items getLocatorFuncNames() = 0; // areaAve
    virtual Items getWylFuncNames() = 0;     // sqrt
    virtual Items getConstants() = 0;
};
