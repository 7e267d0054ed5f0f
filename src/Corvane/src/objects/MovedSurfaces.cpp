// Surfaces that other ones are moved to.
#include "Corvane/src/objects/RotationAxis.h"
#include "Corvane/src/objects/UserLocations.h"
#include "Corvane/src/variables/GeomVariableUtils.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/GeomDataAccess/JoinedPoints.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeomDataAccess/SampledSurface.h"
#include "yol/GeometricZAQ/AvailableDomains.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/InCase.h"
#include "yol/Geometry/CutPart.h"
#include "yol/Geometry/OnSurface.h"
#include "yol/Geometry/SurfaceBends.h"
#include "yol/Geometry/SurfaceGroupGeometry.h"
#include "yol/Geometry/SurfaceOps.h"
#include "yol/Geometry/WaysAlongNormals.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/ZAQCore/ObjectNames.h"

#include <numeric>

namespace yol {

namespace {

using Sources = std::vector<std::shared_ptr<Geometry>>; // the parts of the surface that another one is made of

// Which faces are the back of a wall whose front others have. Two meshes follow a curve in different steps.
std::vector<char> findBacks(const Geometry& part, const std::vector<const Geometry*>& others) {
    constexpr double farthest = 0.1; // of a face's length
    for (const Geometry* other : others)
        other->getFaceTree(); // made before many threads search it
    const TripletYOLVector &centres = part.getFaceCenters(), &normals = part.getFaceNormals();
    std::vector<char> areBacks;
    for (const ShapeSet* set : part.getFaceSets()) {
        const size_t first = areBacks.size();
        areBacks.resize(first + set->size());
        parallelFor(set->size(), 1 << 8, [&](size_t begin, size_t end) {
            std::vector<float> weights;
            Triplet place;
            for (size_t i = begin; i < end; ++i) {
                const Triplet &centre = centres[first + i], &normal = normals[first + i];
                double length = 0;
                for (const int corner : set->getVertices(i))
                    length = std::max(length, 2 * double((part.getVertices()[size_t(corner)] - centre).length()));
                areBacks[first + i] = std::ranges::any_of(others, [&](const Geometry* other) {
                    return other->findNearestFaceAgainst(normal, farthest * length, centre, place, weights).isValid();
                });
            }
        });
    }
    return areBacks;
}

// Where a wall has a side in two domains, as that of a pipe in the fluid and in the metal, those count that the new
// surface knows.
Sources leaveOutBacks(const std::vector<Geometry*>& parts, const AvailableDomains& domains) {
    const auto isKnown = [&](const Geometry* part) {
        return part->getDomain().empty() || domains.contains(part->getDomain());
    };
    std::vector<const Geometry*> known;
    std::ranges::copy_if(parts, std::back_inserter(known), isKnown);
    Sources sources;
    for (Geometry* part : parts) {
        const std::vector<char> areBacks =
            isKnown(part) || known.empty() ? std::vector<char>() : findBacks(*part, known);
        const auto isFront = [&](size_t face, std::span<const int>) { return !areBacks[face]; };
        if (std::ranges::find(areBacks, char(true)) == areBacks.end())
            sources.emplace_back(std::shared_ptr<void>(), part); // not owned
        else if (std::ranges::find(areBacks, char(false)) != areBacks.end())
            sources.push_back(SurfaceOps::select(*part, isFront, nullptr));
    }
    return sources;
}

// The parts themselves, for a surface that hasn't moved: where a wall has two sides, each has its own values. None when
// something is to be looked up: what has no domain, or one that the surface doesn't know, and a part of one case in
// another. `cases` are those whose parts are known.
Parts takeUnmoved(const GeometricZAQObject& surface, const Sources& sources, const AvailableDomains& domains,
                  std::set<std::string> cases) {
    Parts parts;
    for (const auto& source : sources) {
        const std::string& domain = source->getDomain();
        if (domain.empty() || !domains.contains(domain))
            return {};
        parts[domain] = std::make_unique<Geometry>(*source);
        cases.insert(getPathOfCase(domain));
    }
    const auto isMissing = [&](const std::string& domain) { return !cases.contains(getPathOfCase(domain)); };
    return std::ranges::any_of(surface.getAvailableDomainNameList(), isMissing) ? Parts() : std::move(parts);
}

// Where its parts touch, a surface has vertices twice. Gives for each the first in its place, unless they have moved
// apart. Those of the parts follow each other in both lists.
std::vector<size_t> findFirstInPlace(const TripletYOLVector& moved, const TripletYOLVector& before,
                                     const Sources& parts) {
    std::vector<size_t> firstInPlace(moved.size()), firstOfParts{0};
    std::iota(firstInPlace.begin(), firstInPlace.end(), size_t(0));
    std::vector<const Geometry*> geometries;
    for (const auto& part : parts) {
        geometries.push_back(part.get());
        firstOfParts.push_back(firstOfParts.back() + part->getVertices().size());
    }
    const double rounding = getReachOfRounding(getExtents(moved));
    const SharedVertices joined = findJoinedPoints(geometries);
    for (size_t group = 0; group < joined.size(); ++group) {
        const auto numberOf = [&](const SharedVertices::Place& place) {
            return firstOfParts[place.mesh] + place.vertex;
        };
        const auto wayOf = [&](size_t vertex) { return moved[vertex] - before[vertex]; };
        const size_t first = numberOf(std::ranges::min(joined[group]));
        for (const SharedVertices::Place& place : joined[group])
            if (const size_t other = numberOf(place); (wayOf(other) - wayOf(first)).length() <= rounding)
                firstInPlace[other] = first;
    }
    return firstInPlace;
}

// Leaves the first in each place, as in a mesh of one piece.
void joinVertices(Geometry& surface, const std::vector<size_t>& firstInPlace) {
    TripletYOLVector kept;
    std::vector<int> numbers;
    for (size_t i = 0; i < firstInPlace.size(); ++i) {
        const bool isFirst = firstInPlace[i] == i;
        numbers.push_back(isFirst ? int(kept.size()) : numbers[firstInPlace[i]]);
        if (isFirst)
            kept.push_back(surface.getVertices()[i]);
    }
    const auto renumber = [&](std::span<int> nodes) {
        for (int& node : nodes)
            node = numbers[size_t(node)];
    };
    for (const std::string& name : surface.getFaceSetNames())
        renumber({surface.getFaceSet(name)->vertices(), surface.getFaceSet(name)->getNumVertexEntries()});
    renumber(surface.getLines());
    surface.getVertices() = std::move(kept);
    surface.clearCache();
}

// Copies a surface with all its vertices moved. Values come from where it stands then.
void moveSurface(GeometricZAQObject& surface, const std::function<void(Geometry& whole, const Sources& parts)>& move) {
    const std::vector<GeometricZAQObject*> source = getLocationInEachCase(surface, "Surface Name");
    const AvailableDomains domains(surface);
    Parts ofCases;
    std::set<std::string> cases;
    Sources sources;
    bool hasMoved = false;
    for (const auto& [path, parts] : getPartsByCase(source, surface)) {
        const Sources ofCase = leaveOutBacks(parts, domains);
        SurfaceGroupGeometry whole;
        for (const auto& part : ofCase)
            whole.addPart(*part);
        const TripletYOLVector before = whole.getVertices();
        const InCase inCase(surface, path); // a distance may go along with the time of a run
        move(whole, ofCase);
        hasMoved |= !std::ranges::equal(before, std::span(whole.getVertices().data(), before.size()));
        joinVertices(whole, findFirstInPlace(whole.getVertices(), before, ofCase));
        std::ranges::copy(ofCase, std::back_inserter(sources));
        cases.insert(path);
        ofCases[path] = whole.getNumVertices() > 0 ? std::make_unique<CutPart>(std::move(whole)) // one surface again
                                                   : nullptr;
    }
    surface.deleteAllGeometry();
    if (Parts unmoved = hasMoved ? Parts() : takeUnmoved(surface, sources, domains, std::move(cases)); !unmoved.empty())
        setDomainGeometry(surface, std::move(unmoved));
    else if (!sources.empty())
        setSampledGeometry(surface, std::move(ofCases));
    explainIfEmpty(surface, source, UserMsg(""));
}

std::function<Triplet(const Triplet&)> readTransformation(const GeometricZAQObject& surface) {
    const double scale = surface.getBoolValue("Apply Scale") ? surface.getFloatValue("Scale Factor") : 1;
    if (!(scale > 0))
        refuse(surface, "'Scale Factor' must be greater than 0.");
    const bool turns = surface.getBoolValue("Apply Rotation");
    const RotationAxis axis = turns ? RotationAxis::read(surface) : RotationAxis();
    const double angle = turns ? surface.getFloatValue("Rotation Angle", "radian") : 0;
    const Triplet shift =
        surface.getBoolValue("Apply Translation") ? surface.getTriplet("Translation Vector") : Triplet();
    return [=](const Triplet& point) { return (turns ? axis.turn(point * scale, angle) : point * scale) + shift; };
}

// Other numbers make a relief of a variable, which the user may want, but they are no distances.
void warnUnlessLength(const GeometricZAQObject& surface, const std::string& variable) {
    const UnitDimensions dimensions = ExpressionEvaluator::getDimensions(variable, "");
    const UnitsConverter& converter = UnitsConverter::instance();
    const std::string metre = converter.getBaseUnitsFromQuant("Length");
    if (!dimensions.isDimensionless() && dimensions != converter.dimsFromUnits(metre))
        warn(UserMsg("%1: 'Offset Variable = %2' is no length. Each [%3] moves the surface by 1 [%4].")
                 .arg(surface.getName())
                 .arg(variable)
                 .arg(converter.getBaseUnitName(dimensions))
                 .arg(metre));
}

// The normals of boundaries lead out of the flow, and so may the way to the air before a wall. What still touches the
// flow there, as the rim of a roof, would stand for the whole.
void warnOfOtherSide(const GeometricZAQObject& surface) {
    size_t points = 0, outside = 0;
    for (const Geometry* part : surface.getGeometryInStorage())
        if (const Interpolant* places = part->getInterpolant()) {
            points += part->getVertices().size();
            for (size_t i = 0; i < part->getVertices().size(); ++i)
                outside += places->getDomainNumber(i) < 0;
        }
    if (outside < points && 2 * outside > points)
        warn(UserMsg(
                 "%1 lies mostly beside the flow, and its values are those of the rest. The other sign of the distance "
                 "leads to the other side.")
                 .arg(surface.getName()));
}

} // namespace

void transformSurface(GeometricZAQObject& surface) {
    readTransformation(surface); // tells what is wrong with it, also without results
    moveSurface(surface, [&](Geometry& whole, const auto&) {
        std::ranges::transform(whole.getVertices(), whole.getVertices().begin(), readTransformation(surface));
    });
}

void offsetSurface(GeometricZAQObject& surface) {
    const bool alongNormals = surface.getValue("Offset Type") != "Translational";
    Triplet direction;
    if (!alongNormals) {
        direction = surface.getTriplet("Offset Direction");
        if (!(direction.length() > 0))
            refuse(surface, "'Offset Direction' has no direction.");
        direction.normalize();
    }
    const bool byVariable = surface.getValue("Offset Mode") == "Variable";
    VertexValues values(surface.getValue("Offset Variable"), VarType::Current);
    moveSurface(surface, [&](Geometry& whole, const auto& parts) {
        std::vector<float> distances(byVariable ? 0 : whole.getVertices().size(),
                                     surface.getFloatValue("Offset Distance"));
        for (size_t i = 0; i < parts.size() && byVariable; ++i)
            std::ranges::copy(values.at(*parts[i]), std::back_inserter(distances));
        WaysAlongNormals ways;
        if (alongNormals)
            ways = partAlongNormals(whole);
        for (const int vertex : ways.copied)
            distances.push_back(distances[size_t(vertex)]);
        TripletYOLVector& moved = whole.getVertices();
        for (size_t i = 0; i < moved.size(); ++i)
            if (isDefined(distances[i])) // else the point stays
                moved[i] += (alongNormals ? ways.directions[i] : direction) * double(distances[i]);
    });
    values.requireSome();
    if (byVariable)
        warnUnlessLength(surface, surface.getValue("Offset Variable"));
    warnOfOtherSide(surface);
}

} // namespace yol
