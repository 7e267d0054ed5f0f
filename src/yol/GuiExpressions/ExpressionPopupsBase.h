#pragma once

#include "yol/GuiApplication/ExpressionPopupsIF.h"
#include "yol/GuiExpressions/ExpressionPopupsDataBase.h"

#include <QObject>

// Makes the insertion menus and hands what is chosen to the current field. A program says what stands in them; a menu
// is filled each time it is about to show.
class ExpressionPopupsBase : public QObject, public yol::ExpressionPopupsIF {
  public:
    using QObject::QObject;

    void registerEditor(yol::IExpressionPopupEditor* editor) override { editors_.push_back(editor); }
    void unregisterLastEditor() override;
    std::vector<EPMenuType> getTopLevelMenuTypes() const override;
    void assocPopupToButton(EPMenuType, QPushButton*) override;
    void addPopupToMenu(EPMenuType, QMenu*) override;

  protected:
    virtual void populateMenu(EPMenuType, QMenu& menu) = 0; // which is empty
    virtual QString getMenuTitleForType(EPMenuType) const;
    virtual QString getMenuIconNameForType(EPMenuType) const;

    void addItem(QMenu& menu, const ExpressionPopupsDataBase::Item&);
    void insertTextIntoEditor(const QString& text, int cursorOffset = 0);

  private:
    QMenu* makeMenu(EPMenuType, QWidget* parent);

    std::vector<yol::IExpressionPopupEditor*> editors_;
};
