#pragma once

#include "yol/ChartChannel/ChartConnection.h"
#include "yol/System/Socket.h"

#include <optional>
#include <QSocketNotifier>

class Graphel;

// Carries out the engine's commands as they arrive, and ends the program when the engine says so or has gone.
//
//     >ChartData TEXT  >Show  >Hide  >PrintParams TEXT  >Print    reply "OK", or "ERROR " and the reason
//     >MonitorData QUERY  >ConvertFloat 2.5,%8.2f  >ConvertHtml TEXT    reply the answer before that
//     >Shutdown
class QtServices {
  public:
    QtServices(Graphel& window, unsigned short port); // throws yol::socketError when nobody listens

  private:
    void serve();
    std::string outcomeOf(std::string_view command);
    std::optional<std::string> execute(std::string_view command); // the answer, if it has one

    Graphel& window_;
    yol::Socket socket_;
    yol::ChartConnection connection_{socket_};
    QSocketNotifier arrival_;
};
