/*
 * Corrects the mean slopes on outer faces around nodes where several walls of one side meet. The
 * constructor collects the wall faces at nodes shared by several face sets and marks the rims
 * among these nodes; only then can divide() run, as it leaves out rim nodes when it looks at
 * neighbours. For each side at a rim node, the faces are grouped by face set, each group gets a
 * slope of its own, and the difference from the node's slope is spread onto its faces. The heat
 * through all groups together stays the same.
 */
#include "Corvane/src/gradients/WallRims.h"

#include "Corvane/src/gradients/SideCells.h"
#include "Corvane/src/sides/NumberedElements.h"
#include "Corvane/src/sides/OuterFaces.h"

#include <algorithm>
#include <cmath>

namespace yol {

namespace {

// Of a face on a wall.
struct Corner {
    int node;
    // Index into both `outer_` and `faceSets_`.
    uint32_t face;
};

class WallRims {
  public:
    WallRims(const DomainGeometry& mesh, std::span<const uint32_t> walls, const TripletYOLVector& atNodes)
        : mesh_(mesh), atNodes_(atNodes), elements_(mesh), outer_(OuterFaces::of(mesh)),
          faceSets_(outer_.findFaceSets(mesh)), areRims_(atNodes.size()) {
        // Fills `corners_`, which forNodes() walks through; before it there are no nodes to visit.
        findCorners(walls);
        forNodes([&](std::span<const Corner> corners) {
            areRims_[size_t(corners[0].node)] = std::ranges::any_of(corners, [&](const Corner& corner) {
                return std::ranges::any_of(corners, [&](const Corner& other) {
                    // The comparison by `<` leaves out faces of the same set and takes each pair
                    // just once. Walls that meet at an edge with different directions make no rim.
                    return faceSets_[corner.face] < faceSets_[other.face] && areOnOneSide(corner.face, other.face);
                });
            });
        });
    }

    TripletYOLVector divide() {
        // Stays empty until a first side is really divided, which is how the caller learns that
        // nothing differs.
        TripletYOLVector onFaces;
        forNodes([&](std::span<const Corner> corners) {
            if (areRims_[size_t(corners[0].node)] && !atNodes_[size_t(corners[0].node)].isUndefined())
                for (const Corner& first : corners)
                    if (isFirstOfSide(first, corners))
                        divideSide(first, corners, onFaces);
        });
        return onFaces;
    }

  private:
    struct Part { // of one wall, at a node
        int faceSet;
        double area = 0, next = 0, count = 0; // the slopes at the next nodes, and how many these are
    };

    // Calls visit(node) for its corners, and returns how many these are.
    size_t forCornersOf(uint32_t face, auto visit) const {
        const Shape element = elements_[outer_[face].element];
        const std::span<const LocalNode> corners = element.getFace(outer_[face].side);
        for (const LocalNode corner : corners)
            visit(element.getVertex(corner));
        return corners.size();
    }
    Triplet findArea(uint32_t face) const {
        return OuterFaces::findArea(mesh_, elements_[outer_[face].element], outer_[face].side);
    }
    bool areOnOneSide(uint32_t face, uint32_t other) const {
        // A face is on its own side whatever the cosine gives, so the search in isFirstOfSide()
        // finds at least the corner itself and its result can be dereferenced.
        return face == other || SideCells::cosine(findArea(face), findArea(other)) > SideCells::sameSide;
    }
    bool isFirstOfSide(const Corner& corner, std::span<const Corner> corners) const {
        // Compares addresses, so `corner` must be an element of `corners` and not a copy.
        return &corner == &*std::ranges::find_if(
                              corners, [&](const Corner& other) { return areOnOneSide(other.face, corner.face); });
    }

    // Of the nodes that lie on more than one wall.
    void findCorners(std::span<const uint32_t> walls) {
        constexpr int several = -1;
        std::vector<int> wallOf(atNodes_.size());
        for (const uint32_t face : walls)
            forCornersOf(face, [&](int node) {
                int& wall = wallOf[size_t(node)];
                // 0 means no wall met yet, and `several` is final. Faces of the sets 3, 3, 5 and 3
                // take a node through 3, 3, -1 and -1.
                wall = wall == 0 || wall == faceSets_[face] ? faceSets_[face] : several;
            });
        // A second pass, because only after all walls are seen is it known which nodes lie on
        // several.
        for (const uint32_t face : walls)
            forCornersOf(face, [&](int node) {
                if (wallOf[size_t(node)] == several)
                    corners_.push_back({node, face});
            });
        // forNodes() needs the corners of a node side by side. Being stable, the sort also keeps
        // the order of `walls` within a node, which settles whose normal a side takes.
        std::ranges::stable_sort(corners_, {}, &Corner::node);
    }
    void forNodes(auto visit) const {
        for (auto first = corners_.begin(), last = first; first != corners_.end(); first = last) {
            last = std::find_if(first, corners_.end(), [&](const Corner& one) { return one.node != first->node; });
            visit(std::span(first, last));
        }
    }

    void addTo(Part& part, uint32_t face, const Triplet& normal) const {
        const size_t count = forCornersOf(face, [&](int corner) {
            const auto node = size_t(corner);
            // Other rim nodes have mixed slopes themselves and would blur the estimate. The node
            // being divided is a rim too, so it drops out here.
            if (areRims_[node] || atNodes_[node].isUndefined())
                return;
            // Only a sum until divide() takes the mean. A node shared by two faces of the part
            // counts twice.
            part.next += double(atNodes_[node].dot(normal));
            ++part.count;
        });
        // The node's share of the face: a triangle of area 6 adds 2.
        part.area += double(findArea(face).length()) / double(count);
    }

    void divideSide(const Corner& first, std::span<const Corner> corners, TripletYOLVector& onFaces) const {
        const Triplet area = findArea(first.face), normal = area / area.length();
        std::vector<Part> parts;
        for (const Corner& corner : corners)
            if (areOnOneSide(first.face, corner.face)) {
                auto part = std::ranges::find(parts, faceSets_[corner.face], &Part::faceSet);
                if (part == parts.end())
                    part = parts.insert(part, Part{faceSets_[corner.face]});
                addTo(*part, corner.face, normal);
            }
        const auto slope = double(atNodes_[size_t(first.node)].dot(normal));
        if (!divide(slope, parts))
            return;
        // Must be there before the first correction is added, and only once, or the corrections of
        // earlier nodes would be lost.
        if (onFaces.empty())
            onFaces = OuterFaces::findMeans(mesh_, atNodes_);
        for (const Corner& corner : corners)
            if (areOnOneSide(first.face, corner.face)) {
                const Part& part = *std::ranges::find(parts, faceSets_[corner.face], &Part::faceSet);
                const size_t count = forCornersOf(corner.face, [](int) {});
                // Changes one corner's part in the mean of the face: on a quadrangle, going from 6
                // to 12 at this node adds 1.5. A face with two rim corners gets both corrections.
                onFaces[corner.face] += normal * float((part.next - slope) / double(count));
            }
    }

    // Gives each part a slope of its own, as `next`. False where they are alike, or their next nodes tell nothing.
    static bool divide(double slope, std::vector<Part>& parts) {
        constexpr double alike = 0.5;
        // A part has no next nodes where all corners of its faces are rims or undefined, as on a
        // strip one face wide. This check also keeps the division below from being by 0.
        if (parts.size() < 2 || std::ranges::any_of(parts, [](const Part& part) { return part.count == 0; }))
            return false;
        for (Part& part : parts)
            part.next /= part.count;
        const auto size = [](const Part& part) { return std::abs(part.next); };
        const auto steepest = std::ranges::max_element(parts, {}, size);
        // Signs count: 10 and -10 differ, while 10 and 6 are alike, as 4 is within half of 10.
        // Where all are 0 they are alike as well, so the steepest is not 0 below.
        if (std::ranges::all_of(parts, [&](const Part& part) {
                return std::abs(part.next - steepest->next) <= alike * size(*steepest);
            }))
            return false;
        double rest = 0;
        // Keeps the sum of slope times area. With a slope of 6, two parts of area 2 and next
        // slopes of 10 and 0, the rest is 12 + 12 = 24 and the steepest gets 12; 12 * 2 + 0 * 2 is
        // again 6 * 4.
        for (const Part& part : parts)
            rest += (&part == &*steepest ? slope : slope - part.next) * part.area;
        steepest->next = rest / steepest->area;
        return true;
    }

    const DomainGeometry& mesh_;
    const TripletYOLVector& atNodes_;
    const NumberedElements elements_;
    // Has to be declared before `faceSets_`, which is initialised from it.
    const OuterFaces& outer_;
    const std::vector<int> faceSets_;
    std::vector<char> areRims_;   // the nodes
    std::vector<Corner> corners_; // by node
};

} // namespace

TripletYOLVector divideAtRims(const DomainGeometry& mesh, std::span<const uint32_t> walls,
                              const TripletYOLVector& atNodes) {
    return WallRims(mesh, walls, atNodes).divide();
}

} // namespace yol
