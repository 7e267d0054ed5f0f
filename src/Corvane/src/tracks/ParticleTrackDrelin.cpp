// The particle tracks of the other solver's files.

#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/tracks/DrelinTrackFile.h"
#include "Corvane/src/tracks/ParticleTrackUtils.h"
#include "Corvane/src/tracks/TrackSource.h"
#include "Corvane/src/variables/RelatedVariables.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

// The x name is the same in both systems, so only the second and third names tell which one a file
// uses.
const Names cartesianPosition = {"Particle X Position", "Particle Y Position", "Particle Z Position"};
const Names cylindricalPosition = {"Particle X Position", "Particle Radial Position", "Particle Theta Position"};
const Names cartesianVelocity = {"Particle X Velocity", "Particle Y Velocity", "Particle Z Velocity"};
const Names cylindricalVelocity = {"Particle X Velocity", "Particle Radial Velocity", "Particle Swirl Velocity"};
constexpr const char* variableGroup = "DRELIN Particle Tracks";

// The quantities of a file as the variables of one material, in base units.
class DrelinQuantities {
  public:
    DrelinQuantities(const std::string& path, std::string material)
        : file_(DrelinTrackFile::open(path)), material_(std::move(material)) {}

    bool has(const std::string& quantity) const { return std::ranges::count(file_->getVariableNames(), quantity) > 0; }
    std::vector<float> read(const std::string& quantity) const;
    std::vector<float> readPositions() const;
    NodeValues readVariable(const std::string& name) const;
    std::vector<trovdi::DIVariableInfo> describeVariables() const;

    DrelinTrackFile& file() const { return *file_; }

  private:
    bool hasAll(const Names& quantities) const {
        return std::ranges::all_of(quantities, [&](const std::string& quantity) { return has(quantity); });
    }
    // Of a case that is symmetric about the x axis.
    bool isRadial() const {
        // A file that has the y or z position as well counts as Cartesian, and its stored
        // coordinates are used as they are.
        return hasAll(cylindricalPosition) && !has(cartesianPosition[1]) && !has(cartesianPosition[2]);
    }
    std::string getName(const std::string& quantity) const {
        return material_ + "." + drelinVariableDisplayName(quantity, false);
    }
    std::string getUnits(const std::string& quantity) const;
    std::vector<float> readVectors(const Names& components) const;
    std::vector<float> readRadialVelocity(size_t component) const;

    // Shared, so that the copy which readDrelinTracks puts into its reader function works on the
    // same open file and keeps it alive.
    std::shared_ptr<DrelinTrackFile> file_;
    std::string material_;
};

// Values in units that mean nothing here are plain numbers.
std::string DrelinQuantities::getUnits(const std::string& quantity) const {
    std::string units = file_->getVariableUnits(quantity);
    try {
        // The dimensions are thrown away: the call is only there to throw data::invalid for units
        // that the converter does not know. Other exceptions pass through.
        UnitsConverter::instance().dimsFromUnits(units);
        return units;
    } catch (const data::invalid&) {
        return "";
    }
}

std::vector<float> DrelinQuantities::read(const std::string& quantity) const {
    std::vector<float> values = file_->readFloats(quantity);
    UnitsConverter::instance().convertToBase(getUnits(quantity), values);
    return values;
}

// Weaves three lists into one, x y z for each node: with two nodes, the second component lands at
// places 1 and 4. The components must have the same length, as each of them sets the size anew.
std::vector<float> DrelinQuantities::readVectors(const Names& components) const {
    file_->fetch(components);
    std::vector<float> vectors;
    for (size_t c = 0; c < 3; ++c) {
        const std::vector<float> values = read(components[c]);
        vectors.resize(3 * values.size());
        for (size_t i = 0; i < values.size(); ++i)
            vectors[3 * i + c] = values[i];
    }
    return vectors;
}

// Positions come out as x, y and z whichever system the file uses. A radius of 2 at a quarter turn
// becomes y = 0 and z = 2, while x stays.
std::vector<float> DrelinQuantities::readPositions() const {
    if (!isRadial())
        return readVectors(cartesianPosition);
    std::vector<float> positions = readVectors(cylindricalPosition);
    for (size_t i = 0; i < positions.size(); i += 3) {
        // Both are copied first, because the next line overwrites the radius that the line after
        // it still needs. The angle has to be in radians for std::cos.
        const float radius = positions[i + 1], angle = positions[i + 2];
        positions[i + 1] = radius * std::cos(angle);
        positions[i + 2] = radius * std::sin(angle);
    }
    return positions;
}

// Component 1 is along y, 2 along z.
std::vector<float> DrelinQuantities::readRadialVelocity(size_t component) const {
    // At a quarter turn, a radial velocity of 3 and a swirl of 1 give -1 along y and 3 along z.
    const std::vector<float> velocities = readVectors(cylindricalVelocity);
    // Holds the angles at first; each is taken out before the result goes in its place.
    std::vector<float> values = read(cylindricalPosition[2]);
    for (size_t i = 0; i < values.size(); ++i) {
        const float radial = velocities[3 * i + 1], swirl = velocities[3 * i + 2], angle = values[i];
        values[i] = component == 1 ? radial * std::cos(angle) - swirl * std::sin(angle)
                                   : radial * std::sin(angle) + swirl * std::cos(angle);
    }
    return values;
}

// A shown name is not turned back into a quantity; each quantity's shown name is compared with it
// instead. The order of the tests decides when more than one fits, and an unknown name gives empty
// values.
NodeValues DrelinQuantities::readVariable(const std::string& name) const {
    // The vector goes before a quantity of the file with the same name, which describeVariables
    // leaves out in the same case.
    if (name == getName("Particle Velocity") && hasAll(cartesianVelocity))
        return {readVectors(cartesianVelocity), 3};
    // With radial positions, y and z are worked out from the radial and swirl parts, even if the
    // file has a quantity of that name.
    for (const size_t component : {1u, 2u})
        if (name == getName(cartesianVelocity[component]) && isRadial() && hasAll(cylindricalVelocity))
            return {readRadialVelocity(component)};
    for (const std::string& quantity : file_->getVariableNames())
        if (name == getName(quantity))
            return {read(quantity)};
    return {};
}

std::vector<trovdi::DIVariableInfo> DrelinQuantities::describeVariables() const {
    std::vector<trovdi::DIVariableInfo> variables;
    for (const std::string& quantity : file_->getVariableNames()) {
        const bool isVector = quantity == "Particle Velocity" && hasAll(cartesianVelocity);
        // Positions reach the geometry through readPositions, so they are not offered as
        // variables; the radial and theta ones are.
        if (isVector || std::ranges::count(cartesianPosition, quantity) > 0)
            continue;
        const auto [min, max] = file_->getVariableRange(quantity);
        // The range has to be converted like the values in read, or it would not fit them.
        std::vector<float> range = {min, max};
        UnitsConverter::instance().convertToBase(getUnits(quantity), range);
        variables.push_back(describeVariable(getName(quantity), variableGroup, getUnits(quantity), range[0], range[1]));
    }
    if (hasAll(cartesianVelocity)) {
        // The vector is announced without a range; its three components are in the list with
        // theirs, from the loop above.
        variables.push_back(
            describeVariable(getName("Particle Velocity"), variableGroup, getUnits(cartesianVelocity[0])));
        variables.back().type = 3;
    }
    return variables;
}

// Those of the object's material, unless it names them.
std::set<int> findInjections(const ZAQObject& object, const DrelinTrackFile& file, const std::string& material) {
    // Numbers given by the object are taken as they are, without a look at the file, and the
    // material then plays no part.
    const std::vector<int> named = object.getIntArray("Injection ID List");
    if (!named.empty())
        return {named.begin(), named.end()};
    std::set<int> numbers;
    std::set<std::string> materials;
    for (const DrelinTrackFile::Injection& injection : file.getInjections()) {
        materials.insert(injection.material);
        if (injection.material == material)
            numbers.insert(injection.number);
    }
    // The set returned is never empty: without a match the user is told which materials the file
    // does have.
    if (numbers.empty())
        throw data::invalid(UserMsg("%1 needs a 'Track Material' that its file has. There are: %2.")
                                .arg(object.getName())
                                .arg(StringUtilities::setToString(materials, ',')));
    return numbers;
}

// The numbers of the injections that "Injection Filter" names; none when it names all that it could, or nothing.
std::optional<std::set<int64_t>> findShownInjections(const ZAQObject& object, const DrelinTrackFile& file) {
    const std::set<std::string> shown = StringUtilities::stringToSet(object.getValue("Injection Filter"), ',');
    const std::set<std::string> offered = StringUtilities::stringToSet(object.getValue("Injection Filter List"), ',');
    // Both sets are sorted, as std::ranges::includes needs. If A and B are offered, a filter of A,
    // B and C lets everything through, while a filter of A alone goes on to the numbers.
    if (offered.empty() ? shown.empty() : std::ranges::includes(shown, offered))
        return {};
    std::set<int64_t> numbers;
    for (const DrelinTrackFile::Injection& injection : file.getInjections())
        if (shown.contains(injection.name))
            numbers.insert(injection.number);
    // An empty set differs from no set: with it, listTracks marks each track as not injected.
    // Names that the file lacks drop out silently.
    return numbers;
}

std::vector<TrackFacts> listTracks(const ZAQObject& object, const DrelinQuantities& quantities,
                                   const DrelinTrackFile::Tracks& nodesOfTracks) {
    const std::optional<std::set<int64_t>> shown = findShownInjections(object, quantities.file());
    // Read only if there is a filter; without one, isInjected is true before this empty list is
    // looked at.
    const std::vector<int64_t> injections =
        shown ? quantities.file().readIntegers("Injection") : std::vector<int64_t>();
    const std::vector<float> diameters =
        quantities.has("Particle Diameter") ? quantities.read("Particle Diameter") : std::vector<float>();
    std::vector<TrackFacts> tracks;
    for (const auto& [identifier, nodes] : nodesOfTracks) {
        // A track is judged by its first node alone, so its node list must not be empty. A
        // diameter that changes along the way counts with its starting value.
        const auto first = static_cast<size_t>(nodes.front());
        tracks.push_back({.number = identifier,
                          .diameter = diameters.empty() ? UNDEFINED : diameters[first],
                          .isInjected = !shown || shown->contains(injections[first])});
    }
    return tracks;
}

TrackWindow makeWindow(const ZAQObject& object, const DrelinQuantities& quantities, const std::string& domain) {
    const TROVDIImp* results = OpenCases::getDI(domain, "");
    const std::optional<TrackLimits> limits = results ? findTrackLimits(object, *results) : std::nullopt;
    // The default window has no values, and the evaluator then shows every node.
    if (!limits)
        return {};
    const std::string quantity = "Particle " + limits->type;
    if (quantities.has(quantity))
        return {quantities.read(quantity), limits->lower, limits->upper};
    // Another limit that the file cannot serve is dropped with a warning and the tracks are shown
    // whole; for time the calculation stops.
    if (limits->type != "Time") {
        warnOfMissingData(object, "Track Limit Type");
        return {};
    }
    throw data::error(UserMsg("Required variable data for variable %1 does not exist!").arg(quantity));
}

} // namespace

CaseTracks readDrelinTracks(const ZAQObject& object, const std::string& file, const std::vector<std::string>& domains) {
    const std::string material = ParticleTrackUtils::getMaterial(object);
    const DrelinQuantities quantities(file, material);
    const DrelinTrackFile::Tracks& nodes =
        quantities.file().getTracks(findInjections(object, quantities.file(), material));

    CaseTracks tracks;
    tracks.all = listTracks(object, quantities, nodes);
    tracks.variables = quantities.describeVariables();
    // One side for each node. With sides 0, 0, 1, 1 the line breaks between the second and third
    // node, and the track goes on as a new piece.
    const std::vector<float> sides =
        quantities.has("Periodic Side") ? quantities.read("Periodic Side") : std::vector<float>();
    const auto isJump = [&](int from, int to) { return !sides.empty() && sides.data()[from] != sides.data()[to]; };
    ParticleTrackSegmentEvaluator evaluator(makeWindow(object, quantities, domains.front()));
    const TrackKnowledge knowledge{
        .hasDiameters = true, .hasInjections = true, .identifierBits = DrelinTrackFile::getIdentifierBits()};
    const TrackChoice choice = selectTracks(object, tracks.all, knowledge);
    tracks.leftOut = choice.leftOut;
    // These are places in tracks.all, not track numbers, so that list must keep its order; the
    // number is needed to find the nodes.
    for (const size_t track : choice.shown) {
        const uint64_t number = tracks.all[track].number;
        tracks.displayed.push_back(number);
        evaluator.addTrack(number, nodes.at(number), isJump);
    }
    // Captured by copy, so that the function can still be called after this one has returned.
    const auto readValues = [quantities](const std::string& name) { return quantities.readVariable(name); };
    // The tracks of a file make one geometry, kept under the first domain, so there must be at
    // least one domain. finish() moves the lines out, so it comes once, after the last track.
    tracks.geometries[domains.front()] =
        std::make_unique<ParticleGeometry>(evaluator.finish(), quantities.readPositions(), readValues, domains);
    return tracks;
}

} // namespace yol
