/*
 * Tells the values of a variable on the outer faces of a mesh. findSource prefers those that are
 * there for the faces; else bringToFaces starts from the elements behind them, moves along the
 * boundary to the middles of the faces, goes on by the change in the row behind each, balances
 * openings, puts in what is given there and treats walls last. The geometry for this is a Surface,
 * which findSurface makes and the mesh keeps. Lists of values, changes and shares have one entry
 * for each face, in the order of getElements() and getPlaces(), or are empty.
 */
#include "Corvane/src/sides/ElementsBesideBoundary.h"

#include "Corvane/src/sides/balanceOpenings.h"
#include "Corvane/src/sides/findPassedFaceSets.h"
#include "Corvane/src/sides/FlowBehindFaces.h"
#include "Corvane/src/sides/FlowIntoLastCells.h"
#include "Corvane/src/sides/FluidSteps.h"
#include "Corvane/src/sides/forFaces.h"
#include "Corvane/src/sides/GivenValues.h"
#include "Corvane/src/sides/LastUsed.h"
#include "Corvane/src/sides/NumberedElements.h"
#include "Corvane/src/sides/OuterFaces.h"
#include "Corvane/src/sides/SharedNodes.h"
#include "Corvane/src/sides/StaticPressure.h"
#include "Corvane/src/sides/SurfaceFaces.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/ElementValues.h"
#include "Corvane/src/store/findInFile.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/StationaryFrame.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Geometry/CyclicVariable.h"
#include "yol/Geometry/listValues.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/VariableData/PlaceQuantities.h"

#include <cmath>
#include <map>

namespace yol {

// The source that comes back points into memory, which the caller has to keep as long as it is
// used. Values read for the faces are taken as they are; only those of elements are brought to the
// faces.
Interpolant::Source ElementsBesideBoundary::findSource(const Variable& variable, VarType type,
                                                       std::vector<float>& memory) const {
    const size_t components = variable.isVector() ? 3 : 1;
    memory = OuterFaces::readValues(variable, size(), [&](size_t i) {
        return OuterFaces::Face{uint32_t(getElements()[i]), getPlaces()[i].side};
    });
    if (!memory.empty())
        return {memory.data(), components, size()};
    std::vector<float> none;
    const Source behind = ElementsBehindFaces::findSource(variable, type, none);
    if (behind.size == 0)
        return behind;
    memory.resize(size() * components);
    // This has to be the gather of the base class, which picks the elements behind the faces. The
    // one of this class would copy the first values of the whole source.
    ElementsBehindFaces::gather({behind}, int(components), memory.data());
    bringToFaces(variable, type, memory);
    return {memory.data(), components, size()};
}

// What findSource made is already in the order of the faces, so it is copied straight from the
// first source. An empty one is left to the base class.
void ElementsBesideBoundary::gather(const std::vector<Source>& sources, int components, float* out) const {
    if (sources[0].size == 0)
        return ElementsBehindFaces::gather(sources, components, out);
    std::copy_n(sources[0].data, size() * size_t(components), out);
}

constexpr size_t boundariesInTurns = 32; // that a group may have

std::shared_ptr<const ElementsBesideBoundary::Surface>
ElementsBesideBoundary::getSurface(const Variable& variable) const {
    const std::string &domain = variable.getDomain(), &name = variable.getName();
    const DomainGeometry* mesh = DataStorage::instance()->getDomainGeometry(domain);
    TROVDIImp* results = OpenCases::getDI(domain, "");
    // Without a surface, callers leave the values as the elements have them.
    if (!mesh || !results || isOfWholeCell(name))
        return nullptr;
    const Meshes meshes = SharedNodes::findMeshes(*results);
    const std::shared_ptr<const SharedNodes> shared =
        SharedNodes::find(meshes, *results, name, SharedNodes::Common::slopes);
    const std::set<int> passed = findPassedFaceSets(*mesh, findFaceSets(), *results);
    // The key holds all that differs between surfaces of one mesh: the faces, the nodes shared
    // with other meshes and the face sets that flow passes. Variables that agree in these use the
    // same surface. As the key owns the shared nodes, their address can't be taken by others while
    // it is known.
    auto& known =
        mesh->getKept<LastUsed<std::tuple<decltype(places_), std::shared_ptr<const SharedNodes>, std::set<int>>,
                               std::shared_ptr<const Surface>, boundariesInTurns>>();
    return known.get({places_, shared, passed}, [&] {
        return std::make_shared<const Surface>(findSurface(*mesh, meshes, *shared, passed, *results));
    });
}

// Such a quantity changes across a wall only where that bends the flow, as a blade does.
static bool hasNoBoundaryLayer(const Variable& variable) {
    const std::string& name = variable.getName();
    // Pressure itself counts, TotalPressure doesn't: that one includes the speed, which falls to
    // that of the wall within the layer.
    return !variable.isVector() && name.ends_with("Pressure") && !name.starts_with("Total");
}

// Where the mesh leans against a wall, the elements behind a face lie beside it. What changes on the way to the face is
// told by their row, and what changes along the wall by those around; where these differ the nearer one to the element
// counts. A shock that stands upright on the wall crosses only some of the rows: beside these, those around tell more.
void ElementsBesideBoundary::followRows(const Variable& variable, VarType type, const Surface& surface,
                                        const std::vector<float>& behind, std::vector<float>& values) const {
    constexpr float ofJump = 0.5f; // that the way to a face shows of one between two elements
    const Changes changes = findChanges(variable, type, surface.rowsToWalls, behind);
    std::vector<float> fronts(values.size());
    std::ranges::transform(changes, fronts.begin(), [](const auto& change) { return float(change.front); });
    // The means are there whenever rowsToWalls is, as findSurface makes both or neither means nor
    // rows. A front in one row thus also counts for the faces around it.
    fronts = surface.means->findHighestAround(fronts);
    for (size_t i = 0; i < changes.size(); ++i) {
        const float own = behind[i], around = values[i], jump = ofJump * std::abs(own - around);
        // Without a difference there is nothing to choose, and the division by jump below would
        // fail. The negation also skips NaN.
        if (!surface.rowsToWalls->has(i) || !isDefined(around) || !(jump > 0))
            continue;
        // The row may not lead past either of the two. With 100 in the element, 120 around, 6
        // further and a front of 5, the jump is 10 and byRow 106; the share of 0.5 counts as 0.25,
        // which gives 109.5.
        const float byRow =
                        std::clamp(own + float(changes[i].further[0]), std::min(own, around), std::max(own, around)),
                    share = std::min(fronts[i] / jump, 1.f);
        values[i] = std::lerp(byRow, around, share * share);
    }
}

// What passes a face changes no more along the boundary than on the way to it.
static void keepPassage(const RowsBehindFaces& rows, const std::vector<RowsBehindFaces::Change>& changes,
                        const std::vector<float>& behind, std::vector<float>& values) {
    for (size_t i = 0; i < changes.size(); ++i) {
        TripletD outwards(rows.getWay(i));
        outwards.normalize();
        // Only the part of the sideways change that points outwards is cut down; what runs along
        // the face stays. Of a change of 0.4 outwards and 0.3 along, with 0.5 still to come, 0.2
        // and 0.3 are left. The loop skips a face where any of this is NaN.
        const TripletD along = valueAt(values, i, 3) - valueAt(behind, i, 3),
                       less = outwards * (along.dot(outwards) * (1 - changes[i].toCome));
        for (size_t c = 0; c < 3 && !std::isnan(less.length()); ++c)
            values[3 * i + c] -= float(less[c]);
    }
}

// Corrects the values of each opening as a whole, and only for the velocity and the pressure of
// that very name. Other variables, and surfaces without openings, come out unchanged. The values
// have to be those on the faces by now, while behind still has those of the elements.
void ElementsBesideBoundary::balance(const Variable& variable, VarType type,
                                     const std::shared_ptr<const Surface>& surface, const std::vector<float>& behind,
                                     std::vector<float>& values) const {
    const bool isVelocity = variable.isVector() && variable.getName() == "Velocity",
               isPressure = !variable.isVector() && variable.getName() == "Pressure";
    if (surface->eachOpening.empty() || (!isVelocity && !isPressure))
        return;
    const DomainGeometry& mesh = *DataStorage::instance()->getDomainGeometry(variable.getDomain());
    const GivenValues given = isPressure ? GivenValues(variable, mesh, findFaceSets()) : GivenValues();
    for (const auto& [faceSet, faces] : surface->eachOpening) {
        // This points to the faces of one opening but owns the whole surface, so whoever keeps it
        // keeps the surface alive too.
        const std::shared_ptr<const OpeningFaces> opening(surface, &faces);
        if (isVelocity)
            balanceOpenings(variable, type, faceSet, opening, *this, behind, values);
        else
            balancePressure(variable, type, faceSet, opening, *this, given.findEven(faceSet), values);
    }
}

// What is given at an opening replaces what the elements led to. Vectors aren't given here: a
// velocity is fitted to the given density instead. Faces without a given value keep theirs.
void ElementsBesideBoundary::takeGiven(const Variable& variable, VarType type,
                                       const std::shared_ptr<const Surface>& surface,
                                       std::vector<float>& values) const {
    if (variable.isVector())
        return fitToDensity(variable, surface, values);
    const std::vector<float> given = findGiven(variable, type, *surface);
    for (size_t i = 0; i < given.size(); ++i)
        if (isDefined(given[i]))
            values[i] = given[i];
}

// Turns the values of the elements into those on the faces, in place. Changes and shares are found
// first, from the untouched values, since moving along the boundary alters them. Without rows
// there are no changes, and only the move along the boundary is left.
void ElementsBesideBoundary::goOnToFaces(const Variable& variable, VarType type,
                                         const std::shared_ptr<const Surface>& surface,
                                         std::vector<float>& values) const {
    const std::vector<float> behind = values;
    const Changes changes = findChanges(variable, type, surface->rows, values);
    const std::vector<double> shares = findSharesOnWay(variable, type, surface, changes);
    if (surface->means)
        bringAlong(variable, type, *surface, values);
    // This compares values with behind, so it must come after the move along the boundary and
    // before the changes of the rows are added, which it would cut down as well.
    if (surface->means && variable.isVector() && !changes.empty())
        keepPassage(*surface->rows, changes, behind, values);
    const size_t components = variable.isVector() ? 3 : 1;
    // Vectors lie as x, y, z one after the other: entry 7 is y of face 2. An undefined value stays
    // undefined.
    for (size_t i = 0; i < changes.size() * components; ++i)
        if (const size_t face = i / components; isDefined(values[i]))
            values[i] += float(changes[face].further[i % components] * shares[face]);
    balance(variable, type, surface, behind, values);
}

// The steps build on each other. Given values come after the balance of goOnToFaces, so that it
// doesn't alter them, and walls come last. Where goOnToWalls has dealt with the variable itself,
// the rows to the walls aren't followed, as the way would count twice. These need the values of
// the elements, hence the copy.
void ElementsBesideBoundary::bringToFaces(const Variable& variable, VarType type, std::vector<float>& values) const {
    const std::shared_ptr<const Surface> surface = getSurface(variable);
    if (!surface)
        return;
    const std::vector<float> behind = values;
    goOnToFaces(variable, type, surface, values);
    takeGiven(variable, type, surface, values);
    if (!goOnToWalls(variable, values, surface) && surface->rowsToWalls && hasNoBoundaryLayer(variable))
        followRows(variable, type, *surface, behind, values);
}

// Picks those faces of this boundary that are openings of the mesh, in the order they have here.
// Each number is the place of a face in this boundary, and the places and areas beside it are
// those of the same face. The binary search needs the faces of the mesh sorted. Faces with no
// area, or an area that is NaN, are left out, so later code can divide by it.
OpeningFaces ElementsBesideBoundary::listOpenings(const DomainGeometry& mesh, const std::set<int>& passed,
                                                  TROVDIImp& results) const {
    const NumberedElements elements(mesh);
    const std::vector<OuterFaces::Face> ofMesh = findOpeningFaces(mesh, passed, results);
    OpeningFaces openings;
    for (size_t i = 0; i < size() && !ofMesh.empty(); ++i) {
        const OuterFaces::Face place{uint32_t(getElements()[i]), getPlaces()[i].side};
        const TripletD area =
            std::ranges::binary_search(ofMesh, place)
                ? TripletD(elements[place.element].getAreaVectorForFace(place.side, mesh.getVertices()))
                : TripletD();
        if (!(area.length() > 0))
            continue;
        openings.numbers.push_back(uint32_t(i));
        openings.places.push_back(place);
        openings.areas.push_back(area);
    }
    return openings;
}

// Made once for each surface and kept with the mesh. The surface in the key is owned by it, so it
// can't be replaced by another at the same address. Null where this boundary has no openings. With
// a surface, the mesh and the results are known to be there, which is why neither is asked for
// again.
std::shared_ptr<const OpeningNodes> ElementsBesideBoundary::findOpeningNodes(const Variable& variable) const {
    const std::shared_ptr<const Surface> surface = getSurface(variable);
    if (!surface || surface->openings.places.empty())
        return nullptr;
    const DomainGeometry& mesh = *DataStorage::instance()->getDomainGeometry(variable.getDomain());
    auto& known = mesh.getKept<
        LastUsed<std::shared_ptr<const Surface>, std::shared_ptr<const OpeningNodes>, boundariesInTurns>>();
    return known.get(surface, [&] {
        TROVDIImp& results = *OpenCases::getDI(variable.getDomain(), "");
        return std::make_shared<OpeningNodes>(mesh, surface->openings, findOpenings(mesh, findFaceSets(), results),
                                              variable.getName(), results);
    });
}

// Tells how far the values on the faces differ from those of the elements, without the move along
// the boundary that bringToFaces makes. The changes are added to the values, balanced and replaced
// where something is given, then the values of the elements are taken off again. With 10 in the
// element, 2 further and a share of 0.5 this starts from 11; a given 12 makes the change 2.
std::vector<float> ElementsBesideBoundary::findChangesToOpenings(const Variable& variable, VarType type) const {
    const std::shared_ptr<const Surface> surface = getSurface(variable);
    if (!surface)
        return {};
    const std::vector<float> behind =
        listValues(ElementInterpolant(variable.getDomain(), getElements()), variable, type);
    const Changes changes = findChanges(variable, type, surface->rows, behind);
    const std::vector<double> shares = findSharesOnWay(variable, type, surface, changes);
    const size_t components = variable.isVector() ? 3 : 1;
    std::vector<float> further(changes.size() * components);
    for (size_t i = 0; i < further.size(); ++i)
        further[i] = float(changes[i / components].further[i % components] * shares[i / components]);
    // Without changes, values would be empty too, and neither the balance nor the given values
    // would have anything to work on.
    if (further.empty())
        return further;
    std::vector<float> values(further.size());
    std::ranges::transform(behind, further, values.begin(), std::plus());
    balance(variable, type, surface, behind, values);
    takeGiven(variable, type, surface, values);
    std::ranges::transform(values, behind, further.begin(), std::minus());
    return further;
}

// Returns whether this variable has a way of its own to the walls, so that the caller doesn't
// treat them again. A static pressure gets a change added to its values; a fluid step is replaced
// by what it is at the middle of the face.
bool ElementsBesideBoundary::goOnToWalls(const Variable& variable, std::vector<float>& values,
                                         std::shared_ptr<const Surface> surface) const {
    TROVDIImp* results = OpenCases::getDI(variable.getDomain(), "");
    const std::optional<StaticPressure> pressure = results ? StaticPressure::find(variable, *results) : std::nullopt;
    const bool isStep = isFluidStep(variable);
    if (!pressure && !isStep)
        return false;
    // The surface is looked for only when it turns out to be needed, and the caller may have
    // passed none.
    if (!surface)
        surface = getSurface(variable);
    if (!surface)
        return false;
    if (isStep) {
        const DomainGeometry& mesh = *DataStorage::instance()->getDomainGeometry(variable.getDomain());
        const std::vector<float> steps = followFluidStep(variable, mesh, getElements(), surface->waysToMiddles);
        // Faces that flow passes and elements without a centre have no way in the list. They keep
        // the value they came with.
        for (size_t i = 0; i < steps.size(); ++i)
            if (surface->waysToMiddles[i] != Triplet())
                values[i] = steps[i];
        return true;
    }
    const std::vector<float> changes = pressure->findChanges(getElements(), surface->waysToWalls);
    for (size_t i = 0; i < changes.size(); ++i)
        if (isDefined(values[i]))
            values[i] += changes[i];
    return true;
}

// Empty without rows. With a volume fraction the comparison is left as it is; else it is set to
// zero where the density is given, so that fitToDensity, which has used it already, and this don't
// both count.
TripletYOLVector ElementsBesideBoundary::compareFlow(const Variable& density, const Variable& velocity,
                                                     const Variable* volumeFraction) const {
    const std::shared_ptr<const Surface> surface = getSurface(density);
    if (!surface || !surface->rows)
        return {};
    TripletYOLVector more = compareFlowInRows(density, velocity, volumeFraction, surface);
    if (volumeFraction)
        return more;
    const std::vector<float> given = findGiven(density, VarType::Current, *surface);
    for (size_t i = 0; i < given.size(); ++i)
        if (isDefined(given[i])) // there the velocity fits the density
            more[i] = Triplet(0, 0, 0);
    return more;
}

// Collects density and velocity, and a volume fraction if there is one, for the elements and for
// each step of the rows behind them, and lets FlowBehindFaces compare them face by face. The
// surface must have rows. The values are the current ones, whatever type the caller shows.
TripletYOLVector ElementsBesideBoundary::compareFlowInRows(const Variable& density, const Variable& velocity,
                                                           const Variable* volumeFraction,
                                                           const std::shared_ptr<const Surface>& surface) const {
    const auto findKind = [](const Variable* variable) {
        return variable ? findQuantityKind(variable->getName(), false) : QuantityKind{.isFlow = true};
    };
    const auto listOwn = [&](const Variable& factor) {
        return listValues(ElementInterpolant(factor.getDomain(), getElements()), factor, VarType::Current);
    };
    FlowBehindFaces flow{*surface->rows,           {listOwn(density), listOwn(velocity)}, {}, findKind(&density),
                         findKind(volumeFraction), findKinds(velocity, surface->rows)};
    auto densities = surface->rows->listTellers(density, VarType::Current),
         velocities = surface->rows->listTellers(velocity, VarType::Current);
    // Both lists have one entry for each step in the row, so they are joined by its number. The
    // fractions below rely on the tellers made here.
    for (size_t step = 0; step < densities.size(); ++step)
        flow.tellers.push_back({std::move(densities[step]), std::move(velocities[step])});
    if (volumeFraction) {
        flow.own.fraction = listOwn(*volumeFraction);
        auto fractions = surface->rows->listTellers(*volumeFraction, VarType::Current);
        for (size_t step = 0; step < fractions.size(); ++step)
            flow.tellers[step].fraction = std::move(fractions[step]);
    }
    // A whole share for each face, unless a volume fraction is carried out with the flow and has
    // less on its way.
    std::vector<double> shares(size(), 1);
    if (volumeFraction)
        shares = findSharesOnWay(*volumeFraction, VarType::Current, surface,
                                 findChanges(*volumeFraction, VarType::Current, surface->rows, flow.own.fraction));
    TripletYOLVector more(size());
    // Faces where the comparison fails with NaN keep a change of zero.
    for (size_t i = 0; i < size(); ++i)
        if (const TripletD change = flow.compare(i, shares[i]); !std::isnan(change.length()))
            more[i] = Triplet(change);
    return more;
}

// From the elements to the faces at the ends of their rows.
ElementsBesideBoundary::Changes ElementsBesideBoundary::findChanges(const Variable& variable, VarType type,
                                                                    const std::optional<RowsBehindFaces>& rows,
                                                                    const std::vector<float>& values) const {
    // A variable with a cycle, such as an angle, jumps where it starts again, so its differences
    // tell nothing. The result is empty then and without rows; otherwise it has an entry for each
    // face. Callers rely on that when they test for empty.
    if (!rows || findCycle(&variable))
        return {};
    const auto tellers = rows->listTellers(variable, type);
    const size_t components = variable.isVector() ? 3 : 1;
    const std::vector<QuantityKind> kinds = findKinds(variable, rows);
    Changes changes;
    for (size_t i = 0; i < size(); ++i)
        changes.push_back(rows->findChange(i, valueAt(values, i, components), kinds[i], [&](size_t step, size_t k) {
            return valueAt(tellers[step], k, components);
        }));
    return changes;
}

// Of the variable, in the row behind each face.
std::vector<QuantityKind> ElementsBesideBoundary::findKinds(const Variable& variable,
                                                            const std::optional<RowsBehindFaces>& rows) const {
    // All faces start with the same kind, found from the name. Only the velocity also learns how
    // the density changes in its row. For that, findChanges is called again, but for a density or
    // a temperature, so it doesn't come back here with a velocity and the calls end.
    std::vector<QuantityKind> kinds(size(), findQuantityKind(variable.getName(), variable.isVector()));
    const std::string& domain = variable.getDomain();
    const TROVDIImp* const results = variable.getName() == "Velocity" ? OpenCases::getDI(domain, "") : nullptr;
    const Variable* density = results ? findInFile("Density", domain, *results) : nullptr;
    if (results && !density) // a flame or a shock stands in both
        density = findInFile("Temperature", domain, *results);
    // With phases and neither quantity, the step of density isn't known, so the kinds stay as they
    // are. With a single phase it is set to 0 below.
    if (!results || (!density && hasPhases(*results)))
        return kinds;
    const std::vector<float> densities =
        density ? listValues(ElementInterpolant(domain, getElements()), *density, VarType::Current)
                : std::vector<float>();
    // The rows must be there by now, since each face needs an entry in changes below. Both callers
    // see to that.
    const Changes changes = density ? findChanges(*density, VarType::Current, rows, densities) : Changes();
    for (size_t i = 0; i < size(); ++i)
        kinds[i].stepOfDensity = density ? findStepOfDensity(valueAt(densities, i, 1), changes[i]) : 0;
    return kinds;
}

// A phase has its own one, or that of all that flows.
static const Variable* findVelocity(const Variable& variable) {
    const std::string &name = variable.getName(), &domain = variable.getDomain();
    // For Water.Temperature this tries Water.Velocity and then Velocity. A name without a dot is
    // tried as a whole first, which leads to Velocity as well unless such a variable exists.
    for (const std::string& velocity : {name.substr(0, name.find('.')) + ".Velocity", std::string("Velocity")})
        if (const Variable* found = DataStorage::instance()->getVariable(velocity, domain); found && found->isVector())
            return found;
    return nullptr;
}

// Which carries the variable, if anything does.
static const Variable* findCarrier(const Variable& variable) {
    return variable.isVector() || !isCarriedAlong(variable.getName()) ? nullptr : findVelocity(variable);
}

// Few solvers hold the density: a gas has that of its pressure and temperature. What the file tells counts where
// another mixture comes in.
static std::vector<float> keepOtherMixtures(std::vector<float> given, const std::vector<float>& behind,
                                            const std::vector<float>& byTemperature) {
    constexpr float considerable = 0.05f;
    for (size_t i = 0; i < given.size(); ++i) {
        // Compared with what the temperature tells or, without that, with the element. A given 1.2
        // beside 1.18 differs by less than 5 percent and gives way to 1.18; 0.7 is another mixture
        // and stays. Where the temperature tells nothing, a close value becomes undefined, and the
        // face keeps what its row led to.
        const float known = byTemperature.empty() ? UNDEFINED : byTemperature[i],
                    other = isDefined(known) ? known : behind[i];
        if (isDefined(given[i]) && std::abs(given[i] - other) < considerable * other)
            given[i] = known;
    }
    return given;
}

// Lists elements and places side by side, one face set after the other, so that both have the same
// order. An element with two faces on the boundary comes twice, with another side each time. The
// result is kept with the mesh, by the face sets.
std::shared_ptr<const ElementsBesideBoundary> ElementsBesideBoundary::find(const DomainGeometry& mesh,
                                                                           const std::set<int>& faceSets) {
    using Known = LastUsed<std::set<int>, std::shared_ptr<const ElementsBesideBoundary>, boundariesInTurns>;
    return mesh.getKept<Known>().get(faceSets, [&] {
        const NumberedElements numbered(mesh);
        std::vector<int> elements;
        std::vector<Place> places;
        for (const int faceSet : faceSets)
            forFaces(mesh, {faceSet}, [&](const DomainGeometry::ElementFace& face, const auto&) {
                elements.push_back(int(numbered.numberOf(face.element)));
                places.push_back({face.side, faceSet});
            });
        return std::make_shared<const ElementsBesideBoundary>(mesh.getName(), std::move(elements), std::move(places));
    });
}

// Collects, for each face set, what flows in through its faces and how fast. This needs a velocity
// that carries the variable, rows and openings; else the map is empty. Only faces with flow
// inwards take part, and each adds one cell to the values and one to the speeds, so that both
// lists match.
std::map<int, ElementsBesideBoundary::Inflow> ElementsBesideBoundary::listInflow(const Variable& variable, VarType type,
                                                                                 const Surface& surface) const {
    const Variable* const velocity = findCarrier(variable);
    const auto& [numbers, places, areas] = surface.openings;
    if (!velocity || !surface.rows || places.empty())
        return {};
    const std::string& domain = variable.getDomain();
    const Variable* const density = findInFile("Density", domain, *OpenCases::getDI(domain, ""));
    const ElementInterpolant elements(domain, getElements());
    const std::vector<float> values = listValues(elements, variable, type),
                             velocities = listValues(elements, *velocity, VarType::Current),
                             densities =
                                 density ? listValues(elements, *density, VarType::Current) : std::vector<float>();
    const Changes changes = findChanges(variable, type, surface.rows, values),
                  changesOfFlow = findChanges(*velocity, VarType::Current, surface.rows, velocities),
                  changesOfDensity =
                      density ? findChanges(*density, VarType::Current, surface.rows, densities) : Changes();
    const auto ofScalar = [](const auto& all) { return all[0]; };
    std::map<int, Inflow> inflow;
    for (size_t i = 0; i < numbers.size() && !changes.empty() && !changesOfFlow.empty(); ++i) {
        const uint32_t number = numbers[i];
        // The areas point outwards, so the minus makes inflow positive. Divided by the size, it is
        // the speed square to the face.
        const double size = areas[i].length(), flow = -valueAt(velocities, number, 3).dot(areas[i]);
        const auto makeCell = [&](double value, const auto& change, auto part) {
            // The next cell inwards lies two steps of inRow[0] back, and the value at the face is
            // further on. With 300 in the cell, 1 in the row and 1.5 further, these are 298 and
            // 301.5.
            return EvenInflow::Cell{value, value - 2 * part(change.inRow[0]), value + part(change.further), flow};
        };
        const EvenInflow::Cell cell = makeCell(valueAt(values, number, 1)[0], changes[number], ofScalar);
        // The negation skips outflow, still faces and NaN at once.
        if (!(flow > 0) || !std::isfinite(cell.next + cell.entering))
            continue;
        Inflow& ofFaceSet = inflow[getPlaces()[number].faceSet];
        ofFaceSet.values.push_back(cell);
        EvenInflow::Cell speed =
            makeCell(flow / size, changesOfFlow[number], [&](const auto& all) { return -all.dot(areas[i]) / size; });
        if (!changesOfDensity.empty()) { // a gas that gets warmer beside the walls gets faster there
            const EvenInflow::Cell ofGas =
                makeCell(valueAt(densities, number, 1)[0], changesOfDensity[number], ofScalar);
            // With the density, the speeds become the mass that comes in through each unit of
            // area. The cell next to it and the entering value need their own densities, as these
            // differ.
            speed.value *= ofGas.value;
            speed.next *= ofGas.next;
            speed.entering *= ofGas.entering;
        }
        ofFaceSet.speeds.push_back(speed);
    }
    return inflow;
}

// A boundary that goes on in other domains is seen as a whole, unless these have streams of their own.
std::map<int, float> ElementsBesideBoundary::findEvenInflow(const Variable& variable, VarType type,
                                                            const Surface& surface) const {
    const std::map<int, Inflow> inflow = listInflow(variable, type, surface);
    // The own inflow is kept beside the whole, since the whole may turn out not to be even when
    // other domains bring in something else.
    std::map<int, Inflow> wholes = inflow;
    std::set<int> faceSets;
    for (const auto& [faceSet, own] : inflow)
        faceSets.insert(faceSet);
    const std::string& domain = variable.getDomain();
    for (const auto& [other, others] : findOtherFaceSets(domain, faceSets, *OpenCases::getDI(domain, ""))) {
        const DomainGeometry* const mesh = DataStorage::instance()->getDomainGeometry(other);
        const Variable* const there = DataStorage::instance()->getVariable(variable.getName(), other);
        if (!mesh || !there || there->isVector())
            continue;
        std::set<int> otherSets;
        for (const auto& [otherSet, own] : others)
            otherSets.insert(otherSet);
        const auto beside = find(*mesh, otherSets);
        if (const std::shared_ptr<const Surface> itsSurface = beside->getSurface(*there))
            for (const auto& [otherSet, part] : beside->listInflow(*there, type, *itsSurface)) {
                // The map leads from a face set of the other domain to the one here that it
                // continues. All faces of beside belong to sets in that map, so the lookup finds
                // one.
                Inflow& whole = wholes[others.at(otherSet)];
                std::ranges::copy(part.values, std::back_inserter(whole.values));
                std::ranges::copy(part.speeds, std::back_inserter(whole.speeds));
            }
    }
    std::map<int, float> even;
    // The whole is tried first, and emplace doesn't replace what is there. So the own part counts
    // only where the whole isn't sure. The speeds are judged first, and how sure they are goes
    // into the judgement of the values.
    for (const auto& [faceSet, own] : inflow)
        for (const Inflow* const part : std::initializer_list<const Inflow*>{&wholes.at(faceSet), &own})
            if (const EvenInflow all(part->values, EvenInflow(part->speeds, true).isSure()); all.isSure())
                even.emplace(faceSet, float(all.getValue()));
    return even;
}

// Returns an entry for each face, undefined where nothing is given, or an empty list where the
// variable can't be given at all: for vectors, without openings, for a density with phases and for
// what no flow carries along. What the results tell comes before a value that the inflow shows to
// be even.
std::vector<float> ElementsBesideBoundary::findGiven(const Variable& variable, VarType type,
                                                     const Surface& surface) const {
    const std::string &name = variable.getName(), &domain = variable.getDomain();
    const TROVDIImp& results = *OpenCases::getDI(domain, "");
    const auto& [numbers, places, areas] = surface.openings;
    const bool isDensity = name == "Density";
    if (variable.isVector() || places.empty() || (isDensity ? hasPhases(results) : !isCarriedAlong(name)))
        return {};
    std::map<int, std::vector<size_t>> ofFaceSets;
    std::set<int> faceSets;
    for (size_t i = 0; i < numbers.size(); ++i)
        faceSets.insert(getPlaces()[numbers[i]].faceSet);
    const GivenValues given(variable, *DataStorage::instance()->getDomainGeometry(domain), faceSets);
    // findByTemperature calls this method again for the temperature. So followsTemperature must
    // not hold for the temperature itself, or the two would call each other without end.
    if (!given.isKnown() && followsTemperature(name))
        return findByTemperature(variable, type, surface);
    const ElementInterpolant elements(domain, getElements());
    const Variable* const velocity = findVelocity(variable);
    const std::vector<float> behind = listValues(elements, variable, type),
                             velocities =
                                 velocity ? listValues(elements, *velocity, VarType::Current) : std::vector<float>();
    // A negative product with the outward area means inflow. What leaves isn't given from outside,
    // so such faces are left out. Without a velocity there is no telling, and all faces stay.
    for (size_t i = 0; i < numbers.size(); ++i)
        if (!velocity || valueAt(velocities, numbers[i], 3).dot(areas[i]) < 0)
            ofFaceSets[getPlaces()[numbers[i]].faceSet].push_back(i);
    const Changes changes = findChanges(variable, type, surface.rows, behind);
    const std::map<int, float> even = findEvenInflow(variable, type, surface);
    std::vector<float> onFaces(size(), UNDEFINED);
    for (const auto& [faceSet, faces] : ofFaceSets) {
        // The inlet is judged by all cells of a face set together, each with its value, the
        // steepest change in its row and its area. Without changes the list stays empty.
        std::vector<GivenValues::Cell> cells;
        for (const size_t i : faces)
            if (const uint32_t number = numbers[i]; isDefined(behind[number]) && !changes.empty())
                cells.push_back({behind[number], findSteepest(changes[number].inRow), areas[i].length()});
        const bool isGiven = given.fitsInlet(faceSet, cells);
        const auto alike = even.find(faceSet);
        // Faces with neither a fitting inlet nor an even inflow remain undefined, and takeGiven
        // leaves their values alone.
        for (const size_t i : faces)
            if (isGiven)
                onFaces[numbers[i]] = given.find(faceSet, places[i]);
            else if (alike != even.end())
                onFaces[numbers[i]] = alike->second;
    }
    // The density by temperature is asked for only here, when the density itself was in the
    // results' settings or could be told from the inflow.
    return isDensity ? keepOtherMixtures(onFaces, behind, findByTemperature(variable, type, surface)) : onFaces;
}

// Where the solver was told the temperature alone, the rest is as it belongs to that between the first two cells. The
// volume of a gas does, and not its density.
std::vector<float> ElementsBesideBoundary::findByTemperature(const Variable& variable, VarType type,
                                                             const Surface& surface) const {
    constexpr double considerable = 0.02; // of the way to what is given
    const std::string& domain = variable.getDomain();
    const TROVDIImp& results = *OpenCases::getDI(domain, "");
    const Variable* const temperature = surface.rows ? findInFile("Temperature", domain, results) : nullptr;
    if (!temperature || hasPhases(results))
        return {};
    // First come the temperatures given on the faces; each is replaced by the value of the
    // variable that belongs to it. Without any, there is nothing to derive from.
    std::vector<float> values = findGiven(*temperature, VarType::Current, surface);
    if (values.empty())
        return {};
    const ElementInterpolant elements(domain, getElements());
    const std::vector<float> behind = listValues(elements, variable, type),
                             temperatures = listValues(elements, *temperature, VarType::Current),
                             next = surface.rows->listTellers(variable, type)[0],
                             temperaturesNext = surface.rows->listTellers(*temperature, VarType::Current)[0];
    const bool isDensity = variable.getName() == "Density";
    // The volume is one over the density, and doing this twice gives the density back. So the same
    // function leads there and back again.
    const auto toLinear = [&](double value) { return isDensity ? 1 / value : value; };
    const auto& [firsts, tellers, weights] = surface.rows->getTellers()[0];
    for (size_t i = 0; i < values.size(); ++i) {
        if (!isDefined(values[i]))
            continue;
        const double own = toLinear(valueAt(behind, i, 1)[0]), ownTemperature = valueAt(temperatures, i, 1)[0],
                     missing = double(values[i]) - ownTemperature;
        double step = 0, stepOfTemperature = 0;
        // The weighted differences to the next cells make one step for the variable and one for
        // the temperature, over the same tellers.
        for (size_t k = firsts[i]; k < firsts[i + 1]; ++k) {
            step += (toLinear(valueAt(next, k, 1)[0]) - own) * double(weights[k]);
            stepOfTemperature += (valueAt(temperaturesNext, k, 1)[0] - ownTemperature) * double(weights[k]);
        }
        // With 300 in the cell, 296 in the next one and 320 given, 20 are missing and the step is
        // -4. A variable that goes from 50 to 48 has a step of -2, so the face gets 50 + 20 * -2 /
        // -4 = 60.
        const double value = toLinear(own + missing * step / stepOfTemperature);
        // A small step of temperature would blow up the result: with 20 missing it must be above
        // 0.4. A density must also stay above 0, which a volume drawn on too far wouldn't grant.
        const bool isKnown = std::abs(stepOfTemperature) > considerable * std::abs(missing) && std::isfinite(value) &&
                             (!isDensity || value > 0);
        values[i] = isKnown ? float(value) : UNDEFINED;
    }
    return values;
}

// The same mass comes in, whatever density it has.
void ElementsBesideBoundary::fitToDensity(const Variable& velocity, const std::shared_ptr<const Surface>& surface,
                                          std::vector<float>& values) const {
    const std::string& domain = velocity.getDomain();
    const TROVDIImp* const results = velocity.getName() == "Velocity" ? OpenCases::getDI(domain, "") : nullptr;
    const Variable* const density = results && !hasPhases(*results) ? findInFile("Density", domain, *results) : nullptr;
    const std::vector<float> given = density ? findGiven(*density, VarType::Current, *surface) : std::vector<float>();
    if (given.empty())
        return;
    std::vector<float> densities = listValues(ElementInterpolant(domain, getElements()), *density, VarType::Current);
    // Not bringToFaces: that would put in the given density at once, and the two densities below
    // would cancel out. What is wanted here is the density to which the rows alone lead.
    goOnToFaces(*density, VarType::Current, surface, densities);
    const TripletYOLVector more = compareFlowInRows(*density, velocity, nullptr, surface);
    // The flow by the rows, with what compareFlowInRows adds to it, is shared out over the given
    // density. A velocity of 10 with a density of 1.2 becomes 12 where 1 is given. Without one of
    // the densities the velocity stays.
    for (size_t i = 0; i < given.size(); ++i)
        for (size_t c = 0; c < 3 && isDefined(given[i]) && isDefined(densities[i]); ++c)
            values[3 * i + c] = (values[3 * i + c] * densities[i] + (more.empty() ? 0 : more[i][c])) / given[i];
}

// Null where nothing around some elements lies behind joints.
static std::shared_ptr<const ElementsOverJoints>
findOverJoints(const DomainGeometry& mesh, const std::vector<const DomainGeometry*>& meshes, const SharedNodes& shared,
               const std::vector<int>& elements, size_t rows, const TROVDIImp& results) {
    // The other calls want the mesh as its place in the list, so one that isn't in it has no
    // joints to look over.
    const auto own = std::ranges::find(meshes, &mesh);
    return elements.empty() || own == meshes.end()
               ? nullptr
               : ElementsOverJoints::find(meshes, uint32_t(own - meshes.begin()),
                                          StationaryFrame::findFrames(meshes, results), shared, elements, rows);
}

// How much of each change what the flow carries has on its way out.
std::vector<double> ElementsBesideBoundary::findSharesOnWay(const Variable& variable, VarType type,
                                                            const std::shared_ptr<const Surface>& surface,
                                                            const Changes& changes) const {
    // Faces that aren't openings keep the whole change, and so do all faces where no flow carries
    // the variable. That there are changes also means that the surface has rows, which the ways
    // below are taken from.
    std::vector<double> shares(size(), 1);
    const auto& [numbers, faces, areas] = surface->openings;
    const Variable* const velocity = changes.empty() || faces.empty() ? nullptr : findCarrier(variable);
    if (!velocity)
        return shares;
    const DomainGeometry& mesh = *DataStorage::instance()->getDomainGeometry(variable.getDomain());
    auto& known = mesh.getKept<
        LastUsed<std::shared_ptr<const Surface>, std::shared_ptr<const FlowIntoLastCells>, boundariesInTurns>>();
    // The cells depend on geometry alone, so they are made once for a surface and serve each
    // variable that uses it. Their order is that of the openings.
    const std::shared_ptr<const FlowIntoLastCells> cells = known.get(surface, [&] {
        std::vector<Triplet> ways;
        std::vector<int> elements;
        for (const uint32_t number : numbers) {
            ways.push_back(surface->rows->getWay(number));
            elements.push_back(getElements()[number]);
        }
        TROVDIImp& results = *OpenCases::getDI(variable.getDomain(), "");
        const Meshes meshes = SharedNodes::findMeshes(results);
        const auto shared = SharedNodes::find(meshes, results, variable.getName(), SharedNodes::Common::slopes);
        return std::make_shared<const FlowIntoLastCells>(mesh, faces, ways,
                                                         findOverJoints(mesh, meshes, *shared, elements, 1, results));
    });
    const std::vector<float> velocities = cells->listValues(*velocity, VarType::Current),
                             values = cells->listValues(variable, type);
    // Here i counts the openings, while numbers[i] is the face in this boundary, to which shares
    // and changes belong.
    for (size_t i = 0; i < numbers.size(); ++i)
        shares[numbers[i]] = cells->findShare(i, changes[numbers[i]], velocities, values);
    return shares;
}

// Along the boundary, to the middles of the faces.
void ElementsBesideBoundary::bringAlong(const Variable& variable, VarType type, const Surface& surface,
                                        std::vector<float>& values) const {
    const size_t own = values.size(), components = variable.isVector() ? 3 : 1;
    // The values of faces in other domains are put behind the own ones, in the order in which
    // addNextFaces added those faces. The means know each face by its number alone, so the two
    // orders must agree.
    for (const auto& [otherDomain, elements] : surface.next) {
        const size_t end = values.size() + elements.size() * components;
        const Variable* other = DataStorage::instance()->getVariable(variable.getName(), otherDomain);
        if (other && other->isVector() == variable.isVector())
            std::ranges::copy(listValues(ElementInterpolant(otherDomain, elements), *other, type),
                              std::back_inserter(values));
        // Where the other domain lacks the variable, or has it in another shape, its places are
        // filled with undefined values. Else all faces after them would get the values of others.
        // With the values copied, the size is right already.
        values.resize(end, UNDEFINED);
    }
    surface.means->moveToMiddles(values, components);
    values.resize(own);
}

std::set<int> ElementsBesideBoundary::findFaceSets() const {
    std::set<int> faceSets;
    for (const Place& place : getPlaces())
        faceSets.insert(place.faceSet);
    return faceSets;
}

// Face i belongs to element and place i. Threads write only their own part of the list, which has
// its full size from the start.
std::vector<SurfaceMeans::Face> ElementsBesideBoundary::findFaces(const DomainGeometry& mesh,
                                                                  const std::set<int>& passed) const {
    const NumberedElements numbered(mesh);
    mesh.getElementCenters(); // made when first asked for
    std::vector<SurfaceMeans::Face> faces(size());
    parallelFor(faces.size(), 1 << 12, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const auto number = uint32_t(getElements()[i]);
            const auto [side, faceSet] = getPlaces()[i];
            faces[i] = makeSurfaceFace(mesh, {numbered[number], number, side}, faceSet, passed.contains(faceSet));
        }
    });
    return faces;
}

// Ties each node of a face to the number of that face. The nodes are numbered as in this mesh,
// until addNextFaces turns them into numbers for all meshes.
std::vector<SurfaceMeans::Corner> ElementsBesideBoundary::findCorners(const DomainGeometry& mesh) const {
    const NumberedElements numbered(mesh);
    std::vector<SurfaceMeans::Corner> corners;
    for (size_t i = 0; i < size(); ++i) {
        const Shape element = numbered[uint32_t(getElements()[i])];
        for (const LocalNode node : element.getFace(getPlaces()[i].side))
            corners.push_back({element.getVertex(node), uint32_t(i)});
    }
    return corners;
}

namespace {

// One number for each node of all meshes, below 0 for those that they share.
class NodesOfAll {
  public:
    // With meshes of 100 and 50 nodes the firsts are 0 and 100, so node 7 of the second is 107. A
    // node in group 4 of the shared ones is -5 in each mesh that has it, and thus the same for
    // all. The shared nodes are only referred to and have to outlive this.
    NodesOfAll(const std::vector<const DomainGeometry*>& meshes, const SharedNodes& shared) : shared_(shared) {
        for (int64_t count = 0; const DomainGeometry* mesh : meshes)
            firsts_.push_back(std::exchange(count, count + int64_t(mesh->getVertices().size())));
    }
    int64_t numberOf(uint32_t mesh, int64_t node) const {
        const int64_t group = shared_.findGroup({mesh, uint32_t(node)});
        return group < 0 ? firsts_[mesh] + node : -1 - group;
    }
    // The set is ascending, so the shared nodes come first and the loop can stop at the first one
    // that isn't below 0. From -5, -1 - node leads back to group 4.
    std::set<uint32_t> findMeshesAt(const std::set<int64_t>& nodes) const {
        std::set<uint32_t> meshes;
        for (auto node = nodes.begin(); node != nodes.end() && *node < 0; ++node)
            for (const SharedVertices::Place& place : shared_[size_t(-1 - *node)])
                meshes.insert(place.mesh);
        return meshes;
    }

  private:
    const SharedNodes& shared_;
    std::vector<int64_t> firsts_;
};

} // namespace

// Which rows go on in other meshes: those of a single element, and all that end where the file says nothing of the
// faces, as a solver cuts a flow for its processors. Else a row of several elements tells enough by itself, and knows
// that what stands in the joint, such as a fan, isn't part of it.
static std::vector<char> findThoseThatGoOn(const std::vector<RowsBehindFaces::Stop>& stops, const DomainGeometry& mesh,
                                           TROVDIImp& results) {
    std::vector<OuterFaces::Face> unnamed;
    // The faces are listed only if some row of several elements has an end with a side; the others
    // are decided without them. They are sorted for the search below, and the answers keep the
    // order of the stops.
    if (std::ranges::any_of(stops, [](const auto& stop) { return stop.side >= 0 && !stop.isAlone; })) {
        const NumberedElements elements(mesh);
        const std::set<int> faceSets = findUnnamedFaceSets(mesh, results);
        forFaces(mesh, {faceSets.begin(), faceSets.end()}, [&](const DomainGeometry::ElementFace& face, const auto&) {
            unnamed.push_back({elements.numberOf(face.element), face.side});
        });
        std::ranges::sort(unnamed);
    }
    std::vector<char> goOn;
    for (const auto& [element, side, isAlone] : stops)
        goOn.push_back(isAlone || std::ranges::binary_search(unnamed, OuterFaces::Face{element, side}));
    return goOn;
}

// Builds the rows within this mesh first, then lets those go on that stop at a joint with another
// one. Each face has an end, a stop and a mark at the same number, and goOnOverJoints gets the
// ends along with the marks. So no face may be left out of the list, even if its row doesn't go
// on.
RowsBehindFaces ElementsBesideBoundary::findRows(const DomainGeometry& mesh, const Meshes& meshes,
                                                 const SharedNodes& shared,
                                                 const std::vector<SurfaceMeans::Face>& faces,
                                                 const std::set<int>& passed, TROVDIImp& results) const {
    std::vector<RowsBehindFaces::Face> ends;
    for (size_t i = 0; i < faces.size(); ++i) {
        const auto [side, faceSet] = getPlaces()[i];
        ends.push_back(findEndAtFace(mesh, uint32_t(getElements()[i]), side, faces[i], passed.contains(faceSet)));
    }
    RowsBehindFaces rows(mesh, ends);
    const std::vector<char> goOn = findThoseThatGoOn(rows.getStops(), mesh, results);
    std::vector<int> elements;
    for (size_t i = 0; i < ends.size(); ++i)
        if (goOn[i])
            elements.push_back(int(ends[i].element));
    // Null where no row goes on, or where nothing lies behind the joints; the rows then stay as
    // this mesh has them.
    if (auto overJoints = findOverJoints(mesh, meshes, shared, elements, RowsBehindFaces::steps - 1, results))
        rows.goOnOverJoints(std::move(overJoints), std::move(ends), goOn);
    return rows;
}

// Of those that lean against walls; none where all stand upright.
std::optional<RowsBehindFaces> ElementsBesideBoundary::findRowsToWalls(const DomainGeometry& mesh,
                                                                       const std::vector<SurfaceMeans::Face>& faces,
                                                                       const std::set<int>& passed) const {
    constexpr float considerable = 0.05f; // of the way
    const NumberedElements numbered(mesh);
    std::vector<RowsBehindFaces::Face> ends;
    bool isAny = false;
    for (size_t i = 0; i < faces.size(); ++i) {
        const auto element = uint32_t(getElements()[i]);
        const auto [side, faceSet] = getPlaces()[i];
        const Triplet way(faces[i].middle - TripletD(mesh.getElementCenters()[element]));
        // With a way of 1 to the middle, an offset of 0.03 still counts as upright and one of 0.2
        // leans. An element without an opposite side, such as a tetrahedron, has no row to follow.
        const bool leans = !passed.contains(faceSet) && faces[i].offset.length() > considerable * way.length() &&
                           findOppositeSide({numbered[element], element, side}) >= 0;
        // Side -1 stands for a face without a row. It keeps the place, so that the rows have the
        // same numbers as the faces; followRows asks for each whether it has one.
        ends.push_back(leans ? RowsBehindFaces::Face{element, side, way} : RowsBehindFaces::Face{element, -1, {}});
        isAny |= leans;
    }
    if (!isAny)
        return std::nullopt;
    return RowsBehindFaces(mesh, ends);
}

// Faces that flow passes, and elements whose centre is undefined, keep a way of zero in both
// lists, by which goOnToWalls knows them. The way to the wall goes by the middle of the face and
// from there on by findFoot, so it can differ from that to the middle where an element leans.
void ElementsBesideBoundary::addWaysToWalls(const DomainGeometry& mesh, const std::vector<SurfaceMeans::Face>& faces,
                                            const std::set<int>& passed, Surface& surface) const {
    surface.waysToWalls.resize(faces.size());
    surface.waysToMiddles.resize(faces.size());
    for (size_t i = 0; i < faces.size(); ++i)
        if (const Triplet& centre = mesh.getElementCenters()[size_t(getElements()[i])];
            !centre.isUndefined() && !passed.contains(getPlaces()[i].faceSet)) {
            surface.waysToMiddles[i] = Triplet(faces[i].middle - TripletD(centre));
            surface.waysToWalls[i] = surface.waysToMiddles[i] + faces[i].findFoot(TripletD(centre));
        }
}

// The order matters here: rows, ways and openings are found while faces holds only those of this
// boundary. Without passed face sets there are no rows. Where no face lies beside its element, the
// surface ends without means, and then nothing is moved along the boundary or followed to the
// walls.
ElementsBesideBoundary::Surface ElementsBesideBoundary::findSurface(const DomainGeometry& mesh, const Meshes& meshes,
                                                                    const SharedNodes& shared,
                                                                    const std::set<int>& passed,
                                                                    TROVDIImp& results) const {
    Surface surface;
    std::vector<SurfaceMeans::Face> faces = findFaces(mesh, passed);
    if (!passed.empty())
        surface.rows = findRows(mesh, meshes, shared, faces, passed, results);
    addWaysToWalls(mesh, faces, passed, surface);
    surface.openings = listOpenings(mesh, passed, results);
    for (size_t i = 0; i < surface.openings.numbers.size(); ++i) {
        // Each opening keeps the numbers that its faces have in the boundary, not those in the
        // list of openings, so that they fit the lists of values.
        OpeningFaces& ofFaceSet = surface.eachOpening[getPlaces()[surface.openings.numbers[i]].faceSet];
        ofFaceSet.numbers.push_back(surface.openings.numbers[i]);
        ofFaceSet.places.push_back(surface.openings.places[i]);
        ofFaceSet.areas.push_back(surface.openings.areas[i]);
    }
    if (!SurfaceMeans::areAnyBeside(faces))
        return surface;
    // This must come before addNextFaces, which puts faces of other meshes behind the own ones.
    // For these there are no elements or places in this boundary.
    surface.rowsToWalls = findRowsToWalls(mesh, faces, passed);
    std::vector<SurfaceMeans::Corner> corners = findCorners(mesh);
    if (const auto own = std::ranges::find(meshes, &mesh); own != meshes.end())
        surface.next = addNextFaces(uint32_t(own - meshes.begin()), meshes, shared, passed, results, faces, corners);
    // The means take over both lists, so nothing after this may use them.
    surface.means.emplace(std::move(faces), std::move(corners));
    return surface;
}

// Adds faces of the same boundary in neighbouring meshes, so that the means don't end at a joint.
// Starting from the shared nodes of the own faces, it collects what touches them, two rows deep.
// Faces and corners are appended to the caller's lists, and the elements behind these faces come
// back in the same order.
ElementsBesideBoundary::ElementsOfDomains ElementsBesideBoundary::addNextFaces(
    uint32_t own, const Meshes& meshes, const SharedNodes& shared, const std::set<int>& passed, TROVDIImp& results,
    std::vector<SurfaceMeans::Face>& faces, std::vector<SurfaceMeans::Corner>& corners) const {
    const NodesOfAll nodes(meshes, shared);
    std::set<int64_t> reached;
    // All corners get their number for all meshes here, even if no node turns out to be shared.
    // Within the condition, the number is set first and then tested: below 0 it is a node that
    // other meshes have too.
    for (SurfaceMeans::Corner& corner : corners)
        if (corner.node = nodes.numberOf(own, corner.node); corner.node < 0)
            reached.insert(corner.node);
    if (reached.empty())
        return {};
    const auto otherFaceSets = findOtherFaceSets(meshes[own]->getName(), findFaceSets(), results);

    ElementsOfDomains next;
    std::set<std::tuple<uint32_t, uint32_t, int>> known;
    // The first row tells of the slopes here, and the second one of those in the first.
    for (int row = 0; row < 2; ++row) {
        // A copy, since reached grows while the faces are gone through. Otherwise the first row
        // would run on through the mesh in whatever order its faces come.
        const std::set<int64_t> before = reached;
        for (const uint32_t other : nodes.findMeshesAt(before)) {
            const DomainGeometry& mesh = *meshes[other];
            const auto sets = otherFaceSets.find(mesh.getName());
            if (sets == otherFaceSets.end())
                continue;
            const NumberedElements numbered(mesh);
            // Each row makes an entry of its own, so a domain can come twice. They aren't merged,
            // as bringAlong takes them in this order to match the faces.
            std::vector<int>& elements = next.emplace_back(mesh.getName(), std::vector<int>()).second;
            for (const auto& [faceSet, part] : sets->second)
                forFaces(mesh, {faceSet}, [&](const DomainGeometry::ElementFace& face, const auto& ofFace) {
                    std::vector<int64_t> numbers;
                    for (const int node : ofFace)
                        numbers.push_back(nodes.numberOf(other, node));
                    const uint32_t element = numbered.numberOf(face.element);
                    // The order of the two tests matters. A face is noted as known only once it
                    // touches a reached node; if it were noted before, one that the first row
                    // misses would be lost to the second.
                    if (std::ranges::none_of(numbers, [&](int64_t node) { return before.contains(node); }) ||
                        !known.emplace(other, element, face.side).second)
                        return;
                    // The size is the number that the face is about to get, so its corners have to
                    // be added before it is.
                    for (const int64_t node : numbers)
                        corners.push_back({node, uint32_t(faces.size())});
                    reached.insert(numbers.begin(), numbers.end());
                    // The set is told by its counterpart here, part, because passed knows the face
                    // sets of this domain only.
                    faces.push_back(
                        makeSurfaceFace(mesh, {face.element, element, face.side}, part, passed.contains(part)));
                    faces.back().block = int(other) + 1;
                    // One element for each face added, which keeps the values that bringAlong
                    // appends in step with the faces.
                    elements.push_back(int(element));
                });
        }
    }
    return next;
}

} // namespace yol
