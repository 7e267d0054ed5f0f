#include "Corvane/src/compare/TwinFaces.h"

#include "Corvane/src/compare/SubtractedValues.h"
#include "yol/Geometry/PartsOfFaces.h"
#include "yol/Geometry/PlacesOnFaces.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/Utilities/parallelFor.h"

#include <atomic>

namespace yol {

bool takeValuesOfFaces(Geometry& twin, const Geometry& shown, double beside) {
    const std::vector<Interpolant*> toFaces = shown.getFaceInterpolants();
    if (shown.getNumFaces() == 0)
        return false;
    std::vector<int> firstFaces{0};
    for (const ShapeSet* set : shown.getFaceSets())
        firstFaces.push_back(firstFaces.back() + int(set->size()));
    shown.getFaceTree(); // before many threads search
    const std::vector<std::span<const int>> faces = listFaces(twin);
    std::vector<int> places(faces.size());
    TripletYOLVector middles(faces.size());
    std::atomic<bool> areAllThere = true;
    parallelFor(faces.size(), 1 << 9, [&](size_t begin, size_t end) {
        Triplet place;
        std::vector<float> weights;
        for (size_t i = begin; i < end; ++i) {
            const FacePolygon face(faces[i].size(), [&](size_t k) { return twin.getVertices()[size_t(faces[i][k])]; });
            const std::optional<TripletD> normal = face.normal();
            middles[i] = Triplet(face.centreOfArea());
            const double size = std::sqrt(face.areaVector().length());
            const shapeIndex there =
                normal ? shown.findNearestFaceAgainst(-Triplet(*normal), float(size), middles[i], place, weights)
                       : shapeIndex();
            if (there.isValid() && std::abs(TripletD(place - middles[i]).dot(*normal)) <= beside * size)
                places[i] = firstFaces[size_t(there.first)] + there.second;
            else
                areAllThere = false;
        }
    });
    if (areAllThere && !toFaces.empty())
        twin.addInterpolant(PartsOfFaces::makeAt(*toFaces.front(), shown, places, middles));
    return areAllThere;
}

// As one kind of values, wherever they come from.
static std::unique_ptr<Variable> copyFaces(const Variable& values) {
    const Variable::Description onFaces{VarType::Current, VarLocation::Face};
    if (const auto* vector = dynamic_cast<const VectorVariable*>(&values))
        return std::make_unique<VectorVariable>(TripletYOLVector(vector->getTripletValues(onFaces)),
                                                VarType::Expression, VarLocation::Face);
    return std::make_unique<ScalarVariable>(
        FloatYOLVectorConcrete(static_cast<const ScalarVariable&>(values).getFloatValues(onFaces)), VarType::Expression,
        VarLocation::Face);
}

std::unique_ptr<Variable> subtractOnFaces(const std::string& variable, Geometry& part, Geometry& twin,
                                          bool isOwnFirst) {
    const auto isOnFaces = [&](Geometry& geometry) { // a formula would take the means of its corners
        const Variable* const values = geometry.hasFaceData() || hasValuesOfFacesOrElements(geometry)
                                           ? geometry.getVariable(variable, false, VarLocation::Face)
                                           : nullptr;
        return values && isDefined(values->getMin(VarType::Current, VarLocation::Face));
    };
    if (!isOnFaces(part) && !isOnFaces(twin))
        return nullptr;
    PointsOfGeometry here(part, VarLocation::Face), there(twin, VarLocation::Face);
    const Variable *const own = here.find(variable), *const theirs = there.find(variable);
    return own && theirs ? subtractAt(VarLocation::Face, *copyFaces(*own), *copyFaces(*theirs), isOwnFirst) : nullptr;
}

} // namespace yol
