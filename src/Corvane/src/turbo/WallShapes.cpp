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

bool runsRound(const Geometry& wall, const CTransformImp_XYZ2ART& axis) {
    constexpr double limit = 0.2; // of a normal's part around the axis: facets and fillets have some
    double sum = 0;
    for (size_t face = 0; face < wall.getFaceCenters().size(); ++face)
        sum += std::abs(wall.getFaceNormals()[face].dot(axis.getThetaDirection(wall.getFaceCenters()[face])));
    return sum < limit * static_cast<double>(wall.getFaceCenters().size());
}

} // namespace

void findWallsByShape(ZAQObject& domain, const CTransformImp_XYZ2ART& axis) {
    const std::string& path = domain.getPath();
    const Geometry* mesh = DataStorage::instance()->getGeometry(path);
    if (!mesh)
        return;
    std::map<std::string, Names> found;
    for (ZAQObject* boundary : ObjectDB::instance()->getObjectsByType(domain.getParentPath(), "BOUNDARY")) {
        const Geometry* wall = boundary->getValue("Boundary Type") == "WALL"
                                   ? dynamic_cast<GeometricZAQObject&>(*boundary).getGeometry(path)
                                   : nullptr;
        if (!wall || wall->getNumFaces() == 0)
            continue;
        const bool isInside = findMeanRadius(*wall, axis) < findMeanRadius(*mesh, axis);
        found[!runsRound(*wall, axis) ? "Blade Region"
              : isInside              ? "Hub Region"
                                      : "Shroud Region"]
            .push_back(boundary->getPath());
    }
    for (const auto& [parameter, walls] : found)
        if (domain.getValue(parameter).empty())
            domain.setValueWithoutPending(parameter, StringUtilities::vectorToString(walls, ','));
}

} // namespace yol
