/*
 * Joins the faces of several parts into one surface whose corners share a vertex number where
 * blocks meet. The constructor lines up the vertices of the parts, renumbers the corners through
 * NumbersAtJoints when there is more than one part, and notes where the faces of each part begin.
 * joinWays then takes the parts in the same order, so that their values follow the faces.
 */
#include "Corvane/src/compare/FacesOfBlocks.h"

#include "Corvane/src/sides/SharedNodes.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/Geometry/FacesOfParts.h"
#include "yol/Geometry/PlacesOnFaces.h"

#include <map>
#include <numeric>

namespace yol {

namespace {

// Gives the nodes at the joints of blocks one number.
class NumbersAtJoints {
  public:
    NumbersAtJoints(const std::string& domain, const std::string& variable) {
        TROVDIImp& results = *OpenCases::getDI(domain, "");
        meshes_ = SharedNodes::findMeshes(results);
        shared_ = SharedNodes::find(meshes_, results, variable, SharedNodes::Common::slopes);
    }
    // Of the vertices of a part, which count from `first` on.
    std::vector<int> number(const Geometry& part, int first) {
        std::vector<int> numbers(part.getVertices().size());
        std::iota(numbers.begin(), numbers.end(), first);
        const auto mesh = std::ranges::find(meshes_, part.getDomain(), &DomainGeometry::getName);
        const auto* const nodes = dynamic_cast<const VertexInterpolant*>(part.getInterpolant());
        // Without its mesh in the list or nodes for its vertices, a part can't be looked up in the
        // groups and stays unjoined.
        if (mesh == meshes_.end() || !nodes)
            return numbers;
        // The first vertex of a group lends its number to later ones: with `first` 100, vertex 3
        // would be 103, but becomes 5 if vertex 5 was entered before under the same name and
        // group.
        for (size_t i = 0; i < numbers.size(); ++i)
            if (const int64_t group =
                    shared_->findGroup({uint32_t(mesh - meshes_.begin()), uint32_t(nodes->getInternalData(i))});
                group >= 0)
                numbers[i] = known_.try_emplace({part.getName(), group}, numbers[i]).first->second;
        return numbers;
    }

  private:
    std::vector<const DomainGeometry*> meshes_;
    std::shared_ptr<const SharedNodes> shared_;
    std::map<std::pair<std::string, int64_t>, int> known_; // by the boundary and the group of nodes
};

} // namespace

FacesOfBlocks::FacesOfBlocks(std::span<Geometry* const> parts, const std::string& variable)
    : parts_(parts.begin(), parts.end()) {
    std::optional<NumbersAtJoints> joints;
    // A single part begins at 0, so its own vertex numbers already fit the joined list.
    if (parts.size() > 1)
        joints.emplace(parts.front()->getDomain(), variable);
    auto vertices = std::make_shared<TripletYOLVector>();
    std::vector<std::vector<int>> corners; // face after face of each part
    std::vector<std::span<const int>> faces;
    for (const Geometry* part : parts) {
        const auto first = int(vertices->size());
        for (const Triplet& vertex : part->getVertices())
            vertices->push_back(vertex);
        const std::vector<std::span<const int>> own = listFaces(*part);
        const std::vector<int> numbers = joints ? joints->number(*part, first) : std::vector<int>();
        std::vector<int>& itsCorners = corners.emplace_back();
        for (const std::span<const int> face : own)
            for (const int vertex : face)
                itsCorners.push_back(joints ? numbers[size_t(vertex)] : vertex);
        // Taken only when itsCorners is full, as growing could move the numbers that the spans
        // point to.
        const int* next = itsCorners.data();
        for (const std::span<const int> face : own) {
            faces.emplace_back(next, face.size());
            next += face.size();
        }
        // Parts with 4 and 6 faces give 0, 4, 10: face 2 of the second part is number 6.
        firsts_.push_back(int(faces.size()));
    }
    surface_ = std::make_shared<const FacesOfSurface>(std::move(vertices), faces);
}

std::unique_ptr<Interpolant> FacesOfBlocks::joinWays() const {
    std::vector<std::unique_ptr<Interpolant>> ways;
    for (const Geometry* part : parts_) {
        const std::vector<Interpolant*> toFaces = part->getFaceInterpolants();
        if (toFaces.empty())
            return nullptr;
        ways.push_back(toFaces.front()->clone());
    }
    std::vector<int> all(surface_->size());
    std::iota(all.begin(), all.end(), 0);
    return std::make_unique<FacesOfParts>(std::move(ways), std::move(all));
}

} // namespace yol
