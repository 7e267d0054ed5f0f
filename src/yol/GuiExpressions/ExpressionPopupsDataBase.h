#pragma once

#include "yol/GuiApplication/ExpressionPopupsDataIF.h"

// The lists that the engine and the expression language give for any program. Nothing is kept here: the engine's proxy
// keeps its answers until something changes.
class ExpressionPopupsDataBase : public ExpressionPopupsDataIF {
  public:
    Items getLocations(const QString& type) override;
    std::set<int> getAllVariableLevels() override;
    Items getVariables(int level) override;
    Items getExpressionNames() override;
    Items
    getLocatorFuncNames() override; // "areaAve()@", with the cursor between the parentheses if something goes there
    Items getWylFuncNames() override;
    Items getConstants() override;

  protected:
    template <class Names>
    static Items asItems(const Names& names) {
        Items items;
        for (const QString& name : names)
            items.insert({name, name});
        return items;
    }
};
