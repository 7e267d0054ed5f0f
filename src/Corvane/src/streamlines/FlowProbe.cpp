/*
 * Stands at a point of a mesh and tells what a streamline needs there: the velocity, the size and
 * vorticity of the element, and the boundary that ends the line. Moving sets the element, its
 * nodes and their weights together, and the other methods read these, so a move has to succeed
 * before they are asked. Elements found by a search are remembered with their extents, since the
 * next point mostly lies in one of them. The tests at boundaries and for other meshes use probes
 * of their own and leave this one where it stands.
 */
#include "Corvane/src/streamlines/FlowProbe.h"

#include "yol/GeomDataAccess/DomainGeometryBase.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/ShapeWeights.h"

namespace yol {

namespace {

// The limits belong to the box, and NaN lies in none. The single & evaluates all six comparisons
// without branching.
bool isBetween(const Triplet& point, const Triplet& min, const Triplet& max) {
    return (point.x() >= min.x()) & (point.x() <= max.x()) & (point.y() >= min.y()) & (point.y() <= max.y()) &
           (point.z() >= min.z()) & (point.z() <= max.z());
}

// A boundary face on which a line stands.
struct Exit {
    shapeIndex element;
    int face = -1;
    // Less than any cosine, so that the first face the point lies on is taken even if the line
    // runs away from it.
    double steepness = -2; // of the line's way out
};

// A point lies on a face when the nodes of that face make it up alone.
bool isOnFace(const FlowProbe& probe, int face) {
    double share = 0;
    for (const LocalNode node : probe.getElement().shape.getFace(face))
        share += probe.getWeights()[node];
    // Not quite 1, as a point reached by steps is seldom exactly on the face. Weights of 0.5, 0.3
    // and 0.195 on a triangle make 0.995 and are enough.
    return share > 0.99;
}

// At an edge of the domain the steepest way out counts, so that a line along a wall leaves through the outlet.
void findExit(const FlowProbe& probe, const TripletD& direction, Exit& best) {
    const StreamDomainInfo& domain = probe.getDomain();
    const shapeIndex& element = probe.getElement();
    for (const int face : domain.boundaryFaces->getBoundaryFacesInElement(element.first, element.second)) {
        TripletD normal(element.shape.getAreaVectorForFace(face, domain.mesh->getVertices()));
        normal.normalize();
        if (const double steepness = normal.dot(direction); steepness > best.steepness && isOnFace(probe, face))
            best = {element, face, steepness};
    }
}

// The same through faces that belong to no boundary. Behind them is nothing of this mesh. Their middles tell it: beside
// an edge of a round body, what is behind any face of the element lies outside.
void findOtherExit(const FlowProbe& probe, const TripletD& direction, double& steepness) {
    constexpr double beyond = 0.01; // of the face's size
    const Shape& element = probe.getElement().shape;
    for (int face = 0; face < element.getNumFaces(); ++face) {
        TripletD normal(element.getAreaVectorForFace(face, probe.getDomain().mesh->getVertices()));
        // The root of the area is a length: a face of area 4 has size 2 and is probed 0.02 behind
        // it.
        const double size = std::sqrt(normal.length());
        normal.normalize();
        if (normal.dot(direction) > steepness && isOnFace(probe, face) &&
            !FlowProbe(probe.getDomain())
                 .moveTo(FacePolygon(element, face, probe.getDomain().mesh->getVertices()).centreOfArea() +
                         normal * (beyond * size)))
            steepness = normal.dot(direction);
    }
}

} // namespace

// Sets the probe to this element even if the place turns out to lie outside; the callers judge by
// the result, which is above 0 there. weights_ grows but never shrinks here, so its first
// nodes_.size() entries are the ones that count.
double FlowProbe::weigh(const shapeIndex& element, const TripletD& place) {
    element_ = element;
    nodes_ = element.shape.getSet()->getVertices(element.shape.getIndex());
    if (weights_.size() < nodes_.size())
        weights_.resize(nodes_.size());
    return findElementWeights(element.shape, place, domain_->mesh->getVertices().data(), weights_.data());
}

// After false the probe is at no usable point: the element is invalid, while nodes and weights may
// be left from one that was tried.
bool FlowProbe::moveTo(const TripletD& place) {
    const Triplet point(place);
    for (auto known = visited_.begin(); known != visited_.end(); ++known) {
        // The box is a cheap test that spares finding the weights in most elements that can't hold
        // the point.
        if (!isBetween(point, known->min, known->max))
            continue;
        const double outside = weigh(known->element, place);
        if (outside > borderTolerance)
            continue;
        // Just outside, but within the tolerance: the weights are brought back into the element,
        // so that nothing is extrapolated.
        if (outside > 0)
            limitWeights(weights_.data(), static_cast<int>(nodes_.size()));
        // The latest hit goes to the front and is tried first next time: from A, B, C, D a hit in
        // C makes C, A, B, D. The least used drift to the end, where remember drops them.
        std::rotate(visited_.begin(), known, known + 1);
        return true;
    }
    element_ = domain_->mesh->findElement(point, searchWeights_, GeometrySearchInfo());
    if (!element_.isValid())
        return false;
    nodes_ = element_.shape.getSet()->getVertices(element_.shape.getIndex());
    weights_.resize(std::max(weights_.size(), nodes_.size()));
    std::ranges::copy(searchWeights_, weights_.begin());
    remember();
    return true;
}

// For points slightly outside, such as beside a curved wall. The probe then stands at the nearest
// point of the mesh, not at the place asked for, and getPlace tells where.
bool FlowProbe::moveNear(const TripletD& place, double reach) {
    if (moveTo(place))
        return true;
    Triplet onSide;
    const shapeIndex nearest = domain_->mesh->findNearestElement(Triplet(place), reach, onSide, searchWeights_);
    return nearest.isValid() && moveInto(nearest, TripletD(onSide));
}

bool FlowProbe::moveInto(const shapeIndex& element, const TripletD& place) {
    // An element too flat or twisted to be solved can give no finite distance; its weights would
    // spoil whatever is mixed with them.
    if (!std::isfinite(weigh(element, place)))
        return false;
    limitWeights(weights_.data(), static_cast<int>(nodes_.size()));
    return true;
}

// Expects element_ to be set. The shift frees the first entry and loses the last.
void FlowProbe::remember() {
    std::shift_right(visited_.begin(), visited_.end(), 1);
    visited_[0].element = element_;
    element_.shape.calcExtents(domain_->mesh->getVertices(), visited_[0].min, visited_[0].max);
}

TripletD FlowProbe::getPlace() const {
    return mixPlaces(nodes_, weights_.data(), domain_->mesh->getVertices().data());
}

std::optional<TripletD> FlowProbe::getVelocity() const {
    TripletD sum;
    for (size_t i = 0; i < nodes_.size(); ++i) {
        const Triplet& velocity = domain_->velocity.data()[nodes_[i]];
        // A node without a velocity matters only if it has a weight: on a face, the opposite nodes
        // have 0 and may lack one. Skipping them also keeps 0 times an invalid number out of the
        // sum.
        if (!velocity.hasInvalidComponent())
            sum += TripletD(velocity) * weights_[i];
        else if (weights_[i] != 0)
            return {};
    }
    return sum;
}

// The element counts as the ellipsoid with the spread of its vertices, and no smaller than its volume.
double FlowProbe::findReach(const TripletD& velocity, double volume) const {
    const Triplet* const vertices = domain_->mesh->getVertices().data();
    const double share = 1.0 / static_cast<double>(nodes_.size());
    // Arms start at a vertex of the element, as squares of coordinates far from the origin would
    // lose the small differences between them.
    const TripletD origin(vertices[nodes_[0]]);
    TripletD middle, x, y, z; // the rows of the covariance
    for (const int node : nodes_) {
        const TripletD arm = TripletD(vertices[node]) - origin;
        middle += arm * share;
        x += arm * (arm.x() * share);
        y += arm * (arm.y() * share);
        z += arm * (arm.z() * share);
    }
    // The mean of the products less the product of the means gives the covariance about the
    // middle.
    x -= middle * middle.x();
    y -= middle * middle.y();
    z -= middle * middle.z();
    const TripletD yz = y.cross(z);
    // The cross products are the rows of the inverse times the determinant, so no division is
    // needed before the end. For a cube of side 2 the covariance is the unit matrix: spread equals
    // the velocity, both terms of the maximum are 2, and the reach is 2, the side.
    const TripletD spread(yz.dot(velocity), z.cross(x).dot(velocity), x.cross(y).dot(velocity));
    const double determinant = x.dot(yz);
    return velocity.length() * std::max(std::cbrt(volume * determinant), 2 * std::sqrt(determinant)) /
           std::sqrt(spread.dot(velocity));
}

// Volume and vorticity by the theorem of Gauss, from the faces.
FlowProbe::Measures FlowProbe::measureElement(const TripletD& velocity) const {
    const Triplet* const vertices = domain_->mesh->getVertices().data();
    const Triplet* const velocities = domain_->velocity.data();
    const TripletD origin(vertices[nodes_[0]]);
    double volume = 0;
    TripletD circulation;
    for (int f = 0, count = element_.shape.getNumFaces(); f < count; ++f) {
        const std::span<const LocalNode> face = element_.shape.getFace(f);
        const TripletD first(vertices[nodes_[face[0]]]);
        TripletD area, middle, flow, before;
        for (const LocalNode corner : face) {
            const TripletD side = TripletD(vertices[nodes_[corner]]) - first;
            area += before.cross(side);
            middle += before = side;
            // The sum over the corners; share makes it the mean when it is crossed with the area.
            flow += TripletD(velocities[nodes_[corner]]);
        }
        const double share = 1.0 / static_cast<double>(face.size());
        volume += (first - origin + middle * share).dot(area) / 6;
        circulation += area.cross(flow) * (share / 2);
    }
    // Without a volume, or with a velocity missing at a node, the vorticity counts as none.
    const bool isKnown =
        volume != 0 && std::ranges::none_of(nodes_, [&](int node) { return velocities[node].hasInvalidComponent(); });
    const double thickness = domain_->sheetThickness;
    // In a sheet of one layer the thickness says nothing about the size in the plane: a volume of
    // 0.02 at a thickness of 0.5 gives the root of 0.04, or 0.2.
    const double size = thickness > 0 ? std::sqrt(std::fabs(volume) / thickness) : std::cbrt(std::fabs(volume));
    const double reach = findReach(velocity, std::fabs(volume));
    // In this order NaN gives size, as a comparison with it is false. findReach returns it where
    // the velocity is 0.
    return {size, reach < size ? reach : size, isKnown ? circulation * (1 / volume) : TripletD()};
}

// Null means that the line goes on. The unknown boundary means that it ends but nothing tells at
// what, as where the mesh has no list of boundary faces. The result points to a static object or
// into the domain, so it must not outlive the latter.
const StreamBoundary* FlowProbe::findBoundary(const TripletD& direction) const {
    static const StreamBoundary unknown{.kind = StreamBoundary::Kind::unknown, .toOpposite = {}};
    if (!domain_->boundaryFaces)
        return &unknown;
    Exit exit;
    findExit(*this, direction, exit);
    // A face of no boundary has to be steeper than the best boundary face, and by at least 0.01
    // not just grazed, before it ends the line.
    double otherSteepness = std::max(exit.steepness, 0.01);
    findOtherExit(*this, direction, otherSteepness);
    // On an edge or a corner of the element, the face may belong to a neighbour.
    if (exit.steepness <= 0 || std::ranges::count_if(getWeights(), [](double weight) { return weight > 1e-3; }) < 3) {
        const TripletD place = getPlace();
        // A second probe, since weigh would move this one into the neighbour.
        FlowProbe neighbour(*domain_);
        for (const shapeIndex& element : domain_->mesh->findAllElementsNear(Triplet(place)))
            if (neighbour.weigh(element, place) < 0.01) {
                findExit(neighbour, direction, exit);
                findOtherExit(neighbour, direction, otherSteepness);
            }
    }
    // Compared again because the neighbours may have raised either steepness since.
    if (otherSteepness > std::max(exit.steepness, 0.01))
        return &unknown;
    if (exit.face < 0)
        return nullptr;
    const bool isOut = exit.steepness > 0; // else the line grazes a warped face, which ends it nowhere
    // Files may name a face again, as a mere list of faces: the boundary that means something to a line counts.
    const StreamBoundary* boundary = &unknown;
    for (const std::string& name :
         domain_->boundaryFaces->getBoundaryNames(exit.element.first, exit.element.second, exit.face))
        if (const auto found = domain_->boundaries.find(name); found != domain_->boundaries.end()) {
            // An open boundary is kept but the search goes on, so a later name of another kind
            // replaces it.
            boundary = &found->second;
            if (boundary->kind != StreamBoundary::Kind::open)
                break;
        }
    // At an interface the line is handed on even if it only grazes it.
    return isOut || boundary->kind == StreamBoundary::Kind::domainInterface ? boundary : nullptr;
}

bool FlowProbe::touches(const FlowProbe& other, double reach) const {
    // Starts afresh in the other's domain: where the other probe stands there plays no part.
    FlowProbe there(other.getDomain());
    const auto isThere = [&](LocalNode corner) {
        return there.moveNear(TripletD(domain_->mesh->getVertices()[size_t(nodes_[corner])]), reach);
    };
    for (int face = 0; face < element_.shape.getNumFaces(); ++face)
        if (isOnFace(*this, face) && std::ranges::all_of(element_.shape.getFace(face), isThere))
            return true;
    return false;
}

} // namespace yol
