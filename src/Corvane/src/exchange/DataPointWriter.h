#pragma once

#include "Corvane/src/exchange/ExportColumn.h"
#include "Corvane/src/exchange/ExportFile.h"

namespace yol {

// How a text export looks.
struct ExportParameters {
    enum class Kind { generic, profile, geometry, external };
    ExportParameters(Kind kind, const ZAQObject& settings); // each kind fixes some, whatever EXPORT says

    Kind kind;
    bool exportNullData, exportGeometry, exportConnectivity, exportNodeNumbers;
    bool includeHeader, includeFileInformation;
    bool vectorDisplayScalar;
    std::string coordFrame, nullToken;
    std::string separator;
    std::string opening, closing; // of vectors
    Names spatialVariables;
};

// Writes values at the vertices of locations, in blocks as CSVParser reads them: one for each case and location.
class DataPointWriter {
  public:
    DataPointWriter(ExportFile& file, ExportParameters::Kind kind, const ZAQObject& settings);

    // External data have one block for all locations, of the first case only.
    void write(const Names& variables, const std::vector<GeometricZAQObject*>& locations);

  private:
    using Geometries = std::vector<Geometry*>;
    using Columns = std::vector<const ExportColumn*>;

    void makeColumns(const Names& variables);
    void writeFileInfoHeader();
    void writeFrame();
    void writeExternalBlock(const std::vector<GeometricZAQObject*>& locations, const Names& cases);
    void writeHeader(const std::string& name);
    void writeBlock(const Geometries& geometries);
    Columns findPresentColumns(const Geometries& geometries) const;
    void writeVariableHeader(const Columns& columns);
    size_t writeRows(Geometry& geometry, const Columns& columns, size_t firstNode); // returns their number
    void addValue(std::string& text, const ExportColumn& column, const ExportColumn::Values& values,
                  size_t vertex) const;
    void writeConnectivity(const Geometries& geometries);
    void addNodes(std::string& text, std::span<const int> vertices, size_t firstNode) const;

    ExportFile& file_;
    const ZAQObject& settings_;
    const ExportParameters look_;
    const NumberFormat numbers_;
    const CoordinateFrameZAQObject* frame_ = nullptr;
    std::vector<ExportColumn> columns_;
    bool hasSkippedVertices_ = false;
};

} // namespace yol
