#include "Corvane/src/compare/DifferenceVariables.h"

#include "Corvane/src/compare/ComparisonZAQObject.h"
#include "Corvane/src/compare/CurvedInterpolant.h"
#include "Corvane/src/compare/PartInOthers.h"
#include "Corvane/src/compare/SeparateFlows.h"
#include "Corvane/src/compare/SubtractedValues.h"
#include "Corvane/src/compare/TwinDomains.h"
#include "Corvane/src/compare/TwinFaces.h"
#include "Corvane/src/compare/TwinPlaces.h"
#include "Corvane/src/formulas/DimensionsInCase.h"
#include "Corvane/src/formulas/ElementExpressions.h"
#include "Corvane/src/store/ComparedCases.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/FrozenCopies.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/variables/GroupVariables.h"
#include "Corvane/src/variables/SurfaceMapping.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/DomainGeometryBase.h"
#include "yol/GeomDataAccess/SampledSurface.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/FacesOfParts.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/Interpolant.h"
#include "yol/Geometry/PlacesOnFaces.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/Geometry/Variable.h"
#include "yol/Units/UnitsConverter.h"

#include <ranges>

namespace yol {

namespace {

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
    if (values && dependsOnFrame(variable))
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

// How far off the faces of a part others may lie, by their size.
constexpr double atWall = 1, atOpening = 0.05, inFlow = 1e-3; // round openings have faces that span up to 20 degrees

// The domains that show a variable as the first does: a rotor sees velocities from its own frame.
Names findThoseAlike(const std::string& variable, const Names& domains) {
    return dependsOnFrame(variable) ? findThoseInOneFrame(domains) : domains;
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

// A result that its solver has normalised has plain numbers where the other has pascals.
void requireSameUnits(const std::string& variable) {
    const auto [first, second] = getComparedCaseNames();
    const auto inFirst = findDimensionsInCase(first, variable), inSecond = findDimensionsInCase(second, variable);
    if (!inFirst || !inSecond || *inFirst == *inSecond)
        return;
    const UnitsConverter& units = UnitsConverter::instance();
    throw data::error(UserMsg("'%1' has no difference: its units are [%2] in '%3' and [%4] in '%5'.")
                          .arg(variable)
                          .arg(units.getResultUnits(*inFirst, false))
                          .arg(first)
                          .arg(units.getResultUnits(*inSecond, false))
                          .arg(second));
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

void DifferenceVariables::forgetMeshes() {
    domains_.clear();
}

DomainInOthers* DifferenceVariables::findDomain(const std::string& domain) {
    const Geometry* const mesh = DataStorage::instance()->getGeometry(domain);
    if (!mesh || comparedCaseAliasOfPath(domain).empty())
        return nullptr;
    const auto known = domains_.find(domain);
    DomainInOthers now(domain, *mesh, known == domains_.end() ? nullptr : &known->second);
    if (known != domains_.end()) {
        if (known->second.isOfSameMeshes(now))
            return &known->second;
        domains_.erase(known); // first: two may not fit into the memory
    }
    return &domains_.emplace(domain, std::move(now)).first->second;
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
    requireSameUnits(variable);

    ProgressTracker progress(UserMsg("Computing %1").arg(name), false);
    progress.add("Meshes", 4, 1);
    progress.add("Values", 1, 1);
    progress.start("Meshes");
    DomainInOthers& there = *findDomain(domain);
    const CurvedInterpolant* const way = there.findWayToNodes();
    progress.start("Values");
    const std::unique_ptr<Variable> imported = way && isFormula(variable)
                                                   ? evaluateAtNodes(*way, variable, *mesh, there.getTwin())
                                                   : import(way, variable, there.getTwin());
    const std::string twin = there.isSameMesh() ? there.getTwin() : "";
    const Variable* const other = twin.empty() ? imported.get() : store.getGeometry(twin)->getVariable(variable);

    const Variable* const own = mesh->getVariable(variable);
    if (!own)
        throw data::error(UserMsg("'%1' has no difference: '%2' doesn't have it.")
                              .arg(variable)
                              .arg(resolveComparisonCaseName(alias, false)));
    const bool isFirst = alias == "Case:1";
    if (twin.empty() || !other)
        return VariableUtilities::storeGenerated(name, domain, subtractInDomain(*own, other, isFirst, count));
    const std::unique_ptr<Variable> everywhere = evaluateEverywhere(*own, variable, domain),
                                    othersEverywhere = evaluateEverywhere(*other, variable, twin);
    const auto isInElements = [](const Variable& atVertices, const std::unique_ptr<Variable>& formula) {
        return formula || !atVertices.getElementSetNames().empty();
    };
    const bool areInElements = isInElements(*own, everywhere) && isInElements(*other, othersEverywhere);
    const Variable &from = areInElements && everywhere ? *everywhere : *own,
                   &others = areInElements && othersEverywhere ? *othersEverywhere : *other;
    const bool hasOnlyVertices = from.getElementSetNames().empty() && from.getFaceSetNames().empty();
    return VariableUtilities::storeGenerated(
        name, domain,
        subtractInDomain(from, &others, isFirst, count, hasOnlyVertices ? std::set<VarLocation>() : there.findAlike()));
}

const CurvedInterpolant* DifferenceVariables::findWayFromOthers(const std::string& domain) {
    DomainInOthers* const there = findDomain(domain);
    return there ? there->findWayToNodes() : nullptr;
}

std::unique_ptr<Variable> DifferenceVariables::computeAt(const std::vector<int>& nodes, const std::string& name,
                                                         const std::string& domain) {
    constexpr size_t smallPart = 4; // of a mesh: for more, all of it is hardly more work, and serves others, too
    Geometry* const mesh = DataStorage::instance()->getGeometry(domain);
    if (!mesh || smallPart * nodes.size() > mesh->getVertices().size())
        return nullptr;
    DomainInOthers* const there = findDomain(domain);
    if (!there || there->isWayToNodesKnown())
        return nullptr;
    const std::string variable = VariableUtilities::findVariableObject(name)->getValue("Variable");
    const std::unique_ptr<Variable> imported = import(there->findWayTo(nodes), variable, there->getTwin());
    const size_t count = mesh->getVertices().size();
    const std::unique_ptr<Variable> other = imported ? spread(*imported, nodes, count) : nullptr;
    const Variable* const own = mesh->getVariable(variable);
    return own ? subtractInDomain(*own, other.get(), comparedCaseAliasOfPath(domain) == "Case:1", count) : nullptr;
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

// The place in the other case that a part of this one's meshes corresponds to. Null when it has none, and for values on
// faces or in elements where the meshes number these otherwise.
std::unique_ptr<Geometry> DifferenceVariables::makeTwin(const Geometry& part, VarLocation location) {
    const Interpolant* const toPart = part.getInterpolant();
    if (!toPart)
        return nullptr;
    DataStorage& store = *DataStorage::instance();
    bool isSameMesh = true;
    std::vector<DomainInOthers*> domains;
    std::map<std::string, std::string> twins;
    for (const std::string& domain : toPart->getDomains()) {
        DomainInOthers* const there = findDomain(domain);
        if (!there)
            return nullptr;
        domains.push_back(there);
        isSameMesh &= there->isSameMesh();
        if (there->isSameMesh())
            twins[domain] = there->getTwin();
        if (location == VarLocation::Vertex)
            continue;
        const std::set<VarLocation> alike = isSameMesh ? there->findAlike() : std::set<VarLocation>();
        if (!alike.contains(VarLocation::Element) || !alike.contains(location) ||
            store.getGeometry(there->getTwin())->getVariableSearchLocation() !=
                store.getGeometry(domain)->getVariableSearchLocation()) // one has its values at vertices
            return nullptr;
    }
    if (!isSameMesh)
        return makeTwinOfPoints(part, findPartInOthers(part, domains));
    return makeTwinOfPart(part, [&](const std::string& path) {
        const auto twin = twins.find(path);
        const std::string other = twin == twins.end() ? mapPathToOtherComparedCase(path) : twin->second;
        return other.empty() ? path : other;
    });
}

Twins DifferenceVariables::findTwins(const Geometry& part) {
    Twins twins{{}, part.getInterpolant()};
    for (const std::string& domain : twins.toThem->getDomains()) {
        const DomainInOthers* const there = findDomain(domain);
        twins.domains.push_back(there ? there->getTwin() : "");
    }
    return twins;
}

// Null for those that are compared at the same place in space, and on the same mesh.
const MovedBoundary* DifferenceVariables::findMoved(const Geometry& part) {
    DomainInOthers* const there =
        comparedCaseAliasOfPath(part.getName()).empty() ? nullptr : findDomain(part.getDomain());
    return there ? there->findMoved(part) : nullptr;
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
        DomainInOthers* const there = findDomain(domain);
        return there && !there->isSameMesh() && (there->haveWallsMoved() || SeparateFlows::find()->haveMoved());
    });
}

// From the values that both cases have there themselves.
bool DifferenceVariables::subtractTwin(const std::string& name, const std::string& variable, Geometry& part,
                                       VarLocation location) {
    Geometry* twin = findTwinPart(part);
    std::unique_ptr<Geometry> made = twin || location != VarLocation::Vertex ? nullptr : makeTwinOfBoundary(part);
    const bool isNowhere = made && made->getInterpolant()->getDomains().empty();
    std::unique_ptr<Geometry> curved;
    if (made)
        turnNormals(part, *made, variable);
    else if (!twin && (isFormula(variable) || (location == VarLocation::Vertex && isInDomainOfMovedWalls(part))) &&
             (made = makeTwin(part, location))) {
        takeShape(part, *made, variable);
        if (const auto* ofTwin = dynamic_cast<const CurvedInterpolant*>(made->getInterpolant())) {
            curved = makeCurved(part, *ofTwin);
            takeShape(part, *curved, variable);
        }
    }
    if (made) {
        twin = made.get();
        if (dependsOnFrame(variable))
            seeFromTwins(findTwins(part), *made, variable);
    }
    if (!twin || !part.getVariable(variable, false, location))
        return false;
    const Variable* const theirs = twin->getVariable(variable, false, location);
    const Variable* const own = (curved ? *curved : part).getVariable(variable, false, location);
    std::unique_ptr<Variable> difference;
    if (own && theirs)
        difference = subtractAt(location, *own, *theirs,
                                comparedCaseAliasOfPath(PointsOfGeometry::findHomeDomain(part)) == "Case:1");
    else if (own && isNowhere) // not even in the flow that is now in its place
        difference = subtractInDomain(*own, nullptr, true, part.getVertices().size());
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
        DomainInOthers* const there = findDomain(domain);
        return there && there->isSameMesh() && there->findAlike().contains(VarLocation::Element) &&
               isInElements(domain) && isInElements(there->getTwin());
    });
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
        std::vector<DomainInOthers*> ofPart;
        for (const std::string& domain : toPart->getDomains())
            ofPart.push_back(findDomain(domain));
        const MovedBoundary* const there = findMoved(part);
        if (!there && part.hasFaceData())
            return false;
        made = there ? makeTwinOfMoved(part, *there) : makeTwinOfPoints(part, findPartInOthers(part, ofPart));
        twin = made.get();
        const Names& ofPoints = twin->getInterpolant()->getDomains();
        Names domains;
        for (const DomainInOthers* domain : ofPart)
            addMissing(domain->getSources(), domains);
        addMissing(ofPoints, domains); // a wall may have left them with a layer that moves
        domains = findThoseAlike(variable, domains);
        if (!std::ranges::all_of(ofPoints, [&](const std::string& path) { return std::ranges::count(domains, path); }))
            return false;
        if (!there)
            takeValuesInPlace(*twin, part, domains, variable, findFacesBehindWalls(part, ofPart));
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
    const DomainInOthers* const domain = part.getNumFaces() > 0 ? findDomain(part.getDomain()) : nullptr;
    if (!domain)
        return false;
    const std::vector<Geometry*> shown = findShownTwins(part, findThoseAlike(variable, domain->getSources()));
    if (shown.empty() ||
        !std::ranges::all_of(shown, [](const Geometry* one) { return hasValuesOfBoundaryFaces(*one); }))
        return false;
    const MovedBoundary* const there = findMoved(part);
    std::unique_ptr<Variable> difference =
        subtractAtVertices(variable, part, there ? there->places : part.getVertices(), shown,
                           comparedCaseAliasOfPath(part.getDomain()) == "Case:1");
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
    if (object.getValue("Recipe") == "Vector Component") {
        const VectorVariable* const vector = part.getVectorVariable(variable, false, location);
        std::unique_ptr<ScalarVariable> component =
            vector ? takeComponent(*vector, object.getIntValue("Component Index") - 1) : nullptr;
        if (component)
            component->setName(name);
        return part.addVariable(std::move(component), location);
    }
    requireSameUnits(variable);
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
