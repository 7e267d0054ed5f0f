/*
 * Finds joints between two flows where the faces have something else than the elements on both
 * sides average to, and overwrites the nodes there. A quick test on nodes and elements, run for
 * the meshes in parallel, picks the joints worth a closer look; for these, the values that both
 * sides lead to are compared. What is found gathers as weighted sums in each `Flow`, is made alike
 * at shared nodes, and goes into the variables last, so that each joint is judged by the values as
 * they were.
 */
#include "Corvane/src/sides/goOnToJoints.h"

#include "Corvane/src/sides/ElementsBesideJoint.h"
#include "Corvane/src/sides/forFaces.h"
#include "Corvane/src/sides/NumberedElements.h"
#include "Corvane/src/sides/SharedNodes.h"
#include "Corvane/src/sides/SidesOfJoints.h"
#include "Corvane/src/sides/StaticPressure.h"
#include "Corvane/src/store/ElementValues.h"
#include "Corvane/src/store/ValuesOfResults.h"
#include "yol/DataHandling/WeightedSum.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Utilities/parallelFor.h"

#include <cfloat>
#include <unordered_map>

namespace yol {

namespace {

using Contact = JointFaces::Contact;
using Meeting = ElementsBesideJoint::Meeting;
using MeshPairs = std::vector<std::pair<uint32_t, uint32_t>>;
using Sums = std::unordered_map<int, WeightedSumD>; // at nodes

// One domain with its values.
struct Flow {
    Flow(const DomainGeometry& geometry, Variable& values, bool isStillWater)
        : mesh(geometry), variable(values), elements(geometry), inElements(values, geometry),
          atNodes(values, VarLocation::Vertex, "All"), isStill(isStillWater) {}

    // How much more a face has than the element behind it, as its nodes and those beyond tell. `between`: what the
    // elements on both sides of the face have, of which its nodes are made.
    TripletD findRise(const Shape& element, int side, const TripletD& between) const {
        // Takes the value to change evenly, so that the element has the mean of its nodes: what
        // the nodes beyond lack, times their number, is shared out among those of the face. A
        // tetrahedron with 10 whose far node has 7 gives (10 - 7) * 1 / 3 = 1. Its face then has
        // 11, and (3 * 11 + 7) / 4 is 10 again.
        TripletD all, onFace;
        double count = 0;
        for (const int node : nodesOf(element))
            all += TripletD(atNodes[size_t(node)]);
        for (const LocalNode node : element.getFace(side)) {
            onFace += TripletD(atNodes[size_t(element.getVertex(node))]);
            ++count;
        }
        const double beyond = double(nodesOf(element).size()) - count;
        // The nodes beyond are taken to be off by as much as those of the face are from `between`,
        // and this shift is made good below.
        const TripletD beside = between - onFace / count; // where the nodes lie on a wall, it isn't the same
        return ((TripletD(inElements[element]) - beside) * beyond - (all - onFace)) / count;
    }
    // Of the values at the corners of a face.
    double findRange(const Shape& element, int side) const {
        // An undefined corner doesn't count: as the second argument of std::min and std::max it
        // loses each comparison, so the order of the arguments matters.
        Triplet least(FLT_MAX), most(-FLT_MAX);
        for (const LocalNode node : element.getFace(side)) {
            const Triplet value = atNodes[size_t(element.getVertex(node))];
            for (size_t c = 0; c < 3; ++c) {
                least[c] = std::min(least[c], value[c]);
                most[c] = std::max(most[c], value[c]);
            }
        }
        return (most - least).length();
    }
    double findArea(const Shape& element, int side) const {
        return element.getAreaVectorForFace(side, mesh.getVertices()).length();
    }
    void add(uint32_t element, int side, const TripletD& value, double part) {
        const Shape shape = elements[element];
        // A face without area would divide by zero. With equal parts, a face of area 1 weighs four
        // times as much as one of area 4.
        if (const double area = findArea(shape, side); area > 0)
            for (const LocalNode node : shape.getFace(side))
                onFaces[shape.getVertex(node)] += {value, part / area};
    }

    // The mesh and the variable are only referred to, so both must outlive this.
    const DomainGeometry& mesh;
    Variable& variable;
    NumberedElements elements;
    ElementValues inElements;
    SetValues atNodes;
    bool isStill; // its pressure turns at its surface, which may lie beside the joint
    Sums onFaces; // the nearer ones count more
};

// Most joints lie within one flow, where the elements beside them tell quickly that nothing turns.
bool mayTurn(const Flow& flow, const Flow& other, const std::vector<Contact>& contacts) {
    constexpr double least = 0.15, rounding = 1e-6;
    TripletD missing, otherMissing;
    double change = 0;
    for (const Contact& contact : contacts) {
        const Shape element = flow.elements[contact.element], otherElement = other.elements[contact.otherElement];
        if (!flow.inElements.has(element) || !other.inElements.has(otherElement))
            continue;
        const double area = flow.findArea(element, contact.side) * contact.part;
        // The nearer element counts more: values of 10 and 14 with ways of 1 and 3 give 11.
        // FLT_MIN keeps two ways of zero from giving 0 / 0.
        const TripletD own(flow.inElements[element]), its(other.inElements[otherElement]),
            between = own + (its - own) * (contact.way / std::max(contact.way + contact.otherWay, FLT_MIN)),
            rise = flow.findRise(element, contact.side, between),
            otherRise = other.findRise(otherElement, contact.otherSide, between);
        // Misses are summed with their signs, so those that scatter about zero cancel, while
        // `change` adds up lengths. The rounding term keeps an even field from passing because of
        // its last digits.
        missing += (own + rise - between) * area;
        otherMissing += (its + otherRise - between) * area;
        change += (rise.length() + otherRise.length() + rounding * between.length()) * area;
    }
    // One side that misses by more than 15 % of the change is enough. Without a usable contact
    // both sides of the comparison are zero, and the answer is no.
    return std::max(missing.length(), otherMissing.length()) > least * change;
}

// Its faces know what lies beyond them.
ElementsBesideJoint findFaces(const DomainGeometry& mesh, const std::vector<Contact>& contacts) {
    // One entry for each face, however many contacts it has, in order of element and side. A face
    // that is in none of the face sets keeps 0.
    std::map<std::pair<uint32_t, int>, int> faceSets;
    for (const Contact& contact : contacts)
        faceSets.emplace(std::pair(contact.element, contact.side), 0);
    const NumberedElements numbered(mesh);
    // Counts down so that a face in several sets ends up with the lowest number, which is written
    // last.
    for (int number = int(mesh.getDIFaceSetVec().size()); number > 0; --number)
        forFaces(mesh, {number}, [&](const DomainGeometry::ElementFace& face, const auto&) {
            if (const auto own = faceSets.find({numbered.numberOf(face.element), face.side}); own != faceSets.end())
                own->second = number;
        });
    std::vector<int> elements;
    std::vector<ElementsBesideBoundary::Place> places;
    for (const auto& [face, faceSet] : faceSets) {
        elements.push_back(int(face.first));
        places.push_back({face.second, faceSet});
    }
    return {mesh.getName(), std::move(elements), std::move(places)};
}

// Elements that lean, and prisms, have values from beside their faces: by this part of what these change by.
constexpr double beside = 0.2;

// Whether the faces have another value than the mean of both elements, the same way all over the joint, and surely so:
// both sides lead there, the one with the smaller error more than the other.
bool turns(const Flow& flow, const std::vector<Meeting>& meetings) {
    constexpr double sure = 3;
    TripletD missing;
    double all = 0, error = 0;
    for (const auto& [contact, own, other, between, value] : meetings) {
        // The error of both sides taken together: 3 and 4 give 3 * 4 / 5 = 2.4, less than either.
        // Where one side has none, this is NaN and fmin picks the other's; where both have none,
        // the meeting is skipped.
        const double errors = std::hypot(own.error, other.error);
        const bool isOneKnown = std::isnan(errors);
        const double least = isOneKnown   ? std::fmin(own.error, other.error)
                             : errors > 0 ? own.error * other.error / errors
                                          : 0;
        const TripletD more = value - between;
        if (std::isnan(least) || std::isnan(more.length()))
            continue;
        const Shape element = flow.elements[contact.element];
        const double area = flow.findArea(element, contact.side) * contact.part;
        missing += more * area;
        all += more.length() * area;
        error += (least + beside * flow.findRange(element, contact.side)) * area;
    }
    const double oneWay = missing.length();
    // `all - oneWay` is what cancels between the faces, and counts like an error. With areas of 1
    // and a total error of 0.1, faces that are off by 2 and 1 pass, as 3 > 3 * 0.1; with 2 and -1
    // they don't, as 1 < 3 * (0.1 + 2).
    return oneWay > sure * (error + all - oneWay);
}

// Whether both sides lead to other values, by far more than these change beside the joint.
bool jumps(const Flow& flow, const std::vector<Meeting>& meetings) {
    constexpr double steep = 4;
    TripletD jump;
    double change = 0, fromBeside = 0;
    for (const auto& [contact, own, other, between, value] : meetings) {
        // Both ends are needed for a difference, whereas `turns` makes do with the error of one
        // side.
        if (std::isnan(own.error) || std::isnan(other.error))
            continue;
        const Shape element = flow.elements[contact.element];
        const double area = flow.findArea(element, contact.side) * contact.part;
        jump += (other.end - own.end) * area;
        change += std::max(own.change, other.change) * area;
        fromBeside += beside * flow.findRange(element, contact.side) * area;
    }
    // With a change of 1 and 0.5 from beside the faces, the jump has to be more than 4.5. Jumps in
    // opposite directions cancel before this.
    return jump.length() > steep * change + fromBeside;
}

using Flows = std::vector<std::unique_ptr<Flow>>; // of the meshes; null for solids and where there are no values

// By the meshes of a higher number that lie there.
std::map<uint32_t, std::vector<Contact>> findJointsThatMayTurn(const Flows& flows, uint32_t mesh,
                                                               const JointFaces& joints) {
    std::map<uint32_t, std::vector<Contact>> found;
    if (!flows[mesh])
        return found;
    // Taking only higher numbers deals with each pair of meshes once. Both must have a flow here,
    // as the caller follows these pointers without asking again.
    for (const Contact& contact : joints.getContacts(mesh))
        if (contact.otherMesh > mesh && contact.moved == 0 && flows[contact.otherMesh])
            found[contact.otherMesh].push_back(contact);
    std::erase_if(found, [&](const auto& joint) { return !mayTurn(*flows[mesh], *flows[joint.first], joint.second); });
    return found;
}

// Nodes that the domains share stay alike, but for both sides of a fan or a shut valve.
void shareValues(const SharedNodes& shared, const MeshPairs& apart, const Flows& flows) {
    const auto isInLeap = [&](std::span<const SharedNodes::Place> places) {
        const auto isAt = [&](uint32_t mesh) {
            return std::ranges::find(places, mesh, &SharedNodes::Place::mesh) != places.end();
        };
        return std::ranges::any_of(apart, [&](const auto& pair) { return isAt(pair.first) && isAt(pair.second); });
    };
    // The sums of all domains at a node are added with their weights, so a domain with more or
    // smaller faces there counts more than in a plain mean.
    for (size_t group = 0; group < shared.size(); ++group) {
        const std::span<const SharedNodes::Place> places = shared[group];
        WeightedSumD sum;
        for (const auto& [mesh, node] : places)
            if (const Flow* flow = flows[mesh].get(); flow && flow->onFaces.contains(int(node)))
                sum += flow->onFaces.at(int(node));
        // Without weight no joint has written here, and storing the sum would later replace good
        // node values by an empty mean. Otherwise each flow in the group gets the sum, even one
        // that had none of its own. Groups in a leap are left out whole, and their domains keep
        // separate sums.
        if (sum.weight > 0 && !isInLeap(places))
            for (const auto& [mesh, node] : places)
                if (flows[mesh])
                    flows[mesh]->onFaces[int(node)] = sum;
    }
}

// Replaces the values of the nodes in `sums`; others keep their means. A scalar takes the first
// component.
void setValues(const Sums& sums, Variable& variable) {
    const Variable::Description atNodes{VarType::Conservative, VarLocation::Vertex};
    if (auto* vector = dynamic_cast<VectorVariable*>(&variable)) {
        TripletYOLVector& values = vector->editTripletValues(atNodes);
        for (const auto& [node, sum] : sums)
            values[size_t(node)] = sum.mean();
    } else if (!sums.empty()) {
        auto& values = static_cast<ScalarVariable&>(variable).editFloatValues(atNodes);
        for (const auto& [node, sum] : sums)
            values[size_t(node)] = sum.mean()[0];
    }
}

} // namespace

void goOnToJoints(const std::vector<Variable*>& variables, TROVDIImp& results) {
    if (hasValuesOnFaces(results))
        return;
    const std::vector<const DomainGeometry*> meshes = SharedNodes::findMeshes(results);
    const auto still = StaticPressure::findInAll({variables.begin(), variables.end()}, results);
    Flows flows(meshes.size());
    for (Variable* variable : variables)
        if (const auto mesh = std::ranges::find(meshes, variable->getDomain(), &DomainGeometry::getName);
            mesh != meshes.end() && !results.mayBeSolid(variable->getDomain()))
            flows[size_t(mesh - meshes.begin())] =
                std::make_unique<Flow>(**mesh, *variable, still.contains(variable->getDomain()));
    // A joint needs a flow on each side. This also ensures that there is a first variable to ask
    // for its name below.
    if (std::ranges::count_if(flows, [](const auto& flow) { return flow != nullptr; }) < 2)
        return;
    const auto shared = SharedNodes::find(meshes, results, variables[0]->getName(), SharedNodes::Common::flow);
    const auto joints = JointFaces::find(meshes, shared, results);
    std::vector<std::map<uint32_t, std::vector<Contact>>> mayTurn(meshes.size());
    // Each call writes only the entry of its own mesh.
    parallelFor(meshes.size(), 1,
                [&](size_t mesh, size_t) { mayTurn[mesh] = findJointsThatMayTurn(flows, uint32_t(mesh), *joints); });
    if (std::ranges::all_of(mayTurn, [](const auto& ofMesh) { return ofMesh.empty(); }))
        return;
    MeshPairs apart;
    for (uint32_t mesh = 0; mesh < meshes.size(); ++mesh)
        for (const auto& [otherMesh, contacts] : mayTurn[mesh]) {
            Flow &flow = *flows[mesh], &other = *flows[otherMesh];
            std::vector<Meeting> meetings = findFaces(flow.mesh, contacts).findMeetings(flow.variable);
            // A face may touch several meshes; meetings with a third one would mix another joint
            // into this one.
            std::erase_if(meetings, [&](const Meeting& each) { return each.contact.otherMesh != otherMesh; });
            bool isLeap = false;
            if (jumps(flow, meetings)) {
                SidesOfJoints sides(meshes, results);
                const bool isPressure = flow.variable.getName().ends_with("Pressure");
                // Pressure across a wall skips this question, as a jump of density or velocity
                // says nothing about a shock there. In other cases such a jump leaves the joint as
                // it is.
                if (!(isPressure && sides.hasWall(mesh, otherMesh)) &&
                    (sides.jumps("Density", mesh, otherMesh) || sides.jumps("Velocity", mesh, otherMesh)))
                    continue; // a shock or a flame belongs to the flow
                // Only pressure in a joint that is passed may keep two values. Other jumps that
                // get here still have to pass `turns`, like a joint without one.
                isLeap = isPressure && sides.isPassed(mesh, otherMesh).has_value();
            }
            if (isLeap)
                apart.emplace_back(mesh, otherMesh);
            else if (flow.isStill || other.isStill || !turns(flow, meetings))
                continue;
            for (const auto& [contact, own, its, between, value] : meetings) {
                // One undefined value among the three makes the length NaN, and the contact then
                // counts for neither side.
                if (std::isnan((own.end + its.end + value).length()))
                    continue;
                // In a leap each side takes the value that it leads to itself; otherwise both take
                // the common one.
                flow.add(contact.element, contact.side, isLeap ? own.end : value, contact.part);
                other.add(contact.otherElement, contact.otherSide, isLeap ? its.end : value, contact.part);
            }
        }
    // Has to wait for all joints: a node may lie in several of them, and needs its whole sum and
    // the full list of pairs that stay apart.
    shareValues(*shared, apart, flows);
    for (const auto& flow : flows)
        if (flow)
            setValues(flow->onFaces, flow->variable);
}

} // namespace yol
