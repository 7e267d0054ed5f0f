/*
 * Keeps one finder function per name in a map built on first use; get returns it only for
 * parameters marked internal, and define replaces an earlier one.
 */
#include "yol/ZAQCore/ResultParameters.h"

namespace yol::ResultParameters {

static std::unordered_map<std::string, Find>& all() {
    static std::unordered_map<std::string, Find> finders;
    return finders;
}

void define(const std::string& name, Find find) {
    all()[name] = find;
}

Find get(const ParameterFacets& facets) {
    if (facets.internal != ParameterFacets::Internal::yes)
        return nullptr;
    const auto found = all().find(facets.name);
    return found == all().end() ? nullptr : found->second;
}

} // namespace yol::ResultParameters
