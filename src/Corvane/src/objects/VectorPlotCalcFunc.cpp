/*
 * Draws a vector variable as symbols at sampled points, scaled by the length of the vectors.
 * build() checks the variable and samples the locations; draw() then works in two passes over the
 * domains. The first collects the vectors, projects them if asked and finds the longest, and the
 * second turns them into symbols. They cannot be merged, as one scale must hold for all domains
 * and is known only after the first pass.
 */
#include "Corvane/src/objects/VectorPlotCalcFunc.h"

#include "Corvane/src/objects/PointCloudGeometricZAQObject.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/Error/UserMsg.h"
#include "yol/Expressions/UnknownNames.h"
#include "yol/GeometricZAQ/CoordinateFrameZAQObject.h"
#include "yol/GeometricZAQ/ExpectedVariable.h"
#include "yol/GeometricZAQ/GeometricInterfaces.h"
#include "yol/Geometry/Geometry.h"
#include "yol/VariableData/VariableNameUtils.h"
#include "yol/Viewer/GraphicObject.h"

namespace yol {

namespace {

// The part of each vector along a direction, or across it.
void project(TripletYOLVector& vectors, const TripletYOLVector& directions, bool across) {
    // Works in place and expects a direction for each vector, in the same order.
    for (size_t i = 0; i < vectors.size(); ++i) {
        const Triplet vector = vectors[i], direction = directions[i];
        // One undefined operand makes the result undefined; draw() later gives such points the
        // size 0.
        if (vector.isUndefined() || direction.isUndefined()) {
            vectors[i] = Triplet::undefined();
            continue;
        }
        // This is the part along the direction only if that has length 1. For (3, 4, 0) and (1, 0,
        // 0) it is (3, 0, 0), and across it (0, 4, 0) remains.
        const Triplet along = direction * double(vector.dot(direction));
        vectors[i] = across ? vector - along : along;
    }
}

void applyProjection(const GeometricZAQObject& object, Geometry& points, TripletYOLVector& vectors) {
    const std::string projection = object.getValue("Projection Type");
    if (projection == "None")
        return;
    // Both need the normals: 'Normal' keeps the part along them, 'Tangential' what is left without
    // it.
    if (projection == "Normal" || projection == "Tangential") {
        const VectorVariable* normals = points.getVectorVariable("Normal");
        if (!normals)
            throw data::invalid(UserMsg("%1: its locations have no normals.").arg(object.getName()));
        return project(vectors, normals->getTripletValues(), projection == "Tangential");
    }
    if (projection == "Coord Frame") {
        // Frame 'A' and direction 'X' give the name 'A_X'. Of what is parsed from it the origin
        // goes unused, since vectors have no place.
        const std::string axis = object.getValue("Coord Frame") + "_" + object.getValue("Direction");
        Triplet origin, direction;
        if (!CoordinateFrameZAQObject::parseCFString(axis, origin, direction))
            throw data::notFound(UserMsg("%1: there is no coordinate frame '%2'.")
                                     .arg(object.getName())
                                     .arg(object.getValue("Coord Frame")));
        // The same direction for all points, repeated to fit project().
        return project(vectors, TripletYOLVector(vectors.size(), direction), false);
    }
    // What remains is a direction stored as a variable: 'Circumferential' looks for 'Theta
    // Direction', other projections for their own name followed by ' Direction'.
    const std::string name = (projection == "Circumferential" ? "Theta" : projection) + " Direction"; // in a machine
    const VectorVariable* directions = points.getVectorVariable(name);
    if (!directions)
        throw data::notFound(VariableNameUtils::describeMissing(
            name, UserMsg("%1: vectors cannot be projected by '%2' here.").arg(object.getName()).arg(projection)));
    project(vectors, directions->getTripletValues(), false);
}

// In all domains; 0 when nobody knows.
float getLargestValue(const GeometricZAQObject& plot, const std::string& variable, VarType type) {
    // A variable without an object leaves a default range, which must count as unknown for the 0
    // to come out.
    VariableZAQObject* object = VariableUtilities::findVariableObject(variable);
    const VariableZAQObject::Range range =
        object ? object->getRange(type == VarType::Hybrid, plot.getCasesOfRanges()) : VariableZAQObject::Range();
    return range.isKnown() ? range.max : 0;
}

} // namespace

void VectorPlotCalcFunc::build(GeometricZAQObject& object) {
    expectVariable(object, "Variable");
    // The cast throws if the object is of another type, so this function serves point clouds
    // alone.
    dynamic_cast<PointCloudGeometricZAQObject&>(object).sampleLocations();
}

void VectorPlotCalcFunc::draw(GeometricZAQObject& object) {
    // Comes before the check of visibility, so that a plot just hidden leaves nothing in the
    // viewer.
    object.purgeFromViewer();
    if (!object.isVisible(true))
        return;
    const std::string name = object.getValue("Variable");
    const VarType type = Variable::getVarType(object.getValue("Variable Boundary Values"));
    const bool normalised = object.getBoolValue("Normalized");
    object.getGeometry();

    // An arrow as long as a symbol stands for the largest value anywhere, so that plots compare; or where that is not
    // known, for the largest one here.
    float longest = 0;
    // Holds just the domains that have the variable; the second pass runs over these.
    std::map<std::string, TripletYOLVector> vectors;
    for (const std::string& domain : object.getDomainList()) {
        Geometry& points = *object.getGeometryInStorage(domain);
        const VectorVariable* variable = points.getVectorVariable(name);
        // A variable that exists but is no vector is an error at once, while a domain without it
        // is skipped.
        if (!variable && points.getVariable(name))
            throw data::invalid(UserMsg("'%1' is no vector: it has no direction to show.").arg(name));
        if (!variable)
            continue;
        vectors[domain] = variable->getTripletValues({type});
        applyProjection(object, points, vectors[domain]);
        // Measured after the projection, so the fallback scale fits what is shown.
        for (const Triplet& vector : vectors[domain])
            if (!vector.isUndefined())
                longest = std::max(longest, vector.length());
    }

    // Missing in some domains is fine, missing in all is an error, unless there is no geometry and
    // so nothing to look in.
    if (vectors.empty() && object.hasGeometry())
        throw data::notFound(describeUnknownVariable(name, UserMsg("Cannot find variable '%1'.").arg(name)));
    // This range is of the variable itself, not of its projected part, so projected arrows keep
    // their proportion to the whole vectors.
    if (const float largest = getLargestValue(object, name, type); largest > 0)
        longest = largest;

    for (const auto& [domain, directions] : vectors) {
        Geometry& points = *object.getGeometryInStorage(domain);
        FloatYOLVectorConcrete sizes(directions.size());
        // With a longest value of 10, a length of 2.5 gives 0.25, or 1 if normalised. Zero and
        // undefined vectors get 0 even then, and a longest value of 0 never becomes a divisor.
        for (size_t i = 0; i < directions.size(); ++i) {
            const float size = directions[i].isUndefined() ? 0 : directions[i].length();
            sizes[i] = size == 0 || longest == 0 ? 0 : normalised ? 1 : size / longest;
        }
        SymbolInstancing symbols;
        symbols.setSymbol(object.getValue("Symbol"));
        symbols.setLocations(getShownVertices(object, points));
        symbols.setDirections(directions);
        symbols.setScales(sizes);
        symbols.setScaleFactor(object.getFloatValue("Symbol Size") * SymbolGeometricZAQObject::getSymbolFactor());

        GraphicObject graphic;
        graphic.setPath(object.getPath());
        graphic.setDomain(domain);
        object.applyColours(graphic, domain);
        // An empty name means that no variable gives the colour.
        if (const std::string colour = object.getColourVariableName(); !colour.empty())
            symbols.addVariable(SymbolInstancing::colour, points.getVariable(colour));
        object.applyRenderParameters(graphic);
        graphic.setSymbolInstancing(symbols);
        object.draw(&graphic);
    }
}

} // namespace yol

// Declared extern "C" in the header, so it can be found by its plain name. Each call makes a new
// object.
yol::CalcBase* getInstance_VectorPlotCalcFunc() {
    return new yol::VectorPlotCalcFunc;
}
