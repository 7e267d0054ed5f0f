#include "Corvane/src/variables/FacesAlike.h"

#include "Corvane/src/variables/GroupVariables.h"
#include "Corvane/src/variables/PostGeometryVariableProvider.h"
#include "Corvane/src/variables/SkinsOfResults.h"
#include "yol/DataHandling/JoinedNumbers.h"
#include "yol/GeometricZAQ/AcrossDomains.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/PointNumbers.h"
#include "yol/Geometry/SideTable.h"
#include "yol/Geometry/SurfaceGroupGeometry.h"
#include "yol/ZAQCore/Reads.h"

#include <map>
#include <numeric>
#include <set>

namespace yol {

namespace {

// Which faces are of one surface, and which of these look the other way.
class LinkedFaces {
  public:
    explicit LinkedFaces(size_t count) : next_(count), areTurned_(count) { std::iota(next_.begin(), next_.end(), 0); }

    struct Place {
        size_t first; // the lowest number of all
        bool isTurned;
    };
    Place find(size_t face) {
        Place place{face, false};
        for (; next_[place.first] != place.first; place.first = next_[place.first])
            place.isTurned ^= bool(areTurned_[place.first]);
        for (bool isTurned = place.isTurned; face != place.first;) { // a shorter way for others
            const bool own = std::exchange(areTurned_[face], isTurned);
            face = std::exchange(next_[face], uint32_t(place.first));
            isTurned ^= own;
        }
        return place;
    }
    void join(size_t one, size_t other, bool lookApart) {
        Place low = find(one), high = find(other);
        if (low.first == high.first)
            return;
        if (low.first > high.first)
            std::swap(low, high);
        next_[high.first] = uint32_t(low.first);
        areTurned_[high.first] = low.isTurned ^ high.isTurned ^ lookApart;
    }

  private:
    std::vector<uint32_t> next_; // on the way to the first one, which leads to itself
    std::vector<char> areTurned_;
};

struct FreeSide {
    uint32_t from, to; // numbers of places
    TripletD begin, end;
    size_t face;
};

// Faces of one surface run along their common side in both directions. Where more than two patches meet, as a section
// and the wall that it cuts, or two bodies that touch, nothing tells which belong together. Gives the sides at the
// rims. Those of faces that stand apart lead to no others; none do where `areApart` is empty.
std::vector<FreeSide> link(const Geometry& surface, const std::vector<char>& areApart, LinkedFaces& faces) {
    const std::vector<const ShapeSet*> sets = surface.getFaceSets();
    const SideTable sides(sets);
    const TripletYOLVector& vertices = surface.getVertices();
    PointNumbers places(PointNumbers::toleranceIn(surface.getExtents()));
    std::map<std::pair<uint32_t, uint32_t>, std::vector<FreeSide>> free;
    for (size_t i = 0; i < sides.size(); ++i) {
        const Side side = sides.get(i);
        if (!areApart.empty() && areApart[sides.getFaceNumber(i, 0)])
            continue;
        if (sides.getNumFaces(i) == 2)
            faces.join(sides.getFaceNumber(i, 0), sides.getFaceNumber(i, 1), side.first == sides.get(i, 1).first);
        if (sides.getNumFaces(i) != 1)
            continue;
        const Triplet &begin = vertices[size_t(side.first)], &end = vertices[size_t(side.second)];
        const uint32_t from = places.number(begin), to = places.number(end);
        if (from != to)
            free[std::minmax(from, to)].push_back(
                {from, to, TripletD(begin), TripletD(end), sides.getFaceNumber(i, 0)});
    }
    std::vector<FreeSide> rims;
    for (const auto& [ends, here] : free)
        if (here.size() == 2)
            faces.join(here[0].face, here[1].face, here[0].from == here[1].from);
        else
            rims.insert(rims.end(), here.begin(), here.end());
    return rims;
}

struct Piece {
    double area = 0, turned = 0; // of the faces that look another way than the first
    std::vector<FreeSide> rim = {};
    TripletD centre = {}; // of the rim, or any point for a closed piece
    double volume = 0;    // between the faces and the centre, negative where these look inwards

    bool isMixed() const { return turned > 0; }
};

// Without a volume the flow is around what a piece encloses; a tower may stand on its ground. See EnclosedBodies.
FlowSide findSide(const Piece& piece) {
    constexpr double widest = 0.8; // opening, by the area around: a sail or a section has nothing inside
    constexpr double thinnest = 1e-6;
    double opening = 0;
    std::map<uint32_t, size_t> numbers;
    for (const FreeSide& side : piece.rim) {
        opening += (side.begin - piece.centre).cross(side.end - piece.centre).length() / 2;
        for (const uint32_t end : {side.from, side.to})
            numbers.try_emplace(end, numbers.size());
    }
    JoinedNumbers ends(numbers.size());
    for (const FreeSide& side : piece.rim)
        ends.join(numbers[side.from], numbers[side.to]);
    std::set<uint32_t> openings;
    for (size_t i = 0; i < numbers.size(); ++i)
        openings.insert(ends.findFirst(i));
    if (openings.size() > 1 || opening > widest * piece.area ||
        std::abs(piece.volume) < thinnest * std::pow(piece.area, 1.5))
        return FlowSide::unknown;
    return piece.volume > 0 ? FlowSide::front : FlowSide::back;
}

template <class Visit>
void forFaces(Geometry& surface, Visit visit) {
    size_t number = 0;
    for (const std::string& name : surface.getFaceSetNames()) {
        ShapeSet& set = *surface.getFaceSet(name);
        for (size_t i = 0; i < set.size(); ++i)
            visit(set, i, number++);
    }
}

void turn(ShapeSet& set, size_t face) {
    int* const all = set.vertices();
    const std::span<const int> nodes = set.getVertices(face);
    std::reverse(all + (nodes.data() - all), all + (nodes.data() - all) + nodes.size());
}

// The pieces of a surface, each with faces that look the same way.
class Pieces {
  public:
    // `areApart`: for each face whether it stays as it is. All of these are one piece.
    explicit Pieces(Geometry& surface, const std::vector<char>& areApart = {})
        : surface_(surface), ofFaces_(size_t(surface.getNumFaces())), areTurned_(ofFaces_.size()) {
        LinkedFaces faces(ofFaces_.size());
        const auto firstApart = std::ranges::find(areApart, 1);
        for (auto apart = firstApart; apart != areApart.end(); apart = std::find(apart + 1, areApart.end(), 1))
            faces.join(size_t(firstApart - areApart.begin()), size_t(apart - areApart.begin()), false);
        const std::vector<FreeSide> rims = link(surface, areApart, faces);
        std::map<size_t, size_t> numbers;
        forFaces(surface, [&](const ShapeSet& set, size_t i, size_t face) {
            const LinkedFaces::Place place = faces.find(face);
            ofFaces_[face] = numbers.try_emplace(place.first, numbers.size()).first->second;
            areTurned_[face] = place.isTurned;
            all_.resize(numbers.size());
            const double area = FacePolygon(set[i], surface.getVertices()).areaVector().length();
            all_[ofFaces_[face]].area += area;
            all_[ofFaces_[face]].turned += place.isTurned ? area : 0;
        });
        for (const FreeSide& side : rims)
            all_[ofFaces_[side.face]].rim.push_back(side);
        forFaces(surface, [&](ShapeSet& set, size_t i, size_t face) {
            const Piece& piece = all_[ofFaces_[face]];
            areTurned_[face] = piece.isMixed() && bool(areTurned_[face]) == (piece.turned <= piece.area / 2);
            if (areTurned_[face])
                turn(set, i);
        });
        surface.clearCache();
    }

    bool areAlike() const { return all_.size() < 2 && std::ranges::none_of(all_, &Piece::isMixed); }

    std::vector<FlowSide> findSides() {
        std::vector<FlowSide> sides = findSidesBesideVolume(surface_, ofFaces_, all_.size());
        if (sides.empty()) {
            measure();
            for (const Piece& piece : all_)
                sides.push_back(findSide(piece));
        }
        return sides;
    }
    // Where it is known for the faces as they were: 1 for those that looked out of the flow, -1 for those that looked
    // into it, 0 for others.
    std::vector<FlowSide> findSides(const std::vector<double>& ofFaces) const {
        std::vector<double> outwards(all_.size()), known(all_.size());
        for (size_t face = 0; face < ofFaces.size(); ++face) {
            const double area = double{surface_.getFaceAreas()[face]} * ofFaces[face];
            outwards[ofFaces_[face]] += areTurned_[face] ? -area : area;
            known[ofFaces_[face]] += std::abs(area);
        }
        std::vector<FlowSide> sides;
        for (size_t i = 0; i < all_.size(); ++i)
            sides.push_back(outwards[i] > known[i] / 2    ? FlowSide::back
                            : outwards[i] < -known[i] / 2 ? FlowSide::front
                                                          : FlowSide::unknown);
        return sides;
    }

    // Those that look into the flow, where others look out of it.
    void turnOutOfFlow(const std::vector<FlowSide>& sides) {
        const auto look = [&](FlowSide wanted) {
            for (size_t i = 0; i < all_.size(); ++i)
                if (sides[i] == wanted || (sides[i] != FlowSide::unknown && all_[i].isMixed()))
                    return true;
            return false;
        };
        if (!look(FlowSide::front) || !look(FlowSide::back))
            return;
        forFaces(surface_, [&](ShapeSet& set, size_t i, size_t face) {
            if (sides[ofFaces_[face]] == FlowSide::front)
                turn(set, i);
        });
        surface_.clearCache();
    }

  private:
    void measure() {
        for (Piece& piece : all_)
            for (const FreeSide& side : piece.rim)
                piece.centre += (side.begin + side.end) * (0.5 / double(piece.rim.size()));
        forFaces(surface_, [&](const ShapeSet& set, size_t i, size_t face) {
            Piece& piece = all_[ofFaces_[face]];
            const FacePolygon polygon(set[i], surface_.getVertices());
            if (polygon.isDefined())
                piece.volume += (polygon.mean() - piece.centre).dot(polygon.areaVector()) / 3;
        });
    }

    Geometry& surface_;
    std::vector<size_t> ofFaces_;
    std::vector<char> areTurned_; // those that looked another way than most of their piece
    std::vector<Piece> all_;
};

struct PartOfGroup {
    bool isSkin = false;
    double outwards = 0; // which part of it looks out of the flow, less the part that looks into it, as far as known

    PartOfGroup() = default;
    explicit PartOfGroup(Geometry& part) {
        if (dynamic_cast<const VertexInterpolant*>(part.getInterpolant())) { // of the mesh
            outwards = 1;
            return;
        }
        const std::vector<Geometry*> surfaces = PostGeometryVariableProvider::findSurfacesBelow(part);
        isSkin = !surfaces.empty() && std::ranges::all_of(surfaces, [](Geometry* each) { return mayBeOfBody(*each); });
        const std::vector<float> turns = isSkin ? findTurns(part, surfaces) : std::vector<float>();
        double faces = 0;
        for (size_t i = 0; i < turns.size(); ++i) {
            const FlowSide side = findFlowSide(*surfaces[i]);
            const double count = surfaces[i]->getNumFaces();
            outwards += side == FlowSide::back ? count * turns[i] : side == FlowSide::front ? -count * turns[i] : 0;
            faces += count;
        }
        outwards /= std::max(faces, 1.);
    }
};

} // namespace

void turnFacesAlike(Geometry& surface) {
    Pieces pieces(surface);
    if (!pieces.areAlike())
        pieces.turnOutOfFlow(pieces.findSides());
}

void turnSkinsAlike(SurfaceGroupGeometry& group) {
    const Reads::Calculation ofNobody(nullptr); // its faces don't change with the values that tell a skin
    std::vector<PartOfGroup> parts;
    for (const std::string& name : group.getPartNames()) {
        const auto* const object = GeometricZAQObject::find(name);
        Geometry* const part = object ? findPartBeside(*object, group) : nullptr;
        parts.push_back(part ? PartOfGroup(*part) : PartOfGroup());
    }
    const auto areKnownAs = [&](double way) {
        return std::ranges::all_of(parts, [&](const PartOfGroup& part) {
            return part.outwards * way > 0.5 || (!part.isSkin && part.outwards == 0);
        });
    };
    if (std::ranges::none_of(parts, &PartOfGroup::isSkin) || areKnownAs(1) || areKnownAs(-1))
        return;
    std::vector<char> areApart;
    std::vector<double> ofFaces;
    for (const SurfaceGroupGeometry::FaceRun& run : group.getFaceRuns()) {
        areApart.insert(areApart.end(), run.count, !parts[run.part].isSkin);
        ofFaces.insert(ofFaces.end(), run.count, parts[run.part].outwards);
    }
    Pieces pieces(group, areApart);
    if (!pieces.areAlike())
        pieces.turnOutOfFlow(pieces.findSides(ofFaces));
}

} // namespace yol
