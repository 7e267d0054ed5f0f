#include "yol/GuiUtilities/QUserMsg.h"

#include "yol/Error/ErrorReporter.h"

void yol::reportToUser(const QString& text, int type) {
    ErrorReporter::instance().reportError({"GUI", "reportToUser", text.toStdString(), type});
}
