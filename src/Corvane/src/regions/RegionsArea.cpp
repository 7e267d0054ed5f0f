#include "Corvane/src/regions/RegionsArea.h"

#include "Corvane/src/commands/Actions.h"
#include "Corvane/src/regions/BoundaryGeometry.h"
#include "Corvane/src/regions/HighlightExecutor.h"
#include "Corvane/src/regions/PostDomainNameListParser.h"
#include "Corvane/src/regions/PostObjectExpander.h"
#include "Corvane/src/regions/RegionGeometricZAQObject.h"
#include "Corvane/src/regions/ResultsSurfaceGeometricZAQObject.h"
#include "Corvane/src/regions/ResultsSurfaceGeometry.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

void registerRegions() {
    BoundaryGeometry::registerType();
    RegionGeometricZAQObject::registerBaseType();
    BoundaryGeometricZAQObject::registerBaseType();
    ResultsSurfaceGeometry::registerType();
    ResultsSurfaceGeometricZAQObject::registerBaseType();

    static PostDomainNameListParser domainLists;
    GeometricZAQObject::setDomainNameListParser(&domainLists);
    static PostObjectExpander objects;
    GenericZAQObject::setObjectFinder(&objects);
    ObjectDB::instance()->registerSearchIF(&objects);

    addAction({"highlight"}, new HighlightExecutor);
}

} // namespace yol
