#pragma once

#include <map>
#include <QPointer>
#include <QWidget>

class ZAQObjectEditor;

// Shows the editor of one object at a time in an area of the window. One editor per type is made, kept and used again.
class ObjectEditControllerBase : public QWidget {
    Q_OBJECT
  public:
    virtual void init(QWidget* container); // gets a layout if it has none

    void editExistingObject(const QString& path);
    void editNewObject(const QString& pathOrTypeAndName); // "PLANE:Plane 1"; Apply makes it
    virtual void editObject(const QString& path, bool isNew);
    void clearObjectEditor(const QString& path = {}); // if it shows this object; without a path in any case
    // After the engine has worked: refreshes the editor, or closes it when its object is gone.
    void updatePanel(bool refresh = true);

    ZAQObjectEditor* getEditor() const; // null while none is shown
    const QString& getActiveObject() const { return activeObject_; }

  Q_SIGNALS:
    void objectSelectionChanged(const QString& path);

  protected:
    virtual QString getObjectForEdit(const QString& path) { return path; }               // a chart for its series
    virtual ZAQObjectEditor* createEditor(const QString& type, const QString& name) = 0; // null when there is none
    virtual void addAutoLegend(const QString&) {}
    virtual void setInitialGuiStateForNewObject() {}
    QWidget* getContainer() const { return container_; }
    bool settleEdits(); // of the editor that is shown, before another object is; false: it stays

  private:
    ZAQObjectEditor* editorFor(const QString& type, const QString& name);

    QWidget* container_ = nullptr;
    std::map<QString, QPointer<ZAQObjectEditor>> editors_;
    QPointer<ZAQObjectEditor> editor_;
    QString activeObject_;
    bool isNew_ = false;
};

// An editor with an undo of its own.
class EditorActionHandler {
  public:
    enum Action { undo, redo };
    virtual ~EditorActionHandler() = default;
    virtual bool handleAction(Action action) = 0; // false: the engine's turn
};
