/*
 * Packs text, type and place into one error for ErrorReporter.
 */
#include "yol/GuiUtilities/QUserMsg.h"

#include "yol/Error/ErrorReporter.h"

void yol::reportToUser(const QString& text, int type, const CodePlace& place) {
    ErrorReporter::instance().reportError({text.toStdString(), type, place});
}
