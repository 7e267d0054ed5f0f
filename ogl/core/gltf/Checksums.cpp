/*
 * Computes CRC-32 checksums of exported objects, so that a node's number reflects the contents of
 * its meshes and children. The overloads fold an object's own numbers together with checksums
 * already stored on the buffers, references and programs it points to, which spares reading those
 * bytes again. Fingerprints::checksum goes down from a node and remembers each result by address,
 * so a node must be finished before it is first asked for.
 */
#include "ogl/core/gltf/Model.h"

#include <zlib.h>

namespace GraphicsGLTF {

Checksum& Checksum::feed(std::string_view bytes) {
    // Zlib answers a null pointer with its initial value 0, and an empty view may hold one, which
    // would wipe out the sum so far.
    if (!bytes.empty())
        crc = static_cast<uint32_t>(crc32_z(crc, reinterpret_cast<const Bytef*>(bytes.data()), bytes.size()));
    length += static_cast<uint32_t>(bytes.size());
    return *this;
}

Checksum& Checksum::feed(int32_t number) {
    return feed(bytesOf<int32_t>({&number, 1}));
}

// Gives what feeding the other's bytes here would give. Zlib needs their count for that: 10 bytes
// joined by 6 give a length of 16.
Checksum& Checksum::combine(Checksum following) {
    if (following.length > 0)
        crc = static_cast<uint32_t>(crc32_combine(crc, following.crc, following.length));
    length += following.length;
    return *this;
}

namespace {

Checksum checksumOf(const Value* value) {
    // A missing value counts as zero bytes, so combining it changes nothing.
    if (!value)
        return {};
    return value->reference ? value->reference->checksum : Checksum().feed(bytesOf<double>(value->numbers));
}

Checksum checksumOf(const Attribute& attribute) {
    // A copy, so the view's own checksum stays as it is for other users.
    Checksum sum = attribute.bufferView->checksum;
    sum.feed(attribute.byteStride).feed(0).feed(attribute.count);
    for (const Value* value : {attribute.min, attribute.max, attribute.normalized})
        sum.combine(checksumOf(value));
    return sum.feed(attribute.type);
}

Checksum checksumOf(const Technique& technique) {
    Checksum sum;
    for (const Parameter* p : technique.parameters)
        sum.feed(p->type).feed(p->name).feed(p->semantic).feed(p->variable).combine(checksumOf(p->value));
    for (const State* state : technique.states) {
        sum.feed(state->name);
        for (const Value* value : state->values)
            sum.combine(checksumOf(value));
    }
    return sum.combine(technique.program->checksum);
}

Checksum checksumOf(const Primitive& primitive) {
    Checksum sum;
    for (const Value* value : primitive.material->values)
        sum.combine(checksumOf(value));
    sum.combine(checksumOf(*primitive.material->technique)).combine(primitive.indices->checksum);
    for (const Attribute* attribute : primitive.attributes)
        sum.combine(checksumOf(*attribute));
    return sum.feed(primitive.mode);
}

} // namespace

Checksum Fingerprints::checksum(const Node& node) {
    if (const auto found = known_.find(&node); found != known_.end())
        return found->second;
    Checksum sum = checksumOf(node.visible).combine(checksumOf(node.matrix));
    if (node.mesh)
        for (const Primitive* primitive : node.mesh->primitives)
            sum.combine(checksumOf(*primitive));
    for (const Node* child : node.children)
        sum.combine(checksum(*child));
    return known_[&node] = sum;
}

} // namespace GraphicsGLTF
