#include "yol/UserInterface/ExternalInterface.h"

#include "yol/ZAQCore/ZAQInterface.h"

namespace yol {

UserInterface::Result ExternalInterface::runText(const std::string& zaq) {
    ZAQInterface::instance()->setBWCForNextProcessZAQ(true);
    return GUIInterface::runText(zaq);
}

} // namespace yol
