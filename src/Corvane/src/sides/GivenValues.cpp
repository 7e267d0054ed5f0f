/*
 * Keeps what the solver was told of a variable on inlets and walls, and looks it up by face set
 * and face. Each face set has either one number for all its faces or values by place; findEven,
 * find and fitsInlet each tell these cases apart by whether the map of places is empty.
 */
#include "Corvane/src/sides/GivenValues.h"

#include "Corvane/src/sides/NumberedElements.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/DataInterfaceBase/DIGiven.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"

#include <algorithm>
#include <cmath>

namespace yol {

GivenValues::GivenValues(const Variable& variable, const DomainGeometry& mesh, const std::set<int>& faceSets)
    : mesh_(&mesh) {
    const auto* file = dynamic_cast<const trovdi::DIGivenSource*>(OpenCases::getDI(mesh.getName(), ""));
    // Without a file that can tell given values the set is empty, and nothing is known.
    for (const int faceSet : file ? faceSets : std::set<int>()) {
        trovdi::DIGivenValues given = file->readGiven(variable.getName(), mesh.getNameInFile(), faceSet);
        if (given.values.empty())
            continue;
        Values& own = ofFaceSets_[faceSet];
        own.ofAll = given.values[0];
        for (size_t i = 0; i < given.places.size(); ++i) {
            // Values::find looks faces up by their sorted vertices, so the keys have to ascend as
            // well.
            std::ranges::sort(given.places[i]);
            own.there.emplace(std::move(given.places[i]), given.values[i]);
        }
    }
    // What is the same everywhere no solver has computed.
    if (isKnown() && variable.getMin(VarType::Conservative, VarLocation::Element) ==
                         variable.getMax(VarType::Conservative, VarLocation::Element))
        ofFaceSets_.clear();
}

// Meant for face sets with places: with an empty map it would give UNDEFINED and not ofAll, so the
// caller handles that case before.
float GivenValues::Values::find(std::vector<int> nodes) const {
    std::ranges::sort(nodes);
    if (const auto face = there.find(nodes); face != there.end())
        return face->second;
    // The mean over the vertices, if each has an entry: 2, 2, 5 and 5 give 3.5.
    float sum = 0;
    for (const int node : nodes)
        if (const auto own = there.find({node}); own != there.end())
            sum += own->second;
        else
            return UNDEFINED;
    return sum / float(nodes.size());
}

std::optional<float> GivenValues::findEven(int faceSet) const {
    const auto given = ofFaceSets_.find(faceSet);
    return given != ofFaceSets_.end() && given->second.there.empty() ? std::optional(given->second.ofAll)
                                                                     : std::nullopt;
}

float GivenValues::find(int faceSet, const OuterFaces::Face& face) const {
    const auto given = ofFaceSets_.find(faceSet);
    if (given == ofFaceSets_.end())
        return UNDEFINED;
    if (given->second.there.empty())
        return given->second.ofAll;
    const Shape element = NumberedElements(*mesh_)[face.element];
    std::vector<int> nodes;
    for (const LocalNode node : element.getFace(face.side))
        nodes.push_back(element.getVertex(node));
    return given->second.find(std::move(nodes));
}

// What differs along an inlet and goes on unchanged behind it has come in so. Then a single number is a mean.
bool GivenValues::fitsInlet(int faceSet, std::span<const Cell> cells) const {
    constexpr double considerable = 0.05;
    const auto given = ofFaceSets_.find(faceSet);
    // Values by place already follow a profile and fit; a face set without given values doesn't.
    if (given == ofFaceSets_.end() || !given->second.there.empty())
        return given != ofFaceSets_.end();
    double sum = 0, weight = 0, along = 0, inRows = 0;
    for (const Cell& cell : cells) {
        sum += cell.value * cell.weight;
        weight += cell.weight;
    }
    // The mean has to be complete before the deviations from it can be summed, hence a second
    // pass.
    for (const Cell& cell : cells) {
        along += std::abs(cell.value - sum / weight) * cell.weight;
        inRows += std::abs(cell.step) * cell.weight;
    }
    // Cells with 10 and 14, each of weight 1, make `along` 4; steps of 0.05 in both sum to 0.1,
    // less than 0.2, so the number is a mean and doesn't fit. Without cells, or where they are all
    // alike, it does.
    return !(inRows < considerable * along);
}

} // namespace yol
