/*
 * Serves the engine over a socket from within Qt's event loop. When data arrives, the notifier
 * calls serve(), which receives one command, has it carried out and sends the outcome. An answer
 * goes out as a message of its own before the closing "OK"; a yol::Error becomes a failure
 * message, and a socketError that reaches serve() ends the program with exit code 1.
 */
#include "Graphel/QtServices.h"

#include "Graphel/Graphel.h"
#include "Graphel/MonitorQueries.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/StringUtilities.h"

#include <QTextDocument>

using yol::ChartConnection;
using yol::StringUtilities;

namespace {

// Shortens the command only on a match, so after a failed try the next word is compared with the
// whole command.
bool takeWord(std::string_view& command, std::string_view word) {
    if (!command.starts_with(word))
        return false;
    command.remove_prefix(word.size());
    return true;
}

// "3.14159,%10.3f"
std::string formatNumberText(std::string_view argument) {
    const std::vector<std::string> parts = StringUtilities::stringToVector(argument, ',');
    // Without a comma there is no format: "2.5" alone ends here, "2.5,%8.2f" goes on.
    if (parts.size() < 2)
        return "Conversion Error";
    double value = 0;
    StringUtilities::toNumber(parts[0], value);
    return StringUtilities::toString(value, parts[1]);
}

std::string htmlToPlainText(std::string_view html) {
    QTextDocument document;
    // Runs of white space, line breaks included, become single blanks before the text is read as
    // HTML.
    document.setHtml(QString::fromUtf8(html).simplified());
    return document.toPlainText().toStdString();
}

} // namespace

QtServices::QtServices(Graphel& window, unsigned short port)
    : window_(window), socket_(yol::Socket::localHostName(), port), arrival_(socket_.handle(), QSocketNotifier::Read) {
    // Goes out before any reply, so that the engine can tell this program from others that connect
    // to its port.
    if (const char* token = std::getenv(ChartConnection::tokenVariable))
        connection_.send(token);
    QObject::connect(&arrival_, &QSocketNotifier::activated, [this] { serve(); });
}

void QtServices::serve() {
    try {
        const std::string command = connection_.receive(ChartConnection::longestCommand);
        if (command.starts_with(">Shutdown")) {
            // exit() only asks the event loop to end, so the notifier is stopped to keep serve()
            // from being called again.
            arrival_.setEnabled(false);
            QCoreApplication::exit(0);
        } else if (!command.empty()) {
            connection_.send(outcomeOf(command));
        }
    } catch (const yol::socketError&) {
        // A closed connection stays readable, so the notifier would go on firing.
        arrival_.setEnabled(false);
        QCoreApplication::exit(1);
    }
}

std::string QtServices::outcomeOf(std::string_view command) {
    try {
        // The answer must precede the "OK" returned below, which ends the exchange.
        if (const std::optional<std::string> answer = execute(command))
            connection_.send(*answer);
        return std::string(ChartConnection::success);
    } catch (const yol::Error& error) {
        return std::string(ChartConnection::failure) + error.getMessage();
    }
}

// Commands are told apart by how they start, so ">PrintParams" has to be tried before ">Print",
// which is the beginning of it.
std::optional<std::string> QtServices::execute(std::string_view command) {
    if (takeWord(command, ">ChartData"))
        window_.setChartData(command);
    else if (takeWord(command, ">Show"))
        window_.show();
    else if (takeWord(command, ">Hide"))
        window_.hide();
    else if (takeWord(command, ">PrintParams"))
        window_.setPrintParameters(command);
    else if (takeWord(command, ">Print"))
        window_.printToFile();
    else if (takeWord(command, ">MonitorData "))
        return answerMonitorQuery(command);
    else if (takeWord(command, ">ConvertFloat"))
        return formatNumberText(command);
    else if (takeWord(command, ">ConvertHtml"))
        return htmlToPlainText(command);
    // Reached by the commands that only do something; their reply is the outcome alone.
    return {};
}
