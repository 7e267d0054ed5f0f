#pragma once

#include "yol/GuiApplication/Workspaces.h"

class MacroCalculator;
class QStackedWidget;
struct TurboComponent;
class TurboEditor;
class TurboPlotPanel;
class TurboSelector;
class TurboSetup;
class TurboViewPanel;
class ZAQObjectWidget;

// The turbo selector above the page of what is selected in it. While the user is here the viewports show the turbo
// views; he gets his own back when he leaves.
class TurboWorkspace : public SelectorEditorWorkspace {
    Q_OBJECT
  public:
    TurboWorkspace();

    void activateWorkspace(bool isEntering);
    void resetWorkspace();      // the results are about to go
    void resumeState();         // one that was saved here goes on here
    void offerInitialisation(); // once, as soon as the user is here
    void editPlot(const QString& name);
    void updatePanels() override;

  private:
    void enter();
    void leave();
    void showSetup();
    void showComponent(const TurboComponent& component);
    void showPlot(const QString& name);
    void showMacro(const QString& name);
    void showPage(ZAQObjectWidget* page);
    void setThreeViews(bool isThree);
    void askToInitialise();
    void followMachine();

    // Pages are made when they are first needed. These two have read the engine.
    TurboPlotPanel& plotPanel(const QString& name);
    TurboViewPanel& viewPanel(const QString& name);

    TurboSelector* selector_;
    QStackedWidget* pages_;
    TurboSetup* setup_;
    TurboEditor* editor_ = nullptr;
    MacroCalculator* calculator_ = nullptr;
    std::map<QString, TurboPlotPanel*> plots_;

    QString lastView_;            // that the user had here
    std::vector<double> machine_; // that the cameras are fitted to: its extents
    bool hadThreeViews_ = false, isActive_ = false, isOfferPending_ = false;
};
