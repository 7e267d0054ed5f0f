/*
 * Walks the lines with a stack of open object types, and for each object of the wanted type starts
 * a second walk that copies its block. The first walk goes on into that block, so wanted objects
 * nested in each other get entries of their own. Lines are copied unchanged, with their comments
 * and continuations.
 */
#include "yol/ZAQParseUtilities/ObjectZAQParser.h"

#include "yol/ZAQParseUtilities/MiniZAQParser.h"

namespace yol {

namespace {

// Goes through lines and tells what each is. Lines that continue another count as OTHER.
class LineWalk {
  public:
    explicit LineWalk(const Names& lines, std::size_t first = 0) : lines_(lines), next_(first) {}

    bool next() {
        if (next_ == lines_.size())
            return false;
        index = next_++;
        // On a continued line name and value keep their old contents, so look at type first.
        type = continued_ ? MiniZAQParser::OTHER : MiniZAQParser::determineLineType(lines_[index], name, value);
        continued_ = lines_[index].ends_with('\\');
        return true;
    }

    std::size_t index = 0;
    MiniZAQParser::LineType type = MiniZAQParser::OTHER;
    std::string name, value;

  private:
    const Names& lines_;
    std::size_t next_;
    bool continued_ = false;
};

} // namespace

// The lines of the object that is opened there, without objects nested deeper than `depth`.
Names ObjectZAQParser::blockAt(std::size_t first, int depth) const {
    Names block;
    int level = 0;
    LineWalk line(lines_, first);
    while (line.next()) {
        if (line.type == MiniZAQParser::OBJECT)
            ++level;
        // The object itself is level 1. With depth 0 a child's heading raises level to 2 and is
        // left out, and so is its END, because level drops only afterwards.
        if (depth < 0 || level <= depth + 1)
            block.push_back(lines_[line.index]);
        if (line.type == MiniZAQParser::END && --level == 0)
            break;
    }
    return block;
}

void ObjectZAQParser::parseForObjectsByType(const std::string& type, int depth, const std::string& parentType) {
    typeResults_.clear();
    Names open;
    LineWalk line(lines_);
    while (line.next()) {
        if (line.type == MiniZAQParser::OBJECT) {
            const bool wanted =
                line.name == type && (parentType.empty() || (!open.empty() && open.back() == parentType));
            // emplace keeps the first block when the same type and name come again.
            if (wanted)
                typeResults_.emplace(line.name + ":" + line.value, blockAt(line.index, depth));
            open.push_back(line.name);
        } else if (line.type == MiniZAQParser::END && !open.empty()) {
            open.pop_back();
        }
    }
}

} // namespace yol
