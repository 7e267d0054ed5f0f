#pragma once

#include <string>

namespace yol {

// Answers questions about the loaded results with a short text, for annotations and table cells.
//
//     TextQueryEvaluator().evaluate("Time Value", "%.2f", "", false);         // "0.25 [ s ]"
//     TextQueryEvaluator().evaluate("Number of Nodes", "", "Case duct", false);
//
// Blanks and capitals of the query don't matter. An unknown query, and anything before the first load, gives "".
class TextQueryEvaluator {
  public:
    // argument: a number format, or how to write a file's name ("filename only", "entire path"), its date
    // ("DD MMM YYYY") or time ("H:m:s"). locations: names of cases or domains with commas between them; "": all.
    std::string evaluate(const std::string& query, const std::string& argument, const std::string& locations,
                         bool forceASCII) const;
};

} // namespace yol
