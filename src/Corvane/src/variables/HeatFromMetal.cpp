#include "Corvane/src/variables/HeatFromMetal.h"

#include "Corvane/src/store/WallFilms.h"
#include "Corvane/src/variables/Eddies.h"
#include "Corvane/src/variables/SlopesAcrossSides.h"

namespace yol {

namespace {

// What passes the joint of a flow with one metal, in the conductivity of the flow.
struct Joint {
    double atRest = 0, ofMetal = 0, byCells = 0; // the others the same way; the last by the slopes in the flow
    double area = 0, underEddies = 0;

    static constexpr double alike = 1.1;
    // Where the slopes in the flow lead to the wall, that takes what it conducts, and the rest is radiation.
    bool mayBeCarried() const {
        constexpr double resolved = 0.6;
        return ofMetal > atRest * alike && byCells < atRest * resolved;
    }
    HeatFromMetal judge() const {
        if (ofMetal * alike < atRest)
            return HeatFromMetal::less;
        return !mayBeCarried()          ? HeatFromMetal::same
               : 2 * underEddies > area ? HeatFromMetal::carried
                                        : HeatFromMetal::other;
    }
};

class FlowBesideMetal {
  public:
    FlowBesideMetal(const std::vector<WallFilms::Slope>& slopes, const DomainGeometry& mesh, const GradientTask& task,
                    const Gradients& gradients, const TripletYOLVector& byCells)
        : slopes_(slopes), ofMetal_(slopes.size()) {
        const OuterFaces& outer = OuterFaces::of(mesh);
        const NumberedElements elements(mesh);
        std::vector<double> areas(slopes.size());
        for (size_t i = 0; i < slopes.size(); ++i) {
            const WallFilms::Slope& slope = slopes[i];
            const Triplet area = OuterFaces::findArea(mesh, elements[slope.place.element], slope.place.side);
            areas[i] = slope.part * double(area.length());
            ofMetal_[i] = findSlopeByMetal(slope, *task.meshes[slope.metal], gradients.corrected[slope.metal].onFaces);
            Joint& joint = joints_[slope.metal];
            joint.atRest += std::abs(slope.atRest) * areas[i];
            joint.ofMetal += std::copysign(ofMetal_[i], ofMetal_[i] * slope.atRest) * areas[i];
            joint.byCells += std::copysign(1, slope.atRest) * byCells[outer.find(slope.place)].dot(area) * slope.part;
            joint.area += areas[i];
        }
        if (std::ranges::none_of(joints_, [](const auto& joint) { return joint.second.mayBeCarried(); }))
            return;
        const Eddies eddies(mesh, task.results);
        for (size_t i = 0; i < slopes.size(); ++i)
            if (const OuterFaces::Face& place = slopes[i].place; eddies.reach({elements[place.element], place.side}))
                joints_[slopes[i].metal].underEddies += areas[i];
    }

    std::vector<OuterFaces::Slope> findSlopes() const {
        std::vector<OuterFaces::Slope> found;
        for (size_t i = 0; i < slopes_.size(); ++i) {
            const bool isCarried = joints_.at(slopes_[i].metal).judge() == HeatFromMetal::carried;
            found.push_back({slopes_[i].place, isCarried ? ofMetal_[i] : slopes_[i].atRest, slopes_[i].part});
        }
        return found;
    }
    std::vector<HeatFromMetal> findHeat(const OuterFaces& outer) const {
        std::vector<HeatFromMetal> heat(outer.size(), HeatFromMetal::none);
        for (const WallFilms::Slope& slope : slopes_)
            heat[outer.find(slope.place)] = joints_.at(slope.metal).judge();
        return heat;
    }

  private:
    // With which the flow would take all heat of the metal; 0 where that isn't known.
    double findSlopeByMetal(const WallFilms::Slope& slope, const DomainGeometry& metal,
                            const TripletYOLVector& onFaces) {
        if (onFaces.empty())
            return 0;
        if (!elements_.contains(slope.metal))
            elements_.emplace(slope.metal, metal);
        const Triplet area =
            OuterFaces::findArea(metal, elements_.at(slope.metal)[slope.beyond.element], slope.beyond.side);
        const Triplet& own = onFaces[OuterFaces::of(metal).find(slope.beyond)];
        return own.isUndefined() ? 0 : -slope.conductivity * double(own.dot(area) / area.length());
    }

    const std::vector<WallFilms::Slope>& slopes_;
    std::vector<double> ofMetal_;
    std::map<uint32_t, Joint> joints_;              // by metal
    std::map<uint32_t, NumberedElements> elements_; // of metals
};

} // namespace

void takeHeatFromMetal(const GradientTask& task, Gradients& gradients) {
    if (!GradientJoints::mayTouch(task.results) || !SharedNodes::isTemperature(task.variable, task.results))
        return;
    const WallFilms films = WallFilms::find({task.meshes.begin(), task.meshes.end()}, task.variable, task.results);
    gradients.corrected.resize(task.meshes.size());
    gradients.inCells.resize(task.meshes.size());
    for (size_t i = 0; i < task.meshes.size(); ++i) {
        std::vector<WallFilms::Slope> slopes = films.getSlopes(i);
        std::erase_if(slopes, [&](const WallFilms::Slope& slope) { // a joint may run on within a mesh
            return !OuterFaces::of(*task.meshes[i]).has(slope.place) ||
                   !OuterFaces::of(*task.meshes[slope.metal]).has(slope.beyond);
        });
        if (slopes.empty() || !task.sources[i] || !task.sources[i]->hasValues || !task.sources[i]->inElements)
            continue;
        const DomainGeometry& mesh = *task.meshes[i];
        TripletYOLVector& onFaces = gradients.corrected[i].onFaces;
        if (onFaces.empty())
            onFaces = OuterFaces::findMeans(mesh, gradients.atVertices[i]);
        const FlowBesideMetal flow(slopes, mesh, task, gradients, onFaces);
        correctAcross(flow.findSlopes(), mesh, gradients.atVertices[i], onFaces);
        mesh.getKept<HeatFromMetalByVariable>()[task.variable] = flow.findHeat(OuterFaces::of(mesh));
    }
}

} // namespace yol
