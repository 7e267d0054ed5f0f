#include "Corvane/src/gradients/MetalAtNodes.h"

#include "Corvane/src/gradients/FlowBesideMetal.h"
#include "Corvane/src/gradients/GuessedHeat.h"
#include "Corvane/src/gradients/SlopesAcrossSides.h"
#include "Corvane/src/gradients/TemperatureAtNodes.h"
#include "Corvane/src/sides/ConductivityOfDomain.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"

#include <cmath>

namespace yol {

namespace {

using Contact = JointFaces::Contact;

// The outer faces of one domain, with the slopes there.
class Side {
  public:
    Side(const DomainGeometry& mesh, const std::string& temperature, const CellBalances::Slopes& corrected,
         const TripletYOLVector& atNodes)
        : mesh_(mesh), elements_(mesh),
          outer_(OuterFaces::of(mesh)), conductivities_{&mesh, nullptr,
                                                        ConductivityOfDomain::findAtNodes(mesh.getName())},
          guessed_(mesh.getKept<GuessedHeatByVariable>()[temperature]),
          onFaces_(corrected.onFaces.empty() ? OuterFaces::findMeans(mesh, atNodes) : corrected.onFaces) {}

    bool has(const OuterFaces::Face& face) const { return outer_.has(face) && conductivities_.conductivities[0]; }
    const DomainGeometry& getMesh() const { return mesh_; }
    double findSlope(const OuterFaces::Face& face) const { // outwards
        const Triplet& slope = onFaces_[outer_.find(face)];
        return slope.isUndefined() ? unknown : double(slope.dot(areaOf(face)) / areaOf(face).length());
    }
    double findConductivity(const OuterFaces::Face& face) const { // through it
        const Shape element = elements_[face.element];
        const std::span<const LocalNode> corners = element.getFace(face.side);
        const TripletD normal(areaOf(face) / areaOf(face).length());
        double sum = 0;
        for (const LocalNode corner : corners)
            sum += findFlow(normal, conductivities_.getConductivity(element.getVertex(corner))).dot(normal);
        return sum / double(corners.size());
    }
    // How far the heat through it may be off, by area. `ofWarming`: the part of what the elements there take up.
    double findUnsure(const OuterFaces::Face& face, double ofWarming) const {
        const size_t number = outer_.find(face);
        if (number >= guessed_.size())
            return 0;
        const GuessedHeat& heat = guessed_[number];
        return (std::max(heat.findUnsure(), 0.) + ofWarming * std::abs(double(heat.warming))) /
               double(areaOf(face).length());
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
    const std::vector<GuessedHeat>& guessed_; // none where nothing tells how the temperature changes
    TripletYOLVector onFaces_;
};

struct Joint {
    struct Guesses {
        double ofFlow, ofMetal; // by its own nodes, and with all heat of the metal
        double unsureOfFlow, unsureOfMetal;
    };
    struct Choice {
        double Guesses::*slope;
        HeatFromMetal heat;
    };
    double ofFlow = 0, ofMetal = 0, unsureOfFlow = 0, unsureOfMetal = 0, area = 0, underEddies = 0;

    void add(const Guesses& guesses, double size) {
        ofFlow += std::abs(guesses.ofFlow) * size;
        ofMetal += std::copysign(size, guesses.ofFlow) * guesses.ofMetal;
        unsureOfFlow += guesses.unsureOfFlow * size;
        unsureOfMetal += guesses.unsureOfMetal * size;
        area += size;
    }
    bool areAlike() const {
        constexpr double alike = 0.15;
        return std::abs(ofMetal - ofFlow) <= alike * std::abs(ofMetal);
    }
    bool mayBeCarried() const { return ofMetal > ofFlow && !areAlike(); }
    Choice choose() const {
        if (areAlike())
            return {&Guesses::ofMetal, HeatFromMetal::same};
        if (!mayBeCarried()) // the wall makes the rest
            return {nullptr, HeatFromMetal::unknown};
        if (2 * underEddies > area)
            return {&Guesses::ofMetal, HeatFromMetal::carried};
        if (ofMetal - ofFlow <= unsureOfFlow + unsureOfMetal) // the surer one holds
            return {unsureOfMetal < unsureOfFlow ? &Guesses::ofMetal : nullptr, HeatFromMetal::same};
        return {nullptr, HeatFromMetal::other};
    }
};

FlowBesideMetal<Joint> findFlow(std::span<const Contact> contacts, const Side& own,
                                const std::map<uint32_t, Side>& metals) {
    // When a heat sink is switched on, air takes far less at first than what the metal takes up. A temperature that
    // runs into water changes within its first elements.
    constexpr double ofWarmingMetal = 0.03, ofWarmingFlow = 0.5;
    FlowBesideMetal<Joint> flow(own.getMesh());
    for (const Contact& contact : contacts) {
        const OuterFaces::Face place{contact.element, contact.side}, beyond{contact.otherElement, contact.otherSide};
        const auto metal = metals.find(contact.otherMesh);
        if (metal == metals.end() || !own.has(place) || !metal->second.has(beyond)) // may run on within a mesh
            continue;
        const double conductivity = own.findConductivity(place), ofFlow = own.findSlope(place),
                     ofMetal = -metal->second.findSlope(beyond) * metal->second.findConductivity(beyond) / conductivity;
        if (std::isfinite(ofFlow) && std::isfinite(ofMetal))
            flow.add(place, double(contact.part), contact.otherMesh,
                     {ofFlow, ofMetal, own.findUnsure(place, ofWarmingFlow) / conductivity,
                      metal->second.findUnsure(beyond, ofWarmingMetal) / conductivity});
    }
    return flow;
}

} // namespace

void takeHeatFromMetalAtNodes(const GradientTask& task, Gradients& gradients) {
    const auto isMetal = [&](size_t i) { return task.results.mayBeSolid(task.meshes[i]->getName()); };
    if (!mayTakeHeatFromMetal(task.variable, task.results))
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
    gradients.corrected.resize(all.size());
    gradients.inCells.resize(all.size());
    std::map<uint32_t, Side> metals;
    for (const size_t i : flows)
        for (const Contact& contact : touching->getContacts(i))
            if (const uint32_t metal = contact.otherMesh;
                isMetal(metal) && !metals.contains(metal) && task.sources[metal] && task.sources[metal]->hasValues)
                metals.try_emplace(metal, *all[metal], task.variable, gradients.corrected[metal],
                                   gradients.atVertices[metal]);
    for (size_t i = 0; i < flows.size() && !metals.empty(); ++i) {
        const DomainGeometry& mesh = *all[flows[i]];
        TripletYOLVector &atNodes = gradients.atVertices[flows[i]], &onFaces = gradients.corrected[flows[i]].onFaces;
        FlowBesideMetal<Joint> flow = findFlow(touching->getContacts(flows[i]),
                                               {mesh, task.variable, gradients.corrected[flows[i]], atNodes}, metals);
        flow.findEddies(task.results);
        if (const std::vector<OuterFaces::Slope> slopes = flow.findSlopes(); !slopes.empty()) {
            if (onFaces.empty())
                onFaces = OuterFaces::findMeans(mesh, atNodes);
            correctAcross(slopes, mesh, atNodes, onFaces);
        }
        mesh.getKept<HeatFromMetalByVariable>()[task.variable] = flow.findHeat();
    }
}

} // namespace yol
