/*
 * Checks the arguments of the highlight action, warns about regions that don't exist and then has
 * highlights generated for one domain after the other.
 */
#include "Corvane/src/regions/HighlightExecutor.h"

#include "Corvane/src/regions/RegionHighlights.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectNames.h"

namespace yol {

void HighlightExecutor::invoke(const Names& tokens) {
    Names regions, domains;
    // The first token is passed over unread, so the list must hold at least one.
    for (const std::string& token : std::span(tokens).subspan(1)) {
        const auto [name, value] = StringUtilities::splitNameValue(token);
        if (token.find('=') == std::string::npos || (name != "regionlist" && name != "domainlist"))
            throw zaq::invalid(
                withNameHint(UserMsg("Invalid parameter '%1' for action '%2'.").arg(token).arg("highlight"), name,
                             {"regionlist", "domainlist"}));
        (name == "regionlist" ? regions : domains) = StringUtilities::stringToVector(value, ';');
    }
    // An unknown name only draws a warning; the list goes on unfiltered to the generator.
    for (const std::string& region : regions)
        if (!region.empty() && !findNamedObject(region))
            Shortfalls::reportUnlessShown(
                {UserMsg("'%1' is not highlighted: there is no such region.").arg(region), errorType::warning}, true);
    // With no domains given the loop still runs once, with an empty name.
    for (const std::string& domain : domains.empty() ? Names{""} : domains)
        pregenerateRegionHighlights(regions, domain); // a region need not lie in every domain
}

} // namespace yol
