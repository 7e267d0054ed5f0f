/*
 * Gives nodes that lie on both an inlet and a wall a new value, continued from a neighbour on the
 * inlet with the slope of the values behind it. The constructor marks the nodes from the faces and
 * velocities, and evenOut then goes through those with both marks and changes the values in place.
 * Where no fitting neighbour or slope is found, a node keeps what it has.
 */
#include "Corvane/src/gradients/evenOutRims.h"

#include "Corvane/src/gradients/SidesOfFlow.h"
#include "Corvane/src/sides/ElementsAround.h"
#include "Corvane/src/sides/findPassedFaceSets.h"
#include "Corvane/src/sides/forFaces.h"
#include "Corvane/src/sides/LinearFit.h"
#include "yol/Geometry/Variable.h"

#include <algorithm>
#include <optional>

namespace yol {

namespace {

class RimsOfInlets {
  public:
    RimsOfInlets(const DomainGeometry& mesh, const TripletYOLVector& velocities, TROVDIImp& results)
        : mesh_(mesh), areOnWalls_(mesh.getVertices().size()), areOnInlets_(areOnWalls_.size()),
          outwards_(areOnWalls_.size()) {
        const SidesOfFlow sides = findSidesOfFlow(mesh, results);
        forFaces(mesh, sides.walls, [&](const DomainGeometry::ElementFace& face, const std::vector<int>& nodes) {
            for (const int node : nodes) {
                areOnWalls_[size_t(node)] = 1;
                // Larger faces weigh more. Only the direction of the sum is used later, so its
                // length needs no scaling.
                outwards_[size_t(node)] += OuterFaces::findArea(mesh, face.element, face.side);
            }
        });
        const std::set<int> openings = findOpenings(mesh, sides.passed, results);
        forFaces(mesh, {openings.begin(), openings.end()},
                 [&](const DomainGeometry::ElementFace& face, const std::vector<int>& nodes) {
                     const Triplet area = OuterFaces::findArea(mesh, face.element, face.side);
                     float out = 0;
                     for (const int node : nodes)
                         out += velocities[size_t(node)].dot(area);
                     // Only the sign of the sum counts, so it isn't divided by the number of
                     // nodes. A face without any flow counts as an inlet, too, and one such face
                     // is enough to mark a node that it shares with an outlet.
                     for (const int node : nodes)
                         areOnInlets_[size_t(node)] |= !(out > 0);
                 });
    }

    void evenOut(FloatYOLVectorConcrete& values) const {
        std::vector<char> areRims(areOnWalls_.size());
        for (size_t i = 0; i < areRims.size(); ++i)
            areRims[i] = isRim(int(i));
        if (std::ranges::find(areRims, 1) == areRims.end())
            return;
        const ElementsAround around(mesh_, areRims);
        // The order doesn't matter though values change on the way: findValue reads no rim but the
        // one it is asked for.
        for (size_t i = 0; i < areRims.size(); ++i)
            if (areRims[i])
                if (const std::optional<float> value = findValue(int(i), around, values))
                    values[i] = *value;
    }

  private:
    TripletD findWay(int from, int to) const {
        return TripletD(mesh_.getVertices()[size_t(to)]) - TripletD(mesh_.getVertices()[size_t(from)]);
    }
    // It differs from the node before it on the inlet as the wall behind does from the flow there.
    std::optional<float> findValue(int rim, const ElementsAround& around, const FloatYOLVector& values) const {
        // That is 60 degrees. In an inlet within a flat wall the ways to the rim run along the
        // wall, their cosine is about 0, and the rim is left alone.
        constexpr double across = 0.5; // the least cosine: an inlet may also lie in a wall
        std::optional<int> before;
        double straightest = across;
        std::vector<int> behind;
        const TripletD outwards(outwards_[size_t(rim)]);
        for (const uint32_t number : around.at(rim)) {
            const std::span<const int> nodes = nodesOf(around[number]);
            const bool isAtWall = reachesToWall(nodes);
            for (const int node : nodes) {
                const TripletD way = findWay(node, rim);
                // For the rim itself this is 0 / 0, but it has both marks, so neither branch below
                // takes it.
                const double cosine = way.dot(outwards) / (way.length() * outwards.length());
                // A node comes once for each element that has it, so shared ones weigh more in the
                // fit.
                if (!areOnInlets_[size_t(node)] && isAtWall)
                    behind.push_back(node);
                else if (areOnInlets_[size_t(node)] && !isRim(node) && cosine > straightest) {
                    before = node;
                    straightest = cosine;
                }
            }
        }
        const std::optional<TripletD> slope = before ? findSlope(behind, values) : std::nullopt;
        if (!slope)
            return std::nullopt;
        constexpr float slight = 0.01f; // where a solver holds it to what comes in, nothing leaps on the way to it
        // With 300 on the inlet and a change of 10, a rim at 350 becomes 310, while one at 300.05
        // is within 0.1 of the inlet and stays.
        const float atInlet = values[size_t(*before)], change = float(slope->dot(findWay(*before, rim)));
        return std::abs(values[size_t(rim)] - atInlet) > slight * std::abs(change) ? std::optional(atInlet + change)
                                                                                   : std::nullopt;
    }
    std::optional<TripletD> findSlope(const std::vector<int>& nodes, const FloatYOLVector& values) const {
        constexpr double faint = 1e-12; // layers are thin
        TripletD middle;                // from the first of them
        double mean = 0;
        for (const int node : nodes) {
            // Places and values are taken from their means, so that the fit needs no constant
            // part. Counting from the first node keeps the numbers small where the mesh lies far
            // from the origin.
            middle += findWay(nodes[0], node) / double(nodes.size());
            mean += double(values[size_t(node)]) / double(nodes.size());
        }
        LinearFit fit;
        for (const int node : nodes)
            fit.add(findWay(nodes[0], node) - middle, double(values[size_t(node)]) - mean);
        fit.hold(faint);
        TripletD slope;
        return fit.solve(slope, 0) ? std::optional(slope) : std::nullopt;
    }
    bool isRim(int node) const { return areOnInlets_[size_t(node)] && areOnWalls_[size_t(node)]; }
    // Behind the inlet.
    bool reachesToWall(std::span<const int> nodes) const {
        // An element that touches the wall only at the rim doesn't count.
        return std::ranges::any_of(nodes, [&](int node) { return areOnWalls_[size_t(node)] && !isRim(node); });
    }

    const DomainGeometry& mesh_;
    // The constructor takes the sizes of the members below from areOnWalls_, so it must stay
    // declared before them.
    std::vector<char> areOnWalls_, areOnInlets_; // the nodes
    std::vector<Triplet> outwards_;              // through the walls there
};

} // namespace

void evenOutRims(const DomainGeometry& mesh, const Variable& velocity, TROVDIImp& results,
                 FloatYOLVectorConcrete& values) {
    // The cast throws if the velocity isn't a vector.
    RimsOfInlets(mesh, dynamic_cast<const VectorVariable&>(velocity).getTripletValues({VarType::Hybrid}), results)
        .evenOut(values);
}

} // namespace yol
