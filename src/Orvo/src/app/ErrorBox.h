#pragma once

#include "yol/Error/ErrorReporter.h"

#include <QObject>
#include <QTimer>

// Shows what the engine and this program report. Messages that come together share one box.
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

    QStringList pending_;
    QTimer timer_;
    int openBoxes_ = 0;
};
