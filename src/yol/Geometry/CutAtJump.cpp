/*
 * Cuts the faces of a surface on which cyclic values jump from one end of their cycle to the
 * other. The faces across the jump are selected, their values are continued, and they are clipped
 * at the upper end of the cycle from both sides. Both pieces are then joined with the untouched
 * faces into one surface, on which the variable is made anew. `findCycleAcross` uses the same test
 * to tell whether there is such a face, without cutting.
 */
#include "CutAtJump.h"

#include "CutPart.h"
#include "SurfaceGroupGeometry.h"
#include "SurfaceOps.h"

namespace yol {

static const CyclicVariable* findCyclic(Geometry& surface, const std::string& name) {
    return surface.getNumFaces() > 0 ? dynamic_cast<const CyclicVariable*>(surface.getVariable(name)) : nullptr;
}

// A face counts as across when its values span more than half a cycle: with a length of 360,
// corners at 350 and 10 differ by 340 and lie across, those at 100 and 200 don't.
static bool isAcrossJump(const CyclicVariable& variable, std::span<const int> corners) {
    const FloatYOLVector& values = variable.getFloatValues();
    const auto [low, high] = std::ranges::minmax(corners, {}, [&](int vertex) { return values[vertex]; });
    return isDefined(values[high]) && values[high] - values[low] > variable.cycle.length() / 2;
}

std::optional<ValueCycle> findCycleAcross(Geometry& surface, const std::string& name) {
    const CyclicVariable* const variable = findCyclic(surface, name);
    for (const ShapeSet* set : variable ? surface.getFaceSets() : std::vector<const ShapeSet*>())
        for (size_t face = 0; face < set->size(); ++face)
            if (isAcrossJump(*variable, set->getVertices(face)))
                return variable->cycle;
    return {};
}

GeometryAutoPtr cutAtJump(Geometry& surface, const std::string& name) {
    const CyclicVariable* const variable = findCyclic(surface, name);
    if (!variable)
        return nullptr;
    const ValueCycle cycle = variable->cycle;
    const auto isAcross = [&](size_t, std::span<const int> corners) { return isAcrossJump(*variable, corners); };
    const GeometryAutoPtr across = SurfaceOps::select(surface, isAcross, nullptr);
    if (across->getNumFaces() == 0)
        return nullptr;

    const auto getValues = [&](Geometry& part) {
        return FloatYOLVectorConcrete(dynamic_cast<const ScalarVariable&>(*part.getVariable(name)).getFloatValues());
    };
    FloatYOLVectorConcrete continued = getValues(*across);
    for (float& value : continued)
        value = cycle.continued(value);
    const GeometryAutoPtr before = SurfaceOps::clip(*across, continued, cycle.high, SurfaceOps::Side::AtMost),
                          behind = SurfaceOps::clip(*across, continued, cycle.high, SurfaceOps::Side::AtLeast),
                          others = SurfaceOps::select(
                              surface, [&](size_t face, auto corners) { return !isAcross(face, corners); },
                              [](size_t) { return true; });
    SurfaceGroupGeometry group;
    // These must follow the order in which the parts join the group, vertex by vertex. Behind the
    // cut a cycle is taken off again: with a cycle from 0 to 360, a corner whose value is
    // continued to 370 gets 10.
    FloatYOLVectorConcrete values;
    for (Geometry* part : {others.get(), before.get(), behind.get()}) {
        group.addPart(*part);
        for (const float value : getValues(*part))
            values.push_back(part == others.get()   ? value
                             : part == before.get() ? cycle.continued(value)
                                                    : cycle.continued(value) - cycle.length());
    }
    group.finish();
    group.carryOwnVariables({others.get(), before.get(), behind.get()});
    auto whole = std::make_unique<CutPart>(std::move(group), onlyTouches(surface)); // one surface again
    whole->setHasFaceData(surface.hasFaceData());
    whole->setName(surface.getName());
    whole->setDomain(surface.getDomain());
    whole->makeSystemVariable(name, std::move(values), VarLocation::Vertex);
    return whole;
}

} // namespace yol
