/*
 * Builds one mesh from the elements near the periodic sides and from copies of them, placed by
 * their turns, so that elements at such a side have neighbours beyond it. Strip numbers the nodes
 * near the sides and links those that coincide, directly or by a turn. Distances spreads step
 * counts along these links and through the elements, adding copies as they are reached. The
 * constructor then gives coinciding nodes one number and keeps the turn, domain and number from
 * which each element comes. If the strip has no nodes, it stops before a mesh is made.
 */
#include "Corvane/src/gradients/PeriodicCopies.h"

#include <algorithm>

namespace yol {

namespace {

using Place = SharedNodes::Place;
using Element = PeriodicCopies::Element;

// The part of the domains near their periodic sides, with its nodes numbered from one domain to the next.
class Strip {
  public:
    Strip(const std::vector<const DomainGeometry*>& meshes, const SharedNodes& shared, const PeriodicNodes& periodic)
        : shapes_(meshes), numbers_(meshes.size()) {
        NodeSteps steps(meshes.size());
        // Null domains keep an empty vector, by which the later steps leave them out.
        for (size_t i = 0; i < meshes.size(); ++i)
            if (meshes[i])
                steps[i].assign(meshes[i]->getVertices().size(), farAway);
        for (size_t i = 0; i < periodic.size(); ++i)
            if (const auto& [mesh, node] = periodic[i]; meshes[mesh])
                steps[mesh][node] = 0;
        countOn(meshes, shared, steps);
        for (uint32_t domain = 0; domain < meshes.size(); ++domain) {
            numbers_[domain].assign(steps[domain].size(), -1);
            for (uint32_t node = 0; node < steps[domain].size(); ++node)
                if (steps[domain][node] <= farthest) {
                    numbers_[domain][node] = int(nodes_.size());
                    nodes_.push_back({domain, node});
                    steps_.push_back(steps[domain][node]);
                }
            if (!meshes[domain])
                continue;
            std::vector<char> isNear(meshes[domain]->getNumElements());
            // countOn has lowered all nodes of an element that has one below `farthest` to
            // `farthest` at most, so every node of these elements has a number in the strip.
            forElementsNear(*meshes[domain], steps[domain], farthest,
                            [&](uint32_t number, std::span<const int>) { isNear[number] = 1; });
            // The flags are set by several threads, so the elements are collected afterwards, in
            // an order that doesn't depend on them.
            for (uint32_t number = 0; number < isNear.size(); ++number)
                if (isNear[number])
                    elements_.push_back({Turns::none, domain, number});
        }
        addCopies(shared, periodic);
    }

    size_t size() const { return nodes_.size(); }
    const Place& operator[](size_t node) const { return nodes_[node]; }
    const std::vector<unsigned char>& getSteps() const { return steps_; }
    const std::vector<Element>& getElements() const { return elements_; }
    Shape getShape(const Element& element) const { return shapes_(element.domain, element.number); }
    int numberOf(const Place& place) const { return numbers_[place.mesh].empty() ? -1 : find(place); }
    const std::vector<int>& getNumbers(uint32_t domain) const { return numbers_[domain]; }

    struct Same { // another node, and the turn that takes it to this one
        int node;
        uint32_t turn;
    };
    // Those of nodes that have any, by their numbers.
    std::span<const Same> getSame(size_t node) const {
        return std::span(same_).subspan(firsts_[node], firsts_[node + 1] - firsts_[node]);
    }

  private:
    int find(const Place& place) const { return numbers_[place.mesh][place.vertex]; }

    std::vector<uint32_t> countElements() const { // around each node
        std::vector<uint32_t> counts(nodes_.size());
        for (const Element& element : elements_)
            for (const int node : nodesOf(getShape(element)))
                ++counts[size_t(numbers_[element.domain][size_t(node)])];
        return counts;
    }

    // Nodes in one place have all copies in common.
    void addCopies(const SharedNodes& shared, const PeriodicNodes& periodic) {
        std::vector<std::vector<Same>> ofGroups(shared.size()), ofNodes(nodes_.size());
        for (size_t i = 0; i < periodic.size(); ++i) {
            const int own = numberOf(periodic[i]);
            // The copies of all nodes in a group are gathered for the group; only nodes that
            // belong to none fill their own list here.
            const int64_t group = shared.findGroup(periodic[i]);
            for (const auto& [node, turn] : periodic.getCopies(i))
                if (const int number = numberOf(node); number >= 0 && (group >= 0 || own >= 0))
                    (group >= 0 ? ofGroups[size_t(group)] : ofNodes[size_t(own)]).push_back({number, turn});
        }
        for (size_t group = 0; group < shared.size(); ++group)
            for (const Place& place : shared[group])
                if (const int own = numberOf(place); own >= 0) {
                    // Each node of a group gets the copies of the whole group and, without a turn,
                    // the other nodes of the group.
                    ofNodes[size_t(own)] = ofGroups[group];
                    for (const Place& other : shared[group])
                        if (const int number = numberOf(other); number >= 0 && number != own)
                            ofNodes[size_t(own)].push_back({number, Turns::none});
                }
        // Must come before the lists are joined into one array, since it removes entries from
        // them.
        leaveCrowdsApart(ofNodes);
        firsts_.push_back(0);
        for (const std::vector<Same>& ofNode : ofNodes) {
            same_.insert(same_.end(), ofNode.begin(), ofNode.end());
            firsts_.push_back(same_.size());
        }
    }

    // The slope in each element takes all others around its nodes: where thousands meet at each node of a long axis,
    // that would take minutes.
    void leaveCrowdsApart(std::vector<std::vector<Same>>& ofNodes) const {
        constexpr double crowd = 100, most = 2.5e7; // pairs of elements: a few seconds
        const std::vector<uint32_t> elements = countElements();
        std::vector<double> around(ofNodes.size());
        double pairs = 0;
        for (size_t node = 0; node < ofNodes.size(); ++node) {
            around[node] = elements[node];
            for (const Same& same : ofNodes[node])
                around[node] += elements[size_t(same.node)];
            // Nodes in the same place would each count the same pairs, so each adds only its
            // share: a third if there are two others.
            if (around[node] > crowd)
                pairs += around[node] * around[node] /
                         double(1 + std::ranges::count(ofNodes[node], Turns::none, &Same::turn));
        }
        // With 1000 elements around each of 26 places there are 2.6e7 pairs, more than `most`, and
        // all crowded nodes lose their turned copies; with 25 places there are 2.5e7, and nothing
        // changes. Links without a turn stay in any case, so that domains that touch remain
        // joined.
        for (size_t node = 0; node < ofNodes.size() && pairs > most; ++node)
            if (around[node] > crowd)
                std::erase_if(ofNodes[node], [](const Same& same) { return same.turn != Turns::none; });
    }

    NumberedShapes shapes_;
    std::vector<std::vector<int>> numbers_; // of the domains' nodes; -1 for others
    std::vector<Place> nodes_;
    std::vector<unsigned char> steps_;
    std::vector<Element> elements_;
    std::vector<Same> same_;
    std::vector<size_t> firsts_;
};

// For each copy of the strip, how far its nodes are from the sides of the flow itself.
class Distances {
  public:
    Distances(const Strip& strip, Turns& turns) : strip_(strip), turns_(turns) {
        // The strip itself comes first, unturned and with its counts complete; the copies come
        // about in passOn.
        ofCopies_.push_back(strip.getSteps());
        // Each round hands the counts reached so far to coinciding nodes before elements carry
        // them one layer on. A copy thus starts with 0 where it meets a periodic side and counts
        // into itself from there.
        for (unsigned char next = 1; next <= farthest; ++next) {
            passOn(next - 1);
            for (std::vector<unsigned char>& steps : ofCopies_)
                forElements(steps, next, [&](size_t, std::span<const int> nodes, const std::vector<int>& numbers) {
                    for (const int node : nodes)
                        lower(steps[size_t(numbers[size_t(node)])], next);
                });
        }
        passOn(farthest);
    }

    std::vector<Element> findElements() {
        std::vector<Element> found;
        for (uint32_t turn = 0; turn < ofCopies_.size(); ++turn) {
            const std::vector<Element>& elements = strip_.getElements();
            std::vector<char> isNear(elements.size());
            // The same limit as in Strip: the last round has brought all nodes of such an element
            // to `farthest` at most, so the constructor of PeriodicCopies numbers each of them.
            forElements(ofCopies_[turn], farthest, [&](size_t i, const auto&, const auto&) { isNear[i] = 1; });
            for (size_t i = 0; i < elements.size(); ++i)
                if (isNear[i])
                    found.push_back({turn, elements[i].domain, elements[i].number});
        }
        return found;
    }
    unsigned char at(uint32_t turn, size_t node) const {
        return turn < ofCopies_.size() && !ofCopies_[turn].empty() ? ofCopies_[turn][node] : farAway;
    }
    size_t countCopies() const { return ofCopies_.size(); }

  private:
    template <class F>
    void forElements(std::vector<unsigned char>& steps, unsigned char below, F use) const {
        if (steps.empty())
            return;
        const std::vector<Element>& elements = strip_.getElements();
        // `use` runs on several threads at once, so it may write only to what belongs to its
        // element, or through `lower`. Counts may be lowered while others read them, hence the
        // atomic access.
        parallelFor(elements.size(), 1 << 12, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                const std::vector<int>& numbers = strip_.getNumbers(elements[i].domain);
                const std::span<const int> nodes = nodesOf(strip_.getShape(elements[i]));
                if (std::ranges::any_of(nodes, [&](int node) {
                        return std::atomic_ref(steps[size_t(numbers[size_t(node)])]).load(std::memory_order_relaxed) <
                               below;
                    }))
                    use(i, nodes, numbers);
            }
        });
    }
    void passOn(int reached) {
        // The vector of copies may grow inside the loop, so everything goes by index: a reference
        // to one of its entries could dangle. Copies added at its end are still visited in this
        // pass.
        for (uint32_t turn = 0; turn < ofCopies_.size(); ++turn)
            for (size_t node = 0; node < strip_.size() && !ofCopies_[turn].empty(); ++node)
                if (ofCopies_[turn][node] == reached)
                    for (const auto& [other, by] : strip_.getSame(node)) {
                        // `by` takes the other node to this one, so with both turns combined it
                        // lies where this one lies in `turn`, and is just as far away.
                        const uint32_t copy = turns_.combine(turn, by);
                        if (copy >= ofCopies_.size())
                            ofCopies_.resize(copy + 1);
                        // Growing may leave gaps for turns that no node has reached; they stay
                        // empty and are skipped.
                        if (ofCopies_[copy].empty())
                            ofCopies_[copy].assign(strip_.size(), farAway);
                        lower(ofCopies_[copy][size_t(other)], static_cast<unsigned char>(reached));
                    }
    }

    const Strip& strip_;
    Turns& turns_;
    std::vector<std::vector<unsigned char>> ofCopies_; // by their turns
};

} // namespace

PeriodicCopies::PeriodicCopies(const std::vector<const DomainGeometry*>& meshes, const SharedNodes& shared,
                               const PeriodicNodes& periodic)
    : turns_(periodic.getTurns()) {
    const Strip strip(meshes, shared, periodic);
    if (strip.size() == 0)
        return;
    Distances distances(strip, turns_);
    elements_ = distances.findElements();
    // Brings elements of one type together while those of a type stay in the order of their turns.
    // addElements below goes by this order, so `elements_` mustn't be rearranged later.
    std::ranges::stable_sort(elements_, {}, [&](const Element& each) { return strip.getShape(each).getType(); });
    mesh_ = std::make_unique<DomainGeometry>();
    mesh_->setName(meshes[strip[0].mesh]->getName() + " and copies"); // told from those of other cases

    std::vector<std::vector<int>> numbers(distances.countCopies()); // of the strip's nodes in this mesh
    for (uint32_t turn = 0; turn < numbers.size(); ++turn) {
        numbers[turn].assign(strip.size(), -1);
        for (size_t node = 0; node < strip.size(); ++node) {
            const unsigned char steps = distances.at(turn, node);
            if (steps > farthest)
                continue;
            int& number = numbers[turn][node];
            // A node in the same place may have a number already, from an earlier copy or from
            // earlier in this one; sharing it joins the copies there. Later copies have no numbers
            // yet, and `copy` may even lie past the end, so it is compared with `turn` before it
            // is used.
            for (const auto& [other, by] : strip.getSame(node))
                if (const uint32_t copy = turns_.combine(turn, by); number < 0 && copy <= turn)
                    number = numbers[copy][size_t(other)];
            if (number < 0) {
                number = int(mesh_->getVertices().size());
                const Triplet& place = meshes[strip[node].mesh]->getVertices()[strip[node].vertex];
                mesh_->getVertices().push_back(turn == Turns::none ? place
                                                                   : Triplet(turns_[turn].place(TripletD(place))));
                // Elements beyond these nodes are left out, so what surrounds them may be
                // incomplete. They are noted only along with a new number, so that none is listed
                // twice.
                if (steps == farthest)
                    openNodes_.push_back(number);
            }
            // Only nodes of the domains themselves, not of turned copies. Several that coincide
            // may have the same number here.
            if (turn == Turns::none && steps <= nearest)
                near_.push_back({strip[node], number});
        }
    }
    addElements(
        elements_.size(), [&](size_t i) { return strip.getShape(elements_[i]); },
        [&](size_t i, int node) {
            // Leads from the domain's node to the strip's and on to the one in this copy. Neither
            // is -1, as findElements takes only elements whose nodes are all within `farthest`.
            const auto& [turn, domain, number] = elements_[i];
            return numbers[turn][size_t(strip.getNumbers(domain)[size_t(node)])];
        });
}

} // namespace yol
