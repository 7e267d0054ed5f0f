/*
 * Appends, for each face of a geometry, the centre of the domain element that its interpolant
 * names, or nothing if there is no domain or neither kind of interpolant.
 */
#include "Corvane/src/store/DrelinFaceCenterCalculator.h"

#include "yol/Geometry/Geometry.h"

namespace yol {

void DrelinFaceCenterCalculator::calculate(const Geometry& geometry, TripletYOLVector& centres) const {
    const GeometryInfoInterface* info = Geometry::getGeometryInfo();
    const Geometry* domain = info ? info->getDomainGeometry(geometry.getDomain()) : nullptr;
    const auto append = [&](const auto* interpolant) {
        // The centres of all sets form one list: sets of 10 and 5 elements give 0, 10, 15, so
        // element 2 of set 1 is number 12.
        std::vector<size_t> first{0}; // element of each set, among all
        for (const ShapeSet* set : domain->getElementSets())
            first.push_back(first.back() + set->size());
        const TripletYOLVector& elements = domain->getElementCenters();
        for (const std::string& name : geometry.getFaceSetNames())
            for (const auto& face : interpolant->getFaceSetData(name)) {
                const auto set = static_cast<size_t>(face.set);
                // A negative set becomes huge in the cast and fails the test. Such faces get an
                // undefined centre, which keeps centres in step with the faces.
                const size_t element = set < first.size() ? first[set] + static_cast<size_t>(face.element) : SIZE_MAX;
                centres.push_back(element < elements.size() ? elements[element] : Triplet::undefined());
            }
    };
    if (!domain)
        return;
    if (const auto* faces =
            dynamic_cast<const FaceToFaceInterpolant*>(geometry.getInterpolant("Face To Face Interpolant")))
        append(faces);
    else if (const auto* cut =
                 dynamic_cast<const ElementToFaceInterpolant*>(geometry.getInterpolant("Element To Face Interpolant")))
        append(cut);
}

} // namespace yol
