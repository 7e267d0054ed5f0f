#include "Corvane/src/variables/HeatFromMetal.h"

#include "Corvane/src/store/WallFilms.h"
#include "Corvane/src/variables/Eddies.h"
#include "Corvane/src/variables/SlopesAcrossSides.h"

namespace yol {

namespace {

// What a flow takes through a face that touches metal, as slopes in the flow.
struct Guesses {
    double atRest = 0;  // as far as is known without the heat of the metal
    double ofMetal = 0; // all heat of the metal, also through a coat
    double byWall = 0;  // what it conducts from a wall as warm as the metal there, which may make heat or lose it
    double between = 0; // what both conduct where nothing lies between them

    Guesses(const WallFilms::Slope& slope, double ofMetal)
        : atRest(slope.atRest), ofMetal(ofMetal), byWall(slope.toMetal - slope.wayInMetal * ofMetal),
          between(slope.toMetal / (1 + slope.wayInMetal)) {}
};

// The same over the whole joint with one metal, so that nothing jumps along it.
struct Joint {
    double atRest = 0, ofMetal = 0, byWall = 0, between = 0, byCells = 0; // the last by the slopes in the flow
    double rounding = 0, area = 0, underEddies = 0;
    bool isMadeTold = true; // in the metal

    struct Choice {
        double Guesses::*slope;
        HeatFromMetal heat;
    };
    // The slopes in the flow tell which guess holds: they may be too small where its layers are thin, but not too
    // large.
    Choice choose() const {
        constexpr double least = 1e-4, same = 0.03, alike = 1.1;
        if (std::abs(ofMetal) <= least * std::abs(atRest))
            return {&Guesses::atRest, HeatFromMetal::unknown};
        if (std::abs(byWall - ofMetal) <= same * std::max(std::abs(byWall), std::abs(ofMetal)) + rounding)
            return {&Guesses::between, HeatFromMetal::same};
        if (mayBeCarried() && 2 * underEddies > area)
            return {&Guesses::ofMetal, HeatFromMetal::carried};
        if (isMadeInMetal())
            return {&Guesses::between, HeatFromMetal::same};
        if (isWallNearer())
            return {&Guesses::byWall,
                    mayBeCarried() && ofMetal > byWall * alike ? HeatFromMetal::other : HeatFromMetal::same};
        return {&Guesses::ofMetal,
                byWall > ofMetal * alike && !isSurelyCoated() ? HeatFromMetal::unsure : HeatFromMetal::same};
    }
    // A thin metal may make heat that its own cells don't tell, but those of the flow do.
    bool isMadeInMetal() const {
        constexpr double considerable = 0.05;
        return !isMadeTold && std::abs(between - byCells) < std::abs(ofMetal - byCells) &&
               std::abs(between - ofMetal) > considerable * std::abs(between) &&
               !(mayBeCarried() && 2 * underEddies > area);
    }
    bool mayBeCarried() const { return ofMetal > byWall && byCells < byWall * resolved; }

  private:
    static constexpr double resolved = 0.6;

    // By ratios, as the cells tell some part of the heat, whichever that is, but hardly ever more than all.
    bool isWallNearer() const {
        constexpr double most = 1.08;
        const bool isTooMuchOfMetal = byWall > ofMetal && byCells > most * ofMetal && byCells > resolved * byWall;
        return isTooMuchOfMetal || (byCells * std::abs(byCells) > byWall * ofMetal) == (byWall > ofMetal);
    }
    // Cells that tell all heat of the metal may also tell a part of what a heated wall gives.
    bool isSurelyCoated() const {
        constexpr double nearlyAll = 0.8, least = 0.5;
        return byCells > nearlyAll * ofMetal && byCells < least * byWall;
    }
};

class FlowBesideMetal {
  public:
    FlowBesideMetal(const std::vector<WallFilms::Slope>& slopes, const DomainGeometry& mesh, const GradientTask& task,
                    const Gradients& gradients, const TripletYOLVector& byCells)
        : slopes_(slopes) {
        const OuterFaces& outer = OuterFaces::of(mesh);
        const NumberedElements elements(mesh);
        std::vector<double> areas(slopes.size());
        for (size_t i = 0; i < slopes.size(); ++i) {
            const WallFilms::Slope& slope = slopes[i];
            const Triplet area = OuterFaces::findArea(mesh, elements[slope.place.element], slope.place.side);
            areas[i] = slope.part * double(area.length());
            const Guesses& guesses = guesses_.emplace_back(
                slope, findSlopeByMetal(slope, *task.meshes[slope.metal], gradients.corrected[slope.metal].onFaces));
            const double part = std::copysign(areas[i], guesses.byWall);
            Joint& joint = joints_[slope.metal];
            joint.atRest += guesses.atRest * part;
            joint.ofMetal += guesses.ofMetal * part;
            joint.byWall += guesses.byWall * part;
            joint.between += guesses.between * part;
            joint.isMadeTold = gradients.corrected[slope.metal].isMadeTold;
            joint.byCells += std::copysign(1, guesses.byWall) * byCells[outer.find(slope.place)].dot(area) * slope.part;
            joint.rounding += slope.rounding * areas[i];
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
        for (size_t i = 0; i < slopes_.size(); ++i)
            found.push_back(
                {slopes_[i].place, guesses_[i].*joints_.at(slopes_[i].metal).choose().slope, slopes_[i].part});
        return found;
    }
    void tellOfHeated(Gradients& gradients) const {
        for (const auto& [metal, joint] : joints_)
            if (joint.isMadeInMetal())
                gradients.corrected[metal].isHeatTold = false;
    }
    std::vector<HeatFromMetal> findHeat(const OuterFaces& outer) const {
        std::vector<HeatFromMetal> heat(outer.size(), HeatFromMetal::none);
        for (const WallFilms::Slope& slope : slopes_)
            heat[outer.find(slope.place)] = joints_.at(slope.metal).choose().heat;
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
    std::vector<Guesses> guesses_;                  // of the slopes
    std::map<uint32_t, Joint> joints_;              // by metal
    std::map<uint32_t, NumberedElements> elements_; // of metals
};

// A metal of one or two cells between flows. By its own temperatures as much heat comes in on one side as goes out on
// the other. Where the flows conduct more into it than that, and take less from it, it stores the rest.
class MetalBetweenFlows {
  public:
    MetalBetweenFlows(const DomainGeometry& metal, const TripletYOLVector& onFaces)
        : metal_(metal), onFaces_(onFaces), elements_(metal) {}

    void add(const WallFilms::Slope& slope, double areaInFlow) {
        const Triplet area = OuterFaces::findArea(metal_, elements_[slope.beyond.element], slope.beyond.side);
        const Triplet& own = onFaces_[OuterFaces::of(metal_).find(slope.beyond)];
        if (own.isUndefined())
            return;
        const double outwards = double(own.dot(area) / area.length()),
                     ofFlow = -slope.toMetal / (1 + slope.wayInMetal) / slope.conductivity,
                     part = slope.part * areaInFlow;
        Side& side = outwards > 0 ? in_ : out_; // where it is warmer outside
        side.passing += std::abs(outwards) * part;
        side.stored += (ofFlow - outwards) * part;
        ofFlows_.push_back({slope.beyond, ofFlow, part / double(area.length())});
    }
    bool isStoring() const {
        constexpr double considerable = 0.01, alike = 0.5;
        const double least = std::min(std::abs(in_.stored), std::abs(out_.stored)),
                     most = std::max(std::abs(in_.stored), std::abs(out_.stored));
        return in_.stored * out_.stored > 0 && least > alike * most &&
               most > considerable * std::max(in_.passing, out_.passing);
    }
    std::vector<OuterFaces::Slope> findSlopes() {
        std::ranges::stable_sort(ofFlows_, {}, &OuterFaces::Slope::place);
        return std::move(ofFlows_);
    }

  private:
    struct Side {
        double passing = 0, stored = 0;
    };
    const DomainGeometry& metal_;
    const TripletYOLVector& onFaces_;
    NumberedElements elements_;
    Side in_, out_;
    std::vector<OuterFaces::Slope> ofFlows_;
};

void takeHeatIntoThinMetal(const GradientTask& task, const std::vector<std::vector<WallFilms::Slope>>& slopes,
                           Gradients& gradients) {
    std::map<uint32_t, MetalBetweenFlows> metals;
    for (size_t i = 0; i < slopes.size(); ++i) {
        if (slopes[i].empty())
            continue;
        const NumberedElements elements(*task.meshes[i]);
        for (const WallFilms::Slope& slope : slopes[i])
            if (const CellBalances::Slopes& metal = gradients.corrected[slope.metal];
                !metal.isMadeTold && !metal.onFaces.empty())
                metals.try_emplace(slope.metal, *task.meshes[slope.metal], metal.onFaces)
                    .first->second.add(
                        slope,
                        double(OuterFaces::findArea(*task.meshes[i], elements[slope.place.element], slope.place.side)
                                   .length()));
    }
    for (auto& [m, metal] : metals)
        if (metal.isStoring()) {
            correctAcross(metal.findSlopes(), *task.meshes[m], gradients.atVertices[m], gradients.corrected[m].onFaces);
            gradients.corrected[m].isHeatTold = true;
        }
}

} // namespace

void takeHeatFromMetal(const GradientTask& task, Gradients& gradients) {
    if (!GradientJoints::mayTouch(task.results) || !SharedNodes::isTemperature(task.variable, task.results))
        return;
    const WallFilms films = WallFilms::find({task.meshes.begin(), task.meshes.end()}, task.variable, task.results);
    gradients.corrected.resize(task.meshes.size());
    gradients.inCells.resize(task.meshes.size());
    std::vector<std::vector<WallFilms::Slope>> slopes(task.meshes.size());
    for (size_t i = 0; i < task.meshes.size(); ++i) {
        if (!task.sources[i] || !task.sources[i]->hasValues || !task.sources[i]->inElements)
            continue;
        slopes[i] = films.getSlopes(i);
        std::erase_if(slopes[i], [&](const WallFilms::Slope& slope) { // a joint may run on within a mesh
            return !OuterFaces::of(*task.meshes[i]).has(slope.place) ||
                   !OuterFaces::of(*task.meshes[slope.metal]).has(slope.beyond);
        });
    }
    takeHeatIntoThinMetal(task, slopes, gradients);
    for (size_t i = 0; i < task.meshes.size(); ++i) {
        if (slopes[i].empty())
            continue;
        const DomainGeometry& mesh = *task.meshes[i];
        TripletYOLVector& onFaces = gradients.corrected[i].onFaces;
        if (onFaces.empty())
            onFaces = OuterFaces::findMeans(mesh, gradients.atVertices[i]);
        const FlowBesideMetal flow(slopes[i], mesh, task, gradients, onFaces);
        correctAcross(flow.findSlopes(), mesh, gradients.atVertices[i], onFaces);
        mesh.getKept<HeatFromMetalByVariable>()[task.variable] = flow.findHeat(OuterFaces::of(mesh));
        flow.tellOfHeated(gradients);
    }
}

} // namespace yol
