/*
 * Turns the values that results hold in cells and on faces into values at the vertices of their
 * meshes, so that domains agree where they meet. Domains join through add(), those that have their
 * values already through addFinished(), then scatter() does the work. It sums weighted means per
 * vertex, first from cells, then from walls, periodic copies, rinds and boundaries, and combines
 * them across joints. The means live in the domains until writeValues() moves them into the
 * variables, so steps that need weights or levels come before it and corrections of written
 * vectors after it.
 */
#include "Corvane/src/sides/ScatterToNode.h"

#include "Corvane/src/sides/FluidSteps.h"
#include "Corvane/src/sides/forFaces.h"
#include "Corvane/src/sides/forMeshes.h"
#include "Corvane/src/sides/goOnToOpenings.h"
#include "Corvane/src/sides/MeetingShapes.h"
#include "Corvane/src/sides/PeriodicNodes.h"
#include "Corvane/src/sides/PeriodicRises.h"
#include "Corvane/src/sides/ScatterToNodeJoints.h"
#include "Corvane/src/sides/SharedNodes.h"
#include "Corvane/src/sides/StaticPressure.h"
#include "Corvane/src/sides/ThinSector.h"
#include "Corvane/src/sides/WallSamples.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/FrameMotion.h"
#include "Corvane/src/store/StationaryFrame.h"
#include "Corvane/src/store/ValuesOfResults.h"
#include "yol/DataHandling/WeightedSum.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/DIRind.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Geometry/PointNumbers.h"
#include "yol/Geometry/TurnedVectors.h"
#include "yol/Utilities/BoolFromEnvironment.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/VariableData/PlaceQuantities.h"

namespace yol {

namespace {

// While this holds, scatter() leaves out addBoundaries(), and nodes at boundaries keep the means
// that they have from cells, rinds and periodic copies.
const BoolFromEnvironment ignoresFaceValues("LUMORA_BOUNDARY_DATA_FROM_ELEMENTS");

// Vorticity stands upright on it.
bool isPlaneOfSymmetry(const BoundaryFaces& boundary, const Variable& variable) {
    // A scalar has no direction, so there is nothing to turn into the plane. The name is searched
    // for the word anywhere within it. Such a vector would lose just the part that it has there.
    return boundary.getType() == "SYMMETRY" && variable.isVector() &&
           variable.getName().find("Vorticity") == std::string::npos;
}

} // namespace

// Keeps pointers to both, so mesh and variable must live until scatter() is done. The variable is
// also where the result goes. A second mesh of the same name takes the place of the first.
void ScatterToNode::add(const DomainGeometry& mesh, Variable& variable) {
    domains_[mesh.getName()] = {&mesh, &variable, BoundaryFaces::find(mesh, results_), {}, {}};
}

// Such a domain has no means here and isn't written to. It takes part through its number in
// getMeshes(), which comes after those of the domains to be filled.
void ScatterToNode::addFinished(const DomainGeometry& mesh, const Variable& variable) {
    finished_.push_back({&mesh, SetValues(variable, VarLocation::Vertex, "All")});
}

// Of the domains, then of those that have their values.
std::vector<const DomainGeometry*> ScatterToNode::getMeshes() const {
    // The order is a contract: the position in this list is the number of the mesh in places,
    // frames and joints. Numbers below domains_.size() are domains with means, which is why other
    // methods compare with that size before they use one.
    std::vector<const DomainGeometry*> meshes;
    for (const auto& [path, domain] : domains_)
        meshes.push_back(domain.mesh);
    for (const FinishedDomain& domain : finished_)
        meshes.push_back(domain.mesh);
    return meshes;
}

// Where solvers write values on faces, too, these tell the temperatures of walls.
WallFilms ScatterToNode::findFilms() const {
    const bool onFaces = hasValuesOnFaces(results_);
    std::vector<const Variable*> inElements;
    // A null pointer keeps the place of a domain whose cells aren't to tell anything, so that the
    // list still matches the meshes.
    for (const auto& [path, domain] : domains_)
        inElements.push_back(!onFaces && !domain.variable->getElementSetNames().empty() ? domain.variable : nullptr);
    // The finished domains get null pointers, too, since both lists have to be equally long.
    inElements.resize(inElements.size() + finished_.size());
    return WallFilms(getMeshes(), inElements, results_);
}

// Here two nodes belong together if they have the same value. balanceShapes() also asks for the
// narrower kinds, where slopes or faces are in common.
std::shared_ptr<const SharedNodes> ScatterToNode::findSharedNodes() const {
    return SharedNodes::find(getMeshes(), results_, getNameOfShared(), SharedNodes::Common::values);
}

std::shared_ptr<const PeriodicNodes> ScatterToNode::findPeriodicNodes() const {
    return PeriodicNodes::find(getMeshes(), results_, findSharedNodes());
}

// Prepares the factors by which addElements() corrects the share of a cell for where it lies
// around a node. Ordinary nodes use one set of shapes. Nodes at joints may need another, which is
// found only if the two sides can't be treated as one body.
void ScatterToNode::balanceShapes() {
    const std::vector<const DomainGeometry*> meshes = getMeshes();
    const std::shared_ptr<const MeetingShapes> shapes =
        MeetingShapes::find(meshes, findSharedNodes(), findPeriodicNodes());
    const auto findShared = [&](SharedNodes::Common common) {
        return SharedNodes::find(meshes, results_, getNameOfShared(), common);
    };
    const std::shared_ptr<const SharedNodes> alike = findShared(SharedNodes::Common::slopes);
    const std::shared_ptr<const SharedNodes> matching = findShared(SharedNodes::Common::faces);
    // Behind a joint with a better conductor the temperature has another slope. Where the faces of a joint don't match,
    // the elements on both sides aren't known together.
    const bool areKnown = conductivities_->areKnownBeside(*alike);
    // The pointers are compared, not what they hold: find() has to hand out the same object for
    // both kinds if they don't differ.
    if (areKnown || matching != alike) {
        const std::shared_ptr<const PeriodicNodes> periodic = PeriodicNodes::find(meshes, results_, matching);
        shapesAtJoints_ = MeetingShapes::find(meshes, matching, periodic);
        // With known conductivities the ways across the joints start from the nodes that these are
        // known at, else from those with common slopes.
        jointWays_ = JointWays::find(meshes, areKnown ? conductivities_->getNodes() : alike, alike, matching, periodic,
                                     shapesAtJoints_);
    }
    uint32_t number = 0;
    for (auto& [path, domain] : domains_) {
        domain.meetingShapes = shapes;
        domain.number = number;
        // If both sets of shapes are the same object, the list stays empty, and addElements()
        // takes the ordinary shapes everywhere.
        if (jointWays_ && shapesAtJoints_ != shapes)
            domain.isAtJoint = jointWays_->findNodes(number, domain.mesh->getVertices().size());
        ++number;
    }
}

// Within the flow each velocity goes on as it is seen, whichever the file tells: the mean of speeds of the frame in the
// cells isn't that at the node. Where the flow goes on in another frame, both sides see it from outside. Walls that it
// sticks to have the speed of the frame at their own place.
void ScatterToNode::findTurningNodes() {
    // There are two cases: the variable itself is a velocity at rest, or it is one seen from the
    // domain that has a counterpart at rest. For other variables no node is marked, and the lists
    // stay empty.
    const bool isAtRest = StationaryFrame::isVelocityAtRest(getName());
    if (!isAtRest && velocityAtRest_.empty())
        return;
    const std::vector<const DomainGeometry*> meshes = getMeshes();
    // Entries stay null for domains that don't turn and for finished ones, so the numbers still
    // match the meshes.
    std::vector<Domain*> turning(meshes.size());
    size_t number = 0;
    for (auto& [path, domain] : domains_) {
        domain.spin = FrameMotion(results_, path, isAtRest).getSpin();
        // Without a spin inOtherFrame remains empty. The other methods take an empty list as a
        // sign that nothing is to be converted.
        if (domain.spin != Triplet()) {
            domain.inOtherFrame.assign(domain.mesh->getVertices().size(), false);
            turning[number] = &domain;
        }
        ++number;
    }
    if (std::ranges::all_of(turning, std::logical_not()))
        return;
    // This has to come before the walls: for a velocity seen from the domain markWalls() takes
    // marks away again that are set here.
    if (!isAtRest)
        findNodesBetweenFrames(meshes, turning);
    // Only sides that are plain walls are looked at, and only in domains that turn, as the others
    // have no list to mark.
    const trovdi::DIJoints joints = results_.getJoints();
    for (const auto& [path, faceSet] : joints.walls)
        if (const auto domain = domains_.find(path); domain != domains_.end() && !domain->second.inOtherFrame.empty())
            markWalls(domain->second, faceSet, isAtRest);
}

void ScatterToNode::findNodesBetweenFrames(const std::vector<const DomainGeometry*>& meshes,
                                           const std::vector<Domain*>& turning) const {
    // A node is marked on the side of a turning domain if a mesh with another frame shares it. The
    // other side gets its own mark if it turns as well, since both orders of each pair are
    // visited.
    const std::vector<size_t> frames = StationaryFrame::findFrames(meshes, results_);
    const auto goOn = [&](const SharedNodes::Place& place, size_t neighbour) {
        if (turning[place.mesh] && frames[place.mesh] != frames[neighbour])
            turning[place.mesh]->inOtherFrame[place.vertex] = true;
    };
    const std::shared_ptr<const SharedNodes> shared = findSharedNodes();
    for (size_t group = 0; group < shared->size(); ++group)
        for (const SharedNodes::Place& place : (*shared)[group])
            for (const SharedNodes::Place& other : (*shared)[group])
                goOn(place, other.mesh);
    // Hanging nodes come with a neighbouring mesh instead of a group, so they are compared with
    // that one.
    for (const HangingNode& node : shared->getHanging())
        goOn(node.place, node.neighbour);
}

// The flow sticks to a wall where it hardly moves in the domain's frame. Others slip, or stand still around a rotor.
void ScatterToNode::markWalls(Domain& domain, int faceSet, bool isAtRest) const {
    // Where the frame moves at 200 m/s, a cell with 30 m/s relative to it sticks to the wall, as
    // that is below 100. One with 150 m/s doesn't.
    constexpr float slow = 0.5f; // beside the speed of the frame
    const ElementValues values(*domain.variable, *domain.mesh);
    const FrameMotion inwards(results_, domain.mesh->getName(), false);
    forFaces(*domain.mesh, {faceSet}, [&](const DomainGeometry::ElementFace& face, const std::vector<int>& nodes) {
        if (!values.has(face.element))
            return;
        // The comparison needs the speed in the domain's own frame. A velocity at rest is
        // converted to it first, the other kind is in it already.
        const Triplet centre = face.element.calcCentroid(domain.mesh->getVertices()), seen = values[face.element];
        const Triplet own = isAtRest ? inwards.convert(seen, centre) : seen;
        // On the axis the frame has no speed, nothing is less than that, and the nodes keep their
        // marks. Elsewhere the result depends on the variable: at rest the node is marked to
        // follow the frame, seen from the domain an earlier mark is cleared.
        if (own.length() < slow * inwards.at(centre).length())
            for (const int node : nodes)
                domain.inOtherFrame[size_t(node)] = isAtRest;
    });
}

// The order matters. What addElements() reads, shapes and marks of nodes, is found first. Walls
// are settled before periodic sides, so that copies pass on corrected means. Boundaries come
// later, since they replace what cells gave, and joints combine the outcome.
void ScatterToNode::scatter() {
    // findTurningNodes() and addRinds() read this, so it has to be known before them.
    velocityAtRest_ = StationaryFrame::findVelocityAtRest(getName());
    films_ = findFilms();
    conductivities_.emplace(getMeshes(), results_, getNameOfShared(), *films_);
    balanceShapes();
    findTurningNodes();
    forDomains([this](Domain& domain) {
        addElements(domain);
        turnIntoSymmetryPlanes(domain);
    });
    leaveWallsToTheirCells();
    takeWallsFromMetal();
    bringFluidsToWalls();
    // These are found before the rinds are added, as the weights without rinds tell
    // takePeriodicMeans() later which nodes got one.
    const std::vector<PeriodicMean> periodic = findPeriodicMeans();
    addRinds();
    takePeriodicMeans(periodic);
    for (auto& [path, domain] : domains_)
        if (!ignoresFaceValues)
            addBoundaries(domain);
    Joints(*this).combine();
    turnWithinThinSectors();
    compareSidesOfWalls();
    // From here on the means are gone. The steps below work on the values in the variables.
    forDomains(writeValues);
    bringToOpenings();
    forDomains(
        [&](Domain& domain) { turnIntoPlanes(domain, results_.needsWallNormalRemoval(domain.mesh->getName())); });
}

template <class F>
void ScatterToNode::forDomains(F work) {
    // Collected into lists because forMeshes() hands out numbers. The work given to it in
    // scatter() changes nothing but the domain that it gets, so no domain has to wait for another.
    std::vector<Domain*> domains;
    std::vector<const DomainGeometry*> meshes;
    for (auto& [path, domain] : domains_) {
        domains.push_back(&domain);
        meshes.push_back(domain.mesh);
    }
    forMeshes(meshes, [&](size_t i) { work(*domains[i]); });
}

// Each cell counts with the inverse of its volume, so small and thus near cells count more. Cells
// of volumes 1 and 4 with the values 10 and 20 have the weights 1 and 0.25 and give (10 + 5) /
// 1.25 = 12.
void ScatterToNode::addElements(Domain& domain) const {
    const FloatYOLVector& volumes = domain.mesh->getElementVolumes();
    const ElementValues values(*domain.variable, *domain.mesh);
    const TripletYOLVector& vertices = domain.mesh->getVertices();
    const MeetingShapes* const shapes = domain.meetingShapes.get();
    const std::vector<bool>&inOtherFrame = domain.inOtherFrame, &isAtJoint = domain.isAtJoint;
    // The centres are needed just for corrections that depend on the way from node to cell.
    // Without any the pointer is null, and the short loop below is enough.
    const Triplet* const centres =
        shapes || !isAtJoint.empty() || !inOtherFrame.empty() ? domain.mesh->getElementCenters().data() : nullptr;
    // Volumes and centres are numbered through all sets. Sets of 100 and 50 elements give 0, 100
    // and 150, and element 7 of the second one is number 107.
    std::vector<size_t> firsts{0}; // element of each set, among all
    for (const ShapeSet* set : domain.mesh->getElementSets())
        firsts.push_back(firsts.back() + set->size());
    const auto add = [&](const Shape& element, size_t set, size_t number, VertexSums<WeightedMean>& means) {
        const float volume = volumes[firsts[set] + number];
        // Written this way the test also turns away a volume that isn't a number. Zero would give
        // an infinite weight.
        if (!(volume > 0) || !values.has(element))
            return;
        const WeightedMean share(values[element], 1 / double(volume));
        const std::span<const int> nodes = element.getSet()->getVertices(number);
        if (!centres) {
            for (const int node : nodes)
                means[node] += share;
            return;
        }
        const Triplet& centre = centres[firsts[set] + number];
        for (const int node : nodes) {
            const Triplet inwards = centre - vertices[size_t(node)];
            WeightedMean own = share;
            // Adds the difference between the speed of the frame at the node and that at the
            // centre. With a spin of 100 around z and a centre 0.01 away along x this is (0, -1,
            // 0).
            if (!inOtherFrame.empty() && inOtherFrame[size_t(node)])
                own.mean += inwards.cross(domain.spin);
            // A node at a joint takes the shapes made for joints. If the chosen pointer is null,
            // the share counts without a factor.
            const MeetingShapes* const there =
                !isAtJoint.empty() && isAtJoint[size_t(node)] ? shapesAtJoints_.get() : shapes;
            means[node] += there ? own * there->getFactor(domain.number, node, inwards) : own;
        }
    };
    domain.means = sumAtVertices<WeightedMean>(*domain.mesh, add);
    // No boundary has told a value yet. addBoundaries() sets levels from 0 up, and
    // compareSidesOfWalls() skips nodes that have one.
    domain.levels.assign(domain.means.size(), -1);
}

// Behind a joint or a periodic side other cells may touch a wall with an edge alone: they leave it to those at it, too.
void ScatterToNode::leaveWallsToTheirCells() {
    std::vector<Domain*> domains;
    // It is all or nothing: the cells at walls are used if at least one domain is certain of them
    // and none lacks them for a value that isn't of a whole cell.
    bool areCertain = false, isElsewhere = false;
    for (auto& [path, domain] : domains_) {
        domains.push_back(&domain);
        // Once one domain rules it out, the search in the remaining ones is spared, since what was
        // found gets dropped below.
        if (!isElsewhere)
            domain.wallCells = WallCells::find(*domain.mesh, *domain.variable, results_);
        isElsewhere |= !domain.wallCells && !isOfWholeCell(getName());
        areCertain |= domain.wallCells && domain.wallCells->areCertain();
    }
    areCertain &= !isElsewhere;
    if (!areCertain) {
        // bringToOpenings() also looks at whether a domain has these, so they have to go if they
        // aren't used.
        for (Domain* domain : domains)
            domain->wallCells.reset();
        return;
    }
    for (Domain* domain : domains)
        if (domain->wallCells)
            domain->wallCells->correct(*domain->mesh, *domain->variable, domain->means);
    // Finished domains have no wall cells here, so their nodes don't count as being on a wall.
    const auto isOnWall = [&](const SharedNodes::Place& place) {
        return place.mesh < domains.size() && domains[place.mesh]->isOnWall(place.vertex);
    };
    const auto leave = [&](const SharedNodes::Place& place) {
        // An emptied mean has the weight 0 and adds nothing to a sum. Nodes that are on the wall
        // in their own domain keep theirs, and so do domains without wall cells.
        if (place.mesh < domains.size() && domains[place.mesh]->wallCells && !isOnWall(place))
            domains[place.mesh]->means[place.vertex] = {};
    };
    const std::shared_ptr<const SharedNodes> shared = findSharedNodes();
    for (size_t group = 0; group < shared->size(); ++group)
        if (std::ranges::any_of((*shared)[group], isOnWall))
            std::ranges::for_each((*shared)[group], leave);
    // The same across periodic sides: a node that isn't on a wall itself is emptied if one of its
    // copies is, and then gets its value from the copies in findPeriodicMeans().
    const std::shared_ptr<const PeriodicNodes> periodic = findPeriodicNodes();
    for (size_t i = 0; i < periodic->size(); ++i)
        if (std::ranges::any_of(periodic->getCopies(i), isOnWall, &PeriodicNodes::Copy::node))
            leave((*periodic)[i]);
}

// From the middles of its cells the temperature goes on to them.
void ScatterToNode::takeWallsFromMetal() {
    // Counts along with domains_, so it has to follow the order of getMeshes(), which the films
    // were found with.
    size_t number = 0;
    for (auto& [path, domain] : domains_)
        for (const auto& [node, temperature] : films_->findInMesh(number++)) {
            // Only the mean is replaced. The weight from the cells stays and still counts where
            // sums are joined. The node is noted in atWalls, which goes on to goOnToOpenings().
            domain.means[size_t(node)].mean = Triplet(temperature, 0, 0);
            domain.atWalls.insert(node);
        }
}

// The face sets of each domain behind which nothing flows, also where there is metal.
static std::map<std::string, std::vector<int>> findWalls(const TROVDIImp& results) {
    std::map<std::string, std::vector<int>> walls;
    const trovdi::DIJoints joints = results.getJoints();
    for (const auto& [domain, faceSet] : joints.walls)
        walls[domain].push_back(faceSet);
    // A pair or a side tells of one direction: the face set belongs to the domain, and the domain
    // on the other side decides. So a fluid gets its faces towards metal.
    for (const trovdi::DIJoints::Pairs& pairs : joints.pairs)
        if (results.mayBeSolid(pairs.otherDomain))
            walls[pairs.domain].push_back(pairs.faceSet);
    for (const trovdi::DIJoints::Side& side : joints.sides)
        if (results.mayBeSolid(side.otherDomain))
            walls[side.domain].push_back(side.faceSet);
    return walls;
}

// From the middles of the cells their surface goes on to them as it is, and so does the pressure of a fluid at rest.
void ScatterToNode::bringFluidsToWalls() {
    std::vector<const Variable*> variables;
    for (const auto& [path, domain] : domains_)
        variables.push_back(domain.variable);
    // A domain is in this map if its pressure can be followed. The others may still be handled as
    // a fluid step, or else are passed over.
    const std::map<std::string, StaticPressure> pressures = StaticPressure::findInAll(variables, results_);
    std::map<std::string, std::vector<int>> walls;
    for (auto& [path, domain] : domains_) {
        const Variable& variable = *domain.variable;
        const DomainGeometry& mesh = *domain.mesh;
        const auto pressure = pressures.find(path);
        if (pressure == pressures.end() && !isFluidStep(variable))
            continue;
        // Looked up when the first domain needs it, as many variables don't.
        if (walls.empty())
            walls = findWalls(results_);
        // Continues from the given elements along the given ways. A static pressure goes first,
        // since a domain can get here with it or as a fluid step.
        const auto follow = [&](const std::vector<int>& elements, const std::vector<Triplet>& ways) {
            return pressure == pressures.end() ? followFluidStep(variable, mesh, elements, ways)
                                               : pressure->second.follow(variable, elements, ways);
        };
        for (const auto& [node, mean] : goOnToNodes(mesh, walls[path], follow)) {
            // Here the weight is replaced, too, unlike in takeWallsFromMetal(). Later sums have to
            // get along with the one that goOnToNodes() returns.
            domain.means[size_t(node)] = mean;
            domain.atWalls.insert(node);
        }
    }
}

// Gives for each periodic node the mean of its own cells and those of its copies. The domains stay
// untouched meanwhile: if the means were written at once, a node would take copies that already
// contain its own share.
std::vector<ScatterToNode::PeriodicMean> ScatterToNode::findPeriodicMeans() const {
    std::vector<const Domain*> domains;
    for (const auto& [path, domain] : domains_)
        domains.push_back(&domain);
    const std::shared_ptr<const PeriodicNodes> nodes = findPeriodicNodes();
    // The first domain speaks for all, so there has to be at least one, and they have to hold the
    // same kind of variable.
    const bool isVector = domains[0]->variable->isVector();
    const bool isTurnable = isVector ? !isSpread(getName()) : !isAlongAxes(getName());
    const auto meanOf = [&](const SharedNodes::Place& node) {
        return node.mesh < domains.size() ? domains[node.mesh]->means[node.vertex] : WeightedMean();
    };
    const auto turnedMeanOf = [&](const SharedNodes::Place& node, uint32_t number) {
        const Turn& turn = nodes->getTurns()[number];
        // What can't be turned is left out by a weight of 0. A copy that is merely shifted has no
        // angle and still counts.
        if (!isTurnable && turn.angle() > 0)
            return WeightedMean();
        WeightedMean turned = meanOf(node);
        if (isVector)
            turned.mean = turn.value(turned.mean);
        return turned;
    };
    const std::shared_ptr<const SharedNodes> shared = findSharedNodes();
    const auto wholeMeanOf = [&](const SharedNodes::Place& node, uint32_t turn) {
        const int64_t group = shared->findGroup(node);
        // A node without partners in other meshes stands for itself. Otherwise the means of its
        // whole group are turned and summed, because a rise has to compare complete values on both
        // sides.
        if (group < 0)
            return turnedMeanOf(node, turn);
        WeightedMean whole;
        for (const SharedNodes::Place& place : (*shared)[size_t(group)])
            whole += turnedMeanOf(place, turn);
        return whole;
    };
    // A velocity doesn't grow from copy to copy.
    const auto rises =
        isVector ? std::vector<std::optional<float>>(nodes->getTurns().size(), 0.f)
                 : findPeriodicRises(*nodes, *shared, SharedNodes::isTemperature(getName(), results_), wholeMeanOf);
    std::vector<PeriodicMean> means(nodes->size());
    parallelFor(nodes->size(), 1 << 12, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            auto& [whole, ownWeight] = means[i];
            const std::span<const PeriodicNodes::Copy> copies = nodes->getCopies(i);
            // An unknown rise isn't equal to 0, so a single one already makes the copies differ.
            const bool isSame = std::ranges::all_of(copies, [&](const auto& copy) { return rises[copy.turn] == 0.f; });
            // If the copies differ, only those directly across a side count, and only with a known
            // rise.
            for (const auto& [node, turn] : copies)
                if (isSame || (nodes->leadsOverSide(turn) && rises[turn])) {
                    WeightedMean there = turnedMeanOf(node, turn);
                    // Brings the copy to the level of this node: a mean of 95 with a rise of 10
                    // counts as 105. For vectors this adds 0.
                    there.mean[0] += *rises[turn];
                    whole += there;
                }
            const WeightedMean own = meanOf((*nodes)[i]);
            ownWeight = own.weight;
            // If no copy contributed, the weight stays 0 even though the node has cells, and
            // takePeriodicMeans() leaves the node as it is.
            if (whole.weight > 0)
                whole += own;
        }
    });
    return means;
}

// A rind tells what lies beyond the side in the solver's own way, but not all around an axis.
void ScatterToNode::takePeriodicMeans(const std::vector<PeriodicMean>& means) {
    std::vector<Domain*> domains;
    for (auto& [path, domain] : domains_)
        domains.push_back(&domain);
    // The means are matched by position, so these have to be the same nodes in the same order as
    // in findPeriodicMeans().
    const std::shared_ptr<const PeriodicNodes> nodes = findPeriodicNodes();
    for (size_t i = 0; i < means.size(); ++i) {
        const auto& [mesh, vertex] = (*nodes)[i];
        if (means[i].whole.weight == 0 || mesh >= domains.size())
            continue;
        // An unchanged weight shows that no rind was added since. If one was, the node already
        // knows what lies beyond and the copies would count twice, except on the axis, where the
        // copies replace it.
        if (WeightedMean& mean = domains[mesh]->means[vertex]; mean.weight == means[i].ownWeight || nodes->isOnAxis(i))
            mean = means[i].whole;
    }
}

// It stands in for neighbours that add nothing themselves.
void ScatterToNode::addRinds() {
    // Results that offer no rinds are left as they are.
    const auto* source = dynamic_cast<const trovdi::DIRindSource*>(&results_);
    if (!source)
        return;
    const std::vector<const DomainGeometry*> meshes = getMeshes();
    // With zeros everywhere all meshes are in one frame, and each is a possible neighbour. That
    // holds unless a velocity seen from the domain has no counterpart at rest.
    std::vector<size_t> frames(meshes.size());
    if (velocityAtRest_.empty() && StationaryFrame::isSeenFromDomain(getName(), domains_.begin()->first))
        frames = StationaryFrame::findFrames(meshes, results_);
    // Indexed by frame, so frames have to be numbered below the number of meshes. The names handed
    // on include the domain itself.
    std::vector<std::set<std::string>> inFrame(meshes.size());
    for (size_t i = 0; i < meshes.size(); ++i)
        inFrame[frames[i]].insert(meshes[i]->getName());
    size_t number = 0;
    for (auto& [path, domain] : domains_)
        addRind(domain, *source, inFrame[frames[number++]]);
}

void ScatterToNode::addRind(Domain& domain, const trovdi::DIRindSource& source,
                            const std::set<std::string>& neighbours) const {
    const std::string &name = domain.variable->getName(), &path = domain.mesh->getName();
    // The marks exist although no velocity at rest was found for this name, so the variable itself
    // is one at rest. If there is another velocity for it, the rind is read from that and
    // converted.
    const bool isMade = !domain.inOtherFrame.empty() && velocityAtRest_.empty();
    const std::string other = isMade ? StationaryFrame::findOtherVelocity(name, path) : "";
    const trovdi::DIRindValues rind = trovdi::readFor(UserMsg("Error reading variable %1:\n %2").arg(name), [&] {
        return source.readRind(other.empty() ? name : other, path, neighbours);
    });
    TripletYOLVector values(rind.vertices.size());
    for (size_t i = 0; i < values.size(); ++i)
        for (size_t c = 0; c < size_t(rind.components); ++c)
            values[i][c] = rind.values[i * size_t(rind.components) + c];
    // The directions are settled before the conversion below, as that uses places from the mesh
    // and both have to go by the same axes.
    if (domain.variable->isVector())
        turnVectors(name, values,
                    [&](TripletYOLVector& list) { DataStorage::instance()->transformVectorDirections(path, list); });
    if (!other.empty() && !values.empty()) {
        TripletYOLVector places(values.size());
        for (size_t i = 0; i < places.size(); ++i)
            places[i] = domain.mesh->getVertices()[size_t(rind.vertices[i])];
        StationaryFrame::takeFromOther(name, path, places.data(), {&values[0][0], values.size() * 3});
    }
    const FloatYOLVector& volumes = domain.mesh->getElementVolumes();
    // The weight is made as in addElements(), so a value beyond the side counts like that of a
    // cell with the volume of the given element. Values that aren't valid are left out.
    for (size_t i = 0; i < values.size(); ++i)
        if (const float volume = volumes[size_t(rind.elements[i])]; volume > 0 && !values[i].hasInvalidComponent())
            domain.means[size_t(rind.vertices[i])] += WeightedMean(values[i], 1 / double(volume));
}

// Nothing flows through a plane of symmetry: its nodes take what the elements beside it have along the plane.
void ScatterToNode::turnIntoSymmetryPlanes(Domain& domain) {
    const ElementValues values(*domain.variable, *domain.mesh);
    // The first face at a node throws away what all its cells gave, later ones add to it. The
    // marks span all boundaries, so where two planes meet both contribute.
    std::vector<bool> isVisited(domain.means.size());
    for (const BoundaryFaces& boundary : domain.boundaries) {
        if (!isPlaneOfSymmetry(boundary, *domain.variable))
            continue;
        boundary.forAll([&](size_t, const Shape& element, int side, const std::vector<size_t>& nodes) {
            if (!values.has(element))
                return;
            const Triplet area = element.getAreaVectorForFace(side, domain.mesh->getVertices());
            // The part along the area vector is removed: (3, 4, 0) at a plane whose normal is y
            // becomes (3, 0, 0). Each face counts alike.
            const WeightedMean inPlane(intoPlane(values[element], area), 1);
            for (const size_t node : nodes) {
                if (!isVisited[node])
                    domain.means[node] = {};
                isVisited[node] = true;
                domain.means[node] += inPlane;
            }
        });
    }
}

// A boundary of a higher level wins where two meet. Where elements have values too, all faces of a node count alike;
// else the nearer ones count more.
void ScatterToNode::addBoundaries(Domain& domain) const {
    std::map<std::string, int> levels = results_.getBoundaryTypePriorities();
    if (levels.empty())
        return;
    std::vector<std::pair<int, const BoundaryFaces*>> ordered;
    // A type that isn't in the map gets the level 0 and takes part at the lowest rank. A negative
    // level keeps a boundary out.
    for (const BoundaryFaces& boundary : domain.boundaries)
        if (const int level = levels[boundary.getType()]; level >= 0)
            ordered.emplace_back(level, &boundary);
    // Rising order lets higher levels overwrite lower ones. Boundaries of the same level keep
    // their order.
    std::stable_sort(ordered.begin(), ordered.end(), [](const auto& a, const auto& b) { return a.first < b.first; });

    const TripletYOLVector& vertices = domain.mesh->getVertices();
    const bool hasElements = !domain.variable->getElementSetNames().empty();
    for (const auto& [order, boundary] : ordered) {
        const SetValues values(*domain.variable, VarLocation::Face, boundary->getName());
        // Levels are kept at the nodes in this narrow type, so priorities have to fit into it.
        const auto level = static_cast<signed char>(order);
        boundary->forAll([&](size_t i, const Shape&, int, const std::vector<size_t>& nodes) {
            // A face without a value leaves its nodes to other faces or to what they had before.
            if (!values.has(i))
                return;
            Triplet centre;
            for (const size_t node : nodes)
                centre += vertices[node] * (1.0 / static_cast<double>(nodes.size()));
            for (const size_t node : nodes) {
                // The first face of a new level clears the node, further ones of that level add to
                // it. With levels 1 and 3 a node goes from -1 to 1 to 3 and ends with the faces of
                // 3 alone.
                if (domain.levels[node] != level)
                    domain.means[node] = {};
                domain.levels[node] = level;
                // Without values in elements the weight is the inverse distance to the centre of
                // the face: 10 at 0.5 and 20 at 2 have the weights 2 and 0.5 and give (20 + 10) /
                // 2.5 = 12. A distance of 0 gets the weight 1 instead of a division by it.
                const double distance = hasElements ? 1 : (vertices[node] - centre).length();
                domain.means[node] += WeightedMean(values[i], distance > 0 ? 1 / distance : 1);
            }
        });
    }
}

// Both of its planes lie beside the same cells, half a sector away.
void ScatterToNode::turnWithinThinSectors() {
    // Scalars are the same on both planes and need no turn.
    if (!domains_.begin()->second.variable->isVector() || isSpread(getName()))
        return;
    const auto sectors = ThinSector::find(getMeshes(), results_);
    size_t number = 0;
    for (auto& [path, domain] : domains_) {
        const std::optional<ThinSector>& sector = (*sectors)[number++];
        if (!sector || domain.variable->getElementSetNames().empty())
            continue;
        // The mean of the cells belongs to the middle of the sector. In one of 10 degrees it is
        // turned by 5 degrees back to one plane and by 5 on to the other.
        const Turn back = sector->turnBy(-0.5), on = sector->turnBy(0.5);
        const TripletYOLVector& vertices = domain.mesh->getVertices();
        const Triplet rounding = PointNumbers::tolerancesIn(domain.mesh->getExtents());
        // The pairs are worked on in parallel and write to both of their nodes, so a node mustn't
        // be in two pairs.
        parallelFor(sector->nodes.size(), 1 << 14, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i) {
                const auto [a, b] = sector->nodes[i];
                Triplet &first = domain.means[size_t(a)].mean, &second = domain.means[size_t(b)].mean;
                const Triplet middle = (first + second) * 0.5;
                // Nodes no further apart than rounding lie on the axis, where the two planes meet.
                if (!PointNumbers::isWithin(vertices[size_t(a)] - vertices[size_t(b)], rounding)) {
                    first = back.value(middle);
                    second = on.value(middle);
                } else { // all directions around the axis meet there
                    // Just the part along the axis agrees with all of these directions. The
                    // formula needs an axis of length 1.
                    first = second = Triplet(sector->axis * sector->axis.dot(TripletD(middle)));
                }
            }
        });
    }
}

// Where nothing tells the temperature of a wall, that beside hot gas may be far off the one of the cooled metal. Under
// a film its boundaries have it, but not what lies in the fluid.
void ScatterToNode::compareSidesOfWalls() const {
    constexpr double considerable = 0.05; // of the whole range
    constexpr size_t samples = 100000;    // to find that
    if (getName() != "Temperature")
        return;
    std::vector<const Domain*> domains;
    std::vector<std::unordered_map<int, float>> onFilms;
    for (const auto& [path, domain] : domains_) {
        // The size before the insertion is the number of this domain, so the call has to stay
        // above the next line.
        onFilms.push_back(films_->findAtNodes(domains.size()));
        domains.push_back(&domain);
    }
    using Differences = std::map<std::tuple<uint32_t, uint32_t, bool>, WeightedSumD>; // the last: whether on a film
    Differences besideFluids, betweenSolids;
    for (const auto& [solid, other] : findWallSamples(getMeshes(), results_)) {
        // Left out are finished domains, which have no means here, and nodes on the other side
        // that already have the value of a boundary.
        if (solid.mesh >= domains.size() || other.mesh >= domains.size() ||
            domains[other.mesh]->levels[other.vertex] >= 0)
            continue;
        const bool isBetweenSolids = results_.mayBeSolid(domains[other.mesh]->mesh->getName());
        // The binary search relies on the pairs being sorted.
        if (isBetweenSolids && std::ranges::binary_search(films_->getPairs(), std::pair(solid.mesh, other.mesh)))
            continue; // both are told
        const WeightedMean &inSolid = domains[solid.mesh]->means[solid.vertex],
                           &inOther = domains[other.mesh]->means[other.vertex];
        // Each sample counts once: differences of 40 K and 60 K between the same two domains
        // average to 50 K. Nodes on films are kept apart, as they get another message.
        Differences& differences = isBetweenSolids ? betweenSolids : besideFluids;
        if (inSolid.weight > 0 && inOther.weight > 0)
            differences[{solid.mesh, other.mesh, onFilms[other.mesh].contains(int(other.vertex))}] +=
                {TripletD(std::abs(double(inSolid.mean[0]) - inOther.mean[0]), 0, 0), 1};
    }
    const auto tellWorst = [&](const Differences& differences) {
        // Needs at least one entry, which the loop at the end makes sure of.
        const auto worst = std::ranges::max_element(differences, {},
                                                    [](const auto& difference) { return difference.second.mean()[0]; });
        const auto [solidMesh, otherMesh, isOnFilm] = worst->first;
        const Domain &solid = *domains[solidMesh], &other = *domains[otherMesh];
        float lowest = FLT_MAX, highest = -FLT_MAX;
        for (const Domain* domain : {&solid, &other})
            for (size_t i = 0; i < domain->means.size(); i += domain->means.size() / samples + 1)
                if (const WeightedMean& value = domain->means[i]; value.weight > 0) {
                    lowest = std::min(lowest, float(value.mean[0]));
                    highest = std::max(highest, float(value.mean[0]));
                }
        const double difference = worst->second.mean()[0];
        // Rounds to whole kelvins, or below 1 K to the first digit that isn't 0: 37.6 becomes 38,
        // and 0.034 with a digit of 0.01 becomes 0.03. For a difference of 0 the digit is 0, but
        // then the condition below fails before it is divided by.
        const double digit = std::pow(10, std::min(std::floor(std::log10(difference)), 0.)); // the first one below 1 K
        // The size is tested first, so a small difference doesn't use up the one warning for this
        // domain.
        if (difference > considerable * (highest - lowest) &&
            WarningsOnce::isNew("sides of walls: " + other.mesh->getName()))
            warn((isOnFilm
                      ? UserMsg("Planes, lines and points in the joint of '%1' and '%2' have the temperature of '%1' "
                                "beside the wall, which differs from that of the wall by %3 K on average. Boundaries "
                                "have the latter. To see it elsewhere, choose '%2' as the domain.")
                  : results_.mayBeSolid(other.mesh->getName())
                      ? UserMsg("On their common wall '%1' and '%2' have the temperatures of their own cells, which "
                                "differ by %3 K on average. Unless it is coated or insulated, that of the wall lies "
                                "between them, next to the one in the better conductor.")
                      : UserMsg("On their common wall '%1' and '%2' have the temperatures of their own cells, which "
                                "differ by %3 K on average. Unless it is coated or insulated, that of the wall is next "
                                "to the one in the better conductor, mostly the solid: choose '%2' as the domain of "
                                "points and surface groups there."))
                     .arg(StringUtilities::pathBaseName(other.mesh->getName()))
                     .arg(StringUtilities::pathBaseName(solid.mesh->getName()))
                     .arg(std::round(difference / digit) * digit));
    };
    // Both kinds are judged on their own, so that a large difference beside a fluid doesn't hide
    // one between solids.
    for (const Differences* differences : {&besideFluids, &betweenSolids})
        if (!differences->empty())
            tellWorst(*differences);
}

void ScatterToNode::bringToOpenings() {
    // One domain with wall cells is enough to leave this out for all domains.
    if (std::ranges::any_of(domains_, [](const auto& domain) { return domain.second.wallCells.has_value(); }))
        return;
    std::vector<MeshWithOpenings> inElements;
    // Values on faces already tell what is at the openings, so just domains with nothing but
    // values in elements take part. The nodes in atWalls go along with them.
    for (auto& [path, domain] : domains_)
        if (!domain.variable->getElementSetNames().empty() && domain.variable->getFaceSetNames().empty())
            inElements.push_back({domain.mesh, domain.variable, &domain.atWalls});
    goOnToOpenings(inElements, results_);
}

void ScatterToNode::writeValues(Domain& domain) {
    const Variable::Description nodes{VarType::Conservative, VarLocation::Vertex, "All"};
    TripletYOLVector values;
    values.redefine(FieldValues(domain.means.size() * 3));
    parallelFor(domain.means.size(), 1 << 16, [&](size_t begin, size_t end) {
        // A weight of 0 means that nothing reached the node. It becomes undefined instead of a 0
        // that would look like a result.
        for (size_t i = begin; i < end; ++i)
            values[i] = domain.means[i].weight == 0 ? Triplet::undefined() : domain.means[i].mean;
    });
    // Frees the sums before the variable takes its values. No later step can use the means.
    domain.means = {};
    if (auto* vector = dynamic_cast<VectorVariable*>(domain.variable))
        vector->setTripletValues(std::move(values), nodes);
    else
        static_cast<ScalarVariable*>(domain.variable)
            ->setFloatValues(FloatYOLVectorConcrete(FloatYOLVectorComponent(values, 0)), nodes);
}

// At the rims of planes of symmetry the values of other boundaries count, which may point out of the plane. Some
// solvers also leave a remainder of the flow through their walls.
void ScatterToNode::turnIntoPlanes(const Domain& domain, bool areWallsToo) {
    auto* vector = dynamic_cast<VectorVariable*>(domain.variable);
    if (!vector)
        return;
    // Edits the very set that writeValues() stored, so it has to exist by now.
    TripletYOLVector& values = vector->editTripletValues({VarType::Conservative, VarLocation::Vertex, "All"});
    std::unordered_map<size_t, Triplet> normals;
    for (const BoundaryFaces& boundary : domain.boundaries) {
        const bool isWall = areWallsToo && boundary.getType() == "WALL";
        if (!isWall && !isPlaneOfSymmetry(boundary, *vector))
            continue;
        // Normals are summed per boundary. At a corner of two planes the value is turned into one
        // after the other: (3, 4, 5) loses x at the first and y at the second and ends as (0, 0,
        // 5).
        normals.clear();
        TripletYOLVector* onFaces =
            isWall ? &vector->editFaceValues(boundary.getName(), VarType::Conservative) : nullptr;
        boundary.forAll([&](size_t i, const Shape& element, int side, const std::vector<size_t>& nodes) {
            const Triplet area = element.getAreaVectorForFace(side, domain.mesh->getVertices());
            for (const size_t node : nodes)
                normals[node] += area;
            // For walls the values on the faces are corrected along with the nodes, each with its
            // own area. The size is checked as there may be fewer values than faces.
            if (onFaces && i < onFaces->size())
                (*onFaces)[i] = intoPlane((*onFaces)[i], area);
        });
        for (const auto& [node, normal] : normals)
            values[node] = intoPlane(values[node], normal);
    }
}

} // namespace yol
