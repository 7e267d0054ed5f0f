/*
 * Sets the slope across a wall to the change from the cell's value to that on its face, over the
 * depth of the cell's centre. WallsWithValues gathers the faces and finds a slope for each;
 * correctAcross then brings these into the slopes at nodes and on outer faces. For temperatures in
 * solids, the slopes in cells follow last, as they build on both corrected fields.
 */
#include "Corvane/src/gradients/SlopesToWalls.h"

#include "Corvane/src/formulas/VelocityFormula.h"
#include "Corvane/src/gradients/SideCells.h"
#include "Corvane/src/gradients/SidesOfFlow.h"
#include "Corvane/src/gradients/SlopesAcrossSides.h"
#include "Corvane/src/gradients/SlopesInCells.h"
#include "Corvane/src/sides/ConductivityOfDomain.h"
#include "Corvane/src/sides/LinearFit.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cmath>
#include <limits>

namespace yol {

namespace {

// Marks a face whose slope can't be found; findSlopes drops it, so that the slope there stays as
// it was before.
constexpr double unknown = std::numeric_limits<double>::quiet_NaN();

// The faces of a mesh that lie on walls and have values.
class WallsWithValues {
  public:
    // The faces keep pointers into source.onFaces, so the source must outlive this object. Faces
    // that aren't outer ones, or that belong to a face set the flow passes through, are left out.
    WallsWithValues(const GradientSource& source, TROVDIImp& results)
        : mesh_(*source.mesh), elements_(mesh_), valueIn_(source.readElements()) {
        const OuterFaces& outer = OuterFaces::of(mesh_);
        const std::vector<int> faceSets = outer.findFaceSets(mesh_);
        const std::set<int> passed = findSidesOfFlow(mesh_, results).passed;
        for (const SideSlopes::FaceValue& onFace : source.onFaces) {
            const size_t number = outer.find({onFace.element, onFace.side});
            if (number == outer.size() || passed.contains(faceSets[number]))
                continue;
            const Shape cell = elements_[onFace.element];
            // faces_.size() is the number that the face gets just below, so its corners have to be
            // added first.
            for (const LocalNode node : cell.getFace(onFace.side))
                corners_.push_back({cell.getVertex(node), uint32_t(faces_.size())});
            faces_.push_back({&onFace, faceSets[number], OuterFaces::findArea(mesh_, cell, onFace.side)});
        }
        // findSlopeAlong searches by equal_range, which needs this order.
        std::ranges::stable_sort(corners_, {}, &Corner::node);
    }

    std::vector<OuterFaces::Slope> findSlopes() const {
        std::vector<OuterFaces::Slope> slopes(faces_.size());
        // Each thread writes its own entries only; unknown slopes can go once all are done, as
        // erasing moves the others.
        parallelFor(slopes.size(), 1 << 10, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                slopes[i] = {{faces_[i].value->element, faces_[i].value->side}, findSlope(faces_[i]), 1};
        });
        std::erase_if(slopes, [](const OuterFaces::Slope& slope) { return !std::isfinite(slope.outwards); });
        return slopes;
    }

  private:
    struct Corner {
        int node;
        uint32_t face;
    };
    struct Face {
        const SideSlopes::FaceValue* value;
        int faceSet;
        Triplet area;
    };

    // Outwards. The cell's centre may lie beside the middle of the face: then a part of the change is one along the
    // wall.
    double findSlope(const Face& face) const {
        const Shape cell = elements_[face.value->element];
        // Leads from the cell's centre to the place of the value on the face. A face without area
        // makes the normal NaN, and then the depth, which fails the test below and gives unknown.
        const TripletD normal = TripletD(face.area) * (1 / double(face.area.length())),
                       way = wayToCentre(cell, mesh_.getVertices(), face.value->place) * -1;
        const double depth = way.dot(normal);
        // With 330 on the wall, 300 in the cell, a depth of 0.2, and 0.1 aside where the slope
        // along the wall is 50, this gives (330 - 300 - 5) / 0.2 = 125.
        return depth > 0 ? (double(face.value->value) - double(valueIn_(cell)) -
                            findSlopeAlong(face, normal).dot(way - normal * depth)) /
                               depth
                         : unknown;
    }
    // As the values on the faces around tell it: flat cells have it count much. In a round wall, what leads straight
    // away from that leads along the faces beside.
    TripletD findSlopeAlong(const Face& face, const TripletD& normal) const {
        const Shape cell = elements_[face.value->element];
        LinearFit fit;
        // Faces around are those that share a node with this one. One that shares an edge comes up
        // at both of its nodes and so counts twice.
        for (const LocalNode node : cell.getFace(face.value->side))
            for (const Corner& corner : std::ranges::equal_range(corners_, cell.getVertex(node), {}, &Corner::node)) {
                const Face& other = faces_[corner.face];
                const TripletD between = other.value->place - face.value->place,
                               way = between - normal * between.dot(normal);
                // The face finds itself here, too, and drops out by its length of 0. Faces of
                // other sets, or turned too far from this one, would bring in the values of
                // another wall.
                if (const double length = way.length(); length > 0 && other.faceSet == face.faceSet &&
                                                        SideCells::cosine(other.area, face.area) > SideCells::sameSide)
                    fit.add(way / length, (double(other.value->value) - double(face.value->value)) / length);
            }
        // Every way lies in the plane of the face, so none tells of a change along the normal.
        // Where the fit still has no solution, the slope along the wall counts as 0 and the plain
        // difference remains.
        fit.hold(1e-6);
        TripletD slope;
        return fit.solve(slope, 0) ? slope : TripletD();
    }

    const DomainGeometry& mesh_;
    const NumberedElements elements_;
    const ValueInElement valueIn_;
    // Corners refer to these by index, so their order must not change after the constructor.
    std::vector<Face> faces_;
    std::vector<Corner> corners_; // by node
};

} // namespace

void leadToWalls(const GradientTask& task, Gradients& gradients) {
    gradients.corrected.resize(task.meshes.size());
    gradients.inCells.resize(task.meshes.size());
    for (size_t i = 0; i < task.meshes.size(); ++i) {
        if (!task.sources[i] || task.sources[i]->onFaces.empty() ||
            !(task.sources[i]->spreads || VelocityFormula::find(task.variable, *task.meshes[i])))
            continue;
        const GradientSource& source = *task.sources[i];
        const DomainGeometry& mesh = *source.mesh;
        TripletYOLVector &atNodes = gradients.atVertices[i], &onFaces = gradients.corrected[i].onFaces;
        // An earlier step may have filled these already; otherwise they start as means of the
        // slopes at the nodes, taken before correctAcross changes those.
        if (onFaces.empty())
            onFaces = OuterFaces::findMeans(mesh, atNodes);
        correctAcross(WallsWithValues(source, task.results).findSlopes(), mesh, atNodes, onFaces);
        // Has to come after correctAcross. The struct merely refers to the functions made here,
        // which live until the call returns.
        if (task.results.isSolid(mesh.getNameInFile()) && SharedNodes::isTemperature(task.variable, task.results))
            gradients.inCells[i] =
                findSlopesInCells({mesh, source.readElements(), ConductivityOfDomain::readAlongAxes(mesh),
                                   gradients.corrected[i].learned, atNodes, onFaces});
    }
}

} // namespace yol
