/*
 * Builds the geometry of surfaces that the solver wrote with the results. buildGeometry() reads
 * the record of the surface, sorts its faces into sets by way of addFaces(), applies the placement
 * and lets the face turner look at the result. makeCopy() builds on that for copied domains and
 * moves the vertices. As a surface may differ between timesteps, calculate() drops outdated
 * geometry before the base class works on it.
 */
#include "Corvane/src/regions/ResultsSurfaceGeometricZAQObject.h"

#include "Corvane/src/regions/FaceLists.h"
#include "Corvane/src/regions/ResultsSurfaceGeometry.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainTransformer.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/ZAQCore/Reads.h"
#include "yol/ZAQCore/SchedulerObject.h"

namespace yol {

namespace {

// Shared by all surfaces and null until setFaceTurner() is called; surfaces built before that keep
// their faces as they are in the file.
void (*turnFaces)(Geometry& surface) = nullptr;

// Faces of less than the common number of nodes repeat their last one.
std::span<const int> withoutRepeats(std::span<const int> nodes) {
    // Nodes 4, 7, 9, 9 become 4, 7, 9. At least one node is left, even if all are the same.
    while (nodes.size() > 1 && nodes[nodes.size() - 2] == nodes.back())
        nodes = nodes.first(nodes.size() - 1);
    return nodes;
}

void addFaces(const trovdi::DISurfaceGeometry& surface, ResultsSurfaceGeometry& geometry) {
    FaceLists faces;
    std::array<std::vector<int>, FaceLists::names.size()> numbers; // in the file, by face set
    int number = 0;
    const std::span<const int> list(surface.connectivity);
    // A negative number of nodes means faces of mixed size, with the size in front of the nodes:
    // 3, a, b, c, 4, d, e, f, g. With 0 the loop must not run, because i would not advance.
    for (size_t i = 0; i < list.size() && surface.nodesPerFace != 0;) {
        const bool isMixed = surface.nodesPerFace < 0;
        const int size = isMixed ? list[i++] : surface.nodesPerFace;
        // Checked before the part is taken, as a size that reaches past the end of the list would
        // read foreign memory.
        if (size < 0 || static_cast<size_t>(size) > list.size() - i)
            throw data::error(
                UserMsg("The faces of the surface '%1' are damaged in the results file.").arg(surface.name));
        const std::span<const int> nodes = list.subspan(i, static_cast<size_t>(size));
        // A face that isn't taken into a set gives a negative number. It is still counted below,
        // so that later faces keep their place in the file.
        if (const int set = faces.add(isMixed ? nodes : withoutRepeats(nodes)); set >= 0)
            numbers[static_cast<size_t>(set)].push_back(number);
        ++number;
        // Steps over the full width of the face, with the repeated nodes that were cut off only
        // for add().
        i += nodes.size();
    }
    faces.moveTo(geometry);
    std::vector<int> order;
    // Sorting into sets changes the order of faces. The file numbers are joined in the order in
    // which the geometry lists its sets, so values given per face in the file can be matched
    // later.
    for (const std::string& name : geometry.getFaceSetNames()) {
        const auto set = std::ranges::find(FaceLists::names, name) - FaceLists::names.begin();
        std::ranges::copy(numbers.at(static_cast<size_t>(set)), std::back_inserter(order));
    }
    geometry.setFileOrder(std::move(order));
}

} // namespace

void ResultsSurfaceGeometricZAQObject::setFaceTurner(void (*turner)(Geometry& surface)) {
    turnFaces = turner;
}

void ResultsSurfaceGeometricZAQObject::calculate(const std::string& event) {
    if (event == "geometry" && findScheduler(event)->takeOutdated())
        deleteAllGeometry(); // it was that of another timestep
    RegionGeometricZAQObject::calculate(event);
}

GeometryAutoPtr ResultsSurfaceGeometricZAQObject::makeCopy(const std::string& domain) {
    // The results know only the original domain, so the surface is built for that one and given
    // the name of the copy afterwards.
    GeometryAutoPtr surface =
        buildGeometry(SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(domain));
    if (!surface)
        return nullptr;
    surface->setDomain(domain);
    DataStorage::instance()->getGeometry(domain)->getTransformer().transformVertices(surface->getVertices());
    // Anything cached while the surface was built belongs to the vertices before the move.
    surface->clearCache();
    return surface;
}

GeometryAutoPtr ResultsSurfaceGeometricZAQObject::buildGeometry(const std::string& domain) {
    // For a surface across domains only the current domain gets the geometry; the others get null,
    // so the same faces aren't drawn several times.
    if (getBoolValue("Is Cross Domain Surface") && domain != getCurrentDomainName())
        return nullptr;
    const Reads::Calculation reading(findScheduler("geometry"), Reads::Calculation::Kind::more);
    TROVDIImp& results = *OpenCases::getShownResults(domain);
    trovdi::DISurfaceGeometry record = trovdi::readFor(UserMsg("Cannot read the surface '%1':\n%2").arg(getName()),
                                                       [&] { return results.getSurfaceGeometry(getPath()); });
    if (record.coordinates.empty())
        return nullptr; // only other timesteps have it

    auto surface = std::make_unique<ResultsSurfaceGeometry>();
    surface->setName(getPath());
    surface->setDomain(domain);
    surface->getVertices().redefine(std::move(record.coordinates));
    addFaces(record, *surface);
    if (const trovdi::DITransformInfo placement = results.getSurfaceTransformation(getPath()); placement.flags != 0)
        surface->setUpGeometryTransformer(DomainTransformer::makeTransformer(placement), true);
    surface->clearCache();
    // Comes last, when vertices, faces and placement are complete.
    if (turnFaces)
        turnFaces(*surface);
    return surface;
}

} // namespace yol
