#pragma once

#include "io/DataSetWriter.h"
#include "io/samples/FieldAttributes.h"
#include "io/samples/Model.h"

#include <functional>
#include <set>

namespace resultswriter {

// A variable of the solution, as the catalogue lists it.
struct Variable : FieldDescription {
    bool isBoundaryOnly = false;
    bool isRebuilt = false;   // from Fourier coefficients: it has no field of its own
    bool isFaceTotal = false; // a value on a boundary face stands for the whole face, not for a unit of its area
    std::string group = "Solution";
    std::string description = {};
};

// One entry of the transient map.
struct Timestep {
    int32_t number = 0;
    double time = 0;
    int32_t accumulated = -1; // solver steps
    bool isFull = true;
    std::string file = {}; // that holds the fields; empty: the file itself
};

// Writes a results file: the definition first, then fields, and at close the catalogues that describe them.
//
//     ResultsWriter results("duct.res", model);
//     results.addTimestep({100});
//     results.write(pressure, 0, 100, [](const Position& p) { return 100 + 10 * p[0]; });
//     results.close();
//
// Zones are counted from 0 in the order of model(), which is sorted as the file lists them.
class ResultsWriter {
  public:
    enum class Contents { definitionAndResults, resultsOnly }; // of a timestep's own file

    ResultsWriter(const std::string& fileName, Model model, Contents contents = Contents::definitionAndResults,
                  solverfile::Format largeArrays = {'l'});
    ~ResultsWriter();

    const Model& model() const { return model_; }
    size_t zone(const std::string& name) const;

    void addTimestep(const Timestep& step) { steps_.push_back(step); }
    // Notes a variable without writing a field: one that other files hold, or that is rebuilt.
    void addVariable(const Variable& variable, const std::vector<size_t>& zones, const FieldRange& range = {});
    // Notes all variables that another file of the run holds.
    void include(const ResultsWriter& other);

    // One value (or three) for each vertex, evaluated on all cores.
    void write(const Variable& variable, size_t zone, int32_t step, const std::function<float(const Position&)>& value);
    void write(const Variable& variable, size_t zone, int32_t step,
               const std::function<Position(const Position&)>& value);
    // The same value everywhere.
    void writeConstant(const Variable& variable, size_t zone, int32_t step, const std::vector<float>& value);
    // Other places: "ES1", "FS2" ...
    void writeValues(const Variable& variable, size_t zone, const std::string& place, int32_t step,
                     std::span<const float> values);
    // Values at the vertices of walls and other boundaries that differ from the conservative ones; vertices from 1, the
    // same ones for all variables of a zone.
    void writeHybrid(const Variable& variable, size_t zone, int32_t step, std::span<const int32_t> vertices,
                     std::span<const float> values);

    // Run type and other settings; "Run Type" is Steady State by default.
    void setSetting(const std::string& name, const std::string& value);

    // For data sets that have no operation here.
    solverfile::DataSetWriter& file() { return file_; }

    void close();

  private:
    enum Location { vertices = 1, faces = 4, elements = 8 };
    struct Entry {
        Variable variable;
        std::string solverName;
        int locations = 0;
        bool hasHybrid = false;
        FieldRange vertexRange, hybridRange, elementRange;
        std::vector<int32_t> isInZone;

        void include(const Entry& other);
    };
    Entry& entry(const Variable& variable, size_t zone);
    void writeField(Entry& entry, const std::string& where, int32_t step, std::span<const float> values,
                    FieldRange& range);
    void writePhysics();
    void writeCatalogue();

    Model model_;
    Contents contents_;
    solverfile::DataSetWriter file_;
    Settings settings_{{"Run Type", "Steady State"}};
    std::vector<Timestep> steps_;
    std::vector<Entry> entries_;
    std::set<size_t> zonesWithHybrid_;
};

// The names in capitals, letters and digits only, that data sets have.
std::string solverName(const std::string& userName);

// "name = value" lines.
std::vector<std::string> settingLines(const Settings& settings);

} // namespace resultswriter
