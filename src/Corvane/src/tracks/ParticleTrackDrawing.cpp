// How particle tracks are shown: lines, the numbers of the tracks, and symbols for the particles.

#include "Corvane/src/objects/PointLabels.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/tracks/LineDrawing.h"
#include "Corvane/src/tracks/ParticleGeometry.h"
#include "Corvane/src/tracks/ParticleTrackGeometricZAQObject.h"
#include "Corvane/src/tracks/ParticleTrackUtils.h"
#include "Corvane/src/tracks/TrackSelection.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/Viewer/GraphicObject.h"

namespace yol {

namespace {

// Each source of tracks has its own names for what symbols need.
struct SymbolVariables {
    // Holds either one name or three in the order x, y, z. findVelocities tells the two cases
    // apart by this count.
    Names velocity; // a vector, or its components
    std::string diameter;
    std::string orientation{}; // a vector that turns them about their direction
};

// For results and the material "coal" the velocity is "coal.Velocity", while an object "PT 1" with
// a TROV4 file has "Diameter on PT 1". Names from results and from other files go by the material,
// those of TROV4 by the object. Just results give an orientation.
SymbolVariables getSymbolVariables(const ZAQObject& object) {
    const std::string material = ParticleTrackUtils::getMaterial(object) + ".", on = " on " + object.getName();
    if (object.getValue("Option") == "From Res")
        return {{material + "Velocity"}, material + "Mean Particle Diameter", material + "Vorticity Direction"};
    if (object.getValue("Track File Type") == "TROV4")
        return {{"U Velocity" + on, "V Velocity" + on, "W Velocity" + on}, "Diameter" + on};
    return {{material + "Particle X Velocity", material + "Particle Y Velocity", material + "Particle Z Velocity"},
            material + "Particle Diameter"};
}

// Empty when the tracks don't tell.
TripletYOLVector findVelocities(Geometry& tracks, const Names& names) {
    if (names.size() == 1) {
        const VectorVariable* vector = tracks.getVectorVariable(names[0]);
        return vector ? vector->getTripletValues() : TripletYOLVector();
    }
    TripletYOLVector velocities(tracks.getVertices().size());
    for (size_t c = 0; c < 3; ++c) {
        const auto* component = dynamic_cast<const ScalarVariable*>(tracks.getVariable(names[c]));
        // One missing component discards the others too, so symbols don't point along a direction
        // that is partly made of zeros.
        if (!component)
            return {};
        const FloatYOLVector& values = component->getFloatValues();
        for (size_t i = 0; i < velocities.size(); ++i)
            velocities[i][c] = values[i];
    }
    return velocities;
}

// None when "Symbol Size" differs from point to point.
std::optional<float> findUniformSize(const ZAQObject& object) {
    // An expression or the name of a variable has no single number, and asking for one throws.
    // That is an expected case here, not a failure.
    try {
        return object.getFloatValue("Symbol Size");
    } catch (const Error&) {
        return {};
    }
}

// The size at each vertex, by which that of all symbols is multiplied; empty when they are all alike.
FloatYOLVectorConcrete findScales(GeometricZAQObject& object, Geometry& tracks, bool hasUniformSize) {
    const bool isByDiameter = object.getValue("Symbol Size Option") == "Particle Diameter";
    if (!isByDiameter && hasUniformSize)
        return {};
    // When the size is not a number, its text serves as the name of the variable to evaluate on
    // the tracks.
    const std::string name = isByDiameter ? getSymbolVariables(object).diameter : object.getValue("Symbol Size");
    if (!tracks.getVariable(name))
        throw data::error(isByDiameter ? UserMsg("Cannot scale tracks by diameter - required variable '%1' is missing.")
                                             .arg("Particle Diameter")
                                       : UserMsg("Could not evaluate expression '%1' on track geometry.").arg(name));
    // The diameters are multiplied by "Symbol Size", which therefore has to be one number in this
    // mode.
    if (isByDiameter && !hasUniformSize)
        throw data::error(
            UserMsg("Cannot specify non-numeric Scale if 'Size Option' parameter is 'Particle Diameter'."));
    FloatYOLVectorConcrete scales = getVertexValues(tracks, name, VarType::Current);
    if (object.getValue("Symbol Scale Type") != "Relative")
        return scales;

    // Diameters use the global range, so that equal particles get equal symbols in different
    // domains. An expression is measured by its local range.
    const auto [min, max] =
        object.getVariableRangeForType(isByDiameter ? "Global" : "Local", name, VarType::Current, VarLocation::Vertex);
    // With a range of 2 to 10 and a factor of 0.5, zero is 1: the value 10 gives a scale of 1 and
    // the value 2 gives 1/9. A factor of 1 shrinks the smallest to nothing, and a factor of 0
    // keeps sizes proportional to the values.
    const float zero = min * object.getFloatValue("Size Range Factor");
    // Without a spread the division below would fail, so the symbols are drawn alike.
    if (min == max || zero == max)
        return {};
    // Undefined values get the scale 0, so their symbols have no size.
    for (float& scale : scales)
        scale = isDefined(scale) ? (scale - zero) / (max - zero) : 0;
    return scales;
}

// A time given by the user needs no results. Otherwise it is the current time of the domain, and
// without one drawParticles shows no symbols.
std::optional<float> findLatestSymbolTime(const ZAQObject& object, const std::string& domain) {
    if (object.getValue("Symbol Max Time Selection") == "User Specified")
        return object.getFloatValue("Symbol Start Time");
    const TROVDIImp* results = OpenCases::getDI(domain, "");
    return results ? findCurrentTime(*results) : std::nullopt;
}

void drawParticles(GeometricZAQObject& object, const std::string& domain, Geometry& tracks) {
    const std::optional<float> latest = findLatestSymbolTime(object, domain);
    if (!latest)
        return;
    const std::string time = ParticleTrackUtils::getFileTimeVarName(object);
    if (!tracks.getVariable(time))
        throw data::error(UserMsg("Cannot find variable '%1'.").arg(time));
    // Symbols run backwards in time, so the "start" is the latest moment and the "stop" the
    // earliest. A stop later than the start gives no symbols.
    const SymbolTimes times{*latest, object.getFloatValue("Symbol Stop Time"),
                            object.getFloatValue("Symbol Time Interval")};
    const std::optional<float> size = findUniformSize(object);
    const FloatYOLVectorConcrete scales = findScales(object, tracks, size.has_value());
    const SymbolVariables names = getSymbolVariables(object);
    const TripletYOLVector velocities = findVelocities(tracks, names.velocity);
    const VectorVariable* orientations =
        names.orientation.empty() ? nullptr : tracks.getVectorVariable(names.orientation);
    // Unless the scale is relative, sizes are true lengths, and a symbol measured in pixels can't
    // show them.
    const bool hasLength = object.getValue("Symbol Scale Type") != "Relative";
    std::string symbol = object.getValue("Track Symbol");
    if (hasLength && symbol == "Point2D") // which is measured in pixels
        symbol = "Ball";
    // True lengths must not be changed by a general factor, so theirs is 1. Relative sizes follow
    // the symbol factor, halved for symbols other than "Point2D".
    const float sizeOfOne = hasLength             ? 1
                            : symbol == "Point2D" ? SymbolGeometricZAQObject::getSymbolFactor(symbol)
                                                  : SymbolGeometricZAQObject::getSymbolFactor() / 2;
    // The lists are passed by pointer and must outlive this call, which is why they are held in
    // variables above. Empty ones become null: symbols then point along x or keep one common size.
    drawSymbols(object, domain,
                {.symbol = symbol,
                 .size = size.value_or(1) * sizeOfOne,
                 .places = findSymbolPlaces(tracks, getVertexValues(tracks, time, VarType::Current), times),
                 .directions = velocities.empty() ? nullptr : &velocities,
                 .orientations = orientations ? &orientations->getTripletValues() : nullptr,
                 .scales = scales.empty() ? nullptr : &scales});
}

// The label is the number of the track, placed at the vertex where the track starts, so it stays
// right when some tracks are left out.
void drawLabels(GeometricZAQObject& object, const std::string& domain, ParticleGeometry& tracks) {
    std::vector<PointLabel> labels;
    for (const TrackLines::Start& start : tracks.getStartLocations())
        labels.push_back({std::to_string(start.track), start.point});
    drawPointLabels(object, domain, labelsSubObject, tracks, labels, false);
}

} // namespace

void ParticleTrackGeometricZAQObject::render() {
    drawInEachDomain(*this, [&](const std::string& domain, Geometry& tracks) {
        // Called even when tracks are switched off, because drawLines itself then removes the old
        // ones. Labels and symbols need no such call, as drawInEachDomain has already deleted
        // them.
        drawLines(*this, domain, {"Draw Tracks", "Track Drawing Mode", "Track Line Width", "Track Size"}, nullptr);
        // The cast relies on the geometries of this object being ParticleGeometry, which alone
        // knows where tracks start.
        if (getBoolValue("Show Track Labels"))
            drawLabels(*this, domain, static_cast<ParticleGeometry&>(tracks));
        if (getBoolValue("Draw Symbols"))
            drawParticles(*this, domain, tracks);
    });
}

} // namespace yol
