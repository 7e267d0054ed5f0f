/*
 * Gives the vertices of several element meshes a common numbering, entirely within the
 * constructor. It lays the meshes end to end, merges glued vertices into trees whose root is the
 * lowest vertex, replaces these by contiguous numbers and, if asked, permutes them by an ordering
 * of the graph of element edges. The entries of numbers_ change their meaning on the way, from a
 * reference counted from 0 to a number counted from 1, so the steps can't change places.
 */
#include "gtm_common/mesh/Numbering.h"

#include "gtm_common/support/Debug.h"
#include "gtm_common/support/Errors.h"
#include "gtm_common/support/Program.h"
#include "yol/System/ExternalProcess.h"
#include "yol/Utilities/parallelFor.h"

#include <numeric>

namespace gtm {

namespace {

// The corners of all elements of a zone, counted through its element sets, and which of them lie at each vertex.
class Corners {
  public:
    // Keeps views of the set's vertices and of the numbers, which must outlive this object. An
    // edge from corner 0 to corner 2 is kept as a step of +2 at corner 0 and of -2 at corner 2.
    void addSet(const ElementSet& set, std::span<const int> numbers) {
        Set& added = sets_.emplace_back(Set{count_, set.vertices(), numbers, {}});
        added.neighbours.resize(set.topology().vertexCount());
        for (const auto& [a, b] : set.topology().edges) {
            added.neighbours[a].push_back(b - a);
            added.neighbours[b].push_back(a - b);
        }
        count_ += set.vertices().size();
    }

    void sortByVertex(int vertices) {
        // Corners are counted in 32 bits from here on, so the limit has to be checked before any
        // is stored.
        if (count_ > UINT32_MAX / 4)
            fail(GTM_U_INVALID_INPUT, "Numbering_generateGraph", "The domain has too many elements to be reordered.\n");
        // A counting sort. Numbers begin at 1 and are counted one place further on, so that after
        // the sum starts_[n] is where number n begins. Filling moves it to where n ends, which is
        // the range that addNeighbours() expects for vertices from 0. For corners with the numbers
        // 2, 1, 2 the sum gives {0, 0, 1, 3} and filling leaves {0, 1, 3, 3}: vertex 0 has corner
        // 1, vertex 1 has corners 0 and 2.
        starts_.assign(vertices + 2, 0);
        for (const Set& set : sets_)
            for (const int vertex : set.vertices)
                ++starts_[set.numbers[vertex] + 1];
        std::partial_sum(starts_.begin(), starts_.end(), starts_.begin());
        corners_.resize(count_);
        uint32_t corner = 0;
        for (const Set& set : sets_)
            for (const int vertex : set.vertices)
                corners_[starts_[set.numbers[vertex]]++] = corner++;
    }

    // Adds the vertices, from 0, that edges join to this one.
    void addNeighbours(size_t vertex, std::vector<int>& list) const {
        // The list may already hold the neighbours of other vertices; duplicates are looked for,
        // and sorting is done, from here on.
        const size_t first = list.size();
        auto set = sets_.begin();
        for (uint32_t i = starts_[vertex]; i < starts_[vertex + 1]; ++i) {
            // The corners of a vertex ascend, so the search for their set needs to go forward
            // only. Of several sets with the same first corner it finds the last, which skips
            // empty ones.
            if (corners_[i] >= set->first + set->vertices.size())
                set = std::ranges::upper_bound(set, sets_.end(), size_t{corners_[i]}, {}, &Set::first) - 1;
            const uint32_t corner = corners_[i] - static_cast<uint32_t>(set->first);
            // The remainder is the corner within its element, and a step stays in that element.
            // With 4 corners per element, corner 6 is corner 2 of the second element, and a step
            // of -2 leads to corner 4, its corner 0.
            for (const int step : set->neighbours[corner % static_cast<uint32_t>(set->neighbours.size())]) {
                const int neighbour = set->numbers[set->vertices[corner + step]] - 1;
                if (std::find(list.begin() + first, list.end(), neighbour) == list.end())
                    list.push_back(neighbour);
            }
        }
        std::sort(list.begin() + first, list.end());
    }

  private:
    struct Set {
        size_t first;
        std::span<const int> vertices;
        std::span<const int> numbers;
        std::vector<std::vector<int>> neighbours; // of each corner of an element: how many places away
    };
    std::vector<Set> sets_;
    size_t count_ = 0;
    Array<uint32_t> starts_;
    Array<uint32_t> corners_;
};

void dumpGraphs(const Graph& graph, std::span<const int> permutation) {
    static const std::optional<std::string> directory =
        Program::readEnvironmentVariable("GTM_VERTEX_ORDERING_DUMP_DIR");
    static int count = 0;
    if (!directory)
        return;
    // Counts on even if the folder is missing, so that the warning comes with the first graph
    // alone. A failed write is reported each time.
    const int number = count++;
    if (!fileExists(*directory)) {
        if (number == 0)
            publish(GTM_W_INVALID_INPUT_IGNORED, "Numbering_reorderVertices",
                    "The output directory specified by GTM_VERTEX_ORDERING_DUMP_DIR\ndoes not exit:\n\n%s\n",
                    *directory);
    } else if (!graph.dump(format("%s/before_%d.dat", *directory, number)) ||
               !graph.dump(format("%s/after_%d.dat", *directory, number), permutation)) {
        publish(GTM_W_INVALID_RESULT_IGNORED, "Graph_dump", "Unable to write the graphs into\n\n%s\n", *directory);
    }
}

// A name without a folder is also looked for along PATH.
std::optional<std::string> findOrderingProgram() {
    const std::optional<std::string> name = Program::readEnvironmentVariable("GTM_VERTEX_ORDERING_EXEC");
    if (!name)
        return {};
    const bool hasFolder = name->find('/') != std::string::npos;
    // The prefix makes a bare name mean the file in the current folder, not one of the same name
    // along PATH.
    if (fileExists(*name))
        return hasFolder ? *name : "./" + *name;
    if (const std::string found = hasFolder || name->empty() ? "" : yol::ExternalProcess::findProgram(*name);
        !found.empty())
        return found;
    publish(GTM_W_INVALID_INPUT_IGNORED, "Numbering_reorderVertices",
            "The reordering specified by GTM_VERTEX_ORDERING_EXEC\ndoes not exit:\n\n%s\n", *name);
    return {};
}

} // namespace

Numbering::Numbering(std::vector<ElementMesh*> meshes, const std::vector<const Match*>& gluings, NodeOrdering ordering)
    : meshes_(std::move(meshes)) {
    int count = 0;
    // Meshes with 10 and 5 vertices get the offsets 0 and 10, and count ends at 15.
    for (const ElementMesh* const mesh : meshes_)
        offsets_[mesh] = std::exchange(count, count + mesh->vertices->size());
    numbers_.resize(count);
    std::iota(numbers_.begin(), numbers_.end(), 0);
    performGluings(gluings);
    makeContiguous();
    if (ordering.method != NodeOrdering::Method::none)
        reorderVertices(ordering);
}

void Numbering::performGluings(const std::vector<const Match*>& gluings) {
    const Routine routine("Numbering_performGluings", "Glue all the mesh interfaces together.");
    routine.trace("Number of glued connections - %d\n\n Identified  Previous      Total   Connection\n",
                  gluings.size());
    // Follows the references to the lowest vertex of a tree and shortens the path on the way, by
    // letting entries refer to their grandparent.
    const auto root = [&](int vertex) {
        while (numbers_[vertex] != vertex)
            vertex = numbers_[vertex] = numbers_[numbers_[vertex]];
        return vertex;
    };
    int total = 0;
    for (const Match* const match : gluings) {
        const auto& [own, other] = match->sides;
        const Array<Face> faces = own->faces(), partners = match->partnerVertices();
        // Both sides must belong to meshes of this zone, or at() throws.
        const int ownOffset = offsets_.at(own->elementMesh), otherOffset = offsets_.at(other->elementMesh);
        const int before = total;
        for (size_t face = 0; face < faces.size(); ++face)
            for (int k = 0; k < cornerCount(faces[face]); ++k) {
                const int a = root(ownOffset + faces[face][k]), b = root(otherOffset + partners[face][k]);
                // The higher root refers to the lower, so no entry refers to a higher vertex,
                // which makeContiguous() relies on. With roots 3 and 12, entry 12 becomes 3.
                // Corners that faces share come by repeatedly; their roots are equal by then and
                // nothing changes.
                numbers_[std::max(a, b)] = std::min(a, b);
                total += a != b;
            }
        // The second column is what earlier gluings had already joined: the vertices of this match
        // less those newly merged.
        routine.trace("%10d %10d %10d : \"%s\"\n                                   \"%s\"\n", match->vertexMap.size(),
                      std::ssize(match->vertexMap) - (total - before), total, own->region->name, other->region->name);
    }
    routine.trace("\nNumber of vertices before   - %d\nNumber of vertices after    - %d\n", numbers_.size(),
                  numbers_.size() - total);
}

void Numbering::makeContiguous() {
    isDuplicate_.resize(numbers_.size());
    // Ascending order matters: the lower vertex that an entry refers to has its final number by
    // then. {0, 1, 0, 3, 2} becomes {1, 2, 1, 3, 1} with a count of 3, and vertices 2 and 4 are
    // duplicates.
    for (int vertex = 0; vertex < std::ssize(numbers_); ++vertex) {
        if (numbers_[vertex] == vertex) {
            numbers_[vertex] = ++count_;
        } else {
            numbers_[vertex] = numbers_[numbers_[vertex]];
            isDuplicate_[vertex] = true;
        }
    }
}

Graph Numbering::generateGraph() const {
    std::vector<Array<int>> blocks((count_ + grain - 1) / grain);
    Array<uint32_t> starts(count_ + 1);
    {
        // Has a scope of its own, so that its memory is given back before the blocks are joined.
        Corners corners;
        for (const ElementMesh* const mesh : meshes_)
            for (const ElementSet* const set : mesh->elementSets)
                corners.addSet(*set, numbersOf(*mesh));
        corners.sortByVertex(count_);
        // Each range must be one block that starts at a multiple of the grain, as begin / grain
        // picks the block to fill. The starts count from the beginning of their block for now.
        yol::parallelFor(count_, grain, [&](size_t begin, size_t end) {
            std::vector<int> list;
            for (size_t vertex = begin; vertex < end; ++vertex) {
                starts[vertex] = static_cast<uint32_t>(list.size());
                corners.addNeighbours(vertex, list);
            }
            blocks[begin / grain].assign(list.begin(), list.end());
        });
    }
    std::vector<uint32_t> blockStarts{0};
    for (const Array<int>& block : blocks)
        blockStarts.push_back(blockStarts.back() + static_cast<uint32_t>(block.size()));
    // Also sets the end of the last vertex's neighbours, which the loops over vertices don't
    // reach.
    Array<int> neighbours(starts.back() = blockStarts.back());
    yol::parallelFor(count_, grain, [&](size_t begin, size_t end) {
        const uint32_t first = blockStarts[begin / grain];
        // Taking the block out of the vector frees it once it is copied, so the neighbours aren't
        // held twice for long.
        std::ranges::copy(std::exchange(blocks[begin / grain], {}), neighbours.begin() + first);
        for (size_t vertex = begin; vertex < end; ++vertex)
            starts[vertex] += first;
    });
    return {std::move(starts), std::move(neighbours)};
}

void Numbering::reorderVertices(NodeOrdering ordering) {
    const Graph graph = generateGraph();
    // Looked up once per process; if there is a program, it takes the place of the built-in
    // method.
    static const std::optional<std::string> program = findOrderingProgram();
    const std::optional<Array<int>> permutation =
        program ? graph.findExternalOrdering(*program) : graph.findCuthillMcKeeOrder(ordering);
    dumpGraphs(graph, permutation ? *permutation : std::span<const int>());
    // The permutation counts from 0: with {2, 0, 1} number 1 becomes 3. Glued vertices hold equal
    // numbers and so stay together. Without a permutation the numbers remain as they were.
    if (permutation)
        for (int& number : numbers_)
            number = (*permutation)[number - 1] + 1;
}

Array<Point> Numbering::positions(const std::string& units) const {
    Array<Point> points(count_);
    for (const ElementMesh* const mesh : meshes_) {
        const Vertices::Positions positions(*mesh->vertices, units);
        const size_t offset = offsets_.at(mesh);
        yol::parallelFor(mesh->vertices->size(), grain, [&](size_t begin, size_t end) {
            // Skipping duplicates means that a point is written once, from its lowest vertex, so
            // that parallel ranges don't write to the same place.
            for (size_t vertex = begin; vertex < end; ++vertex)
                if (!isDuplicate_[offset + vertex])
                    points[numbers_[offset + vertex] - 1] = positions[static_cast<int>(vertex)];
        });
    }
    return points;
}

} // namespace gtm
