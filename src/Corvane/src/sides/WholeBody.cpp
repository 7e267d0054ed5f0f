/*
 * Builds one mesh out of several pieces and keeps tables that lead from the nodes, elements and
 * face sets of a piece to those of the whole. The constructor numbers the nodes first, then copies
 * the elements with these numbers, then sorts the faces into sets, as each step reads what the one
 * before has put into `pieces_`. Later the same tables serve the other way: values worked out in
 * the whole are handed back to a piece by node, element or outer face.
 */
#include "Corvane/src/sides/WholeBody.h"

#include "Corvane/src/sides/copyElement.h"
#include "Corvane/src/sides/NumberedElements.h"
#include "Corvane/src/sides/OuterFaces.h"
#include "Corvane/src/sides/SharedNodes.h"
#include "yol/DataHandling/FaceKey.h"

#include <algorithm>

namespace yol {

// `numbers` must hold at least one piece, as the first gives the whole its name, domain and search
// location.
WholeBody::WholeBody(const std::vector<const DomainGeometry*>& meshes, const std::vector<uint32_t>& numbers,
                     const SharedNodes& shared, const BoundariesOfFaceSets& boundaries) {
    auto mesh = std::make_unique<DomainGeometry>();
    // Taken before ownership moves on, so that `mesh_` still leads to the mesh when `stored_` no
    // longer holds it.
    mesh_ = mesh.get();
    stored_ = std::move(mesh);
    for (const uint32_t number : numbers)
        pieces_.push_back({meshes[number], meshes[number]->getName(), {}});
    mesh_->setName(getDomain());
    mesh_->setDomain(getDomain());
    mesh_->setVariableSearchLocation(pieces_[0].mesh->getVariableSearchLocation());
    numberNodes(numbers, shared);
    joinElements();
    joinFaceSets(boundaries);
    mesh_->initialiseBoundaryFlags();
    mesh_->clearCache();
}

// The set is the last one that begins at or before `element`, which must be less than the piece's
// count. With sets from 0 and 10, element 12 lies in the second; if that begins at 40 in the
// whole, the result is 42. An empty set before another shares its `first` and is passed over.
uint32_t WholeBody::Piece::findInWhole(uint32_t element) const {
    const Elements& set = *std::prev(std::ranges::upper_bound(elements, size_t(element), {}, &Elements::first));
    return uint32_t(set.firstOfAll + element - set.first);
}

// The first piece that meets a group of shared nodes gives it a number, and later ones take it
// over. Two pieces of 4 nodes that share 2 get 0 to 3 and then 0, 1, 4, 5: 6 in all.
void WholeBody::numberNodes(const std::vector<uint32_t>& numbers, const SharedNodes& shared) {
    std::vector<int> ofGroups(shared.size(), -1);
    int count = 0;
    for (size_t i = 0; i < pieces_.size(); ++i) {
        std::vector<int>& nodes = pieces_[i].nodes;
        nodes.assign(pieces_[i].mesh->getVertices().size(), -1);
        for (const int node : shared.getVertices(numbers[i])) {
            int& ofGroup = ofGroups[size_t(shared.findGroup({numbers[i], uint32_t(node)}))];
            if (ofGroup < 0)
                ofGroup = count++;
            nodes[size_t(node)] = ofGroup;
        }
        for (int& node : nodes)
            if (node < 0)
                node = count++;
    }
    mesh_->getVertices().resize(size_t(count));
    // One piece after the other, so a node in a joint keeps the coordinates of the last piece that
    // has it.
    for (const Piece& piece : pieces_)
        parallelFor(piece.nodes.size(), 1 << 16, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                mesh_->getVertices()[size_t(piece.nodes[i])] = piece.mesh->getVertices()[i];
        });
}

// Those of one type make one set, as in a single zone.
void WholeBody::joinElements() {
    // Counted before anything is copied, since a set of the whole gets its size when it is added.
    std::map<ShapeType, size_t> counts;
    for (const Piece& piece : pieces_)
        for (const ShapeSet* set : piece.mesh->getElementSets())
            counts[set->getType()] += set->size();
    std::map<ShapeType, size_t> numbers, firsts;
    size_t count = 0;
    for (const auto& [type, size] : counts) {
        firsts[type] = count;
        count += size;
        numbers[type] = sizes_.size();
        mesh_->addElementSet(int(sizes_.size()), type, size);
        sizes_.push_back(size);
    }
    std::map<ShapeType, size_t> filled;
    for (Piece& piece : pieces_) {
        size_t first = 0;
        for (const ShapeSet* set : piece.mesh->getElementSets()) {
            const ShapeType type = set->getType();
            // Where the sets of this type copied so far end. If the first piece has 10 elements of
            // a type, those of the second begin at 10.
            const size_t begin = filled[type];
            ShapeSet& whole = *mesh_->getElementSet(int(numbers[type]));
            const auto copy = [&](size_t from, size_t to) {
                for (size_t i = from; i < to; ++i)
                    copyElement((*set)[i], whole[begin + i], [&](int node) { return piece.nodes[size_t(node)]; });
            };
            if (type == ShapeType::Polyhedron) // one after the other, as each takes as much room as it needs
                copy(0, set->size());
            else
                parallelFor(set->size(), 1 << 14, copy);
            piece.elements.push_back(
                {set->getSetNumber(), first, set->size(), numbers[type], begin, firsts[type] + begin});
            filled[type] += set->size();
            first += set->size();
        }
    }
}

// Two pieces have a face between them in common, and the file tells each of them that it ends there.
void WholeBody::joinFaceSets(const BoundariesOfFaceSets& boundaries) {
    // The key is made of numbers in the whole, as only these are the same for a face seen from two
    // pieces.
    const auto keyOf = [](const Piece& piece, const DomainGeometry::ElementFace& face) {
        std::vector<int> nodes;
        for (const LocalNode node : face.element.getFace(face.side))
            nodes.push_back(piece.nodes[size_t(face.element.getVertex(node))]);
        return makeFaceKey(nodes);
    };
    std::vector<std::vector<uint64_t>> keys(pieces_.size()); // each once
    parallelFor(pieces_.size(), 1, [&](size_t i, size_t) {
        const DomainGeometry& mesh = *pieces_[i].mesh;
        for (const trovdi::DIFaceSet& faces : mesh.getDIFaceSetVec())
            for (size_t f = 0; f < size_t(faces.count); ++f)
                if (const DomainGeometry::ElementFace face = mesh.getFace(faces, f); face.element)
                    keys[i].push_back(keyOf(pieces_[i], face));
        // A piece may list a face in two of its sets. Without this, such a face would pass for one
        // between two pieces.
        std::ranges::sort(keys[i]);
        keys[i].erase(std::ranges::unique(keys[i]).begin(), keys[i].end());
    });
    std::vector<uint64_t> all, inJoints;
    for (const std::vector<uint64_t>& ofPiece : keys)
        all.insert(all.end(), ofPiece.begin(), ofPiece.end());
    std::ranges::sort(all);
    // Keys 5, 9 of one piece and 9, 12 of another give 5, 9, 9, 12, so 9 is in a joint. The result
    // stays sorted, which the binary search below needs.
    for (size_t i = 1; i < all.size(); ++i)
        if (all[i] == all[i - 1])
            inJoints.push_back(all[i]);
    std::vector<trovdi::DIFaceSet> joined;
    std::map<std::string, int> numbers; // by boundaries
    for (Piece& piece : pieces_)
        for (const trovdi::DIFaceSet& faces : piece.mesh->getDIFaceSetVec()) {
            // Sets are looked up by their position in the piece, from 1, so `faceSets` must grow
            // by one for each, even if no face of it remains. Sets without an entry all join in
            // one.
            const auto known = boundaries.find({piece.domain, int(piece.faceSets.size()) + 1});
            const Boundaries own = known == boundaries.end() ? Boundaries() : known->second;
            const int number = numbers.try_emplace(own.paths, int(numbers.size()) + 1).first->second;
            piece.faceSets.push_back(number);
            joined.resize(numbers.size());
            // Taken only after the resize, which may move the sets.
            trovdi::DIFaceSet& ofWhole = joined[size_t(number) - 1];
            ofWhole.number = number;
            for (size_t f = 0; f < size_t(faces.count); ++f) {
                const DomainGeometry::ElementFace face = piece.mesh->getFace(faces, f);
                if (!face.element)
                    continue;
                if (std::ranges::binary_search(inJoints, keyOf(piece, face))) {
                    hasNamedJoint_ |= own.areNamed;
                    continue;
                }
                const Elements& set =
                    *std::ranges::find(piece.elements, face.element.getSet()->getSetNumber(), &Elements::setNumber);
                // Set, element and side, all from 1: set 0, `begin` 10, index 4 and side 2 become
                // 1, 15, 3.
                ofWhole.data.insert(ofWhole.data.end(),
                                    {int(set.set) + 1, int(set.begin + face.element.getIndex()) + 1, face.side + 1});
                ++ofWhole.count;
            }
        }
    mesh_->setDIFaceSetVec(std::move(joined));
}

// A face in a joint has no place among the outer faces of the whole. Its number is then beyond the
// last one, by which `takeOnFaces` leaves it the value given for joints.
std::vector<size_t> WholeBody::findOuterFaces(const Piece& piece) const {
    const OuterFaces &own = OuterFaces::of(*piece.mesh), &ofWhole = OuterFaces::of(*mesh_);
    std::vector<size_t> found(own.size());
    parallelFor(found.size(), 1 << 12, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            found[i] = ofWhole.find({piece.findInWhole(own[i].element), own[i].side});
    });
    return found;
}

} // namespace yol
