/*
 * Switches the variables between hybrid and conservative boundary values. It gathers the changes
 * for all variables as one ZAQ text and applies them in a single update, after the loop over the
 * objects has ended.
 */
#include "yol/ActionFunctions/VariablesExecutor.h"

#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/ZAQCore/ActionOptions.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQObject.h"
#include "yol/ZAQParseUtilities/ZAQBuilder.h"

namespace yol {

void VariablesExecutor::invoke(const Names& tokens) {
    const std::string kind = ActionOptions(tokens, {"boundary values"}).get("boundary values");
    // The comparison is exact, so "hybrid" in lower case is refused.
    if (kind != "Hybrid" && kind != "Conservative")
        throw zaq::invalid(UserMsg("Boundary values can be Hybrid or Conservative, not '%1'.").arg(kind));
    ZAQCoreAPI& core = *ZAQCoreAPI::instance();
    ZAQBuilder text;
    // Variables that already show the wanted kind are passed over. Hybrid is set only where "Has
    // Hybrid Values" is true.
    for (const ZAQObject* variable : core.getObjectsByCategory("variable"))
        if (variable->getValue("Boundary Values") != kind &&
            (kind != "Hybrid" || variable->getBoolValue("Has Hybrid Values"))) {
            text.pushRoot(variable->getPath());
            text.addParam("Boundary Values", kind);
            text.popAll();
        }
    core.processZAQ(text.getZAQ(), zaqUpdateNormal);
}

} // namespace yol
