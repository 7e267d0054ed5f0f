/*
 * Remembers from which geometry's vertices, and with what weights, points get their values, and
 * fetches variables that way on demand. points_ holds the mixtures, owners_ the handles in step
 * with the names in points_. Points made of derived geometry are traced back to the owners behind
 * it, so the steps between aren't asked.
 */
#include "ValueOwners.h"

#include "Geometry.h"

#include <numeric>

namespace yol {

std::unique_ptr<ValueOwners> ValueOwners::startFrom(const Geometry& source) {
    return source.hasOwnValues() || source.getValueOwners() ? std::make_unique<ValueOwners>() : nullptr;
}

void ValueOwners::add(const Geometry& source, std::span<const size_t> offsets, std::span<const int> vertices,
                      std::span<const double> weights) {
    // Own values take precedence: a source that has them hides the owners behind it. `offsets`
    // needs one entry more than there are points, even when there are none.
    const ValueOwners* const behind = source.hasOwnValues() ? nullptr : source.getValueOwners();
    if (!behind && !source.hasOwnValues())
        return addOwnerless(offsets.size() - 1);
    if (behind)
        kept_.insert(behind->kept_.begin(), behind->kept_.end());
    const std::string name = source.getDomain() + source.getName(); // of one owner
    for (size_t i = 0; i + 1 < offsets.size(); ++i) {
        const std::span<const int> nodes = vertices.subspan(offsets[i], offsets[i + 1] - offsets[i]);
        const std::span<const double> shares = weights.subspan(offsets[i], nodes.size());
        if (behind)
            points_.pushMixture(behind->points_, nodes, shares);
        else
            points_.pushVertex({{nodes.begin(), nodes.end()}, {shares.begin(), shares.end()}}, name);
    }
    const std::vector<std::string>& names = points_.getDomains();
    // Names new to points_ get their handle at the same index. With `behind`, it is the one that
    // stands at that name's position there.
    for (size_t added = owners_.size(); added < names.size(); ++added)
        owners_.push_back(behind ? behind->owners_[std::ranges::find(behind->points_.getDomains(), names[added]) -
                                                   behind->points_.getDomains().begin()]
                                 : source.getHandle());
}

void ValueOwners::addAll(const Geometry& source) {
    std::vector<int> vertices(source.getVertices().size());
    std::vector<size_t> offsets(vertices.size() + 1);
    std::iota(vertices.begin(), vertices.end(), 0);
    std::iota(offsets.begin(), offsets.end(), 0);
    add(source, offsets, vertices, std::vector<double>(vertices.size(), 1));
}

void ValueOwners::addOwnerless(size_t count) {
    for (size_t i = 0; i < count; ++i)
        points_.pushVertex({}, "");
}

void ValueOwners::exchange(const std::function<Geometry*(const Geometry& owner)>& find) {
    for (auto& owner : owners_) {
        const auto alive = owner.lock();
        const Geometry* const other = alive ? find(**alive) : nullptr;
        // An owner that is gone or has no successor leaves an empty handle in its place, since
        // points_ refers to owners by position.
        owner = other ? other->getHandle() : std::weak_ptr<Geometry* const>();
    }
}

ValueOwners::Found ValueOwners::getVariable(const std::string& name) const {
    std::vector<const Variable*> variables;
    for (const auto& owner : owners_) {
        const auto alive = owner.lock(); // when it was made anew, so is what follows it
        variables.push_back(alive ? (*alive)->getOwnVariable(name) : nullptr);
    }
    Found found{points_.interpolate(variables)};
    // A lost owner counts as one without the variable. If A has it and B hasn't, the points of B
    // and the ownerless ones are listed.
    for (size_t i = 0; found.variable && i < points_.size(); ++i)
        if (const int owner = points_.getDomainNumber(i); owner < 0 || !variables[static_cast<size_t>(owner)])
            found.otherPoints.push_back(i);
    return found;
}

} // namespace yol
