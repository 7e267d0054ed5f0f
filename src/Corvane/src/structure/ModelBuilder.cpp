/*
 * Turns the numbered nodes and elements of a model file into vertices and faces that refer to them
 * by index. A reader chosen by the file's extension feeds nodes, then elements, to one builder,
 * whose model is moved out at the end. A node becomes a vertex when an element first names it, so
 * unused ones stay out unless useAllNodes takes them in. Damage ends the reading with an
 * exception, while elements with too few corners are gathered for a single warning.
 */
#include "Corvane/src/structure/ModelBuilder.h"

#include "yol/Error/ErrorReporter.h"
#include "yol/System/YOLFile.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/StringUtilities.h"

#include <charconv>

namespace yol {

namespace {

// False when more than a number is there.
template <class Number>
bool readNumber(std::string_view field, Number& value) {
    // from_chars does not accept a leading plus.
    if (field.starts_with('+'))
        field.remove_prefix(1);
    const auto [end, error] = std::from_chars(field.data(), field.data() + field.size(), value);
    // An empty field counts as read and leaves value as it was.
    return field.empty() || (error == std::errc() && end == field.data() + field.size());
}

} // namespace

bool isSurfaceElementType(const std::string& type) {
    return type == "152" || type == "154";
}

StructuralModel readVorynFile(const std::string& file, const std::string& units, bool useMidSideNodes) {
    ModelBuilder builder(file, units, useMidSideNodes);
    const std::string extension = StringUtilities::toLowerCase(YOLFile::getExtension(file));
    if (extension == "cdb")
        readCDBFile(builder);
    else if (extension == "xml")
        readXMLFile(builder);
    else
        builder.refuse(UserMsg("Invalid file type for Stavra CDB Surface import."));
    builder.warnOfSkippedElements();
    return std::move(builder.model);
}

void ModelBuilder::Element::addNode(int node, bool isCorner) {
    // Corners 5, 6, 7, 7 leave three nodes, of which addElement makes a triangle. Corners have to
    // be added before midside nodes, because the first ones are taken for the face.
    if (std::count(nodes.begin(), nodes.begin() + size, node) > 0)
        return;
    nodes[size++] = node;
    corners += isCorner;
}

ModelBuilder::ModelBuilder(std::string file, const std::string& units, bool useMidSideNodes)
    : file_(std::move(file)), usesMidSideNodes_(useMidSideNodes) {
    const UnitsConverter& converter = UnitsConverter::instance();
    double offset = 0;
    converter.getConversionFactors(units, converter.getBaseUnitsFromQuant("Length"), scale_, offset);
}

void ModelBuilder::addNode(int number, std::string_view x, std::string_view y, std::string_view z) {
    TripletD read;
    const bool isRead = readNumber(x, read[0]) && readNumber(y, read[1]) && readNumber(z, read[2]);
    const Triplet place(read * scale_);
    if (!isRead || place.hasInvalidComponent())
        refuse(UserMsg("The coordinates of node %1 are no numbers.").arg(number));
    // Equal numbers in a row still count as sorted.
    isSorted_ = isSorted_ && (nodes_.empty() || nodes_.back().number <= number);
    nodes_.push_back({number, -1, place});
}

// Of two nodes with one number the later counts.
ModelBuilder::Node* ModelBuilder::findNode(int number) {
    // Sorting waits for the first search after nodes came out of order. It is stable, so of equal
    // numbers the later one stays behind the earlier. As it moves nodes, pointers from former
    // calls do not outlast it.
    if (!std::exchange(isSorted_, true))
        std::ranges::stable_sort(nodes_, {}, &Node::number);
    if (nodes_.empty())
        return nullptr;
    // With numbers from 101 on, node 105 is tried at index 4. A number below the first turns into
    // a huge index and fails the range check. The next node must have another number, or a later
    // one of the same number would be missed.
    const auto guess = static_cast<size_t>(int64_t(number) - nodes_.front().number); // most models have no gaps
    if (guess < nodes_.size() - 1 && nodes_[guess].number == number && nodes_[guess + 1].number != number)
        return &nodes_[guess];
    const auto behind = std::ranges::upper_bound(nodes_, number, {}, &Node::number);
    return behind != nodes_.begin() && behind[-1].number == number ? &behind[-1] : nullptr;
}

int ModelBuilder::useNode(Node& node) {
    // Vertices and node numbers grow together, so one index serves both.
    if (node.vertex < 0) {
        node.vertex = static_cast<int>(model.vertices.size());
        model.vertices.push_back(node.place);
        model.nodeNumbers.push_back(node.number);
    }
    return node.vertex;
}

void ModelBuilder::addElement(const Element& element) {
    if (element.corners < 3)
        return skipped_.push_back(element.number);
    StructuralModel::Faces& faces = element.corners == 3 ? model.triangles : model.quadrilaterals;
    faces.elementNumbers.push_back(element.number);
    for (size_t i = 0; i < element.size; ++i) {
        Node* node = findNode(element.nodes[i]);
        if (!node)
            refuse(UserMsg("Element %1 has node %2, which is not defined.").arg(element.number).arg(element.nodes[i]));
        const int vertex = useNode(*node);
        if (i < element.corners)
            faces.vertices.push_back(vertex);
    }
}

void ModelBuilder::useAllNodes() {
    for (Node& node : nodes_)
        useNode(node);
}

int ModelBuilder::toInteger(std::string_view field) {
    int value = 0;
    // The answer is ignored on purpose: "12a" still gives 12. A number too large for an int gives
    // 0, since from_chars then leaves value alone.
    readNumber(field, value);
    return value;
}

void ModelBuilder::refuse(const UserMsg& reason, const CodePlace& place) const {
    throw data::invalid(UserMsg("%1\nFile: '%2'").arg(reason).arg(file_), place);
}

void ModelBuilder::warn(const UserMsg& reason, const CodePlace& place) const {
    ErrorReporter::instance().reportError(
        {UserMsg("%1\nFile: '%2'").arg(reason).arg(file_), errorType::warning, place});
}

void ModelBuilder::warnOfSkippedElements() const {
    if (!skipped_.empty())
        warn(UserMsg("%1 element(s) with less than three corners were skipped, first of all element %2.")
                 .arg(skipped_.size())
                 .arg(skipped_.front()));
}

} // namespace yol
