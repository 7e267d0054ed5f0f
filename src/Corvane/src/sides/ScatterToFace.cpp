/*
 * Fills in values on boundary faces from the elements behind them, in two stages. add() is called
 * first for each domain and collects its boundaries as surfaces, each with one or more sets of
 * faces. scatter() then goes through them: vectors on planes of symmetry are turned into the
 * plane, and after that the surfaces on both sides of an interface are looked up by name and
 * filled together, face by face in the order of their lists.
 */
#include "Corvane/src/sides/ScatterToFace.h"

#include "Corvane/src/store/StationaryFrame.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"

namespace yol {

namespace {

bool hasValues(const Variable& variable, const BoundaryFaces& faces) {
    return SetValues(variable, VarLocation::Face, faces.getName()).size() > 0;
}

void setValues(Variable& variable, const BoundaryFaces& faces, const TripletYOLVector& values) {
    const Variable::Description place{VarType::Conservative, VarLocation::Face, faces.getName()};
    // A scalar travels in the first component of the triplets, so that both kinds of variables can
    // share the code below.
    if (auto* vector = dynamic_cast<VectorVariable*>(&variable))
        vector->setTripletValues(values, place);
    else
        static_cast<ScalarVariable&>(variable).setFloatValues(
            FloatYOLVectorConcrete(FloatYOLVectorComponent(values, 0)), place);
}

// Whether the solver writes the variable on boundaries at all.
bool isOnFaces(const Variable& variable, const TROVDIImp& results) {
    return includes(static_cast<VarLocation>(results.getVariableLocationFlags(variable.getName())), VarLocation::Face);
}

// Of the elements behind the faces.
TripletYOLVector getValuesBehind(const ElementValues& values, const BoundaryFaces& faces) {
    // Faces without an element, or whose element has no value, stay undefined, so the list still
    // has one entry per face.
    TripletYOLVector found(faces.size(), Triplet::undefined());
    for (size_t i = 0; i < faces.size(); ++i)
        if (const auto [element, side] = faces[i]; element && values.has(element))
            found[i] = values[element];
    return found;
}

} // namespace

// Only pointers are kept, so the mesh and the variable must live until scatter() is done.
void ScatterToFace::add(const DomainGeometry& mesh, Variable& variable) {
    if (variable.getElementSetNames().empty())
        return;
    std::string boundary;
    for (BoundaryFaces& faces : BoundaryFaces::find(mesh, results_)) {
        // Compares with the set just before, so the sets of a boundary have to follow one another
        // to end up in one surface. Each surface gets at least one set, on which the calls of
        // front() elsewhere rely.
        if (faces.getBoundary() != boundary)
            surfaces_.push_back({&variable, &mesh, {}});
        // The name is needed for the next round and must be read before the set is moved away.
        boundary = faces.getBoundary();
        surfaces_.back().faces.push_back(std::move(faces));
    }
}

void ScatterToFace::scatter() {
    for (const Surface& surface : surfaces_)
        if (surface.variable->isVector() && surface.faces.front().getType() == "SYMMETRY")
            fillSymmetryPlane(surface);
    fillInterfaces();
}

void ScatterToFace::fillSymmetryPlane(const Surface& surface) {
    // One set with values is enough to leave the whole plane as it is.
    for (const BoundaryFaces& faces : surface.faces)
        if (hasValues(*surface.variable, faces))
            return;
    const ElementValues elements(*surface.variable, *surface.mesh);
    for (const BoundaryFaces& faces : surface.faces) {
        TripletYOLVector values = getValuesBehind(elements, faces);
        for (size_t i = 0; i < values.size(); ++i)
            if (const auto [element, side] = faces[i]; element)
                values[i] = intoPlane(values[i], element.getAreaVectorForFace(side, surface.mesh->getVertices()));
        setValues(*surface.variable, faces, values);
    }
}

// Null where no domain has such a boundary. The pointer goes into surfaces_, so it holds only
// until the next add().
const ScatterToFace::Surface* ScatterToFace::find(const std::string& boundary) const {
    const auto found = std::find_if(surfaces_.begin(), surfaces_.end(), [&](const Surface& surface) {
        return surface.faces.front().getBoundary() == boundary;
    });
    return found == surfaces_.end() ? nullptr : &*found;
}

// A rotor and a stator see different velocities.
bool ScatterToFace::isSeenAlike(const Surface& one, const Surface& other) const {
    // The frames matter only for variables that depend on them. They are counted from the first
    // mesh given, so 0 for the second means that both share one.
    return !StationaryFrame::isSeenFromDomain(one.variable->getName(), one.mesh->getName()) ||
           StationaryFrame::findFrames({one.mesh, other.mesh}, results_)[1] == 0;
}

void ScatterToFace::fillInterfaces() {
    std::vector<std::pair<std::string, std::string>> pairs;
    // One look at the first surface is enough, since all of them carry the same variable. If the
    // solver never writes it on faces, no interface is filled.
    if (!surfaces_.empty() && isOnFaces(*surfaces_.front().variable, results_))
        pairs = results_.getConformalInterfacePairs();
    for (const auto& [first, second] : pairs) {
        const Surface *const a = find(first), *const b = find(second);
        if (!a || !b || a->variable->isVector() != b->variable->isVector())
            continue; // a solid beside a fluid has no such variable
        const Surface &one = *a, &other = *b;
        if (results_.isSolid(one.mesh->getNameInFile()) || results_.isSolid(other.mesh->getNameInFile()))
            continue; // another material has other properties, and another slope of the temperature
        // Faces are matched by their place in the lists, so both sides need as many sets, with as
        // many faces in each. Otherwise the remaining interfaces are left alone, too; those
        // already filled stay so.
        bool fits = one.faces.size() == other.faces.size();
        for (size_t i = 0; fits && i < one.faces.size(); ++i)
            fits = one.faces[i].size() == other.faces[i].size();
        if (!fits) {
            warn(UserMsg("Conformal interface sizes are not same"));
            return;
        }
        const ElementValues elements(*one.variable, *one.mesh), otherElements(*other.variable, *other.mesh);
        for (size_t set = 0; set < one.faces.size(); ++set) {
            // Values on one side are enough to keep this set from being filled on either.
            if (hasValues(*one.variable, one.faces[set]) || hasValues(*other.variable, other.faces[set]))
                continue;
            TripletYOLVector values = getValuesBehind(elements, one.faces[set]);
            const TripletYOLVector behind = getValuesBehind(otherElements, other.faces[set]);
            // A mean of velocities from two frames would mean nothing, so each side takes what its
            // own elements have.
            if (!isSeenAlike(one, other)) {
                setValues(*one.variable, one.faces[set], values);
                setValues(*other.variable, other.faces[set], behind);
                continue;
            }
            // 300 and 310 give 305 on both sides, so there is no jump at the interface. If one is
            // undefined the mean is, too, rather than the value of a single side.
            for (size_t i = 0; i < values.size(); ++i)
                values[i] = values[i].isUndefined() || behind[i].isUndefined() ? Triplet::undefined()
                                                                               : (values[i] + behind[i]) * 0.5;
            setValues(*one.variable, one.faces[set], values);
            setValues(*other.variable, other.faces[set], values);
        }
    }
}

} // namespace yol
