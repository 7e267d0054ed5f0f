#pragma once

#include "yol/Error/UserMsg.h"

#include <QString>

namespace yol {

// A text for the user, translated: QUserMsg("Cannot read %1.").arg(file). It converts to QString.
class QUserMsg {
  public:
    explicit QUserMsg(const char* english) : message_(english) {}
    explicit QUserMsg(const QString& english) : message_(english.toStdString()) {}
    explicit QUserMsg(const std::string& english) : message_(english) {}

    // Fills the next of the tokens %1 to %9, wherever it stands.
    template <class T>
    QUserMsg& arg(const T& value) {
        if constexpr (std::is_convertible_v<const T&, QString>)
            message_.arg(QString(value).toStdString());
        else
            message_.arg(value);
        return *this;
    }

    QString str() const { return QString::fromStdString(message_.str()); }
    operator QString() const { return str(); }
    const UserMsg& userMsg() const { return message_; } // for exceptions

  private:
    UserMsg message_;
};

// Tells the user of a failure and goes on; a box comes up when the event loop runs next.
void reportToUser(const QString& text, int type = errorType::error, const CodePlace& place = CodePlace::current());

} // namespace yol

using yol::QUserMsg;
