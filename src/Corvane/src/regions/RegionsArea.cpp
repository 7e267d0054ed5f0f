/*
 * Makes the geometry and object types of regions known to the program, sets the parser for lists
 * of domain names and adds the "highlight" action.
 */
#include "Corvane/src/regions/RegionsArea.h"

#include "Corvane/src/commands/Actions.h"
#include "Corvane/src/regions/BoundaryGeometry.h"
#include "Corvane/src/regions/HighlightExecutor.h"
#include "Corvane/src/regions/PostDomainNameListParser.h"
#include "Corvane/src/regions/RegionGeometricZAQObject.h"
#include "Corvane/src/regions/ResultsSurfaceGeometricZAQObject.h"
#include "Corvane/src/regions/ResultsSurfaceGeometry.h"

namespace yol {

void registerRegions() {
    BoundaryGeometry::registerType();
    RegionGeometricZAQObject::registerBaseType();
    BoundaryGeometricZAQObject::registerBaseType();
    ResultsSurfaceGeometry::registerType();
    ResultsSurfaceGeometricZAQObject::registerBaseType();

    // Static because GeometricZAQObject is handed its address, which has to stay valid after this
    // function has returned.
    static PostDomainNameListParser domainLists;
    GeometricZAQObject::setDomainNameListParser(&domainLists);

    addAction({"highlight"}, new HighlightExecutor);
}

} // namespace yol
