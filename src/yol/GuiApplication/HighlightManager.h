#pragma once

#include "yol/GuiUtilities/QStringUtils.h"

#include <QObject>
#include <QPointer>

// A second base for widgets whose selection is outlined in the 3-D view. One of them is dominant, and decides alone.
class HighlightWgt {
  public:
    virtual ~HighlightWgt();
    // Texts of yol::ViewerName::buildDomainObjPair.
    virtual QStringSet getSelection() = 0;
    virtual bool isContainerHighlightingDisabled() { return false; }

    void notifyOfSelectionChange();
    void makeDominantHighlightWgt(bool isDominant);
};

class HighlightManager : public QObject {
    Q_OBJECT
  public:
    static HighlightManager* instance();
    static void setAsDominantWgt(HighlightWgt* widget, bool isDominant);

    // A press in the container makes the first HighlightWgt dominant that is a QObject within it.
    void addContainer(QWidget* container);
    void buttonPressed(QObject* target);

    // Does the user want highlighting? The switch of the 3-D view.
    bool getHighlight() const { return isOn_; }
    void setHighlight(bool isOn);
    // Set by widgets that need outlines although the switch is off.
    bool highlightRequested = false;

  Q_SIGNALS:
    void outlinesChanged(const QStringSet& domainObjectPairs);
    void highlightSwitched(bool isOn);

  private:
    friend class HighlightWgt;
    void showOutlines();

    HighlightWgt* dominant_ = nullptr;
    std::vector<QPointer<QObject>> containers_;
    bool isOn_ = true;
};
