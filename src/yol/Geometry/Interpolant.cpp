/*
 * Evaluates variables at target points from values stored on one or several source domains.
 * interpolate lines the variables up with domains_, fill asks findSource for a raw view of their
 * floats, and the subclass's gather writes the output, with UNDEFINED where data is lacking. Some
 * subclasses copy one source value per point, others sum node values with weights.
 * HybridInterpolant keeps its points in flat arrays bounded by offsets_, so points are pushed in
 * their final order, and a correction in changes_ attaches to the point pushed last.
 */
#include "Interpolant.h"

#include "yol/DataHandling/SetNames.h"
#include "yol/Geometry/ElementInterpolant.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {
namespace {

constexpr size_t grain = 1 << 14;

// Sums weighted node values. Undefined as soon as a node with a weight is.
template <int components>
class Sum {
  public:
    // A zero weight returns before the node is looked at, so an undefined or out-of-range node
    // without influence can't spoil the sum. The stride is counted in floats.
    void add(const float* data, size_t stride, size_t size, int node, double weight) {
        if (weight == 0 || !defined_)
            return;
        // A negative node number becomes huge in the cast, so this one test catches it too, as
        // well as a source without values.
        if (static_cast<size_t>(node) >= size) {
            defined_ = false;
            return;
        }
        weight_ += weight;
        const float* const value = data + static_cast<size_t>(node) * stride;
        for (int c = 0; c < components; ++c) {
            // One undefined component makes the whole result undefined, so a vector is never
            // written half valid.
            defined_ &= isDefined(value[c]);
            sum_[c] += weight * value[c];
        }
    }
    // Weights miss 1 by their rounding, and a constant would no longer be one.
    void write(float* out) const {
        // Three weights of 0.333333 sum to 0.999999, and dividing by that brings a constant 5 back
        // to 5. Sums further from 1 are taken as intended and left alone, which also avoids a
        // division by zero.
        const double scale = std::abs(weight_ - 1) < 1e-5 ? 1 / weight_ : 1;
        for (int c = 0; c < components; ++c)
            out[c] = defined_ ? static_cast<float>(sum_[c] * scale) : UNDEFINED;
    }
    double getWeight() const { return weight_; }
    // Adds the sum unscaled, because the weights of a correction add up to 0 and not to 1. An
    // undefined correction leaves the value as it was, and an undefined value stays undefined.
    void addTo(float* value) const {
        for (int c = 0; defined_ && c < components; ++c)
            if (isDefined(value[c]))
                value[c] += static_cast<float>(sum_[c]);
    }

  private:
    double sum_[components] = {};
    double weight_ = 0;
    bool defined_ = true;
};

// Calls fn with the number of components as a constant, so that the loops over them vanish.
template <class F>
void withComponents(int components, F fn) {
    // Only 1 and 3 are supported: whatever isn't 1 is handled as 3.
    if (components == 1)
        fn(std::integral_constant<int, 1>());
    else
        fn(std::integral_constant<int, 3>());
}

void fillUndefined(float* out, size_t count) {
    std::fill_n(out, count, UNDEFINED);
}

// One value for each point, taken as it is from the only source.
template <class Source, class Index>
void copyValues(const Source& source, int components, size_t count, Index index, float* out) {
    withComponents(components, [&](auto n) {
        parallelFor(count, grain, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                // An index at or beyond the source's size yields UNDEFINED. Callers rely on this
                // for negative numbers, which the cast makes huge, and for SIZE_MAX as a mark for
                // "no source".
                const size_t k = index(i);
                for (int c = 0; c < n; ++c)
                    out[i * n + c] = k < source.size ? source.data[k * source.stride + c] : UNDEFINED;
            }
        });
    });
}

} // namespace

// ------------------------------------------------------------------------------------------- HybridInterpolantData

HybridInterpolantData& HybridInterpolantData::operator+=(const HybridInterpolantData& other) {
    // Keeps each node once by adding up the weights of shared ones: nodes {4, 7} with {0.5, 0.5}
    // plus {7, 9} with {0.25, 0.75} give {4, 7, 9} with {0.5, 0.75, 0.75}. The search is linear,
    // which suits the few nodes of a point.
    for (size_t i = 0; i < other.nodes.size(); ++i) {
        const auto known = std::find(nodes.begin(), nodes.end(), other.nodes[i]);
        if (known != nodes.end()) {
            weights[static_cast<size_t>(known - nodes.begin())] += other.weights[i];
        } else {
            nodes.push_back(other.nodes[i]);
            weights.push_back(other.weights[i]);
        }
    }
    return *this;
}

HybridInterpolantData HybridInterpolantData::operator*(float weight) const {
    HybridInterpolantData product = *this;
    for (float& w : product.weights)
        w *= weight;
    return product;
}

// Weights {0.5, 0.75, 0.75} sum to 2 and become {0.25, 0.375, 0.375}. Empty data and weights that
// cancel to 0 are left unchanged, since there is nothing to divide by.
void HybridInterpolantData::normalise() {
    double sum = 0;
    for (const float w : weights)
        sum += w;
    if (sum != 0)
        for (float& w : weights)
            w = static_cast<float>(w / sum);
}

// ----------------------------------------------------------------------------------------------------- Interpolant

void Interpolant::changeMeshes(const Rename& rename) {
    // Renames in place, so the position of a domain, by which points refer to it, remains valid.
    std::ranges::transform(domains_, domains_.begin(), rename);
}

std::vector<const Variable*> Interpolant::inDomainOrder(const std::vector<const Variable*>& variables) const {
    // With as many variables as domains, the list is taken to be in domain order already, null
    // entries included, and no names are compared.
    if (variables.size() == domains_.size())
        return variables;
    // Domains without a variable stay null and variables of other domains are dropped: for domains
    // {A, B, C}, variables of C and A give {A, null, C}. If two belong to the same domain, the
    // later one wins.
    std::vector<const Variable*> ordered(domains_.size());
    for (const Variable* variable : variables)
        if (variable)
            for (size_t d = 0; d < domains_.size(); ++d)
                if (domains_[d] == variable->getDomain())
                    ordered[d] = variable;
    return ordered;
}

// The result points into the variable's own memory, so the variable must stay alive and unchanged
// while the Source is in use.
Interpolant::Source Interpolant::getList(const Variable& variable, const Variable::Description& which) {
    // A type that still resolves to Current stands for no actual values, so the source stays
    // empty.
    if (variable.resolve(which.type) == VarType::Current)
        return {};
    if (variable.isVector()) {
        const TripletYOLVector& list = static_cast<const VectorVariable&>(variable).getTripletValues(which);
        // Relies on a Triplet being exactly three adjacent floats, hence the stride of 3. Scalars
        // bring their own stride, as their list needn't be contiguous.
        return {reinterpret_cast<const float*>(list.data()), 3, list.size()};
    }
    const FloatYOLVector& list = static_cast<const ScalarVariable&>(variable).getFloatValues(which);
    return {list.data(), list.stride(), list.size()};
}

// The default needs no buffer. The last parameter is for subclasses that must first assemble their
// values; they fill it and return a view of it.
Interpolant::Source Interpolant::findSource(const Variable& variable, VarType type, std::vector<float>&) const {
    return getList(variable, {type});
}

void Interpolant::fill(const std::vector<const Variable*>& variables, VarType type, int components, float* out) const {
    // Sources may point into these buffers, so they have to live until gather has finished.
    std::vector<std::vector<float>> memory(variables.size());
    std::vector<Source> sources(variables.size());
    // A null variable, or a scalar where vectors are wanted and vice versa, leaves an empty source
    // for that domain instead of failing.
    for (size_t d = 0; d < variables.size(); ++d)
        if (variables[d] && variables[d]->isVector() == (components == 3))
            sources[d] = findSource(*variables[d], type, memory[d]);
    // Besides saving work, this guarantees gather at least one source, so implementations may use
    // sources[0] unchecked. With no domains the list is empty and the test holds as well.
    if (std::none_of(sources.begin(), sources.end(), [](const Source& s) { return s.size > 0; }))
        fillUndefined(out, size() * static_cast<size_t>(components));
    else
        gather(sources, components, out);
}

void Interpolant::interpolate(const std::vector<const Variable*>& perDomain, VarType type,
                              FloatYOLVectorConcrete& out) const {
    // The size must be set before data() is taken, since fill writes through the raw pointer and
    // can't grow the vector.
    out.resize(size());
    fill(inDomainOrder(perDomain), type, 1, out.data());
}

void Interpolant::interpolate(const std::vector<const Variable*>& perDomain, VarType type,
                              TripletYOLVector& out) const {
    out.resize(size());
    fill(inDomainOrder(perDomain), type, 3, reinterpret_cast<float*>(out.data()));
}

// Builds one new variable with the values of several types. The first non-null variable decides
// its kind, name and timestep; without any the result is null.
std::unique_ptr<Variable> Interpolant::interpolate(const std::vector<const Variable*>& perDomain) const {
    const Variable* first = nullptr;
    std::set<VarType> types;
    for (const Variable* variable : perDomain) {
        if (!variable)
            continue;
        const std::set<VarType> own = variable->getAllTypes(VarLocation(13));
        if (!first) {
            first = variable;
            types = own;
        } else {
            // Keeps just the types that all the variables have, because a type missing in one
            // domain would leave holes in the result.
            std::erase_if(types, [&](VarType type) { return !own.contains(type); });
        }
    }
    if (!first)
        return nullptr;
    // Without a common type, one is still tried: what the first variable's current type resolves
    // to, or Conservative if it doesn't resolve. Thus types is never empty below, which
    // *types.begin() depends on.
    if (types.empty())
        types.insert(first->resolve(VarType::Current) == VarType::Current ? VarType::Conservative
                                                                          : first->resolve(VarType::Current));

    // The location follows from the kind of interpolant, not from the input: values read at
    // vertices may well end up on faces.
    const VarLocation location = name_ == ElementInterpolant::name ? VarLocation::Element
                                 : isForFaces()                    ? VarLocation::Face
                                                                   : VarLocation::Vertex;
    std::unique_ptr<Variable> result;
    if (first->isVector())
        result = std::make_unique<VectorVariable>(VarType::Current, location);
    else
        result = std::make_unique<ScalarVariable>(VarType::Current, location);
    for (const VarType type : types) {
        if (first->isVector()) {
            TripletYOLVector values;
            interpolate(perDomain, type, values);
            static_cast<VectorVariable&>(*result).setTripletValues(std::move(values), {type, location});
        } else {
            FloatYOLVectorConcrete values;
            interpolate(perDomain, type, values);
            static_cast<ScalarVariable&>(*result).setFloatValues(std::move(values), {type, location});
        }
    }
    result->setName(first->getName());
    result->setTimestep(first->getTimestep());
    // The first variable's global type may have been dropped from the common types; selecting it
    // then would refer to values that were not set.
    result->setGlobalType(types.contains(first->getGlobalType()) ? first->getGlobalType() : *types.begin());
    return result;
}

std::vector<int> Interpolant::getNodesOf(int domain) const {
    std::vector<int> nodes;
    listNodesOf(domain, nodes);
    // unique only removes neighbours that are equal, so the nodes have to be sorted first. Callers
    // get an ascending list without duplicates.
    std::ranges::sort(nodes);
    nodes.erase(std::ranges::unique(nodes).begin(), nodes.end());
    return nodes;
}

// ----------------------------------------------------------------------------------------------- VertexInterpolant

void VertexInterpolant::gather(const std::vector<Source>& sources, int components, float* out) const {
    // A vertex interpolant draws on a single domain, so sources[0] is the whole input.
    copyValues(
        sources[0], components, nodes_.size(), [&](size_t i) { return static_cast<size_t>(nodes_[i]); }, out);
}

void VertexInterpolant::listNodesOf(int, std::vector<int>& nodes) const {
    nodes.assign(nodes_.begin(), nodes_.end());
}

void VertexInterpolant::getInternalData(size_t point, HybridInterpolantData& data, std::string& domain) const {
    data = {{nodes_[point]}, {1.0f}};
    domain = domains_[0];
}

// ------------------------------------------------------------------------------------------------- EdgeInterpolant

void EdgeInterpolant::gather(const std::vector<Source>& sources, int components, float* out) const {
    const Source& s = sources[0];
    withComponents(components, [&](auto n) {
        parallelFor(entries_.size(), grain, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                const Entry& e = entries_[i];
                Sum<n> sum;
                // The share belongs to the second node: 0.25 gives 0.75 of the first plus 0.25 of
                // the second. At 0 or 1 one weight vanishes, and an undefined value at that end
                // does no harm.
                sum.add(s.data, s.stride, s.size, e.first, 1 - double(e.share));
                sum.add(s.data, s.stride, s.size, e.second, e.share);
                sum.write(out + i * n);
            }
        });
    });
}

void EdgeInterpolant::listNodesOf(int, std::vector<int>& nodes) const {
    for (const Entry& entry : entries_)
        nodes.insert(nodes.end(), {entry.first, entry.second});
}

void EdgeInterpolant::getInternalData(size_t point, HybridInterpolantData& data, std::string& domain) const {
    const Entry& e = entries_[point];
    data = {{e.first, e.second}, {1 - e.share, e.share}};
    domain = domains_[0];
}

// ----------------------------------------------------------------------------------------------- HybridInterpolant

HybridInterpolant::HybridInterpolant(std::string name, const std::string& domain) : Interpolant(std::move(name)) {
    // Without a name the list starts empty, and domains get their numbers as points are pushed.
    if (!domain.empty())
        domains_.push_back(domain);
}

// A domain's number is its position in domains_. Unknown names are appended, so numbers given out
// earlier stay valid until dropUnusedDomains.
int HybridInterpolant::getNumberOf(const std::string& domain) {
    const auto known = std::ranges::find(domains_, domain);
    const int number = static_cast<int>(known - domains_.begin());
    if (known == domains_.end())
        domains_.push_back(domain);
    return number;
}

void HybridInterpolant::pushVertex(const HybridInterpolantData& data, const std::string& domain) {
    // A point without nodes still takes its place, with domain -1, so that later points keep their
    // index; gather makes it UNDEFINED. Its domain name isn't registered.
    const int number = data.nodes.empty() ? -1 : getNumberOf(domain);
    for (size_t i = 0; i < data.nodes.size(); ++i) {
        nodes_.push_back(data.nodes[i]);
        weights_.push_back(data.weights[i]);
    }
    // Marks the end of this point and the start of the next: points with 3, 0 and 4 nodes give
    // offsets 0, 3, 3, 7. There is always one offset more than points.
    offsets_.push_back(nodes_.size());
    entryDomains_.push_back(number);
}

void HybridInterpolant::pushMixture(const Interpolant& source, std::span<const int> points,
                                    std::span<const double> weights) {
    HybridInterpolantData data, part;
    std::string domain, partDomain;
    for (size_t i = 0; i < points.size(); ++i) {
        source.getInternalData(static_cast<size_t>(points[i]), part, partDomain);
        // A point can refer to the nodes of one domain only. The first named one is chosen, and
        // parts from others are left out.
        if (domain.empty())
            domain = partDomain;
        if (partDomain == domain)
            data += part * static_cast<float>(weights[i]);
    }
    // Makes up for parts left out: of weights 0.5, 0.3 and 0.2 with the second in another domain,
    // 0.5 and 0.2 remain and are scaled to about 0.714 and 0.286.
    data.normalise();
    pushVertex(data, domain);
}

void HybridInterpolant::pushPoint(const HybridInterpolant& source, size_t point) {
    HybridInterpolantData data;
    std::string domain;
    source.getInternalData(point, data, domain);
    // The point has to be pushed before its change, because addChange attaches to the last point.
    pushVertex(data, domain);
    // The binary search needs source.changes_ sorted by point.
    const auto change = std::ranges::lower_bound(source.changes_, point, {}, &Change::point);
    if (change != source.changes_.end() && change->point == point)
        addChange(change->data, source.domains_[static_cast<size_t>(change->domain)]);
}

// The data must hold at least one node, as gather uses the first to balance the weights. Adding
// changes right after their points keeps changes_ sorted.
void HybridInterpolant::addChange(HybridInterpolantData data, const std::string& domain) {
    changes_.push_back({size() - 1, getNumberOf(domain), std::move(data)});
}

// Gives the points listed in missing the data of others, whose point k replaces missing[k]. The
// list must be ascending, others must have as many points as it has entries, and the replaced
// points must have no nodes here, since the new offsets add up both sets of nodes.
void HybridInterpolant::fillIn(const std::vector<size_t>& missing, const HybridInterpolant& others) {
    std::vector<int> numbers;
    for (const std::string& domain : others.domains_)
        numbers.push_back(getNumberOf(domain));
    HybridInterpolant whole;
    whole.offsets_.resize(offsets_.size());
    whole.entryDomains_.resize(size());
    whole.nodes_.resize(nodes_.size() + others.nodes_.size());
    whole.weights_.resize(whole.nodes_.size());
    parallelFor(size(), grain, [&](size_t begin, size_t end) {
        // Each chunk finds for itself how many missing points lie before it, so chunks don't
        // depend on one another.
        auto next = static_cast<size_t>(std::ranges::lower_bound(missing, begin) - missing.begin());
        for (size_t i = begin; i < end; ++i) {
            const bool isMissing = next < missing.size() && missing[next] == i;
            const HybridInterpolant& from = isMissing ? others : *this;
            // Own nodes before i plus inserted nodes before i. With own offsets {0, 2, 2, 5},
            // point 1 missing and three nodes in others, the points start at 0, 2 and 5 and the
            // last ends at 8.
            const size_t point = isMissing ? next : i, to = offsets_[i] + others.offsets_[next];
            const size_t first = from.offsets_[point], count = from.offsets_[point + 1] - first;
            std::copy_n(from.nodes_.data() + first, count, whole.nodes_.data() + to);
            std::copy_n(from.weights_.data() + first, count, whole.weights_.data() + to);
            whole.offsets_[i + 1] = to + count;
            const int domain = from.entryDomains_[point];
            whole.entryDomains_[i] = isMissing && domain >= 0 ? numbers[static_cast<size_t>(domain)] : domain;
            next += isMissing;
        }
    });
    // Swapped only now, because the loop reads the old arrays throughout.
    offsets_.swap(whole.offsets_);
    nodes_.swap(whole.nodes_);
    weights_.swap(whole.weights_);
    entryDomains_.swap(whole.entryDomains_);
    for (const Change& change : others.changes_)
        changes_.push_back({missing[change.point], numbers[static_cast<size_t>(change.domain)], change.data});
    // The appended changes may belong before existing ones, and pushPoint searches by point.
    std::ranges::sort(changes_, {}, &Change::point);
}

void HybridInterpolant::dropUnusedDomains() {
    std::vector<char> isUsed(domains_.size());
    for (const int domain : entryDomains_)
        if (domain >= 0)
            isUsed[static_cast<size_t>(domain)] = 1;
    // A correction can come from a domain that no point uses itself, so it has to count too.
    for (const Change& change : changes_)
        isUsed[static_cast<size_t>(change.domain)] = 1;
    if (std::ranges::all_of(isUsed, std::identity()))
        return;
    // Emptying the list lets getNumberOf number the remaining domains afresh in their old order:
    // if B of {A, B, C} is unused, A stays 0 and C goes from 2 to 1.
    const std::vector<std::string> all = std::exchange(domains_, {});
    std::vector<int> numbers(all.size(), -1);
    for (size_t i = 0; i < all.size(); ++i)
        if (isUsed[i])
            numbers[i] = getNumberOf(all[i]);
    for (int& domain : entryDomains_)
        if (domain >= 0)
            domain = numbers[static_cast<size_t>(domain)];
    for (Change& change : changes_)
        change.domain = numbers[static_cast<size_t>(change.domain)];
}

size_t HybridInterpolant::size() const {
    return entryDomains_.size();
}

void HybridInterpolant::gather(const std::vector<Source>& sources, int components, float* out) const {
    withComponents(components, [&](auto n) {
        parallelFor(size(), grain, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                const int domain = entryDomains_[i];
                // The test for -1 must come first, as the number is an index into sources.
                if (domain < 0 || sources[static_cast<size_t>(domain)].size == 0) {
                    fillUndefined(out + i * n, n);
                    continue;
                }
                const Source& s = sources[static_cast<size_t>(domain)];
                Sum<n> sum;
                for (size_t k = offsets_[i]; k < offsets_[i + 1]; ++k)
                    sum.add(s.data, s.stride, s.size, nodes_[k], weights_[k]);
                sum.write(out + i * n);
            }
        });
        // A second pass, because corrections are added to values the first has written. A change
        // may draw on another domain than its point does.
        parallelFor(changes_.size(), grain, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                const Change& change = changes_[i];
                const Source& s = sources[static_cast<size_t>(change.domain)];
                Sum<n> sum;
                for (size_t k = 0; k < change.data.nodes.size(); ++k)
                    sum.add(s.data, s.stride, s.size, change.data.nodes[k], change.data.weights[k]);
                // Weights 0.2 and 0.1 sum to 0.3, so the first node gets another -0.3. Values 5
                // and 5 then add 1 + 0.5 - 1.5 = 0, while 5 and 8 add 0.3.
                sum.add(s.data, s.stride, s.size, change.data.nodes.front(), -sum.getWeight()); // a constant stays one
                sum.addTo(out + change.point * n);
            }
        });
    });
}

void HybridInterpolant::listNodesOf(int domain, std::vector<int>& nodes) const {
    for (size_t i = 0; i < size(); ++i)
        if (entryDomains_[i] == domain)
            nodes.insert(nodes.end(), nodes_.begin() + offsets_[i], nodes_.begin() + offsets_[i + 1]);
    // Corrections read nodes as well, so a list without them would be incomplete for whoever
    // supplies the values.
    for (const Change& change : changes_)
        if (change.domain == domain)
            nodes.insert(nodes.end(), change.data.nodes.begin(), change.data.nodes.end());
}

// Gives the plain weights without any change; pushPoint therefore copies that separately.
void HybridInterpolant::getInternalData(size_t point, HybridInterpolantData& data) const {
    const size_t begin = offsets_[point], end = offsets_[point + 1];
    data.nodes.assign(nodes_.begin() + begin, nodes_.begin() + end);
    data.weights.assign(weights_.begin() + begin, weights_.begin() + end);
}

void HybridInterpolant::getInternalData(size_t point, HybridInterpolantData& data, std::string& domain) const {
    getInternalData(point, data);
    const int number = entryDomains_[point];
    // An empty name marks a point without nodes; pushMixture then goes on looking for a domain.
    domain = number < 0 ? std::string() : domains_[static_cast<size_t>(number)];
}

void GeneralInterpolant::pushVertex(const Shape& element, const std::vector<float>& weights) {
    HybridInterpolantData data;
    // A null element yields a point without nodes, and thus an undefined value. The interpolant
    // must have a domain in either case.
    if (element) {
        const int* const nodes = element.getVertices();
        // Takes no more nodes than there are weights: four weights on a triangle use the first
        // three, and the rest are ignored.
        data.nodes.assign(nodes, nodes + std::min(weights.size(), static_cast<size_t>(element.getNumVertices())));
        data.weights.assign(weights.begin(), weights.begin() + static_cast<long>(data.nodes.size()));
    }
    HybridInterpolant::pushVertex(data, domains_[0]);
}

// ---------------------------------------------------------------------------------------------- ElementInterpolant

Interpolant::Source ElementInterpolant::findSource(const Variable& variable, VarType type, std::vector<float>&) const {
    // Asks for values at elements, since elements_ holds element numbers that would mean nothing
    // in a list of vertex values.
    return getList(variable, {type, VarLocation::Element});
}

void ElementInterpolant::gather(const std::vector<Source>& sources, int components, float* out) const {
    copyValues(
        sources[0], components, elements_.size(), [&](size_t i) { return static_cast<size_t>(elements_[i]); }, out);
}

void ElementInterpolant::getInternalData(size_t, HybridInterpolantData& data, std::string& domain) const {
    data = {}; // elements, not nodes
    domain = domains_[0];
}

// ---------------------------------------------------------------------------------------- ElementToFaceInterpolant

size_t ElementToFaceInterpolant::size() const {
    size_t count = 0;
    for (const auto& [name, entries] : faceSets_)
        count += entries.size();
    return count;
}

void ElementToFaceInterpolant::pushFace(const std::string& faceSet, int set, int element) {
    // Compares with the last face set only, so the faces of a set must be pushed in one run.
    // Coming back to an earlier set would open a second group that getFaceSetData doesn't reach.
    if (faceSets_.empty() || faceSets_.back().first != faceSet)
        faceSets_.emplace_back(faceSet, std::vector<Entry>());
    faceSets_.back().second.push_back({set, element});
}

// Turns numbers within a set into positions in one list of elements: counts {10, 4, 6} give
// offsets {0, 10, 14}, so element 3 of set 2 is at 17. Without this call no face finds its
// element.
void ElementToFaceInterpolant::setElementCounts(const std::vector<size_t>& counts) {
    offsets_.clear();
    size_t offset = 0;
    for (const size_t count : counts) {
        offsets_.push_back(offset);
        offset += count;
    }
}

const std::vector<ElementToFaceInterpolant::Entry>&
ElementToFaceInterpolant::getFaceSetData(const std::string& faceSet) const {
    static const std::vector<Entry> none;
    for (const auto& [name, entries] : faceSets_)
        if (name == faceSet)
            return entries;
    return none;
}

size_t ElementToFaceInterpolant::indexOf(const Entry& entry) const {
    const auto set = static_cast<size_t>(entry.set);
    // An unknown set gives SIZE_MAX, which copyValues turns into UNDEFINED.
    return entry.set >= 0 && set < offsets_.size() ? offsets_[set] + static_cast<size_t>(entry.element) : SIZE_MAX;
}

Interpolant::Source ElementToFaceInterpolant::findSource(const Variable& variable, VarType type,
                                                         std::vector<float>&) const {
    return getList(variable, {type, VarLocation::Element});
}

void ElementToFaceInterpolant::gather(const std::vector<Source>& sources, int components, float* out) const {
    for (const auto& [name, entries] : faceSets_) {
        copyValues(
            sources[0], components, entries.size(), [&](size_t i) { return indexOf(entries[i]); }, out);
        // Moves on by the floats just written, so the face sets follow one another in the order
        // they were pushed.
        out += entries.size() * static_cast<size_t>(components);
    }
}

void ElementToFaceInterpolant::getInternalData(size_t, HybridInterpolantData& data, std::string& domain) const {
    data = {}; // elements, not nodes
    domain = domains_[0];
}

// ------------------------------------------------------------------------------------------- FaceToFaceInterpolant

size_t FaceToFaceInterpolant::size() const {
    size_t count = 0;
    for (const auto& [name, entries] : faceSets_)
        count += entries.size();
    return count;
}

void FaceToFaceInterpolant::changeMeshes(const Rename& rename) {
    Interpolant::changeMeshes(rename);
    boundary_ = rename(boundary_);
    const auto change = [&](const std::string& set) { // "/…/BOUNDARY:Inlet:TRI", or "TRI"
        const size_t end = set.rfind(':');
        return end == std::string::npos ? set : rename(set.substr(0, end)) + set.substr(end);
    };
    // order_ and the keys of faceSets_ must change alike, because findSource looks up each ordered
    // name with at(), which throws for a missing one.
    std::ranges::transform(order_, order_.begin(), change);
    // Keys of a map can't be altered in place, so it is rebuilt. The new names must stay distinct,
    // or one set would replace another.
    std::map<std::string, std::vector<Entry>> renamed;
    for (auto& [set, entries] : faceSets_)
        renamed[change(set)] = std::move(entries);
    faceSets_ = std::move(renamed);
}

// Fixes the order of the face sets before faces arrive, and gives even empty sets a place. Names
// are appended to order_ without a check, so a set must not be registered already. Missing or
// negative counts reserve nothing.
void FaceToFaceInterpolant::reserve(const std::vector<std::string>& faceSets, const std::vector<int>& counts) {
    for (size_t i = 0; i < faceSets.size(); ++i) {
        faceSets_[faceSets[i]].reserve(i < counts.size() ? static_cast<size_t>(std::max(counts[i], 0)) : 0);
        order_.push_back(faceSets[i]);
    }
}

void FaceToFaceInterpolant::pushFace(const std::string& faceSet, int set, int element, int face) {
    const auto [place, isNew] = faceSets_.try_emplace(faceSet);
    // The map sorts by name, so order_ records the sequence in which sets first appeared, and that
    // decides the order of the output.
    if (isNew)
        order_.push_back(faceSet);
    place->second.push_back({set, element, face});
}

const std::vector<FaceToFaceInterpolant::Entry>&
FaceToFaceInterpolant::getFaceSetData(const std::string& faceSet) const {
    static const std::vector<Entry> none;
    // Tries the name as given, then the one faceSetName forms with the boundary.
    for (const std::string& name : {faceSet, faceSetName(boundary_, faceSet)})
        if (const auto found = faceSets_.find(name); found != faceSets_.end())
            return found->second;
    return none;
}

// A domain keeps the values of a boundary's faces by face set. They are put end to end in the order of the region.
Interpolant::Source FaceToFaceInterpolant::findSource(const Variable& variable, VarType type,
                                                      std::vector<float>& memory) const {
    const size_t components = variable.isVector() ? 3 : 1;
    bool any = false;
    for (const std::string& name : order_) {
        const size_t count = faceSets_.at(name).size(), begin = memory.size();
        // Filling with UNDEFINED keeps the place of a set without usable values: if the first of
        // two sets with 3 and 2 faces has none, the last two values still land on faces 3 and 4.
        memory.resize(begin + count * components, UNDEFINED);
        if (variable.isVector()) {
            const TripletYOLVector& list = static_cast<const VectorVariable&>(variable).getFaceValues(name, type);
            // A list of another length can't be matched to the faces, so it counts as absent.
            if (list.size() == count && count > 0) {
                std::memcpy(memory.data() + begin, list.data(), count * sizeof(Triplet));
                any = true;
            }
        } else {
            const FloatYOLVector& list = static_cast<const ScalarVariable&>(variable).getFaceValues(name, type);
            if (list.size() == count && count > 0) {
                // Copied one by one, as a scalar list may have a stride.
                for (size_t i = 0; i < count; ++i)
                    memory[begin + i] = list[i];
                any = true;
            }
        }
    }
    // The pointer is taken after the last resize, which could have moved the buffer. Without any
    // values an empty source is returned, so that fill can skip gather.
    return any ? Source{memory.data(), components, memory.size() / components} : Source{};
}

void FaceToFaceInterpolant::gather(const std::vector<Source>& sources, int components, float* out) const {
    // findSource has already put the values in output order, so point i simply takes value i.
    copyValues(
        sources[0], components, size(), [](size_t i) { return i; }, out);
}

void FaceToFaceInterpolant::getInternalData(size_t, HybridInterpolantData& data, std::string& domain) const {
    data = {}; // faces, not nodes
    domain = domains_[0];
}

} // namespace yol
