/*
 * Finds points that lie in the same place on several parts of a location, and corrects totals so
 * that each such place counts once. Each part lists its points whose nodes lie in joints, with a
 * hash of these nodes; sorting brings equal hashes together, and they are then paired. The
 * correction takes away what the parts added for these points and adds one joined value for each
 * place. Joints are kept between calls. Without a finder from setJoinedDomainsFinder nothing is
 * joined.
 */
#include "yol/GeomDataAccess/JoinedPoints.h"

#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Expressions/ExpressionScope.h"
#include "yol/GeomDataAccess/VariableSources.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/VariableData/PlaceQuantities.h"
#include "yol/ZAQCore/ObjectNames.h"

#include <tbb/parallel_sort.h>

#include <deque>
#include <map>
#include <optional>
#include <typeinfo>

namespace yol {

namespace {

JoinedDomains (*findJoinedDomains)(const std::string& domain) = nullptr;

using Place = SharedVertices::Place;
using Pair = SharedVertices::Pair;

// A point of the location all of whose nodes lie in joints.
struct Entry {
    // The comparison goes through the members in this order. Sorting must put equal hashes next to
    // each other, and within them the entries of one mesh, on which findJoinedPoints and
    // joinPoints rely.
    uint64_t joined; // its nodes, the same on all sides
    uint64_t own;    // its nodes in its own mesh
    Place place;     // part and point
    float between;   // where it lies between the nodes
    auto operator<=>(const Entry&) const = default;
};

// The result depends on the order of the numbers, so what should agree on all sides has to be
// sorted before it is hashed.
uint64_t hash(uint64_t seed, uint64_t number) {
    seed = (seed ^ number) * 0x9e3779b97f4a7c15u;
    return seed ^ seed >> 32;
}

// Lists the points of one part that lie in joints.
class JointOfPart {
  public:
    JointOfPart(const SharedVertices& shared, uint32_t part) : shared_(shared), part_(part) {}

    using Numbers = std::map<std::string, uint32_t>; // of the meshes, by their paths

    // With an interpolant, the points lie between nodes of other domains. Without one, the
    // geometry can be a mesh itself, found by its name, and its points are its nodes.
    void add(const Geometry& geometry, const Numbers& meshes) {
        if (const Interpolant* way = geometry.getInterpolant())
            addPointsOf(*way, meshes);
        else if (const auto mesh = findMesh(geometry.getName(), meshes))
            for (const int node : shared_.getVertices(mesh->number)) {
                // The point is the node itself, so it has the full share.
                nodes_ = {{node, 1.f}};
                add(*mesh, size_t(node));
            }
    }

    std::vector<Entry> entries;

  private:
    struct Mesh {
        uint32_t number;
        int copy; // moved copies of domains meet as these do
    };
    // Nothing for one without joints.
    std::optional<Mesh> findMesh(const std::string& domain, const Numbers& meshes) const {
        using Copies = SupplementaryGeometryUtilities;
        // A copy is looked up by the path of its master, whose nodes it shares. Its own number is
        // kept apart to tell copies from each other.
        const auto mesh = meshes.find(Copies::getMasterGeometryPathForSupplementaryGeometryPath(domain));
        if (mesh == meshes.end() || shared_.getVertices(mesh->second).empty())
            return {};
        return Mesh{mesh->second, Copies::getInstance(domain)};
    }

    void addPointsOf(const Interpolant& way, const Numbers& meshes) {
        // Indexed by the interpolant's domain numbers, so domains without joints need their empty
        // entry too.
        std::vector<std::optional<Mesh>> ofDomains;
        for (const std::string& domain : way.getDomains())
            ofDomains.push_back(findMesh(domain, meshes));
        if (std::ranges::none_of(ofDomains, [](const auto& mesh) { return mesh.has_value(); }))
            return;
        // findNodes fills nodes_ with the nodes and shares of one point, which add then turns into
        // an entry. Points with a negative domain number are left out.
        const auto forPoints = [&](auto findNodes) {
            for (size_t i = 0; i < way.size(); ++i)
                if (const int domain = way.getDomainNumber(i); domain >= 0 && ofDomains[size_t(domain)]) {
                    nodes_.clear();
                    findNodes(i);
                    add(*ofDomains[size_t(domain)], i);
                }
        };
        if (const auto* nodes = dynamic_cast<const VertexInterpolant*>(&way))
            forPoints([&](size_t i) { nodes_.emplace_back(nodes->getInternalData(i), 1.f); });
        else if (const auto* edges = dynamic_cast<const EdgeInterpolant*>(&way))
            forPoints([&](size_t i) {
                // A share of 0.25 gives 0.75 to the first node and 0.25 to the second.
                const EdgeInterpolant::Entry& edge = edges->getInternalData(i);
                nodes_.emplace_back(edge.first, 1 - edge.share);
                nodes_.emplace_back(edge.second, edge.share);
            });
        else if (const auto* mixtures = dynamic_cast<const HybridInterpolant*>(&way);
                 mixtures && typeid(way) == typeid(HybridInterpolant)) // others have points of their own
            forPoints([&, data = HybridInterpolantData()](size_t i) mutable {
                mixtures->getInternalData(i, data);
                for (size_t n = 0; n < data.nodes.size(); ++n)
                    nodes_.emplace_back(data.nodes[n], data.weights[n]);
            });
    }

    void add(const Mesh& mesh, size_t point) {
        // A point at the very end of an edge then depends on one node only and can meet a point
        // that is that node on the other side.
        std::erase_if(nodes_, [](const auto& node) { return std::abs(node.second) < 1e-6f; });
        uint64_t own = hash(0, mesh.number);
        for (auto& [node, share] : nodes_) {
            // One node outside the joints is enough to leave out the point: it lies inside its
            // mesh.
            const int64_t group = shared_.findGroup({mesh.number, uint32_t(node)});
            if (group < 0)
                return;
            // Has to come before the group replaces the node, as own stands for the numbers in
            // this mesh.
            own = hash(own, uint64_t(node));
            node = int(group);
        }
        if (nodes_.empty())
            return;
        // Sides may list the same nodes in different orders. Sorted by their groups, they give the
        // same hash and the same position.
        std::ranges::sort(nodes_);
        // The hash starts with the number of the copy, so that points of different copies don't
        // meet though their nodes are the same.
        Entry entry{hash(1, uint64_t(mesh.copy)), own, {part_, uint32_t(point)}, 0};
        for (size_t i = 0; i < nodes_.size(); ++i) {
            entry.joined = hash(entry.joined, uint64_t(nodes_[i].first));
            // For groups 4 and 9 with the shares 0.75 and 0.25 this is 0 * 0.75 + 1 * 0.25 = 0.25,
            // whichever was listed first.
            entry.between += float(i) * nodes_[i].second;
        }
        entries.push_back(entry);
    }

    const SharedVertices& shared_;
    const uint32_t part_;
    std::vector<std::pair<int, float>> nodes_; // of a point, with their shares
};

// The points of one place, given by its nodes, which one mesh may have twice: on each of two boundaries at an edge.
void joinPoints(std::span<const Entry> inPlace, std::vector<Pair>& pairs) {
    constexpr float rounding = 1e-3f;
    struct Joined {
        const Entry *first, *last;
    };
    std::vector<Joined> found;
    for (const Entry& entry : inPlace) {
        // Entries of one mesh follow each other, so comparing with the last one is enough to keep
        // them apart. For the meshes A, A, B, B at one position, the second A opens a new group;
        // the first B then joins the first A, and the second B the second A.
        const auto same = std::ranges::find_if(found, [&](const Joined& other) {
            return other.last->own != entry.own && std::abs(other.first->between - entry.between) < rounding;
        });
        if (same == found.end()) {
            found.push_back({&entry, &entry});
        } else {
            // Pairs always start from the first point of the group: three sides give two pairs.
            pairs.emplace_back(same->first->place, entry.place);
            same->last = &entry;
        }
    }
}

SharedVertices findJoinedPoints(const std::vector<const Geometry*>& parts, const JoinedDomains& domains) {
    std::vector<std::vector<Entry>> ofParts(parts.size());
    // Each part fills a list of its own, so nothing that is written to is shared between threads.
    parallelFor(parts.size(), 1, [&](size_t i, size_t) {
        JointOfPart joint(*domains.vertices, uint32_t(i));
        joint.add(*parts[i], domains.domains);
        ofParts[i] = std::move(joint.entries);
    });
    std::vector<Entry> entries;
    for (const std::vector<Entry>& more : ofParts)
        entries.insert(entries.end(), more.begin(), more.end());
    tbb::parallel_sort(entries.begin(), entries.end());
    std::vector<Pair> pairs;
    // Each round takes one run of equal hashes, from begin up to but not including end.
    for (size_t begin = 0, end = 0; begin < entries.size(); begin = end) {
        while (end < entries.size() && entries[end].joined == entries[begin].joined)
            ++end;
        joinPoints(std::span(entries).subspan(begin, end - begin), pairs);
    }
    return SharedVertices(pairs, parts.size());
}

// Finding them takes longer than using them: they are kept as long as the location, and found again when a part of it
// or the joints of its domains have changed.
class JointsOfLocations {
  public:
    // Of parts in one case. Null when its domains don't touch.
    std::shared_ptr<const SharedVertices> find(const std::vector<AddedPart>& parts, const std::string& domain) {
        const JoinedDomains domains = findJoinedDomains ? findJoinedDomains(domain) : JoinedDomains();
        if (!domains.vertices || domains.vertices->size() == 0)
            return nullptr;
        std::vector<uint64_t> revisions;
        for (const AddedPart& part : parts)
            revisions.push_back(part.geometry->getRevision());
        // Has to come before the search, which dereferences the locked handle of each entry that
        // is left.
        std::erase_if(known_, [](const Joint& joint) { return joint.firstPart.expired(); });
        // The first part and the number of parts choose the entry; whether its points still hold
        // is decided below.
        const auto known = std::ranges::find_if(known_, [&](const Joint& joint) {
            return *joint.firstPart.lock() == parts.front().geometry && joint.revisions.size() == parts.size();
        });
        Joint& joint = known != known_.end() ? *known : known_.emplace_back();
        // A new entry has no points yet and is always filled. The joints of the domains are
        // compared by address, which can't be reused for others while the entry holds them.
        if (!joint.points || joint.revisions != revisions || joint.ofDomains != domains.vertices) {
            std::vector<const Geometry*> geometries;
            std::ranges::transform(parts, std::back_inserter(geometries), &AddedPart::geometry);
            joint = {parts.front().geometry->getHandle(), std::move(revisions), domains.vertices,
                     std::make_shared<const SharedVertices>(findJoinedPoints(geometries, domains))};
        }
        // Shared with the caller, who can go on using the points if the entry is dropped or filled
        // again.
        return joint.points;
    }

  private:
    struct Joint {
        // Doesn't keep the geometry alive: once it is gone, the entry expires and the next call of
        // find removes it.
        std::weak_ptr<Geometry* const> firstPart;
        std::vector<uint64_t> revisions; // of all parts
        std::shared_ptr<const SharedVertices> ofDomains, points;
    };
    std::vector<Joint> known_;
};

// Some points of a part.
class ChosenPoints : public ExpressionDataIF {
  public:
    ChosenPoints(ExpressionDataIF& all, const std::vector<int>& chosen) : all_(all), chosen_(chosen) {}

    size_t size() const override { return chosen_.size(); }
    bool fetch(const std::string& name) override { return all_.fetch(name); }
    bool column(const std::string& name, int component, ExpressionColumn& column) override {
        // Fetches the column of all points, then copies the chosen ones in their order, so the
        // result is dense with a stride of 1.
        ExpressionColumn all;
        if (!all_.column(name, component, all))
            return false;
        std::vector<float>& values = columns_.emplace_back();
        for (const int point : chosen_)
            values.push_back(all.data[size_t(point) * all.stride]);
        // Only now, since the data may move while the vector grows.
        column = {values.data(), 1, values.size()};
        return true;
    }

  private:
    ExpressionDataIF& all_;
    const std::vector<int>& chosen_;
    // A deque, because columns given out earlier point into its vectors, which must stay where
    // they are when more are added.
    std::deque<std::vector<float>> columns_;
};

// What is one value in each domain, such as the speed of a rotor, where the parts don't agree on it.
GeometryInfoInterface::NamesOfDomains findNamesOfParts(const std::vector<AddedPart>& parts, const std::string& value) {
    const GeometryInfoInterface* const info = Geometry::getGeometryInfo();
    if (!info || ExpressionEvaluator::getExpressionsUsed(value).empty())
        return {};
    // One for each part, with repeats, so that the values found have the same indices as the
    // parts.
    std::vector<std::string> domains;
    for (const AddedPart& part : parts)
        domains.push_back(PointsOfGeometry::findHomeDomain(*part.geometry));
    return info->getNamesOfDomains(domains);
}

// The points that several parts have in common.
class JoinedPoints : public ExpressionDataIF {
  public:
    JoinedPoints(const std::vector<AddedPart>& parts, const SharedVertices& joined,
                 const GeometryInfoInterface::NamesOfDomains& ofParts)
        : parts_(parts), joined_(joined), ofParts_(ofParts) {}

    size_t size() const override { return joined_.size(); }
    // Those of the user follow from others here, too: a flow times a temperature adds up as the flow does.
    bool fetch(const std::string& name) override {
        if (ofParts_.contains(name))
            return true;
        // Other variables must be there in all parts. A formula instead needs the variables it is
        // made of, which are fetched the same way.
        if (!isMadeOf(name, getDomain(), isShareOfPlace))
            return std::ranges::all_of(parts_, [&](const AddedPart& part) { return part.points->fetch(name); });
        // Compiled once for each name. column recognises a formula by its entry here, so fetch has
        // to be called first.
        if (!formulas_.contains(name))
            formulas_.emplace(name, ExpressionEvaluator::compile(getFormula(name), name));
        const std::vector<std::string> variables = formulas_.at(name).variables();
        return std::ranges::all_of(variables, [&](const std::string& variable) { return fetch(variable); });
    }
    bool column(const std::string& name, int component, ExpressionColumn& column) override {
        std::vector<float>& values = columns_.emplace_back(size());
        if (const auto formula = formulas_.find(name); formula != formulas_.end()) {
            const size_t components = getFormula(name).size();
            values.resize(size() * components);
            // Evaluated on the joined values: flows of 2 and 3 that add up, with temperatures of
            // 300 and 310, give 5 * 305 = 1525. This may ask for further columns of this object
            // while values is still in use, which the deque allows.
            ExpressionEvaluator::evaluate(formula->second, *this, values.data());
            // The components of a point lie next to each other: component 1 of 3 starts at the
            // second value and has a stride of 3. A negative component starts at the first.
            column = {values.data() + std::max(component, 0), unsigned(components), size()};
            return true;
        }
        std::vector<ExpressionColumn> ofParts(parts_.size());
        const auto one = ofParts_.find(name);
        for (size_t i = 0; i < parts_.size(); ++i)
            if (!parts_[i].points->column(name, component, ofParts[i])) {
                if (one == ofParts_.end())
                    return false;
                // A stride of 0 makes all points of the part read its one value.
                ofParts[i] = {&one->second.values[i], 0, parts_[i].points->size()};
            }
        join(ofParts, isShareOfPlace(name), values);
        column = {values.data(), 1, size()};
        return true;
    }

  private:
    std::string getDomain() const { // of the first part
        return parts_.empty() ? "" : PointsOfGeometry::findHomeDomain(*parts_.front().geometry);
    }
    std::vector<std::string> getFormula(const std::string& name) const {
        const GeometryInfoInterface* info = Geometry::getGeometryInfo();
        return info ? info->getVariableExpressions(name, getDomain()) : std::vector<std::string>();
    }

    // Undefined sides are left out. The values 4 and 6 become 10 if they add up and 5 if not; 4
    // and an undefined one give 4 either way. Only a point without any defined side stays
    // undefined.
    void join(const std::vector<ExpressionColumn>& ofParts, bool addsUp, std::vector<float>& values) const {
        parallelFor(size(), 1 << 12, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                double sum = 0;
                int count = 0;
                for (const auto& [part, point] : joined_[i])
                    if (const float value = ofParts[part].data[point * ofParts[part].stride]; isDefined(value)) {
                        sum += value;
                        ++count;
                    }
                values[i] = count == 0 ? UNDEFINED : float(addsUp ? sum : sum / count);
            }
        });
    }

    const std::vector<AddedPart>& parts_;
    const SharedVertices& joined_;
    const GeometryInfoInterface::NamesOfDomains& ofParts_; // a value for each part
    std::map<std::string, ExpressionProgram> formulas_;
    std::deque<std::vector<float>> columns_;
};

// The totals must already hold all parts in full, as the shared points are taken away from them
// here before they are added once.
void countOnceIn(const std::string& domain, const std::vector<AddedPart>& parts, const std::string& value,
                 ExpressionTotals& totals) {
    // Static, so that the joints found are still there at the next call.
    static JointsOfLocations joints;
    const std::shared_ptr<const SharedVertices> found = joints.find(parts, domain);
    if (!found || found->size() == 0)
        return;
    const SharedVertices& joined = *found;
    // For a sign of -1 the unsigned product wraps around, and the sum comes out right again: 10 +
    // size_t(-1) * 3 is 7. Only these three totals are corrected.
    const auto add = [&](const ExpressionTotals& some, int sign) {
        totals.count += size_t(sign) * some.count;
        totals.nonZeroCount += size_t(sign) * some.nonZeroCount;
        totals.sum += sign * some.sum;
    };
    for (size_t i = 0; i < parts.size(); ++i)
        if (!joined.getVertices(i).empty()) {
            ChosenPoints points(*parts[i].points, joined.getVertices(i));
            // Uses the part's own program, to take away the same values that it added.
            add(ExpressionEvaluator::total(parts[i].program, points), -1);
        }
    const ExpressionScope scope(domain);
    const GeometryInfoInterface::NamesOfDomains names = findNamesOfParts(parts, value);
    std::map<std::string, UnitDimensions> dimensions;
    for (const auto& [name, ofParts] : names)
        dimensions[name] = ofParts.dimensions;
    JoinedPoints points(parts, joined, names);
    // Where names have a value for each part, no part's program fits all sides. The value is then
    // compiled again with these names, and JoinedPoints joins their values. The weight is 1, as
    // each place counts once.
    add(ExpressionEvaluator::total(
            names.empty() ? parts.front().program : ExpressionEvaluator::compile({value, "1"}, "", dimensions), points),
        1);
}

} // namespace

void setJoinedDomainsFinder(JoinedDomains (*find)(const std::string& domain)) {
    findJoinedDomains = find;
}

// The first part's domain chooses the joints for all, so the parts should belong to one case.
// Without parts, a domain or joints the result has no pairs.
SharedVertices findJoinedPoints(const std::vector<const Geometry*>& parts) {
    const std::string domain = parts.empty() ? "" : PointsOfGeometry::findHomeDomain(*parts.front());
    const JoinedDomains domains = findJoinedDomains && !domain.empty() ? findJoinedDomains(domain) : JoinedDomains();
    return domains.vertices ? findJoinedPoints(parts, domains) : SharedVertices({}, parts.size());
}

// Joints are looked up within one case, so the parts are grouped by its path first. Parts without
// such a path keep what they have added.
void countJoinedPointsOnce(const std::vector<AddedPart>& parts, const std::string& value, ExpressionTotals& totals) {
    std::map<std::string, std::vector<AddedPart>> cases;
    for (const AddedPart& part : parts)
        cases[getPathOfCase(PointsOfGeometry::findHomeDomain(*part.geometry))].push_back(part);
    for (const auto& [path, ofCase] : cases)
        if (!path.empty())
            countOnceIn(PointsOfGeometry::findHomeDomain(*ofCase.front().geometry), ofCase, value, totals);
}

} // namespace yol
