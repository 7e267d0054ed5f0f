/*
 * Turns an exported text or an STL file into one Geometry. For text, each chosen section takes the
 * same steps in order: columns to base units, then out of the section's own frame, then into
 * vertices, faces, lines and values. Faces and values gather in two maps across sections and
 * become face sets and variables after the last one, when the number of vertices is final. For
 * STL, the bytes are tried as binary, then as text, and the scaled corners are merged into shared
 * vertices.
 */
#include "Corvane/src/objects/SurfaceFiles.h"

#include "Corvane/src/objects/MeasuredUnits.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeometricZAQ/CoordinateFrameZAQObject.h"
#include "yol/Geometry/EveryTimestep.h"
#include "yol/Geometry/Geometry.h"
#include "yol/System/YOLFile.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/InputFile.h"
#include "yol/Utilities/NameParseUtilities.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/TextFields.h"
#include "yol/ZAQAPI/ParameterValues.h"
#include "yol/ZAQCore/EngineUnitSystemHandler.h"

#include <cstring>
#include <fstream>
#include <numeric>
#include <set>

namespace yol {

namespace {

[[noreturn]] void refuse(const std::string& fileName, const UserMsg& reason,
                         const CodePlace& place = CodePlace::current()) {
    throw data::error(UserMsg("'%1': %2").arg(fileName).arg(reason), place);
}

// --- Exported text

bool isCoordinate(const std::string& name, size_t& axis) {
    constexpr std::string_view axes = "xyz";
    // A longer or unknown name leaves `axis` at npos, so the comparison below covers both cases:
    // "Y" gives 1, "w" and "xy" fail.
    axis = name.size() == 1 ? axes.find(static_cast<char>(std::tolower(name[0]))) : std::string_view::npos;
    return axis < 3;
}

void addVertices(Geometry& geometry, const CSVParser::Section& section, const std::string& fileName) {
    const std::vector<double>* coordinates[3] = {};
    for (const CSVParser::Column& column : section.columns)
        if (size_t axis = 0; isCoordinate(column.name, axis) && !coordinates[axis]) {
            column.requireNumbers();
            coordinates[axis] = &column.values;
        }
    if (!coordinates[0] || !coordinates[1] || !coordinates[2])
        refuse(fileName, UserMsg("it has no columns X, Y and Z."));
    for (size_t i = 0; i < section.getNumRows(); ++i) {
        const auto coordinate = [&](size_t axis) { return static_cast<float>((*coordinates[axis])[i]); };
        const Triplet point(coordinate(0), coordinate(1), coordinate(2));
        if (point.hasInvalidComponent())
            throw data::error(UserMsg("'%1', line %2: a coordinate of point %3 is missing.")
                                  .arg(fileName)
                                  .arg(section.lineNumbers[i])
                                  .arg(i));
        geometry.getVertices().push_back(point);
    }
}

using Frame = CoordinateFrameZAQObject::Frame;

Frame readFrame(const CSVParser::Section& section, const std::string& fileName) {
    Triplet points[3];
    constexpr const char* names[] = {"Origin Point", "Axis 3 Point", "Plane 13 Point"};
    for (int i = 0; i < 3; ++i) {
        const auto text = section.frame.find(names[i]);
        const Names items = text == section.frame.end() ? Names() : splitListValue(text->second);
        // A missing entry gives an empty list, for which the loop reads nothing and the test below
        // refuses. The numbers may carry units of their own; in base units they fit the columns,
        // which convertColumn has already changed.
        for (size_t axis = 0; axis < 3 && items.size() == 3; ++axis)
            points[i][axis] = static_cast<float>(Quantity(items[axis]).convertToBase().getVal());
        if (items.size() != 3 || points[i].hasInvalidComponent())
            refuse(fileName, UserMsg("its coordinate frame has no '%1' of three numbers.").arg(names[i]));
    }
    return Frame::make(fileName, points[0], points[1], points[2]);
}

// To base units.
void convertColumn(CSVParser::Column& column, const std::string& fileName) {
    column.checkNumbers();
    size_t axis = 0;
    const bool isPlace = isCoordinate(column.name, axis); // which takes units that hold
    if (isPlace ? !column.hasUnits() : !settleUnits(column))
        column.units.clear();
    // The conversion works on floats, so the values come back with about seven digits although the
    // column holds doubles.
    std::vector<float> values(column.values.begin(), column.values.end());
    column.units = EngineUnitSystemHandler::instance()->convertToBase(column.name, column.units, values);
    column.values.assign(values.begin(), values.end());
    const std::string length = UnitsConverter::instance().getBaseUnitsFromQuant("Length");
    if (isPlace && !column.units.empty() && column.units != length)
        refuse(fileName, UserMsg("%1 is no length: its units are '%2'.").arg(column.name).arg(column.units));
}

// What was written along the axes of a frame comes back to the global ones: places, and vectors whose three components
// "Velocity u", "Velocity v" and "Velocity w" are there.
void leaveFrame(CSVParser::Section& section, const std::string& fileName) {
    if (section.frame.empty())
        return;
    const Frame frame = readFrame(section, fileName);
    // Turns a whole triple or nothing: if one name is missing, the columns found stay as they
    // were. A row with an undefined component stays, too, as the result needs all three.
    const auto turn = [&](const std::array<std::string, 3>& names, const Triplet& origin) {
        std::vector<double>* components[3];
        for (int i = 0; i < 3; ++i) {
            const auto found = std::ranges::find(section.columns, names[i], &CSVParser::Column::name);
            if (found == section.columns.end())
                return;
            components[i] = &found->values;
        }
        for (size_t row = 0; row < section.getNumRows(); ++row) {
            const auto component = [&](size_t axis) { return static_cast<float>((*components[axis])[row]); };
            const Triplet written(component(0), component(1), component(2));
            if (written.hasInvalidComponent())
                continue;
            // With the origin at (1, 0, 0) and the first axis along (0, 1, 0), a written (2, 0, 0)
            // becomes (1, 2, 0).
            const Triplet global =
                origin + frame.axes[0] * written[0] + frame.axes[1] * written[1] + frame.axes[2] * written[2];
            for (int i = 0; i < 3; ++i)
                (*components[i])[row] = global[i];
        }
    };
    turn({"X", "Y", "Z"}, frame.origin);
    turn({"x", "y", "z"}, frame.origin);
    for (const CSVParser::Column& column : section.columns)
        if (column.name.ends_with(" u")) {
            // The space stays in the stem: "Velocity u" gives "Velocity ". A vector has a
            // direction but no place, so it is turned with a zero origin.
            const std::string vector = column.name.substr(0, column.name.size() - 1);
            turn({vector + "u", vector + "v", vector + "w"}, Triplet(0, 0, 0));
        }
}

// "p/p0" becomes "p p0", and the next column that would be called so "p p0 2".
std::string findFreeName(const std::string& column, std::set<std::string>& taken) {
    const std::string legal = NameParseUtilities::makeLegalName(column);
    std::string name = legal;
    for (int copy = 2; !taken.insert(name).second; ++copy)
        name = legal + " " + std::to_string(copy);
    return name;
}

using FaceLists = std::map<size_t, std::vector<int>>; // by number of corners

void addFaces(FaceLists& faces, const CSVParser::Section& section, int firstVertex, const std::string& fileName) {
    for (const std::vector<int>& face : section.faces) {
        // Repeated corners count once: 4, 5, 5, 4 has two and is refused. What passes has at least
        // three entries, as the cutting below needs.
        if (std::set<int>(face.begin(), face.end()).size() < 3)
            refuse(fileName, UserMsg("a face has less than three different corners."));
        const size_t corners = face.size() <= 6 ? face.size() : 3;
        const auto add = [&](std::initializer_list<int> nodes) {
            for (const int node : nodes)
                faces[corners].push_back(firstVertex + node);
        };
        // Faces of up to six corners stay whole. Seven corners 0 to 6 become the triangles 0 1 2,
        // 0 2 3, 0 3 4, 0 4 5 and 0 5 6, which keep the direction of the face. This test must
        // agree with the one that chooses `corners`.
        if (face.size() <= 6)
            for (const int node : face)
                add({node});
        else
            for (size_t i = 2; i < face.size(); ++i)
                add({face[0], face[i - 1], face[i]});
    }
}

void setFaces(Geometry& geometry, const FaceLists& faces) {
    constexpr struct {
        size_t corners;
        const char* name;
        ShapeType type;
    } kinds[] = {{3, "TRI", ShapeType::Triangle},
                 {4, "QUAD", ShapeType::Quadrilateral},
                 {5, "PENTAGON", ShapeType::Pentagon},
                 {6, "HEXAGON", ShapeType::Hexagon}};
    for (const auto& kind : kinds)
        if (const auto found = faces.find(kind.corners); found != faces.end())
            std::ranges::copy(
                found->second,
                geometry.addFaceSet(kind.name, kind.type, found->second.size() / kind.corners)->vertices());
}

// --- STL

constexpr size_t binaryHeader = 80, binaryTriangle = 50;

// Binary files tell their size; a text may begin with the same word "solid" as some binary ones.
bool readBinary(std::ifstream& file, std::uint64_t size, std::vector<Triplet>& corners) {
    std::uint32_t count = 0;
    file.seekg(binaryHeader);
    // Two triangles need exactly 80 + 4 + 2 * 50 = 184 bytes. The product is taken in 64 bits,
    // since text read as a count may give a number that would wrap in 32. Memory is reserved after
    // this test, for a count that the size confirms.
    if (!file.read(reinterpret_cast<char*>(&count), sizeof count) ||
        size != binaryHeader + sizeof count + std::uint64_t(count) * binaryTriangle)
        return false;
    char triangle[binaryTriangle];
    corners.reserve(std::size_t(count) * 3);
    for (std::uint32_t i = 0; i < count && file.read(triangle, sizeof triangle); ++i) {
        float numbers[12]; // the normal, then the corners
        // The twelve floats fill 48 of the 50 bytes; the last two are not used.
        std::memcpy(numbers, triangle, sizeof numbers);
        for (int c = 3; c < 12; c += 3)
            corners.emplace_back(numbers[c], numbers[c + 1], numbers[c + 2]);
    }
    return file.good() && std::ranges::none_of(corners, &Triplet::hasInvalidComponent);
}

bool readText(std::ifstream& file, std::vector<Triplet>& corners) {
    // readBinary may have left the stream failed, and seekg does nothing in that state, so
    // clearing comes first.
    file.clear();
    file.seekg(0);
    std::string word, name;
    bool isOpen = false;
    while (file >> word) {
        word = StringUtilities::toLowerCase(word);
        if (word == "solid" || word == "endsolid") {
            isOpen = word == "solid";
            // The rest of the line is a free name, which may hold words such as "vertex" that are
            // no data.
            std::getline(file, name);
        } else if (!isOpen)
            return false;
        else if (word == "vertex") {
            Triplet& corner = corners.emplace_back();
            for (int axis = 0; axis < 3; ++axis)
                if (!(file >> word) || !readTextValue(word, corner[axis]) || !isDefined(corner[axis]))
                    return false;
        }
    }
    // A file that breaks off before "endsolid" fails here, as does one with an incomplete
    // triangle. Empty text passes without corners, and readStlFile refuses that.
    return !isOpen && corners.size() % 3 == 0;
}

// Each triangle brings its own corners: equal ones become one vertex, so that the surface holds together.
GeometryAutoPtr joinTriangles(const std::vector<Triplet>& corners) {
    // Sorting the corner numbers by position brings equal corners side by side, and `vertexOf`
    // notes the vertex of each. With A < B < C < D, the triangles A B C and C B D sort as 0, 1, 4,
    // 2, 3, 5, and `vertexOf` becomes 0, 1, 2, 2, 1, 3. It is read in the old order, so triangles
    // keep their direction.
    std::vector<int> order(corners.size()), vertexOf(corners.size());
    std::iota(order.begin(), order.end(), 0);
    const auto key = [&](int i) { return std::array{corners[i].x(), corners[i].y(), corners[i].z()}; };
    std::ranges::stable_sort(order, {}, key);
    GeometryAutoPtr surface = GeometryAPI::instance()->newGeometry();
    for (size_t i = 0; i < order.size(); ++i) {
        if (i == 0 || !(corners[order[i]] == corners[order[i - 1]]))
            surface->getVertices().push_back(corners[order[i]]);
        vertexOf[order[i]] = surface->getNumVertices() - 1;
    }
    std::ranges::copy(vertexOf, surface->addFaceSet("TRI", ShapeType::Triangle, vertexOf.size() / 3)->vertices());
    return surface;
}

} // namespace

GeometryAutoPtr readDataFile(const std::string& fileName, const std::string& block, const std::string& objectName,
                             std::vector<FileVariable>& variables) {
    CSVParser parser(fileName);
    parser.parse();
    GeometryAutoPtr geometry = GeometryAPI::instance()->newGeometry();
    FaceLists faces;
    std::map<std::string, std::vector<float>> values;
    for (CSVParser::Section section : parser.getSections()) {
        // A single section is read whatever its name, and of several, all that share the chosen
        // name.
        if (!block.empty() && section.name != block && parser.getSections().size() > 1)
            continue;
        const int first = geometry->getNumVertices();
        for (CSVParser::Column& column : section.columns)
            convertColumn(column, fileName);
        leaveFrame(section, fileName);
        addVertices(*geometry, section, fileName);
        addFaces(faces, section, first, fileName);
        // A line through points 4, 5, 6 after 10 earlier vertices becomes the pairs 14 15 and 15
        // 16.
        for (const std::vector<int>& line : section.lines)
            for (size_t i = 1; i < line.size(); ++i)
                geometry->getLines().insert(geometry->getLines().end(), {first + line[i - 1], first + line[i]});
        size_t axis = 0;
        // New for each section: a column that two sections have gets one name and continues one
        // variable, while equal names within a section are told apart by a number.
        std::set<std::string> names;
        for (const CSVParser::Column& column : section.columns) {
            if (isCoordinate(column.name, axis) || column.name == "Node Number")
                continue;
            const std::string name = findFreeName(column.name, names) + " on " + objectName;
            if (!values.contains(name))
                variables.push_back({name, column.units});
            // If 100 points came before without this column and the section brings 50, the first
            // 100 values are undefined and the list ends at 150. A list already complete up to
            // here doesn't change.
            values[name].resize(first, UNDEFINED); // other sections may lack it
            values[name].insert(values[name].end(), column.values.begin(), column.values.end());
        }
    }
    if (geometry->getNumVertices() == 0)
        refuse(fileName, block.empty() ? UserMsg("it holds no points.") : UserMsg("it has no block '%1'.").arg(block));
    setFaces(*geometry, faces);
    for (auto& [name, numbers] : values) {
        // Sections after the last one with this column left the list short; a vertex variable
        // needs a value for each vertex.
        numbers.resize(geometry->getNumVertices(), UNDEFINED);
        auto variable = std::make_unique<ScalarVariable>(std::move(numbers), VarType::Local);
        variable->setName(name);
        variable->setTimestep(everyTimestep);
        geometry->addVariable(std::move(variable), VarLocation::Vertex);
    }
    return geometry;
}

GeometryAutoPtr readStlFile(const std::string& fileName, const std::string& units) {
    std::ifstream file = openInput(fileName);
    if (!file)
        refuse(fileName, UserMsg("the file cannot be opened."));
    std::vector<Triplet> corners;
    if (!readBinary(file, YOLFile::getSize(fileName), corners) && !readText(file, corners))
        refuse(fileName, UserMsg("it is no STL file, or is damaged."));
    if (corners.empty())
        refuse(fileName, UserMsg("it holds no triangles."));
    const UnitsConverter& converter = UnitsConverter::instance();
    // Units of length differ by a factor alone, so converting 1 gives it: 0.001 from millimetres
    // to metres.
    const float scale = converter.convertUnits(units, converter.getBaseUnitsFromQuant("Length"), 1);
    for (Triplet& corner : corners)
        corner *= scale;
    return joinTriangles(corners);
}

} // namespace yol
