/*
 * Gives each face of a surface the value of a face picked from other surfaces. findSource
 * interpolates a variable in each source and joins the results in one buffer, in the order of the
 * sources; gather then reads from it by the numbers in faces_. These numbers hold only as long as
 * the sources keep their order and sizes.
 */
#include "yol/Geometry/PickedFaces.h"

namespace yol {

PickedFacesInterpolant::PickedFacesInterpolant(std::vector<std::unique_ptr<Interpolant>> sources,
                                               std::vector<int> faces)
    : Interpolant("Picked Faces Interpolant"), sources_(std::move(sources)), faces_(std::move(faces)) {
    // The first source speaks for all in domains and rank, so there must be at least one.
    domains_ = sources_.front()->getDomains();
    setQualityRank(sources_.front()->getQualityRank());
}

PickedFacesInterpolant::PickedFacesInterpolant(const PickedFacesInterpolant& o) : Interpolant(o), faces_(o.faces_) {
    for (const auto& source : o.sources_)
        sources_.push_back(source->clone());
}

void PickedFacesInterpolant::getInternalData(size_t, HybridInterpolantData& data, std::string& domain) const {
    data = {}; // faces, not nodes
    domain = domains_.front();
}

Interpolant::Source PickedFacesInterpolant::findSource(const Variable& variable, VarType type,
                                                       std::vector<float>& memory) const {
    const size_t components = variable.isVector() ? 3 : 1;
    const auto append = [&](const float* values, size_t count) {
        memory.insert(memory.end(), values, values + count * components);
    };
    for (const auto& source : sources_)
        if (variable.isVector()) {
            TripletYOLVector values;
            source->interpolate({&variable}, type, values);
            append(reinterpret_cast<const float*>(values.data()), values.size());
        } else {
            FloatYOLVectorConcrete values;
            source->interpolate({&variable}, type, values);
            append(values.data(), values.size());
        }
    // This points into memory, which must stay alive and unchanged until gather has read it.
    return {memory.data(), components, memory.size() / components};
}

void PickedFacesInterpolant::gather(const std::vector<Source>& sources, int components, float* out) const {
    const Source& values = sources.front();
    // After sources of 10 and 5 faces, face 12 is the third of the second source.
    for (const int face : faces_)
        for (int c = 0; c < components; ++c)
            *out++ = face >= 0 && static_cast<size_t>(face) < values.size
                         ? values.data[static_cast<size_t>(face) * values.stride + static_cast<size_t>(c)]
                         : UNDEFINED;
}

} // namespace yol
