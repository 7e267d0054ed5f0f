/*
 * Lays out, fills and checks the vertex numbers of many shapes of one type. A positive stride_
 * means that nodes_ holds equal blocks, shape after shape; a negative one means that lists_ holds
 * a list of its own length for each shape, with faces_ beside it for polyhedra. Lists from outside
 * enter through adopt, which packs them, shifts them to start at 0 and ends with check.
 * WritableShape writes straight into the arrays of its set, and for a polyhedron setNumFaces has
 * to come before setFace.
 */
#include "ShapeSet.h"

#include "yol/Error/UserMsg.h"
#include "yol/Utilities/stoppableFor.h"

#include <atomic>

namespace yol {
namespace {

// Counted in vertex entries, not shapes: 65536 entries are 8192 hexahedra.
constexpr size_t grain = 1 << 16;

// The default argument is evaluated at the call, so the error carries the caller's place and not
// this function's. Set numbers count from 0 inside and from 1 in the message.
[[noreturn]] void refuse(int setNumber, const std::string& owner, const CodePlace& place = CodePlace::current()) {
    throw data::error(UserMsg("Connectivity of element set %1 in '%2' refers to a node that does not exist.")
                          .arg(setNumber + 1)
                          .arg(owner),
                      place);
}

} // namespace

// Indexed by the value of the type, so the entries must stay in the order of ShapeType. A new type
// needs its entry at the matching position, or the strides of the types after it are wrong.
int ShapeSet::getNumVertices(ShapeType type) {
    constexpr int nodes[] = {0, 2, 3, 4, 4, 6, 8, 5, 5, 6, -1, -1};
    return nodes[static_cast<int>(type)];
}

ShapeSet::ShapeSet(ShapeType type, size_t count) : type_(type), stride_(getNumVertices(type)) {
    if (type == ShapeType::None)
        throw internal::badParam("A set needs a type of shape.");
    resize(count);
}

void ShapeSet::resize(size_t count) {
    if (stride_ < 0) {
        lists_.resize(count);
        if (type_ == ShapeType::Polyhedron)
            faces_.resize(count);
    } else {
        const size_t old = nodes_.size();
        // Only entries beyond the old end are filled. Growing a set of triangles from 2 to 4
        // shapes sets entries 6 to 11 to -1, which check refuses until real vertices replace them.
        nodes_.resize(count * static_cast<size_t>(stride_));
        if (nodes_.size() > old)
            stoppableFor(nodes_.size() - old, grain, [&](size_t begin, size_t end) {
                std::fill(nodes_.data() + old + begin, nodes_.data() + old + end, -1);
            });
    }
    // An empty numbers_ stands for the plain numbering from 1 and needs no growth. Once it exists,
    // it must keep one entry for each shape, because getNum then reads it without a test.
    if (!numbers_.empty()) {
        const size_t old = numbers_.size();
        numbers_.resize(count);
        for (size_t i = old; i < count; ++i)
            numbers_[i] = static_cast<int>(i) + 1;
    }
    size_ = count;
}

// check runs last, on the list already in place, so the set holds the refused numbers when it
// throws.
void ShapeSet::adopt(std::vector<int>&& connectivity, int stride, int base, size_t vertexCount,
                     const std::string& owner) {
    if (stride_ <= 0)
        throw internal::error("Shapes with a varying number of nodes can't be taken over.");
    // A larger stride than the type needs is accepted; the surplus numbers at the end of each
    // shape are dropped below.
    if (stride < stride_ || connectivity.size() % static_cast<size_t>(stride) != 0)
        throw data::error(
            UserMsg("Connectivity of element set %1 in '%2' has the wrong length.").arg(setNumber_ + 1).arg(owner));
    const size_t count = connectivity.size() / static_cast<size_t>(stride);
    if (stride > stride_) {
        // Packs in place. Shape 0 already fits, and going upwards never overwrites numbers still
        // to be read: from stride 4 to 3, shape 1 moves from 4..6 to 3..5 and shape 2 from 8..10
        // to 6..8.
        for (size_t i = 1; i < count; ++i)
            std::copy_n(connectivity.begin() + static_cast<long>(i) * stride, stride_,
                        connectivity.begin() + static_cast<long>(i) * stride_);
        connectivity.resize(count * static_cast<size_t>(stride_));
    }
    nodes_.adopt(std::move(connectivity));
    size_ = count;
    int* const nodes = nodes_.data();
    stoppableFor(nodes_.size(), grain, [&](size_t begin, size_t end) {
        // Unsigned, because a signed subtraction could overflow on a damaged list. With base 1, an
        // entry 0 wraps to -1 and is caught by check.
        for (size_t i = begin; i < end; ++i)
            nodes[i] = static_cast<int>(static_cast<unsigned>(nodes[i]) - static_cast<unsigned>(base));
    });
    check(vertexCount, owner);
}

void ShapeSet::check(size_t vertexCount, const std::string& owner) const {
    const int* const nodes = vertices();
    // Blocks only ever change the flag from true to false, so their order does not matter. The
    // exception waits until the loop is over.
    std::atomic<bool> valid{true};
    stoppableFor(getNumVertexEntries(), grain, [&](size_t begin, size_t end) {
        unsigned largest = 0; // a negative number is larger than any vertex
        for (size_t i = begin; i < end; ++i)
            largest = std::max(largest, static_cast<unsigned>(nodes[i]));
        if (largest >= vertexCount)
            valid = false;
    });
    if (!valid)
        refuse(setNumber_, owner);
}

// The first call writes out the plain numbering, so that the other shapes keep their numbers: in a
// set of three, setNum(1, 9) gives 1, 9, 3.
void ShapeSet::setNum(size_t i, int number) {
    if (numbers_.empty()) {
        numbers_.resize(size_);
        for (size_t k = 0; k < size_; ++k)
            numbers_[k] = static_cast<int>(k) + 1;
    }
    numbers_[i] = number;
}

void WritableShape::setNumVertices(int count) {
    if (writable_->stride_ < 0)
        writable_->lists_.setLength(getIndex(), static_cast<size_t>(count), -1);
    else if (count != writable_->stride_)
        throw internal::error("The number of nodes of this shape is fixed.");
}

void WritableShape::setNumFaces(int count) {
    auto& faces = writable_->faces_;
    // Room for the count and one end per face: four faces give 4, 0, 0, 0, 0. Calling it again
    // drops the nodes of all earlier faces.
    faces.setLength(getIndex(), static_cast<size_t>(count) + 1, 0);
    const std::span<LocalNode> list = faces[getIndex()];
    list[0] = static_cast<LocalNode>(count);
    std::fill(list.begin() + 1, list.end(), LocalNode{0});
}

// The faces of a polyhedron are one short list: their number, where the nodes of each end, and the nodes.
void WritableShape::setFace(int face, std::span<const int> localNodes) {
    auto& faces = writable_->faces_;
    std::span<LocalNode> list = faces[getIndex()];
    if (face < 0 || list.empty() || face >= list[0])
        throw internal::error("The polyhedron has no such face.");
    const size_t count = list[0];
    // The short way appends. It needs this face to be empty, no nodes stored behind it, and the
    // new end to fit into a LocalNode.
    if (const size_t used = list[static_cast<size_t>(face) + 1]; // by the faces before, when they come in order
        list.size() == 1 + count + used && (face == 0 ? used == 0 : used == list[static_cast<size_t>(face)]) &&
        used + localNodes.size() <= std::numeric_limits<LocalNode>::max()) {
        faces.setLength(getIndex(), list.size() + localNodes.size(), 0);
        // Changing the length may move the storage, so the span is fetched again.
        list = faces[getIndex()];
        std::copy(localNodes.begin(), localNodes.end(), list.begin() + static_cast<long>(1 + count + used));
        // Later faces get the same end and so count as empty, which lets the next one append too.
        // With four faces, {0,1,2} as face 0 gives 4, 3, 3, 3, 3, 0, 1, 2.
        std::fill(list.begin() + face + 1, list.begin() + static_cast<long>(1 + count),
                  static_cast<LocalNode>(used + localNodes.size()));
        return;
    }
    // Replacing a face or filling out of order works on a copy, so the set is unchanged if the
    // size test below throws.
    std::vector<LocalNode> changed(list.begin(), list.end());
    const size_t begin = face == 0 ? 0 : changed[static_cast<size_t>(face)],
                 end = changed[static_cast<size_t>(face) + 1];
    const auto nodes = changed.begin() + static_cast<long>(1 + count);
    changed.erase(nodes + static_cast<long>(begin), nodes + static_cast<long>(end));
    // Counted from begin() again, since the erase has invalidated `nodes`.
    changed.insert(changed.begin() + static_cast<long>(1 + count + begin), localNodes.begin(), localNodes.end());
    if (changed.size() - 1 - count > std::numeric_limits<LocalNode>::max())
        throw data::error(UserMsg("A polyhedron has more nodes than can be handled."));
    // This face and those behind it end later by the difference in length: four nodes in place of
    // three add 1 to each end.
    for (size_t f = static_cast<size_t>(face); f < count; ++f)
        changed[f + 1] = static_cast<LocalNode>(changed[f + 1] + localNodes.size() - (end - begin));
    faces.setLength(getIndex(), changed.size(), 0);
    std::copy(changed.begin(), changed.end(), faces[getIndex()].begin());
}

} // namespace yol
