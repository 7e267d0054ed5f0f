#pragma once

#include "yol/GuiApplication/Workspaces.h"

class HtmlView;

// The page "Report Viewer". The engine makes a preview when the page is first shown, and after that when asked to.
class ReportView : public ObjectWorkspace {
    Q_OBJECT
  public:
    ReportView();

    void refreshIfNeeded();
    void clearPreview(); // a new one is being made
    void resetView();    // for other results
    void updatePanels() override;

  private:
    void zoom(int steps);

    HtmlView* preview_;
    int zoomSteps_ = 0;
    bool wasRequested_ = false, isAwaited_ = false;
};
