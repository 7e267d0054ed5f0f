#include "Corvane/src/structure/LoadedPart.h"

#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/structure/VorynGeometry.h"
#include "Corvane/src/structure/WallLoads.h"
#include "yol/DataHandling/WeightedSum.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/FacePolygon.h"
#include "yol/Geometry/PointsOfGeometry.h"

namespace yol {

namespace {

bool isFormula(const std::string& variable) {
    return !Geometry::getGeometryInfo()->getVariableExpressions(variable).empty();
}

} // namespace

LoadedPart::LoadedPart(VorynGeometry& surface) : surface_(surface) {
    setName(surface.getName());
    setDomain(PointsOfGeometry::findHomeDomain(surface));
    const ElementAreas& areas = surface.getCorners().getAreas();
    size_t element = 0;
    for (const std::string& name : surface.getFaceSetNames()) {
        const ShapeSet& from = *surface.getFaceSet(name);
        std::vector<int> corners;
        for (size_t i = 0; i < from.size(); ++i, ++element) {
            if (areas.getCover(element) <= 0)
                continue;
            const FacePolygon polygon(from[i], surface.getVertices());
            const bool isWhole = areas.isWhole(element);
            const double scale = isWhole ? 1 : std::sqrt(areas.getCover(element));
            const TripletD middle = isWhole ? polygon.mean() : TripletD(areas.getMiddle(element));
            for (size_t k = 0; k < polygon.size(); ++k) {
                corners.push_back(static_cast<int>(getVertices().size()));
                getVertices().push_back(Triplet(middle + (polygon[k] - polygon.mean()) * scale));
                elements_.push_back(element);
                nodes_.push_back(static_cast<size_t>(from.getVertices(i)[k]));
            }
        }
        if (!corners.empty()) {
            const size_t cornersOfOne = from.getVertices(0).size();
            std::ranges::copy(corners, addFaceSet(name, from.getType(), corners.size() / cornersOfOne)->vertices());
        }
    }
}

bool LoadedPart::isFromBoundary(const std::string& variable) {
    if (VorynGeometry::isGeometric(variable))
        return false;
    const std::vector<std::string> texts = getGeometryInfo()->getVariableExpressions(variable);
    const std::set<std::string> used = ExpressionEvaluator::getVariablesUsed(texts, false, variable);
    return texts.empty() ||
           std::ranges::any_of(used, [&](const std::string& name) { return name != variable && isFromBoundary(name); });
}

Variable* LoadedPart::makeVariable(const std::string& name, bool isExpression, VarLocation location) {
    if (isExpression || location != VarLocation::Vertex || VorynGeometry::isGeometric(name) || isFormula(name))
        return Geometry::makeVariable(name, isExpression, location);
    const GenericZAQObject* object = DataStorage::instance()->getVariableObject(name);
    if (object && object->getValue("Recipe") == "Vector Component")
        return makeComponentVariable(object->getValue("Variable"), name, object->getIntValue("Component Index") - 1,
                                     location);
    std::unique_ptr<Variable> values = takeFromBoundary(name);
    if (!values)
        return Geometry::makeVariable(name, isExpression, location);
    values->setName(name);
    return addVariable(std::move(values), location);
}

std::unique_ptr<Variable> LoadedPart::takeFromBoundary(const std::string& name) {
    for (const WallLoad& load : getWallLoads())
        if (name == load.name + (" on " + surface_.getSurface().getName()))
            return spread(*load.calculateOnElements(surface_));
    const std::unique_ptr<Variable> means = averageOnElements(surface_, name);
    return means ? spread(*means) : nullptr;
}

std::unique_ptr<Variable> LoadedPart::bringToNodes(const Variable& onElements, const Variable* known) const {
    const FloatYOLVector& areas = getVertexAreas();
    std::vector<WeightedSumD> means(surface_.getVertices().size());
    const bool isVector = onElements.isVector();
    const auto read = [&](const Variable& variable, size_t i) {
        return isVector ? static_cast<const VectorVariable&>(variable).getTripletValues()[i]
                        : Triplet(static_cast<const ScalarVariable&>(variable).getFloatValues()[i], 0, 0);
    };
    for (size_t i = 0; i < nodes_.size(); ++i)
        if (const Triplet value = read(onElements, elements_[i]); !value.isUndefined())
            means[nodes_[i]] += {TripletD(value), areas[i]};
    TripletYOLVector values(means.size());
    for (size_t node = 0; node < values.size(); ++node) {
        const Triplet own = known ? read(*known, node) : Triplet::undefined();
        values[node] = own.isUndefined() || means[node].weight <= 0 ? means[node].mean() : own;
    }
    for (const int node : surface_.getCorners().getLooseNodes()) // no element decides on them
        values[static_cast<size_t>(node)] = known ? read(*known, static_cast<size_t>(node)) : Triplet::undefined();
    if (isVector)
        return std::make_unique<VectorVariable>(std::move(values), VarType::Local);
    return std::make_unique<ScalarVariable>(FloatYOLVectorConcrete(FloatYOLVectorComponent(values, 0)), VarType::Local);
}

std::unique_ptr<Variable> LoadedPart::spread(const Variable& onElements) const {
    const auto spreadList = [&](const auto& from, auto to) {
        for (size_t i = 0; i < elements_.size(); ++i)
            to[i] = from[elements_[i]];
        return to;
    };
    if (const auto* vector = dynamic_cast<const VectorVariable*>(&onElements))
        return std::make_unique<VectorVariable>(
            spreadList(vector->getTripletValues(), TripletYOLVector(elements_.size())), VarType::Local);
    return std::make_unique<ScalarVariable>(spreadList(static_cast<const ScalarVariable&>(onElements).getFloatValues(),
                                                       FloatYOLVectorConcrete(elements_.size())),
                                            VarType::Local);
}

} // namespace yol
