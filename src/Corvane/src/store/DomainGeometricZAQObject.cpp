/*
 * Supplies the mesh of a domain and of its copies, building them when they are first asked for and
 * leaving them in the data store, which owns them. A mesh goes through two stages: readMesh() gets
 * it from the results and may run in parallel, then takeMesh() places it, stores it and adds the
 * vibration, one mesh at a time. Copies are derived from the stored master, so it must be there
 * first, and they are dropped when their transformations change. Rebuilding many domains also
 * measures how coarsely their coordinates are rounded and warns of the worst.
 */
#include "Corvane/src/store/DomainGeometricZAQObject.h"

#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/DomainTransformer.h"
#include "Corvane/src/store/LooseValues.h"
#include "Corvane/src/store/NoNumbers.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Utilities/BoolFromEnvironment.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/ZAQCore/SchedulerObject.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

#include <cfloat>
#include <span>

namespace yol {

namespace {

const BoolFromEnvironment usesNodesOnly("LUMORA_NODAL_DATA_ONLY");
const char* const wireframePath = "/WIREFRAME:Wireframe";

std::map<std::string, DomainGeometricZAQObject::Calculation> calculations; // by event

void writeMeshStatistics(ZAQObject& domain, const Geometry& mesh) {
    // The map gives 0 for a type that the mesh lacks, so counts left from an earlier mesh are
    // overwritten too.
    std::map<ShapeType, size_t> counts;
    for (const ShapeSet* set : mesh.getElementSets())
        counts[set->getType()] += set->size();
    domain.setValue("Number of Nodes", std::to_string(mesh.getVertices().size()));
    domain.setValue("Number of Elements", std::to_string(mesh.getNumElements()));
    for (const auto& [type, parameter] : {std::pair{ShapeType::Tetrahedron, "Number of Tetrahedra"},
                                          {ShapeType::Wedge, "Number of Wedges"},
                                          {ShapeType::Pyramid, "Number of Pyramids"},
                                          {ShapeType::Hexahedron, "Number of Hexahedra"},
                                          {ShapeType::Polyhedron, "Number of Polyhedra"}})
        domain.setValue(parameter, std::to_string(counts[type]));
}

// The distance between neighbouring numbers that may stand for a place in a mesh.
struct Coarseness {
    double inCells = 0;  // in mean lengths of the elements' edges
    double inLayers = 0; // in the height of the thinnest ones, but for a few
};

// Floats lie farther apart the larger they are: at 1000 the next one is about 0.00006 away, at 1
// only about 0.0000001.
double spacingAt(float place) {
    return double(std::nextafter(std::abs(place), FLT_MAX) - std::abs(place));
}

struct Edges {           // of an element
    double length = 0;   // the mean
    double rounding = 0; // of the shortest, which leads across the layer: along it, places may be rounded as they like
};

// Walks around each face, so an edge shared by two faces is counted twice. In a closed element
// that holds for all edges and leaves the mean as it is.
Edges measureEdges(const Shape& element, const TripletYOLVector& vertices) {
    const int* const nodes = element.getVertices();
    Triplet place, edge;
    float shortest = FLT_MAX; // squared
    double sum = 0, edges = 0;
    for (int f = 0, count = element.getNumFaces(); f < count; ++f) {
        const std::span<const LocalNode> face = element.getFace(f);
        // Starting from the last corner includes the edge that closes the face.
        Triplet last = vertices[size_t(nodes[face.back()])];
        for (const LocalNode corner : face) {
            const Triplet next = vertices[size_t(nodes[corner])], way = next - last;
            const float square = way.dot(way);
            sum += std::sqrt(double(square));
            ++edges;
            // Edges of no length, as in collapsed elements, are no measure of a layer and would
            // lead to a division by zero.
            if (square > 0 && square < shortest) {
                shortest = square;
                place = last;
                edge = way;
            }
            last = next;
        }
    }
    Edges found{edges > 0 ? sum / edges : 0};
    // Adds up the spacing along the edge's direction, relative to its length. An edge (0, 0, 0.25)
    // at the place (1000, 0, 1000) gives 0.25 * 0.00006 / 0.0625, about 0.00024; the large x adds
    // nothing, as the edge has no part in it. Without a usable edge the rounding stays 0.
    for (size_t c = 0; c < 3 && shortest < FLT_MAX; ++c)
        found.rounding += std::abs(double(edge[c])) * spacingAt(place[c]) / double(shortest);
    return found;
}

Coarseness findCoarseness(const DomainGeometry& mesh) {
    constexpr size_t samples = 1000, few = 200; // one in so many may be thinner
    const TripletYOLVector& vertices = mesh.getVertices();
    const Extents& extents = mesh.getExtents();
    float farthest = 0;
    for (size_t c = 0; c < 3 && !extents.min.isUndefined(); ++c)
        farthest = std::max({farthest, std::abs(extents.min[c]), std::abs(extents.max[c])});
    double length = 0;
    std::vector<double> inLayers;
    // The step grows with the set, so that at most 1000 elements of each are measured: a set of
    // 5000 has a step of 6 and gives 834.
    for (const ShapeSet* set : mesh.getElementSets())
        for (size_t i = 0; i < set->size(); i += set->size() / samples + 1) {
            const Edges edges = measureEdges((*set)[i], vertices);
            length += edges.length;
            inLayers.push_back(edges.rounding);
        }
    // Covers a mesh without elements as well, for which the list is empty and has no element to
    // pick below.
    if (!(length > 0))
        return {};
    // Sorted from the largest down, the element at this place has the few worst before it: of 834
    // samples, 834 / 200 = 4 are passed over.
    const auto most = inLayers.begin() + int64_t(inLayers.size() / few);
    std::ranges::nth_element(inLayers, most, std::greater());
    // The number of samples divided by the sum of their lengths is one over the mean length, so
    // the first figure is the spacing at the farthest coordinate in mean lengths.
    return {spacingAt(farthest) * double(inLayers.size()) / length, *most};
}

} // namespace

// A second calculation for the same event replaces the first.
void DomainGeometricZAQObject::setCalculation(const std::string& event, Calculation calculation) {
    calculations[event] = calculation;
}

void DomainGeometricZAQObject::calculate(const std::string& event) {
    if (const auto found = calculations.find(event); found != calculations.end())
        found->second(*this);
}

// Whatever says how the copies lie concerns all that is made from their meshes.
void DomainGeometricZAQObject::paramChanged(const ParamDefinition& parameter) {
    ResGeometricZAQObject::paramChanged(parameter);
    // A point that is given counts, and one that shall not count is forgotten.
    const std::string &name = parameter.getName(), point = "Zero Theta Point",
                      isDefined = "Is Zero Theta Point Defined";
    // The two settings agree after either change: a point equal to its default counts as not
    // given, and switching the point off puts that default back.
    if (name == point)
        setValue(isDefined, parameter.getText() == parameter.getDefaultValue() ? "false" : "true");
    else if (name == isDefined && !parameter.getBoolValue())
        setValue(point, getParam(point)->getDefaultValue());
    // With a single instance there are no copies to lay out, so the geometry needn't be made
    // again.
    if (parameter.getFacets().event == "instance" && getValue("Number of Data Instances") != "1")
        findScheduler("geometry")->setPending();
}

// False means that the copies lie as before, and what is stored of them stays.
bool DomainGeometricZAQObject::setCopies(std::vector<GeomTransformer> copies) {
    if (copies == copies_)
        return false;
    // The old copies and their variables must go before the list is replaced, since their paths
    // come from the old numbers. Numbers start at 1, as 0 is the domain itself.
    for (int number = 1; number <= getNumCopies(); ++number) {
        const std::string path = SupplementaryGeometryUtilities::makeSupplementaryGeometryPath(getPath(), number);
        DataStorage::instance()->clearVariables(DataStorage::ClearAllVariables, path);
        DataStorage::instance()->clearGeometry(path);
    }
    copies_ = std::move(copies);
    // New copies are made at once only if the mesh is there already; otherwise they wait until it
    // is asked for.
    if (hasGeometry())
        getGeometry();
    return true;
}

std::vector<std::string> DomainGeometricZAQObject::getDomainNameList() const {
    return {getPath()};
}

// Accepts the path of this domain or of one of its copies, and gives null for others.
Geometry* DomainGeometricZAQObject::getGeometry(const std::string& path) {
    if (!isAvailable() ||
        SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(path) != getPath())
        return nullptr;
    if (!hasGeometry())
        buildGeometry();
    Geometry* stored = getGeometryInStorage(path);
    // For the domain itself, what is stored is the answer, even if it is null because the mesh
    // couldn't be built. Only copies are made here.
    return stored || path == getPath() ? stored : buildCopy(path);
}

// Copy number 1 uses the first transformation in the list. A number outside the list, or a master
// that isn't stored, gives null.
Geometry* DomainGeometricZAQObject::buildCopy(const std::string& path) {
    Geometry* const master = getGeometryInStorage(getPath());
    const int number = SupplementaryGeometryUtilities::getInstance(path);
    if (!master || number < 1 || static_cast<size_t>(number) > copies_.size())
        return nullptr;
    auto copy = std::make_unique<DomainGeometry>();
    copy->setName(path);
    copy->setDomain(path);
    copy->setVariableSearchLocation(master->getVariableSearchLocation());
    copy->followMaster(dynamic_cast<const DomainGeometryBase&>(*master));
    copy->setUpGeometryTransformer(copies_[static_cast<size_t>(number) - 1]);
    copy->setMasterGeom(master, !isTBRFlutterDomain());
    Geometry* stored = DataStorage::instance()->setGeometry(std::move(copy));
    // The copy starts from the master's vertices as they vibrate now, and this adds the difference
    // for its own passage. The cache is cleared afterwards, since it may hold values of the
    // earlier places.
    DataStorage::instance()->followVibration(path, stored->getVertices());
    stored->clearCache();
    return stored;
}

std::vector<Geometry*> DomainGeometricZAQObject::getGeometry() {
    if (!isAvailable()) // its mesh may wait for the user to come back to its timesteps
        return {};
    for (const std::string& path : SupplementaryGeometryUtilities::getAllDomainGeometryPaths(getPath(), false))
        getGeometry(path);
    return getGeometryInStorage();
}

Geometry* DomainGeometricZAQObject::getGeometryInStorage(const std::string& path) const {
    return DataStorage::instance()->getStoredGeometry(path);
}

// Lists only what is stored and builds nothing, so deleting variables doesn't cause a mesh to be
// read.
std::vector<Geometry*> DomainGeometricZAQObject::getGeometryInStorage() const {
    std::vector<Geometry*> geometries;
    for (const std::string& path : SupplementaryGeometryUtilities::getAllDomainGeometryPaths(getPath(), false))
        if (Geometry* geometry = getGeometryInStorage(path))
            geometries.push_back(geometry);
    return geometries;
}

bool DomainGeometricZAQObject::hasGeometry() const {
    return DataStorage::instance()->isGeometryStored(getPath());
}

void DomainGeometricZAQObject::deleteVariable(const std::string& name) {
    for (Geometry* mesh : getGeometryInStorage())
        mesh->deleteVariable(name);
}

void DomainGeometricZAQObject::deleteAllVariables() {
    for (Geometry* mesh : getGeometryInStorage())
        mesh->deleteAllVariables();
}

Geometry* DomainGeometricZAQObject::buildGeometry() {
    TROVDIImp* results = OpenCases::getDI(getPath(), "");
    if (!results)
        return nullptr;
    std::unique_ptr<DomainGeometry> mesh = readMesh(*results);
    NoNumbers::warnOfPlaces(getPath(), NoNumbers::countPlaces(*mesh), mesh->getVertices().size());
    return takeMesh(std::move(mesh));
}

// May run beside others, and knows no object but this.
std::unique_ptr<DomainGeometry> DomainGeometricZAQObject::readMesh(TROVDIImp& results) const {
    const std::string path = getPath();
    std::unique_ptr<DomainGeometry> mesh =
        DomainGeometry::make(trovdi::readFor(UserMsg("Cannot read the mesh of domain '%1':\n%2").arg(getName()),
                                             [&] { return results.getDomainGeometry(path); }));
    // Where values must be scattered to the nodes, variables are looked for at the elements,
    // unless the environment asks for nodes only.
    if (results.variableScatteringNeeded(path) && !usesNodesOnly)
        mesh->setVariableSearchLocation(VarLocation::Element);
    drawInLooseVertices(mesh->getVertices(), *mesh);
    mesh->clearCache();
    return mesh;
}

// Takes ownership of a mesh in the file's frame. It changes the store and this object's
// parameters, so it must not run beside others as readMesh() may.
Geometry* DomainGeometricZAQObject::takeMesh(std::unique_ptr<DomainGeometry> mesh) {
    const std::string path = getPath();
    if (DomainTransformer* transformer = DataStorage::instance()->getDomainTransformer()) {
        const GeomTransformer placement = transformer->getCurrentTransformer(path).transformer;
        if (placement.hasRotation() || placement.hasTranslation() || DataStorage::vibrates(path)) {
            // The file's vertices are kept before they are placed, since later timesteps place
            // them anew from there. If the mesh is neither placed nor vibrating, the list stays
            // empty, which means that the shown vertices are the file's.
            mesh->getVerticesOfFile() = mesh->getVertices();
            placement.transformVertices(mesh->getVertices());
            mesh->clearCache();
        }
        transformer->applyPendingTransforms({path});
    }
    Geometry* stored = DataStorage::instance()->setGeometry(std::move(mesh));
    // The vibration comes after the placement, because it is added to placed vertices.
    DataStorage::instance()->followVibration(path, stored->getVertices());
    stored->clearCache();
    writeMeshStatistics(*this, *stored);

    const ZAQObject* reader = CaseObjects::findReader();
    if (reader && reader->getBoolValue("Load Domain Geometry On Demand") &&
        ZAQCoreAPI::instance()->hasObject(wireframePath))
        ZAQCoreAPI::instance()->forceUpdate({wireframePath});
    return stored;
}

void DomainGeometricZAQObject::rebuildGeometries(const std::vector<DomainGeometricZAQObject*>& domains, bool onDemand) {
    struct Mesh {
        DomainGeometricZAQObject* domain;
        TROVDIImp* results;
        std::unique_ptr<DomainGeometry> geometry{};
        Coarseness coarseness{};
        std::size_t withoutPlace = 0;
    };
    std::vector<Mesh> meshes;
    // On demand, only meshes that are loaded already are read again; the others wait until someone
    // asks for them. Domains without open results are left out.
    for (DomainGeometricZAQObject* domain : domains)
        if (TROVDIImp* results = OpenCases::getDI(domain->getPath(), "");
            results && (!onDemand || domain->hasGeometry()))
            meshes.push_back({domain, results});
    // Some at a time, so that the user sees how far it is and can stop it.
    const bool isOneByOne =
        !std::ranges::all_of(meshes, [](const Mesh& m) { return m.results->canReadDomainsAtOnce(); });
    // A single file that can't be read in parallel makes the whole run go one by one.
    const size_t atOnce = isOneByOne ? 1 : 64;
    std::pair<double, std::string> coarsest, thinnest;
    ProgressTracker progress(UserMsg("Loading"), true);
    // One step for each batch, named after its first domain: 130 meshes make three steps, starting
    // at 0, 64 and 128, the last with only 2 meshes.
    for (size_t first = 0; first < meshes.size(); first += atOnce)
        progress.add(meshes[first].domain->getName(), 1, 1);
    for (size_t first = 0; first < meshes.size(); first += atOnce) {
        progress.start(meshes[first].domain->getName());
        const std::span some = std::span(meshes).subspan(first, std::min(atOnce, meshes.size() - first));
        for (const Mesh& mesh : some) // first, since two meshes may not fit into the memory
            DataStorage::instance()->clearGeometry(mesh.domain->getPath());
        // With a grain of 1 each call gets one mesh, so the end of the range isn't needed. Each
        // call writes to its own entry alone.
        parallelFor(some.size(), 1, [&](size_t i, size_t) {
            Mesh& mesh = some[i];
            mesh.geometry = mesh.domain->readMesh(*mesh.results);
            mesh.coarseness = findCoarseness(*mesh.geometry);
            mesh.withoutPlace = NoNumbers::countPlaces(*mesh.geometry);
        });
        // Back on one thread, since taking a mesh changes the store. What is needed of the
        // geometry is read before it is moved away.
        for (Mesh& mesh : some) {
            const auto [inCells, inLayers] = mesh.coarseness;
            // Pairs compare by their number first, so the largest one brings the name of its
            // domain along.
            coarsest = std::max(coarsest, {inCells, mesh.domain->getName()});
            thinnest = std::max(thinnest, {inLayers, mesh.domain->getName()});
            NoNumbers::warnOfPlaces(mesh.domain->getPath(), mesh.withoutPlace, mesh.geometry->getVertices().size());
            mesh.domain->takeMesh(std::move(mesh.geometry));
        }
    }
    // Rounding moves a place by half the spacing at most, hence 50 for a percentage: 0.03 cells
    // are told as 2 %. Across a layer both of its ends may be off, hence 100. The second warning
    // appears only without the first, which already includes the layers.
    if (constexpr double harmless = 0.01; coarsest.first > harmless)
        warn(UserMsg(
                 "The mesh of '%1' lies far from the origin. Its places are rounded by up to %2 % of the length of a "
                 "cell, and volumes and areas are wrong by as much. In the thinnest layers of '%3' that is up to %4 % "
                 "of their height, and gradients there, as at walls, are wrong by as much or more. Write it with an "
                 "origin near by.")
                 .arg(coarsest.second)
                 .arg(static_cast<int>(std::ceil(50 * coarsest.first)))
                 .arg(thinnest.second)
                 .arg(static_cast<int>(std::ceil(100 * thinnest.first))));
    else if (constexpr double tolerable = 0.05; thinnest.first > tolerable)
        warn(UserMsg(
                 "'%1' has layers of cells that are too thin for their distance from the origin. Their places are "
                 "rounded by up to %2 % of their height, and gradients in them, as at walls, are wrong by as much or "
                 "more.")
                 .arg(thinnest.second)
                 .arg(static_cast<int>(std::ceil(100 * thinnest.first))));
}

// Earlier settings are dropped first, so that the record holds the values of this moment and
// nothing older.
void DomainGeometricZAQObject::rememberResultsSettings() {
    resultsSettings_.clear();
    visitParameters(
        [this](const ParameterFacets& facets, const std::string& value) { resultsSettings_[facets.name] = value; });
}

// The record is updated with the parameter, so that a value from the results doesn't later look
// like a change to it. Nothing is set pending.
void DomainGeometricZAQObject::setFromResults(const std::string& parameter, const std::string& value) {
    setValueWithoutPending(parameter, value);
    resultsSettings_[parameter] = value;
}

bool DomainGeometricZAQObject::isTBRFlutterDomain() const {
    return getBoolValue("Is TBR Flutter Domain");
}

} // namespace yol
