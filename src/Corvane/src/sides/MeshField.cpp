/*
 * Reads one variable of a mesh at a timestep and gives it out by element or, for a velocity, at
 * the vertices. The constructor settles which of the two velocities was found, and `at` converts
 * when the other is asked for. As that depends on where the elements lie, `follow` has to come
 * before `at` when the mesh moves. `at` needs `isKnown`, for without a variable there are no
 * values to look in.
 */
#include "Corvane/src/sides/MeshField.h"

#include "Corvane/src/sides/readVerticesAt.h"
#include "Corvane/src/sides/valueAt.h"
#include "Corvane/src/store/readInElements.h"
#include "Corvane/src/store/StationaryFrame.h"

namespace yol {

MeshField::MeshField(const std::string& name, const DomainGeometry& mesh, TROVDIImp& results, int timestep,
                     const std::string& phase)
    : mesh_(mesh), told_(name), elements_(mesh) {
    const auto read = [&] {
        variable_ = readInElements(phase.empty() ? told_ : phase + "." + told_, mesh, results, timestep,
                                   name == velocity ? &atVertices_ : nullptr);
        // Only without a phase may a mean stand in; it is tried in one frame before the other
        // frame is.
        if (!variable_ && phase.empty() && (told_ == velocity || told_ == velocityAtRest))
            variable_ = readMeanOfPhases(told_, mesh, results, timestep);
    };
    read();
    if (!variable_ && (name == velocity || name == velocityAtRest)) { // which the file may tell in the other frame
        told_ = name == velocity ? velocityAtRest : velocity;
        read();
    }
    if (variable_)
        values_.emplace(*variable_, mesh);
}

void MeshField::follow(TROVDIImp& results, int timestep) {
    // When nothing is read, the vertices stay as they were.
    if (std::vector<float> xyz = readVerticesAt(mesh_, results, timestep); !xyz.empty())
        moved_.redefine(std::move(xyz));
}

std::vector<TripletD> MeshField::at(const std::vector<uint32_t>& elements, const std::string& name) const {
    std::vector<float> found;
    std::vector<Triplet> places;
    for (const uint32_t element : elements) {
        const Shape shape = elements_[element];
        const Triplet value = values_->has(shape) ? (*values_)[shape] : Triplet::undefined();
        found.insert(found.end(), {value[0], value[1], value[2]});
        // One place for each value, in the same order, as the change of frame takes them in pairs.
        places.push_back(moved_.empty() ? mesh_.getElementCenters()[element] : findMiddle(shape));
    }
    if (name != told_)
        StationaryFrame::takeFromOther(name, mesh_.getName(), places.data(), found);
    std::vector<TripletD> values;
    for (size_t i = 0; i < elements.size(); ++i)
        values.push_back(valueAt(found, i, 3));
    return values;
}

std::span<const float> MeshField::getAtVertices() const {
    // `told_` counts here because the second read can fill `atVertices_` with the velocity at
    // rest.
    const bool areKnown = told_ == velocity && !atVertices_.undefined && atVertices_.components == 3 &&
                          atVertices_.values.size() == mesh_.getVertices().size() * 3;
    return areKnown ? std::span<const float>(atVertices_.values) : std::span<const float>();
}

Triplet MeshField::findMiddle(const Shape& element) const {
    // Each corner weighs the same: x of 0, 0, 3 and 3 gives 1.5.
    TripletD sum;
    for (int corner = 0; corner < element.getNumVertices(); ++corner)
        sum += TripletD(moved_[size_t(element.getVertex(corner))]);
    return Triplet(sum / double(element.getNumVertices()));
}

} // namespace yol
