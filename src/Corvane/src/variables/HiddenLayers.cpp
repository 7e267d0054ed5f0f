#include "Corvane/src/variables/HiddenLayers.h"

#include "Corvane/src/gradients/Eddies.h"
#include "Corvane/src/gradients/FlowBalances.h"
#include "Corvane/src/gradients/HeatFromMetal.h"
#include "Corvane/src/gradients/LayersUnderEddies.h"
#include "Corvane/src/gradients/ValuesOverTime.h"
#include "Corvane/src/sides/ConductivityOfDomain.h"
#include "Corvane/src/sides/ElementRows.h"
#include "Corvane/src/sides/forFaces.h"
#include "Corvane/src/sides/LastUsed.h"
#include "Corvane/src/sides/NumberedElements.h"
#include "Corvane/src/sides/SharedNodes.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/ElementValues.h"
#include "Corvane/src/store/findGradientSource.h"
#include "Corvane/src/store/findInFile.h"
#include "Corvane/src/store/InstantsAround.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/store/TimeUnits.h"
#include "Corvane/src/variables/GroupVariables.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"

#include <cmath>

namespace yol {

namespace {

// What tells of the layer at an outer face of a flow.
struct Layer {
    bool isUnderEddies = false;  // these carry a part of its heat
    bool isWithinEddies = false; // they carry most of that through all of the first cell
    float first = 0, next = 0;   // how much the temperature changes from the first cell to the next, and behind that
    // How much that would be if the first cell took all that it warms up more than the next one from there: where the
    // temperature changes faster than heat passes the cells, it bends between them and the wall.
    float late = 0;
};

// How long heat takes to pass the cells of a flow, as far as its file tells that.
class Passing {
  public:
    Passing(const DomainGeometry& mesh, const TROVDIImp& results) : conductivity_(mesh) {
        const auto find = [&](const char* name, std::optional<ElementValues>& values) {
            const Variable* found = findInFile(name, mesh.getName(), results);
            if (found && !found->isUndef(VarType::Current) && !found->getElementSetNames().empty())
                values.emplace(*found, mesh);
        };
        find("Density", density_);
        find("SpecificHeatPressure", ofMass_);
    }
    bool isKnown() const { return conductivity_.isKnown() && density_; }
    // In s. `thickness`: in m.
    float findTime(const Shape& cell, float thickness) const {
        constexpr float ofGases = 1000; // J/kg/K: liquids take more
        if (!conductivity_.has(cell) || !density_->has(cell))
            return 0;
        const float capacity = (*density_)[cell].x() * (ofMass_ && ofMass_->has(cell) ? (*ofMass_)[cell].x() : ofGases),
                    conductivity = conductivity_.getAlongAxes(cell)[0];
        return conductivity > 0 ? thickness * thickness * capacity / conductivity : 0;
    }

  private:
    ConductivityOfDomain conductivity_;
    std::optional<ElementValues> density_, ofMass_;
};

// Other timesteps are read only where heat passes the first cells so slowly that they matter.
void findLate(const DomainGeometry& mesh, const std::string& temperature, TROVDIImp& results,
              const std::vector<std::array<Shape, 2>>& cells, std::vector<Layer>& layers) {
    constexpr double slow = 0.1; // beside the time to the nearest one
    const Passing passing(mesh, results);
    if (!passing.isKnown() || !showsInstant(results.getCaseName()))
        return;
    double soon = 0; // 1 / that time
    for (const Instant& instant : findInstantsAround(results, 3))
        soon = std::max(soon, instant.shareOfNearest);
    const OuterFaces& outer = OuterFaces::of(mesh);
    std::vector<float> times(layers.size());
    for (size_t i = 0; i < layers.size(); ++i)
        if (const auto& [first, next] = cells[i]; next)
            times[i] =
                passing.findTime(first, mesh.getElementVolumes()[outer[i].element] /
                                            first.getAreaVectorForFace(outer[i].side, mesh.getVertices()).length());
    if (double(std::ranges::max(times)) * soon < slow)
        return;
    const ValuesOverTime overTime(temperature, mesh, results);
    for (size_t i = 0; i < layers.size(); ++i)
        if (const auto& [first, next] = cells[i]; times[i] > 0)
            layers[i].late = times[i] * float(overTime(first).byNearest - overTime(next).byNearest);
}

// Along a row of elements: in them, or at the nodes of their sides.
class ValuesInRow {
  public:
    ValuesInRow(const Variable& variable, const DomainGeometry& mesh) {
        if (variable.getElementSetNames().empty())
            atNodes_ = SetValues(variable, VarLocation::Vertex, "All");
        else
            inElements_.emplace(variable, mesh);
    }
    std::optional<float> find(const EndOfRow& row) const {
        if (inElements_)
            return inElements_->has(row.element) ? std::optional((*inElements_)[row.element].x()) : std::nullopt;
        float sum = 0;
        const std::span<const LocalNode> corners = row.element.getFace(row.side);
        for (const LocalNode corner : corners) {
            const auto node = size_t(row.element.getVertex(corner));
            if (!atNodes_.has(node))
                return std::nullopt;
            sum += atNodes_[node].x();
        }
        return sum / float(corners.size());
    }

  private:
    std::optional<ElementValues> inElements_;
    SetValues atNodes_; // else
};

std::vector<Layer> findLayers(const DomainGeometry& mesh, const Variable& temperature, TROVDIImp& results) {
    constexpr float much = 0.2f, all = 1; // of the heat, carried by eddies: it is known from their friction alone
    const OuterFaces& outer = OuterFaces::of(mesh);
    const NumberedElements elements(mesh);
    std::vector<char> isWanted(mesh.getVertices().size());
    for (size_t i = 0; i < outer.size(); ++i)
        for (const int node : nodesOf(elements[outer[i].element]))
            isWanted[size_t(node)] = 1;
    const ElementsAround around(mesh, addNeighbours(mesh, isWanted));
    const ValuesInRow values(temperature, mesh);
    const Eddies eddies(mesh, results);
    const std::vector<float>& carried = mesh.getKept<CarriedByEddies>()[temperature.getName()];
    std::vector<Layer> layers(outer.size());
    std::vector<std::array<Shape, 2>> cells(outer.size()); // the first ones
    parallelFor(layers.size(), 1 << 10, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const auto& [number, side] = outer[i];
            EndOfRow row{elements[number], number, side};
            const float byEddies = carried.empty() ? 0 : carried[i];
            layers[i].isUnderEddies = eddies.hideHeat({row.element, side}) || byEddies > much;
            layers[i].isWithinEddies = eddies.reach({row.element, side}) || byEddies >= all;
            std::array<float, 3> inRow{};
            size_t count = 0;
            for (; count < inRow.size() && row.element; ++count) {
                const std::optional<float> value = values.find(row);
                if (!value)
                    break;
                inRow[count] = *value;
                if (count < cells[i].size())
                    cells[i][count] = row.element;
                const int opposite = findOppositeSide(row);
                row = opposite < 0 ? EndOfRow() : findBeyond({row.element, row.number, opposite}, around);
            }
            if (count == inRow.size()) {
                layers[i].first = inRow[0] - inRow[1];
                layers[i].next = inRow[1] - inRow[2];
            }
        }
    });
    findLate(mesh, temperature.getName(), results, cells, layers);
    return layers;
}

enum class Heat {
    known,
    hidden,   // in a layer that is thinner than the first cells
    missing,  // so much so that these can't have all of it
    late,     // as the temperature changes faster than heat passes these
    ofOthers, // metal conducts more of it than the flow does at rest
    ofMetal   // that conducts less, and the flow's cells don't tell whether heat is made at the wall
};

// Areas of a boundary, and how much the temperature changes there, by area.
struct Sums {
    double area = 0, underEddies = 0, withinEddies = 0, ofOthers = 0, unsure = 0, first = 0, next = 0;
    double change = 0, late = 0; // with their signs: eddies even out

    // Beside metal, its temperature tells at least what the flow conducts at rest.
    void add(double part, const Layer& layer, HeatFromMetal metal) {
        const bool isAlone = metal == HeatFromMetal::none;
        area += part;
        ofOthers += metal == HeatFromMetal::other ? part : 0;
        unsure += metal == HeatFromMetal::unsure ? part : 0;
        const bool isByFlow = isAlone || metal == HeatFromMetal::unknown;
        underEddies += isByFlow && layer.isUnderEddies ? part : 0;
        withinEddies += isByFlow && layer.isWithinEddies ? part : 0;
        first += isAlone ? part * std::abs(double(layer.first)) : 0;
        next += isAlone ? part * std::abs(double(layer.next)) : 0;
        change += isAlone ? part * double(layer.first) : 0;
        late += isAlone ? part * double(layer.late) : 0;
    }
    // `isLed`: the slope leads from the cells to the wall's own values, as the solver has it. It is right unless eddies
    // carry heat there.
    Heat judge(double rangeOfTemperatures, bool isLed) const {
        constexpr double most = 0.5, considerable = 0.2, steep = 4, notable = 0.02, much = 0.3, alike = 1.2,
                         little = 0.05;
        if (ofOthers > most * area)
            return Heat::ofOthers;
        if (unsure > most * area)
            return Heat::ofMetal;
        const bool isSteep = first > steep * next && first > notable * rangeOfTemperatures * area;
        // Eddies let it change less and less away from a wall that gives off heat, but not from an insulated one.
        const bool isLevel = first < alike * next && first < little * rangeOfTemperatures * area;
        if ((isSteep && !isLed) || (underEddies > considerable * area && !isLevel))
            return withinEddies > most * area ? Heat::missing : Heat::hidden;
        const bool isLate =
            std::abs(late) > much * std::abs(change) && std::abs(late) > notable * rangeOfTemperatures * area;
        return isLate && !isLed ? Heat::late : Heat::known;
    }
};

Heat findHeat(const Geometry& boundary, const DomainGeometry& mesh, const Variable& temperature, TROVDIImp& results) {
    const auto& boundaries = results.getBoundaryGeometryInfoMap(false);
    const auto info = boundaries.find(boundary.getName());
    if (info == boundaries.end())
        return Heat::known;
    const std::vector<Layer>& layers = mesh.getKept<LastUsed<uint64_t, std::vector<Layer>>>().get(
        temperature.getRevision(), [&] { return findLayers(mesh, temperature, results); });
    const std::vector<HeatFromMetal>& fromMetal = mesh.getKept<HeatFromMetalByVariable>()[temperature.getName()];
    const OuterFaces& outer = OuterFaces::of(mesh);
    const NumberedElements elements(mesh);
    Sums sums;
    bool isLed = std::ranges::any_of(temperature.getFaceSetNames(), [&](const std::string& faces) {
        return faces.starts_with(boundary.getName() + ":");
    });
    const WallsAtGiven& atGiven = mesh.getKept<WallsAtGiven>();
    for (const auto& [domain, faceSets] : info->second.faceSets)
        if (domain == mesh.getName()) {
            isLed |= std::ranges::any_of(faceSets, [&](int faceSet) { return atGiven.contains(faceSet); });
            forFaces(mesh, {faceSets.begin(), faceSets.end()}, [&](const auto& face, const auto&) {
                const OuterFaces::Face place{elements.numberOf(face.element), face.side};
                if (const size_t number = outer.find(place); number < outer.size())
                    sums.add(double(face.element.getAreaVectorForFace(face.side, mesh.getVertices()).length()),
                             layers[number], fromMetal.empty() ? HeatFromMetal::none : fromMetal[number]);
            });
        }
    return sums.judge(temperature.getMax() - temperature.getMin(), isLed);
}

// Every value on a boundary asks for it: it's judged once for each temperature with its gradient.
Heat getHeat(const Geometry& boundary, const Variable& temperature, const Variable& gradient, TROVDIImp& results) {
    const std::vector<const DomainGeometry*> meshes = SharedNodes::findMeshes(results);
    const auto mesh = std::ranges::find(meshes, boundary.getDomain(), &DomainGeometry::getName);
    if (mesh == meshes.end())
        return Heat::known;
    using Revisions = std::array<uint64_t, 2>;
    auto& known = (*mesh)->getKept<std::map<std::string, LastUsed<Revisions, Heat>>>()[boundary.getName()];
    return known.get({temperature.getRevision(), gradient.getRevision()},
                     [&] { return findHeat(boundary, **mesh, temperature, results); });
}

Heat getHeat(Geometry& boundary, const std::string& variable, TROVDIImp& results) {
    const std::string& domain = boundary.getDomain();
    if (results.isSolid(domain) || !Geometry::getGeometryInfo()->isGeometryWallBoundary(&boundary))
        return Heat::known;
    const Variable* temperature = DataStorage::instance()->getVariable(findGradientSource(variable), domain);
    const Variable* gradient =
        temperature ? DataStorage::instance()->getVariable(variable, domain) : nullptr; // tells of metal
    const Heat heat = gradient ? getHeat(boundary, *temperature, *gradient, results) : Heat::known;
    return heat != Heat::known && results.getJoints().solids.contains(domain) ? Heat::known : heat; // these know it
}

} // namespace

bool isInHiddenLayer(Geometry& boundary, const std::string& variable, TROVDIImp& results) {
    const Heat heat = getHeat(boundary, variable, results);
    return heat == Heat::hidden || heat == Heat::missing;
}

void warnOfHiddenLayers(Geometry& surface, const std::string& variable) {
    const std::string source = findGradientSource(variable);
    TROVDIImp* const results = source.empty() ? nullptr : OpenCases::getDI(surface.getDomain(), "");
    if (!results || !SharedNodes::isTemperature(source, *results))
        return;
    struct Told {
        bool isTold = false;
    };
    bool& isTold = getKept<Told>(SharedNodes::findMeshes(*results)).isTold;
    for (Geometry* boundary : findBoundariesUnder(surface)) {
        if (isTold)
            return;
        const Heat heat = getHeat(*boundary, variable, *results);
        if (heat == Heat::known)
            continue;
        isTold = true;
        const UserMsg text =
            heat == Heat::missing
                ? UserMsg("What flows through '%1' by the gradient of '%2' is too little, perhaps by far: the layer in "
                          "which that changes is thinner than the first cells. Take the heat flux that the solver has "
                          "written, or the heat in the metal behind the wall.")
            : heat == Heat::hidden
                ? UserMsg(
                      "What flows through '%1' by the gradient of '%2' may be far off: the layer in which that changes "
                      "is thinner than the first cells. Take the heat flux that the solver has written, or the heat "
                      "in the metal behind the wall.")
            : heat == Heat::late
                ? UserMsg(
                      "What flows through '%1' by the gradient of '%2' may be far off: that changes faster than heat "
                      "passes the first cells. Take the heat flux that the solver has written.")
            : heat == Heat::ofMetal
                ? UserMsg("What flows through '%1' by the gradient of '%2' is the heat that the metal there conducts, "
                          "as through a coat. If a heater or radiation adds to it at that wall, take the heat flux "
                          "that the solver has written.")
                : UserMsg(
                      "What flows through '%1' by the gradient of '%2' is what the flow conducts at rest. The metal "
                      "there conducts more: the rest comes by radiation, or the flow is turbulent. Then take "
                      "the heat in the metal.");
        warn(UserMsg(text).arg(StringUtilities::pathBaseName(boundary->getName())).arg(source));
    }
}

} // namespace yol
