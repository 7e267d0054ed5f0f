#pragma once

#include "yol/GuiApplication/Workspaces.h"

class HtmlView;
class QLabel;

// The page "Report Viewer". The engine makes a preview when the page is first shown, and after that when asked to. A
// notice tells when something has changed since.
class ReportView : public ObjectWorkspace {
    Q_OBJECT
  public:
    ReportView();

    void refreshIfNeeded();
    void clearPreview(); // a new one is being made
    void resetView();    // for other results
    void updatePanels() override;

  private:
    void noticeChanges();
    void zoom(int steps);

    HtmlView* preview_;
    QLabel* notice_;
    int zoomSteps_ = 0;
    bool wasRequested_ = false, isAwaited_ = false;
};
