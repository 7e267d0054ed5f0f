#include "SurfaceGroupGeometry.h"

#include "PickedFaces.h"

namespace yol {
namespace {

// All parts are regions, or all are cuts, of the same domain: their interpolants join end to end.
template <class T, class Push>
std::unique_ptr<Interpolant> joinEqual(const std::vector<std::pair<std::unique_ptr<Interpolant>, size_t>>& parts,
                                       Push push) {
    std::unique_ptr<T> joined;
    for (const auto& [interpolant, count] : parts) {
        const auto* part = dynamic_cast<const T*>(interpolant.get());
        if (!part || (joined && joined->getDomains() != part->getDomains()))
            return nullptr;
        if (!joined)
            joined = std::make_unique<T>(part->getDomains().front());
        for (size_t i = 0; i < count; ++i)
            push(*joined, *part, i);
    }
    return joined;
}

} // namespace

void SurfaceGroupGeometry::addPart(const Geometry& part) {
    const int first = getNumVertices();
    int source = -1; // of the next face
    if (const std::vector<Interpolant*> toFaces = part.getFaceInterpolants(); !toFaces.empty()) {
        source = 0;
        for (const auto& known : faceSources_)
            source += static_cast<int>(known->size());
        faceSources_.push_back(toFaces.front()->clone());
    }
    for (const Triplet& vertex : part.getVertices())
        getVertices().push_back(vertex);
    for (const int vertex : part.getLines())
        getLines().push_back(first + vertex);
    for (const std::string& name : part.getFaceSetNames()) {
        const ShapeSet& from = *part.getFaceSet(name);
        ShapeSet* to = getFaceSet(name);
        if (!to)
            to = addFaceSet(name, from.getType(), 0);
        const size_t begin = to->size();
        to->resize(begin + from.size());
        for (size_t i = 0; i < from.size(); ++i) {
            sourcesOfFaces_[name].push_back(source < 0 ? -1 : source++);
            const std::span<const int> nodes = from.getVertices(i);
            WritableShape face = (*to)[begin + i];
            if (to->getNumVertices() < 0)
                face.setNumVertices(static_cast<int>(nodes.size()));
            for (size_t k = 0; k < nodes.size(); ++k)
                face.setVertex(static_cast<int>(k), first + nodes[k]);
        }
    }
    const Interpolant* interpolant = part.getInterpolant();
    parts_.emplace_back(interpolant ? interpolant->clone() : nullptr, part.getVertices().size());
    setHasFaceData(hasFaceData() || part.hasFaceData());
}

void SurfaceGroupGeometry::finish() {
    std::unique_ptr<Interpolant> joined = joinEqual<VertexInterpolant>(
        parts_, [](auto& to, const auto& from, size_t i) { to.pushVertex(from.getInternalData(i)); });
    if (!joined)
        joined = joinEqual<EdgeInterpolant>(parts_, [](auto& to, const auto& from, size_t i) {
            const EdgeInterpolant::Entry& e = from.getInternalData(i);
            to.pushVertex(e.first, e.second, e.share);
        });
    if (!joined) {
        auto mixed = std::make_unique<HybridInterpolant>();
        for (const auto& [interpolant, count] : parts_)
            for (size_t i = 0; i < count; ++i) {
                HybridInterpolantData data;
                std::string domain;
                if (interpolant)
                    interpolant->getInternalData(i, data, domain);
                mixed->pushVertex(data, domain);
            }
        joined = std::move(mixed);
    }
    parts_.clear();
    setInterpolant(std::move(joined));
    if (!faceSources_.empty()) {
        std::vector<int> faces;
        for (const std::string& name : getFaceSetNames())
            faces.insert(faces.end(), sourcesOfFaces_[name].begin(), sourcesOfFaces_[name].end());
        addInterpolant(std::make_unique<PickedFacesInterpolant>(std::move(faceSources_), std::move(faces)));
    }
    clearCache();
}

} // namespace yol
