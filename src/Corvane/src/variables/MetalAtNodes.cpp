/*
 * Carries the heat that solids conduct to their faces over into the temperature slopes of the flow
 * beside them. takeHeatFromMetalAtNodes picks the flow domains that have values at their nodes,
 * makes one Side for each solid they touch, and hands these to FlowBesideMetal. That compares,
 * contact by contact, the slope told by the flow's own nodes with the one that the metal's heat
 * needs, and sums both up by metal in a Joint. The finished sums decide whether the slopes go on
 * to correctAcross, and the verdict on each outer face is kept in the mesh.
 */
#include "Corvane/src/variables/MetalAtNodes.h"

#include "Corvane/src/store/ConductivityOfDomain.h"
#include "Corvane/src/variables/Eddies.h"
#include "Corvane/src/variables/HeatFromMetal.h"
#include "Corvane/src/variables/SlopesAcrossSides.h"
#include "Corvane/src/variables/TemperatureAtNodes.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"

#include <cmath>

namespace yol {

namespace {

using Contact = JointFaces::Contact;

// The outer faces of one domain, with the slopes there.
class Side {
  public:
    Side(const DomainGeometry& mesh, const CellBalances::Slopes& corrected, const TripletYOLVector& atNodes)
        : mesh_(mesh), elements_(mesh),
          outer_(OuterFaces::of(mesh)), conductivities_{&mesh, nullptr,
                                                        ConductivityOfDomain::findAtNodes(mesh.getName())},
          onFaces_(corrected.onFaces.empty() ? OuterFaces::findMeans(mesh, atNodes) : corrected.onFaces) {}

    // The first of the three conductivities stands for all: where it is null, findConductivity
    // must not be called for this domain.
    bool has(const OuterFaces::Face& face) const { return outer_.has(face) && conductivities_.conductivities[0]; }
    DomainGeometry::ElementFace operator[](const OuterFaces::Face& face) const {
        return {elements_[face.element], face.side};
    }
    double findArea(const OuterFaces::Face& face) const { return double(areaOf(face).length()); }
    // The part along the normal: a slope of (3, 4, 0) on an area of (0, 2, 0) gives 8 / 2 = 4. An
    // undefined slope becomes NaN, which FlowBesideMetal sorts out with isfinite.
    double findSlope(const OuterFaces::Face& face) const { // outwards
        const Triplet& slope = onFaces_[outer_.find(face)];
        return slope.isUndefined() ? unknown : double(slope.dot(areaOf(face)) / areaOf(face).length());
    }
    double findConductivity(const OuterFaces::Face& face) const { // through it
        const Shape element = elements_[face.element];
        const std::span<const LocalNode> corners = element.getFace(face.side);
        const TripletD normal(areaOf(face) / areaOf(face).length());
        // Takes at each corner the heat that a slope of one along the normal drives along that
        // normal, then the mean of the corners. So a material that conducts differently along the
        // axes counts by the direction of the face.
        double sum = 0;
        for (const LocalNode corner : corners)
            sum += findFlow(normal, conductivities_.getConductivity(element.getVertex(corner))).dot(normal);
        return sum / double(corners.size());
    }

  private:
    static constexpr double unknown = std::numeric_limits<double>::quiet_NaN();

    Triplet areaOf(const OuterFaces::Face& face) const {
        return OuterFaces::findArea(mesh_, elements_[face.element], face.side);
    }

    const DomainGeometry& mesh_;
    NumberedElements elements_;
    const OuterFaces& outer_;
    TemperatureAtNodes conductivities_;
    TripletYOLVector onFaces_;
};

// The same over the whole joint with one metal, so that nothing jumps along it.
struct Joint {
    double ofFlow = 0, ofMetal = 0; // slopes in the flow: by its own nodes, and with all heat of the metal
    double area = 0, underEddies = 0;

    HeatFromMetal choose() const {
        constexpr double alike = 0.15;
        // With an ofMetal of 100, an ofFlow of 90 is the same, as 10 is within 15. With 80 the
        // metal gives more than the nodes tell: that is carried if eddies reach more than half of
        // the area, and other if not. With 130 the metal falls short, so it is unknown, as it is
        // where ofMetal is negative.
        if (std::abs(ofMetal - ofFlow) <= alike * std::abs(ofMetal))
            return HeatFromMetal::same;
        if (ofMetal < ofFlow) // the wall makes the rest
            return HeatFromMetal::unknown;
        return 2 * underEddies > area ? HeatFromMetal::carried : HeatFromMetal::other;
    }
    bool isOfMetal() const { return choose() == HeatFromMetal::same || choose() == HeatFromMetal::carried; }
};

// Works in two passes: the constructor goes through all contacts and sums them up, and only then
// can findSlopes and findHeat ask a Joint for its verdict. slopes_ and metals_ run in step, one
// entry for each contact that could be compared.
class FlowBesideMetal {
  public:
    FlowBesideMetal(std::span<const Contact> contacts, const Side& flow, const std::map<uint32_t, Side>& metals,
                    const Eddies& eddies) {
        for (const Contact& contact : contacts) {
            const OuterFaces::Face place{contact.element, contact.side},
                beyond{contact.otherElement, contact.otherSide};
            const auto metal = metals.find(contact.otherMesh);
            if (metal == metals.end() || !flow.has(place) || !metal->second.has(beyond)) // may run on within a mesh
                continue;
            // The same heat must pass on both sides of the contact, so the slope in the metal is
            // scaled by the ratio of the conductivities. The sign turns because outwards for the
            // metal is inwards for the flow: -5 in a metal of 20 beside a flow of 0.5 makes 5 * 20
            // / 0.5 = 200.
            const double ofFlow = flow.findSlope(place), ofMetal = -metal->second.findSlope(beyond) *
                                                                   metal->second.findConductivity(beyond) /
                                                                   flow.findConductivity(place);
            if (!std::isfinite(ofFlow) || !std::isfinite(ofMetal))
                continue;
            slopes_.push_back({place, ofMetal, double(contact.part)});
            metals_.push_back(contact.otherMesh);
            Joint& joint = joints_[contact.otherMesh];
            const double area = double(contact.part) * flow.findArea(place);
            joint.area += area;
            joint.ofFlow += std::abs(ofFlow) * area;
            // Counts against the sum where the two slopes point opposite ways: 10 by the flow and
            // -4 by the metal on an area of 2 add 20 to ofFlow and -8 to ofMetal.
            joint.ofMetal += std::copysign(1, ofFlow) * ofMetal * area;
            joint.underEddies += eddies.reach(flow[place]) ? area : 0;
        }
    }

    std::vector<OuterFaces::Slope> findSlopes() const {
        std::vector<OuterFaces::Slope> found;
        for (size_t i = 0; i < slopes_.size(); ++i)
            if (joints_.at(metals_[i]).isOfMetal())
                found.push_back(slopes_[i]);
        return found;
    }
    std::vector<HeatFromMetal> findHeat(const OuterFaces& outer) const {
        std::vector<HeatFromMetal> heat(outer.size(), HeatFromMetal::none);
        // Faces that could not be compared stay none. Where a face has several contacts, the last
        // of them gives the verdict.
        for (size_t i = 0; i < slopes_.size(); ++i)
            heat[outer.find(slopes_[i].place)] = joints_.at(metals_[i]).choose();
        return heat;
    }

  private:
    std::vector<OuterFaces::Slope> slopes_; // with the heat of the metal
    std::vector<uint32_t> metals_;          // of these
    std::map<uint32_t, Joint> joints_;      // by metal
};

} // namespace

void takeHeatFromMetalAtNodes(const GradientTask& task, Gradients& gradients) {
    const auto isMetal = [&](size_t i) { return task.results.isSolid(task.meshes[i]->getName()); };
    if (!GradientJoints::mayTouch(task.results) || !SharedNodes::isTemperature(task.variable, task.results))
        return;
    std::vector<size_t> flows;
    for (size_t i = 0; i < task.sources.size(); ++i)
        if (const auto& source = task.sources[i]; source && source->hasValues && !source->inElements && !isMetal(i))
            flows.push_back(i);
    if (flows.empty())
        return;
    const std::vector<const DomainGeometry*> all(task.meshes.begin(), task.meshes.end());
    const auto touching = JointFaces::find(
        all, SharedNodes::find(all, task.results, task.variable, SharedNodes::Common::heat), task.results);
    // The list of corrections may still be shorter than that of the domains, by whose numbers it
    // is read and written below. What it holds already stays.
    gradients.corrected.resize(all.size());
    gradients.inCells.resize(all.size());
    std::map<uint32_t, Side> metals;
    // Flows that touch the same metal share one Side. It copies the slopes on its faces.
    for (const size_t i : flows)
        for (const Contact& contact : touching->getContacts(i))
            if (const uint32_t metal = contact.otherMesh;
                isMetal(metal) && !metals.contains(metal) && task.sources[metal] && task.sources[metal]->hasValues)
                metals.try_emplace(metal, *all[metal], gradients.corrected[metal], gradients.atVertices[metal]);
    for (size_t i = 0; i < flows.size() && !metals.empty(); ++i) {
        const DomainGeometry& mesh = *all[flows[i]];
        TripletYOLVector &atNodes = gradients.atVertices[flows[i]], &onFaces = gradients.corrected[flows[i]].onFaces;
        const FlowBesideMetal flow(touching->getContacts(flows[i]), {mesh, gradients.corrected[flows[i]], atNodes},
                                   metals, Eddies(mesh, task.results));
        if (const std::vector<OuterFaces::Slope> slopes = flow.findSlopes(); !slopes.empty()) {
            // Without slopes from an earlier step the faces start with the means of their nodes.
            // These are taken before correctAcross gets both lists.
            if (onFaces.empty())
                onFaces = OuterFaces::findMeans(mesh, atNodes);
            correctAcross(slopes, mesh, atNodes, onFaces);
        }
        // Kept even where no slope was taken, so that unknown and other can be told apart from
        // none. A later run for the same variable replaces it.
        mesh.getKept<HeatFromMetalByVariable>()[task.variable] = flow.findHeat(OuterFaces::of(mesh));
    }
}

} // namespace yol
