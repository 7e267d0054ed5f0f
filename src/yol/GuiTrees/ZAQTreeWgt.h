#pragma once

#include "yol/GuiTrees/ZAQTreeAdaptor.h"

// A tree that its owner fills, with actions in its context menu and, for those with an icon, in its tool bar.
// Actions are known by their English text.
class ZAQTreeWgt : public ZAQTreeAdaptor {
    Q_OBJECT
  public:
    static constexpr const char* c_NewAction = "New";
    static constexpr const char* c_EditAction = "Edit";
    static constexpr const char* c_EditInZAQAction = "Edit in Command Editor";
    static constexpr const char* c_DuplicateAction = "Duplicate";
    static constexpr const char* c_DeleteAction = "Delete";

    enum ActionAvailability { always, withSelection, withOne, withSeveral, whenEnabled };
    using PathTest = std::function<bool(const QString& path)>;
    struct Action {
        const char* text;
        std::function<void()> run;
        ActionAvailability availability = withSelection;
        PathTest test = {}; // must hold for every selected item
        QString icon = {};
    };

    // With the standard actions that are named: they call the virtual operations below.
    ZAQTreeWgt(QWidget* parent, const QString& name, const QStringList& standardActions);

    void addAction(const Action&);
    void addSeparator();
    void setAvailabilityFilter(const QString& text, PathTest);
    void setActionEnabled(const QString& text, bool enabled); // for `whenEnabled`; off at first

    virtual void newObject() {}
    virtual void editObject() = 0; // also a double click or Return
    virtual void editObjectInCommandEditor() {}
    virtual void duplicateObject() {}
    virtual void deleteObject() {} // also the Delete key

    // Enables the actions that suit the selection; runs whenever that changes.
    virtual void updateWidgetState();

  protected:
    void activateCurrentItem() override;
    void fillContextMenu(QMenu&) override;

  private:
    struct Entry {
        Action action;
        QAction* shown;
        bool enabled = false;
    };
    Entry* find(const QString& text);
    bool isAvailable(const Entry&, const std::set<QString>& selected) const;

    std::vector<Entry> entries_;
    QList<QAction*> menu_;
};
