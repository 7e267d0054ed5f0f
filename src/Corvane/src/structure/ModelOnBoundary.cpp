/*
 * Checks that a structural model lies on its boundary and warns when it hardly does. Where the
 * boundary's mesh can move, the model's geometry is first computed at the first timestep, then
 * looked up again and checked. The check asks for the share of nodes on the boundary, and for the
 * covered area when that share is small.
 */
#include "Corvane/src/structure/ModelOnBoundary.h"

#include "Corvane/src/loading/TimeTravel.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/structure/VorynGeometry.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectNames.h"

namespace yol {

namespace {

// Nodes may lie beside it though their elements, if large, lie on it.
bool bearsLoads(const VorynGeometry& model) {
    const ElementAreas& covered = model.getCorners().getAreas();
    const FloatYOLVector& areas = model.getFaceAreas();
    double loaded = 0, whole = 0;
    for (size_t element = 0; element < areas.size(); ++element)
        loaded += covered.getCover(element) * double(areas[element]);
    for (const Geometry* part : model.getPartsOfBoundary())
        whole += part->getFaceAreas().getSum();
    // With a boundary of area 50, covered elements of area 6 are enough and those of area 4 are
    // not.
    return loaded > 0.1 * whole;
}

void showFirstTimestep(GeometricZAQObject& surface, const Names& domains) {
    const TROVDIImp& results = *OpenCases::getDI(domains.front(), "");
    const int first = results.getTransientInfoMap().begin()->first;
    // The model stays as it is when the first timestep is already shown, or when the configuration
    // has changed since that one.
    if (first == results.getCurrentTimestep() || results.configurationChangedSince(first))
        return;
    TimeTravel travel({surface.getPath()});
    // The geometry is computed while travel still exists, and only if the timestep was reached.
    if (travel.goTo(StringUtilities::pathBaseName(getPathOfCase(domains.front())), first))
        surface.computeObjectGeometry();
}

} // namespace

bool canMove(const Names& domains) {
    // One domain is enough, but it needs both several timesteps and a rotation or moving vertices.
    // Without open results it does not count.
    return std::ranges::any_of(domains, [](const std::string& domain) {
        TROVDIImp* results = OpenCases::getDI(domain, "");
        return results && results->getTransientInfoMap().size() > 1 &&
               (results->hasStateRotationAngle(domain) || results->hasMovingVertices(domain));
    });
}

void bringOntoBoundary(GeometricZAQObject& surface) {
    GeometricZAQObject* const boundary = VorynGeometry::findBoundary(surface);
    if (!boundary || !canMove(boundary->getDomainList())) // a hidden model is made when somebody asks for it
        return;
    const VorynGeometry* model = VorynGeometry::find(surface);
    if (!model || !model->isMapped() || model->isOfMovingPart())
        return;
    showFirstTimestep(surface, model->getDomainsOfBoundary());
    // Computing the geometry may have replaced the model, so the pointer from before is not used
    // again.
    if (VorynGeometry* now = VorynGeometry::find(surface))
        warnUnlessOnBoundary(*now);
}

void warnUnlessOnBoundary(VorynGeometry& model) {
    const GeometricZAQObject& surface = model.getSurface();
    // Both must fail: if 8 % of the nodes lie on the boundary but large elements cover a third of
    // it, there is no warning. The areas are summed only when the nodes are few.
    if (model.getSuccessPercentage() < 10 && !bearsLoads(model)) // other units let a corner at the origin touch it
        warn(UserMsg("%1: %2 % of its nodes lie on '%3', so its loads mean nothing. Are the lengths of '%4' in [%5]?")
                 .arg(surface.getName())
                 .arg(model.getSuccessPercentage())
                 .arg(model.getBoundary().getName())
                 .arg(surface.getValue("Input File"))
                 .arg(surface.getValue("File Units")));
}

} // namespace yol
