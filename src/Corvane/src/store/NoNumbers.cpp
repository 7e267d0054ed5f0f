#include "Corvane/src/store/NoNumbers.h"

#include "Corvane/src/store/DomainGeometry.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <atomic>
#include <cmath>
#include <map>
#include <mutex>
#include <utility>

namespace yol {

namespace {

struct Sum {
    std::size_t missing = 0, all = 0;
    Names domains;
};
std::mutex sumsMutex;
int livingSums = 0;
using Subject = std::pair<std::string, std::string>; // a variable, or none for places; "vertices" and so on
std::map<Subject, Sum> sums;

std::string list(const Names& domains) {
    constexpr std::size_t most = 3;
    const Names first(domains.begin(), domains.begin() + std::ptrdiff_t(std::min(domains.size(), most)));
    const std::string text = "'" + StringUtilities::vectorToString(first, "', '") + "'";
    return domains.size() <= most ? text : UserMsg("%1 and %2 more").arg(text).arg(domains.size() - most).str();
}

void tell(const Subject& subject, const Sum& sum) {
    const auto& [variable, points] = subject;
    if (variable.empty())
        warn(UserMsg("%1 of the %2 vertices of %3 have no place: the results hold infinite coordinates, or some that "
                     "are no number. The elements around them are left out of volumes, areas and everything else.")
                 .arg(sum.missing)
                 .arg(sum.all)
                 .arg(list(sum.domains)));
    else
        warn(UserMsg("'%1' has no value at %2 of the %3 %4 of %5: the results hold infinite values there, or some that "
                     "are no number. Everything that is computed leaves them out.")
                 .arg(variable)
                 .arg(sum.missing)
                 .arg(sum.all)
                 .arg(points)
                 .arg(list(sum.domains)));
}

void add(const Subject& subject, const std::string& domain, std::size_t missing, std::size_t all) {
    if (missing == 0 || !WarningsOnce::isNew("no numbers: " + subject.first + domain))
        return;
    const std::lock_guard lock(sumsMutex);
    Sum alone, &sum = livingSums > 0 ? sums[subject] : alone;
    sum.missing += missing;
    sum.all += all;
    sum.domains.push_back(StringUtilities::pathBaseName(domain));
    if (livingSums == 0)
        tell(subject, sum);
}

} // namespace

NoNumbers::Sums::Sums() {
    const std::lock_guard lock(sumsMutex);
    ++livingSums;
}

NoNumbers::Sums::~Sums() {
    const std::lock_guard lock(sumsMutex);
    if (--livingSums > 0)
        return;
    for (const auto& [subject, sum] : std::exchange(sums, {}))
        tell(subject, sum);
}

std::size_t NoNumbers::count(std::span<const float> values, std::size_t components) {
    std::atomic<std::size_t> found = 0;
    parallelFor(values.size() / components, 1 << 17, [&](std::size_t begin, std::size_t end) {
        const std::span block = values.subspan(begin * components, (end - begin) * components);
        float sum = 0; // of zeros, unless one is no number
        for (const float value : block)
            sum += value * 0.f;
        if (sum == 0)
            return;
        for (std::size_t i = 0; i < block.size(); i += components)
            found +=
                std::ranges::any_of(block.subspan(i, components), [](float value) { return !std::isfinite(value); });
    });
    return found;
}

std::size_t NoNumbers::countPlaces(const DomainGeometry& mesh) {
    return countPlaces(mesh, mesh.getVertices());
}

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
    return found == 0 ? 0 : found - static_cast<std::size_t>(std::ranges::count_if(mesh.getLooseVertices(), isNone));
}

void NoNumbers::warnOfValues(const std::string& variable, const std::string& domain, std::size_t missing,
                             std::size_t all, const char* points) {
    add({variable, points}, domain, missing, all);
}

void NoNumbers::warnOfPlaces(const std::string& domain, std::size_t missing, std::size_t all) {
    add({"", "vertices"}, domain, missing, all);
}

} // namespace yol
