#pragma once

#include "yol/GuiApplication/HighlightManager.h"

#include <QTimer>

// Lights up the regions that the user points at, even while the highlighting of the view is switched off.
class PostHighlightWgt : public HighlightWgt {
  public:
    PostHighlightWgt();
    ~PostHighlightWgt() override;

    // The view follows at most ten times a second, and always ends at the last that was asked for.
    void highlight(const QString& locations, const QString& domains = {});
    void waitForTyping(); // with each letter: what is outlined follows when the word has ended
    void stopHighlighting();
    QStringSet getSelection() override;

    // What the view needs to outline these objects, within the domains if any are named. Regions alone have outlines,
    // which the engine makes on demand.
    static QStringSet getHighlightRegions(const QStringSet& paths, const QString& domains = {});

  private:
    void requestHighlightUpdate();

    QString locations_, domains_;
    QTimer throttle_;
    bool isActive_ = false, isPending_ = false;
};
