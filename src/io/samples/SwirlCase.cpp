/*
 * Writes a sample whose flow and particle tracks follow from a few formulas, so that what a reader
 * shows can be checked by hand. writeSwirl makes the tracks first and hands the same vector to the
 * results file and to the two text files beside it, which keeps all three in step. makeTrack folds
 * each drop's way back into one passage and counts the crossings; a Node can then give its place
 * within the passage or along the unfolded way. The track arrays go in through the results
 * writer's own file and so come before close(), and the text files follow after it.
 */
#include "io/samples/BlockMesh.h"
#include "io/samples/Cases.h"
#include "io/samples/ResultsWriter.h"
#include "io/samples/Variables.h"
#include "yol/Exception/Exceptions.h"

#include <cmath>
#include <filesystem>
#include <fstream>
#include <numbers>

namespace resultswriter {

namespace {

// The fields, the track variables and the single timestep all carry this number, which ties them
// together.
constexpr int32_t lastIteration = 100;
constexpr double pitch = std::numbers::pi / 6;
constexpr double omega = 100, axialSpeed = 10;
// writeTracks sizes its lists of starts and ends by this, so there must be exactly as many tracks.
constexpr int drops = 8;
// Must be even: a drop starts in the middle of the passage and has to reach the side after a whole
// number of steps, here 5 of 10.
constexpr int stepsInPassage = 10;

// The angle is in radians from the x axis, around the z axis.
Position place(double radius, double angle, double z) {
    return {radius * std::cos(angle), radius * std::sin(angle), z};
}

// Rigid rotation about the z axis plus a constant axial speed. At (1.5, 0, z) it gives (0, 150,
// 10). Radius and speed stay constant along a streamline, and the track formulas rest on that.
Position velocityAt(const Position& p) {
    return {-omega * p[1], omega * p[0], axialSpeed};
}

Model makeSwirl(int64_t cells) {
    BlockMesh mesh;
    // The middle length is the arc at the mean radius of 1.5, about 0.785, so that cells are
    // shared out by real lengths and not by the angle.
    mesh.cells = cellsAlong({1, 1.5 * pitch, 1}, cells);
    mesh.position = [](double i, double j, double k) { return place(1 + i, j * pitch, k); };
    // The side serves as the index, so these names must keep the order of BlockMesh::Side: both
    // ends of i (radius), then of j (angle), then of k (z). The boundaries below refer to the
    // surfaces by the same names.
    mesh.surface = [](BlockMesh::Side side, int, int, int) {
        return std::array{"hub", "shroud", "periodic 1", "periodic 2", "inlet", "outlet"}[side];
    };
    Model model;
    model.zones = {mesh.makeZone("Passage", {"passage"})};
    // The name Drops comes back in the particle records and as the prefix of the track variables,
    // and must be the same there.
    model.phases = {{"Air"}, {"Drops", Phase::Kind::particles}};
    model.boundaries = {{"Inlet", "Passage", "INLET", {"inlet"}},
                        {"Outlet", "Passage", "OUTLET", {"outlet"}},
                        {"Hub", "Passage", "WALL", {"hub"}},
                        {"Shroud", "Passage", "WALL", {"shroud"}},
                        {"Periodic 1", "Passage", "PERIODIC", {"periodic 1"}},
                        {"Periodic 2", "Passage", "PERIODIC", {"periodic 2"}}};
    // The two points lie on the z axis, about which one periodic side turns onto the other.
    model.interfaces = {
        {"Periodic", "Periodic 1", "Periodic 2", Interface::Kind::rotational, {Position{0, 0, 0}, Position{0, 0, 1}}}};
    return model;
}

// One point of a drop's way.
struct Node {
    double radius;
    double angle; // within the passage
    int crossings;
    double time;
    double diameter;

    // z needs no member of its own, since it grows evenly with time from 0 at the inlet.
    Position position() const { return place(radius, angle, axialSpeed * time); }
    // Adds back the pitch that each crossing took off, so the angle grows without jumps. Both
    // nodes of a crossing give the same point here, but for rounding.
    Position unrolled() const { return place(radius, angle + crossings * pitch, axialSpeed * time); }
};
using Track = std::vector<Node>;

// Drop k goes with the flow from the middle of the inlet, at a radius of 1 + k / 10. It loses half its diameter on the
// way. Each periodic crossing has a node on either side.
Track makeTrack(int drop) {
    // The way takes 1 / 10 = 0.1 s, in which the flow turns by 10 radians, or 19.1 passages.
    constexpr double duration = 1 / axialSpeed, stepAngle = pitch / stepsInPassage;
    Track track;
    // Taking off one pitch for each crossing keeps the angle between 0 and pitch. At step 5 the
    // angle is pitch with the old count and 0 with the new one: the same moment on either periodic
    // side.
    const auto add = [&](double time, int crossings) {
        track.push_back({1 + drop / 10.0, pitch / 2 + omega * time - crossings * pitch, crossings, time,
                         1e-4 * drop * (1 - time / duration / 2)});
    };
    int crossings = 0;
    // Steps 0 to 190 lie below 10 radians. With 19 crossings, at steps 5, 15 and so on to 185, and
    // the last node, a track has 191 + 19 + 1 = 211 nodes.
    for (int step = 0; step * stepAngle < omega * duration; ++step) {
        add(step * stepAngle / omega, crossings);
        if (step % stepsInPassage == stepsInPassage / 2)
            add(step * stepAngle / omega, ++crossings);
    }
    // Step 190 comes at about 0.0995 s, so the outlet needs a node of its own at exactly 0.1 s.
    add(duration, crossings);
    return track;
}

// Flattens one quantity into a single array: track after track, node after node, with the
// components of a node side by side. All arrays made here share this order, so the same node
// number fits each of them. valuesOf must return something to loop over, hence the arrays of one
// value for scalars.
template <class F>
std::vector<float> collect(const std::vector<Track>& tracks, F valuesOf) {
    std::vector<float> values;
    for (const Track& track : tracks)
        for (const Node& node : track)
            for (const double value : valuesOf(node))
                values.push_back(static_cast<float>(value));
    return values;
}

// Writes the values of each variable and then four lists that describe them. Row i of names, user
// names, attributes and dimensions belongs to the same variable, so the lists must grow together
// in the loop.
void writeTrackVariables(solverfile::DataSetWriter& file, const std::vector<Track>& tracks) {
    // Speed is constant along a track, so distance is time times speed: 0.1 * hypot(150, 10) =
    // 15.03 at a radius of 1.5.
    const auto distance = [](const Node& n) { return std::array{n.time * std::hypot(omega * n.radius, axialSpeed)}; };
    const std::pair<FieldDescription, std::vector<float>> fields[] = {
        {{"Drops.Particle Time", 1, "Time", {0, 0, 1}},
         collect(tracks, [](const Node& n) { return std::array{n.time}; })},
        {{"Drops.Particle Traveling Distance", 1, "Length", {0, 1}}, collect(tracks, distance)},
        {{"Drops.Mean Particle Diameter", 1, "Length", {0, 1}},
         collect(tracks, [](const Node& n) { return std::array{n.diameter}; })},
        {{"Drops.Velocity", 3, "Velocity", {0, 1, -1}},
         collect(tracks, [](const Node& n) { return velocityAt(n.position()); })}};

    std::vector<std::string> solverNames, userNames;
    std::vector<int32_t> attributes;
    std::vector<float> dimensions;
    for (const auto& [field, values] : fields) {
        solverNames.push_back(solverName(field.name));
        userNames.push_back(field.name);
        // Six numbers for each variable, matching the width of 6 given when the list is written.
        attributes.insert(attributes.end(), {field.components, 1, field.userLevel, 0, 0, 0});
        dimensions.insert(dimensions.end(), field.dimensions.begin(), field.dimensions.end());
        file.write({"V/" + solverNames.back(), "PT1/ZN1", lastIteration}, values, field.components);
    }
    file.writeStrings({"R/VAR/NAME", "PT1"}, solverNames);
    file.writeStrings({"R/VAR/USER", "PT1"}, userNames);
    file.write({"R/VAR/ATTR", "PT1"}, attributes, 6);
    file.write({"R/VAR/DIMS", "PT1"}, dimensions, 10);
}

// Node numbers run on through all tracks. Entry t of firstNodes is where track t begins, and one
// more entry closes the last track: with 211 nodes each, 1, 212, 423 and so on to 1689.
// firstCrossings does the same for the list of crossings: 1, 20, 39 and so on to 153.
void writeTracks(solverfile::DataSetWriter& file, const std::vector<Track>& tracks) {
    std::vector<float> diameters;
    std::vector<int32_t> firstNodes{1}, nodes, firstCrossings{1}, crossings;
    for (const Track& track : tracks) {
        diameters.push_back(static_cast<float>(track.front().diameter));
        for (size_t i = 0; i < track.size(); ++i) {
            nodes.push_back(static_cast<int32_t>(nodes.size()) + 1);
            // Records the second node of the pair, the one already on the other side. For the
            // first track these are nodes 7, 18 and so on.
            if (i > 0 && track[i].crossings != track[i - 1].crossings)
                crossings.push_back(nodes.back());
        }
        // Must come after the nodes of this track are in, as it points to the first node of the
        // next one.
        firstNodes.push_back(static_cast<int32_t>(nodes.size()) + 1);
        firstCrossings.push_back(static_cast<int32_t>(crossings.size()) + 1);
    }
    file.writeStrings({"R/PT/NAME"}, {"Drops"});
    std::vector<std::string> starts(drops, "Inlet");
    starts.back() = "Nozzle"; // no boundary
    file.writeStrings({"R/PT/START", "PT1"}, starts);
    file.writeStrings({"R/PT/END", "PT1"}, std::vector<std::string>(drops, "Outlet"));
    file.write({"R/PT/DIAM", "PT1"}, diameters);
    file.writeCharacters({"R/PT/UNITS", "PT1"}, "m");
    file.write({"R/PT/CRD", "PT1/ZN1"}, collect(tracks, [](const Node& n) { return n.position(); }), 3);
    file.write({"R/PT/IPNODE", "PT1/ZN1"}, firstNodes);
    file.write({"R/PT/KNODE", "PT1/ZN1"}, nodes);
    file.write({"R/PT/IPCROSS", "PT1/ZN1"}, firstCrossings);
    file.write({"R/PT/KCROSS", "PT1/ZN1"}, crossings);
    writeTrackVariables(file, tracks);
}

// This format knows no periodic boundaries, so its tracks wind around the whole machine.
void writeTextTracks(std::ostream& out, const std::vector<Track>& tracks) {
    out << "4\n/*  U VELOCITY  V VELOCITY  W VELOCITY  DIAMETER\n";
    for (const Track& track : tracks) {
        for (size_t i = 0; i < track.size(); ++i) {
            if (i > 0 && track[i].crossings != track[i - 1].crossings)
                continue; // the same place once more
            // The velocity is taken at the unrolled point too, so that it turns with the track.
            // Taken within the passage it would point the wrong way after the first crossing.
            const Position p = track[i].unrolled(), u = velocityAt(p);
            // The four quantities of the header follow x, y, z and time, with the velocity first
            // and the diameter last.
            for (const double value : {p[0], p[1], p[2], track[i].time, u[0], u[1], u[2], track[i].diameter})
                out << ' ' << value;
            out << '\n';
        }
        out << "/*\n";
    }
}

// Odd drops come from the first injection, even ones from the second.
void writeDrelinTracks(std::ostream& out, const std::vector<Track>& tracks) {
    // The order must match the array of values further down, which is indexed by the same i.
    const std::pair<const char*, const char*> items[] = {{"Particle X Position", "m"},
                                                         {"Particle Y Position", "m"},
                                                         {"Particle Z Position", "m"},
                                                         {"Particle X Velocity", "m s^-1"},
                                                         {"Particle Y Velocity", "m s^-1"},
                                                         {"Particle Z Velocity", "m s^-1"},
                                                         {"Particle Time", "s"},
                                                         {"Particle Diameter", "m"},
                                                         {"Periodic Side", ""}};
    // Ids 0 and 1 are taken by the particle and its injection, which are constant in a section, so
    // these nine items get ids 2 to 10.
    constexpr size_t firstItem = 2;
    out << R"(<?xml version="1.0"?>
<ParticleTracks>
<Items>
<Item id="0" name="Particle ID" units=""/>
<Item id="1" name="Injection" type="OPTION" units="">
<Option id="1" name="odd" data="water-liquid"/>
<Option id="2" name="even" data="water-liquid"/>
</Item>
)";
    for (size_t i = 0; i < std::size(items); ++i)
        out << "<Item id=\"" << firstItem + i << "\" name=\"" << items[i].first << "\" units=\"" << items[i].second
            << "\"/>\n";
    out << "</Items>\n<Tracks>\n";
    for (size_t t = 0; t < tracks.size(); ++t) {
        // The length counts both nodes of a crossing, just as the values below do. Sections count
        // from 0 and particles from 1, so drop 1 stands in section 0 with injection 0 % 2 + 1 = 1,
        // the odd one.
        out << "<Section id=\"" << t << "\" length=\"" << tracks[t].size() << "\">\n"
            << R"(<Data item="0" constant="true">)" << t + 1 << "</Data>\n"
            << R"(<Data item="1" constant="true">)" << t % 2 + 1 << "</Data>\n";
        for (size_t i = 0; i < std::size(items); ++i) {
            const std::vector<float> values = collect({tracks[t]}, [i](const Node& n) {
                const Position p = n.position(), u = velocityAt(p);
                const double all[] = {p[0], p[1], p[2], u[0], u[1], u[2], n.time, n.diameter, double(n.crossings)};
                return std::array{all[i]};
            });
            // The range comes from the values already rounded to float, so it fits the numbers
            // written.
            const FieldRange range = rangeOf(values, 1);
            out << "<Data item=\"" << firstItem + i << "\" minimum=\"" << range.minimum << "\" maximum=\""
                << range.maximum << "\">";
            for (const float value : values)
                out << value << ' ';
            out << "</Data>\n";
        }
        out << "</Section>\n";
    }
    out << "</Tracks>\n</ParticleTracks>\n";
}

// Swaps the extension of the results file for the given one, so swirl.res leads to swirl.trk, and
// lets the given function fill the file.
void writeBeside(const std::string& resultsFile, const char* extension, const std::vector<Track>& tracks,
                 void (*write)(std::ostream&, const std::vector<Track>&)) {
    const std::string name = std::filesystem::path(resultsFile).replace_extension(extension).string();
    std::ofstream out(name);
    // Nine significant digits are enough to get a float back exactly.
    out.precision(9);
    write(out, tracks);
    // Flushing first brings out errors that buffered output would hide until the destructor. A
    // file that could not be opened ends up here as well.
    if (!out.flush())
        throw yol::file::error(name + " could not be written.");
}

} // namespace

// The text returned states figures that follow from the constants above, such as 30 degrees, 19
// crossings and 8 drops. Whoever changes a constant must change the text too.
std::string writeSwirl(const std::string& fileName, int64_t cells) {
    std::vector<Track> tracks;
    for (int drop = 1; drop <= drops; ++drop)
        tracks.push_back(makeTrack(drop));

    ResultsWriter results(fileName, makeSwirl(cells));
    results.addTimestep({lastIteration, 0, lastIteration});
    results.write(variables::velocity, 0, lastIteration, velocityAt);
    results.write(variables::pressure, 0, lastIteration,
                  [](const Position& p) { return static_cast<float>(1000 * std::hypot(p[0], p[1])); });
    writeTracks(results.file(), tracks);
    results.close();
    writeBeside(fileName, ".trk", tracks, writeTextTracks);
    writeBeside(fileName, ".xml", tracks, writeDrelinTracks);
    return "Swirl: a passage of 30 degrees without blades, radii 1 to 2 m, z from 0 to 1 m.\n"
           "Velocity = (-100 y, 100 x, 10) m/s. Pressure = 1000 r.\n"
           "A streamline from the middle of the inlet at radius r crosses the periodic sides 19 times and leaves after "
           "0.1 s and sqrt(100 r^2 + 1) m: 15.03 m at r = 1.5 m.\n"
           "Tracks of Drops: drop k of 8 takes that way at r = 1 + k/10 m; its diameter falls from k/10 mm to half of "
           "that. The last starts in the injection region Nozzle.\n"
           "The same tracks stand beside the results in a TROV4 file (.trk) and a DRELIN file (.xml, material Water "
           "Liquid, injections odd and even).\n";
}

} // namespace resultswriter
