/*
 * Finds out how the passage around each domain repeats: by turning about an axis or by shifting
 * along a vector. findPassages groups the domains by the results they belong to, reads the period
 * from their periodic sides and hands it on through joints to domains that have no such side. Only
 * then is the width extended by the copies shown. Passage itself converts between lengths and
 * moves, in radians where it turns and in units of length otherwise.
 */
#include "yol/GeomDataAccess/Passages.h"

#include "yol/DataInterface/TROVDI.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <numbers>
#include <set>

namespace yol {

namespace {

using Passages = std::map<std::string, Passage>; // by domain

// As far as half a circle on either side, or a row of so many blades.
Passage readPassage(const ZAQObject& side) {
    constexpr int farthest = 20;
    Passage passage;
    const auto readPoint = [&](const char* parameter) {
        const std::vector<float> parts = side.getFloatArray(parameter);
        return parts.size() == 3 ? Triplet(parts) : Triplet();
    };
    constexpr double whole = 2 * std::numbers::pi, least = 1e-3;
    passage.turns = side.getValue("Periodicity Type") == "Rotation";
    if (passage.turns) {
        passage.from = readPoint("Rotation Axis From");
        passage.along = readPoint("Rotation Axis To") - passage.from;
        // The remainder brings the angle to within half a circle, whatever its sign: 350 degrees
        // become 10, -45 become 45 and a full circle 0, which is refused below.
        passage.period = std::abs(std::remainder(double(side.getFloatValue("Rotation Angle", "radian")), whole));
    } else {
        passage.along = readPoint("Translation Vector");
        passage.period = passage.along.length();
    }
    // Written as a negation so that a NaN is refused as well. A tiny angle would make the loop
    // below very long, and one of 0 would never end it.
    if (passage.along.length() == 0 || !(passage.period > (passage.turns ? least : 0)))
        return {};
    passage.width = passage.period;
    // Passage i begins half a period before its middle and counts if that is less than half a
    // circle away: at 45 degrees 3.5 * 45 = 157.5 still does, 4.5 * 45 = 202.5 doesn't, which
    // makes 4 on either side. The ways come in pairs, so half their number is that of one side.
    for (int i = 1; passage.turns ? (i - 0.5) * passage.period < whole / 2 : i <= farthest; ++i)
        for (const int steps : {i, -i})
            passage.ways.push_back(passage.moveBy(steps * passage.period));
    return passage;
}

void addOwn(TROVDIImp& results, Passages& passages) {
    for (const trovdi::DIDomainInterfaceInfo& joint : results.getPeriodicInfo())
        for (const std::vector<std::string>* sides : {&joint.side1, &joint.side2})
            for (const std::string& path : joint.isPeriodic ? *sides : std::vector<std::string>()) {
                auto* const side = dynamic_cast<GeometricZAQObject*>(ObjectDB::instance()->getObjectByPath(path));
                for (const std::string& domain : side ? side->getDomainNameList() : std::vector<std::string>()) {
                    const auto known = passages.find(domain);
                    // The first side that gives a usable period decides. After one that doesn't,
                    // the ways are still empty and the next side is tried.
                    if (known == passages.end() || !known->second.ways.empty())
                        continue;
                    side->calculate("period");
                    known->second = readPassage(*side);
                }
            }
}

// Blocks within a passage have no periodic sides.
void addJoined(const TROVDIImp& results, Passages& passages) {
    const auto isOpen = [](const auto& passage) { return passage.second.ways.empty(); };
    // Without a known passage there is nothing to hand on, and without an open one nobody to take
    // it.
    if (std::ranges::all_of(passages, isOpen) || std::ranges::none_of(passages, isOpen))
        return;
    const trovdi::DIJoints joints = results.getJoints();
    // Goes through the joints until a round changes nothing, as their order is arbitrary. With A
    // known and the pairs B-C and A-B, the first round reaches only B and the second C. Each
    // change closes an open domain, so it ends.
    for (bool mayFindMore = true; std::exchange(mayFindMore, false);)
        for (const trovdi::DIJoints::Pairs& joint : joints.pairs) {
            const auto one = passages.find(joint.domain), other = passages.find(joint.otherDomain);
            if (joint.isPeriodic || one == passages.end() || other == passages.end() || isOpen(*one) == isOpen(*other))
                continue;
            (isOpen(*one) ? one : other)->second = (isOpen(*one) ? other : one)->second;
            mayFindMore = true;
        }
}

} // namespace

GeomTransformer Passage::moveBy(double length) const {
    GeomTransformer move;
    if (turns) {
        move.setReferencePoint(from);
        move.setRotationMatrixAndInverse(along, length);
    } else {
        // For a shift, period is the length of along, so this is a step of the given length in its
        // direction.
        move.setTranslationVector(along * (length / period));
    }
    return move;
}

double Passage::findLength(const Triplet& start, const Triplet& end) const {
    const TripletD direction = TripletD(along) * (1 / TripletD(along).length());
    if (!turns)
        return direction.dot(TripletD(end) - TripletD(start));
    const TripletD a = TripletD(start) - TripletD(from), b = TripletD(end) - TripletD(from);
    // Leaves out what lies along the axis, so only the angle around it counts, from -pi to pi.
    // About z, from (1, 0, 0) to (0, 2, 3) it is atan2(2, 0), a quarter turn.
    return std::atan2(direction.dot(a.cross(b)), a.dot(b) - direction.dot(a) * direction.dot(b));
}

std::vector<Passage> findPassages(const std::vector<std::string>& domains) {
    using Copies = SupplementaryGeometryUtilities;
    std::map<TROVDIImp*, Passages> cases;
    std::vector<const Passage*> found;
    for (const std::string& path : domains) {
        const std::string domain = Copies::getMasterGeometryPathForSupplementaryGeometryPath(path);
        // A copy shares the entry of its master. The pointers stay good while more entries are
        // added, since a map doesn't move its elements.
        found.push_back(&cases[TROVDI::instance()->getImp(domain, "")][domain]);
    }
    for (auto& [results, passages] : cases)
        if (results) {
            addOwn(*results, passages);
            addJoined(*results, passages);
            // Has to follow addJoined, which copies the width too: otherwise a neighbour would
            // take over the factor and multiply it by its own. A period of 30 degrees with 2
            // copies gives a width of 90.
            for (auto& [domain, passage] : passages)
                if (const GeometricZAQObject* object = Copies::getDomainGeometricObjectFromPath(domain))
                    passage.width *= object->getNumCopies() + 1;
        }
    std::vector<Passage> result;
    // One passage for each path given, in the same order and with repeated ones repeated; callers
    // match them by index.
    for (const Passage* passage : found)
        result.push_back(*passage);
    return result;
}

} // namespace yol
