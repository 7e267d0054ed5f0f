#include "Corvane/src/streamlines/StreamlineZAQObject.h"

#include "Corvane/src/streamlines/StreamGeometry.h"
#include "Corvane/src/tracks/LineDrawing.h"
#include "Corvane/src/variables/RelatedVariables.h"
#include "yol/GeomDataAccess/Locations.h"

namespace yol {

namespace {

void drawParticles(StreamlineZAQObject& object, StreamGeometry& lines, const VectorVariable* orientations) {
    static const std::set<std::string> compact = {"Ball", "Crosshair", "Cube", "Octahedron"};
    const std::string symbol = object.getValue("Stream Symbol");
    const float size = object.getFloatValue("Symbol Size") * SymbolGeometricZAQObject::getSymbolFactor(symbol);
    const SymbolTimes times{object.getFloatValue("Symbol Start Time"), object.getFloatValue("Symbol Stop Time"),
                            object.getFloatValue("Symbol Time Interval")};
    const std::string time = StreamGeometry::getTimeName(object.getName());
    drawSymbols(object, lines.getDomain(),
                {.symbol = symbol,
                 .size = compact.contains(symbol) ? size / 2 : size,
                 .places = findSymbolPlaces(lines, getVertexValues(lines, time, VarType::Current), times),
                 .directions = &lines.getVectorVariable(StreamGeometry::velocityName)->getTripletValues(),
                 .orientations = orientations ? &orientations->getTripletValues() : nullptr});
}

} // namespace

StreamlineZAQObject::~StreamlineZAQObject() {
    if (!getPath().empty()) // else a prototype
        setRelatedVariables(*this, {});
}

std::string StreamlineZAQObject::getColourVariableName() const {
    if (getColourMode() == "Time")
        return StreamGeometry::getTimeName(getName());
    if (getColourMode() == "Unique")
        return StreamGeometry::getNumberName(getName());
    return PointCloudGeometricZAQObject::getColourVariableName();
}

void StreamlineZAQObject::render() {
    const bool isRibbon = getValue("Stream Drawing Mode") == "Ribbon", hasSymbols = getBoolValue("Draw Symbols");
    const bool needsDirections = isRibbon || (hasSymbols && getValue("Stream Symbol") != "Ball");
    bool areKnown = false;
    drawInEachDomain(*this, [&](const std::string& domain, Geometry& geometry) {
        auto& lines = static_cast<StreamGeometry&>(geometry);
        if (needsDirections && !std::exchange(areKnown, true)) { // of all domains at once
            std::vector<StreamGeometry*> all;
            for (Geometry* each : getGeometryInStorage())
                all.push_back(static_cast<StreamGeometry*>(each));
            StreamGeometry::findDirections(all, getTriplet("Stream Initial Direction"));
        }
        VectorVariable* directions = needsDirections ? lines.getDirections() : nullptr;
        drawLines(*this, domain, {"Draw Streams", "Stream Drawing Mode", "Streamline Width", "Stream Size"},
                  isRibbon ? directions : nullptr);
        if (hasSymbols)
            drawParticles(*this, lines, directions);
    });
}

void StreamlineZAQObject::describeVariables(bool areThere) {
    if (areThere)
        setRelatedVariables(
            *this, {describeVariable(StreamGeometry::getTimeName(getName()), "User Locations and Plots", "s"),
                    describeVariable(StreamGeometry::getNumberName(getName()), "User Locations and Plots", "")});
    else
        setRelatedVariables(*this, {});
}

} // namespace yol
