#pragma once

#include "yol/GuiExpressions/ExpressionPopupsBase.h"
#include "yol/GuiExpressions/ExpressionPopupsDataBase.h"

class PostExpressionPopupsData : public ExpressionPopupsDataBase {
  public:
    std::set<QString> getCases(); // without the word "Case"
    std::set<QString> getAllLocationTypes();
    std::set<QString> getCommonlyUsedVariables();
    Items getResultsExpressionNames();
};

// Lumora's insertion menus; while it lives, all fields for expressions offer them. Long lists are cut to thirty
// entries, and "Other..." leads to the rest.
class ExpressionPopups : public ExpressionPopupsBase {
  public:
    explicit ExpressionPopups(QObject* parent);
    ~ExpressionPopups() override;

  protected:
    void populateMenu(EPMenuType, QMenu&) override;
    QString getMenuTitleForType(EPMenuType) const override;
    QString getMenuIconNameForType(EPMenuType) const override;

  private:
    using Items = ExpressionPopupsDataBase::Items;
    void addItems(QMenu&, const Items&, size_t most = SIZE_MAX);
    void addOther(QMenu&, const char* title, const Items& all);
    void addVariables(QMenu&);
    void addExpressions(QMenu&);
    void addLocations(QMenu&);
    void addAnnotations(QMenu&, const QString& caseName);

    PostExpressionPopupsData data_;
};
