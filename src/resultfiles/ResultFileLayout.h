#pragma once

#include "resultfiles/Rundak.h"

#include <cstdlib>
#include <memory>
#include <span>

// What reader and writer of result files share: where the headers of a file tell counts and positions.
namespace rundak {

constexpr Int resultSlot = 1;
constexpr Int headerLength = 80;    // of the file's and of the geometry's header, in words
constexpr Int solutionLength = 200; // of a set's header
constexpr Int typeLength = 200;
constexpr Int systemLength = 24; // doubles
constexpr Int nodeLength = 7;    // doubles: the number, then six values
constexpr Int mostDofs = 32;
constexpr Int elementAttributes = 10;
constexpr Int mostElementNodes = 20;
constexpr Int elementItems = 25;
// Of one item. Readers don't tell their room for it, and a damaged file may claim any number.
constexpr Int mostItemValues = 65536;
constexpr Int constraintsLength = 40;

// Words of a header that hold one position: its low word for short files, low and high word for long ones.
struct PositionWords {
    Int shortWord, low, high;
};

namespace header {
enum : Int {
    LargestNode = 1,
    Nodes = 2,
    LargestSets = 3,
    Dofs = 4,
    LargestElement = 5,
    Elements = 6,
    Sets = 8,
    ElementList = 13,
    NodeList = 14,
    Title1 = 19
};
constexpr PositionWords end{9, 22, 23}, sets{10, 10, 40}, times{11, 11, 41}, steps{12, 12, 42}, geometry{15, 15, 46};
} // namespace header

namespace geometry {
enum : Int { Types = 1, Reals = 2, Nodes = 3, Elements = 4, Systems = 5, LongestElement = 17, LongestReal = 19 };
constexpr PositionWords types{6, 20, 21}, reals{7, 22, 23}, nodes{8, 26, 27}, systems{9, 24, 25}, elements{10, 28, 29};
} // namespace geometry

namespace solution {
enum : Int {
    Sections = 3,
    LoadStep = 4,
    Substep = 5,
    Cumulative = 6,
    Reactions = 7,
    Titles = 50,
    NodeStressBlocks = 142
};
enum : Int { HasValues = 0x400, HasReactions = 0x800, HasElementResults = 0x1000, HasConstraints = 0x800000 };
constexpr PositionWords values{10, 104, 105}, elementResults{11, 118, 119}, reactions{12, 106, 107},
    constraints{14, 110, 111}, dofs{99, 102, 103}, nodeStress{144, 144, 145};
} // namespace solution

// Positions in the file's lists (from 1) by the number of a node or element. Numbers may lie far apart: memory is
// taken only around those in use.
class NumberMap {
  public:
    // False when there is no memory for numbers up to the largest.
    bool build(Int largestNumber, std::span<const Int> numbers) {
        largest = largestNumber;
        positions.reset(static_cast<Int*>(std::calloc(static_cast<std::size_t>(largest) + 1, sizeof(Int))));
        if (!positions)
            return false;
        for (std::size_t i = 0; i < numbers.size(); ++i)
            if (numbers[i] >= 1 && numbers[i] <= largest)
                positions[numbers[i]] = static_cast<Int>(i) + 1;
        return true;
    }

    // 0 for an unknown number.
    Int operator[](Int number) const { return positions && number >= 1 && number <= largest ? positions[number] : 0; }

  private:
    struct Free {
        void operator()(Int* memory) const { std::free(memory); }
    };
    Int largest = 0;
    std::unique_ptr<Int[], Free> positions;
};
} // namespace rundak
