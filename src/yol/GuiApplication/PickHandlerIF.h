#pragma once

#include <QObject>
#include <vector>

class ParamWgt;

// An object that the user points at in the 3-D view.
struct PickData {
    QString path, viewerName, name, type;
    QString context; // the path of its domain, which names the case; without a domain its own path
    int number = -1; // the face or instance
};

// Lets a parameter widget take its value from a click in the 3-D view.
class PickHandlerIF : public QObject {
    Q_OBJECT
  public:
    explicit PickHandlerIF(QObject* parent = nullptr) : QObject(parent) { current_ = this; }
    ~PickHandlerIF() override {
        if (current_ == this)
            current_ = nullptr;
    }
    static PickHandlerIF* current() { return current_; } // null without a 3-D view

    // Clicks deliver their point to ParamWgt::setPickedValueInBaseUnits, until the notification stops.
    virtual void notifyPointPicking(ParamWgt* widget) = 0;
    virtual void stopPickNotification() = 0;

  private:
    static inline PickHandlerIF* current_ = nullptr;
};
