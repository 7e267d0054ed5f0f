/*
 * On "render", redraws the parent alone if it is a graphic object and everything for another
 * parent; other events, or a parent that can't be found, have no effect.
 */
#include "Corvane/src/views/ObjectTransformZAQObject.h"

#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/ViewerClient.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

void ObjectTransformZAQObject::calculate(const std::string& event) {
    ZAQObject* parent = ObjectDB::instance()->getObjectByPath(getParentPath());
    if (event != "render" || !parent)
        return;
    if (dynamic_cast<GeometricZAQObject*>(parent))
        ViewerClient().redraw({parent->getPath()});
    else
        ViewerClient().redrawAll(); // a case: whatever lies on its domains
}

} // namespace yol
