#pragma once

#include "yol/GuiWidgets/ChoiceWidgets.h"

#include <QDialog>

class QTreeWidget;
class QTreeWidgetItem;

// A node of a tree to choose from. One without a value is a folder.
struct LocatorSelectionDialogItem {
    QString text, value = {};
    QIcon icon = {};
    bool isOpen = true;
    std::vector<LocatorSelectionDialogItem> children = {};
};

// Lets the user choose one or several entries of a list or tree, with a line that narrows it.
class LocatorSelectionDialog : public QDialog {
    Q_OBJECT
  public:
    using Items = std::vector<LocatorSelectionDialogItem>;
    LocatorSelectionDialog(QWidget* parent, const QString& title, const Items& items, const QStringList& selected,
                           bool multiple);
    static Items listOf(const Choices& choices);

    QStringList getValues() const; // in the order of the tree
    QString getValue() const { return getValues().join(','); }

  Q_SIGNALS:
    void itemSelectionChanged();

  private:
    void add(QTreeWidgetItem* parent, const Items& items, const QSet<QString>& selected, QModelIndexList& chosen);
    QTreeWidget* tree_;
};

// Hides the items below `folder` whose texts lack `wanted`. True when something is left.
bool filterTree(QTreeWidgetItem* folder, const QString& wanted);
