#pragma once

#include "Corvane/src/exchange/ExportFile.h"

#include <vector>

namespace yol {

// The loads of one timestep.
struct LoadData {
    std::string time;         // the structural solver's label
    std::vector<int> numbers; // of elements or nodes
    std::vector<float> values;
    std::vector<std::vector<float>> parameters{}; // one list for each of ExportDataItems::parameters
};

// Loads of one kind for the structural solver, and its two ways to read them.
struct ExportDataItems {
    enum class Command { stress, convection, heatFlux, temperature };
    struct Parameter {
        std::string name, units; // no units: a plain number
    };

    std::string name; // "Element Pressure"
    Command command = Command::stress;
    std::string units, unitSystem;
    std::vector<Parameter> parameters; // that come with each value, besides its time and number
    std::vector<LoadData> timesteps;

    // One command for each load. The type of the elements decides how temperatures are applied.
    void writeCommands(ExportFile& file, const NumberFormat& format, const std::string& elementType) const;
    void writeXML(ExportFile& file, const NumberFormat& format) const;
};

} // namespace yol
