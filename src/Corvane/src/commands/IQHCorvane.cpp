/*
 * Answers text queries by looking up a function under the name before the first comma and handing
 * it the rest. The functions sit in one static map shared by all handlers, so each must be
 * registered before a query asks for it.
 */
#include "Corvane/src/commands/IQHCorvane.h"

#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ActionExecutor.h"

namespace yol {

static std::map<std::string, IQHCorvane::QueryFunction>& queryFunctions() {
    static std::map<std::string, IQHCorvane::QueryFunction> functions;
    return functions;
}

void IQHCorvane::registerQueryFunction(const std::string& name, QueryFunction function) {
    if (!queryFunctions().emplace(name, std::move(function)).second)
        throw internal::error(UserMsg("Duplicate query string '%1'").arg(name));
}

void IQHCorvane::clearQueryFunctions() {
    queryFunctions().clear();
}

std::string IQHCorvane::answerQuery(const std::string& query) {
    // Without a comma this is the query's length: the whole query is the name and the argument is
    // empty.
    const size_t comma = std::min(query.find(','), query.size());
    const std::string name = StringUtilities::removeWhitespace(query.substr(0, comma));
    const auto function = queryFunctions().find(name);
    if (function == queryFunctions().end())
        throw zaq::invalid(UserMsg("A query handler for query '%1' was not found.").arg(name));
    return function->second(StringUtilities::removeWhitespace(query.substr(std::min(comma + 1, query.size()))));
}

Names IQHCorvane::splitArguments(const std::string& argument) {
    // The extra first word lets splitAction parse the argument like a command; its token is
    // dropped again below.
    Names tokens = ActionExecutor::splitAction("query " + argument);
    tokens.erase(tokens.begin());
    return tokens;
}

} // namespace yol
