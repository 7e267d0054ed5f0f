#pragma once

#include "Corvane/src/reports/CellData.h"
#include "yol/ZAQParseUtilities/ZAQTypes.h"

namespace yol {

class ZAQObject;

// Writes the cells of a table that a report generates for a case. What may change with the timestep is written as a
// formula, so that no mesh and no field is read before a document asks for it.
class TableGenerator {
  public:
    // Replaces the cells of the table "PREFIX CASE"; with nothing to show it has none. What cannot be read of the
    // results is a warning.
    static void generate(const std::string& prefix, const std::string& associatedCase);

    // How a cell looks.
    struct Style {
        const char* alignment = "Left";
        const char* background = white;
        bool bold = false, italic = false, isScientific = false;
    };
    static constexpr const char *white = "ffffff", *dark = "d1dcea", *light = "e8eef5";
    static const Style heading;

    struct Span {
        int rows, columns;
    };
    void put(CellAddress, const std::string& text, const Style&, Span = {1, 1});
    void putName(CellAddress, const std::string& name, const Style&, Span = {1, 1}); // "007" stays as it is

  private:
    TableGenerator(const ZAQObject& caseObject, const ZAQObject& options, std::string associatedCase)
        : case_(caseObject), options_(options), associatedCase_(std::move(associatedCase)) {}

    std::string fill(const std::string& prefix); // returns the caption, "%1" for the case and "%2" for the suffix
    void store(const std::string& path, const std::string& caption) const;

    // TableGenerator.cpp
    void generateFileInfoTable();
    void generateMeshStatTable(bool ofQuality);
    // PhysicsTables.cpp
    void generatePhysicsTable(bool ofBoundaries);
    // SolutionTables.cpp
    std::string findMonitoredFile(); // empty when the results have no summary
    void generateBoundaryFlowTable();
    void generateForceTable();

    const ZAQObject &case_, &options_;
    std::string associatedCase_, captionSuffix_;
    std::vector<std::pair<std::string, std::string>> cells_;
};

} // namespace yol
