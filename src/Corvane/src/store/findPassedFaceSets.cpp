/*
 * Keeps those face sets of a mesh that the flow passes through. The type of the boundary decides
 * where it is a known one; for the others the velocity in the cells behind the faces does, fetched
 * when the first such set comes up.
 */
#include "Corvane/src/store/findPassedFaceSets.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/ElementValues.h"
#include "Corvane/src/store/forFaces.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"

#include <array>

namespace yol {

// By the squares of the velocities, which also show a small opening in a large wall.
static bool isPassed(const DomainGeometry& mesh, int faceSet, const ElementValues& velocity) {
    // As a share of the squares: if the flow goes straight through 1 % of the area and along the
    // rest at the same speed, 0.01 is more than this and the set is open.
    constexpr double remainder = 0.005; // in the cells behind a wall
    double through = 0, whole = 0;
    forFaces(mesh, {faceSet}, [&](const DomainGeometry::ElementFace& face, const auto&) {
        const TripletD area(face.element.getAreaVectorForFace(face.side, mesh.getVertices()));
        const double size = area.length();
        if (!(size > 0) || !velocity.has(face.element))
            return;
        const TripletD speed(velocity[face.element]);
        // The square holds the area twice, so one is divided out. Speed 3 straight through an area
        // of 4 gives 12 * 12 / 4 = 36, the same as whole gets.
        through += std::pow(speed.dot(area), 2) / size;
        whole += speed.dot(speed) * size;
    });
    // Without any usable face, or where the fluid rests, this is 0 > 0 and the set counts as
    // closed.
    return through > remainder * whole;
}

// Of the boundaries to which the face sets of the domain belong.
static std::map<int, std::string> findTypes(const std::string& domain, TROVDIImp& results) {
    std::map<int, std::string> types;
    for (const std::string& boundary : results.getDomainInfoMap().at(domain).boundaries)
        for (const auto& [path, faceSets] : results.getBoundaryGeometryInfoMap(false).at(boundary).faceSets)
            for (const int faceSet : faceSets)
                if (path == domain)
                    types[faceSet] = results.getBoundaryInfoMap().at(boundary).type;
    return types;
}

std::set<int> findPassedFaceSets(const DomainGeometry& mesh, std::set<int> faceSets, TROVDIImp& results) {
    const std::string& domain = (mesh.getMasterGeom() ? mesh.getMasterGeom() : &mesh)->getName();
    const std::map<int, std::string> types = findTypes(domain, results);
    std::optional<ElementValues> velocity;
    std::erase_if(faceSets, [&](int faceSet) {
        const auto type = types.find(faceSet);
        if (type != types.end() && (type->second == "WALL" || type->second == "SYMMETRY"))
            return true;
        constexpr std::array openTypes = {"INLET", "OUTLET", "OPEN", "PERIODIC"};
        if (type != types.end() && std::ranges::find(openTypes, type->second) != openTypes.end())
            return false;
        // Once read, the velocity serves for the remaining sets, too. A scalar of that name is not
        // taken.
        const Variable* known = velocity ? nullptr : DataStorage::instance()->getVariable("Velocity", mesh.getName());
        if (known && known->isVector())
            velocity.emplace(*known, mesh);
        return !velocity || !isPassed(mesh, faceSet, *velocity);
    });
    return faceSets;
}

} // namespace yol
