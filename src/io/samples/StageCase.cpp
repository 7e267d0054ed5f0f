/*
 * Writes sample results of a stator and a rotor from closed formulas, and returns the answers that
 * a reader of the file should get. A Stage describes the two blade rows; makeModel turns it into
 * zones, boundaries and interfaces, and a ResultsWriter on that model takes the settings, time
 * steps and fields zone by zone. The turbo components follow before the file is closed. The answer
 * texts repeat numbers that follow from the constants and formulas here, so a change to one needs
 * a change to the other.
 */
#include "io/samples/BladeRow.h"
#include "io/samples/Cases.h"
#include "io/samples/ElementFaces.h"
#include "io/samples/Flows.h"
#include "io/samples/ResultsWriter.h"
#include "io/samples/Variables.h"
#include "yol/Utilities/StringUtilities.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace resultswriter {

namespace {

// Goes into the zone settings, the fields and the blade passing period alike, which keeps them
// consistent; the answer texts have the 100 written out.
constexpr double speedOfRotor = 100; // radian / s

// The four numbers are the powers of mass, length, time and temperature: J/(kg K) is m^2 s^-2
// K^-1.
const Variable specificHeat{
    {"Specific Heat Capacity At Constant Pressure", 1, "Specific Heat Capacity", {0, 2, -2, -1}}};

// With isRing each row is meshed all the way round, otherwise as one passage with periodic sides.
// The model and the turbo components must both be made from the same setting.
struct Stage {
    BladeRow stator;
    BladeRow rotor;
    bool isRing = false;
};

// Gas flows along z. The vanes give it swirl, which the blades take out again: 20 kJ of work from each kilogram.
constexpr double swirl = 200; // m^2 / s

// The swirl that leaves the stator is the one that enters the rotor, so the flows agree where the
// rows meet at z = 0. At the hub the gas turns at 200 m/s and the blades at 100 m/s; at the shroud
// it is about 143 against 140 m/s.
Stage turbine() {
    Stage stage;
    stage.stator = {.name = "Stator",
                    .blades = 24,
                    .hub = 1,
                    .shroud = 1.4,
                    .begin = -0.5,
                    .end = 0,
                    .leadingEdge = -0.4,
                    .trailingEdge = -0.1,
                    .thickness = 0.16,
                    .axialSpeed = 120,
                    .outletSwirl = swirl};
    stage.rotor = {.name = "Rotor",
                   .blades = 32,
                   .hub = 1,
                   .shroud = 1.4,
                   .begin = 0,
                   .end = 0.5,
                   .leadingEdge = 0.08,
                   .trailingEdge = 0.3,
                   .thickness = 0.15,
                   .axialSpeed = 120,
                   .inletSwirl = swirl,
                   .angularVelocity = speedOfRotor};
    return stage;
}

// What isn't set here comes from the defaults of BladeRow. The annulus answers need these to give
// 12 passages between the radii 1 m and 2 m. The rotor's blades reach from z = 0.25 to 0.75, which
// the torque in writeWorkingAnnulus depends on.
Stage annulus() {
    Stage stage;
    stage.stator = {.name = "Stator"};
    stage.rotor = {.name = "Rotor", .begin = 0, .end = 1, .leadingEdge = 0.25, .trailingEdge = 0.75};
    return stage;
}

// Adds the zone of a row and its five boundaries. Their names are built from the row's name, and
// makeModel and writeTurboComponents build the same names again, so a changed spelling must be
// changed there too.
void addRow(Model& model, const BladeRow& row, Zone zone, bool turns) {
    const std::string& name = row.name;
    zone.settings = {{"Reference Pressure", "101325 [Pa]"}, {"Rotation Axis", "0 0 0 0 0 1"}};
    if (turns)
        zone.settings.insert(zone.settings.end(),
                             {{"Rotating", "true"},
                              {"Angular Velocity", yol::StringUtilities::toString(speedOfRotor) + " [radian s^-1]"}});
    model.zones.push_back(std::move(zone));
    const auto add = [&](const char* boundary, const char* region, const char* type) {
        model.boundaries.push_back({name + " " + boundary, name, type, {name + " " + region}});
    };
    // The rows face each other at the stator's outlet and the rotor's inlet, so these two are
    // interface sides and only the outer ends are a real inlet and outlet.
    add("Inlet", "inlet", turns ? "INTERFACE" : "INLET");
    add("Outlet", "outlet", turns ? "OUTLET" : "INTERFACE");
    add("Hub", "hub", "WALL");
    add("Shroud", "shroud", "WALL");
    add("Blade", "blade", "WALL");
}

// Joins the two cut sides of a single passage by a rotation about the z axis. The interface finds
// its sides by the boundary names made just above.
void addPeriodicity(Model& model, const std::string& row) {
    for (const char* const side : {"1", "2"})
        model.boundaries.push_back({row + " Periodic " + side, row, "PERIODIC", {row + " periodic " + side}});
    model.interfaces.push_back({row + " Periodic",
                                row + " Periodic 1",
                                row + " Periodic 2",
                                Interface::Kind::rotational,
                                {Position{0, 0, 0}, Position{0, 0, 1}}});
}

Model makeModel(const Stage& stage, int64_t cells) {
    Model model;
    const int64_t passages = stage.stator.blades + stage.rotor.blades;
    for (const BladeRow* const row : {&stage.stator, &stage.rotor}) {
        // In a ring the cells are shared out by blade count, so that passages of both rows get
        // about the same: of 56000 cells, 24 vanes get 24000 and 32 blades 32000. Multiplying
        // first leaves the rounding to the end. Single passages get half each.
        const int64_t own = stage.isRing ? cells * row->blades / passages : cells / 2;
        // The rotor is recognized by its address, so the loop must run over pointers into the
        // stage and not over copies.
        addRow(model, *row, stage.isRing ? row->makeRing(own) : row->makePassage(own), row == &stage.rotor);
        // A full ring closes on itself and has no cut sides to join.
        if (!stage.isRing)
            addPeriodicity(model, row->name);
    }
    model.interfaces.push_back({"Stator to Rotor", "Stator Outlet", "Rotor Inlet"});
    model.expressions = {{"Rotor Speed", yol::StringUtilities::toString(speedOfRotor) + " [radian s^-1]"}};
    return model;
}

// Describes the rows as turbo components, TC1 and TC2 in the order of the names written first. It
// writes through the open file, so it has to be called before close().
void writeTurboComponents(ResultsWriter& results, const Stage& stage) {
    solverfile::DataSetWriter& file = results.file();
    file.writeStrings({"R/TURBO/NAME"}, {stage.stator.name, stage.rotor.name});
    for (const BladeRow* const row : {&stage.stator, &stage.rotor}) {
        const bool isStator = row == &stage.stator;
        const std::string& name = row->name;
        // Components times passages is the blade count either way: a vane passage is 24 components
        // of 1 passage, the ring 1 component of 24.
        Settings settings = {
            {"Domain", name},
            {"Full 360", stage.isRing ? "true" : "false"},
            {"Components in 360", std::to_string(stage.isRing ? 1 : row->blades)},
            {"Passages", std::to_string(stage.isRing ? row->blades : 1)},
            {"Link Position", isStator ? "1" : "2"},
            {"Machine Type", "Axial Turbine"},
            {isStator ? "Downstream" : "Upstream", isStator ? stage.rotor.name : stage.stator.name},
            {"Inlet", name + " inlet"},
            {"Outlet", name + " outlet"},
            {"Hub", name + " hub"},
            {"Shroud", name + " shroud"},
            {"Blade", name + " blade"},
        };
        // These regions become boundaries in addPeriodicity, which makeModel calls under the same
        // condition.
        if (!stage.isRing)
            settings.insert(settings.end(),
                            {{"Periodic 1", name + " periodic 1"}, {"Periodic 2", name + " periodic 2"}});
        file.writeStrings({"R/TURBO/INFO", isStator ? "TC1" : "TC2"}, settingLines(settings));
    }
}

// ---- the turbine

constexpr double density = 1.2;
// With 20000 J/kg of work this gives a fall of 20000 / 1004.4, about 19.9 K, in total temperature.
constexpr double heatCapacity = 1004.4;
constexpr double inletTotalPressure = 60000; // above the reference pressure
constexpr double inletTotalTemperature = 480;

// The gas of one row. Along a streamline, pressure and half the square of the speed add up to a constant, in the rotor
// less half the square of the blades' speed.
class TurbineGas {
  public:
    // Keeps a reference to the row, which must outlive the gas. For the stator omega is 0: the
    // work vanishes and both velocities are the same.
    TurbineGas(const BladeRow& row, bool turns) : row_(row), omega_(turns ? speedOfRotor : 0) {}

    Position velocity(const Position& p) const { return row_.flowAt(p).velocity; }
    // Adds the speed of the turning frame, omega times the radius, along the circumference: at (1,
    // 0, z) in the rotor that is 100 m/s in y.
    Position absoluteVelocity(const Position& p) const {
        const Position v = velocity(p);
        return {v[0] - omega_ * p[1], v[1] + omega_ * p[0], v[2]};
    }
    // At the inlet, 60000 - 1.2 * 120^2 / 2 = 51360 Pa. Behind the blades at r = 1 m the work is
    // 15000 J/kg and the relative speed squared 120^2 + 100^2, so 60000 - 1.2 * (15000 + 12200) =
    // 27360 Pa. The radius cancels out there, as the gas then turns at -100 r against the blades.
    double pressure(const Position& p) const {
        const double speed = row_.flowAt(p).speed;
        return inletTotalPressure - density * (work(p) + speed * speed / 2);
    }
    // Uses the velocity that is written to the file, not the flow's separate speed, so temperature
    // plus v^2 / (2 cp) keeps to 480 K less the work even where the two differ.
    double temperature(const Position& p) const {
        return inletTotalTemperature - (work(p) + square(velocity(p)) / 2) / heatCapacity;
    }
    // Takes the absolute velocity, in the rotor too, while pressure() works with the relative
    // speed.
    double totalPressure(const Position& p) const { return pressure(p) + density * square(absoluteVelocity(p)) / 2; }
    // The fluctuation is 1% of the speed where there is no deficit and peaks at 8.5% where the
    // deficit is one half. At 120 m/s without a deficit it is 1.2 m/s, which gives 1.5 * 1.44 =
    // 2.16 m^2/s^2.
    double turbulence(const Position& p) const {
        const BladeRow::Flow flow = row_.flowAt(p);
        const double fluctuation = flow.speed * (0.01 + 0.3 * flow.deficit * (1 - flow.deficit));
        return 1.5 * fluctuation * fluctuation;
    }

  private:
    static double square(const Position& v) { return v[0] * v[0] + v[1] * v[1] + v[2] * v[2]; }
    // Taken out of the gas on its way, as the turning frame sees it.
    double work(const Position& p) const { return omega_ * (swirl - omega_ * (p[0] * p[0] + p[1] * p[1]) / 2); }

    const BladeRow& row_;
    double omega_;
};

std::string writeTurbine(const std::string& fileName, const Stage& stage, int64_t cells) {
    constexpr int32_t lastIteration = 250;
    const Variable turbulence{{"Turbulence Kinetic Energy", 1, "Turbulence Kinetic Energy", {0, 2, -2}, 2}};
    ResultsWriter results(fileName, makeModel(stage, cells));
    results.addTimestep({lastIteration, 0, lastIteration});
    results.setSetting("Turbo", "true");
    int64_t vertices = 0;
    for (const BladeRow* const row : {&stage.stator, &stage.rotor}) {
        // Looked up by name, because the writer sorts its zones and their order need not be that
        // of the stage.
        const size_t zone = results.zone(row->name);
        const TurbineGas gas(*row, row == &stage.rotor);
        // The functions are evaluated on all cores at once, so the methods of TurbineGas must stay
        // free of side effects. They hold the gas by reference, and it lives for one turn of the
        // loop only.
        const auto scalar = [&](const Variable& variable, double (TurbineGas::*value)(const Position&) const) {
            results.write(variable, zone, lastIteration,
                          [&](const Position& p) { return static_cast<float>((gas.*value)(p)); });
        };
        scalar(variables::pressure, &TurbineGas::pressure);
        scalar(variables::totalPressure, &TurbineGas::totalPressure);
        scalar(variables::temperature, &TurbineGas::temperature);
        scalar(turbulence, &TurbineGas::turbulence);
        results.write(variables::velocity, zone, lastIteration, [&](const Position& p) { return gas.velocity(p); });
        results.write(variables::stationaryVelocity, zone, lastIteration,
                      [&](const Position& p) { return gas.absoluteVelocity(p); });
        results.writeConstant(variables::density, zone, lastIteration, {density});
        results.writeConstant(specificHeat, zone, lastIteration, {heatCapacity});
        // Counted from the writer's model, as the one from makeModel was handed over to it.
        vertices += static_cast<int64_t>(results.model().zones[zone].vertices.size());
    }
    writeTurboComponents(results, stage);
    results.close();
    return "Turbine stage: domains Stator (" + std::to_string(stage.stator.blades) + " vanes) and Rotor (" +
           std::to_string(stage.rotor.blades) + " blades turning at 100 rad/s about z), " + std::to_string(vertices) +
           " vertices.\n"
           "Gas flows along +z between the radii 1 m and 1.4 m, z from -0.5 m to 0.5 m.\n"
           "Velocity is relative to the blades, Velocity in Stn Frame = Velocity + (-100 y, 100 x, 0).\n"
           "Away from walls and blades, behind the vanes: axial speed 120 m/s, circumferential speed 200/r m/s.\n"
           "Behind the rotor blades the gas has lost its swirl: Velocity in Stn Frame is nearly (0, 0, 120).\n"
           "Pressure falls from about 51 kPa at the inlet to about 27 kPa at the outlet; lowest on the backs of the "
           "blades.\n"
           "The total temperature falls from 480 K to 460 K: with gamma 1.4 the isentropic efficiency is about 0.9.\n"
           "Its gas isn't an ideal one: type 1.4 as the Ratio of Specific Heats where a macro asks for it.\n"
           "Density is 1.2 kg/m^3 everywhere.\n";
}

// ---- the annulus

const char* const annulusAnswers =
    "Stator (z from -1 to 0) and Rotor (z from 0 to 1, turning at 100 rad/s about z): each one of 12 passages of 30 "
    "degrees between the radii 1 m and 2 m.\n"
    "Volume of each domain: pi/4 = 0.785398 m^3 (slightly less on a coarse mesh).\n"
    "Pressure = 1000 r. Velocity = (0, 0, 10) m/s, in the stationary frame of the rotor (-100 y, 100 x, 10).\n"
    "Turning periodic 1 by 30 degrees about z gives periodic 2.\n";

// Depends on the radius alone, so the periodic sides match and turning the rotor changes nothing.
float pressureOfRadius(const Position& p) {
    return static_cast<float>(1000 * std::hypot(p[0], p[1]));
}

// The velocity is relative to each row and the same in both; only the stationary one shows the
// rotation: (-200, 0, 10) at (0, 2, z) in the rotor. Without it a reader has to add the rotation
// himself.
void writeAnnulusFields(ResultsWriter& results, int32_t step, bool withStationaryVelocity) {
    for (size_t zone = 0; zone < results.model().zones.size(); ++zone) {
        const double omega = results.model().zones[zone].name == "Rotor" ? speedOfRotor : 0;
        results.write(variables::pressure, zone, step, pressureOfRadius);
        results.writeConstant(variables::velocity, zone, step, {0, 0, 10});
        if (withStationaryVelocity)
            results.write(variables::stationaryVelocity, zone, step, [&](const Position& p) {
                return Position{-omega * p[1], omega * p[0], 10};
            });
        results.writeConstant(variables::density, zone, step, {1});
    }
}

// What totals in the stationary frame are made of, and a phase that flows at half the speed and sticks to the hub.
void writeEnergies(ResultsWriter& results, int32_t step) {
    const Variable enthalpy{{"Static Enthalpy", 1, "Specific Enthalpy", {0, 2, -2}}};
    Variable velocity = variables::velocity;
    velocity.name = "Water.Velocity";
    for (size_t zone = 0; zone < results.model().zones.size(); ++zone) {
        results.writeConstant(variables::temperature, zone, step, {300});
        results.writeConstant(specificHeat, zone, step, {1000});
        results.writeConstant(enthalpy, zone, step, {2000});
        results.writeConstant(velocity, zone, step, {0, 0, 5});
        const Zone& mesh = results.model().zones[zone];
        // Each zone must have a surface with this ending; it is the region that addRow puts under
        // the Hub boundary.
        const auto hub = std::find_if(mesh.surfaces.begin(), mesh.surfaces.end(),
                                      [](const Surface& surface) { return surface.name.ends_with(" hub"); });
        const std::vector<int32_t> wall = ElementFinder(mesh).surfaceVertices(*hub);
        // Three zeros for each wall vertex: the hybrid velocity sticks to the hub while the
        // conservative one stays 5 m/s.
        results.writeHybrid(velocity, zone, step, wall, std::vector<float>(wall.size() * 3));
    }
}

// The mass flow swings by a tenth around its mean, the momentum flow with the pressure.
void writePulsatingFlows(ResultsWriter& results, size_t zone, int32_t step) {
    // The density serves as the coefficient of the mass flow: 1 for the mean, 0.1 for the cosine
    // part and 0 for the sine part. Through an inlet of pi/4 m^2 at 10 m/s that makes 7.85398 kg/s
    // and a swing of 0.785398. The parameter hides the turbine's constant of the same name.
    const auto write = [&](const char* part, double density, const std::function<double(const Position&)>& pressure) {
        const UniformFlow flow{density, {0, 0, 10}};
        writeMassFlows(results, zone, step, flow, part);
        writeMomentumFlows(results, zone, step, flow, pressure, part);
    };
    write("/C1", 1, pressureOfRadius);
    write("/C3", 0.1, [](const Position&) { return 50; });
    write("/C4", 0, [](const Position&) { return 0; });
}

// ---- a rotor that works

// Totals rise evenly through the rotor. The pressure rises across each passage, which loads the blades.
std::string writeWorkingAnnulus(const std::string& fileName, int64_t cells, float density, double temperatureRise) {
    constexpr int32_t step = 100;
    // The rise is also the absolute total pressure at the inlet, so the pressure doubles. What is
    // written is relative to the reference pressure: 98067 - 101325 = -3258 Pa at the inlet.
    constexpr double totalPressureRise = 98067, referencePressure = 101325, bladeLoad = 12000;
    Variable totalPressure = variables::totalPressure, totalTemperature = variables::totalTemperature;
    totalPressure.name += " in Stn Frame";
    totalTemperature.name += " in Stn Frame";
    const Stage stage = annulus();
    ResultsWriter results(fileName, makeModel(stage, cells));
    results.setSetting("Turbo", "true");
    results.addTimestep({step, 0, step});
    // Zero throughout the stator and z in the rotor, so it goes from 0 to 1 without a jump where
    // they meet.
    const auto workDone = [](const Position& p) { return std::max(0.0, p[2]); };
    for (size_t zone = 0; zone < results.model().zones.size(); ++zone) {
        // Over one pitch the pressure changes by 12000 Pa. On a blade 0.5 m long between the radii
        // 1 m and 2 m this gives a torque of 12000 * 0.5 * (4 - 1) / 2 = 9000 N m.
        results.write(variables::pressure, zone, step, [&](const Position& p) {
            return static_cast<float>(bladeLoad * std::atan2(p[1], p[0]) / stage.rotor.pitch());
        });
        results.write(totalPressure, zone, step, [&](const Position& p) {
            return static_cast<float>(totalPressureRise * (1 + workDone(p)) - referencePressure);
        });
        results.write(totalTemperature, zone, step,
                      [&](const Position& p) { return static_cast<float>(300 + temperatureRise * workDone(p)); });
        results.writeConstant(variables::velocity, zone, step, {0, 0, 10});
        results.writeConstant(variables::density, zone, step, {density});
    }
    writeTurboComponents(results, stage);
    results.close();
    return "The mesh of the annulus: Stator and Rotor, each one of 12 passages; the rotor turns at 100 rad/s about z.\n"
           "From Stator Inlet to Rotor Outlet the absolute total pressure doubles, from 98067 Pa to 196134 Pa.\n"
           "Each passage carries 7.85398 m^3/s. The torque on Rotor Blade is 9000 N m.\n"
           "The 12 blades pass at 1200 / (2 pi) = 190.986 Hz.\n";
}

// ---- vibration

constexpr double amplitude = 0.05;
constexpr float storedPhase = 0.25f; // at which the file's mesh stands

// Along z, greatest in the middle of the rotor; a wave that runs around the machine once.
double vibration(const Position& p, double phase) {
    return amplitude * std::sin(std::numbers::pi * p[2]) *
           std::cos(2 * std::numbers::pi * phase + std::atan2(p[1], p[0]));
}

// Notes the displacement as rebuilt first, then clears the flag, since the coefficients are fields
// that are really written.
void writeVibration(ResultsWriter& results, size_t zone, int32_t step) {
    Variable displacement = variables::displacement;
    displacement.isRebuilt = true;
    results.addVariable(displacement, {zone});
    displacement.isRebuilt = false;
    displacement.group = "Solution/Fourier Coefficients";
    const auto write = [&](const char* coefficient, double size, double phase) {
        displacement.name = variables::displacement.name + ".Fourier Coefficient " + coefficient;
        results.write(displacement, zone, step, [&](const Position& p) {
            return Position{0, 0, size * vibration(p, phase)};
        });
    };
    // The cosine part is the displacement at phase 0 and the sine part that at phase 0.25, because
    // cos(a + theta) = cos(a) cos(theta) + sin(a) cos(pi/2 + theta). The mean is zero.
    write("A0", 0, 0);
    write("A1", 1, 0);
    write("B1", 1, 0.25);
    // Works on a copy, so the model keeps the mesh at rest, from which the coefficients are
    // evaluated. At z = 0.5 and 90 degrees the vertex moves to 0.45; at 0 degrees it stays.
    std::vector<Position> moved = results.model().zones[zone].vertices;
    for (Position& vertex : moved)
        vertex[2] += vibration(vertex, storedPhase);
    // Reads the positions as one run of numbers, which needs them to be three doubles without gaps
    // and the zone to have vertices. Data sets count zones from 1.
    results.file().write({"G/CRDVX", "ZN" + std::to_string(zone + 1) + "/VX", step},
                         std::span<const double>(moved[0].data(), moved.size() * 3), 3);
}

std::string writeBladeRows(const std::string& fileName, int64_t cells, bool isVibrating) {
    constexpr int32_t step = 100;
    constexpr int stepsPerPeriod = 20;
    const Stage stage = annulus();
    ResultsWriter results(fileName, makeModel(stage, cells));
    results.setSetting("Run Type", "Transient Blade Row");
    results.setSetting("Turbo", "true");
    results.setSetting("Blade Row Data Complete", "true");
    // The time for one blade to pass: 2 pi / (100 * 12) = 0.005236 s. Step 100 at 20 steps per
    // period is the end of the fifth period, at 0.02618 s.
    const double period = 2 * std::numbers::pi / (speedOfRotor * stage.rotor.blades);
    results.addTimestep({step, step * period / stepsPerPeriod, step});

    const auto coefficient = [](const std::string& name) {
        Variable variable = variables::pressure;
        variable.name += ".Fourier Coefficient " + name;
        variable.group = "Solution/Fourier Coefficients";
        return variable;
    };
    // The pressure itself is only noted; a reader makes it from the coefficients below, as 1000 r
    // + 50 cos(2 pi f) + 0 sin(2 pi f).
    Variable rebuilt = variables::pressure;
    rebuilt.isRebuilt = true;
    for (size_t zone = 0; zone < results.model().zones.size(); ++zone) {
        results.addVariable(rebuilt, {zone});
        results.write(coefficient("A0"), zone, step, pressureOfRadius);
        results.writeConstant(coefficient("A1"), zone, step, {50});
        results.writeConstant(coefficient("B1"), zone, step, {0});
        results.writeConstant(variables::velocity, zone, step, {0, 0, 10});
        results.writeConstant(variables::density, zone, step, {1});
        writePulsatingFlows(results, zone, step);

        const std::string where = "ZN" + std::to_string(zone + 1);
        results.file().write({"R/TBR/REAL", where}, std::vector<float>{1, 0, 1});
        results.file().write({"R/TBR/FACTOR", where}, std::vector<float>{1});
        results.file().writeStrings({"R/TBR/PERIOD", where}, {"12"});
        results.file().writeStrings({"R/TBR/LAG", where}, {"1"});
        // Lists what is to be rebuilt in this zone, so it has to agree with the variables noted as
        // rebuilt: the displacement only in a vibrating rotor.
        std::vector<std::string> names = {variables::pressure.name};
        if (isVibrating && results.model().zones[zone].name == "Rotor") {
            names.push_back(variables::displacement.name);
            writeVibration(results, zone, step);
        }
        results.file().writeStrings({"R/TBR/VARS", where}, names);
    }
    // The stored phase is given only if the mesh was displaced to it; otherwise the mesh is at
    // rest and 0 stands here.
    results.file().write({"R/TBR/TIME"}, std::vector<double>{period, 0, 0, isVibrating ? storedPhase : 0});
    results.file().write({"R/TBR/STEP"}, std::vector<int32_t>{step, step, stepsPerPeriod, 1});
    writeTurboComponents(results, stage);
    results.close();
    return annulusAnswers +
           std::string("Blade row: at phase f (0 to 1) of the period, Pressure = 1000 r + 50 cos(2 pi f) in the stored "
                       "passage; in the next passage f is greater by 1/12.\n"
                       "Time average 1000 r, standard deviation 50/sqrt(2) = 35.3553.\n"
                       "Mass flow through each inlet: 7.85398 kg/s (1 + 0.1 cos(2 pi f)).\n");
}

} // namespace

// The same gas as in writePassage, but on all 24 vanes and 32 blades.
std::string writeStage(const std::string& fileName, int64_t cells) {
    Stage stage = turbine();
    stage.isRing = true;
    return writeTurbine(fileName, stage, cells);
}

std::string writePassage(const std::string& fileName, int64_t cells) {
    return writeTurbine(fileName, turbine(), cells);
}

std::string writeAnnulus(const std::string& fileName, int64_t cells) {
    const Stage stage = annulus();
    ResultsWriter results(fileName, makeModel(stage, cells));
    results.setSetting("Turbo", "true");
    results.addTimestep({100, 0, 100});
    writeAnnulusFields(results, 100, true);
    writeTurboComponents(results, stage);
    results.close();
    return annulusAnswers;
}

std::string writeTurningAnnulus(const std::string& fileName, int64_t cells) {
    constexpr int steps = 10;
    constexpr double timeStep = 0.01;
    const Stage stage = annulus();
    ResultsWriter results(fileName, makeModel(stage, cells));
    results.setSetting("Run Type", "Transient");
    results.setSetting("Turbo", "true");
    std::vector<double> angles;
    // Both ends count, so there are 11 steps. Times and angles are added in the same turn, which
    // keeps them in step: at step n the rotor has turned by 100 * n * 0.01 = n radians.
    for (int step = 0; step <= steps; ++step) {
        results.addTimestep({step, step * timeStep, step});
        writeAnnulusFields(results, step, false);
        writeEnergies(results, step);
        angles.push_back(speedOfRotor * step * timeStep);
    }
    constexpr double none = 3.4028235e38;
    const std::vector<double> rotation = {2, 0, none, none, none, 0, 0, 0, none, none, none, none, 0, 0, 0, 0, 0, 0, 1};
    const std::string rotor = "ZN" + std::to_string(results.zone("Rotor") + 1);
    results.file().write({"R/TRANSFORM", rotor}, rotation);
    results.file().write({"R/STEP/ANGLE", rotor}, angles);
    writeTurboComponents(results, stage);
    results.close();
    return annulusAnswers + std::string("Transient, steps 0 to 10 of 0.01 s: at each step the vertices of the rotor "
                                        "have turned by one more radian, those of the stator stay.\n"
                                        "The file holds no velocity in the stationary frame: it must be worked out.\n"
                                        "Temperature 300 K, specific heat capacity 1000 J/(kg K), Static Enthalpy "
                                        "2000 J/kg. Water.Velocity = (0, 0, 5) m/s, its hybrid value on the hub 0.\n");
}

// Doubling the pressure at gamma 1.4 ideally heats the gas by 300 * (2^(0.4/1.4) - 1) = 65.7 K;
// divided by the 75 K given here, that is the efficiency.
std::string writeCompressorAnnulus(const std::string& fileName, int64_t cells) {
    return writeWorkingAnnulus(fileName, cells, 1, 75) +
           "The total temperature rises from 300 K to 375 K: with gamma 1.4 the isentropic efficiency is 0.876055.\n";
}

// The flow gains 98067 Pa * 7.85398 m^3/s = 770 kW per passage, and the blade takes 9000 N m * 100
// rad/s = 900 kW; their ratio is the efficiency.
std::string writePumpAnnulus(const std::string& fileName, int64_t cells) {
    return writeWorkingAnnulus(fileName, cells, 1000, 0) +
           "With water of 1000 kg/m^3 that is 10 m of head, and an efficiency of 0.855796.\n";
}

std::string writeBladeRowAnnulus(const std::string& fileName, int64_t cells) {
    return writeBladeRows(fileName, cells, false);
}

std::string writeVibratingAnnulus(const std::string& fileName, int64_t cells) {
    return writeBladeRows(fileName, cells, true) +
           "The rotor vibrates: at phase f its vertices are displaced along z by 0.05 sin(pi z) cos(2 pi f + theta) m, "
           "theta their angle around z. The file's mesh stands at phase 0.25.\n";
}

} // namespace resultswriter
