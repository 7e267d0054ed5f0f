#include "BorderOnSurface.h"

#include "Geometry.h"
#include "NodeSides.h"

#include <tbb/parallel_sort.h>

namespace yol {
namespace {

constexpr size_t grain = 1 << 10; // elements or faces that one thread takes at a time

// A face that is near the surface with all nodes, or with all that lie on one side of it.
struct NearFace {
    std::array<int, 4> key; // its size and its lowest nodes: elements on both sides have the same
    uint32_t element;       // in the list
    int face;               // of the element
    auto operator<=>(const NearFace&) const = default;
};

std::array<int, 4> makeKey(std::span<const LocalNode> face, const int* nodes) {
    std::array<int, 4> key{static_cast<int>(face.size()), INT_MAX, INT_MAX, INT_MAX};
    for (const LocalNode corner : face) {
        int node = nodes[corner];
        for (size_t i = 1; i < 4; ++i)
            if (node < key[i])
                std::swap(node, key[i]);
    }
    return key;
}

bool isNear(std::span<const LocalNode> face, const int* nodes, const uint8_t* sides) {
    unsigned near = 0, farInside = 0, farOutside = 0;
    for (const LocalNode corner : face) {
        const unsigned side = sides[nodes[corner]], isFar = (side & NodeSides::Near) == 0;
        near += !isFar;
        farInside += isFar & side;
        farOutside += isFar & ~side;
    }
    return near > 0 && (farInside == 0 || farOutside == 0);
}

std::vector<NearFace> findNearFaces(const std::vector<BorderOnSurface::Element>& elements, const NodeSides& sides) {
    std::vector<std::vector<NearFace>> found((elements.size() + grain - 1) / grain);
    parallelFor(elements.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const Shape& element = elements[i].shape;
            const int* const nodes = element.getVertices();
            for (int f = 0, count = element.getNumFaces(); f < count; ++f)
                if (const auto face = element.getFace(f); isNear(face, nodes, sides.get()))
                    found[begin / grain].push_back({makeKey(face, nodes), static_cast<uint32_t>(i), f});
        }
    });
    std::vector<NearFace> faces;
    size_t count = 0;
    for (const auto& some : found)
        count += some.size();
    faces.reserve(count);
    for (const auto& some : found)
        faces.insert(faces.end(), some.begin(), some.end());
    return faces;
}

void keepThoseOfOneElement(std::vector<NearFace>& faces) {
    tbb::parallel_sort(faces);
    std::vector<NearFace> single;
    single.reserve(faces.size());
    for (size_t i = 0, next = 0; i < faces.size(); i = next) {
        for (next = i + 1; next < faces.size() && faces[next].key == faces[i].key;)
            ++next;
        if (next == i + 1)
            single.push_back(faces[i]);
    }
    faces = std::move(single);
    std::ranges::sort(faces, {}, [](const NearFace& face) { return std::pair(face.element, face.face); });
}

// A face of the border in the surface. The element behind it lies above, where values are higher, or below.
struct BorderFace {
    BorderOnSurface::Element element;
    std::span<const LocalNode> corners;
    double distance = 0; // of its middle
    bool isBelowElement = false;
    TripletD area = {}; // its vector, where the surface is a plane

    int node(size_t corner) const { return element.shape.getVertex(corners[corner % corners.size()]); }
};

// Without corners when it isn't one.
BorderFace findPlaceOf(const BorderOnSurface::Element& element, int face, const Geometry& mesh,
                       const BorderOnSurface::Distances& distances) {
    const auto corners = element.shape.getFace(face);
    const int count = element.shape.getNumVertices();
    if (corners.size() < 3 || count <= static_cast<int>(corners.size()))
        return {};
    double sum = 0, low = DBL_MAX, high = -DBL_MAX;
    for (const LocalNode corner : corners) {
        const double away = distances.at(element.shape.getVertex(corner));
        sum += away;
        low = std::min(low, away);
        high = std::max(high, away);
    }
    const auto size = static_cast<double>(corners.size());
    const double middle = sum / size;
    double sumOfAll = 0;
    for (int i = 0; i < count; ++i)
        sumOfAll += distances.at(element.shape.getVertex(i));
    const double height = (sumOfAll - sum) / (count - size) - middle;
    if (distances.normal) {
        const auto corner = [&](size_t i) {
            return TripletD(mesh.getVertices()[static_cast<size_t>(element.shape.getVertex(corners[i]))]);
        };
        const double width = std::max((corner(1) - corner(0)).length(), (corner(2) - corner(1)).length());
        const double slack = distances.slack.get(std::fabs(height), width, corner(0));
        if (low > slack || high < -slack || (low < -slack && high > slack))
            return {}; // beside it, or cut by it
        // Else a plane that leaves the mesh at an angle ends there. It lies in one at most of two sides that meet at an
        // edge: in none at 45 degrees.
        constexpr double alike = 0.71;
        const TripletD outwards(element.shape.getAreaVectorForFace(face, mesh.getVertices()));
        const double along = outwards.dot(*distances.normal);
        return std::fabs(along) > alike * outwards.length() ? BorderFace{element, corners, middle, along < 0, outwards}
                                                            : BorderFace();
    }
    constexpr double much = 100; // how much further the element reaches
    if (!(std::fabs(height) > 2 * (high - low)) || std::fabs(height) < much * std::max(std::fabs(low), std::fabs(high)))
        return {}; // it only touches the surface, or the values hardly change
    return {element, corners, middle, height > 0};
}

// The value that half of the weight lies below.
double findMedian(std::vector<std::pair<double, double>>& valuesAndWeights) {
    std::ranges::sort(valuesAndWeights);
    double left = 0;
    for (const auto& [value, weight] : valuesAndWeights)
        left += weight / 2;
    for (const auto& [value, weight] : valuesAndWeights)
        if ((left -= weight) <= 0)
            return value;
    return 0;
}

// A plane that is inclined to a side comes near it along a strip. It doesn't lie in that, but ends where it meets it.
void leaveOutInclined(std::vector<BorderFace>& faces, const Geometry& mesh, const BorderOnSurface::Distances& plane) {
    constexpr double most = 1.25;    // times the nearness: what the nodes of a side that lies in it may differ
    constexpr size_t samples = 2000; // of the faces: more of them say the same
    const auto inclineOf = [&](const BorderFace& face) {
        return face.area * (1 / face.area.dot(*plane.normal)) - *plane.normal;
    };
    for (const bool isBelow : {false, true}) {
        TripletD incline; // each face may have one of its own by rounding
        for (size_t c = 0; c < 3; ++c) {
            std::vector<std::pair<double, double>> ofFaces;
            for (size_t i = 0; i < faces.size(); i += faces.size() / samples + 1)
                if (faces[i].isBelowElement == isBelow)
                    ofFaces.emplace_back(inclineOf(faces[i])[c], faces[i].area.length());
            incline[c] = findMedian(ofFaces);
        }
        if (incline.length() * mesh.getExtents().diagonal() <= most * plane.near)
            continue;
        double low = DBL_MAX, high = -DBL_MAX;
        for (const BorderFace& face : faces)
            for (size_t i = 0; face.isBelowElement == isBelow && i < face.corners.size(); ++i) {
                const double height = incline.dot(TripletD(mesh.getVertices()[static_cast<size_t>(face.node(i))]));
                low = std::min(low, height);
                high = std::max(high, height);
            }
        if (high - low > most * plane.near)
            std::erase_if(faces, [&](const BorderFace& face) {
                return face.isBelowElement == isBelow && inclineOf(face).dot(incline) > incline.dot(incline) / 2;
            });
    }
}

// In a thin film the sides lie near many planes that pass through it.
void leaveOutSidesOfFilms(std::vector<BorderFace>& faces, const Geometry& mesh,
                          const BorderOnSurface::Distances& plane) {
    const auto findFarthest = [&](const BorderFace& face) {
        double farthest = 0;
        for (size_t i = 0; i < face.corners.size(); ++i)
            farthest = std::max(farthest, std::fabs(plane.at(face.node(i))));
        return farthest;
    };
    if (std::ranges::all_of(faces, [&](const BorderFace& face) {
            const Triplet& corner = mesh.getVertices()[static_cast<size_t>(face.node(0))];
            return isRounding(findFarthest(face), TripletD(corner));
        }))
        return;
    mesh.prepareSearch();
    std::vector<char> isMeant(faces.size());
    parallelFor(faces.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const BorderFace& face = faces[i];
            TripletD middle;
            for (size_t k = 0; k < face.corners.size(); ++k)
                middle += TripletD(mesh.getVertices()[static_cast<size_t>(face.node(k))]);
            middle *= 1 / static_cast<double>(face.corners.size());
            isMeant[i] = isMeantOnSide(mesh, middle, face.area * (findFarthest(face) / face.area.length()));
        }
    });
    size_t next = 0;
    std::erase_if(faces, [&](const BorderFace&) { return !isMeant[next++]; });
}

// Faces of the border that lie upon each other, as where a mesh is in two pieces, or has a wall without thickness.
class Neighbours {
  public:
    Neighbours(const Geometry& mesh, const std::vector<BorderFace>& faces) {
        for (const bool isBelow : {false, true}) {
            Side& side = sides_[isBelow];
            ShapeSet& polygons = *side.surface.addFaceSet("POLYGON", ShapeType::Polygon, 0);
            for (const BorderFace& face : faces)
                if (face.isBelowElement == isBelow)
                    side.faces.push_back(&face);
            polygons.resize(side.faces.size());
            for (size_t i = 0; i < side.faces.size(); ++i) {
                const BorderFace& face = *side.faces[i];
                polygons[i].setNumVertices(static_cast<int>(face.corners.size()));
                for (size_t k = 0; k < face.corners.size(); ++k) {
                    polygons[i].setVertex(static_cast<int>(k), side.surface.getNumVertices());
                    side.surface.getVertices().push_back(mesh.getVertices()[static_cast<size_t>(face.node(k))]);
                }
            }
        }
        if (!sides_[0].faces.empty() && !sides_[1].faces.empty())
            for (const Side& side : sides_)
                side.surface.getFaceTree(); // made before many threads search it
    }

    // The face that the middle of this one lies on, from the other side. Null when there is none.
    const BorderFace* find(const Geometry& mesh, const BorderFace& face) const {
        // In parts of the face's size: pieces of a mesh follow a curve in different steps.
        constexpr double apart = 0.05;
        const Side& others = sides_[!face.isBelowElement];
        if (others.faces.empty())
            return nullptr;
        TripletD middle;
        for (size_t i = 0; i < face.corners.size(); ++i)
            middle += TripletD(mesh.getVertices()[static_cast<size_t>(face.node(i))]);
        middle *= 1 / static_cast<double>(face.corners.size());
        const double size = (TripletD(mesh.getVertices()[static_cast<size_t>(face.node(0))]) - middle).length();
        Triplet place;
        std::vector<float> weights;
        const shapeIndex nearest = others.surface.findNearestFace(Triplet(middle), place, weights);
        return nearest.isValid() && (TripletD(place) - middle).length() <= apart * size
                   ? others.faces[nearest.shape.getIndex()]
                   : nullptr;
    }

  private:
    struct Side {
        Geometry surface;
        std::vector<const BorderFace*> faces;
    };
    Side sides_[2];
};

// What the element on the other side of a face would have of it, if there were one: the part inside when that lies
// below, the part outside when it lies above.
class MissingParts {
  public:
    MissingParts(const BorderFace& face, const NodeSides& sides) : face_(face), sides_(sides) {}

    void addTo(std::vector<BorderOnSurface::Part>& parts) {
        if (!isNear())
            return;
        const size_t size = face_.corners.size();
        size_t first = 0; // before which a run begins
        while (first < size && (isMissing(first) || !isMissing(first + 1)))
            ++first;
        if (first == size) {
            if (isMissing(0))
                for (size_t i = 0; i < size; ++i)
                    addNode(i);
            return finish(parts);
        }
        for (size_t i = first; i < first + size; ++i) {
            if (isMissing(i))
                addNode(i);
            if (isMissing(i) != isMissing(i + 1)) {
                addCrossing(i);
                // Elements cut inside nodes off one by one where these lie across from each other.
                if (face_.isBelowElement && isMissing(i))
                    finish(parts);
            }
        }
        finish(parts);
    }

  private:
    bool isInside(size_t corner) const { return sides_.get()[face_.node(corner)] & NodeSides::Inside; }
    bool isMissing(size_t corner) const { return isInside(corner) == face_.isBelowElement; }
    bool isNear() const { // what is missing
        for (size_t i = 0; i < face_.corners.size(); ++i)
            if (isMissing(i) && !(sides_.get()[face_.node(i)] & NodeSides::Near))
                return false;
        return true;
    }

    void addCrossing(size_t corner) {
        const int node = face_.node(corner), next = face_.node(corner + 1);
        corners_.push_back(isInside(corner) ? CutEdge{next, node} : CutEdge{node, next});
    }
    void addNode(size_t corner) {
        const int node = face_.node(corner), beyond = findBeyond(face_.corners[corner % face_.corners.size()]);
        corners_.push_back(isInside(corner) ? CutEdge{node, beyond} : CutEdge{beyond, node});
    }

    // The other end of an edge that leads away from the surface and isn't cut; without one the node itself.
    int findBeyond(LocalNode corner) const {
        const Shape& element = face_.element.shape;
        const uint8_t* const sides = sides_.get();
        const unsigned own = sides[element.getVertex(corner)] & NodeSides::Inside;
        const auto isAway = [&](LocalNode node) { return sides[element.getVertex(node)] == own; }; // and not near
        for (int f = 0, count = element.getNumFaces(); f < count; ++f) {
            const auto face = element.getFace(f);
            const auto at = std::ranges::find(face, corner);
            if (at == face.end())
                continue;
            const auto next = std::next(at) == face.end() ? face.begin() : std::next(at);
            const auto last = at == face.begin() ? std::prev(face.end()) : std::prev(at);
            for (const LocalNode node : {*next, *last})
                if (isAway(node))
                    return element.getVertex(node);
        }
        return element.getVertex(corner);
    }

    void finish(std::vector<BorderOnSurface::Part>& parts) {
        if (face_.isBelowElement) // the face looks out of its element
            std::ranges::reverse(corners_);
        if (corners_.size() >= 3)
            parts.push_back({face_.element, std::move(corners_)});
        corners_.clear();
    }

    const BorderFace& face_;
    const NodeSides& sides_;
    std::vector<CutEdge> corners_;
};

} // namespace

BorderOnSurface::BorderOnSurface(const Geometry& mesh, const std::vector<Element>& elements, const NodeSides& sides,
                                 const Distances& distances) {
    std::vector<NearFace> nearFaces = findNearFaces(elements, sides);
    keepThoseOfOneElement(nearFaces);
    std::vector<BorderFace> faces(nearFaces.size());
    parallelFor(faces.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            faces[i] = findPlaceOf(elements[nearFaces[i].element], nearFaces[i].face, mesh, distances);
    });
    std::erase_if(faces, [](const BorderFace& face) { return face.corners.empty(); });
    if (distances.normal && !distances.isMeantAtEdges) {
        leaveOutSidesOfFilms(faces, mesh, distances);
        leaveOutInclined(faces, mesh, distances);
    }
    const Neighbours neighbours(mesh, faces);
    std::vector<std::vector<Part>> parts((faces.size() + grain - 1) / grain);
    parallelFor(faces.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const BorderFace& face = faces[i];
            const BorderFace* neighbour = neighbours.find(mesh, face);
            const bool isGap = neighbour && face.distance < 0 && neighbour->distance >= 0; // which nothing else fills
            if (!neighbour || (isGap && !face.isBelowElement))
                MissingParts(face, sides).addTo(parts[begin / grain]);
        }
    });
    for (std::vector<Part>& some : parts)
        std::ranges::move(some, std::back_inserter(parts_));
    isAny_ = !parts_.empty() || std::ranges::any_of(faces, [&](const BorderFace& face) {
        return std::ranges::all_of(face.corners, [&](LocalNode corner) {
            return sides.get()[face.element.shape.getVertex(corner)] & NodeSides::Near;
        });
    });
}

} // namespace yol
