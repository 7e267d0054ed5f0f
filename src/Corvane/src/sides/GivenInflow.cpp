/*
 * Finds the values with which a fluid comes in through the faces of an inlet, as the solver was
 * told them. The constructor reads them for each face set, either as one number or by place.
 * findValues then hands them to the faces where the flow enters, but first checks a lone number
 * against the cells behind, since it may be just the mean of a profile.
 */
#include "Corvane/src/sides/GivenInflow.h"

#include "Corvane/src/sides/NumberedElements.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/DataHandling/WeightedSum.h"
#include "yol/DataInterfaceBase/DIGiven.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"

#include <algorithm>
#include <cmath>

namespace yol {

GivenInflow::GivenInflow(const Variable& variable, const DomainGeometry& mesh, const std::set<int>& faceSets)
    : mesh_(mesh) {
    // Without a file that can tell given values, isKnown() stays false and findValues gives
    // UNDEFINED throughout.
    const auto* file = dynamic_cast<const trovdi::DIGivenSource*>(OpenCases::getDI(variable.getDomain(), ""));
    // What is the same everywhere no solver has computed.
    if (!file || variable.getMin(VarType::Conservative, VarLocation::Element) ==
                     variable.getMax(VarType::Conservative, VarLocation::Element))
        return;
    for (const int faceSet : faceSets) {
        trovdi::DIGivenValues given = file->readGivenInflow(variable.getName(), mesh.getNameInFile(), faceSet);
        if (given.values.empty())
            continue;
        Values& own = ofFaceSets_[faceSet];
        own.ofAll = given.values[0];
        for (size_t i = 0; i < given.places.size(); ++i) {
            // The vertices are the key of the map, so they must be in the same order as in
            // Values::find, which sorts them too.
            std::ranges::sort(given.places[i]);
            own.there.emplace(std::move(given.places[i]), given.values[i]);
        }
    }
}

// A face's own entry goes first, then the mean of its vertices: 1, 1, 3 and 3 give 2. If one
// vertex has no entry the face has no value, as a mean of the others would be skewed.
float GivenInflow::Values::find(std::vector<int> nodes) const {
    if (there.empty())
        return ofAll;
    std::ranges::sort(nodes);
    if (const auto face = there.find(nodes); face != there.end())
        return face->second;
    float sum = 0;
    for (const int node : nodes)
        if (const auto own = there.find({node}); own != there.end())
            sum += own->second;
        else
            return UNDEFINED;
    return sum / float(nodes.size());
}

// Whether one number can be that of all these faces. What differs along an inlet and goes on unchanged behind it has
// come in so: then the number is a mean.
static bool isEven(const OpeningFaces& openings, const std::vector<size_t>& faces, const std::vector<float>& behind,
                   const std::vector<RowsBehindFaces::Change>& changes) {
    constexpr double considerable = 0.05;
    if (changes.empty())
        return true;
    WeightedSumD sum;
    // `faces` counts among the openings, while `behind` and `changes` go by the number that a face
    // has in the boundary.
    const auto forAll = [&](auto use) {
        for (const size_t i : faces)
            if (const uint32_t number = openings.numbers[i]; isDefined(behind[number]))
                use(number, double(behind[number]), openings.areas[i].length());
    };
    forAll([&](uint32_t, double value, double area) { sum += {TripletD(value, 0, 0), area}; });
    const double mean = sum.mean()[0];
    double along = 0, inRows = 0;
    forAll([&](uint32_t number, double value, double area) {
        along += area * std::abs(value - mean);
        inRows += area * findSteepest(changes[number].inRow);
    });
    // Two equal faces of area 1 with 1 and 3 behind them make `along` 2, so changes in the rows
    // that sum to less than 0.1 mean that the difference came in. Where nothing differs, 0 < 0
    // fails and the number holds.
    return !(inRows < considerable * along);
}

std::vector<float> GivenInflow::findValues(const Inlet& inlet, const std::vector<float>& behind,
                                           const std::vector<RowsBehindFaces::Change>& changes) const {
    const NumberedElements elements(mesh_);
    // Stays so for faces where the flow leaves, for face sets without given values and for those
    // whose number is a mean.
    std::vector<float> values(inlet.faceSets.size(), UNDEFINED);
    for (const auto& [faceSet, given] : ofFaceSets_) {
        std::vector<size_t> faces;
        for (size_t i = 0; i < values.size(); ++i)
            if (inlet.faceSets[i] == faceSet && !inlet.leaves[i])
                faces.push_back(i);
        if (given.there.empty() && !isEven(inlet.faces, faces, behind, changes))
            continue;
        for (const size_t i : faces) {
            const auto& [element, side] = inlet.faces.places[i];
            const Shape shape = elements[element];
            std::vector<int> nodes;
            for (const LocalNode node : shape.getFace(side))
                nodes.push_back(shape.getVertex(node));
            values[i] = given.find(std::move(nodes));
        }
    }
    return values;
}

} // namespace yol
