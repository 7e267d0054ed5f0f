/*
 * Writes a results file for gas that flows along a heated wall, then two descriptions of that wall
 * for a structural solver. The fields are linear in place, so forces and heat over the wall can be
 * worked out by hand. makeChannel builds the mesh; for each step writeFields samples the small
 * functions at the top, and writePlateFlows sums the same functions over the wall, so both results
 * agree. PlateModel lays a separate grid over the same rectangle and prints it in two formats.
 */
#include "io/samples/BlockMesh.h"
#include "io/samples/Cases.h"
#include "io/samples/ElementFaces.h"
#include "io/samples/Flows.h"
#include "io/samples/ResultsWriter.h"
#include "io/samples/Variables.h"
#include "yol/Utilities/FileContents.h"

#include <algorithm>
#include <cmath>
#include <cstdio>
#include <filesystem>

namespace resultswriter {

namespace {

constexpr double length = 0.2, width = 0.1, height = 0.02;
constexpr int32_t lastStep = 3;
constexpr double overheat = 50; // of the wall against the gas beside it

// At step 2 and x = 0.1 this is 2 (100 + 50) = 300 Pa. The mean over the plate is 150 Pa times the
// step, which makes 3 N times the step on 0.02 m^2.
double pressure(const Position& p, int32_t step) {
    return step * (100 + 500 * p[0]);
}
double shear(const Position& p) {
    return 2 + 10 * p[1];
}
double temperature(const Position& p, int32_t step) {
    return 350 + 10 * step + 100 * p[0];
}
// Times overheat this is the heat flux: 50 (20 + 100 y) = 1000 + 5000 y, on average 1250 W/m^2, so
// 25 W on 0.02 m^2.
double filmCoefficient(const Position& p) {
    return 20 + 100 * p[1];
}

Model makeChannel(int64_t cells) {
    BlockMesh mesh;
    // One layer of cells in z and twice as many along x as along y make 2 across^2 cells: 800 give
    // across = 20 and a mesh of 40 x 20. The bound keeps one cell across for very small requests.
    const auto across = std::max(1, static_cast<int>(std::sqrt(static_cast<double>(cells) / 2)));
    mesh.cells = {2 * across, across, 1};
    mesh.position = [](double i, double j, double k) { return Position{length * i, width * j, height * k}; };
    mesh.surface = [](BlockMesh::Side side, int, int, int) {
        // Indexed by side: the low and high end of i, then of j, then of k. So the plate is the
        // side at k = 0, where z = 0, and three sides share one surface.
        constexpr const char* names[] = {"inlet", "outlet", "sides", "sides", "plate", "sides"};
        return names[side];
    };
    Model model;
    model.zones = {mesh.makeZone("Channel", {"gas"})};
    model.boundaries = {{"Inlet", "Channel", "INLET", {"inlet"}},
                        {"Outlet", "Channel", "OUTLET", {"outlet"}},
                        {"Plate", "Channel", "WALL", {"plate"}},
                        {"Sides", "Channel", "SYMMETRY", {"sides"}}};
    return model;
}

void writeFields(ResultsWriter& results, int32_t step) {
    const auto write = [&](const Variable& variable, const std::function<double(const Position&)>& value) {
        results.write(variable, 0, step, [&](const Position& p) { return static_cast<float>(value(p)); });
    };
    write(variables::pressure, [&](const Position& p) { return pressure(p, step); });
    // The dynamic pressure, 0.5 x 1 x (4^2 + 3^2) = 12.5 Pa, which has to fit the constant
    // velocity and density written below.
    write(variables::totalPressure, [&](const Position& p) { return pressure(p, step) + 12.5; });
    write(variables::temperature, [&](const Position& p) { return temperature(p, step); });
    write(variables::totalTemperature, [&](const Position& p) { return temperature(p, step) + 1; });
    // The four exponents belong to mass, length, time and temperature: W/m^2/K is kg s^-3 K^-1.
    write({{"Wall Heat Transfer Coefficient", 1, "Heat Transfer Coefficient", {1, 0, -3, -1}}, true}, filmCoefficient);
    write({{"Wall Adjacent Temperature", 1, "Temperature", {0, 0, 0, 1}}, true},
          [&](const Position& p) { return temperature(p, step) - overheat; });
    results.write(variables::wallShear, 0, step, [](const Position& p) { return Position{shear(p), 0, 0}; });
    results.writeConstant(variables::velocity, 0, step, {4, 3, 0});
    results.writeConstant(variables::density, 0, step, {1});
}

// Momentum and heat that enter the gas at each corner of the plate's faces.
void writePlateFlows(ResultsWriter& results, int32_t step) {
    const Zone& zone = results.model().zones[0];
    // makeChannel must give a surface this name, as the result is dereferenced at once.
    const auto plate = std::ranges::find(zone.surfaces, "plate", &Surface::name);
    const ElementFinder finder(zone);
    // All faces are equal rectangles, and each corner gets a quarter of its face. For linear
    // fields the sum over the corners is the exact integral, apart from rounding.
    const double area = length * width / static_cast<double>(4 * plate->faces.size());
    std::vector<float> momentum, heat;
    for (const Surface::Face& face : plate->faces)
        for (const int32_t vertex : finder.faceVertices(face)) {
            const Position& p = zone.vertices[vertex - 1];
            // What the gas receives is opposite to the force on the plate: the wall holds it back
            // along x and pushes it up along z, in sum (-0.05, 0, 3 step) N.
            for (const double stress : {-shear(p), 0.0, pressure(p, step)})
                momentum.push_back(static_cast<float>(stress * area));
            heat.push_back(static_cast<float>(filmCoefficient(p) * overheat * area));
        }
    // Face sets are numbered like the zone's surfaces, from 1, so the flows land beside the faces
    // they belong to. Each face has 4 corners, hence 12 components of momentum and 4 values of
    // heat.
    const std::string place = "ZN1/FS" + std::to_string(plate - zone.surfaces.begin() + 1);
    results.file().write({"G/FLOWS/MOM", place, step}, momentum, 12);
    results.file().write({"G/QFLOW", place, step}, heat, 4);
}

// --- The structural solver's model of the plate, in mm: its first column of cells is cut into triangles.

class PlateModel {
  public:
    // Node lines lie half a cell apart, so n cells need 2 n + 1 of them. Each row gets two
    // triangles and columns - 1 quadrilaterals: 5 columns and 2 rows make 12 elements on 11 x 5
    // nodes.
    PlateModel(int columns, int rows) : columns_(2 * columns + 1), rows_(2 * rows + 1) {
        for (int j = 0; j < 2 * rows; j += 2) {
            // A triangle repeats its third corner as the fourth, so that every element has eight
            // nodes; the middle between these two is then that same node.
            addElement({{0, j}, {2, j}, {2, j + 2}, {2, j + 2}});
            addElement({{0, j}, {2, j + 2}, {0, j + 2}, {0, j + 2}});
            for (int i = 2; i < 2 * columns; i += 2)
                addElement({{i, j}, {i + 2, j}, {i + 2, j + 2}, {i, j + 2}});
        }
    }

    std::string toArchive() const {
        std::string text = "/PREP7\nET,1,154\nKEYOPT,1,11,2\nNBLOCK,6,SOLID\n(3i9,6e21.13e3)\n";
        addNodes(text, "%9d        0        0%21.13E%21.13E%21.13E\n");
        text += "N,R5.3,LOC,       -1,\nEBLOCK,19,SOLID\n(19i9)\n";
        for (size_t e = 0; e < elements_.size(); ++e) {
            // These 11 fields and the 8 nodes fill the 19 columns announced above. The ninth field
            // is the number of nodes, the last one the element's number.
            for (const int field : {1, 1, 1, 1, 0, 0, 0, 0, 8, 0, static_cast<int>(e) + 1})
                print(text, "%9d", field);
            for (const int node : elements_[e])
                print(text, "%9d", node);
            text += '\n';
        }
        return text + "       -1\n";
    }

    std::string toXml() const {
        std::string text = "<SimulationExternalLoads><SimulationExternalLoad>\n"
                           "<Source><FieldData><Location>Plate</Location></FieldData></Source>\n"
                           "<Target><FEModel><Units><Unit><Name>mm</Name></Unit></Units><MeshData><Mesh>\n";
        print(text, "<Nodes number=\"%d\"><Qualifier>Identifier, X, Y, Z</Qualifier><Data>\n", columns_ * rows_);
        addNodes(text, "%d, %.9g, %.9g, %.9g\n");
        print(text, "</Data></Nodes>\n<Elements number=\"%zu\"><Data>\n", elements_.size());
        for (size_t e = 0; e < elements_.size(); ++e) {
            // The word "shell" ties the element to the ElementDetails with this id further down,
            // so both must stay equal.
            print(text, "shell, %zu", e + 1);
            for (const int node : elements_[e])
                print(text, ", %d", node);
            text += '\n';
        }
        return text + "</Data></Elements>\n<Metadata><ElementDetails id=\"shell\"><NativeType>152</NativeType>"
                      "<NodeOrder>I, J, K, L, M, N, O, P</NodeOrder></ElementDetails></Metadata>\n"
                      "</Mesh></MeshData></FEModel></Target>\n</SimulationExternalLoad></SimulationExternalLoads>\n";
    }

  private:
    // A float holds every whole number only up to 16777216; it would round this one to 20000000.
    static constexpr int firstNode = 20000001; // more than a float can count

    template <class... Values>
    static void print(std::string& text, const char* format, Values... values) {
        // Each piece must stay shorter than this buffer, because snprintf returns the full length
        // even when it cuts the text. The longest, a node line of the archive, takes 91
        // characters.
        char line[128];
        text.append(line, std::snprintf(line, sizeof line, format, values...));
    }

    // Corners, then the middles of the sides; places count half cells.
    void addElement(const std::vector<std::array<int, 2>>& corners) {
        std::array<int, 8>& nodes = elements_.emplace_back();
        for (size_t c = 0; c < 4; ++c) {
            // With columns_ = 11 the cell from (2, 0) to (4, 2) has the corners 20000003,
            // 20000005, 20000027 and 20000025, and the middles 20000004, 20000016, 20000026 and
            // 20000014. Corners have even places, so halving their sums is exact.
            const auto &here = corners[c], &next = corners[(c + 1) % 4];
            nodes[c] = firstNode + here[0] + columns_ * here[1];
            nodes[c + 4] = firstNode + (here[0] + next[0]) / 2 + columns_ * ((here[1] + next[1]) / 2);
        }
    }

    // The format must take an int and three doubles. Nodes run along x first, by the same formula
    // as in addElement, and also cover the centres of quadrilaterals, which no element uses.
    void addNodes(std::string& text, const char* format) const {
        for (int j = 0; j < rows_; ++j)
            for (int i = 0; i < columns_; ++i)
                print(text, format, firstNode + i + columns_ * j, 1000 * length * i / (columns_ - 1),
                      1000 * width * j / (rows_ - 1), 0.0);
    }

    int columns_, rows_; // of nodes
    std::vector<std::array<int, 8>> elements_;
};

} // namespace

std::string writeHeatedPlate(const std::string& fileName, int64_t cells) {
    ResultsWriter results(fileName, makeChannel(cells));
    results.setSetting("Run Type", "Transient");
    for (int32_t step = 1; step <= lastStep; ++step) {
        writeFields(results, step);
        writePlateFlows(results, step);
        results.addTimestep({step, step * 0.5, step});
    }
    results.close();

    // rows (2 rows + 2) elements are about a third of the channel's cells: for 800 cells, 11 rows
    // and 23 columns make 264.
    const auto rows = std::max(2, static_cast<int>(std::sqrt(static_cast<double>(cells) / 6)));
    const PlateModel model(2 * rows + 1, rows);
    yol::replaceFileContents(std::filesystem::path(fileName).replace_extension(".cdb"), model.toArchive());
    yol::replaceFileContents(std::filesystem::path(fileName).replace_extension(".xml"), model.toXml());
    // The numbers in this text are typed in, not computed, so they must change together with the
    // constants and functions above.
    return "Heated plate: the wall \"Plate\" of 0.2 m x 0.1 m at z = 0, below \"Channel\"; steps n = 1 to 3, 0.5 s "
           "each.\n"
           "Pressure = n (100 + 500 x) Pa, Wall Shear = (2 + 10 y, 0, 0) Pa: force on Plate (0.05, 0, -3 n) N.\n"
           "Temperature = 350 + 10 n + 100 x K, Wall Adjacent Temperature 50 K less, Wall Heat Transfer Coefficient =\n"
           "20 + 100 y W/m^2/K, Heat Flux = 1000 + 5000 y W/m^2: 25 W enter the gas.\n"
           "Velocity = (4, 3, 0) m/s; Total Pressure is 12.5 Pa, Total Temperature 1 K above the static value.\n"
           "Beside the file: a coarser model of the plate in mm, with triangles and midside nodes, as .cdb (element\n"
           "type 154) and as .xml (152). Elements count from 1, nodes from 20000001.\n";
}

} // namespace resultswriter
