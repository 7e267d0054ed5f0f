/*
 * Gives an object's surface parts vertex normals that agree where the parts touch. Each part
 * starts from its own vertex normals, those at joints are replaced by the ones JointNormals found,
 * and the result is stored as a system variable.
 */
#include "Corvane/src/variables/SurfaceNormals.h"

#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/JointNormals.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/Reads.h"

namespace yol {

bool makeSurfaceNormals(const std::string& variable, Geometry& part, VarLocation) {
    if (variable != "Normal" || part.getNumFaces() == 0)
        return false;
    const Reads::Calculation ofNobody(nullptr); // a part changes with the others
    auto* object = dynamic_cast<GeometricZAQObject*>(ObjectDB::instance()->getObjectByPath(part.getName()));
    if (!object)
        return false;
    // Regions are built domain by domain, when they are asked for.
    const std::vector<Geometry*> parts =
        object->isA("region2d") ? object->getGeometry() : object->getGeometryInStorage();
    if (std::ranges::find(parts, &part) == parts.end())
        return false;
    // Built from all parts, including those skipped below, since their faces count at the joints
    // too.
    const JointNormals joints({parts.begin(), parts.end()});
    for (Geometry* each : parts) {
        if (each->getNumFaces() == 0 || each->hasVariable(variable))
            continue;
        TripletYOLVector normals = each->getVertexNormals();
        // Vertices at no joint keep the normal from their own part alone.
        for (const JointNormals::Joint& joint : joints.at(*each))
            normals[static_cast<size_t>(joint.vertex)] = joint.normal;
        each->makeSystemVariable(variable, std::move(normals), VarLocation::Vertex);
    }
    return part.hasVariable(variable);
}

} // namespace yol
