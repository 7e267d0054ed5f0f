/*
 * Computes new numbers for the nodes of a graph, so that neighbours come close together, either by
 * breadth-first walks here or by an external program. Both ways give an array with the new number
 * at the place of the old one. The walker handles one connected part at a time, and its marks last
 * from part to part, so that each node is numbered once. The writers at the end put the graph into
 * text files, one for the external program and one as a plain list of edges.
 */
#include "gtm_common/mesh/Graph.h"

#include "gtm_common/database/Files.h"
#include "gtm_common/process/Process.h"
#include "gtm_common/support/Debug.h"
#include "gtm_common/support/Errors.h"
#include "yol/Utilities/InputFile.h"

#include <charconv>
#include <fstream>

namespace gtm {

namespace {

// Walks breadth first through one connected part after the other.
class LevelWalker {
  public:
    explicit LevelWalker(const Graph& graph) : graph_(graph), isVisited_(graph.size(), false), order_(graph.size()) {}

    bool isVisited(int node) const { return isVisited_[node]; }

    // Walks anew from the least connected node of the last level, as long as that makes the walk deeper.
    void walkFromPseudoPeripheralNode(int seed) {
        walk(seed);
        // Each further round needs more levels than the one before, so this ends. The last walk
        // stands even when it was no deeper, since it has overwritten the order of the one before.
        for (size_t deepest = 0; levelCount() > deepest && levelCount() + 1 != static_cast<size_t>(graph_.size());) {
            deepest = levelCount();
            const int node = std::ranges::min(level(deepest - 1), {}, [&](int n) { return degree(n); });
            // Clears the marks of this part alone; the parts that are already numbered must stay
            // visited.
            for (const int visited : part())
                isVisited_[visited] = false;
            walk(node);
        }
    }

    void sortLevels(NodeOrdering::Sorting sorting) {
        // The sort is ascending, so the sign turns it round. Being stable, it leaves nodes with
        // equally many neighbours in the order of the walk.
        const int sign = sorting == NodeOrdering::Sorting::ascending ? 1 : -1;
        for (size_t i = 0; sorting != NodeOrdering::Sorting::none && i < levelCount(); ++i)
            std::ranges::stable_sort(level(i), {}, [&](int node) { return sign * degree(node); });
    }

    // levelStarts_ also holds the end of the last level, hence one entry more than there are
    // levels.
    size_t levelCount() const { return levelStarts_.size() - 1; }
    // The nodes of the last walk.
    std::span<int> part() { return std::span(order_).first(levelStarts_.back()); }

  private:
    int degree(int node) const { return static_cast<int>(graph_.neighboursOf(node).size()); }
    std::span<int> level(size_t i) { return {order_.data() + levelStarts_[i], order_.data() + levelStarts_[i + 1]}; }

    // order_ serves as the queue and as the result: nodes before next are done, those up to end
    // are waiting. It is filled from its beginning each time, so part() holds only until the next
    // walk.
    void walk(int start) {
        constexpr size_t lookAhead = 8; // a level cuts across the old numbering, so each node misses the cache
        order_[0] = start;
        isVisited_[start] = true;
        levelStarts_ = {0};
        for (size_t next = 0, end = 1; next < end;) {
            // What has been found so far is one whole level; the nodes that the loop below appends
            // make the next.
            levelStarts_.push_back(end);
            for (; next < levelStarts_.back(); ++next) {
                if (next + lookAhead < end)
                    __builtin_prefetch(graph_.neighboursOf(order_[next + lookAhead]).data());
                for (const int node : graph_.neighboursOf(order_[next]))
                    if (!isVisited_[node]) {
                        isVisited_[node] = true;
                        order_[end++] = node;
                    }
            }
        }
    }

    const Graph& graph_;
    std::vector<bool> isVisited_;
    Array<int> order_;
    std::vector<size_t> levelStarts_;
};

// Takes the first number of each line as the new number of the node with that line's place. As
// many distinct numbers as nodes, all from 0 up to size - 1, can only be a permutation; a short
// file, a number out of range or a repeated one gives nothing.
std::optional<Array<int>> readPermutation(const std::string& path, int size) {
    std::ifstream file = yol::openInput(path);
    Array<int> permutation(size);
    std::vector<bool> isTaken(size, false);
    for (int& place : permutation) {
        if (!(file >> place) || place < 0 || place >= size || isTaken[place])
            return {};
        isTaken[place] = true;
        file.ignore(std::numeric_limits<std::streamsize>::max(), '\n');
    }
    return permutation;
}

} // namespace

// Seeds go upwards, so the parts are numbered in the order of their lowest nodes, and each part
// gets consecutive numbers.
Array<int> Graph::findCuthillMcKeeOrder(NodeOrdering ordering) const {
    const Routine routine("Graph_findRCMOrder",
                          "Find a reverse Cuthill-McKee ordering for a connected subset of a graph.");
    Array<int> permutation(size());
    LevelWalker walker(*this);
    for (int seed = 0, next = 0; seed < size(); ++seed) {
        if (walker.isVisited(seed))
            continue;
        walker.walkFromPseudoPeripheralNode(seed);
        routine.trace("%d nodes in %d levels from node %d\n", walker.part().size(), walker.levelCount(),
                      walker.part()[0]);
        walker.sortLevels(ordering.sorting);
        // Reverses within the part only. If the first part was walked as 4, 7, then node 7 becomes
        // 0 and node 4 becomes 1.
        if (ordering.method == NodeOrdering::Method::reverseCuthillMcKee)
            std::ranges::reverse(walker.part());
        for (const int node : walker.part())
            permutation[node] = next++;
    }
    return permutation;
}

std::optional<Array<int>> Graph::findExternalOrdering(const std::string& program) const {
    // Made first, so that it outlives both the run of the program and the reading of its answer.
    PrivateFolder folder(temporaryDirectory());
    const std::string &graph = folder.file("graph.dat"), &answer = folder.file("graph.dat.iperm");
    // Failure is a warning and not an error: the caller gets no permutation and can go on with the
    // old numbers.
    const auto giveUp = [&](const std::string& reason) {
        publish(GTM_W_INVALID_RESULT_IGNORED, "Graph_findExternalOrdering",
                "The vertices have not been reordered. The program\n\n%s\n\n%s.\n", program, reason);
        return std::nullopt;
    };
    if (!writeNeighbourLists(graph))
        return giveUp("needs the file " + graph + ", which can't be written");
    Command command{program};
    command.addFileName(graph);
    if (const yol::ExitStatus status = Process(command).wait(); !status.isSuccess())
        return giveUp(describeEnd(status));
    std::optional<Array<int>> permutation = readPermutation(answer, size());
    if (!permutation)
        giveUp("did not give each vertex a number of its own");
    return permutation;
}

// Nodes count from 1. An element that has collapsed makes a node its own neighbour, which the format doesn't allow.
bool Graph::writeNeighbourLists(const std::string& path) const {
    // Each edge is in the lists of both its nodes, so the header gets half the count. With the
    // lists {0, 1} and {0}, node 0 is its own neighbour; that leaves 2 ends, and the header is "2
    // 1".
    size_t ends = 0;
    for (int node = 0; node < size(); ++node)
        ends += neighboursOf(node).size() - std::ranges::count(neighboursOf(node), node);
    std::ofstream file(path);
    file << size() << ' ' << ends / 2 << '\n';
    std::string line;
    for (int node = 0; node < size(); ++node) {
        // A node without neighbours still gets its empty line, because the place of a line tells
        // which node it is for.
        line.clear();
        // Twelve characters hold any int of 32 bits, so the conversion can't run out of room.
        for (const int neighbour : neighboursOf(node))
            if (char digits[12]; neighbour != node)
                line.append(digits, std::to_chars(digits, std::end(digits), neighbour + 1).ptr).push_back(' ');
        file << line << '\n';
    }
    // Closing writes out what is still buffered, so a full disk shows in the state that is
    // returned.
    file.close();
    return file.good();
}

// An edge appears once from each side, and a node that is its own neighbour is written too. A
// permutation must cover all nodes.
bool Graph::dump(const std::string& path, std::span<const int> permutation) const {
    std::ofstream file(path);
    const auto number = [&](int node) { return permutation.empty() ? node : permutation[node]; };
    for (int node = 0; node < size(); ++node)
        for (const int neighbour : neighboursOf(node))
            file << number(node) << ' ' << number(neighbour) << '\n';
    file.close();
    return file.good();
}

} // namespace gtm
