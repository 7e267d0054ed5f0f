/*
 * Replaces the shown regions of a domain by copies whose vertices are back where the results file
 * has them. Without a mesh or its vertices of the file, the shown regions stay as they are.
 */
#include "Corvane/src/turbo/RegionsOfFile.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/DomainTransformer.h"

namespace yol {

RegionsOfFile::RegionsOfFile(const std::string& domain, const std::vector<const Geometry*>& shown)
    : geometries_(shown) {
    DataStorage& store = *DataStorage::instance();
    DomainGeometry* const mesh = store.getDomainGeometry(domain);
    if (!mesh || mesh->getVerticesOfFile().empty())
        return;
    placement_ = store.getDomainTransformer()->getTransform(domain).transformer;
    for (const Geometry*& region : geometries_) {
        auto copy = std::make_unique<Geometry>(*region);
        const auto* nodes = dynamic_cast<const VertexInterpolant*>(region->getInterpolant());
        for (size_t i = 0; i < copy->getVertices().size(); ++i) {
            Triplet& vertex = copy->getVertices()[i];
            // A region that knows its mesh nodes takes their coordinates as they are; the way back
            // through the placement would round them.
            vertex = nodes ? mesh->getVerticesOfFile()[nodes->getInternalData(i)] : placement_.reverseVertex(vertex);
        }
        // Whatever was cached came from the vertices before they were replaced.
        copy->clearCache();
        region = copies_.emplace_back(std::move(copy)).get();
    }
}

} // namespace yol
