/*
 * Reads the sections of elements in a CGNS file and gives access to the corners of each element,
 * whatever the layout. A section holds the number range, shape and rind; the elements object reads
 * the connectivity for it, drops the rind in front and checks sizes once, so that later access
 * needs no checks. It keeps a reference to the section, which must outlive it and not change
 * meanwhile. If a section has a rind, that must be left out before the elements are read, as both
 * sides count from the first element that remains.
 */
#include "yol/DataInterfaceCGNS/CgnsSection.h"

#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/ElementFaces.h"

#include <algorithm>
#include <utility>

namespace yol {

using namespace cgnsShape;

namespace {

constexpr int mixedType = 20;

struct ElementType {
    int shape = unknown;
    int nodes = 0; // 0: it varies
};

// By the numbers of the standard.
ElementType describe(int type) {
    // clang-format off
    static constexpr ElementType types[] = {
        {}, {}, {point, 1}, {bar, 2}, {bar, 3}, {triangle, 3}, {triangle, 6},
        {quadrilateral, 4}, {quadrilateral, 8}, {quadrilateral, 9}, {tetrahedron, 4}, {tetrahedron, 10},
        {pyramid, 5}, {pyramid, 14}, {prism, 6}, {prism, 15}, {prism, 18},
        {hexahedron, 8}, {hexahedron, 20}, {hexahedron, 27}, {}, {pyramid, 13}, {polygon}, {polyhedron},
        // Cubic
        {bar, 4}, {triangle, 9}, {triangle, 10}, {quadrilateral, 12}, {quadrilateral, 16},
        {tetrahedron, 16}, {tetrahedron, 20}, {pyramid, 21}, {pyramid, 29}, {pyramid, 30},
        {prism, 24}, {prism, 38}, {prism, 40}, {hexahedron, 32}, {hexahedron, 56}, {hexahedron, 64},
        // Quartic
        {bar, 5}, {triangle, 12}, {triangle, 15}, {quadrilateral, 16}, {quadrilateral, 25},
        {tetrahedron, 22}, {tetrahedron, 34}, {tetrahedron, 35}, {pyramid, 29}, {pyramid, 50}, {pyramid, 55},
        {prism, 33}, {prism, 66}, {prism, 75}, {hexahedron, 44}, {hexahedron, 98}, {hexahedron, 125}};
    // clang-format on
    return type >= 0 && type < int(std::size(types)) ? types[type] : ElementType();
}

// Version 3.0 alone counted the pyramid of 13 nodes among the others.
int currentType(const CgnsFile& file, int type) {
    // In files of that version 13 becomes 21 and 14 to 21 move down by one, so 14, the pyramid of
    // 14 nodes there, becomes 13 as in the table above.
    constexpr int inserted = 13, today = 21;
    if (file.version() < 2.999 || file.version() > 3.099 || type < inserted || type > today)
        return type;
    return type == inserted ? today : type - 1;
}

[[noreturn]] void inconsistent(const CgnsSection& section) {
    trovdi::failInconsistentMesh("elements", "section " + section.name);
}

// Older files hold parents and positions in one table.
std::vector<int> readColumns(const CgnsFile& file, const CgnsSection& section, const char* name, size_t half) {
    // The file's columns cover the rind too, so their length is compared with the full count and
    // not with that of the section.
    const size_t before = size_t(section.rind[0]), all = before + section.count() + size_t(section.rind[1]);
    std::vector<int> columns = file.read<int>(section.node->named(name));
    if (columns.size() != 2 * all) {
        columns = file.read<int>(section.node->named("ParentData"));
        if (columns.size() != 4 * all)
            return {};
        // The four columns lie one after another. With 10 faces, half 0 takes the entries 0 to 19,
        // the parents, and half 1 those from 20 to 39, the positions.
        columns.assign(columns.begin() + ptrdiff_t(2 * half * all), columns.begin() + ptrdiff_t(2 * (half + 1) * all));
    }
    std::vector<int> core;
    // The rind has to be cut from each column by itself, since the second column starts only after
    // the rind at the end of the first.
    for (size_t column = 0; column < 2; ++column)
        core.insert(core.end(), &columns[column * all + before], &columns[column * all + before] + section.count());
    return core;
}

} // namespace

// Indexed by the values of the enumeration, including the unused 10. There is no range check, so a
// new shape needs an entry here.
int cgnsShape::dimension(int shape) {
    static constexpr int dimensions[] = {-1, 1, 2, 2, 3, 3, 3, 3, 0, 2, -1, 3};
    return dimensions[shape];
}

CgnsSection::CgnsSection(const CgnsFile& file, const CgnsNode& elements) : name(elements.name), node(&elements) {
    const std::vector<int> header = file.read<int>(node), range = file.read<int>(node->named("ElementRange"));
    // A range that ends just before its start, such as 5 to 4, is accepted as an empty section.
    if (header.empty() || range.size() != 2 || range[0] < 1 || range[1] < range[0] - 1)
        inconsistent(*this);
    type = currentType(file, header[0]);
    first = range[0];
    last = range[1];
    file.checkSize(int64_t(count()));
    shape = describe(type).shape;
    hasMoreThanCorners = shape <= pyramid && describe(type).nodes > trovdi::nodeCount(shape);
    if (type != mixedType || count() == 0)
        return;
    if (!connectivity()) { // faces that are known by their parents
        shape = polygon;
        return;
    }
    // Needs type, first and last from above. The rind isn't left out yet, so the shapes cover it
    // as well until leaveOutRind trims them.
    const CgnsElements mixed(file, *this);
    shapes.resize(count());
    // A triangle and a quadrilateral need 2 + 3 + 4 = 9 numbers. If the connectivity is longer,
    // some element has nodes besides its corners.
    int64_t corners = int64_t(count()); // and the type before those of each element
    for (size_t i = 0; i < count(); ++i) {
        shapes[i] = char(mixed.shapeOf(i));
        corners += std::max(1, trovdi::nodeCount(shapes[i]));
    }
    hasMoreThanCorners = connectivity()->count() > corners;
}

bool CgnsSection::hasDimension(int wanted) const {
    if (shapes.empty())
        return dimension(shape) == wanted;
    return std::ranges::any_of(shapes, [&](int each) { return dimension(each) == wanted; });
}

void CgnsSection::leaveOutRind(const CgnsFile& file) {
    const std::vector<int> sizes = file.read<int>(node ? node->labelled("Rind_t") : nullptr);
    // Counts that are negative or exceed the section leave it as it is. The sum is taken in 64
    // bits, as two large counts could overflow an int.
    if (sizes.size() < 2 || std::min(sizes[0], sizes[1]) < 0 || int64_t(sizes[0]) + sizes[1] > int64_t(count()))
        return;
    // Kept because the arrays in the file still include these elements and readers have to skip
    // them. A second call would narrow the range again.
    std::copy_n(sizes.begin(), 2, rind);
    first += rind[0];
    last -= rind[1];
    if (!shapes.empty())
        shapes = {shapes.begin() + rind[0], shapes.end() - rind[1]};
}

std::vector<int> CgnsSection::readParents(const CgnsFile& file) const {
    return readColumns(file, *this, "ParentElements", 0);
}

std::vector<int> CgnsSection::readPositionsInParents(const CgnsFile& file) const {
    return readColumns(file, *this, "ParentElementsPosition", 1);
}

CgnsElements::CgnsElements(const CgnsFile& file, const CgnsSection& section)
    : section_(section), data_(file.read<int>(section.connectivity())), stride_(size_t(describe(section.type).nodes)) {
    const size_t before = size_t(section.rind[0]);
    if (stride_ == 0)
        findStarts(file, before + section.count());
    else if (data_.size() < stride_ * (before + section.count()))
        inconsistent(section);
    else if (before > 0)
        data_.erase(data_.begin(), data_.begin() + ptrdiff_t(stride_ * before));
    // Must come after findStarts, since the rings are found by their starts.
    if (section.edges)
        followEdges(file);
}

// Each edge of a polygon gives way to the corner at which it begins on the way round.
void CgnsElements::followEdges(const CgnsFile& file) {
    const CgnsElements edges(file, *section_.edges);
    std::vector<std::span<const int>> left;
    for (size_t i = 0; i < section_.count(); ++i) {
        // The ring is a view into data_, so writing to it below replaces the edge numbers in
        // place. This works because a closed polygon has as many corners as edges.
        const std::span<int> ring(data_.data() + starts_[i] + header_, data_.data() + starts_[i + 1]);
        for (const int number : ring) {
            if (!section_.edges->holds(std::abs(number)))
                inconsistent(section_);
            left.push_back(edges[size_t(std::abs(number) - section_.edges->first)]);
        }
        // A negative number means that the edge is followed backwards, so the way round begins at
        // its second end.
        int corner = ring.empty() ? 0 : left[0][ring[0] < 0];
        for (int& place : ring) {
            const auto edge =
                std::ranges::find_if(left, [&](auto ends) { return ends[0] == corner || ends[1] == corner; });
            if (edge == left.end())
                inconsistent(section_);
            // Stores the corner reached so far and moves on to the other end of the edge. From the
            // edges (1,2), (3,2) and (3,1), starting at 1, come the corners 1, 2, 3. Each place
            // uses up one edge, which leaves the list empty for the next polygon.
            place = std::exchange(corner, (*edge)[(*edge)[0] == corner]);
            left.erase(edge);
        }
    }
}

void CgnsElements::findStarts(const CgnsFile& file, size_t elements) {
    const bool isMixed = section_.type == mixedType;
    starts_ = file.read<int>(section_.node->named("ElementStartOffset"));
    // In the older layout a count or type precedes each element; with offsets, just mixed elements
    // have their type in front.
    header_ = isMixed || starts_.empty();
    if (starts_.empty()) {
        starts_.push_back(0);
        // Without offsets the starts follow from walking along the data: 3 a b c 4 d e f g gives
        // 0, 4 and 9. Types are converted in place, so later lookups see current numbers. If the
        // data ends early, too few starts remain and the check below fails.
        for (size_t i = 0, at = 0; i < elements && at < data_.size(); ++i) {
            if (isMixed)
                data_[at] = currentType(file, data_[at]);
            const int size = isMixed ? describe(data_[at]).nodes : data_[at];
            if (size < 1 || size_t(size) >= data_.size() - at)
                inconsistent(section_);
            at += 1 + size_t(size);
            starts_.push_back(int(at));
        }
    }
    if (starts_.size() <= elements)
        inconsistent(section_);
    // Only the starts of the rind go. The data stays where it is, because the remaining starts are
    // positions in it.
    starts_.erase(starts_.begin(), starts_.begin() + section_.rind[0]);
    if (starts_[0] < 0)
        inconsistent(section_);
    // Starts must ascend and stay within the data, bars need exactly two ends, and a mixed element
    // needs its type and all its nodes: at least 4 numbers for a triangle of 3.
    for (size_t i = 0; i < section_.count(); ++i)
        if (starts_[i + 1] <= starts_[i] || size_t(starts_[i + 1]) > data_.size() ||
            (section_.shape == bar && size_t(starts_[i + 1] - starts_[i]) != header_ + 2) ||
            (isMixed && starts_[i + 1] - starts_[i] <= describe(data_[size_t(starts_[i])]).nodes))
            inconsistent(section_);
}

int CgnsElements::shapeOf(size_t element) const {
    if (section_.type != mixedType)
        return section_.shape;
    const ElementType type = describe(data_[size_t(starts_[element])]);
    // Polygons and polyhedra have no fixed number of nodes in the table, so they count as unknown
    // among mixed elements.
    return type.nodes > 0 ? type.shape : unknown;
}

std::span<const int> CgnsElements::operator[](size_t element) const {
    const size_t begin = stride_ > 0 ? element * stride_ : size_t(starts_[element]) + header_;
    const size_t end = stride_ > 0 ? begin + stride_ : size_t(starts_[element + 1]);
    const int shape = shapeOf(element);
    // Corners come first in the file's node order, so a tetrahedron of 10 nodes is cut to its
    // first 4. The span points into this object and ends with it.
    return {data_.data() + begin, shape <= pyramid ? size_t(trovdi::nodeCount(shape)) : end - begin};
}

std::vector<int> CgnsElements::takeCorners() && {
    const size_t corners = size_t(trovdi::nodeCount(section_.shape));
    // Moves the corners together in place. For quadrilaterals of 8 nodes, element 1 goes from
    // 8..11 to 4..7; targets never lie beyond their sources, so ascending order overwrites nothing
    // still needed. The resize then also drops a rind at the end.
    for (size_t i = 1; i < section_.count() && corners < stride_; ++i)
        std::copy_n(&data_[i * stride_], corners, &data_[i * corners]);
    data_.resize(section_.count() * corners);
    data_.shrink_to_fit();
    return std::move(data_);
}

} // namespace yol
