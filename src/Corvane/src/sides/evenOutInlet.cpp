/*
 * Gives the nodes where an inlet meets a wall the values found beside them on the inlet.
 * evenOutInlet goes on only if the boundary consists of nothing but inlets, then asks an Inlet
 * about each type of values: a scalar must be the same at all nodes away from the walls, and a
 * velocity must let clearly less into the elements behind than leaves them. Where that holds,
 * findBeside works out the new values from those of the whole mesh, and they are written into the
 * variable of the boundary.
 */
#include "Corvane/src/sides/evenOutInlet.h"

#include "Corvane/src/sides/ElementsAround.h"
#include "Corvane/src/sides/forFaces.h"
#include "Corvane/src/sides/OuterFaces.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/findInFile.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/DataHandling/WeightedSum.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Geometry/Interpolant.h"

#include <cfloat>
#include <unordered_map>

namespace yol {

namespace {

std::vector<int> findFaceSets(const DomainGeometry& mesh, TROVDIImp& results, const char* type) {
    std::vector<int> found;
    // A boundary may have face sets in several domains, of which only those of this mesh count.
    // Its type stands in the other map under the same path.
    for (const auto& [path, boundary] : results.getBoundaryGeometryInfoMap(false))
        for (const auto& [domain, faceSets] : boundary.faceSets)
            if (domain == mesh.getNameInFile() && results.getBoundaryInfoMap().at(path).type == type)
                found.insert(found.end(), faceSets.begin(), faceSets.end());
    return found;
}

std::vector<char> markNodes(const DomainGeometry& mesh, const std::vector<int>& faceSets) {
    std::vector<char> marks(mesh.getVertices().size());
    forFaces(mesh, faceSets, [&](const DomainGeometry::ElementFace&, const std::vector<int>& nodes) {
        for (const int node : nodes)
            marks[size_t(node)] = 1;
    });
    return marks;
}

// The face sets of inlets that a boundary, or several together, consist of; none where it has anything else.
std::vector<int> findInlets(const DomainGeometry& mesh, const IntYOLVector& ofBoundary, TROVDIImp& results) {
    std::vector<char> areThere(mesh.getVertices().size());
    for (const int node : ofBoundary)
        areThere[size_t(node)] = 1;
    std::vector<int> found;
    for (const int faceSet : findFaceSets(mesh, results, "INLET")) {
        const std::vector<char> nodes = markNodes(mesh, {faceSet});
        // With marks of 0 and 1, <= fails only where the inlet has a node that the boundary lacks.
        if (std::ranges::equal(nodes, areThere, [](char isOfInlet, char isThere) { return isOfInlet <= isThere; }))
            found.push_back(faceSet);
    }
    // Each inlet found lies within the boundary, but together they must also cover it: if it has
    // nodes 1 to 9 and they reach only 1 to 6, the marks differ and the list is empty.
    return markNodes(mesh, found) == areThere ? found : std::vector<int>();
}

class Inlet {
  public:
    Inlet(const DomainGeometry& mesh, const std::vector<int>& faceSets, TROVDIImp& results)
        : mesh_(mesh), faceSets_(faceSets), areOnWalls_(markNodes(mesh, findFaceSets(mesh, results, "WALL"))) {}

    using AtRim = std::unordered_map<int, Triplet>; // by node
    // Whether the velocities at the rim are to be those beside them.
    bool isEven(const TripletYOLVector& velocities, const TROVDIImp& results) {
        // Must come before the sums, as findDensity reads densities_ both here and in findGain.
        // With densities the flows are masses; without them it gives 1, and they are volumes.
        const Variable* const density = findInFile("Density", mesh_.getName(), results);
        if (density && density->getAllTypes(VarLocation::Vertex).contains(VarType::Conservative))
            densities_ = &static_cast<const ScalarVariable*>(density)->getFloatValues();
        const AtRim beside = findBeside([&](int node) { return velocities[size_t(node)]; });
        double more = 0; // that would come in
        // Each node bears an equal part of its face: where the inward speed at one of four nodes
        // would rise from 0 to 3 on an area of 2, that adds 3 * 2 / 4 = 1.5 at density 1.
        forFaces(mesh_, faceSets_, [&](const DomainGeometry::ElementFace& face, const std::vector<int>& nodes) {
            const TripletD inwards(OuterFaces::findArea(mesh_, face.element, face.side) * -1);
            for (const int node : nodes)
                if (const auto other = beside.find(node); other != beside.end())
                    more += TripletD(other->second - velocities[size_t(node)]).dot(inwards) * findDensity(node) /
                            double(nodes.size());
        });
        // What the elements lack has to be nearer to the inflow of the evened velocities than to
        // that of the present ones: if evening out brings in 0.4 more, over 0.2 must be missing.
        return more > 0 && findGain(velocities) > more / 2;
    }
    // Whether all nodes but those at the rim have it.
    bool isOneValue(const IntYOLVector& nodes, const FloatYOLVector& values) const {
        constexpr float rounding = 1e-6f;
        float least = FLT_MAX, most = -FLT_MAX;
        for (const int node : nodes)
            if (!areOnWalls_[size_t(node)]) {
                least = std::min(least, values[size_t(node)]);
                most = std::max(most, values[size_t(node)]);
            }
        // If all nodes are on walls, least stays above most and the answer is no. The tolerance is
        // relative: near 300 the values may differ by about 0.0003, but if the largest is 0, not
        // at all.
        return most >= least && most - least <= rounding * std::abs(most);
    }
    // At nodes on the rim, the mean of the others of their faces.
    AtRim findBeside(auto valueAt) const {
        constexpr int steps = 2; // to corners
        AtRim beside;
        // The first step reaches nodes that share a face with one off the walls. A triangle in a
        // corner may have none: if its other two nodes got 4 and 6, the second step gives the
        // corner 5. Nodes not reached by then are left out and keep their values.
        for (int step = 0; step < steps; ++step) {
            std::unordered_map<int, WeightedSumD> sums;
            forFaces(mesh_, faceSets_, [&](const DomainGeometry::ElementFace&, const std::vector<int>& nodes) {
                for (const int node : nodes)
                    for (const int other : nodes) {
                        const auto known = beside.find(other);
                        // A node on a wall serves as a source only once an earlier step has found
                        // its value. As beside is filled after the loop over the faces, their
                        // order doesn't matter.
                        if (areOnWalls_[size_t(node)] && (!areOnWalls_[size_t(other)] || known != beside.end()))
                            sums[node] += {TripletD(known != beside.end() ? known->second : valueAt(other)), 1};
                    }
            });
            // emplace leaves alone what an earlier step has found.
            for (const auto& [node, sum] : sums)
                beside.emplace(node, Triplet(sum.mean()));
        }
        return beside;
    }

  private:
    double findDensity(int node) const { return densities_ ? double((*densities_)[size_t(node)]) : 1; }

    // How much more leaves the elements behind the inlet than comes in by the velocities at the nodes.
    double findGain(const TripletYOLVector& velocities) const {
        constexpr size_t rows = 6; // until the layer at the wall is as thick as an element
        const ScratchList<char> areNear = addNeighbours(mesh_, markNodes(mesh_, faceSets_), rows);
        double gain = 0;
        // Only elements with all their nodes in the marked region count, so the sum is what leaves
        // them as one body.
        for (const ShapeSet* set : mesh_.getElementSets())
            for (size_t i = 0; i < set->size(); ++i) {
                const Shape element(*set, i);
                if (std::ranges::all_of(nodesOf(element), [&](int node) { return areNear[size_t(node)] != 0; }))
                    gain += findGain(element, velocities);
            }
        return gain;
    }
    // The mean flow at the corners of each side, times its outward area. Two neighbours see their
    // common side with the same nodes but opposite areas, so it cancels in the sum over elements.
    double findGain(const Shape& element, const TripletYOLVector& velocities) const {
        double gain = 0;
        for (int side = 0; side < element.getNumFaces(); ++side) {
            const std::span<const LocalNode> corners = element.getFace(side);
            TripletD flow;
            for (const LocalNode corner : corners) {
                const int node = element.getVertex(corner);
                flow += TripletD(velocities[size_t(node)]) * (findDensity(node) / double(corners.size()));
            }
            gain += flow.dot(TripletD(OuterFaces::findArea(mesh_, element, side)));
        }
        return gain;
    }

    const DomainGeometry& mesh_;
    // Only references: the mesh and the list of face sets must outlive the Inlet.
    const std::vector<int>& faceSets_;
    const std::vector<char> areOnWalls_; // the nodes
    const FloatYOLVector* densities_ = nullptr;
};

} // namespace

bool evenOutInlet(const Geometry& boundary, Variable& variable) {
    const std::string& domain = boundary.getDomain();
    TROVDIImp* const results = OpenCases::getDI(domain, "");
    const DomainGeometry* const mesh = DataStorage::instance()->getDomainGeometry(domain);
    // Null if the boundary's values don't belong to nodes of the mesh; then there is no way to
    // tell which lie at the rim.
    const auto* const toNodes = dynamic_cast<const VertexInterpolant*>(boundary.getInterpolant());
    if (!results || !mesh || !toNodes || results->hasMovingVertices(mesh->getNameInFile()))
        return false;
    const std::vector<int> faceSets = findInlets(*mesh, toNodes->getNodes(), *results);
    if (faceSets.empty())
        return false;
    Inlet inlet(*mesh, faceSets, *results);
    bool isAny = false;
    const auto evenOut = [&](const auto& inMesh, auto& values, auto toTriplet, auto fromTriplet) {
        // inMesh is indexed by node, but values by the place in getNodes(), hence the lookup
        // below.
        const auto atRim = inlet.findBeside([&](int node) { return toTriplet(inMesh[size_t(node)]); });
        for (size_t i = 0; i < values.size(); ++i)
            if (const auto own = atRim.find(toNodes->getNodes()[i]); own != atRim.end())
                values[i] = fromTriplet(own->second);
        isAny = true;
    };
    // The tests and means need values by node of the mesh, so they read its own variable and not
    // the one being changed.
    const Variable& inMesh = *DataStorage::instance()->getVariable(variable.getName(), domain);
    // Each type is judged by itself, so one may be evened out while another stays. Vectors other
    // than the velocity are left as they are.
    for (const VarType type : variable.getAllTypes(VarLocation::Vertex))
        if (auto* const scalar = dynamic_cast<ScalarVariable*>(&variable)) {
            const FloatYOLVector& values = static_cast<const ScalarVariable&>(inMesh).getFloatValues({type});
            if (inlet.isOneValue(toNodes->getNodes(), values))
                evenOut(
                    values, scalar->editFloatValues({type}), [](float value) { return Triplet(value, 0, 0); },
                    [](const Triplet& value) { return value[0]; });
        } else if (variable.getName() == "Velocity") {
            const TripletYOLVector& values = static_cast<const VectorVariable&>(inMesh).getTripletValues({type});
            if (inlet.isEven(values, *results))
                evenOut(values, static_cast<VectorVariable&>(variable).editTripletValues({type}), std::identity(),
                        std::identity());
        }
    return isAny;
}

} // namespace yol
