/*
 * Judges pairs of meshes by how the values on both sides of their joint meet. The contacts of
 * their faces, found once at construction, are the base: the questions sum over them rather than
 * judge single elements. Values are compared in the middles of the elements, or continued to the
 * joint by slopes, or along rows and layers of elements where the slopes themselves count. What is
 * read or derived is kept by the number of the mesh, its position in meshes_. So questions may
 * come in any order, but not from several threads at once, as they fill these caches.
 */
#include "Corvane/src/sides/SidesOfJoints.h"

#include "Corvane/src/sides/ConductionToWall.h"
#include "Corvane/src/sides/ElementRows.h"
#include "Corvane/src/sides/FluidSteps.h"
#include "Corvane/src/sides/Resistance.h"
#include "Corvane/src/sides/SharedNodes.h"
#include "Corvane/src/store/readInElements.h"
#include "Corvane/src/store/StationaryFrame.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Utilities/parallelFor.h"

#include <cfloat>
#include <set>

namespace yol {

namespace {

using Contact = JointFaces::Contact;
using Sample = SidesOfJoints::Sample;

const std::string density = "Density", temperature = "Temperature", velocity = "Velocity";

// How far something jumps in the joint, beside how much there is of it.
struct Jump {
    // The jump keeps its sign, so that steps up and down along a joint cancel, while size takes
    // the mean amount of both sides. The change is set by the callers, which add it up in
    // different ways.
    double jump = 0, size = 0, change = 0;

    void add(double own, double other, double weight = 1) {
        jump += (other - own) * weight;
        size += (std::abs(own) + std::abs(other)) / 2 * weight;
    }
    // The rest is what the elements can't resolve.
    bool isConsiderable(double least, double ofChange) const {
        // Strictly more, so an empty joint or one with zeros on both sides is no jump.
        return std::abs(jump) > std::max(least * size, ofChange * change);
    }
};

// Weighs by area, and takes the greater of both rises to the joint without its sign. With 1.00 and
// 1.05 on an area of 1, the jump of 0.05 exceeds 0.02 * 1.025. Rises of 0.01 leave it
// considerable, as 4 * 0.01 is less; rises of 0.02 ask for more than 0.08.
bool scalarJumps(const std::vector<Sample>& samples) {
    constexpr double least = 0.02, ofChange = 4;
    Jump sum;
    for (const Sample& sample : samples) {
        const double area = sample.area.length();
        sum.add(sample.own.x(), sample.other.x(), area);
        sum.change += std::max(std::abs(sample.ownRise), std::abs(sample.otherRise)) * area;
    }
    return sum.isConsiderable(least, ofChange);
}

// How far a scalar rises from the middles of a mesh's elements to those of the other's, and how much of that it does
// before it reaches the joint: as shares of its size.
struct Rise {
    double whole = 0, within = 0;

    explicit Rise(const std::vector<Sample>& atJoint) {
        double own = 0, other = 0, size = 0;
        for (const Sample& sample : atJoint) {
            // Taking the rises off again leads back from the joint to the middles of both
            // elements.
            const double area = sample.area.length(), start = sample.own.x() - sample.ownRise,
                         end = sample.other.x() - sample.otherRise;
            whole += (end - start) * area;
            own += sample.ownRise * area;
            // The other's rise runs towards the joint as well, against the way from own to other,
            // so it counts with the opposite sign.
            other -= sample.otherRise * area;
            size += (std::abs(start) + std::abs(end)) / 2 * area;
        }
        const double forward = whole < 0 ? -1 : 1; // what leads away from the other's value doesn't count
        // Middles of 1 and 2 with 1.1 and 1.7 at the joint give 0.1 + 0.3 within a whole of 1, so
        // a share of 0.4. DBL_MIN keeps an empty joint at 0 instead of dividing by 0.
        within = (std::max(forward * own, 0.) + std::max(forward * other, 0.)) / std::max(size, DBL_MIN);
        whole /= std::max(size, DBL_MIN);
    }
    double findShareWithin() const { return whole == 0 ? 0 : within / std::abs(whole); }
};

// Whether a vector doesn't only run along the joint.
bool passes(const std::vector<Sample>& samples) {
    // Signs are dropped, so that what enters and what leaves add up. With 5 %, a flow that meets
    // the joint at less than about 3 degrees only runs along it.
    constexpr double least = 0.05;
    double through = 0, all = 0;
    for (const Sample& sample : samples)
        for (const TripletD& value : {sample.own, sample.other}) {
            through += std::abs(value.dot(sample.area));
            all += value.length() * sample.area.length();
        }
    return through > least * all;
}

// By all that passes the joint: in prisms and tetrahedra the elements on one side stand a little beside those on the
// other, which differ by more than the jump where the velocity changes along the joint.
bool vectorJumps(const std::vector<Sample>& samples) {
    constexpr double least = 0.05, ofChange = 2;
    Jump sum;
    double ownRise = 0, otherRise = 0;
    for (const Sample& sample : samples) {
        // The sign turns each sample so that its flow counts forward; otherwise a joint that is
        // passed in both directions would lose its jump in the sum. The area is already in these
        // products, so add gets no weight.
        const double own = sample.own.dot(sample.area), other = sample.other.dot(sample.area),
                     forward = own + other < 0 ? -1 : 1;
        sum.add(forward * own, forward * other);
        ownRise += forward * sample.ownRise;
        otherRise += forward * sample.otherRise;
    }
    // The rises are summed with their signs before the greater is taken, unlike in scalarJumps:
    // what goes up and down from element to element cancels here.
    sum.change = std::max(std::abs(ownRise), std::abs(otherRise));
    return passes(samples) && sum.isConsiderable(least, ofChange);
}

// Fits other = factor * own by least squares, with products / ownSquares as the factor, and asks
// whether the squares left are at most 0.16 of those of the plain differences. Passages of 1 and 2
// against 1.5 and 3 leave nothing with the factor 1.5. Those of 1 and 1 against 1.5 and 0.5 leave
// 0.5, as much as the differences have, and fail.
bool areApartByOneFactor(const std::vector<Sample>& samples) {
    constexpr double even = 0.4; // what one factor for all leaves of the differences
    double ownSquares = 0, otherSquares = 0, products = 0;
    for (const Sample& sample : samples) {
        const double own = sample.own.dot(sample.area), other = sample.other.dot(sample.area);
        ownSquares += own * own;
        otherSquares += other * other;
        products += own * other;
    }
    const double left = otherSquares - products * products / std::max(ownSquares, DBL_MIN);
    return left <= even * even * (ownSquares + otherSquares - 2 * products);
}

// How a scalar changes towards a face.
struct SlopeAtFace {
    double slope = 0, bend = 0;   // the latter: what it changes by from between the first two elements of the row
    double value = 0, change = 0; // there, and from the middle of the first one
};

// Lays a parabola through the middles of the first three elements in the row behind a face, and
// gives its slope and value at the face, on the way towards it. Empty where the row ends earlier,
// a value is missing or the middles don't lie deeper one after the other.
std::optional<SlopeAtFace> findSlopeAt(EndOfRow end, const TripletD& place, const ElementValues& values,
                                       const ElementsAround& around, const TripletYOLVector& vertices) {
    const FacePolygon face(end.element, end.side, vertices);
    const TripletD normal = face.normal().value_or(TripletD());
    std::array<double, 3> depths{}, inRow{};
    for (size_t i = 0; i < inRow.size(); ++i) {
        if (i > 0)
            end = findNextInRow(end, around);
        if (!end.element || !values.has(end.element))
            return std::nullopt;
        depths[i] = std::abs(wayToCentre(end.element, vertices, place).dot(normal));
        inRow[i] = values[end.element].x();
    }
    // Keeps the divisors below positive. A face without a normal ends here too, as all its depths
    // are 0.
    if (!(depths[0] < depths[1] && depths[1] < depths[2]))
        return std::nullopt;
    // Each difference is the slope halfway between two middles, and bend carries the first one on
    // from there to the face. Depths of 0.5, 1.5 and 2.5 with values of 6.25, 2.25 and 0.25 give 4
    // and 2, a bend of 2 * 2 / 2 = 2, and so a slope of 6 at the face.
    const double first = (inRow[0] - inRow[1]) / (depths[1] - depths[0]),
                 second = (inRow[1] - inRow[2]) / (depths[2] - depths[1]),
                 bend = (first - second) * (depths[0] + depths[1]) / (depths[2] - depths[0]);
    // The mean slope between the first middle and the face, times the depth: 0.5 * (4 + 1.5 * 2 /
    // 2) = 2.75 in that example, so 9 at the face.
    const double change = depths[0] * (first + depths[1] * bend / (depths[0] + depths[1]));
    return SlopeAtFace{first + bend, bend, inRow[0] + change, change};
}

} // namespace

SidesOfJoints::SidesOfJoints(const std::vector<const DomainGeometry*>& meshes, TROVDIImp& results)
    : meshes_(meshes), results_(results),
      faces_(
          JointFaces::find(meshes, SharedNodes::find(meshes, results, density, SharedNodes::Common::places), results)) {
    // In the order of meshes, so that one number serves meshes_, elements_ and the contacts.
    for (const DomainGeometry* mesh : meshes)
        elements_.emplace_back(*mesh);
}

// Each pair comes once, sorted and with the greater number first, however many contacts it has.
// The comparison also leaves out contacts of a mesh with itself.
std::vector<std::pair<uint32_t, uint32_t>> SidesOfJoints::listTouching() const {
    std::set<std::pair<uint32_t, uint32_t>> touching;
    for (uint32_t mesh = 0; mesh < meshes_.size(); ++mesh)
        for (const Contact& contact : faces_->getContacts(mesh))
            if (contact.otherMesh < mesh)
                touching.emplace(mesh, contact.otherMesh);
    return {touching.begin(), touching.end()};
}

// Whether the two share less than a tenth of the faces that each has between solids, seen from
// both: 9 of 100 are few, 10 are not. The table is made at the first call for all meshes. A mesh
// without any such faces gives 0 < 0, so false.
bool SidesOfJoints::touchHardly(uint32_t mesh, uint32_t otherMesh) {
    constexpr size_t few = 10; // one in so many
    if (facesBetweenSolids_.empty()) {
        std::vector<char> areSolids;
        for (const DomainGeometry* each : meshes_)
            areSolids.push_back(results_.mayBeSolid(each->getName()));
        facesBetweenSolids_.resize(meshes_.size());
        for (uint32_t i = 0; i < meshes_.size(); ++i)
            for (const Contact& contact : faces_->getContacts(i))
                if (areSolids[i] && areSolids[contact.otherMesh])
                    ++facesBetweenSolids_[i][contact.otherMesh];
    }
    const auto isFew = [&](uint32_t one, uint32_t other) {
        size_t all = 0;
        for (const auto& [each, count] : facesBetweenSolids_[one])
            all += count;
        return few * facesBetweenSolids_[one][other] < all;
    };
    return isFew(mesh, otherMesh) && isFew(otherMesh, mesh);
}

bool SidesOfJoints::areTornApart(uint32_t mesh, uint32_t otherMesh) const {
    return faces_->areCutAlongCells(std::array{std::pair(mesh, otherMesh)});
}

// Reads a variable once per mesh. A failure is kept as well, as an entry without a variable, which
// callers have to test. They hold the reference while they read for another mesh, so values_ must
// not move its entries when it grows.
SidesOfJoints::Values& SidesOfJoints::read(const std::string& variable, uint32_t mesh) {
    const auto [values, isNew] = values_.try_emplace({variable, mesh});
    if (isNew) {
        const std::string other = // in any frame: a row doesn't turn through its joint
            variable == velocity ? StationaryFrame::findOtherVelocity(variable, meshes_[mesh]->getName()) : "";
        values->second.variable = readInElements(other.empty() ? variable : other, *meshes_[mesh], results_);
        if (!values->second.variable && variable == velocity)
            values->second.variable = readMeanOfPhases(velocity, *meshes_[mesh], results_);
    }
    return values->second;
}

// Looks before it marks any nodes, as try_emplace alone would need them at each call.
const SlopesBesideNodes& SidesOfJoints::findBeside(uint32_t mesh) {
    if (const auto known = beside_.find(mesh); known != beside_.end())
        return known->second;
    const std::vector<char> nodes = JointFaces::markNodes(*meshes_[mesh], faces_->getContacts(mesh));
    return beside_.try_emplace(mesh, *meshes_[mesh], nodes).first->second;
}

// Around all nodes of the first two elements from each joint: there the third one is found.
const ElementsAround& SidesOfJoints::findRows(uint32_t mesh) {
    const auto [rows, isNew] = rows_.try_emplace(mesh);
    if (isNew) {
        const std::vector<char> atJoint = JointFaces::markNodes(*meshes_[mesh], faces_->getContacts(mesh));
        rows->second = ElementsAround(*meshes_[mesh], addNeighbours(*meshes_[mesh], atJoint, 2));
    }
    return rows->second;
}

// One list for a scalar and three for a vector, by component, made at first use. The lists follow
// what findPosition gives, not the numbers of the elements. The variable must not be null.
const std::vector<std::vector<Triplet>>& SidesOfJoints::findSlopesBeside(Values& values, uint32_t mesh) {
    if (values.slopes.empty()) {
        const SlopesBesideNodes& beside = findBeside(mesh);
        if (const auto* vector = dynamic_cast<const VectorVariable*>(values.variable.get()))
            for (int c = 0; c < 3; ++c)
                values.slopes.push_back(beside.find(ScalarVariable(*vector, c)));
        else
            values.slopes.push_back(beside.find(*values.variable));
    }
    return values.slopes;
}

// What the slope in an element adds on the way from its middle to the place, by component; for a
// scalar in the first one alone. wayToCentre leads the other way, hence the -1.
TripletD SidesOfJoints::findChange(Values& values, uint32_t mesh, const Shape& element, uint32_t number,
                                   const Triplet& place) {
    const auto& slopes = findSlopesBeside(values, mesh);
    const size_t position = findBeside(mesh).findPosition(number);
    const TripletD way = wayToCentre(element, meshes_[mesh]->getVertices(), TripletD(place)) * -1;
    TripletD change;
    for (size_t c = 0; c < slopes.size(); ++c)
        change[c] = TripletD(slopes[c][position]).dot(way);
    return change;
}

// Makes a sample for each contact of the pair that has values on both sides, in the order of the
// contacts. goOn may still alter it, or drop it by returning false. Empty where a mesh lacks the
// variable.
template <class F>
std::vector<SidesOfJoints::Sample> SidesOfJoints::find(const std::string& variable, uint32_t mesh, uint32_t otherMesh,
                                                       F goOn) {
    Values &own = read(variable, mesh), &other = read(variable, otherMesh);
    std::vector<Sample> samples;
    if (!own.variable || !other.variable)
        return samples;
    const ElementValues ownValues(*own.variable, *meshes_[mesh]), otherValues(*other.variable, *meshes_[otherMesh]);
    for (const Contact& contact : faces_->getContacts(mesh)) {
        const Shape element = elements_[mesh][contact.element];
        if (contact.otherMesh != otherMesh || !ownValues.has(element))
            continue;
        const Shape otherElement = elements_[otherMesh][contact.otherElement];
        if (!otherValues.has(otherElement))
            continue;
        const FacePolygon face(element, contact.side, meshes_[mesh]->getVertices());
        // The part gives each contact its share of the face, so that a face with several contacts
        // isn't counted in full for each.
        Sample sample{face.areaVector() * double(contact.part), TripletD(ownValues[element]),
                      TripletD(otherValues[otherElement])};
        // Where the other mesh meets this one only after a move, its vectors have to turn with it;
        // a scalar stays as it is.
        if (contact.moved != 0 && other.variable->isVector())
            sample.other = TripletD(
                faces_->getPassages().getMove(otherMesh, contact.moved).transformDirection(otherValues[otherElement]));
        if (goOn(sample, contact, element, otherElement))
            samples.push_back(sample);
    }
    return samples;
}

// Keeps contacts with a move, which goOnToJoint leaves out, and sets no rises: scalarJumps and
// vectorJumps then go by the least share alone.
std::vector<SidesOfJoints::Sample> SidesOfJoints::findInMiddles(const std::string& variable, uint32_t mesh,
                                                                uint32_t otherMesh) {
    return find(variable, mesh, otherMesh, [](const auto&...) { return true; });
}

// Empty results are kept as well. The key has a direction: asking with the meshes swapped makes
// another entry, with own and other exchanged.
const std::vector<SidesOfJoints::Sample>& SidesOfJoints::findAtJoint(const std::string& variable, uint32_t mesh,
                                                                     uint32_t otherMesh) {
    const auto [samples, isNew] = atJoints_.try_emplace({variable, mesh, otherMesh});
    if (isNew)
        samples->second = goOnToJoint(variable, mesh, otherMesh);
    return samples->second;
}

// As far as one side tells how fast it changes: a single layer of elements doesn't.
std::vector<SidesOfJoints::Sample> SidesOfJoints::goOnToJoint(const std::string& variable, uint32_t mesh,
                                                              uint32_t otherMesh) {
    Values &own = read(variable, mesh), &other = read(variable, otherMesh);
    // One place serves both elements, so contacts with a move are out. Otherwise it is enough that
    // one side has elements behind the first.
    const auto isKnown = [&](const Contact& contact) {
        return contact.moved == 0 && (findBeside(mesh).hasOthersBehind(contact.element, contact.side) ||
                                      findBeside(otherMesh).hasOthersBehind(contact.otherElement, contact.otherSide));
    };
    const auto goOn = [&](Sample& sample, const Contact& contact, const Shape& element, const Shape& otherElement) {
        if (!isKnown(contact))
            return false;
        const TripletD change = findChange(own, mesh, element, contact.element, contact.place),
                       otherChange = findChange(other, otherMesh, otherElement, contact.otherElement, contact.place);
        // For a vector the change in what passes the area counts, since vectorJumps sums passages.
        // A scalar has its change in x, and scalarJumps multiplies it by the area itself.
        const auto measure = [&](const TripletD& each) {
            return own.variable->isVector() ? each.dot(sample.area) : each.x();
        };
        sample.ownRise = measure(change);
        sample.otherRise = measure(otherChange);
        // In any direction, not only through the joint: leaps and isAtRest measure against this.
        sample.change = change.length() + otherChange.length();
        sample.own += change;
        sample.other += otherChange;
        return true;
    };
    return find(variable, mesh, otherMesh, goOn);
}

// Tests from middle to middle first, which needs no slopes, then at the joint, where a steep but
// continuous course shows no step any more. A vector must also differ by about one factor all
// along. Without samples at the joint, as between single layers, the answer is no.
bool SidesOfJoints::jumps(const std::string& variable, uint32_t mesh, uint32_t otherMesh) {
    const Values& values = read(variable, mesh);
    const bool isVector = values.variable && values.variable->isVector();
    const auto isJump = isVector ? vectorJumps : scalarJumps;
    if (!isJump(findInMiddles(variable, mesh, otherMesh)))
        return false;
    const std::vector<Sample>& atJoint = findAtJoint(variable, mesh, otherMesh);
    return isJump(atJoint) && (!isVector || areApartByOneFactor(atJoint));
}

// Unlike jumps, this adds up the lengths of the differences, so opposite ones don't cancel, and
// compares them with the changes on the way to the joint. Where no sample could be continued, it
// is a leap if both meshes have the variable.
bool SidesOfJoints::leaps(const std::string& variable, uint32_t mesh, uint32_t otherMesh) {
    constexpr double rounding = 1e-6;
    const std::vector<Sample>& atJoint = findAtJoint(variable, mesh, otherMesh);
    if (atJoint.empty())
        return read(variable, mesh).variable && read(variable, otherMesh).variable;
    double leap = 0, change = 0, size = 0;
    for (const Sample& sample : atJoint) {
        const double area = sample.area.length();
        leap += (sample.other - sample.own).length() * area;
        change += sample.change * area;
        size += (sample.own.length() + sample.other.length()) * area;
    }
    // Rounding decides where a field is even and nothing changes: 300 against 300.0001 on an area
    // of 1 leaps by 0.0001, which is less than 1e-6 * 600.
    return leap > std::max(change, rounding * size);
}

// Both slopes are taken towards the joint, each from its own side, so a scalar that goes on evenly
// has own = -other. Only contacts with rows of three elements on both sides and without a move
// count.
std::vector<SidesOfJoints::Slopes> SidesOfJoints::findSlopes(const std::string& variable, uint32_t mesh,
                                                             uint32_t otherMesh) {
    std::vector<Slopes> slopes;
    if (!read(variable, mesh).variable || !read(variable, otherMesh).variable)
        return slopes;
    const auto slopesIn = [&](uint32_t one) {
        // The lambda holds the values itself but the rows by reference, and findRows runs again
        // for the other mesh: rows_ must not move its entries when it grows.
        return [&, one, values = ElementValues(*read(variable, one).variable, *meshes_[one]),
                &rows = findRows(one)](uint32_t element, int side, const Triplet& place) {
            return findSlopeAt({elements_[one][element], element, side}, TripletD(place), values, rows,
                               meshes_[one]->getVertices());
        };
    };
    const auto findOwn = slopesIn(mesh), findOther = slopesIn(otherMesh);
    for (const Contact& contact : faces_->getContacts(mesh)) {
        if (contact.otherMesh != otherMesh || contact.moved != 0)
            continue;
        const auto own = findOwn(contact.element, contact.side, contact.place),
                   other = findOther(contact.otherElement, contact.otherSide, contact.place);
        if (!own || !other)
            continue;
        const Shape element = elements_[mesh][contact.element];
        const Triplet area = element.getAreaVectorForFace(contact.side, meshes_[mesh]->getVertices());
        slopes.push_back({double(area.length() * contact.part), own->slope, other->slope,
                          own->bend * own->bend + other->bend * other->bend, other->value - own->value,
                          std::abs(own->change) + std::abs(other->change)});
    }
    return slopes;
}

// Another material turns all slopes by one factor, and a heater by as much everywhere. Where a solver has cut one body
// along the sides of its cells, the elements behind a corner of that cut tell other slopes than those beside it, up and
// down along the joint: only what a straight line through all turns tells counts.
static double findTurnOf(const std::vector<SidesOfJoints::Slopes>& all) {
    constexpr double considerable = 0.15;
    double size = 0, bends = 0; // squares
    double passing = 0, turn = 0, squares = 0, products = 0;
    for (const SidesOfJoints::Slopes& slopes : all) {
        // As both slopes lead to the joint, their difference tells what passes, and their sum,
        // here named own, how far the slope turns.
        const double through = slopes.own - slopes.other, own = slopes.own + slopes.other;
        size += slopes.own * slopes.own + slopes.other * slopes.other;
        bends += slopes.bends;
        passing += through;
        turn += own;
        squares += through * through;
        products += through * own;
    }
    // This divides, so the list must not be empty; turnsAtRest and findTurn make sure of that
    // before they call.
    const auto count = double(all.size());
    // A regression of the turns on what passes: told has the squares that the mean and the line
    // explain, without the scatter about them. Where the same passes everywhere, spread is 0 and
    // the mean is all. Slopes of 2 and -1 at two places turn by 1 each: told is 2 and size 10, so
    // the result is the root of 0.2, about 0.45.
    const double spread = squares - passing * passing / count, common = products - passing * turn / count,
                 told = turn * turn / count + (spread > 0 ? common * common / spread : 0);
    return told > std::max(considerable * considerable * size, bends) ? std::sqrt(told / size) : 0;
}

// Whether the slope of a scalar turns at the joint while its value goes on. Only a flow that is
// known to pass rules this out; missing velocities don't.
bool SidesOfJoints::turnsAtRest(const std::string& variable, uint32_t mesh, uint32_t otherMesh) {
    constexpr double slight = 0.1;
    if (isPassed(mesh, otherMesh) == true)
        return false;
    std::vector<Slopes> all = findSlopes(variable, mesh, otherMesh);
    double area = 0, change = 0, told = 0, peak = 0;
    for (const Slopes& slopes : all) {
        area += slopes.area;
        change += slopes.area * slopes.change;
    }
    // Drops the places where the value itself jumps. The mean change is the lower bound, so that a
    // tiny jump doesn't count where hardly anything changes. The dropped places stay in area, so
    // the test below asks for more than half of the whole joint.
    std::erase_if(all, [&](const Slopes& slopes) {
        return std::abs(slopes.jump) > slight * std::max(slopes.change, change / area);
    });
    for (const Slopes& slopes : all) {
        told += slopes.area;
        peak += slopes.area * slopes.own * slopes.other; // both rise towards the middle of a jet
    }
    // The first test also guarantees findTurnOf a list that isn't empty. Slopes of 2 and -1 go on
    // in one direction and make peak negative, while 1 and 1 meet in a maximum at the joint.
    return 2 * told > area && peak < 0 && findTurnOf(all) > 0;
}

// How a scalar goes on from the middle of an element to a place on its face.
struct SidesOfJoints::Ending {
    double value; // there, or as deep as the middle where too few layers of elements tell more
    double rise;  // on the way straight to the face
    double bend;  // how much of that the slope in the element doesn't tell
    double along; // the slope along the face
    bool isTold;  // by enough layers

    // What passes the joint on the other side comes from here.
    void takeFrom(const Ending& other, double way, double otherWay) {
        // The same slope, carried over: what rises towards the joint there falls towards it here.
        // A rise of 2 on a way of 0.5 gives -1 on one of 0.25, and turns a value of 10 into 9.
        // That holds only for an ending that isn't told, whose value is still as deep as the
        // middle.
        rise = -other.rise * way / otherWay;
        value += rise;
    }
};

// One ending per face, at the place with the same index; empty where the element has no value. It
// takes the first list of slopes alone, so it suits only scalars, which findMeetings checks.
std::vector<std::optional<SidesOfJoints::Ending>> SidesOfJoints::findEndings(const std::string& variable, uint32_t mesh,
                                                                             const std::vector<OuterFaces::Face>& faces,
                                                                             const std::vector<Triplet>& places) {
    Values& known = read(variable, mesh);
    const ElementValues values(*known.variable, *meshes_[mesh]);
    const std::vector<Triplet>& slopes = findSlopesBeside(known, mesh)[0];
    const SlopesBesideNodes& beside = findBeside(mesh);
    const ConductionToWall conduction(*meshes_[mesh], faces);
    const TripletYOLVector& vertices = meshes_[mesh]->getVertices();
    std::vector<std::optional<Ending>> endings(faces.size());
    // The caches are filled above, before the threads start. Inside, they are only read, and each
    // index writes its own ending.
    parallelFor(faces.size(), 1 << 10, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const Shape element = elements_[mesh][faces[i].element];
            if (!values.has(element))
                continue;
            const Triplet slope = slopes[beside.findPosition(faces[i].element)];
            const FacePolygon face(element, faces[i].side, vertices);
            const TripletD normal = face.normal().value_or(TripletD()),
                           way = wayToCentre(element, vertices, TripletD(places[i]));
            // Splits the slope: straight is what it adds along the normal up to the face, below
            // the value beneath the place, still as deep as the middle. The normal enters twice,
            // so its direction doesn't matter.
            const double straight = -TripletD(slope).dot(normal) * way.dot(normal),
                         below = values[element].x() - TripletD(slope).dot(way) - straight;
            const double bend = conduction.findBend(i, values, {}, slope);
            const double along = TripletD(slope).cross(normal).length();
            endings[i] = conduction.tellsBend(i) ? Ending{below + straight + bend, straight + bend, bend, along, true}
                                                 : Ending{below, 0, 0, along, false};
        }
    });
    return endings;
}

// Both sides of a part of a joint.
struct SidesOfJoints::Meeting {
    double area, way, otherWay; // these from the middles of the elements
    Ending own, other;
};

std::vector<SidesOfJoints::Meeting> SidesOfJoints::findMeetings(const std::string& variable, uint32_t mesh,
                                                                uint32_t otherMesh) {
    const Values &own = read(variable, mesh), &other = read(variable, otherMesh);
    if (!own.variable || !other.variable || own.variable->isVector() || other.variable->isVector())
        return {};
    std::vector<OuterFaces::Face> faces, otherFaces;
    std::vector<Triplet> places;
    std::vector<Contact> contacts;
    // The four lists grow together, so one index finds a contact, both of its faces and its place.
    for (const Contact& contact : faces_->getContacts(mesh))
        if (contact.otherMesh == otherMesh && contact.moved == 0) {
            contacts.push_back(contact);
            faces.push_back({contact.element, contact.side});
            otherFaces.push_back({contact.otherElement, contact.otherSide});
            places.push_back(contact.place);
        }
    const std::vector<std::optional<Ending>> ends = findEndings(variable, mesh, faces, places),
                                             otherEnds = findEndings(variable, otherMesh, otherFaces, places);
    std::vector<Meeting> meetings;
    for (size_t i = 0; i < contacts.size(); ++i)
        if (ends[i] && otherEnds[i]) {
            const Triplet face = elements_[mesh][contacts[i].element].getAreaVectorForFace(
                contacts[i].side, meshes_[mesh]->getVertices());
            meetings.push_back({double(face.length() * contacts[i].part), double(contacts[i].way),
                                double(contacts[i].otherWay), *ends[i], *otherEnds[i]});
        }
    return meetings;
}

bool SidesOfJoints::isHeldUp(const std::string& variable, uint32_t mesh, uint32_t otherMesh) {
    Resistance resistance;
    // Copies, as takeFrom changes them.
    for (auto [area, way, otherWay, own, other] : findMeetings(variable, mesh, otherMesh)) {
        // With one side told, the other takes its slope from there; with neither, there is nothing
        // to go by.
        if (!own.isTold && !other.isTold)
            continue;
        if (!own.isTold)
            own.takeFrom(other, way, otherWay);
        if (!other.isTold)
            other.takeFrom(own, otherWay, way);
        // All counted on the way from the other's middle to the own one. Middles of 4 and 10, with
        // 6 and 9 at the joint, give a rise of 2, a step of 3 and the own rise backwards, 1:
        // together the 6 between the middles.
        resistance.add(area, own.value - other.value, {{{-own.rise, -own.bend}, {other.rise, other.bend}}});
    }
    return resistance.isClearInOneMaterial();
}

// Empty where no contact is told from both sides, 0 where no turn is clear. Unlike turnsAtRest,
// this also takes places where the value jumps.
std::optional<double> SidesOfJoints::findTurn(const std::string& variable, uint32_t mesh, uint32_t otherMesh) {
    constexpr double ofOthers = 0.15; // that get into the slopes where elements don't lie straight behind the joint
    std::vector<Slopes> slopes;
    for (const auto& [area, way, otherWay, own, other] : findMeetings(variable, mesh, otherMesh))
        if (own.isTold && other.isTold) {
            const double unsure =
                std::hypot(own.bend / way, other.bend / otherWay, ofOthers * std::hypot(own.along, other.along));
            slopes.push_back({area, own.rise / way, other.rise / otherWay, unsure * unsure, other.value - own.value,
                              std::abs(own.rise) + std::abs(other.rise)});
        }
    return slopes.empty() ? std::nullopt : std::optional(findTurnOf(slopes));
}

// One mesh has nothing but zeros, the other does not, and no flow is known to pass. A mesh without
// the variable doesn't count as zero, and jumps then has no samples and says no.
bool SidesOfJoints::ends(const std::string& variable, uint32_t mesh, uint32_t otherMesh) {
    const auto isZero = [&](uint32_t one) {
        const Variable* const values = read(variable, one).variable.get();
        return values && values->getMin(VarType::Conservative, VarLocation::Element) == 0 &&
               values->getMax(VarType::Conservative, VarLocation::Element) == 0;
    };
    return isZero(mesh) != isZero(otherMesh) && isPassed(mesh, otherMesh) != true && jumps(variable, mesh, otherMesh);
}

// Rises are shares of the size, so the variable and the temperature can be compared. If either of
// them changes noticeably before the joint, the variable must do so by more than a third of the
// share that the temperature has.
bool SidesOfJoints::isMixed(const std::string& variable, uint32_t mesh, uint32_t otherMesh) {
    constexpr double least = 0.005, ofTemperature = 1. / 3, leastWarmer = 0.02, gasFollows = 1.2;
    const Rise rise(findAtJoint(variable, mesh, otherMesh)), warmer(findAtJoint(temperature, mesh, otherMesh));
    const bool differsInHeat = std::abs(warmer.whole) > leastWarmer * std::abs(rise.whole);
    const double share = rise.findShareWithin(), shareOfHeat = differsInHeat ? warmer.findShareWithin() : 0;
    if (std::max(share, shareOfHeat) > least) // fluids expand by some per cent without a mixture
        return share > ofTemperature * shareOfHeat;
    // Here both steps are sharp, and the question is whether heat alone explains the variable's.
    // From 300 to 600 K the rise is 300 / 450 = 0.67; a density from 1.2 to 0.6 has -0.67, which
    // is within 1.2 * 0.67. One from 1 to 1000 has about 2, which is not.
    const bool mayFollow = variable != density || rise.whole * warmer.whole < 0;
    return mayFollow && std::abs(rise.whole) < gasFollows * std::abs(warmer.whole);
}

// Empty where there are no velocities to judge by. Callers compare with true or false, as they
// take the unknown differently: isAtRest wants a known no, while ends and turnsAtRest only rule
// out a known yes.
std::optional<bool> SidesOfJoints::isPassed(uint32_t mesh, uint32_t otherMesh) {
    const std::vector<Sample> samples = findInMiddles(velocity, mesh, otherMesh);
    return samples.empty() ? std::nullopt : std::optional(passes(samples));
}

bool SidesOfJoints::isAtRest(uint32_t mesh, uint32_t otherMesh) {
    constexpr double little = 0.5; // five elements across a channel leave so much at its walls
    if (isPassed(mesh, otherMesh) != false)
        return false;
    // Compares the speeds left at the joint with what changes on the way there. With 0.1 in both
    // middles and 0.02 at the joint, 0.04 is left, less than half of the change of 0.16.
    double left = 0, change = 0;
    for (const Sample& sample : findAtJoint(velocity, mesh, otherMesh)) {
        left += (sample.own.length() + sample.other.length()) * sample.area.length();
        change += sample.change * sample.area.length();
    }
    return left < little * change;
}

bool SidesOfJoints::hasWall(uint32_t mesh, uint32_t otherMesh) {
    constexpr double faint = 1e-4; // a shock that is weak, but still one, has a hundred times as much
    const std::vector<Sample> pressures = findInMiddles("Pressure", mesh, otherMesh),
                              densities = findInMiddles(density, mesh, otherMesh),
                              velocities = findInMiddles(velocity, mesh, otherMesh);
    // The lists are matched by index below, so they must be equally long.
    if (densities.size() != pressures.size() || velocities.size() != pressures.size())
        return false;
    double held = 0, ofFlow = 0; // forces
    for (size_t i = 0; i < pressures.size(); ++i) {
        const TripletD& area = pressures[i].area;
        held += std::abs(pressures[i].other.x() - pressures[i].own.x()) * area.length();
        // The force of the flow is density times the squared normal speed times the area; the
        // product with the area has it squared, hence the division. 1000 Pa on 1 m² hold 1000 N. A
        // density of 1.2 with 0.1 m/s on both sides gives 0.024 N, below the limit of 0.1, so
        // there is a wall; 1 m/s gives 2.4 N, so there is none.
        for (const auto& [ofDensity, speed] :
             {std::pair(densities[i].own, velocities[i].own), {densities[i].other, velocities[i].other}})
            ofFlow += ofDensity.x() * std::pow(speed.dot(area), 2) / std::max(area.length(), DBL_MIN);
    }
    return ofFlow < faint * held;
}

// For a vector, what passes in either direction is compared. Equal sums and missing samples both
// give false.
bool SidesOfJoints::hasLess(const std::string& variable, uint32_t mesh, uint32_t otherMesh) {
    const Values& values = read(variable, mesh);
    const bool isVector = values.variable && values.variable->isVector();
    double more = 0;
    for (const auto& [area, own, other, ownRise, otherRise, change] : findInMiddles(variable, mesh, otherMesh))
        more += isVector ? std::abs(own.dot(area)) - std::abs(other.dot(area)) : (own.x() - other.x()) * area.length();
    return more < 0;
}

bool SidesOfJoints::isOneFlow(uint32_t mesh, uint32_t otherMesh) {
    const std::vector<Sample> densities = findInMiddles(density, mesh, otherMesh),
                              velocities = findInMiddles(velocity, mesh, otherMesh);
    double ofVelocity = 0, ofFlow = 0; // how far they jump, in kg/s
    // Lists of unequal length skip the loop, and 0 < 0 then says no.
    for (size_t i = 0; i < densities.size() && densities.size() == velocities.size(); ++i) {
        const double own = densities[i].own.x(), other = densities[i].other.x(),
                     ownSpeed = velocities[i].own.dot(velocities[i].area),
                     otherSpeed = velocities[i].other.dot(velocities[i].area);
        // A density from 1 to 2 with a speed from 200 to 100 on 1 m² gives 100 for the velocity
        // but 0 for the flow, as in a shock: one flow. With a density of 1 on both sides, both are
        // 100, and the answer is no.
        ofVelocity += std::min(own, other) * std::abs(ownSpeed - otherSpeed);
        ofFlow += std::abs(own * ownSpeed - other * otherSpeed);
    }
    return ofFlow < ofVelocity / 2;
}

// The volume fractions of fluids that fill some cells alone and are missing in others. Grains never fill a cell, nor is
// one without any of the gas that flows between them: their fractions belong to the bed.
const std::vector<std::string>& SidesOfJoints::findFractions() {
    constexpr float none = 0.1f, all = 0.9f;
    if (fractions_)
        return *fractions_;
    // Set before the search, so that a case without such fractions isn't searched again.
    fractions_.emplace();
    for (const auto& [name, info] : results_.getVariableInfoMap()) {
        if (!isVolumeFraction(name))
            continue;
        // Over all meshes together, as a fluid may fill one mesh and be missing in another.
        float least = FLT_MAX, most = -FLT_MAX;
        for (uint32_t mesh = 0; mesh < meshes_.size(); ++mesh)
            if (const Variable* fraction = read(name, mesh).variable.get(); fraction && !fraction->isVector()) {
                least = std::min(least, fraction->getMin(VarType::Conservative, VarLocation::Element));
                most = std::max(most, fraction->getMax(VarType::Conservative, VarLocation::Element));
            }
        // Grains packed up to 0.6 fail the second test, and a gas that has at least 0.4 between
        // them fails the first.
        if (least < none && most > all)
            fractions_->push_back(name);
    }
    return *fractions_;
}

// One fraction that differs enough from middle to middle will do. Slopes aren't asked, so a change
// that is spread over some elements can count as well.
bool SidesOfJoints::isOneMixture(uint32_t mesh, uint32_t otherMesh) {
    return std::ranges::any_of(findFractions(), [&](const std::string& fraction) {
        return scalarJumps(findInMiddles(fraction, mesh, otherMesh));
    });
}

} // namespace yol
