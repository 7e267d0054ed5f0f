#include "Corvane/src/variables/GroupVariables.h"

#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/SurfaceGroupGeometry.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

namespace {

using Run = SurfaceGroupGeometry::FaceRun; // also of vertices

std::vector<Run> getRuns(const Geometry& group, const std::vector<Geometry*>& parts, VarLocation location) {
    if (location == VarLocation::Face)
        return dynamic_cast<const SurfaceGroupGeometry&>(group).getFaceRuns();
    std::vector<Run> runs;
    for (size_t part = 0; part < parts.size(); ++part)
        runs.push_back({part, 0, parts[part]->getVertices().size()});
    return runs;
}

template <class List, class GetValues>
List join(const std::vector<Run>& runs, const std::vector<const Variable*>& variables, List all, GetValues getValues) {
    size_t next = 0;
    for (const Run& run : runs) {
        if (variables[run.part]) {
            const auto& values = getValues(*variables[run.part]);
            for (size_t i = 0; i < run.count; ++i)
                all[next + i] = values[run.begin + i];
        }
        next += run.count;
    }
    return all;
}

} // namespace

std::vector<Geometry*> findPartsOfGroup(const Geometry& geometry) {
    const auto* group = dynamic_cast<const SurfaceGroupGeometry*>(&geometry);
    std::vector<Geometry*> parts;
    size_t vertices = 0;
    for (const std::string& name : group ? group->getPartNames() : std::vector<std::string>()) {
        const auto* object = dynamic_cast<const GeometricZAQObject*>(ObjectDB::instance()->getObjectByPath(name));
        Geometry* part = object ? object->getGeometryInStorage(group->getDomain()) : nullptr;
        if (!part)
            return {};
        vertices += part->getVertices().size();
        parts.push_back(part);
    }
    return vertices == geometry.getVertices().size() ? parts : std::vector<Geometry*>();
}

Variable* joinVariables(Geometry& group, const std::vector<Geometry*>& parts, const std::string& name,
                        VarLocation location) {
    std::vector<const Variable*> variables;
    const Variable* any = nullptr;
    for (Geometry* part : parts) {
        variables.push_back(part->getVariable(name, false, location));
        any = variables.back() ? variables.back() : any;
    }
    if (!any)
        return nullptr;
    const std::vector<Run> runs = getRuns(group, parts, location);
    const auto size = static_cast<size_t>(location == VarLocation::Face ? group.getNumFaces() : group.getNumVertices());
    const Variable::Description which{VarType::Current, location};
    if (any->isVector()) {
        TripletYOLVector none(size);
        std::fill(none.begin(), none.end(), Triplet::undefined());
        return group.makeSystemVariable(name,
                                        join(
                                            runs, variables, std::move(none),
                                            [&](const Variable& v) -> auto& {
                                                return dynamic_cast<const VectorVariable&>(v).getTripletValues(which);
                                            }),
                                        location);
    }
    return group.makeSystemVariable(
        name,
        join(
            runs, variables, FloatYOLVectorConcrete(size, UNDEFINED),
            [&](const Variable& v) -> auto& { return dynamic_cast<const ScalarVariable&>(v).getFloatValues(which); }),
        location);
}

} // namespace yol
