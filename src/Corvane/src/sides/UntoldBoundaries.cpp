/*
 * Tells walls, openings, joints and planes of symmetry apart where results leave the type of a
 * boundary out, by the velocity in the cells behind its faces and on the faces. The constructor
 * gathers the faces by mesh into parts, findPassages() sums up what passes each boundary at a
 * timestep, and findPartners() pairs faces of two parts that lie in one place. Deciding needs both
 * done before, and the types go back into the results through untold_. settle() does this for a
 * choice of timesteps; openShut() looks again at walls that were shut in these, once another
 * timestep is shown.
 */
#include "Corvane/src/sides/UntoldBoundaries.h"

#include "Corvane/src/sides/FlowAroundFaces.h"
#include "Corvane/src/sides/forFaces.h"
#include "Corvane/src/sides/forMeshes.h"
#include "Corvane/src/sides/MovingFaces.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/readInElements.h"
#include "yol/DataInterfaceBase/BoundaryNames.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/DIUntoldBoundaries.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Geometry/PointNumbers.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQParseUtilities/ZAQTypes.h"

namespace yol {

namespace {

// What passes the faces of a boundary. Before a wall the flow turns aside, so that what leads there in the cells is
// gone at the faces. What is blown through one is the same in both, however slow it is beside the flow along the wall.
// Behind a sharp edge it turns within the first cells, and only their balance tells that it does.
class Passage {
  public:
    // Sums are weighted by area, so that a finer division of the boundary changes little. `flow`
    // must have the area in it already, as its product with `before` is compared with squares
    // times area. Where the cell has no known balance, the last two sums leave the face out and
    // the others still count it.
    void add(const TripletD& area, const TripletD& inCell, const TripletD& onFace, double flow) {
        const double size = area.length();
        if (!(size > 0) || std::isnan(inCell.length()))
            return;
        // Speeds across the face, positive along its area vector. With an area of 2 along z and
        // (3, 0, 1) in the cell, `before` is 1, so before_ grows by 2 and whole_ by 20.
        const double before = inCell.dot(area) / size, there = onFace.dot(area) / size;
        flow_ += there * size;
        amount_ += std::abs(there) * size;
        before_ += before * before * size;
        there_ += there * there * size;
        both_ += before * there * size;
        whole_ += inCell.dot(inCell) * size;
        if (!std::isnan(flow)) {
            beforeKnown_ += before * before * size;
            balanced_ += before * flow;
        }
    }
    // Without a face that has moving fluid in its cell there is no evidence, neither for a wall
    // nor for an opening.
    bool isKnown() const { return whole_ > 0; }
    double getFlow() const { return flow_; }
    // The flow must lead across in the cells, half of it must be left on the faces, and the
    // balance must bear that out; >= lets those pass that have no known balance, as both sums are
    // 0 then. At last either a considerable share leads across or nearly all goes one way. Air
    // blown at 1 through a face of area 1, beside a flow along it at 10, gives there_ = 1, less
    // than 0.02 * 101, but flow_ equals amount_, so this is open.
    bool isOpen() const {
        constexpr double rounding = 1e-10, goesOn = 0.5, considerable = 0.02, oneWay = 0.8;
        return before_ > rounding * whole_ && both_ > goesOn * before_ && balanced_ >= goesOn * beforeKnown_ &&
               (there_ > considerable * whole_ || std::abs(flow_) > oneWay * amount_);
    }
    // Most of the flow turns aside, or what comes into the cells doesn't all leave there: behind coarse cells a wall
    // may look so.
    bool isInDoubt() const { return there_ < 0.25 * whole_ || balanced_ < 0.75 * beforeKnown_; }

  private:
    // flow_ keeps the sign and amount_ doesn't: in at 1 through one face and out at 1 through
    // another of the same area 1 gives 0 and 2, so the flow doesn't go one way.
    double flow_ = 0, amount_ = 0;
    double before_ = 0, there_ = 0, both_ = 0, whole_ = 0; // squares
    double beforeKnown_ = 0, balanced_ = 0;                // the same, where the balance of the cell is known
};

// What the nodes of a boundary have themselves, by area. Those of a wall stand still, however the flow behind them
// moves, and those of a slow grille let pass what the air above it doesn't show.
class PassageAtNodes {
  public:
    // A face is open if all its nodes lead to the same side by more than 2 percent of their own
    // speed. A single node at rest prevents that, as 0 isn't more than 0, so a face can't count as
    // still and as open at once.
    void add(double area, const TripletD& normal, const std::vector<TripletD>& velocities) {
        constexpr double considerable = 0.02;
        bool isStill = true, leadsOut = true, leadsIn = true;
        for (const TripletD& velocity : velocities) {
            const double across = velocity.dot(normal), least = considerable * velocity.length();
            isStill &= velocity.length() == 0;
            leadsOut &= across > least;
            leadsIn &= across < -least;
        }
        whole_ += area;
        still_ += isStill ? area : 0;
        open_ += leadsOut || leadsIn ? area : 0;
    }
    // Faces at the rim share nodes with what is beside them.
    bool isStill() const { return still_ > whole_ / 2; }
    // Where the field has no values at nodes nothing was added, and 0 > 0 makes both this and
    // isStill() false: then the cells decide.
    bool isOpen() const { return open_ > whole_ / 2; }

  private:
    double whole_ = 0, still_ = 0, open_ = 0;
};

// Whether a field goes on between two domains whose faces lie in one place.
class Meeting {
  public:
    // `own` and `other`: in the cell and on the face.
    void add(double area, const std::pair<TripletD, TripletD>& own, const std::pair<TripletD, TripletD>& other) {
        // Both changes go the same way, from the own cell through the faces into the other cell.
        // Where a slope goes on, as in 1, 2 | 2, 3, both are 1 and turn_ gets 0. Beside a thin
        // wall, as in 10, 0 | 0, 10, they are -10 and 10: turn_ gets 20, as much as change_.
        const TripletD ownChange = own.second - own.first, otherChange = other.first - other.second;
        if (std::isnan(ownChange.length() + otherChange.length()))
            return;
        jump_ += (other.second - own.second).length() * area;
        change_ += (ownChange.length() + otherChange.length()) * area;
        turn_ += (ownChange - otherChange).length() * area;
        size_ += (own.first.length() + other.first.length()) * area;
    }
    // The values on the two faces must differ by more than three times what the field changes by
    // within the cells, as coarse cells alone make them differ somewhat. The share of size_ keeps
    // rounding from counting as a jump where the field is uniform and change_ is almost 0.
    bool jumps() const { return jump_ > 3 * change_ + rounding * size_; }
    bool turns() const { return turn_ > 0.5 * change_ + rounding * size_; } // as on both sides of a thin wall

  private:
    static constexpr double rounding = 1e-5;
    double jump_ = 0, change_ = 0, turn_ = 0, size_ = 0;
};

// The type alone doesn't do: a boundary that is marked as unknown doesn't count, whatever its type
// says.
bool isOpening(const trovdi::DIBoundaryInfo& boundary) {
    return std::set<std::string>{"", "INLET", "OUTLET", "OPEN"}.contains(boundary.type) && !boundary.isUnknown;
}

class UntoldBoundaries {
  public:
    // `told`: openings that the mesh may take along. `timestep`: at which the surroundings of the boundaries are looked
    // at, whichever is shown.
    UntoldBoundaries(trovdi::DIUntoldBoundaries& untold, const std::set<std::string>& boundaries,
                     const std::set<std::string>& told, TROVDIImp& results, const std::set<std::string>& domains,
                     int timestep);
    // Comes before warnOfTravellers(), which reads the types of the boundaries back from the
    // results.
    void settle();
    void warnOfTravellers();
    Names openShut(); // gives the paths of those that are openings at this timestep

  private:
    using Place = PartOfSurface::Place;
    struct Boundary {
        std::string path, name;
        std::vector<Place> faces{};
        // isKnown and isOpen stay true once a single look has found them so, at any timestep and
        // for any phase. isInDoubt and `flow` are those of the last look alone.
        bool isKnown = false, isOpen = false, isInDoubt = false;
        double flow = 0; // outwards, in the end
    };
    using Behind = FlowAroundFaces::Behind;

    const DomainGeometry* findMesh(const std::string& domain);
    std::optional<PartOfSurface> makePart(size_t mesh, const std::map<int, size_t>& boundaryOfSet) const;
    void addPart(PartOfSurface part);
    void findPassages(int timestep);
    void findPassages(int timestep, const std::string& phase); // "": of all that flows
    bool isUntold(const PlacedFace& face) const { return face.boundary < boundaries_.size(); }
    bool hasUntold(const PartOfSurface& part) const;
    const MeshField* findVelocity(const PartOfSurface& part, int timestep, std::optional<MeshField>& other,
                                  const std::string& phase);
    // Compares the faces with the fluid at the timesteps in lookedAt_, so findPassages() has to
    // come first.
    bool isCarried(const Boundary& boundary) { return moving_.goWithFluid(boundary.faces, lookedAt_); }
    std::set<int> chooseTimesteps() const;
    void settleCalledWalls();
    bool mayMeshMove() const;
    // The names of boundaries by what the user should know of them: walls that move, openings, those before the next
    // zone, and walls by their name alone.
    struct Told {
        Names moving, openings, apart, named;
    };
    std::string findType(const Boundary& boundary, bool mayWallsMove, Told& told);
    static void warnOf(const Told& told);
    void findPartners();
    bool hasPartners(const Boundary& boundary) const;
    bool isJoint(const Boundary& boundary);
    bool isListedJoint(const Boundary& boundary) const;
    Behind lookBehind(const Boundary& boundary);

    trovdi::DIUntoldBoundaries& untold_;
    TROVDIImp& results_;
    // By the domains that were asked for, even if some of them have no mesh.
    const bool isAlone_; // the domain
    const int timestep_;
    // Filled by findPassages().
    std::set<int> lookedAt_;
    // Owns the meshes that were read for timestep_ alone; meshes_ has mere pointers, to these and
    // to those of the DataStorage.
    std::vector<std::unique_ptr<DomainGeometry>> ownMeshes_;
    std::vector<const DomainGeometry*> meshes_;
    std::vector<Boundary> boundaries_, openings_; // untold and told; faces count through both
    std::vector<PartOfSurface> parts_;
    // This and flow_ are made while parts_ and meshes_ are still empty; the constructor's body
    // fills them later. Both have to stay declared after the members they are given.
    MovingFaces moving_{parts_, results_};
    FlowAroundFaces flow_{meshes_, parts_, results_, timestep_};
    std::vector<std::vector<std::optional<Place>>> partners_; // by part and face
};

UntoldBoundaries::UntoldBoundaries(trovdi::DIUntoldBoundaries& untold, const std::set<std::string>& boundaries,
                                   const std::set<std::string>& told, TROVDIImp& results,
                                   const std::set<std::string>& domains, int timestep)
    : untold_(untold), results_(results), isAlone_(domains.size() == 1), timestep_(timestep) {
    // Where two boundaries have the same face set, emplace() keeps the first, so no face is
    // counted twice.
    std::map<std::string, std::map<int, size_t>> ofDomains; // boundaries by face set
    // The number of a boundary is the count of all that were added before it, so it must be taken
    // before push_back().
    const auto add = [&](const std::string& path, std::vector<Boundary>& list) {
        for (const auto& [domain, faceSets] : results.getBoundaryGeometryInfoMap(false).at(path).faceSets)
            for (const int faceSet : faceSets)
                if (domains.contains(domain))
                    ofDomains[domain].emplace(faceSet, boundaries_.size() + openings_.size());
        list.push_back({path, StringUtilities::pathBaseName(path)});
    };
    // The untold ones have to be complete before the first told one is added: isUntold() and
    // addPart() tell the two lists apart by whether a number is below boundaries_.size(). With 3
    // untold ones, number 4 is openings_[1].
    for (const std::string& path : boundaries)
        add(path, boundaries_);
    for (const std::string& path : told)
        add(path, openings_);
    std::vector<std::map<int, size_t>> ofMeshes;
    for (const std::string& domain : domains)
        if (const DomainGeometry* mesh = findMesh(domain)) {
            // Both lists grow together, so that a mesh and its face sets have the same position. A
            // domain without a mesh is in neither.
            meshes_.push_back(mesh);
            ofMeshes.push_back(ofDomains[domain]);
        }
    std::vector<std::optional<PartOfSurface>> parts(meshes_.size());
    // Each call writes to its own slot alone. The parts are put together afterwards, one by one,
    // as addPart() changes lists that all of them share.
    forMeshes(meshes_, [&](size_t mesh) { parts[mesh] = makePart(mesh, ofMeshes[mesh]); });
    for (std::optional<PartOfSurface>& part : parts)
        if (part)
            addPart(std::move(*part));
}

const DomainGeometry* UntoldBoundaries::findMesh(const std::string& domain) {
    const DomainGeometry* const shown = DataStorage::instance()->getDomainGeometry(domain);
    // The mesh that is shown will do if its vertices stay where they are or if it is that of
    // timestep_ anyway. Otherwise the faces would lie elsewhere than the flow that is looked at.
    if (!shown || timestep_ == results_.getCurrentTimestep() || !results_.hasMovingVertices(domain))
        return shown;
    try {
        ownMeshes_.push_back(DomainGeometry::make(results_.getDomainGeometry(domain, timestep_)));
        return ownMeshes_.back().get();
    } catch (const trovdi::DIFailure&) { // who wants to see that timestep is told
        return shown;
    }
}

std::optional<PartOfSurface> UntoldBoundaries::makePart(size_t number,
                                                        const std::map<int, size_t>& boundaryOfSet) const {
    // Faces per face set that are enough for a lone domain.
    constexpr double enough = 4000;
    const DomainGeometry& mesh = *meshes_[number];
    const NumberedElements elements(mesh);
    std::vector<PlacedFace> faces;
    std::vector<RowsBehindFaces::Face> ends;
    for (const auto& [faceSet, boundary] : boundaryOfSet) {
        // Face sets are counted from 1, their vector from 0.
        if (mesh.getDIFaceSetVec().at(size_t(faceSet) - 1).kind == trovdi::DIFaceSet::hasInnerFaces)
            continue; // no thin wall, but a plane that the solver only watches
        // Joints are found face by face, but where no other domain is some from all over the boundary tell enough.
        const double share = isAlone_ ? enough / mesh.getDIFaceSetVec()[size_t(faceSet) - 1].count : 1;
        uint32_t count = 0;
        forFaces(mesh, {faceSet}, [&](const DomainGeometry::ElementFace& face, const auto&) {
            // Multiplying wraps around at 2^32 and scatters the faces evenly. Of 40000 faces a
            // share of 0.1 is wanted: number 0 gives 0 and is taken, 1 to 4 give 0.62, 0.24, 0.85
            // and 0.47 and are left out, 5 gives 0.09 and is taken. With a share of 1 or more none
            // is left out.
            constexpr uint32_t goldenRatio = 2654435769; // of 2^32: no regular rows of faces are left out
            if (double(count++ * goldenRatio) > share * UINT32_MAX)
                return;
            PlacedFace own{boundary, elements.numberOf(face.element), face.side, {}, {}};
            const Triplet& centre = mesh.getElementCenters()[own.element];
            if (centre.isUndefined() || !own.place(face.element, mesh.getVertices()))
                return;
            // `faces` and `ends` must stay of one length and order, so a face that can't be placed
            // is left out before either gets it.
            faces.push_back(own);
            ends.push_back({own.element, face.side, Triplet(own.middle - TripletD(centre))});
        });
    }
    // A mesh without such faces makes no part. So the position of a part among parts_ may differ
    // from that of its mesh among meshes_, which the part takes along as its number.
    if (faces.empty())
        return std::nullopt;
    return PartOfSurface(mesh, number, timestep_, std::move(faces), ends);
}

void UntoldBoundaries::addPart(PartOfSurface part) {
    // parts_.size() is the position that this part is about to get, so push_back() has to come
    // after the loop.
    for (size_t f = 0; f < part.getFaces().size(); ++f) {
        const PlacedFace& face = part.getFaces()[f];
        (isUntold(face) ? boundaries_[face.boundary] : openings_[face.boundary - boundaries_.size()])
            .faces.push_back({parts_.size(), f});
    }
    parts_.push_back(std::move(part));
}

static void addNodes(const DomainGeometry& mesh, const std::vector<PlacedFace>& faces,
                     std::span<const float> atVertices, std::vector<PassageAtNodes>& passages) {
    if (atVertices.empty())
        return;
    const NumberedElements elements(mesh);
    for (const PlacedFace& face : faces) {
        const Shape element = elements[face.element];
        std::vector<TripletD> velocities;
        // Three components for each vertex, in one row.
        for (const LocalNode node : element.getFace(face.side))
            velocities.push_back(valueAt(atVertices, size_t(element.getVertex(node)), 3));
        passages[face.boundary].add(face.area.length(), face.area / face.area.length(), velocities);
    }
}

bool UntoldBoundaries::hasUntold(const PartOfSurface& part) const {
    return std::ranges::any_of(part.getFaces(), [this](const PlacedFace& face) { return isUntold(face); });
}

void UntoldBoundaries::findPassages(int timestep) {
    std::set<std::string> phases;
    for (const DomainGeometry* mesh : meshes_)
        for (const std::string& phase : findPhasesThatPass(*mesh, results_))
            phases.insert(phase);
    // The phases come before the whole, as each look overwrites `flow` and isInDoubt: what stays
    // is that of all that flows. An opening that a single phase passes is kept nevertheless, since
    // isOpen adds up.
    for (const std::string& phase : phases)
        findPassages(timestep, phase);
    findPassages(timestep, "");
}

void UntoldBoundaries::findPassages(int timestep, const std::string& phase) {
    std::vector<Passage> passages(boundaries_.size() + openings_.size());
    std::vector<PassageAtNodes> atNodes(passages.size());
    lookedAt_.insert(timestep);
    for (size_t p = 0; p < parts_.size(); ++p) {
        const PartOfSurface& part = parts_[p];
        std::optional<MeshField> other;
        // Parts that have nothing but told openings are passed over: their velocity would be read
        // for nothing.
        const MeshField* const field = hasUntold(part) ? findVelocity(part, timestep, other, phase) : nullptr;
        if (!field)
            continue;
        // The faces as they lie at this timestep, in the order of the part's own, so that values,
        // flows and faces share the index i below.
        const std::vector<PlacedFace>& faces = moving_.placeFaces(p, timestep, phase.empty() ? field : nullptr);
        addNodes(part.getMesh(), faces, field->getAtVertices(), atNodes);
        const PartOfSurface::Values values = part.find(*field, MeshField::velocity);
        const std::vector<double> flows = part.findFlows(*field);
        for (size_t i = 0; i < faces.size(); ++i)
            passages[faces[i].boundary].add(faces[i].area, values.inCells[i], values.onFaces[i], flows[i]);
    }
    // Means of cells stand still nowhere, and tell nothing of the boundary itself.
    bool areOwn = false;
    // One boundary that stands still is enough to show that the nodes have values of their own,
    // and then they are believed for all boundaries.
    for (size_t b = 0; b < boundaries_.size(); ++b)
        areOwn |= passages[b].isKnown() && atNodes[b].isStill();
    for (size_t b = 0; b < boundaries_.size(); ++b) {
        boundaries_[b].isKnown |= passages[b].isKnown();
        boundaries_[b].flow = passages[b].getFlow();
        const bool isToldByNodes = areOwn && atNodes[b].isOpen();
        boundaries_[b].isInDoubt = !isToldByNodes && passages[b].isInDoubt();
        // If most of the area stands still at the nodes, the boundary stays shut at this look,
        // even where the cells behind it seem to lead through. If the nodes tell that it is open,
        // the cells needn't agree, and there is no doubt either.
        boundaries_[b].isOpen |= isToldByNodes || (!atNodes[b].isStill() && passages[b].isOpen());
    }
}

// `other` gets that of a phase, and where this isn't the timestep of the meshes. Null where the part has none.
const MeshField* UntoldBoundaries::findVelocity(const PartOfSurface& part, int timestep,
                                                std::optional<MeshField>& other, const std::string& phase) {
    if (timestep == timestep_ && phase.empty())
        return flow_.getField(MeshField::velocity, part.getNumber());
    // The result points into `other`, so the caller has to keep that for as long as it uses the
    // field.
    other.emplace(part.readVelocity(results_, timestep, phase));
    return other->isKnown() ? &*other : nullptr;
}

// Appends a row for each part, so it runs once for each object, after all parts are there. The
// rows exist even where there is a single part, since hasPartners() reads them without asking.
void UntoldBoundaries::findPartners() {
    constexpr float rounding = 4; // a middle is worked out from corners that were rounded
    Extents whole;
    for (const PartOfSurface& part : parts_)
        whole.add(part.getMesh().getExtents());
    PointNumbers points(rounding * PointNumbers::toleranceIn(whole));
    std::vector<std::optional<Place>> first;
    for (size_t p = 0; p < parts_.size(); ++p) {
        partners_.emplace_back(parts_[p].getFaces().size());
        for (size_t f = 0; f < parts_[p].getFaces().size() && parts_.size() > 1; ++f) {
            if (!isUntold(parts_[p].getFaces()[f]))
                continue;
            const uint32_t point = points.number(Triplet(parts_[p].getFaces()[f].middle));
            // A place that wasn't met before gets the next number, which is the length of `first`,
            // so `first` is indexed by these numbers.
            if (point == first.size()) {
                first.emplace_back(Place{p, f});
            } else if (first[point]->part != p) {
                // Two faces of the same part in one place are no partners. Should a third part
                // have a face there, it is paired with the first one, whose partner it becomes
                // instead of the second.
                partners_[p][f] = first[point];
                partners_[first[point]->part][first[point]->face] = Place{p, f};
            }
        }
    }
}

// Measured by area: with 95 of 100 shared it has partners, with 90 it hasn't. A boundary without
// faces has none, as 0 isn't more than 0.
bool UntoldBoundaries::hasPartners(const Boundary& boundary) const {
    constexpr double nearlyAll = 0.9; // where a boundary ends, something else may touch it
    double whole = 0, shared = 0;
    for (const auto& [part, face] : boundary.faces) {
        const double area = parts_[part].getFaces()[face].area.length();
        whole += area;
        shared += partners_[part][face] ? area : 0;
    }
    return shared > nearlyAll * whole;
}

bool UntoldBoundaries::isJoint(const Boundary& boundary) {
    if (!hasPartners(boundary))
        return false;
    // Only where the boundary may be a wall does a turn of the field count against a joint. An
    // open one, or one whose name speaks against a wall, has to be free of jumps, no more.
    const bool mayBeWall = !boundary.isOpen && !trovdi::namesNoWall(boundary.name);
    for (const std::string& name : {MeshField::velocityAtRest, std::string("Pressure"), std::string("Temperature")}) {
        Meeting meeting;
        for (const auto& [part, face] : boundary.faces) {
            const std::optional<Place>& other = partners_[part][face];
            if (!other)
                continue;
            // The velocity must be known on both sides. Pressure or temperature may be missing on
            // both, which leaves the sums at 0 and tells nothing, but one that is known on a
            // single side speaks against a joint.
            const std::optional<PartOfSurface::Values>&own = flow_.getValues(name, part),
                  &beyond = flow_.getValues(name, other->part);
            if (own && beyond)
                meeting.add(parts_[part].getFaces()[face].area.length(), {own->inCells[face], own->onFaces[face]},
                            {beyond->inCells[other->face], beyond->onFaces[other->face]});
            else if (name == MeshField::velocityAtRest || own || beyond)
                return false; // a solid
        }
        // A single variable that doesn't go on is enough.
        if (meeting.jumps() || (mayBeWall && meeting.turns()))
            return false;
    }
    return true;
}

// Files may name a part of a joint that they list, such as the radiator in it.
bool UntoldBoundaries::isListedJoint(const Boundary& boundary) const {
    std::map<std::string, std::vector<int>> faceSets; // by domain
    const trovdi::DIJoints joints = results_.getJoints();
    for (const trovdi::DIJoints::Pairs& pairs : joints.pairs)
        if (!pairs.isPeriodic)
            faceSets[pairs.domain].push_back(pairs.faceSet);
    for (const trovdi::DIJoints::Side& side : joints.sides)
        faceSets[side.domain].push_back(side.faceSet);
    // Starts with all faces of the boundary and strikes out those in listed face sets. The
    // boundary is listed if none is left, so it may be a mere piece of a larger joint or be put
    // together from several.
    std::set<std::tuple<size_t, uint32_t, int>> unlisted;
    for (const auto& [part, number] : boundary.faces) {
        const PlacedFace& face = parts_[part].getFaces()[number];
        unlisted.emplace(part, face.element, face.side);
    }
    for (size_t part = 0; part < parts_.size(); ++part) {
        const DomainGeometry& mesh = parts_[part].getMesh();
        const NumberedElements elements(mesh);
        // The joints name domains as the file does, hence getNameInFile() here.
        forFaces(mesh, faceSets[mesh.getNameInFile()], [&](const DomainGeometry::ElementFace& face, const auto&) {
            unlisted.erase({part, elements.numberOf(face.element), face.side});
        });
    }
    return unlisted.empty();
}

UntoldBoundaries::Behind UntoldBoundaries::lookBehind(const Boundary& boundary) {
    // Motion is asked first: faces that go along with the fluid are a body, even where another
    // domain has the same faces. The flow around them is looked at last, if neither tells.
    return isCarried(boundary)     ? Behind::body
           : hasPartners(boundary) ? Behind::sameFaces
                                   : flow_.lookBehind(boundary.faces);
}

// A valve may be shut in the end, and a nozzle be open for a moment: all timesteps, or as many as are soon read.
std::set<int> UntoldBoundaries::chooseTimesteps() const {
    constexpr size_t least = 4, soonRead = 5'000'000; // elements
    // Starts at 1, as it is divided by below.
    size_t elements = 1;
    for (const PartOfSurface& part : parts_)
        elements += hasUntold(part) ? part.getMesh().getElementCenters().size() : 0;
    std::vector<int> timesteps;
    for (const auto& [timestep, info] : results_.getTransientInfoMap())
        timesteps.push_back(timestep);
    const size_t looks = std::min(std::max(least, soonRead / elements), timesteps.size());
    std::set<int> chosen;
    // Spread evenly, and the last timestep is among them. With 10 timesteps and 4 looks, i = 1 to
    // 4 gives the positions 1, 4, 6 and 9. Without timesteps there are no looks, and the division
    // is never reached.
    for (size_t i = 1; i <= looks; ++i)
        chosen.insert(timesteps[timesteps.size() * i / looks - 1]);
    return chosen;
}

static std::string list(const Names& names) {
    return "'" + StringUtilities::vectorToString(names, "', '") + "'";
}

static void warnOfMovingWalls(const Names& moving) {
    if (!moving.empty())
        warn(UserMsg("The results don't tell the type of %1. The flow there moves as a body does, so this counts as a "
                     "wall that moves, and nothing passes it. Give openings a type in the file.")
                 .arg(list(moving)));
}

// Those are openings through which as much flows in as out: a piston only pushes, and a stirrer takes the fluid along.
// Where the mesh tells what pushes, all others are.
void UntoldBoundaries::settleCalledWalls() {
    Names names;
    std::set<const Boundary*> passed;
    double flow = 0, amount = 0;
    // Gathers what the flow leads through though neither a body nor another domain is there.
    // `flow` has the signs, so what comes in and what goes out cancel each other.
    for (const Boundary& boundary : boundaries_)
        if (boundary.isOpen && !hasPartners(boundary) && lookBehind(boundary) != Behind::body) {
            names.push_back(boundary.name);
            passed.insert(&boundary);
            flow += boundary.flow;
            amount += std::abs(boundary.flow);
        }
    const auto pushes = [&](const Boundary& boundary) { return isCarried(boundary); };
    // With -1 in and 0.9 out, the sum of 0.1 is less than half of 1.9, so the flow goes through. A
    // lone piston that pushes at 1 has 1 against 0.5 and stays a wall, unless some boundary is
    // seen to be carried along.
    const bool goesThrough =
        !passed.empty() && (std::abs(flow) < amount / 2 || std::ranges::any_of(boundaries_, pushes));
    for (const Boundary& boundary : boundaries_) {
        const bool isOpening = goesThrough && passed.contains(&boundary) && trovdi::namesOpening(boundary.name);
        // Every boundary gets a type here. One that is passed but isn't named as an opening
        // becomes a wall, though it is listed among the passed ones as well.
        untold_.tellBoundaryType(boundary.path, isOpening ? "" : "WALL");
        if (goesThrough && passed.contains(&boundary))
            untold_.getPassedBoundaries().insert(boundary.path);
    }
    if (goesThrough)
        warn(UserMsg("The results call every boundary a wall, but the flow leads through %1. Those that are named as "
                     "openings count as such; nothing passes the others. Give openings their type in the file.")
                 .arg(list(names)));
}

// As before a piston. A single instant of a run doesn't tell.
bool UntoldBoundaries::mayMeshMove() const {
    // With one instant of a transient run there is no second position of the mesh to compare, so
    // motion can't be ruled out.
    const bool isLoneInstant = !results_.isTransientCase() && results_.getSetting("Run Type") == "Transient";
    return isLoneInstant || std::ranges::any_of(meshes_, [&](const DomainGeometry* mesh) {
               return results_.hasMovingVertices(mesh->getName());
           });
}

// Mass flows are those that somebody at rest sees. What passes the nozzle of a rocket is another.
void UntoldBoundaries::warnOfTravellers() {
    Names names;
    for (const std::vector<Boundary>* boundaries : {&boundaries_, &openings_})
        for (const Boundary& boundary : *boundaries)
            if (isOpening(results_.getBoundaryInfoMap().at(boundary.path)) &&
                moving_.travel(boundary.faces, {timestep_}))
                names.push_back(boundary.name);
    // The names come from two lists, one after the other.
    std::ranges::sort(names);
    if (!names.empty())
        warn(UserMsg("The mesh takes openings along: %1. Mass flows there are those that somebody at rest sees. What "
                     "passes the openings themselves differs by their own speed.")
                 .arg(list(names)));
}

Names UntoldBoundaries::openShut() {
    // lookBehind() needs the timestep that this notes and the partners found next.
    findPassages(timestep_);
    findPartners();
    Names paths, openings, moving;
    for (const Boundary& boundary : boundaries_) {
        if (!boundary.isOpen)
            continue;
        // Whether it turns out to be an opening or a moving wall, it needs no further look. The
        // loop goes over copies of the paths, so erasing from the set doesn't disturb it.
        untold_.getShutBoundaries().erase(boundary.path);
        if (lookBehind(boundary) == Behind::body) {
            // Its type isn't touched, so it goes on as the wall it was told to be.
            moving.push_back(boundary.name);
            continue;
        }
        untold_.tellBoundaryType(boundary.path, "");
        untold_.getPassedBoundaries().insert(boundary.path);
        openings.push_back(boundary.name);
        paths.push_back(boundary.path);
    }
    warnOfMovingWalls(moving);
    if (!openings.empty())
        warn(UserMsg(
                 "The results don't tell the type of %1. So far this counted as a wall. Now the flow leads there, so "
                 "it counts as an opening at all timesteps.")
                 .arg(list(openings)));
    return paths;
}

// The order of the questions matters: each answer holds only for what the ones before let pass. An
// empty result leaves the boundary open or untold, and `told` gathers the names for the messages.
std::string UntoldBoundaries::findType(const Boundary& boundary, bool mayWallsMove, Told& told) {
    const std::string& name = boundary.name;
    const bool isNoWall = trovdi::namesNoWall(name);
    // Before all names, since a joint is proved by the values on both sides.
    if (isJoint(boundary))
        return "INTERFACE";
    if (trovdi::namesSymmetry(name))
        return boundary.isOpen ? "" : "SYMMETRY";
    // Nothing passes, so it is a wall, unless the name speaks against it: an inlet that is shut
    // throughout shouldn't become one.
    if (!boundary.isOpen)
        return isNoWall || trovdi::namesOpening(name) ? "" : "WALL";
    // With partners, even one that is named a wall goes on to lookBehind(), as the flow may lead
    // into the next zone.
    if (trovdi::namesWall(name) && !hasPartners(boundary)) { // a coarse mesh bends no flow
        told.named.push_back(name);
        return "WALL";
    }
    if (trovdi::namesOpening(name))
        return "";
    const Behind behind = lookBehind(boundary);
    // A name that speaks against a wall outweighs the motion of a body.
    const bool isWall = behind == Behind::body && !isNoWall;
    // Such a boundary stays untold. The message is for those whose joint the file doesn't list.
    if (behind == Behind::nextZone || behind == Behind::sameFaces) {
        if (!isListedJoint(boundary))
            told.apart.push_back(name);
    } else if (isWall)
        told.moving.push_back(name);
    else if (!isNoWall && (behind == Behind::fan || mayWallsMove || boundary.isInDoubt))
        told.openings.push_back(name);
    return isWall ? "WALL" : "";
}

void UntoldBoundaries::warnOf(const Told& told) {
    warnOfMovingWalls(told.moving);
    if (!told.named.empty())
        warn(UserMsg("The results don't tell the type of %1. The flow leads there, but by its name this counts as a "
                     "wall, and nothing passes it. Give openings a type in the file.")
                 .arg(list(told.named)));
    if (!told.openings.empty())
        warn(UserMsg("The results don't tell the type of %1. The flow leads there, so this counts as an opening. Give "
                     "walls a type in the file.")
                 .arg(list(told.openings)));
    if (!told.apart.empty())
        warn(UserMsg("The flow goes on in another zone behind %1, but the file lists no joint there. All values end on "
                     "both sides, isosurfaces gape, and planes exactly there have the values of one side: list a "
                     "joint for both zones in the file.")
                 .arg(list(told.apart)));
}

void UntoldBoundaries::settle() {
    // Also the case if there are told openings alone: then nothing is to be settled, and
    // warnOfTravellers() still has its turn.
    if (std::ranges::all_of(boundaries_, [](const Boundary& boundary) { return boundary.faces.empty(); }))
        return;
    std::set<int> looked = chooseTimesteps();
    // The user sees this timestep, so a wall that is open right there must not be missed by the
    // choice.
    if (const int shown = results_.getCurrentTimestep(); results_.getTransientInfoMap().contains(shown))
        looked.insert(shown);
    // Kept in the results, so that openUntoldBoundaries() doesn't look at these again.
    untold_.getTimestepsLookedAt() = looked;
    // In ascending order, so `flow` and isInDoubt end up as those of the latest timestep.
    for (const int timestep : looked)
        findPassages(timestep);
    findPartners();
    if (untold_.areAllCalledWalls())
        return settleCalledWalls();
    const bool mayWallsMove = mayMeshMove(), areAllLookedAt = looked.size() >= results_.getTransientInfoMap().size();
    Told told;
    for (const Boundary& boundary : boundaries_) {
        // No velocity was found there, as in a solid: it stays untold.
        if (!boundary.isKnown)
            continue;
        const std::string type = findType(boundary, mayWallsMove, told);
        // Judged by some timesteps alone, this wall may open at another one, so
        // openUntoldBoundaries() keeps an eye on it. A wall by name isn't looked at again.
        if (type == "WALL" && !boundary.isOpen && !trovdi::namesWall(boundary.name) && !areAllLookedAt)
            untold_.getShutBoundaries().insert(boundary.path);
        if (type.empty() && boundary.isOpen)
            untold_.getPassedBoundaries().insert(boundary.path);
        untold_.tellBoundaryType(boundary.path, type);
    }
    warnOf(told);
}

} // namespace

void settleUntoldBoundaries(TROVDIImp& results, const std::set<std::string>& domains) {
    // Results that don't have this interface can't take types, and are left as they are.
    auto* const untold = dynamic_cast<trovdi::DIUntoldBoundaries*>(&results);
    if (!untold)
        return;
    const auto moves = [&](const std::string& domain) { return results.hasMovingVertices(domain); };
    std::set<std::string> openings;
    // Only a mesh that moves can take openings along, so without one the told openings aren't
    // gathered.
    if (std::ranges::any_of(domains, moves))
        for (const auto& [path, info] : results.getBoundaryInfoMap())
            if (isOpening(info) && !untold->getUntoldBoundaries().contains(path))
                openings.insert(path);
    if (untold->getUntoldBoundaries().empty() && openings.empty())
        return;
    // Looked at in the final state, whichever timestep is shown.
    UntoldBoundaries boundaries(*untold, untold->getUntoldBoundaries(), openings, results, domains,
                                results.getTimestepOfFinalState());
    boundaries.settle();
    boundaries.warnOfTravellers();
}

Names openUntoldBoundaries(TROVDIImp& results, const std::set<std::string>& domains) {
    auto* const untold = dynamic_cast<trovdi::DIUntoldBoundaries*>(&results);
    // The insertion comes last, so a timestep is noted only if there are shut walls to look at. If
    // it was noted before, `second` is false and the work isn't done twice.
    if (!untold || untold->getShutBoundaries().empty() ||
        !untold->getTimestepsLookedAt().insert(results.getCurrentTimestep()).second)
        return {};
    return UntoldBoundaries(*untold, untold->getShutBoundaries(), {}, results, domains, results.getCurrentTimestep())
        .openShut();
}

} // namespace yol
