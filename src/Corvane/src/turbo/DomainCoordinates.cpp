/*
 * Finds the streamwise and spanwise place of points, and leads from such places back to points,
 * values and directions. A point is first turned into the meridional plane, where the background
 * mesh of a component gives its place. The streamwise number also tells the component: one with
 * offset 2 covers 2 to 3, and the way back starts by looking that up. Nothing here changes the
 * components, so the loops over many points can share them between threads.
 */
#include "Corvane/src/turbo/DomainCoordinates.h"

#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/parallelFor.h"

#include <atomic>

namespace yol {

namespace {

// A search in a mesh costs far more per item than the marking below, which hands parallelFor a
// larger number.
constexpr size_t grain = 1 << 12;

// For each vertex the number of its component, from 1; 0 for none. The later one has the vertices that two share.
std::vector<uint16_t> markComponents(const Geometry& mesh,
                                     const std::vector<const CTransformImp_XYZ2MTS*>& components) {
    // Starts with 0 everywhere, so vertices that no listed element set uses stay without a
    // component.
    std::vector<uint16_t> numbers(mesh.getVertices().size());
    for (size_t c = 0; c < components.size(); ++c)
        for (const int number : components[c]->getElementSetNums())
            if (const ShapeSet* set = mesh.getElementSet(Geometry::getElementSetName(number - 1)))
                parallelFor(set->getNumVertexEntries(), 1 << 18, [&](size_t begin, size_t end) {
                    // Elements of one set share vertices, so two threads may write the same entry
                    // at once; a plain store would be a data race. Both write the same number, so
                    // the order between them doesn't matter. Components take their turn one after
                    // the other, which lets the later one win.
                    for (size_t i = begin; i < end; ++i)
                        std::atomic_ref(numbers[static_cast<size_t>(set->vertices()[i])])
                            .store(static_cast<uint16_t>(c + 1), std::memory_order_relaxed);
                });
    return numbers;
}

} // namespace

TurboPlace DomainCoordinates::find(const Triplet& point) const {
    if (point.hasInvalidComponent())
        return {};
    const MeridionalPoint wanted = cylindrical.toMeridional(point);
    // Where components overlap, the first one in the order of the flow takes the point.
    for (const CTransformImp_XYZ2MTS* component : components)
        if (MeridionalMesh::Place place{}; component->getBackgroundMesh().findInside(wanted, place))
            return component->toPlace(place);
    TurboPlace nearest;
    double shortest = DBL_MAX;
    for (const CTransformImp_XYZ2MTS* component : components) {
        const MeridionalMesh& mesh = component->getBackgroundMesh();
        const MeridionalMesh::Place place = mesh.find(wanted);
        // With equal distances the earlier component keeps the point, as only a shorter one
        // replaces it. Distances are measured in the meridional plane, so the angle of the point
        // plays no part.
        if (const double distance = (mesh.pointAt(place) - wanted).length(); distance < shortest) {
            shortest = distance;
            nearest = component->toPlace(place);
        }
    }
    return nearest;
}

TurboPlaces DomainCoordinates::find(const Geometry& geometry) const {
    const TripletYOLVector& points = geometry.getVertices();
    // Only the first component is asked for element sets; when it has none, vertices are placed by
    // their position alone.
    const bool isSplit =
        geometry.getNumElementSets() > 0 && !components.empty() && !components.front()->getElementSetNums().empty();
    const std::vector<uint16_t> numbers = isSplit ? markComponents(geometry, components) : std::vector<uint16_t>();
    const auto placeOf = [&](size_t i) {
        if (!isSplit || points[i].hasInvalidComponent())
            return find(points[i]);
        if (numbers[i] == 0)
            return TurboPlace();
        // The nearest place in its own component is taken even if the vertex lies slightly
        // outside. A search through the other components could put a vertex at the border into the
        // neighbour, and its element would stretch over both.
        const CTransformImp_XYZ2MTS& component = *components[numbers[i] - 1];
        return component.toPlace(component.getBackgroundMesh().find(cylindrical.toMeridional(points[i])));
    };
    // Both lists have their full size before the threads start, so each thread writes only to
    // entries of its own range.
    TurboPlaces places{FloatYOLVectorConcrete(points.size()), FloatYOLVectorConcrete(points.size())};
    parallelFor(points.size(), grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            const TurboPlace place = placeOf(i);
            places.streamwise[i] = place.streamwise;
            places.span[i] = place.span;
        }
    });
    return places;
}

const CTransformImp_XYZ2MTS* DomainCoordinates::getComponent(float streamwise) const {
    // Goes backwards because neighbours share a border: with offsets 0 and 1, streamwise 1 belongs
    // to the second one, at its inlet. The test comes before the decrement, so the unsigned
    // counter also ends properly when there are no components.
    for (size_t c = components.size(); c-- > 0;)
        if (streamwise >= components[c]->getOffset() && streamwise <= components[c]->getOffset() + 1)
            return components[c];
    return nullptr;
}

const CTransformImp_XYZ2MTS* DomainCoordinates::getOwner(float streamwise) const {
    const CTransformImp_XYZ2MTS* component = getComponent(streamwise);
    return component && component->holds(streamwise) ? component : nullptr;
}

bool DomainCoordinates::isNear(const MeridionalPoint& from, const MeridionalPoint& to) const {
    return std::ranges::any_of(components, [&](const CTransformImp_XYZ2MTS* component) {
        const MeridionalPoint low = component->getBackgroundMesh().low(), high = component->getBackgroundMesh().high();
        // The box of a flat mesh has no thickness in one direction, so it is widened a little: a
        // diagonal of 2 gives 2e-5. The two points may come in any order. A true answer says only
        // that the boxes meet, not that the mesh itself is reached.
        const double rounding = 1e-5 * (high - low).length();
        return std::max(from.axial, to.axial) >= low.axial - rounding &&
               std::min(from.axial, to.axial) <= high.axial + rounding &&
               std::max(from.radial, to.radial) >= low.radial - rounding &&
               std::min(from.radial, to.radial) <= high.radial + rounding;
    });
}

Triplet DomainCoordinates::toCartesian(const TurboPlace& place, double theta) const {
    const CTransformImp_XYZ2MTS* component = getComponent(place.streamwise);
    return component ? cylindrical.toCartesian(component->getPoint(place), theta) : Triplet::undefined();
}

float DomainCoordinates::getValue(CoordVariable variable, const TurboPlace& place) const {
    using Space = TurboTransform::Space;
    const CTransformImp_XYZ2MTS* component = getComponent(place.streamwise);
    if (!component)
        return UNDEFINED;
    const auto local = [&](Space space, double start = 0) {
        return static_cast<float>(start + component->getBackgroundMesh().valueAt(space, component->inMesh(place)));
    };
    switch (variable) {
    case CoordVariable::StreamwiseLocation:
        return place.streamwise;
    case CoordVariable::SpanNormalized:
        return place.span;
    case CoordVariable::Span:
        return local(Space::Span);
    case CoordVariable::MPrimeLocal:
        return local(Space::MPrimeLocal);
    case CoordVariable::MLengthLocal:
        return local(Space::MLengthLocal);
    case CoordVariable::MPrimeNormalized:
        // Normalized values run on through the machine: 0.25 in a component with offset 2 gives
        // 2.25.
        return local(Space::MPrimeNormalized, component->getOffset());
    case CoordVariable::MLengthNormalized:
        return local(Space::MLengthNormalized, component->getOffset());
    case CoordVariable::MPrime:
        // The start depends on the span, since the way through the components before may be longer
        // at the shroud than at the hub.
        return local(Space::MPrimeLocal, component->getStart(Space::MPrimeLocal, place.span));
    case CoordVariable::MLength:
        return local(Space::MLengthLocal, component->getStart(Space::MLengthLocal, place.span));
    default:
        return UNDEFINED;
    }
}

Triplet DomainCoordinates::getDirection(UnitVecVariable direction, const Triplet& point,
                                        const TurboPlace& place) const {
    if (point.hasInvalidComponent())
        return Triplet::undefined();
    if (direction == UnitVecVariable::AxialDirection)
        return cylindrical.getAxisUnitVector();
    if (direction == UnitVecVariable::RadialDirection)
        return cylindrical.getRadialDirection(point);
    if (direction == UnitVecVariable::ThetaDirection)
        return cylindrical.getThetaDirection(point);
    // The directions above need no component, so they have an answer at any valid point; the two
    // below follow the mesh.
    const CTransformImp_XYZ2MTS* component = getComponent(place.streamwise);
    if (!component)
        return Triplet::undefined();
    const auto [along, across] = component->getBackgroundMesh().directionsAt(component->inMesh(place));
    const MeridionalPoint& parts = direction == UnitVecVariable::StreamwiseDirection ? along : across;
    // The mesh knows only axial and radial parts. The radial one is turned to the angle of the
    // point, so the result has no part along theta.
    return cylindrical.getAxisUnitVector() * parts.axial + cylindrical.getRadialDirection(point) * parts.radial;
}

} // namespace yol
