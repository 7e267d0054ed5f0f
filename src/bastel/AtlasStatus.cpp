/*
 * Finds the general text for a numeric status code by a binary search in a constant table. The
 * texts are literals, so the pointer handed out stays valid and nobody has to free it. A number
 * that the table lacks gets a text too, so callers needn't expect null.
 */
#include "bastel/AtlasStatus.h"

namespace bastel {

namespace {

// The code is a plain number, not an AtlasCode, because the table also has codes without an
// enumerator, such as 0 and 7.
struct CodeText {
    int code;
    const char* text;
};

// Must stay in ascending order of the codes, since the search relies on it: a new entry goes to
// its place by number, not to the end. Of two equal codes only the first would be found.
constexpr CodeText texts[] = {
    {0, "No Error"},
    {1, "User defined error"},
    {2, "Internal error"},
    {3, "Bad function call"},
    {4, "functionality not implemented"},
    {5, "Invalid File descriptor"},
    {6, "Unrecognised ZAQ"},
    {7, "Insufficient memory to perform operation"},
    {8, "Invalid object pointer supplied"},
    {100000, "Invalid Atlas"},
    {100001, "Invalid Map"},
    {100002, "Invalid Type of Map"},
    {100003, "Invalid Definition"},
    {100004, "Invalid Combination"},
    {100005, "Invalid Operation"},
    {100006, "Invalid Side"},
    {100007, "Invalid Name"},
    {100008, "Invalid Name Manager"},
    {100009, "Invalid String List"},
    {100010, "Invalid String"},
    {200000, "Unable to create Atlas"},
    {200001, "Unable to create Map"},
    {200003, "Unable to create Definition"},
    {200004, "Unable to create Name"},
    {300000, "Name is blank"},
    {400000, "Map is already in an Atlas"},
    {400001, "Map is not in an Atlas"},
    {400002, "GTM Map already exists"},
    {400003, "Primary map already exists"},
    {400004, "Secondary Map already exists"},
    {400005, "GTM map doesn't exist"},
    {400006, "Primary map doesn't exist"},
    {400007, "Secondary map doesn't exist"},
    {500000, "Map does not have an owner"},
    {600000, "Explicit primitive name cannot be defined"},
    {600001, "Imported primitive name cannot be altered"},
    {600002, "Region is not defined as an explicit primitive in Map"},
    {600003, "Region cannot be defined as an explicit primitive"},
    {600004, "Region in Map cannot reference a name defined in a higher Map"},
    {600005, "Region in Map cannot be referenced by a name defined in a lower Map"},
    {700000, "Region cannot be defined in terms of itself"},
    {700001, "The operation requested cannot be performed on the Region"},
    {700002, "The Region requires at least one component"},
    {700003, "The operation requested would leave the Region in a invalid state"},
    {800000, "Region could not be found"},
    {800001, "Region is primitive"},
    {800002, "Region is not defined in Map"},
    {800003, "Region not defined"},
    {800004, "Region already defined"},
    {800005, "Component is not a referenced by the Region"},
    {800006, "Map defines a region already in the atlas"},
    {900000, "String not in in list"},
    {900001, "String list is empty"},
    {900002, "End of list"},
};

} // namespace

const char* AtlasStatus_message(int code) {
    const auto* const found = std::lower_bound(std::begin(texts), std::end(texts), code,
                                               [](const CodeText& entry, int wanted) { return entry.code < wanted; });
    // The search stops at the first code that isn't smaller, which may be another one: 200002
    // stops at 200003 and so gets "Unknown Error." Codes above 900002 stop at the end, which must
    // be tested before the entry is read.
    return found != std::end(texts) && found->code == code ? found->text : "Unknown Error.";
}

} // namespace bastel
