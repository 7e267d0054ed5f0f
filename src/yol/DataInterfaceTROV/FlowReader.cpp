/*
 * Finds integrated flows of a zone in the file and returns them in base units. storedAs gives the
 * name and dimensions for a type of flow; find adds the suffixes for phase and Fourier part and
 * settles whether a phase has its own flow or must do with the mixture's. edgeFlow scales a
 * mixture's flow by volume fractions itself, whereas boundaryFlow only marks it in isOfMixture and
 * leaves the values unscaled.
 */
#include "yol/DataInterfaceTROV/FlowReader.h"

#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceTROV/FieldReader.h"

#include <algorithm>

namespace yol {

namespace {

// How a flow is stored, and the dimensions of its values.
struct Flow {
    const char* what;
    // Exponents: momentum with 1, 1, -2 is mass times length over time squared.
    float mass, length, time;
};

const Flow& storedAs(trovdi::DIFlowType type) {
    static constexpr Flow flows[] = {{"G/MFLOIP", 1, 0, -1},    {"G/FLOWS/MOM", 1, 1, -2},    {"G/FLOWS/TKE", 1, 2, -3},
                                     {"G/FLOWS/TED", 1, 2, -4}, {"G/FLOWS/ENERGY", 1, 2, -3}, {"G/QFLOW", 1, 2, -3}};
    // The table is indexed by the type's number, so its order must follow that of DIFlowType. A
    // number outside takes the nearest entry: 9 gives the last one.
    return flows[std::clamp(int(type), 0, int(std::size(flows)) - 1)];
}

UnitDimensions dimensionsOf(const Flow& flow) {
    UnitDimensions dimensions;
    dimensions.setValue(UnitDimensions::MASS, flow.mass);
    dimensions.setValue(UnitDimensions::LENGTH, flow.length);
    dimensions.setValue(UnitDimensions::TIME, flow.time);
    return dimensions;
}

} // namespace

std::vector<std::string> FlowReader::names(trovdi::DIFlowType type, const std::string& baseName) const {
    const OpenCase::Step* last = open_.step(open_.finalTimestep());
    if (!last)
        return {};
    const trovfile::File& file = open_.file(last->file).file();
    const std::string what = storedAs(type).what;
    std::vector<std::string> names;
    // A flow may be stored as it is or by its Fourier parts, of which the first serves as the
    // sign.
    if (!file.sets(what).empty() || !file.sets(what + "/C1").empty())
        names.push_back(baseName);
    for (size_t i = 0; i < open_.phases().size(); ++i) {
        // Phase numbers in the file count from 1 in the order of phases().
        const std::string ofPhase = what + "/P" + std::to_string(i + 1);
        if (!file.sets(ofPhase).empty() || !file.sets(ofPhase + "/C1").empty())
            names.push_back(open_.phases()[i].name + "." + baseName);
    }
    return names;
}

// A phase's own flow, else that of the mixture, of which a fluid has its share. In a domain of several fluids the
// mixture alone has none: callers add up the phases.
FlowReader::Source FlowReader::find(trovdi::DIFlowType type, const OpenCase::DomainPlace& place,
                                    const std::string& phase, const std::string& where,
                                    const std::string& ending) const {
    const std::string what = storedAs(type).what;
    const std::vector<std::string> mixture = open_.phaseNames(1, place);
    const bool isMultiphase = mixture.size() > 1;
    if (phase.empty())
        return isMultiphase ? Source() : Source{open_.field(what + ending, where, -1), false};
    const auto known = std::find_if(open_.phases().begin(), open_.phases().end(),
                                    [&](const OpenCase::Phase& p) { return p.name == phase; });
    if (known != open_.phases().end()) {
        const std::string number = std::to_string(known - open_.phases().begin() + 1);
        const OpenCase::Field own = open_.field(what + "/P" + number + ending, where, -1);
        if (own.set)
            return {own, false};
    }
    const bool isShare = std::find(mixture.begin(), mixture.end(), phase) != mixture.end();
    const bool isSolid = mixture.empty(); // a solid domain has one flow of heat
    // A phase foreign to this domain gets a source without a data set, which callers take for
    // absent.
    return isShare || isSolid ? Source{open_.field(what + ending, where, -1), isMultiphase} : Source();
}

FieldValues FlowReader::edgeFlow(trovdi::DIFlowType type, const OpenCase::DomainPlace& place, const std::string& phase,
                                 const trovdi::EdgeMap& edges, const std::vector<float>& fractions) const {
    const Source source = find(type, place, phase, zoneTag(place.number, "ED"), "");
    if (!source.field.set)
        throw trovdi::DIFailure(trovdi::errorCode::notFound, "There are no flows through edges in the file.");
    FieldValues flow = readValues(source.field, edges.size(), 1, open_.units().toBase(dimensionsOf(storedAs(type))));
    // Without one fraction for each vertex the mixture's flow is returned as it is.
    if (source.isMixture && fractions.size() == size_t(place.zone().vertices))
        for (const auto& [edge, number] : edges) {
            float& value = flow[size_t(number) - 1];
            // The share is that of the vertex the flow comes from: -2 runs from the high vertex to
            // the low one, so a fraction of 0.25 at the high vertex gives -0.5.
            value *= fractions[size_t(value >= 0 ? edge.low : edge.high) - 1];
        }
    return flow;
}

bool FlowReader::boundaryFlow(trovdi::DIFlowType type, const OpenCase::DomainPlace& place, const std::string& phase,
                              const trovdi::DIFaceSet& faces, int coefficient, trovdi::DIFlowData& data) const {
    if (faces.number < 1 || faces.count == 0)
        return false;
    // The second part belongs to the sine of the mean: it is always zero, and never stored.
    const bool isZero = coefficient == 2;
    // Part 2 looks up part 1, which tells whether there is a flow and how long it is; the values
    // are zeroed below.
    const std::string ending = coefficient > 0 ? "/C" + std::to_string(isZero ? 1 : coefficient) : "";
    const Source source = find(type, place, phase, zoneTag(place.number, "FS" + std::to_string(faces.number)), ending);
    if (!source.field.set)
        return false;
    // How many numbers the file has for a face; the expected length is the number of faces times
    // this.
    const int numbers = int(source.field.file->file().header(*source.field.set).count);
    // Cleared only now: when the answer is false, the caller's data stay as they were.
    data = {};
    data.isVector = type == trovdi::DIFlowType::momentum;
    data.valuesPerFace = numbers;
    data.values =
        readValues(source.field, size_t(faces.count), numbers, open_.units().toBase(dimensionsOf(storedAs(type))));
    if (isZero)
        std::fill(data.values.begin(), data.values.end(), 0.f);
    data.isOfMixture = source.isMixture;
    return true;
}

} // namespace yol
