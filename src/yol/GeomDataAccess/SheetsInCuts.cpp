/*
 * Warns when a cut lies in a wall that has no thickness. For parts of the cut that have faces, the
 * walls of nearby domains come from a function that is set from outside, and sample faces are then
 * probed in both directions. The first sheet found ends the search, with one warning for the whole
 * cut.
 */
#include "yol/GeomDataAccess/SheetsInCuts.h"

#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/GeomDataAccess/DataStorageBase.h"
#include "yol/GeomDataAccess/DomainCutter.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/CutPart.h"
#include "yol/Geometry/OnSurface.h"
#include "yol/Utilities/StringUtilities.h"

namespace yol {

static std::vector<Geometry*> (*findWalls)(const std::string& domain) = nullptr;

void setWallsFinder(std::vector<Geometry*> (*find)(const std::string& domain)) {
    findWalls = find;
}

static std::vector<const Geometry*> findWallsBeside(const GeometricZAQObject& cut, const Geometry& part) {
    std::vector<const Geometry*> walls;
    // The mesh of a domain is tested first, so that walls are asked for only where the part can
    // reach the domain.
    for (const std::string& domain : cut.getAvailableDomainNameList())
        if (const Geometry* mesh = DataStorageBase::instance()->getGeometry(domain); mesh && mayShareJoint(part, *mesh))
            for (const Geometry* wall : findWalls(domain))
                if (mayShareJoint(part, *wall))
                    walls.push_back(wall);
    return walls;
}

// The wall of which both sides lie in the part; null for none.
static const Geometry* findSheet(const Geometry& part, const std::vector<const Geometry*>& walls) {
    constexpr size_t samples = 10000;
    const double slack = getSlack(part.getExtents()), rounding = getRounding(part.getExtents());
    const TripletYOLVector &normals = part.getFaceNormals(), &middles = part.getFaceCenters();
    std::vector<float> weights;
    // Gives the first wall with a face that stands against the direction within the slack, and
    // puts the place on it into the last argument; null when no wall has one.
    const auto findSide = [&](const Triplet& middle, const Triplet& direction, Triplet& place) {
        const auto side = std::ranges::find_if(walls, [&](const Geometry* wall) {
            return wall->findNearestFaceAgainst(direction, slack, middle, place, weights).isValid();
        });
        return side == walls.end() ? nullptr : *side;
    };
    Triplet front, back;
    // Large parts are sampled evenly: 25000 faces give a step of 3 and at most 8334 probes, fewer
    // than 10000 a step of 1. A hit needs a wall on either side of the face and both places within
    // rounding of each other, since a wall with thickness has them further apart.
    for (size_t i = 0; i < normals.size() && !walls.empty(); i += normals.size() / samples + 1)
        if (const Geometry* const side = normals[i].isUndefined() ? nullptr : findSide(middles[i], normals[i], front);
            side && findSide(middles[i], -normals[i], back) && (front - back).length() <= rounding)
            return side;
    return nullptr;
}

void warnOfSheets(const GeometricZAQObject& cut) {
    for (const Geometry* part : cut.getGeometryInStorage())
        if (findWalls && part && part->getNumFaces() > 0 && onlyTouches(*part))
            if (const Geometry* const sheet = findSheet(*part, findWallsBeside(cut, *part)))
                return warn(UserMsg("'%1' lies exactly in '%2', a wall without thickness, and shows one side of it "
                                    "there. Move it a little to the side that you mean.")
                                .arg(cut.getName())
                                .arg(StringUtilities::pathBaseName(sheet->getName())));
}

} // namespace yol
