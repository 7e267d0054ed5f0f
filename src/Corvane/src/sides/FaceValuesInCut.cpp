/*
 * Gives each side of a cut the value that the solver wrote on the boundary face in the same place.
 * The constructor matches element and face numbers once and keeps a list and a position for each
 * side. Later, findSource only looks these up for a variable, and gather copies what it has laid
 * out.
 */
#include "Corvane/src/sides/FaceValuesInCut.h"

#include "Corvane/src/sides/NumberedElements.h"
#include "Corvane/src/store/ElementValues.h"

#include <map>

namespace yol {

FaceValuesInCut::FaceValuesInCut(const DomainGeometry& mesh, const std::vector<ElementFace>& sides, TROVDIImp& results)
    : Interpolant("Face Values In Cut", mesh.getName()) {
    const NumberedElements numbered(mesh);
    const std::vector<const ShapeSet*> sets = mesh.getElementSets();
    std::map<std::pair<uint32_t, int>, size_t> positions;
    for (size_t i = 0; i < sides.size(); ++i)
        positions.emplace(std::pair(numbered.numberOf((*sets[sides[i].set])[sides[i].element]), sides[i].face), i);
    const std::vector<BoundaryFaces> boundaries = BoundaryFaces::find(mesh, results);
    // Until a boundary claims it, a side points one past the last name, where findSource puts an
    // empty list.
    places_.assign(sides.size(), {boundaries.size(), 0});
    for (const BoundaryFaces& boundary : boundaries) {
        boundary.forAll([&](size_t i, const Shape& element, int side, const std::vector<size_t>&) {
            const auto known = positions.find({numbered.numberOf(element), side});
            // The name is added only after this loop, so the size of names_ is already the index
            // of this boundary.
            if (known != positions.end())
                places_[known->second] = {names_.size(), i};
        });
        names_.push_back(boundary.getName());
    }
}

void FaceValuesInCut::getInternalData(size_t, HybridInterpolantData& data, std::string& domain) const {
    data = {}; // faces, not nodes
    domain = domains_[0];
}

Interpolant::Source FaceValuesInCut::findSource(const Variable& variable, VarType type,
                                                std::vector<float>& memory) const {
    const size_t components = variable.isVector() ? 3 : 1;
    std::vector<Source> lists;
    for (const std::string& name : names_)
        lists.push_back(getList(variable, {type, VarLocation::Face, name}));
    // With two boundaries this is list 2: number 0 isn't below its size of 0, so the side becomes
    // undefined. The same test catches lists too short for a face.
    lists.emplace_back();
    memory.clear();
    for (const auto& [list, number] : places_)
        for (size_t c = 0; c < components; ++c)
            memory.push_back(number < lists[list].size ? lists[list].data[number * lists[list].stride + c] : UNDEFINED);
    // The result points into the caller's memory and holds only while that stays unchanged.
    return {memory.data(), components, places_.size()};
}

void FaceValuesInCut::gather(const std::vector<Source>& sources, int components, float* out) const {
    std::copy_n(sources[0].data, sources[0].size * size_t(components), out);
}

} // namespace yol
