#include "Corvane/src/gradients/HeatFromMetal.h"

#include "Corvane/src/gradients/FlowBesideMetal.h"
#include "Corvane/src/gradients/SlopesAcrossSides.h"
#include "Corvane/src/sides/WallFilms.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"

#include <utility>

namespace yol {

namespace {

struct Joint {
    struct Guesses {
        double atRest = 0;  // as far as is known without the heat of the metal
        double ofMetal = 0; // all heat of the metal, also through a coat
        double byWall = 0;  // what it conducts from a wall as warm as the metal there, which may make heat or lose it
        double between = 0; // what both conduct where nothing lies between them
        double byCells = 0; // by the slopes in the flow
        double rounding = 0;
        bool isMadeTold; // in the metal

        Guesses(const WallFilms::Slope& slope, double ofMetal, double byCells, bool isMadeTold)
            : atRest(slope.atRest), ofMetal(ofMetal), byWall(slope.toMetal - slope.wayInMetal * ofMetal),
              between(slope.toMetal / (1 + slope.wayInMetal)), byCells(byCells), rounding(slope.rounding),
              isMadeTold(isMadeTold) {}
    };
    struct Choice {
        double Guesses::*slope;
        HeatFromMetal heat;
    };
    double atRest = 0, ofMetal = 0, byWall = 0, between = 0, byCells = 0, rounding = 0, area = 0, underEddies = 0;
    bool isMadeTold = true;

    void add(const Guesses& guesses, double size) {
        const double part = std::copysign(size, guesses.byWall);
        atRest += guesses.atRest * part;
        ofMetal += guesses.ofMetal * part;
        byWall += guesses.byWall * part;
        between += guesses.between * part;
        byCells += guesses.byCells * part;
        rounding += guesses.rounding * size;
        area += size;
        isMadeTold = guesses.isMadeTold;
    }
    // The slopes in the flow tell which guess holds: they may be too small where its layers are thin, but not too
    // large.
    Choice choose() const {
        constexpr double least = 1e-4, alike = 1.1;
        if (std::abs(ofMetal) <= least * std::abs(atRest))
            return {&Guesses::atRest, HeatFromMetal::unknown};
        if (isSameOnBothSides(rounding))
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
    // The metal conducts to the wall what the flow takes from one as warm as that: there is neither a coat nor heat
    // from elsewhere.
    bool isSameOnBothSides(double rounding) const {
        constexpr double same = 0.03;
        return std::abs(byWall - ofMetal) <= same * std::max(std::abs(byWall), std::abs(ofMetal)) + rounding;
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

// A joint that is a wall, too, may be coated, heated or insulated. So the flow keeps what its own cells tell unless
// both sides agree on the heat.
struct JointAtWall : Joint {
    Choice choose() const {
        const bool isBare = ofMetal != 0 && isSameOnBothSides(0);
        return isBare ? Choice{&Guesses::between, HeatFromMetal::same} : Choice{nullptr, HeatFromMetal::none};
    }
};

// Where the solver has written values on walls, the flow's own slopes follow from these, and are right wherever they
// have the heat of the metal. How thin the layers are they don't tell.
struct JointWithValues : Joint {
    double own = 0;

    void add(const Guesses& guesses, double size) {
        Joint::add(guesses, size);
        own += std::exchange(byCells, 0);
    }
    Choice choose() const {
        constexpr double alike = 0.1;
        return std::abs(own - ofMetal) < alike * std::abs(ofMetal) ? Choice{nullptr, HeatFromMetal::same}
                                                                   : Joint::choose();
    }
};

// Outwards, by the heat that leaves a metal.
class SlopesByMetals {
  public:
    SlopesByMetals(const GradientTask& task, const Gradients& gradients) : task_(task), gradients_(gradients) {}

    // With which the flow would take all heat of the metal; 0 where that isn't known.
    double operator()(const WallFilms::Slope& slope) {
        const DomainGeometry& mesh = *task_.meshes[slope.metal];
        const Metal& metal =
            metals_
                .try_emplace(slope.metal, mesh, gradients_.corrected[slope.metal], gradients_.atVertices[slope.metal])
                .first->second;
        if (metal.getOnFaces().empty())
            return 0;
        const Triplet area = OuterFaces::findArea(mesh, metal.elements[slope.beyond.element], slope.beyond.side);
        const Triplet& own = metal.getOnFaces()[OuterFaces::of(mesh).find(slope.beyond)];
        return own.isUndefined() ? 0 : -slope.conductivity * double(own.dot(area) / area.length());
    }

  private:
    struct Metal {
        Metal(const DomainGeometry& mesh, const CellBalances::Slopes& itsCorrected, const TripletYOLVector& atVertices)
            : elements(mesh), corrected(itsCorrected) {
            if (corrected.onFaces.empty() && !atVertices.empty())
                means = OuterFaces::findMeans(mesh, atVertices);
        }
        const TripletYOLVector& getOnFaces() const { return means.empty() ? corrected.onFaces : means; }

        NumberedElements elements;
        const CellBalances::Slopes& corrected;
        TripletYOLVector means; // where nothing had to be corrected, as the solver has written values on faces
    };

    const GradientTask& task_;
    const Gradients& gradients_;
    std::map<uint32_t, Metal> metals_;
};

// What flows conduct into a metal if nothing lies between them: its slopes there, outwards. Where just that leaves its
// cells to the next ones, there is no coat, and no heat made at the wall or in the metal.
class BareMetal {
  public:
    BareMetal(const DomainGeometry& metal, const std::vector<float>& gained)
        : metal_(metal), gained_(gained), elements_(metal) {}

    void add(const WallFilms::Slope& slope, double areaInFlow) {
        const auto area =
            double(OuterFaces::findArea(metal_, elements_[slope.beyond.element], slope.beyond.side).length());
        const double ofFlow = -slope.toMetal / (1 + slope.wayInMetal) / slope.conductivity,
                     size = slope.part * areaInFlow;
        Cell& cell =
            cells_.try_emplace(slope.beyond.element, double(gained_[OuterFaces::of(metal_).find(slope.beyond)]))
                .first->second;
        cell.left += ofFlow * size;
        cell.passing += std::abs(ofFlow * size);
        slopes_.push_back({slope.beyond, ofFlow, size / area});
    }
    bool isBare() const {
        constexpr double slight = 0.02;
        double left = 0, passing = 0;
        for (const auto& [element, cell] : cells_) {
            left += std::abs(cell.left);
            passing += cell.passing;
        }
        return left <= slight * passing;
    }
    std::vector<OuterFaces::Slope> findSlopes() {
        std::ranges::stable_sort(slopes_, {}, &OuterFaces::Slope::place);
        return std::move(slopes_);
    }

  private:
    struct Cell {
        double left; // of what comes in, by the conductivity
        double passing = 0;
    };
    const DomainGeometry& metal_;
    const std::vector<float>& gained_;
    NumberedElements elements_;
    std::map<uint32_t, Cell> cells_;
    std::vector<OuterFaces::Slope> slopes_;
};

void takeHeatIntoBareMetal(const GradientTask& task, const std::vector<std::span<const WallFilms::Slope>>& slopes,
                           const std::vector<std::vector<WallFilms::Slope>>& atWalls, Gradients& gradients) {
    std::map<uint32_t, BareMetal> metals;
    for (size_t i = 0; i < slopes.size(); ++i)
        for (const std::span<const WallFilms::Slope> some :
             {slopes[i], std::span<const WallFilms::Slope>(atWalls[i])}) {
            const NumberedElements elements(*task.meshes[i]);
            for (const WallFilms::Slope& slope : some)
                if (const CellBalances::Slopes& metal = gradients.corrected[slope.metal]; !metal.gained.empty())
                    metals.try_emplace(slope.metal, *task.meshes[slope.metal], metal.gained)
                        .first->second.add(slope,
                                           double(OuterFaces::findArea(*task.meshes[i], elements[slope.place.element],
                                                                       slope.place.side)
                                                      .length()));
        }
    for (auto& [m, metal] : metals)
        if (metal.isBare()) {
            TripletYOLVector& onFaces = gradients.corrected[m].onFaces;
            if (onFaces.empty())
                onFaces = OuterFaces::findMeans(*task.meshes[m], gradients.atVertices[m]);
            correctAcross(metal.findSlopes(), *task.meshes[m], gradients.atVertices[m], onFaces);
            gradients.corrected[m].isHeatTold = true;
        }
}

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

void takeHeatIntoThinMetal(const GradientTask& task, const std::vector<std::span<const WallFilms::Slope>>& slopes,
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

template <class AnyJoint>
FlowBesideMetal<AnyJoint> findFlow(const GradientTask& task, size_t i, std::span<const WallFilms::Slope> slopes,
                                   const TripletYOLVector& onFaces, const Gradients& gradients) {
    const DomainGeometry& mesh = *task.meshes[i];
    FlowBesideMetal<AnyJoint> flow(mesh);
    SlopesByMetals slopesByMetals(task, gradients);
    const OuterFaces& outer = OuterFaces::of(mesh);
    for (const WallFilms::Slope& slope : slopes) {
        const Triplet area = flow.findArea(slope.place);
        const double byCells = double(onFaces[outer.find(slope.place)].dot(area) / area.length());
        flow.add(slope.place, slope.part, slope.metal,
                 {slope, slopesByMetals(slope), byCells, gradients.corrected[slope.metal].isMadeTold});
    }
    flow.findEddies(task.results);
    return flow;
}

template <class AnyJoint>
FlowBesideMetal<AnyJoint> takeHeat(const GradientTask& task, size_t i, std::span<const WallFilms::Slope> slopes,
                                   Gradients& gradients) {
    const DomainGeometry& mesh = *task.meshes[i];
    TripletYOLVector& onFaces = gradients.corrected[i].onFaces;
    if (onFaces.empty()) // also where nothing changes: the nodes in edges have slopes of the metal, too, later
        onFaces = OuterFaces::findMeans(mesh, gradients.atVertices[i]);
    FlowBesideMetal<AnyJoint> flow = findFlow<AnyJoint>(task, i, slopes, onFaces, gradients);
    correctAcross(flow.findSlopes(), mesh, gradients.atVertices[i], onFaces);
    return flow;
}

std::vector<HeatFromMetal> takeHeatAtJoints(const GradientTask& task, size_t i,
                                            std::span<const WallFilms::Slope> slopes, Gradients& gradients) {
    if (!task.sources[i]->isInElementsAlone())
        return takeHeat<JointWithValues>(task, i, slopes, gradients).findHeat();
    const FlowBesideMetal<Joint> flow = takeHeat<Joint>(task, i, slopes, gradients);
    for (const auto& [metal, joint] : flow.getJoints())
        if (joint.isMadeInMetal())
            gradients.corrected[metal].isHeatTold = false;
    return flow.findHeat();
}

} // namespace

bool mayTakeHeatFromMetal(const std::string& variable, const TROVDIImp& results) {
    return SharedNodes::isTemperature(variable, results) &&
           std::ranges::any_of(results.getDomainInfoMap(),
                               [&](const auto& domain) { return results.mayBeSolid(domain.first); });
}

void takeHeatFromMetal(const GradientTask& task, Gradients& gradients) {
    if (!mayTakeHeatFromMetal(task.variable, task.results))
        return;
    const std::vector<const DomainGeometry*> meshes(task.meshes.begin(), task.meshes.end());
    const WallFilms films = WallFilms::find(meshes, task.variable, task.results);
    std::vector<std::span<const WallFilms::Slope>> slopes(meshes.size());
    std::vector<std::vector<WallFilms::Slope>> atWalls =
        WallFilms::findSlopesAtWalls(meshes, task.variable, task.results);
    gradients.corrected.resize(meshes.size());
    gradients.inCells.resize(meshes.size());
    for (size_t i = 0; i < meshes.size(); ++i)
        if (task.sources[i] && task.sources[i]->hasValues && task.sources[i]->inElements)
            slopes[i] = films.getSlopes(i);
        else
            atWalls[i].clear();
    takeHeatIntoThinMetal(task, slopes, gradients);
    takeHeatIntoBareMetal(task, slopes, atWalls, gradients);
    for (size_t i = 0; i < meshes.size(); ++i) {
        std::vector<HeatFromMetal> heat;
        if (!atWalls[i].empty())
            heat = takeHeat<JointAtWall>(task, i, atWalls[i], gradients).findHeat();
        if (!slopes[i].empty()) {
            const std::vector<HeatFromMetal> atJoints = takeHeatAtJoints(task, i, slopes[i], gradients);
            heat.resize(atJoints.size(), HeatFromMetal::none);
            std::ranges::transform(heat, atJoints, heat.begin(), [](HeatFromMetal atWall, HeatFromMetal atJoint) {
                return atJoint == HeatFromMetal::none ? atWall : atJoint;
            });
        }
        if (!heat.empty())
            meshes[i]->getKept<HeatFromMetalByVariable>()[task.variable] = std::move(heat);
    }
}

} // namespace yol
