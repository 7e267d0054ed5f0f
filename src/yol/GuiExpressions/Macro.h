#pragma once

#include "yol/GuiProxy/ParamMap.h"

#include <vector>

// Command text with gaps that the user fills. It stands in the comments of a session file, so that an engine which
// reads the file runs nothing of it:
//
//     #@macro  Pressure Drop
//     #@input  Inlet | location | location category = surface
//     #@input  Limit | float | quantity = Pressure; default = 100 [Pa]
//     #@report drop.html
//     #@zaq    LIBRARY:
//     #@zaq      ...  Drop = areaAve(Pressure)@${Inlet} - ${Limit}
//     #@zaq    > table save=${Report}, name=Drop
//
// An input has a name, a type and settings for the WidgetFactory. The report is a file that the text writes.
struct Macro {
    struct Input {
        QString name, type;
        ParamMap settings;
    };

    // A file may hold several. Throws yol::data::invalid, which names the line.
    static std::vector<Macro> parse(const QString& fileText);

    // The text with each ${Name} replaced. No value can begin a line or an argument of its own.
    QString fill(const ParamMap& values) const;

    QString name, report;
    std::vector<Input> inputs;
    QStringList lines;
};
