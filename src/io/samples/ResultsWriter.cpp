/*
 * Writes a results file: the mesh or just a list of domains at the start, fields as they come, and
 * the catalogue of timesteps and variables on closing. A field that is written passes through
 * entry, which finds or creates the variable's record, and writeField, which stores the values and
 * widens a range in that record. The records gather locations, zones and ranges over all steps
 * until close writes them out. Settings and timesteps wait for close as well, so they must be
 * handed over before it. Records of fields that stand in other files come in through include.
 */
#include "io/samples/ResultsWriter.h"

#include "io/samples/MeshWriter.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cctype>

namespace resultswriter {

namespace {

constexpr size_t vertexGrain = 10000;

// Sorts a copy, so that model_ is in file order before the constructor's body writes from it.
Model sorted(Model model) {
    sortForFile(model);
    return model;
}

// Collects one value per item in the order of the items, which keeps the columns of a table
// aligned. items[0] stands inside decltype and is never evaluated, so an empty list simply gives
// an empty column.
template <class Items, class Get>
auto column(const Items& items, Get get) {
    std::vector<std::decay_t<decltype(get(items[0]))>> values;
    for (const auto& item : items)
        values.push_back(get(item));
    return values;
}

void appendRange(std::vector<float>& numbers, const FieldRange& range) {
    numbers.push_back(static_cast<float>(range.minimum));
    numbers.push_back(static_cast<float>(range.maximum));
}

// First the minimum of each component, then the maximum of each.
void appendComponents(std::vector<float>& numbers, const FieldRange& range) {
    for (const auto& components : {range.componentMinimum, range.componentMaximum})
        for (const double component : components)
            numbers.push_back(static_cast<float>(component));
}

} // namespace

// Cuts the name to 58 bytes, then turns letters to upper case and whatever isn't an ASCII letter
// or digit to an underscore: "Mesh Velocity.x" gives "MESH_VELOCITY_X". Different names can end up
// the same; entry tells them apart.
std::string solverName(const std::string& userName) {
    constexpr size_t longestName = 58;
    std::string name = userName.substr(0, longestName);
    // Taken as unsigned char, since isalnum and toupper are undefined for most negative values.
    // The test against 128 keeps out letters beyond ASCII that a locale may accept, so a character
    // of two UTF-8 bytes becomes two underscores.
    std::transform(name.begin(), name.end(), name.begin(), [](unsigned char c) {
        return std::isalnum(c) && c < 128 ? static_cast<char>(std::toupper(c)) : '_';
    });
    return name;
}

std::vector<std::string> settingLines(const Settings& settings) {
    return column(settings, [](const auto& setting) { return setting.first + " = " + setting.second; });
}

ResultsWriter::ResultsWriter(const std::string& fileName, Model model, Contents contents,
                             solverfile::Format largeArrays)
    : model_(sorted(std::move(model))), contents_(contents), file_(fileName, largeArrays) {
    if (contents == Contents::definitionAndResults)
        writeDefinition(file_, model_);
    else
        writeDomainList(file_, model_);
}

// Doesn't call close, so a writer that is just destroyed never writes its catalogue.
ResultsWriter::~ResultsWriter() = default;

// zoneNumber counts from 1, while the other methods take an index into model_.zones.
size_t ResultsWriter::zone(const std::string& name) const {
    return zoneNumber(model_, name) - 1;
}

// A second value under the same name replaces the first and keeps its place. Nothing reaches the
// file before close.
void ResultsWriter::setSetting(const std::string& name, const std::string& value) {
    const auto found = std::find_if(settings_.begin(), settings_.end(), [&](const auto& s) { return s.first == name; });
    if (found == settings_.end())
        settings_.emplace_back(name, value);
    else
        found->second = value;
}

// Finds the variable by its user name or adds it, and marks it as present in the zone. For a known
// variable just the name counts; its dimensions and the rest stay as they were at first. Callers
// finish with the reference before they call entry again, since a new record may move the others.
ResultsWriter::Entry& ResultsWriter::entry(const Variable& variable, size_t zone) {
    auto found = std::find_if(entries_.begin(), entries_.end(),
                              [&](const Entry& entry) { return entry.variable.name == variable.name; });
    if (found == entries_.end()) {
        Entry entry;
        entry.variable = variable;
        entry.solverName = solverName(variable.name);
        entry.isInZone.resize(model_.zones.size());
        const auto isTaken = [&](const std::string& name) {
            return std::any_of(entries_.begin(), entries_.end(),
                               [&](const Entry& other) { return other.solverName == name; });
        };
        // "Heat Flux" and "Heat.Flux" both give HEAT_FLUX; the one that comes second becomes
        // HEAT_FLUX2 or, if that is taken too, HEAT_FLUX3. The names thus depend on the order in
        // which the variables first appear.
        const std::string plainName = entry.solverName;
        for (int number = 2; isTaken(entry.solverName); ++number)
            entry.solverName = plainName + std::to_string(number);
        found = entries_.insert(entries_.end(), std::move(entry));
    }
    found->isInZone[zone] = 1;
    return *found;
}

// Puts a variable at vertices into the catalogue without writing a field, so the range has to come
// from the caller.
void ResultsWriter::addVariable(const Variable& variable, const std::vector<size_t>& zones, const FieldRange& range) {
    for (const size_t zone : zones) {
        Entry& noted = entry(variable, zone);
        noted.locations |= vertices;
        noted.vertexRange.include(range);
    }
}

// Leaves the name and the zones alone, as entry has seen to them. Locations are bit flags and join
// by or.
void ResultsWriter::Entry::include(const Entry& other) {
    locations |= other.locations;
    hasHybrid |= other.hasHybrid;
    vertexRange.include(other.vertexRange);
    hybridRange.include(other.hybridRange);
    elementRange.include(other.elementRange);
}

// Zones are matched by index, so both models need the same zones in the same order. Timesteps and
// settings aren't taken over; the caller has to add them.
void ResultsWriter::include(const ResultsWriter& other) {
    for (const Entry& theirs : other.entries_)
        for (size_t zone = 0; zone < theirs.isInZone.size(); ++zone)
            if (theirs.isInZone[zone])
                entry(theirs.variable, zone).include(theirs);
}

// The attributes hold the range of this one field, while the range passed in grows over all calls
// and ends up in the catalogue.
void ResultsWriter::writeField(Entry& entry, const std::string& where, int32_t step, std::span<const float> values,
                               FieldRange& range) {
    const int components = entry.variable.components;
    const FieldRange fieldRange = rangeOf(values, components);
    range.include(fieldRange);
    file_.setAttributes(fieldAttributes(entry.variable, fieldRange));
    // A scalar field passes 0 rather than a row length of 1.
    file_.write({"V/" + entry.solverName, where, step}, values, components == 1 ? 0 : components);
}

// The function runs inside parallelFor, so it must bear calls from several threads at once. Each
// chunk fills just its own part of values, which has its full size beforehand.
void ResultsWriter::write(const Variable& variable, size_t zone, int32_t step,
                          const std::function<float(const Position&)>& value) {
    const std::vector<Position>& positions = model_.zones[zone].vertices;
    std::vector<float> values(positions.size());
    yol::parallelFor(positions.size(), vertexGrain, [&](size_t begin, size_t end) {
        std::transform(positions.begin() + begin, positions.begin() + end, values.begin() + begin, value);
    });
    writeValues(variable, zone, "VX", step, values);
}

// Three numbers per vertex: index i fills values 3i to 3i + 2, so index 2 takes 6 to 8. The
// variable must have three components, or the rows in the file get the wrong length.
void ResultsWriter::write(const Variable& variable, size_t zone, int32_t step,
                          const std::function<Position(const Position&)>& value) {
    const std::vector<Position>& positions = model_.zones[zone].vertices;
    std::vector<float> values(positions.size() * 3);
    yol::parallelFor(positions.size(), vertexGrain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const Position vector = value(positions[i]);
            std::copy(vector.begin(), vector.end(), values.begin() + i * 3);
        }
    });
    writeValues(variable, zone, "VX", step, values);
}

// Stores the value as it is, one number per component instead of one row per vertex, yet under the
// place for vertices.
void ResultsWriter::writeConstant(const Variable& variable, size_t zone, int32_t step,
                                  const std::vector<float>& value) {
    writeValues(variable, zone, "VX", step, value);
}

// The place decides what is noted: "VX" means vertices, a name that starts with "FS" faces, and
// any other elements. Faces and elements share one range.
void ResultsWriter::writeValues(const Variable& variable, size_t zone, const std::string& place, int32_t step,
                                std::span<const float> values) {
    Entry& written = entry(variable, zone);
    const bool isAtVertices = place == "VX";
    written.locations |= isAtVertices ? vertices : place.starts_with("FS") ? faces : elements;
    writeField(written, zoneTag(zone) + "/" + place, step, values,
               isAtVertices ? written.vertexRange : written.elementRange);
}

// The vertices are written on the first call for a zone and ignored on later ones, so all
// variables and steps must pass values for the same vertices in the same order.
void ResultsWriter::writeHybrid(const Variable& variable, size_t zone, int32_t step,
                                std::span<const int32_t> boundaryVertices, std::span<const float> values) {
    Entry& written = entry(variable, zone);
    const std::string where = zoneTag(zone) + "/HX";
    if (zonesWithHybrid_.insert(zone).second) // the list counts for all variables
        file_.write({"R/KVXHX", where}, boundaryVertices);
    written.hasHybrid = true;
    writeField(written, where, step, values, written.hybridRange);
}

void ResultsWriter::writePhysics() {
    for (size_t i = 0; i < model_.zones.size(); ++i) {
        const Zone& zone = model_.zones[i];
        Settings settings = zone.settings;
        // Goes to the front of a copy, so the model's own settings stay as they are.
        settings.insert(settings.begin(), {"Type", zone.type});
        file_.writeStrings({"R/ZONE", zoneTag(i)}, settingLines(settings));
        if (!zone.phases.empty())
            file_.write({"R/PHASE/ZONE", zoneTag(i)}, zone.phases);
    }
    if (!model_.phases.empty()) {
        file_.writeStrings({"R/PHASE/NAME"}, column(model_.phases, [](const Phase& phase) { return phase.name; }));
        file_.write({"R/PHASE/KIND"},
                    column(model_.phases, [](const Phase& phase) { return static_cast<int32_t>(phase.kind); }));
    }
    file_.writeStrings({"R/BCP/TYPE"}, column(model_.boundaries, [](const Boundary& b) { return b.type; }));
    if (model_.interfaces.empty())
        return;
    file_.write({"R/ZIF/KIND"},
                column(model_.interfaces, [](const Interface& i) { return static_cast<int32_t>(i.kind); }));
    // Six numbers per interface, the two points of its axis. Interfaces that aren't rotational get
    // a row too, so that the rows match the kinds above.
    std::vector<double> axes;
    for (const Interface& interface : model_.interfaces)
        for (const Position& point : interface.axis)
            axes.insert(axes.end(), point.begin(), point.end());
    file_.write({"R/ZIF/AXIS"}, axes, 6);
}

// The arrays run in the order of steps_ or of entries_, so a timestep or variable has the same
// place in each of its arrays.
void ResultsWriter::writeCatalogue() {
    file_.write({"R/FORMAT"}, 1);
    file_.writeStrings({"R/SETTINGS"}, settingLines(settings_));

    // As soon as one step has a file of its own, every step gets an entry, which is empty for
    // those without.
    const bool hasOwnFiles = std::any_of(steps_.begin(), steps_.end(), [](const auto& s) { return !s.file.empty(); });
    file_.write({"R/STEP/NUM"}, column(steps_, [](const Timestep& step) { return step.number; }));
    file_.write({"R/STEP/TIME"}, column(steps_, [](const Timestep& step) { return step.time; }));
    file_.write({"R/STEP/ACC"}, column(steps_, [](const Timestep& step) { return step.accumulated; }));
    file_.write({"R/STEP/KIND"}, column(steps_, [](const Timestep& step) { return int32_t{step.isFull}; }));
    if (hasOwnFiles)
        file_.writeStrings({"R/STEP/FILE"}, column(steps_, [](const Timestep& step) { return step.file; }));

    std::vector<int32_t> attributes;
    std::vector<float> dimensions;
    std::vector<float> ranges;
    std::vector<int32_t> zones;
    for (const Entry& entry : entries_) {
        const Variable& variable = entry.variable;
        for (const int value : {variable.components, entry.locations, variable.userLevel, int{entry.hasHybrid},
                                int{variable.isBoundaryOnly}, int{variable.isRebuilt}})
            attributes.push_back(value);
        dimensions.insert(dimensions.end(), variable.dimensions.begin(), variable.dimensions.end());
        // The three overall ranges, 6 numbers, come before those of the components, 3 times 6 with
        // three components: together the 24 of rangeCount. Merging the two loops would change this
        // order.
        for (const FieldRange* const range : {&entry.vertexRange, &entry.hybridRange, &entry.elementRange})
            appendRange(ranges, *range);
        for (const FieldRange* const range : {&entry.vertexRange, &entry.hybridRange, &entry.elementRange})
            appendComponents(ranges, *range);
        // One flag per zone, which is why the row length below is the number of zones.
        zones.insert(zones.end(), entry.isInZone.begin(), entry.isInZone.end());
    }
    constexpr int attributeCount = 6;
    constexpr int dimensionCount = 10;
    constexpr int rangeCount = 24;
    file_.writeStrings({"R/VAR/NAME"}, column(entries_, [](const Entry& entry) { return entry.solverName; }));
    file_.writeStrings({"R/VAR/USER"}, column(entries_, [](const Entry& entry) { return entry.variable.name; }));
    file_.write({"R/VAR/ATTR"}, attributes, attributeCount);
    file_.write({"R/VAR/DIMS"}, dimensions, dimensionCount);
    file_.write({"R/VAR/RANGE"}, ranges, rangeCount);
    file_.write({"R/VAR/ZONES"}, zones, static_cast<int>(model_.zones.size()));
    file_.write({"R/VAR/TOTAL"},
                column(entries_, [](const Entry& entry) { return int32_t{entry.variable.isFaceTotal}; }));
    file_.writeStrings({"R/VAR/GROUP"}, column(entries_, [](const Entry& entry) { return entry.variable.group; }));
    file_.writeStrings({"R/VAR/QUANTITY"},
                       column(entries_, [](const Entry& entry) { return entry.variable.quantity; }));
    file_.writeStrings({"R/VAR/TEXT"}, column(entries_, [](const Entry& entry) { return entry.variable.description; }));
}

// The catalogue needs the variables, ranges and timesteps of all earlier calls, so nothing may be
// added after this. A file with results only gets neither physics nor expressions.
void ResultsWriter::close() {
    if (contents_ == Contents::definitionAndResults) {
        writePhysics();
        if (!model_.expressions.empty())
            file_.writeStrings({"G/EXPRESSIONS"}, settingLines(model_.expressions));
    }
    writeCatalogue();
    file_.close();
}

} // namespace resultswriter
