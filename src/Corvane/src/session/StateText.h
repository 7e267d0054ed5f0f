#pragma once

#include "yol/ZAQCore/ObjectBlock.h"
#include "yol/ZAQParseUtilities/ZAQTypes.h"

namespace yol {

// The text of a state file as a tree, to be changed before it runs.
struct StateText {
    std::vector<ObjectBlock> objects;
    std::vector<ObjectBlock::Action> actions; // wherever they stood
    std::vector<ObjectBlock> unloadedCases;   // those that were missing stand among the others

    static StateText read(const Names& lines);              // yol::zaq::invalid for a syntax error
    const ObjectBlock* find(const std::string& type) const; // at top level; null when missing

    static std::string write(const std::vector<ObjectBlock>& objects);
    static std::string writeValue(const std::vector<ObjectBlock>& objects);                     // of a parameter
    static const std::string* findParameter(const ObjectBlock& block, const std::string& name); // null when missing
    static std::string getParameter(const ObjectBlock& block, const std::string& name);         // "" when missing
    // Replaces a value that is there; a parameter that isn't is not added.
    static void setParameter(ObjectBlock& block, const std::string& name, const std::string& value);
};

} // namespace yol
