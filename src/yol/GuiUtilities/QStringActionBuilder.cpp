/*
 * Stores the word and its parameters as they are given and builds the line only in getZAQ, which
 * feeds them in order to ActionBuilder and turns a zaq::invalid into a report and an empty result.
 */
#include "yol/GuiUtilities/QStringActionBuilder.h"

#include "yol/Error/ErrorReporter.h"
#include "yol/GuiUtilities/QUserMsg.h"
#include "yol/ZAQParseUtilities/ActionBuilder.h"

namespace yol {

namespace {

// The language reduces runs of blanks and trims values: such a name would arrive as that of another file.
void refuseLostBlanks(const QString& value) {
    // Only values that begin with a slash are refused: "/a  b" throws, while "a  b" goes through.
    if (value.startsWith('/') && (value.contains("  ") || value.endsWith(' ')))
        throw zaq::invalid(QUserMsg("The name '%1' cannot be used: it has two blanks in a row or one at its end.")
                               .arg(value)
                               .userMsg());
}

} // namespace

QStringActionBuilder& QStringActionBuilder::addParam(const QString& word) {
    return addParam({}, word);
}

QStringActionBuilder& QStringActionBuilder::addParam(const QString& name, const QString& value) {
    parameters_.emplace_back(name, value);
    return *this;
}

QString QStringActionBuilder::getZAQ() const {
    // One refused value gives up the whole line, so a caller gets no action with a parameter left
    // out.
    try {
        ActionBuilder action(word_.toStdString());
        for (const auto& [name, value] : parameters_) {
            refuseLostBlanks(value);
            if (name.isEmpty())
                action.addParam(value.toStdString());
            else
                action.addParam(name.toStdString(), value.toStdString());
        }
        return QString::fromStdString(action.getZAQ());
    } catch (const zaq::invalid& error) {
        ErrorReporter::instance().reportError(error);
        return {};
    }
}

} // namespace yol
