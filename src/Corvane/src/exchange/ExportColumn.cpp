/*
 * Turns the name of a column into a recipe for its numbers, and applies that recipe to one
 * geometry after another. The constructor settles source, reading, title and conversion once. Then
 * read() gathers the arrays of a geometry, either borrowed from it or owned by the Values, and
 * get() picks one vertex, turns it into the frame, reduces it to what the reading asks for and
 * converts the units. An unknown variable is refused at construction, whereas one that a single
 * geometry lacks gives Values that don't exist.
 */
#include "Corvane/src/exchange/ExportColumn.h"

#include "Corvane/src/exchange/ExportKinds.h"
#include "Corvane/src/formulas/ValuesOfWalls.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/variables/GeomVariableUtils.h"
#include "Corvane/src/variables/PostExpressionServer.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Expressions/UnknownNames.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

namespace yol {

namespace {

DataStorage& store() {
    return *DataStorage::instance();
}

bool hasMultiPhaseDomain() {
    return std::ranges::any_of(store().getLoadedDomains(),
                               [](const std::string& domain) { return store().isMultiPhase(domain); });
}

// A variable of the user's is made from the values that others show at boundaries, or from those of walls themselves.
void warnOfOtherValues(const ZAQObject& variable, VarType wanted) {
    // Only a conservative export of a user variable made from an expression can mix in other
    // boundary values this way.
    if (wanted != VarType::Conservative || !variable.isA("user-variable") ||
        variable.getValue("Recipe") != "Expression")
        return;
    const std::set<std::string> used =
        ExpressionEvaluator::getVariablesUsed({variable.getValue("Expression"), variable.getValue("X Expression"),
                                               variable.getValue("Y Expression"), variable.getValue("Z Expression")},
                                              true, variable.getName());
    // The first source whose boundary values differ ends the search, so a variable gives at most
    // one warning however many sources it has.
    for (const std::string& name : used)
        if (const ZAQObject* source = store().getVariableObject(name);
            source && source->getBoolValue("Has Hybrid Values") &&
            Variable::getVarType(source->getValue("Boundary Values")) != wanted)
            return warnOfExport(UserMsg("'%1' is written with the values that '%2' shows at boundaries now: '%3'.")
                                    .arg(variable.getName())
                                    .arg(name)
                                    .arg(source->getValue("Boundary Values")));
}

} // namespace

ExportColumn::ExportColumn(const std::string& name, const ExportUnits& units, const Options& options)
    : name_(name), title_(name), variable_(name), options_(options) {
    // The position modulo 3 is the component: 'y' is at 1 and 'Y' at 4, and both give 1. Without
    // the test of the size, a longer name that begins with one of these letters would be taken for
    // an axis.
    const size_t axis = name.size() == 1 ? std::string_view("xyzXYZ").find(name[0]) : std::string_view::npos;
    if (axis != std::string_view::npos) {
        source_ = Source::vertices;
        reading_ = Reading::component;
        component_ = axis % 3;
        conversion_ = units.ofCoordinates();
    } else if (name == "Node Number") {
        source_ = Source::nodeNumber;
    } else if (name == "Heat Flow") {
        source_ = Source::heatFlow;
        // The column keeps its name but reads the flux, which compute() multiplies by the vertex
        // areas. That is why the units are those of power.
        variable_ = "Heat Flux";
        conversion_ = units.ofQuantity("Power");
    } else if (name == "Temperature" && hasMultiPhaseDomain()) {
        const ZAQObject* common = store().getVariableObject(name);
        // The stored variable is read only if it is a fundamental one; otherwise compute() makes
        // the mixture of the phases.
        source_ = common && common->isA("fundamental-variable") ? Source::variable : Source::mixtureTemperature;
        title_ = "Bulk Temperature";
        conversion_ = units.ofQuantity("Temperature");
    } else if (name.starts_with(velocityDirectionMark)) {
        // Name and title must both be set before describeVariable(), which takes a difference
        // between them as a sign that the whole vector is needed. "Velocity u" behind the mark
        // gets the title "Velocity Direction u".
        name_ = name.substr(velocityDirectionMark.size());
        title_ = StringUtilities::replaceSubstring(name_, "Velocity", "Velocity Direction");
        describeVariable(name_, units);
        if (reading_ != Reading::component)
            refuseExport(UserMsg("Bad cast of variable '%1' to %2.").arg(name_).arg("VectorVariable"));
        reading_ = Reading::direction;
        // A direction has no units, so the conversion that describeVariable() found for the
        // velocity is dropped.
        conversion_ = {};
    } else {
        describeVariable(name == "r" && !store().hasVariableObject(name) ? "Radius" : name, units);
    }
}

void ExportColumn::describeVariable(const std::string& name, const ExportUnits& units) {
    // A name that is not stored yet may still be one that can be made on demand, so the lookup
    // below comes after this attempt.
    if (!store().hasVariableObject(name))
        PostExpressionServer::makeNamedVariable(name);
    const ZAQObject* object = store().getVariableObject(name);
    if (!object)
        refuseExport(findNamedObject(name)
                         ? UserMsg("%1 is not a Variable object.").arg(name)
                         : describeUnknownVariable(name, UserMsg("Variable '%1' does not exist.").arg(name)));
    warnOfOtherValues(*object, options_.type);
    variable_ = object->getName();
    conversion_ = units.ofVariable(*object);
    isVector_ = PostExpressionServer::countComponents(*object) > 1;
    // One component can be neither turned into a frame nor normalized without the other two. Such
    // a scalar is therefore read from its parent vector, and its index, which counts from 1,
    // becomes one from 0: index 3 gives component 2.
    const bool needsWholeVector = options_.frame || name_ != title_;
    if (isVector_) {
        reading_ = options_.showsVectorsAsScalars ? Reading::length : Reading::vector;
    } else if (needsWholeVector && object->getValue("Recipe") == "Vector Component") {
        reading_ = Reading::component;
        variable_ = object->getValue("Variable");
        component_ = static_cast<size_t>(object->getIntValue("Component Index") - 1);
    }
}

// The writer tells the user of the columns that a location lacks.
const Variable* ExportColumn::findVariable(Geometry& geometry) const {
    // Handlers are tried in order, so the two that rethrow must stand before the general one. Any
    // other Error counts as a variable that this geometry lacks.
    try {
        return geometry.getVariable(variable_);
    } catch (const file::error&) {
        throw;
    } catch (const data::error&) { // the results cannot be read
        throw;
    } catch (const Error&) {
        return nullptr;
    }
}

// Makes the numbers that are not stored as a variable, from the current values whatever type the
// options ask for. Null means that the geometry has no such data.
std::unique_ptr<FloatYOLVector> ExportColumn::compute(Geometry& geometry) const {
    if (source_ == Source::mixtureTemperature) {
        auto mixture = GeomVariableUtils::calculateMixture("Temperature", geometry, VarType::Current);
        return mixture ? std::make_unique<FloatYOLVectorConcrete>(std::move(*mixture)) : nullptr;
    }
    const FloatYOLVector* flux = GeomVariableUtils::getScalars(findVariable(geometry), VarType::Current);
    if (!flux)
        return nullptr;
    const FloatYOLVector& areas = geometry.getVertexAreas();
    // Starts undefined, so a vertex without a flux stays so, and takes the shorter length, so that
    // neither array is read past its end. A flux of 200 on an area of 0.5 gives 100.
    auto flow = std::make_unique<FloatYOLVectorConcrete>(std::min(flux->size(), areas.size()), UNDEFINED);
    for (size_t i = 0; i < flow->size(); ++i)
        if (isDefined((*flux)[i]))
            (*flow)[i] = (*flux)[i] * areas[i];
    return flow;
}

// The result points back to this column, so the column must stay where it is while the Values are
// in use; a vector of columns must not grow meanwhile.
ExportColumn::Values ExportColumn::read(Geometry& geometry) const {
    Values values;
    values.column_ = this;
    if (source_ == Source::vertices) {
        values.vectors_ = &geometry.getVertices();
    } else if (source_ != Source::variable) {
        values.computed_ = compute(geometry);
        values.scalars_ = values.computed_.get();
    } else {
        // Hybrid values are evaluated with the walls where that is possible. A null result falls
        // back to the variable of the geometry itself.
        if (options_.type == VarType::Hybrid && findVariable(geometry))
            values.withWalls_ = evaluateWithWalls(variable_, geometry);
        const Variable* const variable = values.withWalls_ ? values.withWalls_.get() : findVariable(geometry);
        if (reading_ == Reading::scalar)
            values.scalars_ = GeomVariableUtils::getScalars(variable, options_.type);
        else
            values.vectors_ = GeomVariableUtils::getVectors(variable, options_.type);
    }
    return values;
}

// On false the numbers are left untouched. On true only the first is set, unless the reading is a
// whole vector, which matches getWidth().
bool ExportColumn::Values::get(size_t vertex, TripletD& numbers) const {
    const ExportColumn& column = *column_;
    if (scalars_) {
        if (vertex >= scalars_->size() || !isDefined((*scalars_)[vertex]))
            return false;
        numbers[0] = column.conversion_((*scalars_)[vertex]);
        return true;
    }
    if (!vectors_ || vertex >= vectors_->size() || (*vectors_)[vertex].hasInvalidComponent())
        return false;
    TripletD vector((*vectors_)[vertex]);
    if (const std::optional<Frame>& frame = column.options_.frame) {
        // Only points depend on the origin. With the origin at (1, 0, 0) and unrotated axes, the
        // point (3, 2, 0) becomes (2, 2, 0), while a velocity of (3, 2, 0) stays as it is.
        if (column.source_ == Source::vertices)
            vector -= TripletD(frame->origin);
        const auto along = [&](size_t axis) { return vector.dot(TripletD(frame->axes[axis])); };
        // All three projections are worked out before the assignment, so each of them still sees
        // the old vector.
        vector = {along(0), along(1), along(2)};
    }
    // This must come before the component is picked: (3, 4, 0) with component 0 gives 0.6, not 3.
    if (column.reading_ == Reading::direction)
        vector.normalize();
    if (column.reading_ == Reading::vector)
        numbers = vector * column.conversion_.scale;
    else
        numbers[0] =
            column.conversion_(column.reading_ == Reading::length ? vector.length() : vector[column.component_]);
    return true;
}

} // namespace yol
