/*
 * Finds pairs of meshes whose densities lie so far apart that a variable jumps between them.
 * UnlikeFluids::find first sorts out variables that go on regardless, then has compareFluids
 * compare the density ranges of each two meshes. Those far apart are passed to FlowThroughJoints,
 * which reads densities and velocities in the elements and drops the pair if the mass flow goes
 * on. A mesh whose densities can't be read forms no pair, whereas unknown velocities leave a pair
 * in place.
 */
#include "Corvane/src/store/UnlikeFluids.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/JointFaces.h"
#include "Corvane/src/store/LastUsed.h"
#include "Corvane/src/store/NumberedElements.h"
#include "Corvane/src/store/SharedNodes.h"
#include "Corvane/src/store/StationaryFrame.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/ZAQCore/GenericZAQObject.h"

namespace yol {

namespace {

const std::string density = "Density";

// Dimensions decide where they are known, else the name does. The names lack their first letter so
// that "Velocity" and "velocity" both match.
bool goesOn(const std::string& variable, const TROVDIImp& results) {
    // These must be ruled out first: "Total Pressure" would otherwise pass by its dimensions.
    for (const char* ofFluid : {"Total", "Stagnation", "Dynamic", "Sound"}) // they hold a density, or a compressibility
        if (variable.find(ofFluid) != std::string::npos)
            return false;
    const auto info = results.getVariableInfoMap().find(variable);
    const bool isInFile = info != results.getVariableInfoMap().end();
    const GenericZAQObject* object = isInFile ? nullptr : DataStorage::instance()->getVariableObject(variable);
    const auto dimensionsOf = [](const std::string& units) { return UnitsConverter::instance().dimsFromUnits(units); };
    const UnitDimensions dimensions = isInFile ? UnitDimensions(info->second.dimensions)
                                      : object ? dimensionsOf(object->getValue("Base Units"))
                                               : UnitDimensions();
    for (const auto& [name, units] : {std::pair("elocity", "m s^-1"), {"ressure", "Pa"}, {"emperature", "K"}})
        if (dimensions.isDimensionless() ? variable.find(name) != std::string::npos : dimensions == dimensionsOf(units))
            return true;
    return false;
}

trovdi::DIVarRanges readDensities(const std::string& domain, TROVDIImp& results) {
    trovdi::DIVarRanges range;
    // Stays invalid when no set is read, which keeps the mesh out of every comparison.
    range.isValid = false;
    if (results.isSolid(domain) || !results.hasVariable(density, domain))
        return range;
    try {
        const trovdi::DISetValues read = results.readElementVariable(density, domain);
        for (const auto& [set, values] : read.sets)
            range.merge(trovdi::DIVarRanges::of(values, read.components));
    } catch (const trovdi::DIFailure&) { // who asks for the density itself is told
        range.isValid = false;
    }
    return range;
}

// Of all elements, in the order of their numbers.
std::vector<Triplet> readElements(const std::string& variable, const DomainGeometry& mesh, TROVDIImp& results) {
    std::vector<Triplet> all;
    if (!results.hasVariable(variable, mesh.getName()))
        return all;
    try {
        const trovdi::DISetValues read = results.readElementVariable(variable, mesh.getName());
        const auto components = size_t(read.components);
        // The place in the result has to equal the element's number. One set that is absent or has
        // another size would shift all that follow, so then nothing is returned.
        for (const ShapeSet* set : mesh.getElementSets()) {
            const auto values = read.sets.find(Geometry::getElementSetName(set->getSetNumber()));
            if (values == read.sets.end() || values->second.size() != set->size() * components)
                return {};
            const float* value = values->second.data();
            for (size_t i = 0; i < set->size(); ++i, value += components)
                all.push_back(components == 3 ? Triplet(value[0], value[1], value[2]) : Triplet(value[0], 0, 0));
        }
    } catch (const trovdi::DIFailure&) { // who asks for these values themselves is told
        all.clear();
    }
    return all;
}

// Whether the mass flow goes on between two meshes rather than the velocity. At a surface that rests neither does.
class FlowThroughJoints {
  public:
    // Keeps references to both arguments, which must outlive this object.
    FlowThroughJoints(const std::vector<const DomainGeometry*>& meshes, TROVDIImp& results)
        : meshes_(meshes), results_(results),
          faces_(JointFaces::find(meshes, SharedNodes::find(meshes, results, density, SharedNodes::Common::places),
                                  results)) {}

    bool goesOn(uint32_t mesh, uint32_t otherMesh) {
        // Both references hold although the second read may add an entry, since a std::map doesn't
        // move its elements.
        const Flow &own = read(mesh), &other = read(otherMesh);
        if (!own.isKnown() || !other.isKnown())
            return false;
        const NumberedElements elements(*meshes_[mesh]);
        double ofVelocity = 0, ofFlow = 0; // how far they jump, in kg/s
        // Both sums are in kg/s, so they can be compared. With densities of 1000 and 10 and speeds
        // of 1 and 100 through an area of 1, the velocity's jump counts 10 * 99 = 990 and the
        // flow's 0: the flow goes on. With a speed of 2 on both sides the velocity's jump is 0 and
        // the flow's 1980, so it doesn't.
        for (const JointFaces::Contact& contact : faces_->getContacts(mesh)) {
            if (contact.otherMesh != otherMesh)
                continue;
            const Triplet velocity = own.velocities[contact.element];
            Triplet otherVelocity = other.velocities[contact.otherElement];
            if (velocity.hasInvalidComponent() || otherVelocity.hasInvalidComponent())
                continue;
            // The other side's velocity has to be brought through the joint's move before the two
            // can be compared.
            if (contact.moved != 0)
                otherVelocity =
                    faces_->getPassages().getMove(otherMesh, contact.moved).transformDirection(otherVelocity);
            const Shape element = elements[contact.element];
            const TripletD area =
                FacePolygon(element.getFace(contact.side), element.getVertices(), meshes_[mesh]->getVertices().data())
                    .areaVector() *
                double(contact.part);
            const double density = own.densities[contact.element].x(),
                         otherDensity = other.densities[contact.otherElement].x(), speed = TripletD(velocity).dot(area),
                         otherSpeed = TripletD(otherVelocity).dot(area);
            // Weighed with the smaller density, so that the heavy fluid doesn't make a small jump
            // in velocity look large.
            ofVelocity += std::min(density, otherDensity) * std::abs(speed - otherSpeed);
            ofFlow += std::abs(density * speed - otherDensity * otherSpeed);
        }
        // Strictly less, so a surface without any flow, where both sums are 0, gives false and the
        // pair stays.
        return ofFlow < ofVelocity / 2;
    }

  private:
    struct Flow {
        std::vector<Triplet> densities, velocities;
        bool isKnown() const { return !densities.empty() && densities.size() == velocities.size(); }
    };

    const Flow& read(uint32_t mesh) {
        // Each mesh is read once, even when it takes part in several pairs.
        const auto [flow, isNew] = ofMeshes_.try_emplace(mesh);
        if (isNew) {
            const std::string velocity = "Velocity", // in any frame: a row doesn't turn through its joint
                other = StationaryFrame::findOtherVelocity(velocity, meshes_[mesh]->getName());
            flow->second = {readElements(density, *meshes_[mesh], results_),
                            readElements(other.empty() ? velocity : other, *meshes_[mesh], results_)};
        }
        return flow->second;
    }

    const std::vector<const DomainGeometry*>& meshes_;
    TROVDIImp& results_;
    std::shared_ptr<const JointFaces> faces_;
    std::map<uint32_t, Flow> ofMeshes_;
};

UnlikeFluids::Pairs compareFluids(const std::vector<const DomainGeometry*>& meshes, TROVDIImp& results) {
    std::vector<trovdi::DIVarRanges> ranges;
    for (const DomainGeometry* mesh : meshes)
        ranges.push_back(readDensities(mesh->getName(), results));
    // Within a gas neither shocks nor flames reach it.
    constexpr float leastRatio = 25;
    // A gas of at most 1.2 kg/m³ reaches 30 after the factor, far below a liquid of 998. Densities
    // that touch zero or less are left out, as a ratio to them says nothing.
    const auto isFarBelow = [&](const trovdi::DIVarRanges& one, const trovdi::DIVarRanges& other) {
        return one.isValid && other.isValid && one.min > 0 && one.max * leastRatio < other.min;
    };
    UnlikeFluids::Pairs pairs;
    std::optional<FlowThroughJoints> flow;
    // Visits each two meshes once and enters both orders, which the sort below then brings into
    // line.
    for (uint32_t a = 0; a < meshes.size(); ++a)
        for (uint32_t b = 0; b < a; ++b) {
            if (!isFarBelow(ranges[a], ranges[b]) && !isFarBelow(ranges[b], ranges[a]))
                continue;
            // Built when the first candidate turns up, because it searches all meshes for faces
            // that touch.
            if (!flow)
                flow.emplace(meshes, results);
            if (!flow->goesOn(a, b))
                pairs.insert(pairs.end(), {{a, b}, {b, a}});
        }
    std::ranges::sort(pairs);
    return pairs;
}

} // namespace

UnlikeFluids::Pairs UnlikeFluids::find(const std::vector<const DomainGeometry*>& meshes, TROVDIImp& results,
                                       const std::string& variable) {
    // The comparison reads densities in the elements, so without them there is nothing to go by.
    const auto locations = static_cast<VarLocation>(results.getVariableLocationFlags(density));
    if (meshes.size() < 2 || !includes(locations, VarLocation::Element) || goesOn(variable, results))
        return {};
    // The variable isn't part of the key: once goesOn has let it through, the pairs depend on the
    // meshes and the timestep alone.
    auto& known = getKept<LastUsed<std::pair<std::vector<uint64_t>, int>, Pairs>>(meshes);
    return known.get({getRevisions(meshes), results.getCurrentTimestep()},
                     [&] { return compareFluids(meshes, results); });
}

} // namespace yol
