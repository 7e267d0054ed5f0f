/*
 * Writes the values of variables at the points of locations as text, for generic, profile,
 * geometry and external exports. ExportParameters first settles the settings, with the kind
 * overriding some of them; write() then makes the columns, sorts the geometries into blocks by
 * case and location, and writes each block as titles, rows and, if wanted, faces and lines. An
 * external export takes a shorter way, with one block for the first case. Rows and connectivity
 * share a node numbering that starts at 0 in each block, so both must go through the same
 * geometries in the same order. The columns must exist before a block is written, because titles
 * and rows are both drawn from them.
 */
#include "Corvane/src/exchange/DataPointWriter.h"

#include "Corvane/src/exchange/ExportKinds.h"
#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/DataInterface/TROVDI.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/cTime.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ParamDefinition.h"

namespace yol {

namespace {

using Kind = ExportParameters::Kind;

// What other programs call the columns of external data.
const std::map<std::string, std::string> externalQuantities = {
    {"Wall Adjacent Temperature", "Temperature"},
    {"Wall Heat Transfer Coefficient", "Heat Transfer Coefficient"},
    {"Bulk Temperature", "Temperature"},
    {"Temperature", "Temperature"},
    {"Heat Flow", "Heat Rate"},
    {"X", "X Coordinate"},
    {"Y", "Y Coordinate"},
    {"Z", "Z Coordinate"}};

// The word TAB stands for a tab character; anything else needs quotes around at least one
// character. The three characters "," give a comma, while an empty pair of quotes has size 2 and
// is refused, so the result is never empty.
std::string readSeparator(const std::string& text) {
    if (text == "TAB")
        return "\t";
    if (text.size() < 3 || !text.starts_with('"') || !text.ends_with('"'))
        refuseExport(
            UserMsg("%1 parameter in %2 object must be delimited with quotations.").arg("Separator").arg("EXPORT"));
    return text.substr(1, text.size() - 2);
}

// The text as the user gave it; numbers in place of an expression, whose value changes after the export.
std::string writeFixed(const ZAQObject& frame, const std::string& parameter) {
    const std::string text = frame.getValue(parameter);
    const Names items = ParamDefinition::splitValue(text);
    // Only parameters whose name ends in Point are evaluated; Option and Coord Frame Type pass
    // through as text. One item that is not a valid quantity is enough to have all items replaced
    // by numbers.
    if (!parameter.ends_with("Point") ||
        std::ranges::all_of(items, [](const auto& i) { return Quantity(i).isValid(); }))
        return text;
    const std::string units = UnitsConverter::instance().getBaseUnitsFromQuant("Length");
    Names numbers;
    // The evaluated numbers are given the base unit of Length, then joined in the same order.
    for (const float value : frame.getFloatArray(parameter))
        numbers.push_back(Quantity(value, units).getValUnitsString());
    return StringUtilities::vectorToString(numbers, ", ");
}

// Both the list of spatial fields and the column titles go through this, so that X reads x in both
// places. Names other than X, Y and Z stay as they are.
std::string asSpatialField(const std::string& name) {
    return name == "X" || name == "Y" || name == "Z" ? StringUtilities::toLowerCase(name) : name;
}

// Sorted; one without a name when no results are loaded.
Names getCaseNames() {
    Names names;
    for (const ZAQObject* object : CaseObjects::getCases())
        if (OpenCases::getDI("", object->getName()))
            names.push_back(object->getName());
    std::ranges::sort(names);
    // The single empty name makes the loop over cases in write() run once without results, and
    // lets callers use cases.front() unchecked.
    return names.empty() ? Names{""} : names;
}

// What belongs to no case goes with the first.
std::vector<Geometry*> getGeometriesInCase(GeometricZAQObject& location, const std::string& name, const Names& cases) {
    std::vector<Geometry*> geometries = location.getGeometry();
    // With one case nothing is removed. With cases A and B, a geometry without a home domain is
    // kept for A and removed for B, so it is exported once and not twice.
    std::erase_if(geometries, [&](const Geometry* geometry) {
        if (cases.size() == 1)
            return false;
        const std::string home = PointsOfGeometry::findHomeDomain(*geometry);
        if (home.empty())
            return name != cases.front();
        // A home domain may be given by a supplementary geometry path. It is first turned into the
        // master path, whose parent can then be compared with the path of the case.
        const ZAQPath domain(SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(home));
        return domain.getParentPath() != OpenCases::getCasePath(name);
    });
    return geometries;
}

// Each stands where its location stands in the list, which is not the order of the blocks.
std::map<const GeometricZAQObject*, std::string> findAliases(const ZAQObject& settings) {
    const Names aliases = StringUtilities::stringToVector(settings.getValue("Export Location Aliases"), ',');
    const Names items = StringUtilities::stringToVector(settings.getValue("Location List"), ',');
    std::map<const GeometricZAQObject*, std::string> found;
    // Aliases and items are paired by position, and the surplus of the longer list is ignored. An
    // empty alias leaves the location its own name. Since emplace does not overwrite, a location
    // found through two items keeps the alias of the earlier one.
    for (size_t i = 0; i < std::min(aliases.size(), items.size()); ++i)
        for (const GeometricZAQObject* location : findExportLocations(items[i]))
            if (!aliases[i].empty())
                found.emplace(location, aliases[i]);
    return found;
}

} // namespace

// The settings are read first and the switch below then overrides what the kind dictates. The
// Separator setting is therefore checked for every kind, even those that replace it. Two
// initialisers test the member kind, so it must be declared ahead of them in the class.
ExportParameters::ExportParameters(Kind exportKind, const ZAQObject& settings)
    : kind(exportKind), exportNullData(settings.getBoolValue("Export Null Data")),
      exportGeometry(settings.getBoolValue("Export Geometry")),
      exportConnectivity(settings.getBoolValue("Export Connectivity")),
      exportNodeNumbers(kind == Kind::generic && settings.getBoolValue("Export Node Numbers")),
      includeHeader(settings.getBoolValue("Include Header")),
      includeFileInformation(kind == Kind::generic && settings.getBoolValue("Include File Information")),
      vectorDisplayScalar(settings.getValue("Vector Display") == "Scalar"),
      coordFrame(StringUtilities::pathBaseName(settings.getValue("Export Coord Frame"))),
      nullToken(settings.getValue("Null Token")), separator(readSeparator(settings.getValue("Separator"))) {
    // Two characters are split into an opening and a closing one: () gives ( and ). A single -
    // leaves both members at their defaults, and any other text is refused.
    if (const std::string brackets = settings.getValue("Vector Brackets"); brackets.size() == 2) {
        opening = brackets.substr(0, 1);
        closing = brackets.substr(1);
    } else if (brackets != "-") {
        refuseExport(UserMsg("Invalid value in export for Parameter Vector Brackets ."));
    }
    switch (kind) {
    case Kind::generic:
        // Without coordinates in the rows, a generic export drops the faces and lines too.
        exportConnectivity = exportConnectivity && exportGeometry;
        break;
    case Kind::profile:
        separator = ", "; // as solvers read it
        // The coordinates of a profile come from its spatial variables, so turning this off keeps
        // makeColumns from adding X, Y and Z a second time.
        exportGeometry = false;
        spatialVariables = StringUtilities::stringToVector(settings.getValue("Spatial Variables"), ',');
        break;
    case Kind::geometry:
        separator = ", ";
        exportGeometry = exportConnectivity = includeHeader = true;
        // Here the names serve only the headers; the columns themselves come from exportGeometry,
        // as makeColumns takes spatial variables for profiles alone.
        spatialVariables = {"X", "Y", "Z"};
        break;
    case Kind::external:
        // Keeping points with undefined values means that each vertex has a row, which the
        // connectivity relies on.
        exportNullData = exportGeometry = exportConnectivity = true;
        // This drops the name section only; writeBlock writes the column titles for external data
        // regardless.
        includeHeader = false;
        coordFrame = "Global";
        nullToken = "null";
        break;
    }
}

DataPointWriter::DataPointWriter(ExportFile& file, Kind kind, const ZAQObject& settings)
    : file_(file), settings_(settings), look_(kind, settings), numbers_(settings, std::chars_format::scientific) {
    if (look_.coordFrame == "Global")
        return;
    // A name that is not found and an object of another class both leave frame_ null. The rest of
    // the class takes a null frame_ to mean that nothing is transformed and no frame is named in
    // the file, just as for Global.
    frame_ =
        dynamic_cast<const CoordinateFrameZAQObject*>(GeometricZAQObject::find(look_.coordFrame, "COORDINATE FRAME"));
    if (!frame_)
        reportMissingInExport(
            UserMsg("Invalid Coordinate frame name supplied, exported data has not been transformed."));
}

void DataPointWriter::write(const Names& variables, const std::vector<GeometricZAQObject*>& locations) {
    // This comes before the branch because both ways need the columns. It appends to columns_
    // without clearing it, so a writer serves one call of write().
    makeColumns(variables);
    const Names cases = getCaseNames();
    if (look_.kind == Kind::external)
        return writeExternalBlock(locations, cases);
    if (look_.includeFileInformation)
        writeFileInfoHeader();
    if (frame_)
        writeFrame();

    // The blocks are gathered before any is written, since the progress needs the weights of all
    // of them and an export without points must be refused. The order is by case first, then by
    // location.
    std::vector<std::pair<std::string, Geometries>> blocks;
    const auto aliases = findAliases(settings_);
    for (const std::string& caseName : cases)
        for (GeometricZAQObject* location : locations) {
            const auto alias = aliases.find(location);
            const std::string name = alias == aliases.end() ? location->getName() : alias->second;
            const Geometries geometries = getGeometriesInCase(*location, caseName, cases);
            // The case is added to the name when only part of the location lies in it or when
            // another location has the same name. An Inlet with parts in cases A and B becomes
            // "Inlet in A" and "Inlet in B"; one that lies wholly in A stays Inlet. The comparison
            // uses the location's own name even if an alias is shown.
            const bool tellsCase = geometries.size() < location->getGeometry().size() ||
                                   std::ranges::count(locations, location->getName(), &ZAQObject::getName) > 1;
            if (!geometries.empty())
                blocks.emplace_back(tellsCase ? name + " in " + caseName : name, geometries);
        }
    if (blocks.empty())
        refuseExport(UserMsg("The locations have no points to export."));

    ProgressTracker progress(UserMsg("Export"), false);
    // The weight is an estimate from the first geometry alone. front() is valid because empty
    // lists never enter blocks, and the added 1 gives a block without vertices some weight.
    for (size_t i = 0; i < blocks.size(); ++i)
        progress.add(std::to_string(i), static_cast<float>(blocks[i].second.front()->getNumVertices() + 1), 0);
    for (size_t i = 0; i < blocks.size(); ++i) {
        progress.start(std::to_string(i));
        if (look_.includeHeader)
            writeHeader(blocks[i].first);
        writeBlock(blocks[i].second);
    }
    // writeRows collects this flag over all blocks, so the warning comes at most once.
    if (look_.kind == Kind::profile && hasSkippedVertices_)
        warnOfExport(UserMsg("One or more nodes have an undefined variable value and have been omitted in the profile "
                             "file.\nTo include these nodes select 'Include Nodes with Undefined Variable' in the "
                             "Export->Formatting\ntab and specify a Null Token of 0."));
}

void DataPointWriter::makeColumns(const Names& variables) {
    // The order here is the order of the columns. A generic export of Pressure with node numbers
    // and geometry gets Node Number, X, Y, Z, Pressure.
    Names names = look_.kind == Kind::profile ? look_.spatialVariables : Names();
    if (look_.exportNodeNumbers)
        names.push_back("Node Number");
    if (look_.exportGeometry)
        names.insert(names.end(), {"X", "Y", "Z"});
    names.insert(names.end(), variables.begin(), variables.end());
    // Blank names are dropped before the test for an empty list, so a selection of blanks alone
    // counts as nothing chosen.
    std::erase(names, "");
    if (names.empty())
        refuseExport(UserMsg("Neither variables nor coordinates are chosen for the export."));

    const ExportUnits units(settings_);
    const bool isLoad = look_.kind == Kind::external;
    // Without a frame the option stays empty. External data takes its variable type from the load
    // settings, the other kinds from the export settings.
    const ExportColumn::Options options{isLoad ? getTypeOfLoads(settings_) : getExportVariableType(settings_),
                                        frame_ ? std::optional(frame_->getFrame()) : std::nullopt,
                                        look_.vectorDisplayScalar};
    for (const std::string& name : names)
        if (columns_.emplace_back(name, units, options).isVector() && look_.kind == Kind::external)
            refuseExport(UserMsg("Variable '%1' should be a  scalar-variable").arg(name));
}

void DataPointWriter::writeExternalBlock(const std::vector<GeometricZAQObject*>& locations, const Names& cases) {
    // With several cases the export goes on after the warning, but with the geometries of the
    // first case only.
    if (cases.size() > 1)
        warnOfExport(UserMsg("Exporting data to '%1' format is not supported where multiple cases are loaded.\nWhen "
                             "multiple cases are loaded only data relating to the first case (%2) will be written\n")
                         .arg("External Data")
                         .arg(OpenCases::getCasePath(cases.front())));
    // All locations are joined into one block, so node numbers run on from one location to the
    // next and the titles appear once.
    Geometries geometries;
    for (GeometricZAQObject* location : locations)
        std::ranges::copy(getGeometriesInCase(*location, cases.front(), cases), std::back_inserter(geometries));
    if (geometries.empty())
        refuseExport(UserMsg("The locations have no points to export."));
    // Other programs count the heat that enters the wall.
    const std::string fileType = TROVDI::getFileType(OpenCases::getFileForCase(cases.front()));
    // The sign belongs to the column, so it must be turned before writeBlock reads any values.
    // Only a column named exactly Heat Flow is affected, and only for these two file types.
    for (ExportColumn& column : columns_)
        if (column.getName() == "Heat Flow" && (fileType == "DRELIN" || fileType == "TROV5"))
            column.negate();
    writeBlock(geometries);
}

// --- Headers

void DataPointWriter::writeFileInfoHeader() {
    file_.write("##\n## Lumora Generic Export\n##\n## TROV-18.2\n##\n## Generated on: " + cTime().output() +
                "\n##\n## Generated from case(s): " +
                StringUtilities::vectorToString(OpenCases::getCurrentCaseList(), ',') + "\n##\n");
}

void DataPointWriter::writeFrame() {
    std::string text = "[CoordFrame]\n" + frame_->getName() + "\n";
    // The inner brackets are needed: they make a std::string of the right side first, whereas
    // parameter + " = " would add two pointers and not compile. Point parameters may come out as
    // evaluated numbers, see writeFixed.
    for (const char* parameter : {"Option", "Coord Frame Type", "Origin Point", "Axis 3 Point", "Plane 13 Point"})
        text += parameter + (" = " + writeFixed(*frame_, parameter)) + "\n";
    file_.write(text + "Reference Coord Frame = Coord 0\n");
}

// The leading line break sets the block apart from what was written before. The frame is only
// named here; its definition stands once at the top, from writeFrame.
void DataPointWriter::writeHeader(const std::string& name) {
    std::string text = "\n[Name]\n" + name + "\n\n";
    if (frame_)
        text += "[Reference CoordFrame]\n" + frame_->getName() + "\n\n";
    Names fields;
    std::ranges::transform(look_.spatialVariables, std::back_inserter(fields), asSpatialField);
    if (!fields.empty())
        text += "[Spatial Fields]\n" + StringUtilities::vectorToString(fields, ", ") + "\n\n";
    file_.write(text);
}

void DataPointWriter::writeVariableHeader(const Columns& columns) {
    Names titles;
    for (const ExportColumn* column : columns) {
        // The plain title is kept apart because both lookups need it without units. X in metres
        // becomes "x [ m ]" in a profile, where X is a spatial variable, but "X [ m ] (X
        // Coordinate)" in external data, which has the quantity appended.
        const std::string& plain = column->getTitle();
        std::string title = std::ranges::count(look_.spatialVariables, plain) > 0 ? asSpatialField(plain) : plain;
        if (!column->getUnits().empty())
            title += " [ " + column->getUnits() + " ]";
        if (look_.kind == Kind::external && externalQuantities.contains(plain))
            title += " (" + externalQuantities.at(plain) + ")";
        titles.push_back(title);
    }
    file_.write("[Data]\n" + StringUtilities::vectorToString(titles, look_.separator) + "\n");
}

// --- Values

void DataPointWriter::writeBlock(const Geometries& geometries) {
    ProgressTracker progress(UserMsg("Export"), false);
    // Each geometry weighs 1 and the connectivity 0.3 for each geometry, so ten geometries with
    // faces weigh 10 and 3.
    for (size_t i = 0; i < geometries.size(); ++i)
        progress.add(std::to_string(i), 1, 0);
    progress.add("Connectivity", look_.exportConnectivity ? 0.3f * static_cast<float>(geometries.size()) : 0, 0);

    // The choice is made once for the whole block, so that the titles and the rows of all its
    // geometries have the same columns.
    const Columns columns = findPresentColumns(geometries);
    if (look_.includeHeader || look_.kind == Kind::external)
        writeVariableHeader(columns);
    // The running count is the number of the next geometry's first node: after geometries with 100
    // and 50 rows, the third begins at 150.
    size_t rows = 0;
    for (size_t i = 0; i < geometries.size(); ++i) {
        progress.start(std::to_string(i));
        rows += writeRows(*geometries[i], columns, rows);
    }
    progress.start("Connectivity");
    if (look_.exportConnectivity)
        writeConnectivity(geometries);
}

// Makes all variables on the way, so that none is made while the values of another are held.
DataPointWriter::Columns DataPointWriter::findPresentColumns(const Geometries& geometries) const {
    Columns present;
    Names omitted;
    for (const ExportColumn& column : columns_) {
        // A node number is counted from the rows and not read from the geometry, so it is present
        // everywhere.
        const auto hasIt = [&](Geometry* geometry) { return column.isNodeNumber() || column.read(*geometry).exist(); };
        const auto count = static_cast<size_t>(std::ranges::count_if(geometries, hasIt));
        // With null data one geometry that has the variable is enough, since the others are filled
        // with the null token. Without it all must have it: a variable present in two of three
        // geometries is left out, as it could otherwise cost the third all its rows.
        if (look_.exportNullData ? count > 0 : count == geometries.size())
            present.push_back(&column);
        else
            omitted.push_back(column.getName());
    }
    if (!omitted.empty())
        warnOfExport(UserMsg(look_.exportNullData ? "The following variables are not present in the geometry and will "
                                                    "be omitted from the exported data:\n%1"
                                                  : "The following variables are not present in all of the geometry "
                                                    "and will be omitted from the exported data:\n%1")
                         .arg(StringUtilities::vectorToString(omitted, ',')));
    return present;
}

size_t DataPointWriter::writeRows(Geometry& geometry, const Columns& columns, size_t firstNode) {
    // The values are read once for each column ahead of the rows. The node number gets an empty
    // placeholder, so that values[c] always belongs to columns[c].
    std::vector<ExportColumn::Values> values;
    for (const ExportColumn* column : columns)
        values.push_back(column->isNodeNumber() ? ExportColumn::Values() : column->read(geometry));
    // The numbers read here are thrown away; only whether each column has a value at the vertex
    // matters.
    const auto isComplete = [&](size_t vertex) {
        TripletD numbers;
        for (size_t c = 0; c < columns.size(); ++c)
            if (!columns[c]->isNodeNumber() && !values[c].get(vertex, numbers))
                return false;
        return true;
    };

    const size_t vertices = geometry.getVertices().size();
    // Faces and lines refer to vertices by position, so leaving out a row would shift all later
    // references. With connectivity on, undefined values are therefore written as null tokens even
    // if null data is off.
    const bool takesAll = look_.exportNullData || look_.exportConnectivity;
    std::vector<uint32_t> chosen;
    // When all vertices are taken the condition fails at once, and chosen stays empty and unused.
    for (size_t vertex = 0; !takesAll && vertex < vertices; ++vertex)
        if (isComplete(vertex))
            chosen.push_back(static_cast<uint32_t>(vertex));
    const size_t rows = takesAll ? vertices : chosen.size();
    hasSkippedVertices_ |= rows < vertices;

    file_.writeItems(rows, [&](std::string& text, size_t row) {
        for (size_t c = 0; c < columns.size(); ++c) {
            if (c > 0)
                text += look_.separator;
            // The number counts written rows, not vertices. If vertices 0, 2 and 3 are chosen and
            // firstNode is 10, they are numbered 10, 11 and 12, while their values are still
            // looked up by vertex.
            if (columns[c]->isNodeNumber())
                addInteger(text, static_cast<long long>(firstNode + row));
            else
                addValue(text, *columns[c], values[c], takesAll ? row : chosen[row]);
        }
        text += '\n';
    });
    return rows;
}

void DataPointWriter::addValue(std::string& text, const ExportColumn& column, const ExportColumn::Values& values,
                               size_t vertex) const {
    TripletD numbers;
    const bool isKnown = values.get(vertex, numbers);
    // The width is taken from the column and not from the values, so an unknown vector keeps its
    // shape: with brackets (), separator ; and token null, a width of 3 gives (null;null;null).
    // Scalars get no brackets.
    const size_t width = column.getWidth();
    if (width > 1)
        text += look_.opening;
    for (size_t i = 0; i < width; ++i) {
        if (i > 0)
            text += look_.separator;
        if (isKnown)
            numbers_.add(text, numbers[i]);
        else
            text += look_.nullToken;
    }
    if (width > 1)
        text += look_.closing;
}

// --- Faces and lines

void DataPointWriter::writeConnectivity(const Geometries& geometries) {
    // Calls write(geometry, number of its first node) for those that have such parts, below the section's heading.
    const auto writeSection = [&](const char* heading, auto hasParts, auto write) {
        // The heading appears once for the block, and not at all if no geometry has such parts.
        if (std::ranges::any_of(geometries, hasParts))
            file_.write(heading);
        size_t firstNode = 0;
        for (const Geometry* geometry : geometries) {
            if (hasParts(geometry))
                write(*geometry, firstNode);
            // The count also advances past geometries without such parts, because their rows are
            // in the data. With 100, 20 and 50 vertices and no faces in the second, the faces of
            // the third start from 120. This matches writeRows, which writes all vertices when
            // connectivity is on.
            firstNode += geometry->getVertices().size();
        }
    };
    const auto hasFaces = [](const Geometry* geometry) { return geometry->getNumFaces() > 0; };
    // Lines are written only for geometries without faces, so none appears in both sections.
    const auto hasLines = [&](const Geometry* geometry) {
        return look_.exportGeometry && !hasFaces(geometry) && !geometry->getLines().empty();
    };
    writeSection("\n[Faces]\n", hasFaces, [&](const Geometry& geometry, size_t firstNode) {
        // Each set gives one line of text per face. The line break after the loop leaves a blank
        // line behind each geometry.
        for (const ShapeSet* set : geometry.getFaceSets())
            file_.writeItems(set->size(),
                             [&](std::string& text, size_t i) { addNodes(text, set->getVertices(i), firstNode); });
        file_.write("\n");
    });
    writeSection("\n[Lines]\n", hasLines, [&](const Geometry& geometry, size_t firstNode) {
        // The list holds pairs of end points: 4, 7, 7, 9 makes two lines, 4 to 7 and 7 to 9. With
        // firstNode 100 they are written as 104, 107 and 107, 109.
        const IntYOLVector& ends = geometry.getLines();
        file_.writeItems(ends.size() / 2, [&](std::string& text, size_t i) {
            addNodes(text, std::array{ends[2 * i], ends[2 * i + 1]}, firstNode);
        });
    });
}

void DataPointWriter::addNodes(std::string& text, std::span<const int> vertices, size_t firstNode) const {
    for (size_t i = 0; i < vertices.size(); ++i) {
        // Vertices count from 0 within their geometry; adding firstNode gives the number within
        // the block. The cast keeps the sum in signed arithmetic.
        addInteger(text, static_cast<long long>(firstNode) + vertices[i]);
        // The separator stands between nodes and a line break after the last. The string_view
        // gives both branches one type without copying the separator.
        text += i + 1 < vertices.size() ? std::string_view(look_.separator) : "\n";
    }
}

} // namespace yol
