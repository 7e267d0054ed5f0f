/*
 * Turns a patch given by points into one given by the numbers of faces. The numbers are first
 * tried as elements: they must fill whole face sections, `first` among them. Failing that they are
 * taken as vertices, and sections whose corners all lie in the patch are gathered, beginning with
 * `first`, as long as they reach vertices that no section before them had. The patch is
 * overwritten at the end, once its old points have been used.
 */
#include "yol/DataInterfaceCGNS/takeFacesBetween.h"

#include <algorithm>

namespace yol {

namespace {

using Sections = std::vector<const CgnsSection*>;

// A section that also holds elements of the zone's own dimension is left out, since its numbers
// wouldn't all be faces.
Sections findFaces(const CgnsZone& zone) {
    Sections found;
    for (const CgnsSection& section : zone.sections)
        if (section.hasDimension(zone.dimension - 1) && !section.hasDimension(zone.dimension))
            found.push_back(&section);
    return found;
}

// Those whose elements are exactly the numbers that the patch has; none when there are others.
Sections findElements(const CgnsZone::Patch& patch, Sections sections) {
    const auto count = [&](const CgnsSection* section) {
        size_t found = 0;
        patch.forNumbers(section->last, [&](int number) { found += section->holds(number); });
        return found;
    };
    std::erase_if(sections, [&](const CgnsSection* section) { return count(section) != section->count(); });
    size_t all = 0;
    for (const CgnsSection* section : sections)
        all += section->count();
    // A range has both ends in it: 5 to 14 are 10 numbers. If sections of 6 and 4 elements match,
    // they account for all; with an 11th number the patch isn't a list of these elements, and
    // nothing is returned.
    const size_t named = patch.isRange ? size_t(patch.range().second - patch.range().first) + 1 : patch.points.size();
    return all == named ? sections : Sections();
}

// The corners of a section's faces; none when one of them isn't marked.
std::vector<int> readCorners(const CgnsFile& file, const CgnsSection& section, const std::vector<char>& isMarked) {
    const CgnsElements faces(file, section);
    std::vector<int> corners;
    for (size_t i = 0; i < section.count(); ++i)
        for (const int vertex : faces[i]) {
            // The numbers come from the file and may lie outside the zone, so they are checked
            // before they serve as an index.
            if (vertex < 1 || size_t(vertex) >= isMarked.size() || !isMarked[size_t(vertex)])
                return {};
            corners.push_back(vertex);
        }
    return corners;
}

Sections findSections(const CgnsFile& file, const CgnsZone& zone, const CgnsZone::Patch& patch,
                      const CgnsSection& first) {
    const Sections faces = findFaces(zone);
    if (const Sections elements = findElements(patch, faces); std::ranges::count(elements, &first) > 0)
        return elements;
    std::vector<char> isOpen(size_t(zone.vertices()) + 1); // of the patch, and of no section so far
    patch.forNumbers(int(zone.vertices()), [&](int vertex) { isOpen[size_t(vertex)] = true; });
    std::vector<std::pair<const CgnsSection*, std::vector<int>>> between;
    const auto isOfOther = [&](const CgnsSection* section) {
        // A section that shares its name with a boundary condition belongs to that one, even if
        // its corners lie in this patch, too.
        return std::ranges::any_of(zone.node->all("ZoneBC_t"),
                                   [&](const CgnsNode* conditions) { return conditions->named(section->name); });
    };
    for (const CgnsSection* section : faces)
        if (section->connectivity() && (section == &first || !isOfOther(section)))
            if (std::vector<int> corners = readCorners(file, *section, isOpen); !corners.empty())
                between.emplace_back(section, std::move(corners));
    // Faces between the edges of these, as around a thin plate, bring no vertices of their own.
    Sections found;
    // Closes the section's vertices, so that later counts see just what is still uncovered.
    // Erasing shifts the positions behind it, which is why the next one is searched for anew in
    // each round.
    const auto take = [&](size_t position) {
        found.push_back(between[position].first);
        for (const int vertex : between[position].second)
            isOpen[size_t(vertex)] = false;
        between.erase(between.begin() + ptrdiff_t(position));
    };
    const auto own = std::ranges::find(between, &first, [](const auto& each) { return each.first; });
    // `first` drops out above if it has no connectivity or a corner outside the patch; it is then
    // taken alone.
    if (own == between.end())
        return {&first};
    take(size_t(own - between.begin()));
    while (!between.empty()) {
        const auto countOpen = [&](const auto& each) {
            return std::ranges::count_if(each.second, [&](int vertex) { return isOpen[size_t(vertex)] != 0; });
        };
        const auto most = std::ranges::max_element(between, {}, countOpen);
        // With vertices 1 to 6 and `first` as the face 1 2 5 4, a section with 2 3 6 5 still has 3
        // and 6 open and is taken. One with 1 2 3 then has none and stays out.
        if (countOpen(*most) == 0)
            break;
        take(size_t(most - between.begin()));
    }
    return found;
}

} // namespace

void takeFacesBetween(const CgnsFile& file, const CgnsZone& zone, const CgnsSection& first, CgnsZone::Patch& patch) {
    const Sections sections = findSections(file, zone, patch, first);
    patch.location = "FaceCenter";
    // `first` is in each result of findSections, so a single section is `first` itself, and its
    // two ends will do as a range.
    patch.isRange = sections.size() == 1;
    if (patch.isRange) {
        patch.points = {first.first, first.last};
        return;
    }
    patch.points.clear();
    for (const CgnsSection* section : sections)
        for (int element = section->first; element <= section->last; ++element)
            patch.points.push_back(element);
}

} // namespace yol
