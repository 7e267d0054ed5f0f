#include "Corvane/src/store/MeshNumbering.h"

#include "Corvane/src/store/DomainGeometry.h"
#include "yol/Utilities/parallelFor.h"

#include <atomic>
#include <bit>
#include <cinttypes>
#include <cstdio>

namespace yol {

namespace {

uint64_t mix(uint64_t number) {
    number = (number ^ (number >> 30)) * 0xbf58476d1ce4e5b9u;
    number = (number ^ (number >> 27)) * 0x94d049bb133111ebu;
    return number ^ (number >> 31);
}

// A sum, so that it is the same with any number of threads. What is to count in its order has its number mixed in.
template <class Get>
uint64_t sumUp(size_t count, Get get) {
    std::atomic<uint64_t> sum = 0;
    parallelFor(count, 1 << 16, [&](size_t begin, size_t end) {
        uint64_t part = 0;
        for (size_t i = begin; i < end; ++i)
            part += get(i);
        sum += part;
    });
    return sum;
}

uint64_t sumUpInOrder(const int* numbers, size_t count) {
    return sumUp(count, [&](size_t i) { return mix((uint64_t(i) << 32) + uint32_t(numbers[i])); });
}

uint64_t getPlace(const Triplet& node) {
    uint64_t place = 0;
    for (size_t c = 0; c < 3; ++c)
        place = mix(place + std::bit_cast<uint32_t>(node[c] + 0.f)); // -0 is 0
    return place;
}

} // namespace

MeshNumbering::MeshNumbering(const DomainGeometry& mesh) {
    // As the file has them: a wheel that has turned by a quarter has each node where another one was.
    const TripletYOLVector& nodes = mesh.getVerticesOfFile().empty() ? mesh.getVertices() : mesh.getVerticesOfFile();
    places_ = sumUp(nodes.size(), [&](size_t i) { return mix(getPlace(nodes[i]) + i); });
    placesUnordered_ = sumUp(nodes.size(), [&](size_t i) { return getPlace(nodes[i]); });
    for (const ShapeSet* set : mesh.getElementSets())
        elements_ = mix(elements_ + sumUpInOrder(set->vertices(), set->getNumVertexEntries()) +
                        mix((uint64_t(set->size()) << 8) + uint64_t(set->getType())));
    for (const trovdi::DIFaceSet& set : mesh.getDIFaceSetVec())
        faces_ = mix(faces_ + sumUpInOrder(set.data.data(), set.data.size()) + uint64_t(set.count));
}

MeshNumbering MeshNumbering::of(const Geometry& mesh) {
    const auto* domain = dynamic_cast<const DomainGeometry*>(&mesh);
    return domain ? domain->getOriginal().getNumbering() : MeshNumbering();
}

std::set<VarLocation> MeshNumbering::findAlike(const MeshNumbering& other) const {
    std::set<VarLocation> alike;
    if (hasElementsOf(other))
        alike.insert(VarLocation::Element);
    if (hasFacesOf(other))
        alike.insert(VarLocation::Face);
    return alike;
}

// Other places alone needn't mean other nodes: the mesh may have moved. But then they are no mere exchange of places,
// as when a block is numbered from its other end.
bool MeshNumbering::hasNodesOf(const MeshNumbering& other) const {
    return places_ == other.places_ || (hasElementsOf(other) && placesUnordered_ != other.placesUnordered_);
}

bool MeshNumbering::fits(const Variable& values, const MeshNumbering& other) const {
    const bool isKnown = places_ != 0 && other.places_ != 0;
    return !isKnown || (hasNodesOf(other) && (values.getElementSetNames().empty() || hasElementsOf(other)) &&
                        (values.getFaceSetNames().empty() || hasFacesOf(other)));
}

std::string MeshNumbering::write() const {
    char text[80];
    std::snprintf(text, sizeof text, "%" PRIx64 " %" PRIx64 " %" PRIx64 " %" PRIx64, places_, placesUnordered_,
                  elements_, faces_);
    return text;
}

MeshNumbering MeshNumbering::read(const std::string& text) {
    MeshNumbering read;
    const int count = std::sscanf(text.c_str(), "%" SCNx64 " %" SCNx64 " %" SCNx64 " %" SCNx64, &read.places_,
                                  &read.placesUnordered_, &read.elements_, &read.faces_);
    return count == 4 ? read : MeshNumbering();
}

} // namespace yol
