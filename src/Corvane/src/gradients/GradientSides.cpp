/*
 * Continues gradients to the sides of a mesh in two steps, first by layers and then by slopes, and
 * keeps what this takes by domain name, so that several variables on one mesh share it.
 * GradientSides::find looks for an entry with the same revision, joints and kind of values, and
 * builds one where there is none. The store serves the whole process; its mutex is held while
 * entries are looked up, added or dropped, but not while one is built.
 */
#include "Corvane/src/gradients/GradientSides.h"

#include <map>
#include <mutex>

namespace yol {

namespace {

struct KnownSides {
    uint64_t revision;
    std::weak_ptr<const Triplet> vertices; // go with the mesh
    std::vector<int> joints;               // others, once a neighbour is there or has gone
    MeshSides::Values values;
    std::shared_ptr<const GradientSides> sides;
};
std::mutex sidesMutex;
std::map<std::string, std::vector<KnownSides>> knownSides; // by domain

} // namespace

GradientSides::GradientSides(const DomainGeometry& mesh, const std::vector<int>& joints, MeshSides::Values values)
    : layers_(mesh, joints, values), slopes_(mesh, joints,
                                             values == MeshSides::Values::atVertices ? SideSlopes::Values::atVertices
                                                                                     : SideSlopes::Values::inElements) {
}

void GradientSides::extend(TripletYOLVector& gradients, const DomainGeometry& mesh, const SideSlopes::Reader& read,
                           const std::vector<SideSlopes::FaceValue>& onFaces, std::span<const char> isWanted) const {
    layers_.extend(gradients);
    slopes_.extend(gradients, mesh, read, onFaces, isWanted);
}

void GradientSides::forgetThoseOfGoneMeshes() {
    const std::lock_guard lock(sidesMutex);
    // Entries hold the vertices weakly, so they don't keep a mesh alive. Without this they would
    // stay until find is called for a domain of the same name.
    for (auto& [domain, ofDomain] : knownSides)
        std::erase_if(ofDomain, [](const KnownSides& each) { return each.vertices.expired(); });
}

std::shared_ptr<const GradientSides> GradientSides::find(const DomainGeometry& mesh, const std::vector<int>& joints,
                                                         MeshSides::Values values) {
    const auto isSame = [&](const KnownSides& each) {
        return each.revision == mesh.getRevision() && each.joints == joints && each.values == values;
    };
    {
        const std::lock_guard lock(sidesMutex);
        std::vector<KnownSides>& ofDomain = knownSides[mesh.getName()];
        // Those of another revision can't match any more. Several of the same revision may stay
        // side by side, for other joints or another kind of values.
        std::erase_if(ofDomain, [&](const KnownSides& each) { return each.revision != mesh.getRevision(); });
        if (const auto found = std::ranges::find_if(ofDomain, isSame); found != ofDomain.end())
            return found->sides;
    }
    // Built without the lock, so that threads with other meshes needn't wait. Two that miss at
    // once each build one from the same input, so either will do.
    const auto sides = std::make_shared<const GradientSides>(mesh, joints, values);
    const std::lock_guard lock(sidesMutex);
    knownSides[mesh.getName()].push_back({mesh.getRevision(), mesh.getVertices().memory(), joints, values, sides});
    return sides;
}

void extendFromVertices(TripletYOLVector& gradients, const FloatYOLVector& values, const DomainGeometry& mesh,
                        const std::vector<int>& joints, std::span<const char> isWanted) {
    const auto read = [&](std::span<const uint32_t> numbers, std::span<float> found) {
        for (size_t i = 0; i < numbers.size(); ++i)
            found[i] = numbers[i] < values.size() ? values[numbers[i]] : UNDEFINED;
    };
    GradientSides::find(mesh, joints, MeshSides::Values::atVertices)->extend(gradients, mesh, read, {}, isWanted);
}

} // namespace yol
