#pragma once

#include "yol/Error/ErrorReporter.h"

#include <QElapsedTimer>
#include <QMessageBox>
#include <QTimer>

// Shows what the engine and this program report. Messages that come together share one box, also with those that come
// while it is open, and none comes again before the user has done something. While he types text the box waits: between
// its opening and the moment when the window system gives it the keyboard, Qt would drop his letters.
class ErrorBox : public QObject, public yol::ErrorSinkIF {
  public:
    ErrorBox();
    ~ErrorBox() override;

    // A line that is INFORMATION, WARNING, ERROR, SEVERE or INTERNAL tells the kind; the worst gives title and icon.
    void add(const QString& message);
    void showPending(); // now, instead of from the event loop
    bool hasPending() const { return !pending_.isEmpty(); }

  private:
    void reportError(const yol::ErrorMsg&) override;
    bool eventFilter(QObject* watched, QEvent* event) override;

    void fillBox();

    QStringList pending_, shown_; // shown_: in the box
    QStringList told_;            // since the user's last action
    QMessageBox* box_ = nullptr;  // while it is open
    QTimer timer_;
    QElapsedTimer lastLetter_;
};
