/*
 * Counts items and vertices that hold infinities or NaN, and warns of them. The counts run in
 * parallel blocks that add to an atomic sum. The warn methods take such counts, stay silent at 0
 * and ask WarningsOnce before they speak.
 */
#include "Corvane/src/store/NoNumbers.h"

#include "Corvane/src/store/DomainGeometry.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"

#include <atomic>
#include <cmath>

namespace yol {

std::size_t NoNumbers::count(std::span<const float> values, std::size_t components) {
    std::atomic<std::size_t> found = 0;
    parallelFor(values.size() / components, 1 << 17, [&](std::size_t begin, std::size_t end) {
        const std::span block = values.subspan(begin * components, (end - begin) * components);
        // A finite value times 0 is 0, while an infinite one or NaN gives NaN, which stays in the
        // sum. So a block without such values needs no second look. Compiling with flags that
        // assume finite numbers would break this.
        float sum = 0; // of zeros, unless one is no number
        for (const float value : block)
            sum += value * 0.f;
        if (sum == 0)
            return;
        // An item counts once however many of its components are no number: (1, inf, NaN) and (2,
        // 3, 4) give 1.
        for (std::size_t i = 0; i < block.size(); i += components)
            found +=
                std::ranges::any_of(block.subspan(i, components), [](float value) { return !std::isfinite(value); });
    });
    return found;
}

std::size_t NoNumbers::countPlaces(const DomainGeometry& mesh) {
    return countPlaces(mesh, mesh.getVertices());
}

// The vertices may be others than the mesh's own, but must have its numbering, since the loose
// ones are looked up in them.
std::size_t NoNumbers::countPlaces(const DomainGeometry& mesh, const TripletYOLVector& vertices) {
    const auto isNone = [&](std::size_t vertex) {
        return !std::isfinite(vertices[vertex][0] + vertices[vertex][1] + vertices[vertex][2]);
    };
    std::atomic<std::size_t> found = 0;
    parallelFor(vertices.size(), 1 << 17, [&](std::size_t begin, std::size_t end) {
        std::size_t ofBlock = 0;
        for (std::size_t i = begin; i < end; ++i)
            ofBlock += isNone(i);
        found += ofBlock;
    });
    // Loose vertices have no elements that could suffer: of 5 without a place, 2 of them loose, 3
    // are counted.
    return found == 0 ? 0 : found - static_cast<std::size_t>(std::ranges::count_if(mesh.getLooseVertices(), isNone));
}

void NoNumbers::warnOfValues(const std::string& variable, const std::string& domain, std::size_t missing,
                             std::size_t all, const char* points) {
    // The key has the whole domain but not the counts: domains with the same base name stay apart,
    // while another count for the same pair has the same key.
    if (missing > 0 && WarningsOnce::isNew("no numbers: " + variable + domain))
        warn(UserMsg(
                 "'%1' has no value at %2 of the %3 %4 of '%5': the results hold infinite values there, or some that "
                 "are no number. Everything that is computed leaves them out.")
                 .arg(variable)
                 .arg(missing)
                 .arg(all)
                 .arg(points)
                 .arg(StringUtilities::pathBaseName(domain)));
}

void NoNumbers::warnOfPlaces(const std::string& where, std::size_t missing, std::size_t all) {
    if (missing > 0 && WarningsOnce::isNew("no places: " + where))
        warn(UserMsg(
                 "%1 of the %2 vertices of %3 have no place: the results hold infinite coordinates, or some that are "
                 "no number. The elements around them are left out of volumes, areas and everything else.")
                 .arg(missing)
                 .arg(all)
                 .arg(where));
}

} // namespace yol
