#include "Corvane/src/gradients/SlopesBetweenFlows.h"

#include "Corvane/src/gradients/Eddies.h"
#include "Corvane/src/gradients/SlopesAcrossSides.h"
#include "Corvane/src/sides/ElementsAround.h"
#include "Corvane/src/sides/NumberedElements.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>

namespace yol {

namespace {

using Contact = JointFaces::Contact;

constexpr double unknown = std::numeric_limits<double>::quiet_NaN();

// A cell as seen from a place on one of its faces.
struct CellBehind {
    double value; // straight behind that place, as deep as the middle of the cell
    double depth, conductivity;
    double outwards; // the slope by the cells on its side alone
    double takenOn;  // the heat, by area, that the next cells take on, and no other side of the mesh may have brought

    double resistance() const { return depth / conductivity; }
    double findSlopeTo(const CellBehind& other) const {
        return (other.value - value) / (depth + other.resistance() * conductivity);
    }
    // With these the other side alone tells how warm the joint is, or what heat passes it.
    double findSlopeToSurface(const CellBehind& other) const {
        return (other.value + other.outwards * other.depth - value) / depth;
    }
    double findSlopeForHeat(const CellBehind& other) const { return -other.findOwnHeat() / conductivity; }
    double findOwnHeat() const { // none where the cells are as warm but for rounding
        const bool isEven =
            std::abs(outwards) * depth <= double(std::numeric_limits<float>::epsilon()) * std::abs(value);
        return isEven ? 0 : outwards * conductivity;
    }
    // Where much heat runs along the joint, as beside a third medium, the slope changes within the cell: it seems to
    // pass more than the next cells take or bring.
    double findSureHeat() const {
        const double own = findOwnHeat();
        return std::isnan(takenOn) ? own : std::clamp(takenOn, std::min(own, 0.), std::max(own, 0.));
    }
};

// What heat passes all of a joint.
struct Joint {
    double between = 0, behind = 0, beyond = 0; // by the cells on both sides, and, the same way, on each of them alone
    double surelyBehind = 0, surelyBeyond = 0;  // no less than that
    double resistances = 0;                     // behind, less those beyond
    TripletD area;
    double size = 0, underEddies = 0;

    void add(const CellBehind& own, const CellBehind& other, const Triplet& part) {
        const double share = double(part.length()), heat = own.findSlopeTo(other) * own.conductivity * share;
        if (std::isnan(heat))
            return;
        const double forward = std::copysign(share, heat);
        between += std::abs(heat);
        behind += own.findOwnHeat() * forward;
        beyond -= other.findOwnHeat() * forward;
        surelyBehind += own.findSureHeat() * forward;
        surelyBeyond -= other.findSureHeat() * forward;
        resistances += (own.resistance() - other.resistance()) * share;
        area += TripletD(part);
        size += share;
    }
    // The flat faces of a round joint lie beside it, where the temperatures on both sides may differ by as much as to
    // the next cells. Slopes don't: if both sides tell the same heat, they know the layers there.
    bool isRoundAndKnown() const {
        constexpr double flat = 0.999, alike = 0.03, most = 0.5;
        return area.length() < flat * size && std::abs(behind - beyond) < alike * std::abs(behind) &&
               std::abs(between - behind) < most * std::abs(behind);
    }
    // Cells may be too thick to tell all heat that both sides conduct, but they don't tell more. If they do, it comes
    // by radiation, leaves by evaporation, or eddies carry it on. So it does beside a side that is as warm everywhere,
    // such as a boiling liquid.
    bool isConducted() const {
        return std::max(std::abs(surelyBehind), std::abs(surelyBeyond)) <= most * between &&
               (behind == 0) == (beyond == 0);
    }
    // The liquid under a gas, or whatever conducts better.
    bool isBehindBetter() const { return resistances < 0; }
    bool mayBeCarried() const { return !isConducted() && (isBehindBetter() ? behind : beyond) > most * between; }
    bool isCarried() const { return 2 * underEddies > size; }

  private:
    static constexpr double most = 1.25;
};

class JoinedFlows {
  public:
    JoinedFlows(const std::vector<TemperatureInFlow>& flows, const UnlikeFlows::Pairs& pairs,
                const JointFaces& contacts, const TROVDIImp& results)
        : flows_(flows), pairs_(pairs), contacts_(contacts), elements_(flows.size()), outer_(flows.size()),
          cells_(flows.size()) {
        for (uint32_t i = 0; i < flows.size(); ++i) {
            const auto isJoined = [&](const Contact& contact) { return areJoined(i, contact.otherMesh); };
            if (std::ranges::none_of(contacts.getContacts(i), isJoined))
                continue;
            elements_[i] = NumberedElements(*flows[i].mesh);
            outer_[i] = &OuterFaces::of(*flows[i].mesh);
            if (flows[i].onFaces->empty())
                *flows[i].onFaces = OuterFaces::findMeans(*flows[i].mesh, *flows[i].atNodes);
        }
        for (uint32_t i = 0; i < flows.size(); ++i)
            cells_[i] = findCells(i);
        joints_ = findJoints();
        std::erase_if(pairs_, [&](const auto& pair) {
            const auto joint = joints_.find(std::minmax(pair.first, pair.second));
            return joint != joints_.end() && joint->second.isRoundAndKnown();
        });
        for (auto& [both, joint] : joints_)
            if (joint.mayBeCarried())
                joint.underEddies = joint.isBehindBetter() ? findUnderEddies(both.second, both.first, results)
                                                           : findUnderEddies(both.first, both.second, results);
    }

    std::vector<OuterFaces::Slope> findSlopes(uint32_t flow) const {
        const std::span<const Contact> contacts = contacts_.getContacts(flow);
        std::vector<OuterFaces::Slope> slopes;
        for (size_t i = 0; i < contacts.size(); ++i)
            if (areJoined(flow, contacts[i].otherMesh))
                if (const double slope = findSlope(flow, contacts[i].otherMesh, cells_[flow][i]); !std::isnan(slope))
                    slopes.push_back({placeOf(contacts[i]), slope, double(contacts[i].part)});
        return slopes;
    }

  private:
    struct Cells {
        CellBehind behind, beyond;
    };
    double findSlope(uint32_t flow, uint32_t other, const Cells& cells) const {
        const auto joint = joints_.find(std::minmax(flow, other)); // none where one side alone lists it
        if (joint == joints_.end() || joint->second.isConducted())
            return cells.behind.findSlopeTo(cells.beyond);
        if (joint->second.isBehindBetter() == (flow < other)) // its own cells tell it
            return unknown;
        return joint->second.isCarried() ? cells.behind.findSlopeForHeat(cells.beyond)
                                         : cells.behind.findSlopeToSurface(cells.beyond);
    }
    // At each contact with a flow that is joined.
    std::vector<Cells> findCells(uint32_t flow) const {
        const std::span<const Contact> contacts = contacts_.getContacts(flow);
        std::vector<Cells> cells(contacts.size());
        parallelFor(cells.size(), 1 << 10, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                if (areJoined(flow, contacts[i].otherMesh))
                    cells[i] = {findBehind(flow, contacts[i]), findBeyond(contacts[i])};
        });
        return cells;
    }

    std::map<std::pair<uint32_t, uint32_t>, Joint> findJoints() const {
        std::map<std::pair<uint32_t, uint32_t>, Joint> joints;
        for (uint32_t flow = 0; flow < flows_.size(); ++flow) {
            const std::span<const Contact> contacts = contacts_.getContacts(flow);
            for (size_t i = 0; i < contacts.size(); ++i)
                if (const uint32_t other = contacts[i].otherMesh; flow < other && areJoined(flow, other))
                    joints[{flow, other}].add(cells_[flow][i].behind, cells_[flow][i].beyond,
                                              findArea(flow, placeOf(contacts[i])) * contacts[i].part);
        }
        return joints;
    }

    double findUnderEddies(uint32_t flow, uint32_t other, const TROVDIImp& results) const {
        const Eddies eddies(*flows_[flow].mesh, results);
        double area = 0;
        for (const Contact& contact : contacts_.getContacts(flow))
            if (contact.otherMesh == other && eddies.reach({elements_[flow][contact.element], contact.side}))
                area += double(findArea(flow, placeOf(contact)).length() * contact.part);
        return area;
    }

    bool areJoined(uint32_t flow, uint32_t other) const {
        return flows_[flow].mesh && flows_[other].mesh && std::ranges::binary_search(pairs_, std::pair(flow, other));
    }

    static OuterFaces::Face placeOf(const Contact& contact) { return {contact.element, contact.side}; }
    CellBehind findBehind(uint32_t flow, const Contact& contact) const {
        return findBehind(flow, placeOf(contact), contact.place);
    }
    CellBehind findBeyond(const Contact& contact) const {
        const Triplet& place = contact.place;
        const JointPassages& passages = contacts_.getPassages();
        return findBehind(contact.otherMesh, {contact.otherElement, contact.otherSide},
                          contact.moved == 0 ? place
                                             : passages.getMove(contact.otherMesh, contact.moved).reverseVertex(place));
    }
    CellBehind findBehind(uint32_t number, const OuterFaces::Face& face, const Triplet& place) const {
        const TemperatureInFlow& flow = flows_[number];
        const Shape cell = elements_[number][face.element];
        const TripletD way = wayToCentre(cell, flow.mesh->getVertices(), TripletD(place)), area(findArea(number, face)),
                       across = area * (way.dot(area) / area.dot(area));
        const Triplet slope = findSlopeOn(number, face);
        const float value = flow.valueIn(cell), conductivity = flow.conductivityIn(cell);
        return {isDefined(value) && !slope.isUndefined() ? double(value) + TripletD(slope).dot(across - way) : unknown,
                across.length(), isDefined(conductivity) && conductivity > 0 ? double(conductivity) : unknown,
                TripletD(slope).dot(area) / area.length(), findTakenOn(number, face, conductivity) / area.length()};
    }

    // Slopes beside an edge may be off by as much again, and what passes from cell to cell by a part of it where these
    // don't look at each other squarely.
    double findTakenOn(uint32_t number, const OuterFaces::Face& face, double conductivity) const {
        constexpr double ofSlopes = 2, ofPassing = 0.2;
        const TemperatureInFlow& flow = flows_[number];
        const OuterFaces& outer = *outer_[number];
        const size_t own = outer.find(face);
        if (own >= flow.gains->size())
            return unknown;
        const auto [gain, passing] = (*flow.gains)[own];
        double unsure = ofPassing * double(passing);
        const auto addSide = [&](size_t i) {
            unsure += ofSlopes * conductivity * std::abs(double((*flow.onFaces)[i].dot(findArea(number, outer[i]))));
        };
        for (size_t i = own; i > 0 && outer[i - 1].element == face.element; --i)
            addSide(i - 1);
        for (size_t i = own + 1; i < outer.size() && outer[i].element == face.element; ++i)
            addSide(i);
        return std::copysign(std::max(std::abs(double(gain)) - unsure, 0.), -double(gain));
    }

    Triplet findSlopeOn(uint32_t flow, const OuterFaces::Face& face) const {
        const size_t number = outer_[flow]->find(face);
        return number < outer_[flow]->size() ? (*flows_[flow].onFaces)[number] : Triplet::undefined();
    }

    Triplet findArea(uint32_t flow, const OuterFaces::Face& face) const { // outwards
        return OuterFaces::findArea(*flows_[flow].mesh, elements_[flow][face.element], face.side);
    }

    const std::vector<TemperatureInFlow>& flows_;
    UnlikeFlows::Pairs pairs_;
    const JointFaces& contacts_;
    std::vector<NumberedElements> elements_;
    std::vector<const OuterFaces*> outer_;
    std::vector<std::vector<Cells>> cells_; // of each flow
    std::map<std::pair<uint32_t, uint32_t>, Joint> joints_;
};

} // namespace

void joinSlopes(const std::vector<TemperatureInFlow>& flows, const UnlikeFlows::Pairs& pairs,
                const JointFaces& contacts, const TROVDIImp& results) {
    const JoinedFlows joined(flows, pairs, contacts, results);
    std::vector<std::vector<OuterFaces::Slope>> slopes; // of all, before they change
    for (uint32_t i = 0; i < flows.size(); ++i)
        slopes.push_back(joined.findSlopes(i));
    for (uint32_t i = 0; i < flows.size(); ++i)
        if (!slopes[i].empty())
            correctAcross(slopes[i], *flows[i].mesh, *flows[i].atNodes, *flows[i].onFaces);
}

} // namespace yol
