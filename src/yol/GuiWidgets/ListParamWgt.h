#pragma once

#include "yol/GuiWidgets/ChoiceWidgets.h"

class QBoxLayout;
class QTreeWidget;

// A list with buttons beside it. Its value is the selected entries, joined by ",".
class ListParamWgt : public ParamWgt {
    Q_OBJECT
  public:
    ListParamWgt(QWidget* parent, const QString& name, bool multiple = false);

    void setChoices(const Choices& choices);    // keeps the value
    void setColumns(const QStringList& titles); // none at first, and no header
    void setVisibleRows(int count);
    // Also an entry of the context menu.
    QAction* addButton(const QString& icon, const QString& text, std::function<void()> run,
                       bool needsSelection = false);
    QTreeWidget* getListView() const { return list_; }

  protected:
    void doSetValue(const QString& value) override;

  private:
    void takeSelection();
    void updateButtonStatus();

    QTreeWidget* list_;
    QBoxLayout* buttons_;
    Choices choices_;
    std::vector<QAction*> selectionActions_;
};
