#pragma once

#include "yol/GuiApplication/HelpLink.h"

#include <functional>
#include <QPointer>
#include <QTabWidget>

class QSplitter;
class QVBoxLayout;

// A page of the main window that follows the engine, whether it is shown or not.
class ObjectWorkspace : public QWidget, public HelpLink {
    Q_OBJECT
  public:
    explicit ObjectWorkspace(QWidget* parent = nullptr, const QString& name = {});

    virtual void addToLayout(QWidget* widget); // from top to bottom

    // Each panel update calls updateZAQ() of these widgets. addPanel also lays the widget out.
    template <class Widget>
    void addWidget(Widget* widget) {
        updates_.push_back([widget = QPointer(widget)] {
            if (widget)
                widget->updateZAQ();
        });
    }
    template <class Widget>
    void addPanel(Widget* widget) {
        addToLayout(widget);
        addWidget(widget);
    }

    virtual void updatePanels();
    virtual void readPreferences() {}
    virtual void writePreferences() {}

  Q_SIGNALS:
    void objectSelectedForZAQ(const QString& paths); // for the command editor

  protected:
    QVBoxLayout* layout_;

  private:
    std::vector<std::function<void()>> updates_;
};

// A selector above an editor, with a handle between them whose place is remembered under the page's name.
class SelectorEditorWorkspace : public ObjectWorkspace {
    Q_OBJECT
  public:
    explicit SelectorEditorWorkspace(QWidget* parent = nullptr, const QString& name = {});

    void addToLayout(QWidget* widget) override;
    void setCharHeights(int selector, int editor); // the proportions at first

    void readPreferences() override;
    void writePreferences() override;

  private:
    QSplitter* splitter_;
};

// Pages under tabs. Titles are English, and translated where they are shown.
class WorkspaceContainer : public QTabWidget {
    Q_OBJECT
  public:
    // Pages with these titles stand in this order, whenever they are added; others follow.
    explicit WorkspaceContainer(QStringList order, QWidget* parent = nullptr);

    void addWorkspace(QWidget* page, const QString& title);
    bool showWorkspace(const QString& title); // false when there is none
    QString currentTab() const;

    // Passed on to the pages that are ObjectWorkspaces.
    void updateWorkspaces();
    void readPreferences();
    void writePreferences();

  Q_SIGNALS:
    void currentWorkspaceChanged(const QString& title);

  private:
    QString titleAt(int index) const;
    void forAll(void (ObjectWorkspace::*operation)());

    QStringList order_;
};
