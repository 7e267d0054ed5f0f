/*
 * Turns the text of export options into settings of an ExportRequest. The text is split into
 * lines, parsed into a tree of objects, and two kinds of object are looked up in it, one for the
 * node ordering and one for the simplification. A setting whose object is absent keeps the value
 * the request came with.
 */
#include "gtm_common/export/Export.h"
#include "gtm_common/export/ZaqObject.h"
#include "gtm_common/support/Debug.h"
#include "gtm_common/support/Errors.h"
#include "yol/Utilities/StringUtilities.h"
#include "zaqparser/ZaqParser.h"

namespace gtm {

namespace {

std::string readOption(const ZaqObject& object) {
    const Routine routine("ZAQDatabase_readStringValue", "Read a ZAQ string parameter value.");
    const std::optional<std::string> option = object.value("Option");
    if (!option)
        fail(GTM_U_INVALID_ZAQ, "ZAQDatabase_readStringValue",
             "Unable to read the required parameter\n\nOption\n\nfor the object\n\n%s\n", object.path());
    routine.trace("%s/Option = |%s|\n", object.path(), *option);
    return *option;
}

// The choices are in the order of the enumeration.
template <class Enum>
Enum choose(const std::string& value, const Names& choices, const char* refusal) {
    // The position of the text becomes the enumerator's value, so the enumeration has to count
    // from 0 without gaps. "Cuthill McKee" is at position 2 and gives the third method; for bool,
    // the second choice gives true. The comparison is exact, including case.
    const auto found = std::ranges::find(choices, value);
    if (found == choices.end())
        fail(GTM_U_INVALID_ZAQ, "Model_writeDefFile", refusal, value);
    return static_cast<Enum>(found - choices.begin());
}

NodeOrdering readOrdering(const ZaqObject& object) {
    NodeOrdering ordering;
    ordering.method =
        choose<NodeOrdering::Method>(readOption(object), {"None", "Reverse Cuthill McKee", "Cuthill McKee"},
                                     "An invalid \"Option\" of\n\n%s\n\nhas been specified in \"NODE NUMBERING:\".\n");
    // Without a method the sorting isn't even read, so an invalid value of it goes unreported.
    if (ordering.method != NodeOrdering::Method::none)
        ordering.sorting = choose<NodeOrdering::Sorting>(
            object.value("Sorting Within Levels").value_or("None"), {"None", "Ascending", "Descending"},
            "An invalid value of\n\n%s\n\nhas been specified for \"Sorting Within Levels\".\n");
    return ordering;
}

} // namespace

void readControlText(const std::string& text, ExportRequest& request) {
    Names lines = splitLines(text);
    // Lines that begin with '>' after any leading blanks are dropped before the parser sees them.
    std::erase_if(lines, [](const std::string& line) { return yol::StringUtilities::trimmed(line).starts_with('>'); });
    const auto parsed = zaqapilt::zaqNewHandle();
    if (const zaqapilt::Error error = zaqapilt::loadZAQData(*parsed, lines))
        fail(GTM_U_INVALID_ZAQ, "ZAQDatabase_importZAQ",
             "The supplied ZAQ could not be processed. The ZAQ API reported\nthe following error:\n\n%s\n", *error);
    if (!parsed->root) // the text has no objects
        return;
    std::string unknown;
    // Other objects don't stop the export: they are gathered into one warning and then ignored.
    for (const zaqapilt::zaqNode& object : parsed->root->children)
        if (object.type != "NODE ORDERING" && object.type != "TOPOLOGY SIMPLIFICATION")
            unknown += object.segment() + "\n";
    if (!unknown.empty())
        publish(GTM_W_INVALID_INPUT_IGNORED, "Model_writeDefFile",
                "Only \"NODE ORDERING:\" and \"TOPOLOGY SIMPLIFICATION:\" count here, not\n\n%s", unknown);
    const ZaqObject root(parsed->root.get());
    if (const ZaqObject ordering = root.child("NODE ORDERING"))
        request.ordering = readOrdering(ordering);
    if (const ZaqObject simplification = root.child("TOPOLOGY SIMPLIFICATION"))
        request.simplifies =
            choose<bool>(readOption(simplification), {"None", "Simplify 2D Regions"},
                         "An invalid \"Option\" of\n\n%s\n\nhas been specified in \"TOPOLOGY SIMPLIFICATION:\".\n");
}

} // namespace gtm
