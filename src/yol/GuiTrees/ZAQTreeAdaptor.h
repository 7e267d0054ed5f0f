#pragma once

#include "yol/GuiWidgets/ZAQObjectWidget.h"

#include <optional>
#include <QHash>
#include <QIcon>
#include <set>

class QMenu;
class QToolBar;
class QTreeWidget;
class QTreeWidgetItem;

// A tree whose items are named by paths ("/Plots/Turbo Charts"), under a tool bar that shows once it has buttons.
// Operations on a path without an item do nothing.
class ZAQTreeAdaptor : public ZAQObjectWidget {
    Q_OBJECT
  public:
    struct Properties {
        QString label;
        QIcon icon = {};
        QString state = {};               // a word that setStateFormat explains
        std::optional<bool> checked = {}; // none: no check box
        bool selectable = true;
        QString description = {}; // behind the label, faint
        QString toolTip = {};
        std::size_t fingerprint = 0; // of whoever gives these, to know them again
    };
    struct Format {
        bool bold = false;
        bool italic = false;
        bool faint = false;
        QColor colour = {}; // invalid: that of the palette
    };

    ZAQTreeAdaptor(QWidget* parent, const QString& name);

    // Without a parent, the item goes under that of its longest prefix. False when it exists already.
    bool addObject(const QString& path, const QString& parentPath = {});
    void deleteItem(const QString& path); // with all below it
    bool exists(const QString& path) const { return items_.contains(path); }
    QStringList getChildren(const QString& path) const; // of "": the items at the top
    void sortObjectsChildren(const QString& path);      // by label; otherwise items stay in the order of adding

    void setObjectProperties(const QString& path, const Properties&);
    std::size_t fingerprintOf(const QString& path) const; // as it was set
    void setObjectOpenState(const QString& path, bool open);
    void setCheckbox(const QString& path, bool checked);
    void setStateFormat(const QString& state, const Format& format) { formats_[state] = format; }

    void setExtendedSelect(bool several);
    QString currentItem() const;
    void setCurrentItem(const QString& path); // selects it alone, and unfolds and scrolls until it is seen
    std::set<QString> getSelected() const;
    void setSelected(const QStringList& paths);
    void clearSelection();

    QTreeWidget* treeWidget() const { return tree_; }

  Q_SIGNALS:
    void selectionChanged();
    void stateChanged(const QString& path, bool checked); // by the user

  protected:
    QTreeWidgetItem* itemOf(const QString& path) const { return items_.value(path); } // "": the unseen root
    static QString pathOf(const QTreeWidgetItem*);
    QStringList getSelectedInOrder() const; // as they were selected
    void ensureItemVisible(const QString& path);
    QToolBar* toolBar();

    virtual void activateCurrentItem() = 0; // double click or Return
    virtual void fillContextMenu(QMenu&) = 0;

  private:
    void showContextMenu(const QPoint&);
    void forget(const QTreeWidgetItem*);

    QToolBar* toolBar_;
    QTreeWidget* tree_;
    QMenu* contextMenu_ = nullptr;
    QHash<QString, QTreeWidgetItem*> items_;
    QHash<QString, Format> formats_;
    bool isChangingItem_ = false;
};
