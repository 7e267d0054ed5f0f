#include "Corvane/src/compare/DifferenceVariables.h"

#include "Corvane/src/compare/BoundaryInterpolant.h"
#include "Corvane/src/compare/CellsAtEdge.h"
#include "Corvane/src/compare/ComparisonZAQObject.h"
#include "Corvane/src/compare/CurvedInterpolant.h"
#include "Corvane/src/compare/MovedWalls.h"
#include "Corvane/src/compare/PlacesInOthers.h"
#include "Corvane/src/compare/SeparateFlows.h"
#include "Corvane/src/compare/SubtractedValues.h"
#include "Corvane/src/compare/TwinDomains.h"
#include "Corvane/src/compare/TwinFaces.h"
#include "Corvane/src/compare/TwinPlaces.h"
#include "Corvane/src/compare/UnmovedBoundaries.h"
#include "Corvane/src/regions/RegionUtilities.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/FrozenCopies.h"
#include "Corvane/src/store/MeshNumbering.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/StationaryFrame.h"
#include "Corvane/src/variables/ElementExpressions.h"
#include "Corvane/src/variables/GroupVariables.h"
#include "Corvane/src/variables/PostGeometryVariableProvider.h"
#include "Corvane/src/variables/SurfaceMapping.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/DomainGeometryBase.h"
#include "yol/GeomDataAccess/SampledSurface.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/FacesOfParts.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/Interpolant.h"
#include "yol/Geometry/PlacesOnFaces.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/Geometry/Variable.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/ZAQCore/ObjectDB.h"

#include <atomic>
#include <list>
#include <ranges>

namespace yol {

namespace {

constexpr size_t valuesInBlock = 1 << 16;

// --- Where the values of the other case are

// More than a side: a part that merely stands on another one isn't there in its place.
bool shareSpace(const Extents& one, const Extents& other) {
    constexpr float some = 0.01f;
    for (size_t axis = 0; axis < 3; ++axis) {
        const float common = std::min(one.max[axis], other.max[axis]) - std::max(one.min[axis], other.min[axis]);
        if (!(common > some * std::min(one.max[axis] - one.min[axis], other.max[axis] - other.min[axis])))
            return false;
    }
    return true;
}

bool isSameMesh(const Geometry& one, const Geometry& other) {
    const std::string mode = findComparison()->getValue("Same Mesh Detection Mode");
    const auto copyOf = [](const Geometry& mesh) {
        return SupplementaryGeometryUtilities::getInstance(mesh.getName());
    };
    if ((mode != "Same Mesh" && mode != "Auto Detect") || copyOf(one) != copyOf(other) ||
        one.getNumVertices() != other.getNumVertices() || one.getNumElements() != other.getNumElements() ||
        one.getNumFaces() != other.getNumFaces() || one.getElementSets().size() != other.getElementSets().size())
        return false;
    if (mode == "Same Mesh")
        return true;
    std::atomic<bool> differ = false;
    const Triplet *a = one.getVertices().data(), *b = other.getVertices().data();
    parallelFor(one.getVertices().size(), valuesInBlock, [&](size_t begin, size_t end) {
        if (!differ && !std::equal(a + begin, a + end, b + begin))
            differ = true;
    });
    return !differ;
}

// --- Which values of the other case belong to a point

// The same part, whose points take values between the nodes of their own case on curves, too, as their twins do.
std::unique_ptr<Geometry> makeCurved(const Geometry& part, const CurvedInterpolant& ofTwin) {
    HybridInterpolant points;
    HybridInterpolantData data;
    std::string domain;
    for (size_t i = 0; i < part.getVertices().size(); ++i) {
        part.getInterpolant()->getInternalData(i, data, domain);
        points.pushVertex(data, domain);
    }
    auto curved = std::make_unique<Geometry>(part);
    curved->setName("");
    curved->setInterpolant(std::make_unique<CurvedInterpolant>(std::move(points), ofTwin.getPoints()));
    return curved;
}

// The variable of an expression has only vertices. Where it is made of values in elements, this one has those, too.
// Null for all other variables.
std::unique_ptr<Variable> evaluateEverywhere(const Variable& atVertices, const std::string& name,
                                             const std::string& domain) {
    DomainGeometry* const mesh = DataStorage::instance()->getDomainGeometry(domain);
    TROVDIImp* const results = mesh ? OpenCases::getDI(domain, "") : nullptr;
    if (!results || !atVertices.getElementSetNames().empty())
        return nullptr;
    std::unique_ptr<Variable> everywhere = evaluateInElements(name, *mesh, *results);
    if (everywhere)
        FrozenCopies::copyVertices(atVertices, *everywhere);
    return everywhere;
}

std::unique_ptr<Variable> evaluateAtNodes(const Interpolant& fromOthers, const std::string& formula, Geometry& mesh,
                                          const std::string& twin) {
    const std::unique_ptr<Geometry> there = makeTwinOfNodes(mesh, fromOthers.clone());
    takeShape(mesh, *there, formula);
    seeFromTwins({{twin}}, *there, formula);
    const Variable* const values = there->getVariable(formula);
    return values ? values->clone() : nullptr;
}

std::unique_ptr<Variable> import(const CurvedInterpolant* fromOthers, const std::string& variable,
                                 const std::string& twin) {
    if (!fromOthers)
        return nullptr;
    std::vector<const Variable*> sources;
    for (const std::string& domain : fromOthers->getDomains())
        sources.push_back(DataStorage::instance()->getGeometry(domain)->getVariable(variable));
    std::unique_ptr<Variable> values = fromOthers->interpolate(sources);
    if (values && StationaryFrame::isSeenFromDomain(variable))
        seeFromTwins({{twin}}, *fromOthers, fromOthers->getPoints(), *values);
    return values;
}

// What the boundary of the same name has there. None where neither has values on its faces.
std::vector<Geometry*> findBoundariesWithFaceData(const Geometry& part) {
    GeometricZAQObject* const twin = comparedCaseAliasOfPath(part.getName()).empty()
                                         ? nullptr
                                         : GeometricZAQObject::find(mapPathToOtherComparedCase(part.getName()));
    const std::vector<Geometry*> others =
        twin && twin->getType() == "BOUNDARY" ? twin->getGeometry() : std::vector<Geometry*>();
    return part.hasFaceData() || std::ranges::any_of(others, &Geometry::hasFaceData) ? others
                                                                                     : std::vector<Geometry*>();
}

TripletYOLVector getPlaces(const std::vector<int>& nodes, const std::string& domain) {
    const TripletYOLVector& vertices = DataStorage::instance()->getGeometry(domain)->getVertices();
    TripletYOLVector places(nodes.size());
    std::ranges::transform(nodes, places.begin(), [&](int node) { return vertices[size_t(node)]; });
    return places;
}

// How far off the faces of a part others may lie, by their size.
constexpr double atWall = 1, atOpening = 0.05, inFlow = 1e-3; // round openings have faces that span up to 20 degrees

// The domains that show a variable as the first does: a rotor sees velocities from its own frame.
Names findThoseAlike(const std::string& variable, const Names& domains) {
    return StationaryFrame::isSeenFromDomain(variable) ? findThoseInOneFrame(domains) : domains;
}

void addMissing(const Names& more, Names& names) {
    for (const std::string& name : more)
        if (std::ranges::find(names, name) == names.end())
            names.push_back(name);
}

// Whether no face reaches into another flow there, as beside a wall that has moved.
bool liesInSameFlows(const Geometry& part, const Names& domains) {
    constexpr float little = 0.05f; // of the way to the middle of a face: its corners may lie between two flows
    const std::shared_ptr<const SeparateFlows> flows = SeparateFlows::find();
    if (!flows->isAny())
        return true;
    const std::vector<int> ofVertices = flows->listFlows(*part.getInterpolant());
    const std::vector<std::span<const int>> faces = listFaces(part);
    TripletYOLVector corners;
    std::vector<int> own;
    for (size_t i = 0; i < faces.size(); ++i)
        for (const int vertex : faces[i]) {
            const Triplet corner = part.getVertices()[size_t(vertex)];
            corners.push_back(corner + (part.getFaceCenters()[i] - corner) * little);
            own.push_back(ofVertices[size_t(vertex)]);
        }
    const std::unique_ptr<HybridInterpolant> there = DomainGeometryBase::makeExternalInterpolant(corners, domains);
    return !there || flows->findThoseInOthers(own, *there).empty();
}

// Whether the other case has something there, as it has behind a plate that has moved but not behind an outer wall.
bool areInDomains(const std::vector<char>& areElsewhere, const Geometry& part, const Names& domains) {
    constexpr double atBends = 0.002; // of the faces: two meshes cut a bent wall short in different places
    TripletYOLVector middles;
    for (size_t i = 0; i < areElsewhere.size(); ++i)
        if (areElsewhere[i])
            middles.push_back(part.getFaceCenters()[i]);
    const std::unique_ptr<HybridInterpolant> there =
        middles.empty() ? nullptr : DomainGeometryBase::makeExternalInterpolant(middles, domains);
    const auto isInside = [&](size_t i) { return there->getDomainNumber(i) >= 0; };
    return there && double(std::ranges::count_if(std::views::iota(size_t(0), middles.size()), isInside)) >
                        atBends * double(areElsewhere.size());
}

// Gives the twin of a part at the same place in space what the other case shows there on faces: those of the same plane
// or of its boundaries, whatever they are called, and of elements where it has none.
void takeValuesInPlace(Geometry& twin, const Geometry& part, const Names& domains, const std::string& variable,
                       const std::vector<char>& areElsewhere) {
    const bool isBoundary = !comparedCaseAliasOfPath(part.getName()).empty();
    const auto takeAll = [&](const std::vector<Geometry*>& shown) {
        return takeValuesOfFaces(twin, part, shown, isBoundary ? atOpening : inFlow, variable, areElsewhere) ==
               size_t(part.getNumFaces());
    };
    if (takeAll(findShownTwins(part, domains)) || (isBoundary && takeAll(findBoundariesAt(part, domains))))
        return;
    if (!areInDomains(areElsewhere, part, domains) && liesInSameFlows(part, domains)) // elements tell no flow
        addValuesOfElements(twin);
}

// Points that lie in another flow there take what `find` gives for them. Those behind a wall of their own flow take
// nothing. `flows`: by point; empty for none.
template <class Find>
std::unique_ptr<HybridInterpolant> leaveOthers(std::unique_ptr<HybridInterpolant> way,
                                               const std::vector<size_t>& behindWalls, const std::vector<int>& flows,
                                               Find find) {
    const std::vector<size_t> strangers =
        flows.empty() ? std::vector<size_t>() : SeparateFlows::find()->findThoseInOthers(flows, *way);
    std::vector<size_t> others;
    std::ranges::set_difference(behindWalls, strangers, std::back_inserter(others));
    if (!strangers.empty())
        way = exchange(*way, strangers, find(strangers).get());
    return others.empty() ? std::move(way) : exchange(*way, others, nullptr);
}

// Makes a variable of a mesh with `count` nodes from values at some of them. It is undefined at the others.
std::unique_ptr<Variable> spread(const Variable& some, const std::vector<int>& nodes, size_t count) {
    IntYOLVector places(count);
    std::ranges::fill(places, -1);
    for (size_t i = 0; i < nodes.size(); ++i)
        places[size_t(nodes[i])] = int(i);
    VertexInterpolant toAll("");
    toAll.swapInternalData(places);
    return toAll.interpolate({&some});
}

} // namespace

struct DifferenceVariables::Boundaries {
    UnmovedBoundaries unmoved;
    MovedWalls moved;
};

DifferenceVariables::DifferenceVariables() = default;
DifferenceVariables::~DifferenceVariables() = default;

void DifferenceVariables::forgetMeshes() {
    transfers_.clear();
}

DifferenceVariables::Transfer& DifferenceVariables::getTransfer(const std::string& domain, const Geometry& mesh) {
    Transfer transfer;
    transfer.revisions = {mesh.getRevision()};
    transfer.nodeCount = mesh.getVertices().size();
    const auto add = [&](const std::string& path, const Geometry& source) {
        transfer.sources.push_back(path);
        transfer.revisions.push_back(source.getRevision());
    };
    Sources sources = getSourceDomains(domain);
    const Geometry* twin = sources.twin.empty() ? nullptr : DataStorage::instance()->getGeometry(sources.twin);
    const Geometry* const ofSameName = twin;
    if (const std::string inPlace = findTwinDomain(domain, mesh, sources.twin, sources.others);
        inPlace != sources.twin && !(twin && isSameMesh(mesh, *twin))) {
        std::ranges::replace(sources.others, inPlace, sources.twin);
        std::erase(sources.others, "");
        sources.twin = inPlace;
        twin = DataStorage::instance()->getGeometry(inPlace);
    }
    const auto known = transfers_.find(domain);
    if (twin) {
        add(sources.twin, *twin);
        transfer.isFirstTwin = true;
        const bool isKnownPair = known != transfers_.end() && known->second.isFirstTwin &&
                                 std::ranges::equal(std::span(known->second.revisions).first(2), transfer.revisions);
        transfer.isSameMesh = isKnownPair ? known->second.isSameMesh : isSameMesh(mesh, *twin);
        if (isKnownPair)
            transfer.alike = known->second.alike;
        transfer.isKnown = transfer.isSameMesh;
        if (ofSameName && ofSameName != twin) // may have a wall that has moved
            transfer.revisions.push_back(ofSameName->getRevision());
    }
    Names others = transfer.isSameMesh ? Names() : sources.others;
    if (twin && !transfer.isSameMesh) { // also those beside a twin of another name: a joint may have moved
        others = SupplementaryGeometryUtilities::getAllDomainGeometryPaths(
            getAvailableDomains(comparedCaseAliasOfPath(sources.twin)), false);
        std::erase(others, sources.twin);
    }
    const auto mayTell = PostGeometryVariableProvider::isSolid(domain) ? shareSpace : overlap;
    std::erase_if(others, [&](const std::string& path) {
        const Geometry* other = DataStorage::instance()->getGeometry(path);
        return !other || !mayTell(mesh.getExtents(), other->getExtents()) || !areOfOneKind(domain, path);
    });
    if (twin && !others.empty())
        others = findThoseThatGoOn(domain, sources.twin, others, getAvailableDomains(comparedCaseAliasOfPath(domain)));
    for (const std::string& path : others)
        add(path, *DataStorage::instance()->getGeometry(path));
    if (known != transfers_.end()) {
        if (known->second.revisions == transfer.revisions)
            return known->second;
        transfers_.erase(known); // first: two may not fit into the memory
    }
    return transfers_[domain] = std::move(transfer);
}

Variable* DifferenceVariables::compute(const std::string& name, const std::string& domain) {
    DataStorage& store = *DataStorage::instance();
    const std::string variable = VariableUtilities::findVariableObject(name)->getValue("Variable");
    Geometry* const mesh = store.getGeometry(domain);
    if (!mesh)
        return nullptr;
    const size_t count = mesh->getVertices().size();
    const std::string alias = comparedCaseAliasOfPath(domain);
    if (alias.empty()) { // a third case
        std::unique_ptr<Variable> nothing = std::make_unique<ScalarVariable>();
        if (VariableUtilities::findVariableObject(name)->isA("vector-variable"))
            nothing = std::make_unique<VectorVariable>();
        nothing->makeUndef(VarType::Conservative, count);
        return VariableUtilities::storeGenerated(name, domain, std::move(nothing));
    }

    ProgressTracker progress(UserMsg("Computing %1").arg(name), false);
    progress.add("Meshes", 4, 1);
    progress.add("Values", 1, 1);
    progress.start("Meshes");
    Transfer& transfer = getTransfer(domain, *mesh);
    if (!std::exchange(transfer.isKnown, true))
        transfer.interpolant = findNodes({}, mesh->getVertices(), domain, transfer);
    progress.start("Values");
    const std::unique_ptr<Variable> imported =
        transfer.interpolant && isFormula(variable)
            ? evaluateAtNodes(*transfer.interpolant, variable, *mesh, transfer.getTwin())
            : import(transfer.interpolant.get(), variable, transfer.getTwin());
    const std::string twin = transfer.isSameMesh ? transfer.sources.front() : "";
    const Variable* const other = twin.empty() ? imported.get() : store.getGeometry(twin)->getVariable(variable);

    const Variable* const own = mesh->getVariable(variable);
    if (!own)
        throw data::error(
            UserMsg("Cannot compute difference of variable %1,\nas it is not available on the entire domain.")
                .arg(name));
    const bool isFirst = alias == "Case:1";
    if (twin.empty() || !other)
        return VariableUtilities::storeGenerated(name, domain, subtractInDomain(*own, other, isFirst, count));
    const std::unique_ptr<Variable> everywhere = evaluateEverywhere(*own, variable, domain),
                                    othersEverywhere = evaluateEverywhere(*other, variable, twin);
    const bool isMadeOfElements = everywhere && othersEverywhere;
    const Variable &from = isMadeOfElements ? *everywhere : *own,
                   &others = isMadeOfElements ? *othersEverywhere : *other;
    const bool hasOnlyVertices = from.getElementSetNames().empty() && from.getFaceSetNames().empty();
    return VariableUtilities::storeGenerated(
        name, domain,
        subtractInDomain(from, &others, isFirst, count,
                         hasOnlyVertices ? std::set<VarLocation>() : findAlike(transfer, *mesh)));
}

const CurvedInterpolant* DifferenceVariables::findWayFromOthers(const std::string& domain) {
    const Geometry* const mesh = DataStorage::instance()->getGeometry(domain);
    if (!mesh || comparedCaseAliasOfPath(domain).empty())
        return nullptr;
    Transfer& transfer = getTransfer(domain, *mesh);
    if (!std::exchange(transfer.isKnown, true))
        transfer.interpolant = findNodes({}, mesh->getVertices(), domain, transfer);
    return transfer.isSameMesh ? nullptr : transfer.interpolant.get();
}

std::unique_ptr<Variable> DifferenceVariables::computeAt(const std::vector<int>& nodes, const std::string& name,
                                                         const std::string& domain) {
    constexpr size_t smallPart = 4; // of a mesh: for more, all of it is hardly more work, and serves others, too
    const std::string alias = comparedCaseAliasOfPath(domain);
    Geometry* const mesh = alias.empty() ? nullptr : DataStorage::instance()->getGeometry(domain);
    if (!mesh || smallPart * nodes.size() > mesh->getVertices().size())
        return nullptr;
    Transfer& transfer = getTransfer(domain, *mesh);
    if (transfer.isKnown)
        return nullptr;
    if (transfer.ofNodes.nodes != nodes)
        transfer.ofNodes = {nodes, findNodes(nodes, getPlaces(nodes, domain), domain, transfer)};
    const std::string variable = VariableUtilities::findVariableObject(name)->getValue("Variable");
    const std::unique_ptr<Variable> imported = import(transfer.ofNodes.way.get(), variable, transfer.getTwin());
    const size_t count = mesh->getVertices().size();
    const std::unique_ptr<Variable> other = imported ? spread(*imported, nodes, count) : nullptr;
    const Variable* const own = mesh->getVariable(variable);
    return own ? subtractInDomain(*own, other.get(), alias == "Case:1", count) : nullptr;
}

// Where a boundary has values on its faces, those at its edges differ from the domain's. So its difference is made from
// the values of the two boundaries, not of the two domains.
bool DifferenceVariables::computeOnBoundary(const std::string& name, Geometry& part) {
    const std::vector<Geometry*> others = findBoundariesWithFaceData(part);
    if (others.empty())
        return false;
    const std::string variable = VariableUtilities::findVariableObject(name)->getValue("Variable");
    const MovedBoundary* const there = findMoved(part);
    const SurfaceMapping mapping(there ? there->places : part.getVertices(), others,
                                 {.usesLayer = true, .layerTolerance = -25});
    std::vector<const Variable*> sources;
    for (const std::string& domain : mapping.interpolant.getDomains()) {
        const auto other = std::ranges::find(others, domain, &Geometry::getDomain);
        sources.push_back(other == others.end() ? nullptr : (*other)->getVariable(variable));
    }
    const std::unique_ptr<Variable> theirs = mapping.interpolant.interpolate(sources);
    const Variable* const own = theirs || there ? part.getVariable(variable) : nullptr;
    if (!own)
        return false;
    std::unique_ptr<Variable> difference = subtractInDomain(
        *own, theirs.get(), comparedCaseAliasOfPath(part.getName()) == "Case:1", part.getVertices().size());
    difference->setName(name);
    part.addVariable(std::move(difference), VarLocation::Vertex);
    return true;
}

const std::set<VarLocation>& DifferenceVariables::findAlike(Transfer& transfer, const Geometry& mesh) {
    if (!transfer.alike) {
        const Geometry& twin = *DataStorage::instance()->getGeometry(transfer.sources.front());
        transfer.alike = MeshNumbering::of(mesh).findAlike(MeshNumbering::of(twin));
    }
    return *transfer.alike;
}

// The place in the other case that a part of this one's meshes corresponds to. Null when it has none, and for values on
// faces or in elements where the meshes number these otherwise.
std::unique_ptr<Geometry> DifferenceVariables::makeTwin(const Geometry& part, VarLocation location) {
    const Interpolant* const toPart = part.getInterpolant();
    if (!toPart)
        return nullptr;
    bool isSameMesh = true;
    std::vector<Transfer*> transfers;
    std::map<std::string, std::string> twins;
    for (const std::string& domain : toPart->getDomains()) {
        const Geometry* const mesh = DataStorage::instance()->getGeometry(domain);
        if (!mesh || comparedCaseAliasOfPath(domain).empty())
            return nullptr;
        Transfer& transfer = getTransfer(domain, *mesh);
        transfers.push_back(&transfer);
        isSameMesh &= transfer.isSameMesh;
        if (transfer.isSameMesh)
            twins[domain] = transfer.sources.front();
        if (location == VarLocation::Vertex)
            continue;
        const std::set<VarLocation> alike = isSameMesh ? findAlike(transfer, *mesh) : std::set<VarLocation>();
        if (!alike.contains(VarLocation::Element) || !alike.contains(location) ||
            DataStorage::instance()->getGeometry(transfer.sources.front())->getVariableSearchLocation() !=
                mesh->getVariableSearchLocation()) // one has its values at vertices
            return nullptr;
    }
    if (!isSameMesh)
        return makeTwinOfPoints(part, findPoints(part, *toPart, transfers));
    return makeTwinOfPart(part, [&](const std::string& path) {
        const auto twin = twins.find(path);
        const std::string other = twin == twins.end() ? mapPathToOtherComparedCase(path) : twin->second;
        return other.empty() ? path : other;
    });
}

const MovedBoundary& DifferenceVariables::findBoundary(const Geometry& part, Transfer& transfer) {
    BoundaryThere& known = transfer.ofBoundaries[part.getName()];
    if (!std::ranges::equal(known.points, part.getVertices()))
        known = {part.getVertices(), findOnMovedBoundary(part, transfer.sources, part.getVertices())};
    return known.there;
}

// A boundary may have another name in the other case, or be a part of one.
const DifferenceVariables::Boundaries& DifferenceVariables::findBoundaries(const std::string& domain,
                                                                           Transfer& transfer) {
    if (transfer.boundaries)
        return *transfer.boundaries;
    std::vector<Geometry*> parts = DataStorage::instance()->getDomainBoundaryGeometries(domain);
    if (!PostGeometryVariableProvider::isSolid(domain)) // a flow goes on through other boundaries
        std::erase_if(parts, [](const Geometry* part) {
            const ZAQObject* const boundary = ObjectDB::instance()->getObjectByPath(part->getName());
            return !boundary || !RegionUtilities::isWall(*boundary);
        });
    std::vector<UnmovedBoundaries::Boundary> found;
    struct Wall {
        const Geometry* part;
        const MovedBoundary* there;
        bool hasAsMany; // fins, or whatever it is made of
    };
    std::vector<Wall> walls;
    std::list<MovedBoundary> ofOtherNames;
    const auto hasMoved = [](const MovedBoundary& there) { return std::ranges::count(there.hasStayed, 0) > 0; };
    for (const Geometry* part : parts) {
        const auto* const nodes = dynamic_cast<const VertexInterpolant*>(part->getInterpolant());
        if (!nodes)
            continue;
        if (transfer.isFirstTwin)
            if (const MovedBoundary& there = findBoundary(*part, transfer); there.way) {
                found.push_back({nodes, &there});
                walls.push_back({part, &there, !hasMoved(there) || hasAsManyInOtherCase(*part)});
                continue;
            }
        found.push_back({nodes, &ofOtherNames.emplace_back(findOnOtherBoundaries(*part, transfer.sources))});
    }
    Names there = transfer.sources;
    for (const UnmovedBoundaries::Boundary& boundary : found)
        addMissing(boundary.there->way->getDomains(), there);
    const Names inOneFrame = findThoseInOneFrame(there);
    const Geometry* const flow = isTurning(domain) || PostGeometryVariableProvider::isSolid(domain)
                                     ? nullptr
                                     : DataStorage::instance()->getGeometry(domain);
    transfer.boundaries =
        std::make_unique<Boundaries>(UnmovedBoundaries(found, transfer.nodeCount, inOneFrame), MovedWalls(flow));
    for (const auto& [part, boundary, hasAsMany] : walls)
        transfer.boundaries->moved.add(*part, *boundary, inOneFrame, hasAsMany);
    transfer.haveWallsMoved =
        std::ranges::any_of(ofOtherNames, hasMoved) ||
        std::ranges::any_of(walls, [&](const Wall& wall) { return wall.hasAsMany && hasMoved(*wall.there); });
    return *transfer.boundaries;
}

// Null when none has a place in the other case. `nodes`: ascending; none means all.
std::unique_ptr<HybridInterpolant> DifferenceVariables::findPlacesOfNodes(const std::vector<int>& nodes,
                                                                          const TripletYOLVector& places,
                                                                          const std::string& domain,
                                                                          const Transfer& transfer) {
    const PlacesInside* inside = nullptr; // few need it
    const auto findInside = [&](size_t i) {
        inside = inside ? inside : &PlacesInside::of(domain);
        return inside->get(nodes.empty() ? int(i) : nodes[i]);
    };
    std::unique_ptr<HybridInterpolant> way = findInOthers({places, findInside}, transfer.sources, transfer.isFirstTwin);
    const std::vector<size_t> missing = listMissing(way.get(), places.size());
    std::vector<int> outside;
    for (const size_t i : missing)
        outside.push_back(nodes.empty() ? int(i) : nodes[i]);
    return missing.empty() ? std::move(way)
                           : join(std::move(way), missing,
                                  findCornersOfSharedCells(*DataStorage::instance()->getGeometry(domain), outside,
                                                           findThoseBeside(transfer.sources, transfer.isFirstTwin)),
                                  places.size());
}

// Where a wall has moved, the other case may have another flow in the place of some. These are as good as outside its
// mesh.
std::unique_ptr<HybridInterpolant> DifferenceVariables::leaveOtherFlows(std::unique_ptr<HybridInterpolant> way,
                                                                        const std::vector<int>& nodes,
                                                                        const std::vector<size_t>& behindWalls,
                                                                        const std::string& domain,
                                                                        const Transfer& transfer) {
    const std::shared_ptr<const SeparateFlows> flows = SeparateFlows::find();
    const std::vector<int> ofDomain = flows->listFlows(domain);
    const auto nodeAt = [&](size_t i) { return nodes.empty() ? int(i) : nodes[i]; };
    std::vector<int> own(ofDomain.empty() ? 0 : way->size());
    for (size_t i = 0; i < own.size(); ++i)
        own[i] = ofDomain[size_t(nodeAt(i))];
    return leaveOthers(std::move(way), behindWalls, own, [&](const std::vector<size_t>& points) {
        std::vector<int> strangers(points.size());
        std::ranges::transform(points, strangers.begin(), nodeAt);
        return findCornersOfSharedCells(*DataStorage::instance()->getGeometry(domain), strangers,
                                        findThoseBeside(transfer.sources, transfer.isFirstTwin), flows.get());
    });
}

// The places of some nodes, or of all. Their own case has their values as they are, so that nothing would make up for a
// straight line between those of the other one. Where hundreds of domains lie in a single one there, that would take
// too long.
std::unique_ptr<CurvedInterpolant> DifferenceVariables::findNodes(const std::vector<int>& nodes,
                                                                  const TripletYOLVector& places,
                                                                  const std::string& domain, Transfer& transfer) {
    constexpr size_t manyTimes = 30;
    if (places.empty()) // of a point beside the mesh, which has no nodes
        return nullptr;
    std::unique_ptr<HybridInterpolant> way = findPlacesOfNodes(nodes, places, domain, transfer);
    if (!way)
        return nullptr;
    const auto& [unmoved, moved] = findBoundaries(domain, transfer);
    std::vector<PointsOnBoundary> onBoundaries;
    std::vector<size_t> behindWalls;
    if (!moved.isEmpty()) {
        const PlacesInside& inside = PlacesInside::of(domain); // before many threads ask
        const auto findInside = [&](size_t i) { return inside.get(nodes.empty() ? int(i) : nodes[i]); };
        behindWalls = moved.bringBack({}, {places, findInside}, *way, onBoundaries);
    }
    way = leaveOtherFlows(std::move(way), nodes, behindWalls, domain, transfer);
    auto curved = std::make_unique<CurvedInterpolant>(std::move(*way), places, manyTimes * transfer.nodeCount);
    HybridInterpolantData node{{0}, {1}};
    for (size_t i = 0; i < places.size(); ++i) {
        node.nodes[0] = nodes.empty() ? int(i) : nodes[i];
        unmoved.add(i, node, onBoundaries);
    }
    curved->setOnBoundaries(std::move(onBoundaries));
    return curved;
}

const HybridInterpolant* DifferenceVariables::search(TripletYOLVector points, Transfer& transfer,
                                                     const std::function<Triplet(size_t)>& findInside) {
    if (points.empty() || transfer.sources.empty())
        return nullptr;
    LastSearch& last = transfer.ofPlaces;
    if (!std::ranges::equal(last.points, points)) {
        last = {};
        std::unique_ptr<HybridInterpolant> way =
            findInOthers({points, findInside}, transfer.sources, transfer.isFirstTwin);
        last = {std::move(points), std::move(way)};
    }
    return last.way.get();
}

// Points outside the other meshes, from the nodes that each is made of: some of these take a place beside it. Null when
// none does.
std::unique_ptr<HybridInterpolant> DifferenceVariables::findBetweenNodes(const std::vector<size_t>& points,
                                                                         const Interpolant& toPart,
                                                                         const std::vector<Transfer*>& transfers) {
    std::vector<HybridInterpolantData> made(points.size());
    std::vector<std::vector<int>> nodes(transfers.size());
    std::string domain;
    for (size_t i = 0; i < points.size(); ++i) {
        toPart.getInternalData(points[i], made[i], domain);
        std::vector<int>& ofDomain = nodes[size_t(toPart.getDomainNumber(points[i]))];
        ofDomain.insert(ofDomain.end(), made[i].nodes.begin(), made[i].nodes.end());
    }
    std::vector<std::unique_ptr<HybridInterpolant>> ways(transfers.size());
    for (size_t d = 0; d < ways.size(); ++d) {
        std::ranges::sort(nodes[d]);
        nodes[d].erase(std::ranges::unique(nodes[d]).begin(), nodes[d].end());
        if (const std::string& path = toPart.getDomains()[d]; !nodes[d].empty())
            if ((ways[d] = findPlacesOfNodes(nodes[d], getPlaces(nodes[d], path), path, *transfers[d])))
                ways[d] = leaveOtherFlows(std::move(ways[d]), nodes[d], {}, path, *transfers[d]);
    }
    if (std::ranges::none_of(ways, [](const auto& way) { return way != nullptr; }))
        return nullptr;
    auto between = std::make_unique<HybridInterpolant>();
    for (size_t i = 0; i < points.size(); ++i) {
        const auto number = size_t(toPart.getDomainNumber(points[i]));
        std::vector<int> entries;
        for (const int node : made[i].nodes)
            entries.push_back(int(std::ranges::lower_bound(nodes[number], node) - nodes[number].begin()));
        const bool isShared = ways[number] && std::ranges::all_of(entries, [&](int entry) {
                                  return isFound(ways[number].get(), size_t(entry));
                              });
        if (isShared)
            between->pushMixture(*ways[number], entries,
                                 std::vector<double>(made[i].weights.begin(), made[i].weights.end()));
        else
            between->pushVertex({}, "");
    }
    return between;
}

// Each point in the domains that its own domain is compared with, as far as these have it.
std::unique_ptr<HybridInterpolant> DifferenceVariables::findInMeshes(const std::vector<std::vector<size_t>>& ofDomains,
                                                                     const Geometry& part, const Interpolant& toPart,
                                                                     const std::vector<Transfer*>& transfers) {
    constexpr int nowhere = -1;
    std::vector<int> domainOf(part.getVertices().size(), nowhere);
    std::vector<const HybridInterpolant*> ways;
    HybridInterpolantData data;
    std::string domain;
    for (size_t d = 0; d < ofDomains.size(); ++d) {
        TripletYOLVector places(ofDomains[d].size());
        for (size_t k = 0; k < places.size(); ++k) {
            places[k] = part.getVertices()[ofDomains[d][k]];
            domainOf[ofDomains[d][k]] = int(d);
        }
        ways.push_back(search(std::move(places), *transfers[d], [&](size_t k) {
            toPart.getInternalData(ofDomains[d][k], data, domain);
            return PlacesInside::of(domain).get(data);
        }));
    }
    auto all = std::make_unique<HybridInterpolant>();
    std::vector<size_t> next(ways.size()), missing;
    for (size_t i = 0; i < domainOf.size(); ++i) {
        const auto d = size_t(domainOf[i]);
        if (domainOf[i] == nowhere)
            all->pushVertex({}, "");
        else if (const size_t k = next[d]++; isFound(ways[d], k))
            all->pushPoint(*ways[d], k);
        else {
            all->pushVertex({}, "");
            missing.push_back(i);
        }
    }
    if (const std::unique_ptr<HybridInterpolant> between = findBetweenNodes(missing, toPart, transfers))
        all->fillIn(missing, *between);
    return all;
}

std::unique_ptr<Interpolant> DifferenceVariables::findPoints(const Geometry& part, const Interpolant& toPart,
                                                             const std::vector<Transfer*>& transfers) {
    std::vector<std::vector<size_t>> ofDomains(transfers.size());
    for (size_t i = 0; i < part.getVertices().size(); ++i)
        if (const int number = toPart.getDomainNumber(i); number >= 0)
            ofDomains[size_t(number)].push_back(i);
    std::unique_ptr<HybridInterpolant> way = findInMeshes(ofDomains, part, toPart, transfers);
    TripletYOLVector points = part.getVertices();
    std::vector<PointsOnBoundary> onBoundaries;
    std::vector<size_t> behindWalls;
    for (size_t d = 0; d < transfers.size(); ++d) {
        if (std::ranges::none_of(ofDomains[d], [&](size_t i) { return isFound(way.get(), i); }))
            continue; // the domain lies elsewhere there
        const std::string& path = toPart.getDomains()[d];
        const auto& [unmoved, moved] = findBoundaries(path, *transfers[d]);
        HybridInterpolantData data;
        std::string domain;
        for (const size_t i : ofDomains[d]) {
            toPart.getInternalData(i, data, domain);
            if (unmoved.add(i, data, onBoundaries))
                points[i] = Triplet::undefined(); // goes straight on: a mesh doesn't tell how a boundary bends
        }
        if (moved.isEmpty())
            continue;
        const PlacesInside& inside = PlacesInside::of(path); // before many threads ask
        const auto findInside = [&](size_t point) {
            HybridInterpolantData nodes;
            std::string ofNodes;
            toPart.getInternalData(point, nodes, ofNodes);
            return inside.get(nodes);
        };
        const std::vector<size_t> behind = moved.bringBack(ofDomains[d], {points, findInside}, *way, onBoundaries);
        behindWalls.insert(behindWalls.end(), behind.begin(), behind.end());
    }
    std::ranges::sort(behindWalls);
    way = leaveOthers(
        std::move(way), behindWalls, SeparateFlows::find()->listFlows(toPart),
        [&](const std::vector<size_t>& strangers) { return findBetweenNodes(strangers, toPart, transfers); });
    auto curved = std::make_unique<CurvedInterpolant>(std::move(*way), points);
    curved->setOnBoundaries(std::move(onBoundaries));
    return curved;
}

Twins DifferenceVariables::findTwins(const Geometry& part) {
    Twins twins{{}, part.getInterpolant()};
    for (const std::string& domain : twins.toThem->getDomains())
        twins.domains.push_back(getTransfer(domain, *DataStorage::instance()->getGeometry(domain)).getTwin());
    return twins;
}

// Null for those that are compared at the same place in space, and on the same mesh.
const MovedBoundary* DifferenceVariables::findMoved(const Geometry& part) {
    const Geometry* const mesh = DataStorage::instance()->getGeometry(part.getDomain());
    if (!mesh || comparedCaseAliasOfPath(part.getName()).empty())
        return nullptr;
    Transfer& transfer = getTransfer(part.getDomain(), *mesh);
    const bool isOfMesh = dynamic_cast<const VertexInterpolant*>(part.getInterpolant()); // else it has one of its own
    if (!transfer.isFirstTwin || (transfer.isSameMesh && isOfMesh))
        return nullptr;
    if (!findBoundary(part, transfer).way)
        return nullptr;
    BoundaryThere& known = transfer.ofBoundaries[part.getName()];
    if (!std::exchange(known.isBeforeWalls, true)) {
        TripletYOLVector points = part.getVertices();
        if (findBoundaries(part.getDomain(), transfer).moved.bringBack(part, known.there.places, points))
            if (MovedBoundary before = findOnMovedBoundary(part, transfer.sources, points); before.way)
                known.there = std::move(before);
    }
    return &known.there;
}

// What a boundary that has moved shares with the other one is no place in the meshes: there it may be outside, or in
// the flow. So the twin lies where the other one is, and has its radius, area and normals.
std::unique_ptr<Geometry> DifferenceVariables::makeTwinOfBoundary(const Geometry& part) {
    const MovedBoundary* const there = part.hasFaceData() ? nullptr : findMoved(part);
    return there ? makeTwinOfMoved(part, *there) : nullptr;
}

// Beside these a point may have no neighbours that both cases have, though both have the point itself.
bool DifferenceVariables::isInDomainOfMovedWalls(const Geometry& part) {
    if (!part.getInterpolant() || !findBoundariesWithFaceData(part).empty())
        return false;
    return std::ranges::any_of(part.getInterpolant()->getDomains(), [&](const std::string& domain) {
        const Geometry* const mesh = DataStorage::instance()->getGeometry(domain);
        if (!mesh || comparedCaseAliasOfPath(domain).empty())
            return false;
        Transfer& transfer = getTransfer(domain, *mesh);
        if (transfer.isSameMesh)
            return false;
        findBoundaries(domain, transfer);
        return transfer.haveWallsMoved || SeparateFlows::find()->haveMoved();
    });
}

// From the values that both cases have there themselves.
bool DifferenceVariables::subtractTwin(const std::string& name, const std::string& variable, Geometry& part,
                                       VarLocation location) {
    Geometry* twin = findTwinPart(part);
    std::unique_ptr<Geometry> made = twin || location != VarLocation::Vertex ? nullptr : makeTwinOfBoundary(part);
    std::unique_ptr<Geometry> curved;
    if (made)
        turnNormals(part, *made, variable);
    else if (!twin && (isFormula(variable) || isInDomainOfMovedWalls(part)) && (made = makeTwin(part, location))) {
        takeShape(part, *made, variable);
        if (const auto* ofTwin = dynamic_cast<const CurvedInterpolant*>(made->getInterpolant())) {
            curved = makeCurved(part, *ofTwin);
            takeShape(part, *curved, variable);
        }
    }
    if (made) {
        twin = made.get();
        if (StationaryFrame::isSeenFromDomain(variable))
            seeFromTwins(findTwins(part), *made, variable);
    }
    if (!twin || !part.getVariable(variable, false, location))
        return false;
    const Variable* const theirs = twin->getVariable(variable, false, location);
    const Variable* const own = (curved ? *curved : part).getVariable(variable, false, location);
    std::unique_ptr<Variable> difference =
        own && theirs ? subtractAt(location, *own, *theirs,
                                   comparedCaseAliasOfPath(PointsOfGeometry::findHomeDomain(part)) == "Case:1")
                      : nullptr;
    if (!difference)
        return false;
    difference->setName(name);
    part.addVariable(std::move(difference), location);
    return true;
}

// Then the difference of the domains has values there, too, and so have the faces of all parts. That of a formula has
// none.
bool DifferenceVariables::isKnownInElements(const std::string& variable, const Interpolant& toPart) {
    const auto isInElements = [&](const std::string& domain) {
        const Variable* const values = DataStorage::instance()->getVariable(variable, domain);
        return values && !isFormula(variable) && !values->getElementSetNames().empty();
    };
    return std::ranges::all_of(toPart.getDomains(), [&](const std::string& domain) {
        const Geometry& mesh = *DataStorage::instance()->getGeometry(domain);
        Transfer& transfer = getTransfer(domain, mesh);
        return transfer.isSameMesh && findAlike(transfer, mesh).contains(VarLocation::Element) &&
               isInElements(domain) && isInElements(transfer.sources.front());
    });
}

// By face. What these have is made of their corners, which lie on the wall there or have nothing.
std::vector<char> DifferenceVariables::findFacesBehindWalls(const Geometry& part, const Interpolant& toPart,
                                                            const std::vector<Transfer*>& transfers) {
    const std::vector<std::span<const int>> faces = listFaces(part);
    std::vector<char> areBehind(faces.size());
    for (size_t d = 0; d < transfers.size(); ++d) {
        const MovedWalls& moved = findBoundaries(toPart.getDomains()[d], *transfers[d]).moved;
        std::vector<size_t> ofDomain;
        for (size_t i = 0; i < faces.size() && !moved.isEmpty(); ++i)
            if (toPart.getDomainNumber(size_t(faces[i][0])) == int(d))
                ofDomain.push_back(i);
        TripletYOLVector middles(ofDomain.size());
        std::ranges::transform(ofDomain, middles.begin(), [&](size_t i) { return part.getFaceCenters()[i]; });
        const std::vector<char> answers = moved.findThoseBehind(middles);
        for (size_t k = 0; k < answers.size(); ++k)
            areBehind[ofDomain[k]] = answers[k];
    }
    return areBehind;
}

// Where the meshes differ, or one case has its values at vertices, each shows on faces what it has there itself.
bool DifferenceVariables::subtractOnFaces(const std::string& name, const std::string& variable, Geometry& part) {
    const Interpolant* const toPart = part.getInterpolant();
    const auto isCompared = [](const std::string& domain) {
        return DataStorage::instance()->getGeometry(domain) && !comparedCaseAliasOfPath(domain).empty();
    };
    if (!toPart || part.getNumFaces() == 0 || !std::ranges::all_of(toPart->getDomains(), isCompared) ||
        isKnownInElements(variable, *toPart))
        return false;
    Geometry* twin = findTwinPart(part);
    std::unique_ptr<Geometry> made;
    if (!twin) {
        std::vector<Transfer*> transfers;
        for (const std::string& domain : toPart->getDomains())
            transfers.push_back(&getTransfer(domain, *DataStorage::instance()->getGeometry(domain)));
        const MovedBoundary* const there = findMoved(part);
        if (!there && part.hasFaceData())
            return false;
        made = there ? makeTwinOfMoved(part, *there) : makeTwinOfPoints(part, findPoints(part, *toPart, transfers));
        twin = made.get();
        const Names& ofPoints = twin->getInterpolant()->getDomains();
        Names domains;
        for (const Transfer* transfer : transfers)
            addMissing(transfer->sources, domains);
        addMissing(ofPoints, domains); // a wall may have left them with a layer that moves
        domains = findThoseAlike(variable, domains);
        if (!std::ranges::all_of(ofPoints, [&](const std::string& path) { return std::ranges::count(domains, path); }))
            return false;
        if (!there)
            takeValuesInPlace(*twin, part, domains, variable, findFacesBehindWalls(part, *toPart, transfers));
        else if (takeValuesOfFaces(*twin, part, findShownTwins(part, domains), atWall, variable) == 0)
            return false;
        takeShape(part, *twin, variable);
    }
    std::unique_ptr<Variable> difference = yol::subtractOnFaces(
        variable, part, *twin, comparedCaseAliasOfPath(PointsOfGeometry::findHomeDomain(part)) == "Case:1");
    if (!difference)
        return false;
    difference->setName(name);
    part.addVariable(std::move(difference), VarLocation::Face);
    return true;
}

// On a boundary, or a part of one.
bool DifferenceVariables::subtractFacesAtVertices(const std::string& name, const std::string& variable,
                                                  Geometry& part) {
    const Geometry* const mesh = DataStorage::instance()->getGeometry(part.getDomain());
    const std::string alias = comparedCaseAliasOfPath(part.getDomain());
    if (!mesh || alias.empty() || part.getNumFaces() == 0)
        return false;
    const std::vector<Geometry*> shown =
        findShownTwins(part, findThoseAlike(variable, getTransfer(part.getDomain(), *mesh).sources));
    if (shown.empty() ||
        !std::ranges::all_of(shown, [](const Geometry* one) { return hasValuesOfBoundaryFaces(*one); }))
        return false;
    const MovedBoundary* const there = findMoved(part);
    std::unique_ptr<Variable> difference =
        subtractAtVertices(variable, part, there ? there->places : part.getVertices(), shown, alias == "Case:1");
    if (!difference)
        return false;
    difference->setName(name);
    part.addVariable(std::move(difference), VarLocation::Vertex);
    return true;
}

// What a part looks up in the other mesh is local there, and so it stays in the group.
static bool joinDifferences(Geometry& group, const std::vector<Geometry*>& parts, const std::string& name,
                            VarLocation location) {
    const bool isAnyLookedUp = std::ranges::any_of(parts, [&](Geometry* part) {
        const Variable* const difference = part->getVariable(name, false, location);
        return difference && difference->getGlobalType() == VarType::Local;
    });
    return joinVariables(group, parts, name, location, isAnyLookedUp ? VarType::Local : VarType::System);
}

bool DifferenceVariables::computeOn(const std::string& name, Geometry& part, VarLocation location) {
    if (part.hasVariable(name, location))
        return true;
    const ZAQObject& object = *VariableUtilities::findVariableObject(name);
    const std::string variable = object.getValue("Variable");
    if (object.getValue("Recipe") == "Vector Component")
        return part.makeComponentVariable(variable, name, object.getIntValue("Component Index") - 1, location);
    const VariableZAQObject* const source = VariableUtilities::findVariableObject(variable);
    const bool isOfPlaces = isFormula(variable) || (source && source->getValue("Recipe") == "Frozen Copy");
    if (isOfPlaces || part.hasFaceData() || location == VarLocation::Vertex)
        if (const std::vector<Geometry*> parts = findPartsOfGroup(part); !parts.empty())
            return joinDifferences(part, parts, name, location);
    if (location == VarLocation::Vertex && subtractFacesAtVertices(name, variable, part))
        return true;
    if (subtractTwin(name, variable, part, location))
        return true;
    if (location == VarLocation::Face)
        return subtractOnFaces(name, variable, part);
    if (location != VarLocation::Vertex)
        return false;
    if (computeOnBoundary(name, part))
        return true;
    const Interpolant* const toPart = part.getInterpolant();
    if (!toPart || std::ranges::any_of(toPart->getDomains(), [&](const std::string& domain) {
            return DataStorage::instance()->hasVariable(name, domain);
        }))
        return false;
    std::vector<std::unique_ptr<Variable>> ofDomains;
    std::vector<const Variable*> sources;
    for (const std::string& domain : toPart->getDomains()) {
        ofDomains.push_back(computeAt(toPart->getNodesOf(int(sources.size())), name, domain));
        sources.push_back(ofDomains.back().get());
        if (!sources.back())
            return false;
    }
    std::unique_ptr<Variable> values = toPart->interpolate(sources);
    if (!values || values->isUndef(VarType::Current))
        return false;
    values->setName(name);
    part.addVariable(std::move(values));
    return true;
}

bool ComparisonVariableGenerator::canGenerateVariableInDomain(const std::string& name, const std::string&) const {
    return isDifferenceVariable(name) &&
           VariableUtilities::findVariableObject(name)->getValue("Recipe") == "Difference";
}

Variable* ComparisonVariableGenerator::getVariable(const std::string& name, const std::string& domain) const {
    ComparisonZAQObject* comparison = getComparisonObject();
    return comparison ? comparison->getVariables().compute(name, domain) : nullptr;
}

bool makeDifferenceOn(const std::string& name, Geometry& part, VarLocation location) {
    ComparisonZAQObject* comparison = isDifferenceVariable(name) ? getComparisonObject() : nullptr;
    return comparison && comparison->getVariables().computeOn(name, part, location);
}

} // namespace yol
