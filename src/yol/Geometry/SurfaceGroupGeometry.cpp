#include "SurfaceGroupGeometry.h"

#include "FacesOfParts.h"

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
    partNames_.push_back(part.getName());
    addFaceValues(part);
    const int first = getNumVertices();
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

// The faces of the group are sorted by face set, those of the parts follow each other.
void SurfaceGroupGeometry::addFaceValues(const Geometry& part) {
    const std::vector<Interpolant*> toFaces = part.getFaceInterpolants();
    const bool hasValues = !toFaces.empty() && toFaces.front()->size() == static_cast<size_t>(part.getNumFaces()) &&
                           (faceValues_.empty() || faceValues_.front()->getDomains() == toFaces.front()->getDomains());
    int next = numFacesWithValues_;
    for (const std::string& name : part.getFaceSetNames())
        for (size_t i = 0; i < part.getFaceSet(name)->size(); ++i)
            originsOfFaces_[name].push_back(hasValues ? next++ : -1);
    numFacesWithValues_ = next;
    if (hasValues)
        faceValues_.push_back(toFaces.front()->clone());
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
    if (!faceValues_.empty()) {
        std::vector<int> origins;
        for (const std::string& name : getFaceSetNames())
            origins.insert(origins.end(), originsOfFaces_[name].begin(), originsOfFaces_[name].end());
        addInterpolant(std::make_unique<FacesOfParts>(std::move(faceValues_), std::move(origins)));
    }
    originsOfFaces_.clear();
    clearCache();
}

} // namespace yol
