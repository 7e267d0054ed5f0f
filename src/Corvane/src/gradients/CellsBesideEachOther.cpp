#include "Corvane/src/gradients/OpenFaces.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <set>

// What the cells at sides tell of each other: those that make heat alike, and those that lie in a row along a side.
namespace yol {

// Puts lists one after the other; the last of `firsts` is the end of all.
template <class T>
static void line(const std::vector<std::vector<T>>& lists, std::vector<T>& all, std::vector<size_t>& firsts) {
    for (const std::vector<T>& list : lists) {
        firsts.push_back(all.size());
        all.insert(all.end(), list.begin(), list.end());
    }
    firsts.push_back(all.size());
}

std::vector<Triplet> SideCells::findNormals(size_t cell) const {
    std::vector<Triplet> normals;
    for (const Link& link : linksOf(cell))
        normals.push_back(link.area);
    for (const Open& open : opensOf(cell))
        normals.push_back(open.area);
    return normals;
}

// In layers that are bent within a cell, by much of its height, and in flat prisms and tetrahedra.
// This counts in fluids, and in solids whose conductivity isn't known.
void SideCells::findBent() {
    const auto findWidest = [&](size_t cell) {
        Triplet widest;
        for (const Triplet& normal : findNormals(cell))
            if (normal.length() > widest.length())
                widest = normal;
        return widest;
    };
    parallelFor(balanced, 1 << 10, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            if (std::ranges::none_of(linksOf(i), &Link::runsAslant))
                continue;
            constexpr float thin = 0.25f, thinnest = 0.1f;
            Cell& cell = cells[i];
            const Triplet widest = findWidest(i);
            const float height = cell.volume / widest.length();
            for (const Link& link : linksOf(i)) {
                const float way = link.way.length();
                const float sag = link.cell < balanced && height < thin * way
                                      ? findSag(way, std::abs(cosine(turnInto(link, widest), findWidest(link.cell))))
                                      : 0;
                cell.isBent |=
                    sag > flat * height || link.isGrazing() || (cell.isTetrahedron && height < thinnest * way);
            }
        }
    });

    // From one long or flat tetrahedron to the next heat flows aslant by far: where many are, none of them balances.
    constexpr double longest = 5.6, considerable = 0.2; // the first: of the largest face, beside the volume
    std::vector<size_t> all(domains.size()), areLong(domains.size());
    for (size_t i = 0; i < balanced; ++i)
        if (cells[i].isTetrahedron && isKnown(i)) {
            ++all[cells[i].mesh];
            areLong[cells[i].mesh] += std::pow(findWidest(i).length(), 1.5) > longest * double(cells[i].volume);
        }
    for (size_t i = 0; i < balanced; ++i)
        if (const uint32_t mesh = cells[i].mesh;
            cells[i].isTetrahedron && double(areLong[mesh]) > considerable * double(all[mesh]))
            cells[i].isBent = true;
}

// Whether a cell has a face in each of these directions.
bool SideCells::standsAlike(size_t cell, const std::vector<Triplet>& normals) const {
    const std::vector<Triplet> own = findNormals(cell);
    return std::ranges::all_of(normals, [&](const Triplet& normal) {
        return std::ranges::any_of(own, [&](const Triplet& one) { return cosine(one, normal) > alike; });
    });
}

// What a mesh gets wrong of the balances it does again in cells of the same shape that stand alike: of two prisms in a
// block one gains what the other lacks. Where there are none, many cells get it right together.
// A block that is too thin to have cells inside learns it from the next ones of its material.
std::vector<SideCells::Teller> SideCells::findTellersOf(size_t cell, bool isThin) const {
    std::vector<Teller> found, others;
    const std::vector<Triplet> own = findNormals(cell);
    const auto turnAllInto = [&](const Link& link, std::vector<Triplet> normals) {
        for (Triplet& normal : normals)
            normal = turnInto(link, normal);
        return normals;
    };
    const auto mayTell = [&](uint32_t other) {
        return other < balanced && other != cell && (isThin || cells[other].mesh == cells[cell].mesh) &&
               cells[other].isSlice == cells[cell].isSlice;
    };
    for (const Link& link : linksOf(cell)) {
        if (!mayTell(link.cell))
            continue;
        const std::vector<Triplet> normals = turnAllInto(link, own);
        const bool areWhole = !cells[cell].isSplit && !cells[link.cell].isSplit;
        if (areWhole || standsAlike(link.cell, normals)) {
            const Link* next = findNext(link);
            found.push_back(next && mayTell(next->cell)
                                ? Teller{link.cell, next->cell, link.way.length() / next->way.length()}
                                : Teller{link.cell, link.cell, 0});
            continue;
        }
        others.push_back({link.cell, link.cell, 0});
        for (const Link& beyond : linksOf(link.cell))
            if (mayTell(beyond.cell))
                (standsAlike(beyond.cell, turnAllInto(beyond, normals)) ? found : others)
                    .push_back({beyond.cell, beyond.cell, 0});
    }
    return found.empty() ? others : found;
}

void SideCells::findBesides() {
    std::vector<std::pair<uint32_t, uint32_t>> found;
    const auto isInEdge = [&](const Open& open) { return cells[open.cell].isSplit && opensOf(open.cell).size() > 1; };
    const auto isBeside = [&](const Corner& one, const Corner& other) {
        return other.open < opens.size() && other.open != one.open &&
               opens[other.open].faceSet == opens[one.open].faceSet &&
               cosine(opens[other.open].area, opens[one.open].area) > alike;
    };
    OpenFaces::forNodes(corners, [&](std::span<const Corner> around) {
        for (const Corner& one : around)
            if (one.open < opens.size() && isInEdge(opens[one.open]))
                for (const Corner& other : around)
                    if (isBeside(one, other))
                        found.emplace_back(one.open, other.open);
    });
    std::ranges::sort(found);
    found.erase(std::ranges::unique(found).begin(), found.end());
    for (const auto& [open, beside] : found) {
        firstBesides.resize(open + 1, besides.size());
        besides.push_back(beside);
    }
    firstBesides.resize(opens.size() + 1, besides.size());
}

// The face of another cell on the same side. `area`: that of the open one, as it would be there.
uint32_t SideCells::findBeside(const Open& open, uint32_t cell, const Triplet& area) const {
    for (const Open& other : opensOf(cell))
        if (other.faceSet == open.faceSet && cosine(other.area, area) > alike)
            return uint32_t(&other - opens.data());
    return none;
}

std::vector<SideCells::Row> SideCells::findRowsFrom(const Open& open) const {
    std::vector<Row> found;
    for (const Link& link : linksOf(open.cell)) {
        const Triplet area = turnInto(link, open.area);
        const uint32_t first = findBeside(open, link.cell, area);
        if (first == none)
            continue;
        const Link* next = findNext(link);
        found.push_back({first, next ? findBeside(open, next->cell, turnInto(*next, area)) : none, link.way.length(),
                         next ? next->way.length() : 0});
    }
    return found;
}

void SideCells::findRows() {
    for (uint32_t i = 0; i < atSides; ++i)
        if (opensOf(i).size() > 1)
            inEdges.push_back(i);
    std::vector<std::vector<Row>> found(opens.size());
    parallelFor(inEdges.size(), 256, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            for (const Open& open : opensOf(inEdges[i]))
                if (besidesOf(open).empty())
                    found[size_t(&open - opens.data())] = findRowsFrom(open);
    });
    line(found, rows, firstRows);
}

void SideCells::findTellers() {
    std::vector<char> areThin(domains.size());
    for (size_t i = 0; i < balanced; ++i) // those at sides come first
        areThin[cells[i].mesh] = i < atSides;
    std::vector<std::vector<Teller>> found(atSides);
    parallelFor(atSides, 256, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            found[i] = findTellersOf(i, areThin[cells[i].mesh]);
    });
    line(found, tellers, firstTellers);
    if (std::ranges::count(areThin, 1) > 0)
        findBodies();
}

void SideCells::findBodies() {
    std::set<std::pair<uint32_t, uint32_t>> touching;
    for (size_t i = 0; i < balanced; ++i)
        for (const Link& link : linksOf(i))
            if (cells[link.cell].mesh != cells[i].mesh)
                touching.emplace(cells[i].mesh, cells[link.cell].mesh);
    bodies.resize(domains.size());
    std::iota(bodies.begin(), bodies.end(), 0);
    for (const auto& [one, other] : touching)
        std::ranges::replace(bodies, uint32_t(bodies[one]), uint32_t(bodies[other]));
}

} // namespace yol
