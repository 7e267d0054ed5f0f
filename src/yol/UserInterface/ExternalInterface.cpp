/*
 * Asks for conversion anew before every text, then runs it as the base does.
 */
#include "yol/UserInterface/ExternalInterface.h"

namespace yol {

UserInterface::Result ExternalInterface::runText(const std::string& zaq, ZAQInterface::Step step) {
    ZAQInterface::instance()->setBWCForNextProcessZAQ(true);
    return GUIInterface::runText(zaq, step);
}

} // namespace yol
