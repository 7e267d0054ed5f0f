#include "Corvane/src/turbo/WallShapes.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/turbo/CTransformImp_XYZ2ART.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

namespace {

double findMeanRadius(const Geometry& geometry, const CTransformImp_XYZ2ART& axis) {
    double sum = 0;
    for (const Triplet& vertex : geometry.getVertices())
        sum += axis.toMeridional(vertex).radial;
    return sum / static_cast<double>(geometry.getVertices().size());
}

// "" when it tells nothing.
std::string findKind(const Geometry& wall, const Geometry& mesh, const CTransformImp_XYZ2ART& axis) {
    constexpr double limit = 0.2; // of a normal's part: facets and fillets have some around the axis
    double around = 0, across = 0;
    const TripletYOLVector& centres = wall.getFaceCenters();
    for (size_t face = 0; face < centres.size(); ++face) {
        around += std::abs(wall.getFaceNormals()[face].dot(axis.getThetaDirection(centres[face])));
        across += std::abs(wall.getFaceNormals()[face].dot(axis.getRadialDirection(centres[face])));
    }
    const double least = limit * static_cast<double>(centres.size());
    if (around >= least)
        return "Blade Region";
    if (across < least)
        return "";
    return findMeanRadius(wall, axis) < findMeanRadius(mesh, axis) ? "Hub Region" : "Shroud Region";
}

} // namespace

bool findWallsByShape(ZAQObject& domain, const CTransformImp_XYZ2ART& axis, const std::set<std::string>& wanted) {
    const std::string& path = domain.getPath();
    const Geometry* mesh = DataStorage::instance()->getGeometry(path);
    if (!mesh || wanted.empty())
        return false;
    std::set<std::string> known;
    for (const char* parameter : {"Hub Region", "Shroud Region", "Blade Region"})
        known.merge(StringUtilities::stringToSet(domain.getValue(parameter), ','));
    std::map<std::string, Names> found;
    for (ZAQObject* boundary : ObjectDB::instance()->getObjectsByType(domain.getParentPath(), "BOUNDARY")) {
        const Geometry* wall = boundary->getValue("Boundary Type") == "WALL" && !known.contains(boundary->getPath())
                                   ? dynamic_cast<GeometricZAQObject&>(*boundary).getGeometry(path)
                                   : nullptr;
        if (!wall || wall->getNumFaces() == 0)
            continue;
        if (const std::string kind = findKind(*wall, *mesh, axis); wanted.contains(kind))
            found[kind].push_back(boundary->getPath());
    }
    for (const auto& [parameter, walls] : found)
        domain.setValueWithoutPending(parameter, StringUtilities::vectorToString(walls, ','));
    return !found.empty();
}

} // namespace yol
