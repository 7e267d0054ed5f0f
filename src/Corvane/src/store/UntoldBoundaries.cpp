/*
 * Settles what kind of boundary the results leave open, from the velocity near it, the faces of
 * other domains in the same place and its name. The constructor of UntoldBoundaries gathers the
 * faces of each mesh into a Part. settle then looks for flow through them at a few timesteps,
 * pairs faces between parts and tells the results a type for each boundary whose flow is known. A
 * Field supplies values in elements, a Part carries them on to its faces, and Passage,
 * PassageAtNodes and Meeting sum them by area into yes or no.
 */
#include "Corvane/src/store/UntoldBoundaries.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/ElementValues.h"
#include "Corvane/src/store/forFaces.h"
#include "Corvane/src/store/readInElements.h"
#include "Corvane/src/store/RowsBehindFaces.h"
#include "Corvane/src/store/StationaryFrame.h"
#include "yol/DataInterfaceBase/BoundaryNames.h"
#include "yol/DataInterfaceBase/DIUntoldBoundaries.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/PointNumbers.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <cfloat>
#include <mutex>

namespace yol {

namespace {

const std::string velocity = "Velocity";

// One variable in the elements of a mesh at a timestep.
class Field {
  public:
    // Where the results tell the velocity in the other frame alone, that one is read here and
    // turned into the wanted one in at().
    Field(const std::string& name, const DomainGeometry& mesh, TROVDIImp& results, int timestep)
        : name_(name), mesh_(mesh), other_(StationaryFrame::findOtherVelocity(name, mesh.getName())),
          variable_(readInElements(other_.empty() ? name : other_, mesh, results, timestep)), elements_(mesh) {
        if (variable_)
            values_.emplace(*variable_, mesh);
    }

    // Must be asked before at(), which uses values that exist only if the variable was read.
    bool isKnown() const { return variable_ != nullptr; }
    // Scalars along x. Not a number where there is none.
    std::vector<TripletD> at(const std::vector<uint32_t>& elements) const {
        std::vector<float> found;
        std::vector<Triplet> places;
        for (const uint32_t element : elements) {
            const Shape shape = elements_[element];
            const Triplet value = values_->has(shape) ? (*values_)[shape] : Triplet::undefined();
            found.insert(found.end(), {value[0], value[1], value[2]});
            // The centres go along because the speed of a turning frame depends on the place.
            places.push_back(mesh_.getElementCenters()[element]);
        }
        if (!other_.empty())
            StationaryFrame::takeFromOther(name_, mesh_.getName(), places.data(), found);
        std::vector<TripletD> values;
        for (size_t i = 0; i < elements.size(); ++i)
            values.push_back(valueAt(found, i, 3));
        return values;
    }

  private:
    std::string name_;
    const DomainGeometry& mesh_;
    std::string other_; // the velocity in the frame in which the results tell it
    std::unique_ptr<Variable> variable_;
    std::optional<ElementValues> values_;
    NumberedElements elements_;
};

struct Face {
    size_t boundary;
    uint32_t element;
    int side;              // of the element
    TripletD middle, area; // outwards
};

// What is untold of the surface of one mesh.
class Part {
  public:
    // `ends` must list the same faces in the same order as `faces`, since find() uses one index
    // for both.
    Part(const DomainGeometry& mesh, size_t number, std::vector<Face> faces,
         const std::vector<RowsBehindFaces::Face>& ends)
        : mesh_(&mesh), number_(number), faces_(std::move(faces)), rows_(mesh, ends) {
        for (const Face& face : faces_)
            elements_.push_back(face.element);
        // The elements that tell how values go on are appended after one element per face, so a
        // single call of Field::at serves both.
        const std::vector<int>& tellers = rows_.getTellers()[0].elements;
        elements_.insert(elements_.end(), tellers.begin(), tellers.end());
    }

    const DomainGeometry& getMesh() const { return *mesh_; }
    size_t getNumber() const { return number_; } // of the mesh
    const std::vector<Face>& getFaces() const { return faces_; }

    struct Values { // of each face: in the cell behind it, and as they go on from the cells to the face
        std::vector<TripletD> inCells, onFaces;
    };
    // The face's value is the cell's plus the weighted differences to its tellers. A cell with 10
    // and one teller with 14 at weight -0.5 give 10 + 4 * -0.5 = 8.
    Values find(const Field& field) const {
        const std::vector<TripletD> values = field.at(elements_);
        const auto& [firsts, elements, weights] = rows_.getTellers()[0];
        Values found;
        for (size_t i = 0; i < faces_.size(); ++i) {
            TripletD onFace = values[i];
            // Positions from faces_.size() on belong to the tellers; k counts through them across
            // all faces.
            for (size_t k = firsts[i]; k < firsts[i + 1]; ++k)
                onFace += (values[faces_.size() + k] - values[i]) * double(weights[k]);
            found.inCells.push_back(values[i]);
            // The length is not a number if any component isn't, and then the cell's own value has
            // to do.
            found.onFaces.push_back(std::isnan(onFace.length()) ? values[i] : onFace);
        }
        return found;
    }

  private:
    const DomainGeometry* mesh_;
    size_t number_;
    std::vector<Face> faces_;
    RowsBehindFaces rows_;
    std::vector<uint32_t> elements_; // behind the faces, and then those that tell how their values go on
};

// What passes the faces of a boundary. Before a wall the flow turns aside, so that what leads there in the cells is
// gone at the faces. What is blown through one is the same in both, however slow it is beside the flow along the wall.
class Passage {
  public:
    // `area` points outwards, so both speeds across the face are positive when the flow leaves.
    // Faces without area or without a velocity in the cell are left out.
    void add(const TripletD& area, const TripletD& inCell, const TripletD& onFace) {
        const double size = area.length();
        if (!(size > 0) || std::isnan(inCell.length()))
            return;
        const double before = inCell.dot(area) / size, there = onFace.dot(area) / size;
        flow_ += there * size;
        amount_ += std::abs(there) * size;
        before_ += before * before * size;
        there_ += there * there * size;
        both_ += before * there * size;
        whole_ += inCell.dot(inCell) * size;
    }
    // False as well when every velocity was zero: then nothing can be told of the boundary.
    bool isKnown() const { return whole_ > 0; }
    bool isOpen() const {
        // The flow at the faces must keep at least about half of what leads there in the cells.
        // Beyond that it must be considerable, 0.02 of the squares being some 14 percent of the
        // speed, or go nearly all one way. Cells with 2 m/s towards a wall and 0.2 at its faces
        // fail: 0.4 is not above 0.5 * 4. A grille with 0.1 in both below a wind of 5 passes, as
        // its flow has one direction.
        constexpr double rounding = 1e-10, goesOn = 0.5, considerable = 0.02, oneWay = 0.8;
        return before_ > rounding * whole_ && both_ > goesOn * before_ &&
               (there_ > considerable * whole_ || std::abs(flow_) > oneWay * amount_);
    }

  private:
    double flow_ = 0, amount_ = 0;
    double before_ = 0, there_ = 0, both_ = 0, whole_ = 0; // squares
};

// What the nodes of a boundary have themselves, by area. Those of a wall stand still, however the flow behind them
// moves, and those of a slow grille let pass what the air above it doesn't show.
class PassageAtNodes {
  public:
    // Expects a unit normal that points outwards. The face counts as still if every node has
    // exactly zero velocity, and as open if all nodes lead the same way by more than 2 percent of
    // their speed. One node at rest is enough to keep it from being open.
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
    bool isOpen() const { return open_ > whole_ / 2; }

  private:
    double whole_ = 0, still_ = 0, open_ = 0;
};

// Whether a field goes on between two domains whose faces lie in one place.
class Meeting {
  public:
    // `own` and `other`: in the cell and on the face.
    void add(double area, const std::pair<TripletD, TripletD>& own, const std::pair<TripletD, TripletD>& other) {
        // Both changes are taken in the same direction across the joint: from the own cell to its
        // face, then from the other face to its cell. A field that runs 1, 2 and on the other side
        // 2, 3 changes by 1 and 1 and doesn't turn. Before and behind a thin wall 3, 1 and 1, 3
        // change by -2 and 2, which gives a turn of 4 against a change of 4.
        const TripletD ownChange = own.second - own.first, otherChange = other.first - other.second;
        if (std::isnan(ownChange.length() + otherChange.length()))
            return;
        jump_ += (other.second - own.second).length() * area;
        change_ += (ownChange.length() + otherChange.length()) * area;
        turn_ += (ownChange - otherChange).length() * area;
        size_ += (own.first.length() + other.first.length()) * area;
    }
    // The change from cell to face sets the scale, as steep fields also leave a larger gap. The
    // rounding term keeps a uniform field, whose change is near zero, from counting as a jump.
    bool jumps() const { return jump_ > 3 * change_ + rounding * size_; }
    bool turns() const { return turn_ > 0.5 * change_ + rounding * size_; } // as on both sides of a thin wall

  private:
    static constexpr double rounding = 1e-5;
    double jump_ = 0, change_ = 0, turn_ = 0, size_ = 0;
};

constexpr double nextTo = 0.5; // of a face's width: no further apart are zones between which streamlines go on

// A way from a face straight out of the flow, to where it meets the flow again.
struct WayOut {
    TripletD from, direction;
    double area; // of the face
    size_t mesh;
    uint32_t element;
    // The largest number stands for nothing met yet, so that any face found is nearer.
    double length = DBL_MAX;
    size_t endMesh = 0;
    uint32_t endElement = 0;
    bool entersFlow = false;
};

// How far it is to a face that lies before all others found so far.
std::optional<double> findLengthTo(const FacePolygon& face, const TripletD& areaVector, const WayOut& way,
                                   double shortest) {
    // Cuts the way with the plane through the face's mean. A face parallel to the way gets the
    // largest length, which the next test rejects, and so does a result that is not a number.
    const double across = way.direction.dot(areaVector);
    const double length = across == 0 ? DBL_MAX : (face.mean() - way.from).dot(areaVector) / across;
    if (!(length > shortest && length < way.length))
        return std::nullopt;
    const TripletD place = way.from + way.direction * length;
    // The place must lie on the inner side of each edge. The area vector follows the order of the
    // corners, so the test holds for faces that look either way; it takes them to be convex.
    for (size_t k = 0; k < face.size(); ++k)
        if ((face[(k + 1) % face.size()] - face[k]).cross(place - face[k]).dot(areaVector) < 0)
            return std::nullopt;
    return length;
}

class UntoldBoundaries {
  public:
    UntoldBoundaries(trovdi::DIUntoldBoundaries& untold, TROVDIImp& results, const std::set<std::string>& domains);
    void settle();

  private:
    // Positions in parts_ and in the faces of that part.
    struct Place { // of a face
        size_t part, face;
    };
    // Both flags gather over the timesteps looked at and are never taken back.
    struct Boundary {
        std::string path, name;
        std::vector<Place> faces{};
        bool isKnown = false, isOpen = false;
    };
    // body: the flow goes on behind something that moves through fluid at rest. nextZone: it goes
    // on at once in another mesh. other: all the rest, such as an opening.
    enum class Behind { other, body, nextZone };

    void addPart(const DomainGeometry& mesh, const std::map<int, size_t>& boundaryOfSet);
    void findPassages(int timestep);
    void addNodes(const Part& part, int timestep, std::vector<PassageAtNodes>& passages);
    void findPartners();
    bool hasPartners(const Boundary& boundary) const;
    bool isJoint(const Boundary& boundary);
    std::vector<WayOut> findWaysOut(const Boundary& boundary) const;
    Behind lookBehind(const Boundary& boundary);
    double findSpeedFarFrom(const WayOut& way);
    const Field* getField(const std::string& name, size_t mesh); // null where it has none
    const std::optional<Part::Values>& getValues(const std::string& name, size_t part);

    trovdi::DIUntoldBoundaries& untold_;
    TROVDIImp& results_;
    std::vector<const DomainGeometry*> meshes_;
    std::vector<Boundary> boundaries_;
    std::vector<Part> parts_;
    std::vector<std::vector<std::optional<Place>>> partners_; // by part and face
    // At the last timestep.
    std::map<std::pair<std::string, size_t>, Field> fields_;                       // by mesh
    std::map<std::pair<std::string, size_t>, std::optional<Part::Values>> values_; // by part
};

UntoldBoundaries::UntoldBoundaries(trovdi::DIUntoldBoundaries& untold, TROVDIImp& results,
                                   const std::set<std::string>& domains)
    : untold_(untold), results_(results) {
    // Ordered by domain and face set, so that addPart gets all boundaries of a mesh in one go.
    std::map<std::string, std::map<int, size_t>> ofDomains; // boundaries by face set
    for (const std::string& path : untold.getUntoldBoundaries()) {
        // The boundary is added after this loop, so the current size is its position. If two
        // boundaries name the same face set, emplace leaves it to the first.
        for (const auto& [domain, faceSets] : results.getBoundaryGeometryInfoMap(false).at(path).faceSets)
            for (const int faceSet : faceSets)
                if (domains.contains(domain))
                    ofDomains[domain].emplace(faceSet, boundaries_.size());
        boundaries_.push_back({path, StringUtilities::pathBaseName(path)});
    }
    for (const std::string& domain : domains)
        if (const DomainGeometry* mesh = DataStorage::instance()->getDomainGeometry(domain)) {
            // Meshes without such boundaries are kept too, since a way out of one mesh may end in
            // any other.
            meshes_.push_back(mesh);
            if (const auto own = ofDomains.find(domain); own != ofDomains.end())
                addPart(*mesh, own->second);
        }
}

void UntoldBoundaries::addPart(const DomainGeometry& mesh, const std::map<int, size_t>& boundaryOfSet) {
    const NumberedElements elements(mesh);
    std::vector<Face> faces;
    std::vector<RowsBehindFaces::Face> ends;
    for (const auto& [faceSet, boundary] : boundaryOfSet) {
        // Face sets are numbered from 1.
        if (mesh.getDIFaceSetVec().at(size_t(faceSet) - 1).kind == trovdi::DIFaceSet::hasInnerFaces)
            continue; // no thin wall, but a plane that the solver only watches
        forFaces(mesh, {faceSet}, [&](const DomainGeometry::ElementFace& face, const auto&) {
            const uint32_t element = elements.numberOf(face.element);
            const FacePolygon polygon(face.element.getFace(face.side), face.element.getVertices(),
                                      mesh.getVertices().data());
            const TripletD area(face.element.getAreaVectorForFace(face.side, mesh.getVertices()));
            // The centre is needed for the way from the cell to its face. Faces without a proper
            // polygon, centre or area are skipped, so later divisions by the area are sound.
            const Triplet& centre = mesh.getElementCenters()[element];
            if (!polygon.isDefined() || centre.isUndefined() || !(area.length() > 0))
                return;
            faces.push_back({boundary, element, face.side, polygon.centreOfArea(), area});
            ends.push_back({element, face.side, Triplet(faces.back().middle - TripletD(centre))});
        });
    }
    if (faces.empty())
        return;
    // The part is added below, so the current size is its position. This has to come before the
    // faces are moved away.
    for (size_t f = 0; f < faces.size(); ++f)
        boundaries_[faces[f].boundary].faces.push_back({parts_.size(), f});
    // The caller has just appended this mesh, so it is the last one.
    parts_.emplace_back(mesh, meshes_.size() - 1, std::move(faces), ends);
}

// Leaves the passages untouched where the velocity is held in elements, is told in the other frame
// alone or can't be read in full. Both answers of PassageAtNodes are then false, and the cells
// decide.
void UntoldBoundaries::addNodes(const Part& part, int timestep, std::vector<PassageAtNodes>& passages) {
    const DomainGeometry& mesh = part.getMesh();
    if (includes(static_cast<VarLocation>(results_.getVariableLocationFlags(velocity)), VarLocation::Element) ||
        !StationaryFrame::findOtherVelocity(velocity, mesh.getName()).empty())
        return;
    const trovdi::DIFieldData read = results_.readVertexVariable(velocity, mesh.getName(), timestep);
    if (read.undefined || read.components != 3 || read.values.size() != mesh.getVertices().size() * 3)
        return;
    const NumberedElements elements(mesh);
    for (const Face& face : part.getFaces()) {
        const Shape element = elements[face.element];
        std::vector<TripletD> velocities;
        for (const LocalNode node : element.getFace(face.side))
            velocities.push_back(valueAt(read.values, size_t(element.getVertex(node)), 3));
        passages[face.boundary].add(face.area.length(), face.area / face.area.length(), velocities);
    }
}

// Runs once for each timestep looked at. The results are joined by "or", so a boundary that is
// open at one of them stays open.
void UntoldBoundaries::findPassages(int timestep) {
    std::vector<Passage> passages(boundaries_.size());
    std::vector<PassageAtNodes> atNodes(boundaries_.size());
    for (const Part& part : parts_) {
        const Field field(velocity, part.getMesh(), results_, timestep);
        if (!field.isKnown())
            continue;
        addNodes(part, timestep, atNodes);
        const Part::Values values = part.find(field);
        for (size_t i = 0; i < part.getFaces().size(); ++i)
            passages[part.getFaces()[i].boundary].add(part.getFaces()[i].area, values.inCells[i], values.onFaces[i]);
    }
    // Means of cells stand still nowhere, and tell nothing of the boundary itself.
    bool areOwn = false;
    // One boundary with flow behind it whose nodes stand still shows that the nodes carry the
    // boundary's own values.
    for (size_t b = 0; b < boundaries_.size(); ++b)
        areOwn |= passages[b].isKnown() && atNodes[b].isStill();
    for (size_t b = 0; b < boundaries_.size(); ++b) {
        boundaries_[b].isKnown |= passages[b].isKnown();
        // Nodes that lead through count if such a boundary was found. The cells count unless the
        // nodes stand still, which rules out flow whatever the cells show.
        boundaries_[b].isOpen |= (areOwn && atNodes[b].isOpen()) || (!atNodes[b].isStill() && passages[b].isOpen());
    }
}

// A field that turned out unknown stays in the map as well, so it isn't read again. The pointer
// remains valid while further fields are added.
const Field* UntoldBoundaries::getField(const std::string& name, size_t mesh) {
    const auto [field, isNew] =
        fields_.try_emplace({name, mesh}, name, *meshes_[mesh], results_, results_.getTimestepOfFinalState());
    return field->second.isKnown() ? &field->second : nullptr;
}

const std::optional<Part::Values>& UntoldBoundaries::getValues(const std::string& name, size_t part) {
    // An entry without a value records that the mesh lacks the variable.
    const auto [values, isNew] = values_.try_emplace({name, part});
    if (isNew)
        if (const Field* field = getField(name, parts_[part].getNumber()))
            values->second = parts_[part].find(*field);
    return values->second;
}

// Two faces of different parts are partners when their middles get the same number within the
// tolerance. isJoint and hasPartners rely on this having run.
void UntoldBoundaries::findPartners() {
    constexpr float rounding = 4; // a middle is worked out from corners that were rounded
    Extents whole;
    for (const Part& part : parts_)
        whole.add(part.getMesh().getExtents());
    PointNumbers points(rounding * PointNumbers::toleranceIn(whole));
    std::vector<std::optional<Place>> first;
    for (size_t p = 0; p < parts_.size(); ++p) {
        // The list gets its full length even with a single part, where the search is left out,
        // because other methods index it.
        partners_.emplace_back(parts_[p].getFaces().size());
        for (size_t f = 0; f < parts_[p].getFaces().size() && parts_.size() > 1; ++f) {
            const uint32_t point = points.number(Triplet(parts_[p].getFaces()[f].middle));
            // A number equal to the count so far is a new point, which keeps `first` in step with
            // the numbering.
            if (point == first.size()) {
                first.emplace_back(Place{p, f});
            } else if (first[point]->part != p) {
                // Entered on both sides, so that either boundary finds the other. Faces of one
                // part at the same place are not paired.
                partners_[p][f] = first[point];
                partners_[first[point]->part][first[point]->face] = Place{p, f};
            }
        }
    }
}

constexpr double nearlyAll = 0.9; // of the area: where a boundary ends, something else may touch it

// Goes by area rather than by the number of faces: of an area of 10 more than 9 must be shared. A
// boundary without faces has no partners.
bool UntoldBoundaries::hasPartners(const Boundary& boundary) const {
    double whole = 0, shared = 0;
    for (const auto& [part, face] : boundary.faces) {
        const double area = parts_[part].getFaces()[face].area.length();
        whole += area;
        shared += partners_[part][face] ? area : 0;
    }
    return shared > nearlyAll * whole;
}

// A joint needs partners nearly everywhere and fields that go on across them. The velocity has to
// be known on both sides; pressure or temperature may be absent if both sides lack it, and then
// that check has no say.
bool UntoldBoundaries::isJoint(const Boundary& boundary) {
    if (!hasPartners(boundary))
        return false;
    // A turn in the values speaks for a thin wall, but only where neither an observed flow nor the
    // name already excludes one.
    const bool mayBeWall = !boundary.isOpen && !trovdi::namesNoWall(boundary.name);
    for (const std::string& name : {velocity, std::string("Pressure"), std::string("Temperature")}) {
        Meeting meeting;
        for (const auto& [part, face] : boundary.faces) {
            const std::optional<Place>& other = partners_[part][face];
            if (!other)
                continue;
            // Kept in values_, so asking again for each face costs a lookup rather than a reading.
            const std::optional<Part::Values>&own = getValues(name, part), &beyond = getValues(name, other->part);
            if (own && beyond)
                meeting.add(parts_[part].getFaces()[face].area.length(), {own->inCells[face], own->onFaces[face]},
                            {beyond->inCells[other->face], beyond->onFaces[other->face]});
            else if (name == velocity || own || beyond)
                return false; // a solid
        }
        if (meeting.jumps() || (mayBeWall && meeting.turns()))
            return false;
    }
    return true;
}

// From some of its faces.
std::vector<WayOut> UntoldBoundaries::findWaysOut(const Boundary& boundary) const {
    constexpr size_t samples = 32;
    constexpr double rounding = 1e-4;
    std::vector<WayOut> ways;
    // Takes at most 32 faces, spread evenly: 100 faces give a step of 100 / 32 + 1 = 4 and so 25
    // ways.
    for (size_t i = 0; i < boundary.faces.size(); i += boundary.faces.size() / samples + 1) {
        const auto& [part, number] = boundary.faces[i];
        const Face& face = parts_[part].getFaces()[number];
        const double area = face.area.length();
        ways.push_back({face.middle, face.area / area, area, parts_[part].getNumber(), face.element});
    }
    std::mutex mutex;
    for (size_t m = 0; m < meshes_.size(); ++m) {
        const DomainGeometry& mesh = *meshes_[m];
        const NumberedElements elements(mesh);
        for (const trovdi::DIFaceSet& set : mesh.getDIFaceSetVec()) {
            // Each worker starts from a copy of the nearest hits so far, which spares it faces
            // further away and lets it work without the lock.
            const std::vector<WayOut> before = ways;
            parallelFor(size_t(set.count), 1 << 10, [&](size_t begin, size_t end) {
                std::vector<WayOut> own = before;
                for (size_t i = begin; i < end; ++i) {
                    const auto [element, side] = mesh.getFace(set, i);
                    if (!element)
                        continue;
                    const FacePolygon face(element.getFace(side), element.getVertices(), mesh.getVertices().data());
                    const TripletD areaVector = face.areaVector();
                    for (WayOut& way : own) {
                        // The faces of two zones that slide along each other may overlap a little.
                        const double shortest = (way.mesh == m ? rounding : -nextTo) * std::sqrt(way.area);
                        // For a face of area 4, whose width counts as 2, hits in its own mesh must
                        // be more than 0.0002 away, which leaves out the face itself. In other
                        // meshes they may lie up to 1 behind it.
                        const std::optional<double> length = findLengthTo(face, areaVector, way, shortest);
                        if (!length)
                            continue;
                        way.length = *length;
                        way.endMesh = m;
                        way.endElement = elements.numberOf(element);
                        // The area vector points out of the element, so a way against it leads
                        // into the flow. A way that leaves an element there hasn't come from
                        // outside.
                        way.entersFlow =
                            way.direction.dot(TripletD(element.getAreaVectorForFace(side, mesh.getVertices()))) < 0;
                    }
                }
                // Another worker may have found something nearer meanwhile, so the lengths are
                // compared again under the lock.
                const std::lock_guard guard(mutex);
                for (size_t w = 0; w < ways.size(); ++w)
                    if (own[w].length < ways[w].length)
                        ways[w] = own[w];
            });
        }
    }
    return ways;
}

// The mean of the fluid's velocity along the way, in the half of the mesh that is further away.
double UntoldBoundaries::findSpeedFarFrom(const WayOut& way) {
    // Needs a way whose mesh has a known velocity, which holds for those that lookBehind picks.
    const TripletYOLVector& centres = meshes_[way.mesh]->getElementCenters();
    const auto distanceOf = [&](size_t element) {
        // Distance 0 keeps elements without a centre out of the further half.
        return centres[element].isUndefined() ? 0 : (TripletD(centres[element]) - way.from).length();
    };
    double furthest = 0;
    for (size_t i = 0; i < centres.size(); ++i)
        furthest = std::max(furthest, distanceOf(i));
    std::vector<uint32_t> far;
    for (size_t i = 0; i < centres.size(); ++i)
        if (distanceOf(i) > furthest / 2)
            far.push_back(uint32_t(i));
    double sum = 0;
    size_t known = 0;
    for (const TripletD& value : getField(velocity, way.mesh)->at(far))
        if (!std::isnan(value.length())) {
            sum += value.dot(way.direction);
            ++known;
        }
    // Where no far element has a value the fluid counts as at rest.
    return known > 0 ? sum / double(known) : 0;
}

// A body that moves through a fluid at rest pushes the flow before it, and as much follows behind. An opening has
// something else there: no flow, or that of another passage. Through a radiator that is cut out of the mesh as much
// flows, too, but in a fluid that moves far away from it as well.
UntoldBoundaries::Behind UntoldBoundaries::lookBehind(const Boundary& boundary) {
    constexpr double alike = 0.5, atRest = 0.5;
    double whole = 0, inNextZone = 0, behind = 0, difference = 0; // by what flows towards the faces
    const WayOut* fastest = nullptr;
    double most = 0;
    const std::vector<WayOut> ways = findWaysOut(boundary);
    for (const WayOut& way : ways) {
        const Field *const before = getField(velocity, way.mesh), *const after = way.entersFlow
                                                                                     ? getField(velocity, way.endMesh)
                                                                                     : nullptr;
        // Speed out of the mesh in the cell before the face. Ways without a known velocity weigh
        // nothing.
        const double speed = before ? before->at({way.element})[0].dot(way.direction) : 0,
                     flow = std::isnan(speed) ? 0 : std::abs(speed) * way.area;
        whole += flow;
        if (flow == 0 || !after)
            continue;
        // Less than half a face width to another mesh counts as the next zone. This must be sorted
        // out before the flow is added to what goes on behind a body.
        if (way.endMesh != way.mesh && way.length < nextTo * std::sqrt(way.area)) {
            inNextZone += flow;
            continue;
        }
        behind += flow;
        if (std::abs(speed) > most) {
            most = std::abs(speed);
            fastest = &way;
        }
        // An unknown velocity at the far end makes the sum not a number. The comparison below then
        // fails, and the answer is `other`.
        difference += std::abs(speed - after->at({way.endElement})[0].dot(way.direction)) * way.area;
    }
    if (inNextZone > nearlyAll * whole)
        return Behind::nextZone;
    // Nearly all the flow must meet fluid again, and its speed may differ there by less than half
    // on average. Without any flow both sides are 0 and this is false.
    const bool goesOn = behind > nearlyAll * whole && difference < alike * behind;
    // The walk through the whole mesh comes last, when the rest already speaks for a body. With 10
    // m/s at the fastest way, 1 m/s far away means a body, while 10 m/s there means a stream that
    // passes through.
    return goesOn && fastest && std::abs(findSpeedFarFrom(*fastest)) < atRest * most ? Behind::body : Behind::other;
}

void UntoldBoundaries::settle() {
    if (parts_.empty())
        return;
    // A valve may be shut in the end.
    std::vector<int> timesteps;
    for (const auto& [timestep, info] : results_.getTransientInfoMap())
        timesteps.push_back(timestep);
    constexpr size_t looks = 4;
    std::set<int> looked;
    // Rounds up to the end of each quarter: of 10 timesteps those at positions 2, 4, 7 and 9 are
    // taken. The last is always among them, and the set drops repeats when there are fewer than
    // four.
    for (size_t i = 1; i <= looks && !timesteps.empty(); ++i)
        looked.insert(timesteps[(timesteps.size() * i + looks - 1) / looks - 1]);
    for (const int timestep : looked)
        findPassages(timestep);
    findPartners();
    Names moving, openings, apart;
    for (const Boundary& boundary : boundaries_) {
        // Without a known flow the boundary stays untold.
        if (!boundary.isKnown)
            continue;
        const std::string& name = boundary.name;
        std::string type;
        // Asked first, since a joint may look open or closed from one side.
        if (isJoint(boundary)) {
            type = "INTERFACE";
        } else if (trovdi::namesSymmetry(name)) {
            type = boundary.isOpen ? "" : "SYMMETRY";
        } else if (!boundary.isOpen) {
            // Nothing passes, but a name that speaks against a wall or for an opening outweighs
            // that, and the type stays empty.
            type = trovdi::namesNoWall(name) || trovdi::namesOpening(name) ? "" : "WALL";
        } else if (!trovdi::namesOpening(name) && !hasPartners(boundary)) {
            // The costly search runs only for open boundaries whose name doesn't explain the flow
            // and which have no partners.
            const Behind behind = lookBehind(boundary);
            type = behind == Behind::body && !trovdi::namesNoWall(name) ? "WALL" : "";
            // Sorts the names for the messages below. A name that excludes a wall needs no
            // message, except where the flow goes on in the next zone.
            if (behind == Behind::nextZone)
                apart.push_back(name);
            else if (!trovdi::namesNoWall(name))
                (behind == Behind::body ? moving : openings).push_back(name);
        }
        // Told for every boundary with a known flow, also when the type is empty.
        untold_.tellBoundaryType(boundary.path, type);
    }
    const auto list = [](const Names& names) { return "'" + StringUtilities::vectorToString(names, "', '") + "'"; };
    if (!moving.empty())
        warn(UserMsg("The results don't tell the type of %1. The flow leads there and goes on behind the same body, so "
                     "this counts as a wall that moves, and nothing passes it. Give openings a type in the file.")
                 .arg(list(moving)));
    if (!openings.empty())
        warn(UserMsg("The results don't tell the type of %1. The flow leads there, so this counts as an opening. Give "
                     "walls a type in the file.")
                 .arg(list(openings)));
    if (!apart.empty())
        warn(UserMsg("The flow goes on in another zone behind %1, and the faces there don't match. All values end on "
                     "both sides, and isosurfaces gape: list a joint for both zones in the file.")
                 .arg(list(apart)));
}

} // namespace

// Results that can't have untold boundaries, or have none, are left as they are. Otherwise the
// object lives for this one call, and what it read is dropped afterwards.
void settleUntoldBoundaries(TROVDIImp& results, const std::set<std::string>& domains) {
    auto* const untold = dynamic_cast<trovdi::DIUntoldBoundaries*>(&results);
    if (untold && !untold->getUntoldBoundaries().empty())
        UntoldBoundaries(*untold, results, domains).settle();
}

} // namespace yol
