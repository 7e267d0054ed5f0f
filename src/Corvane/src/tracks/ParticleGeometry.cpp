/*
 * Holds points that each lie between two nodes of the stored tracks or cloud, and brings any
 * stored list of values to these points by interpolation. The positions go through this in the
 * constructor, and variables do when they are first asked for, through the read function the
 * geometry was given. A name that this function doesn't know yields no variable here.
 */
#include "Corvane/src/tracks/ParticleGeometry.h"

#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/DomainGeometryBase.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {

ParticleGeometry::ParticleGeometry(TrackLines tracks, const std::vector<float>& positions, ReadValues read,
                                   std::vector<std::string> domains)
    : points_(std::move(tracks.points)), starts_(std::move(tracks.starts)), read_(std::move(read)),
      domains_(std::move(domains)) {
    // Needs points_, which the initialisers have filled by now. The lines can still be moved
    // afterwards, since just the points and starts were taken from `tracks`.
    getVertices().redefine(getValuesAtPoints(positions, 3, "Position"));
    getLines() = std::move(tracks.lines);
}

bool ParticleGeometry::buildInterpolants() {
    std::unique_ptr<Interpolant> interpolant = DomainGeometryBase::makeExternalInterpolant(getVertices(), domains_);
    if (!interpolant)
        return false;
    setInterpolant(std::move(interpolant));
    return true;
}

// The order decides who owns a name: variables of the geometry itself come first, then components
// of a vector that belongs to an object, and stored values last. Locations other than vertices end
// after the first step.
std::unique_ptr<Variable> ParticleGeometry::makeFundamentalVariable(const std::string& name, VarLocation location) {
    if (auto geometric = Geometry::makeFundamentalVariable(name, location);
        geometric || location != VarLocation::Vertex)
        return geometric;
    if (const VariableZAQObject* object = VariableUtilities::findVariableObject(name);
        object && object->getValue("Recipe") == "Vector Component" && !object->getValue("Related Object").empty()) {
        const VectorVariable* vector = getVectorVariable(object->getValue("Variable"));
        // Objects count components from 1 and ScalarVariable from 0, so 3 becomes 2. An index
        // outside 1 to 3, or a missing vector, gives no variable, and the stored values are not
        // asked instead.
        const int component = object->getIntValue("Component Index") - 1;
        return vector && component >= 0 && component < 3 ? std::make_unique<ScalarVariable>(*vector, component)
                                                         : nullptr;
    }

    const NodeValues stored = read_(name);
    if (stored.values.empty() || (stored.components != 1 && stored.components != 3))
        return nullptr;
    std::vector<float> values = getValuesAtPoints(stored.values, static_cast<size_t>(stored.components), name);
    if (stored.components == 1)
        return std::make_unique<ScalarVariable>(FloatYOLVectorConcrete(std::move(values)), VarType::Local);
    TripletYOLVector vectors;
    vectors.redefine(std::move(values));
    return std::make_unique<VectorVariable>(std::move(vectors), VarType::Local);
}

// A variable made here is added to the geometry, so its values are read once and found by name the
// next time. Just those of type Local count as own, which is the type that stored values get; for
// others the result is null although they exist.
const Variable* ParticleGeometry::getOwnVariable(const std::string& name) {
    const Variable* known = findVariable(name);
    if (!known)
        if (std::unique_ptr<Variable> made = makeFundamentalVariable(name, VarLocation::Vertex)) {
            made->setName(name);
            known = addVariable(std::move(made), VarLocation::Vertex);
        }
    return known && known->getGlobalType() == VarType::Local ? known : nullptr;
}

std::vector<float> ParticleGeometry::getValuesAtPoints(const std::vector<float>& ofNodes, size_t components,
                                                       const std::string& name) const {
    std::vector<float> values(points_.size() * components);
    // Blocks may run at the same time without locks, because each writes to the entries of its own
    // points and reads shared data that doesn't change.
    parallelFor(points_.size(), 1 << 14, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const auto from = static_cast<size_t>(points_[i].from), to = static_cast<size_t>(points_[i].to);
            // The division drops an incomplete last node: 7 numbers with 3 components make 2
            // nodes, so node 2 is refused before it would be read past the end.
            if (std::max(from, to) >= ofNodes.size() / components)
                throw data::invalid(UserMsg("'%1' has only %2 values, fewer than there are particle positions.")
                                        .arg(name)
                                        .arg(ofNodes.size() / components));
            for (size_t c = 0; c < components; ++c) {
                const float a = ofNodes[from * components + c], b = ofNodes[to * components + c];
                // Between nodes with 8 and 12 a share of 0.25 gives 9. Each component is tested by
                // itself, so one may be undefined while its neighbours are not.
                values[i * components + c] = isDefined(a) && isDefined(b) ? a + (b - a) * points_[i].share : UNDEFINED;
            }
        }
    });
    return values;
}

} // namespace yol
