/*
 * Joins the parts of a viewer name into one text and takes such a text apart again. Parsing drops
 * the tag first and then works from both ends: the last two colons bound frame and instance,
 * endOfDomain finds the colon behind the domain, and the object path begins at the next slash. The
 * results are assigned after the last check.
 */
#include "yol/Utilities/ViewerName.h"

#include "yol/Utilities/StringUtilities.h"

namespace yol {

std::string ViewerName::buildViewerName(const std::string& domain, const std::string& object, const std::string& frame,
                                        int instance, bool withBBoxTag) {
    return (withBBoxTag ? "\t" : "") + buildDomainObjPair(domain, object) + ":" + frame + ":" +
           std::to_string(instance);
}

namespace {

// Where the ":" after the domain stands. The domain is empty or ends in "TYPE:name", so it is the second ":" of the
// first component that has two.
size_t endOfDomain(const std::string& name) {
    // An empty domain leaves its colon at the very front, where the count below would take it for
    // the first of two.
    if (name.starts_with(':'))
        return 0;
    int colons = 0;
    for (size_t i = 0; i < name.size(); ++i) {
        if (name[i] == '/')
            colons = 0;
        else if (name[i] == ':' && ++colons == 2)
            return i;
    }
    return std::string::npos;
}

} // namespace

bool ViewerName::parseViewerName(const std::string& taggedName, std::string& domain, std::string& sub,
                                 std::string& object, int& instance, std::string& frame) {
    const std::string name = viewerNameWithoutBBox(taggedName);
    const size_t instanceColon = name.rfind(':');
    // With the colon at 0, instanceColon - 1 would wrap around and the next search would cover the
    // whole name.
    if (instanceColon == std::string::npos || instanceColon == 0)
        return false;
    const size_t frameColon = name.rfind(':', instanceColon - 1);
    const size_t domainEnd = endOfDomain(name);
    if (frameColon == std::string::npos || domainEnd >= frameColon)
        return false;
    // In /CASE:a:/PLANE:P:Cartesian:0 the domain ends at 7, the object begins at 8 and the frame
    // colon is at 16, so sub is empty. A missing slash gives npos, which fails the comparison
    // below.
    const size_t objectBegin = name.find('/', domainEnd);
    int number = 0;
    if (objectBegin >= frameColon || !StringUtilities::toNumber(name.substr(instanceColon + 1), number))
        return false;

    domain = name.substr(0, domainEnd);
    sub = name.substr(domainEnd + 1, objectBegin - domainEnd - 1);
    object = name.substr(objectBegin, frameColon - objectBegin);
    frame = name.substr(frameColon + 1, instanceColon - frameColon - 1);
    instance = number;
    return true;
}

} // namespace yol
