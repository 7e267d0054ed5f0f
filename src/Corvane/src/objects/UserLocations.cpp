/*
 * Makes polylines and user surfaces by the way named in their 'Option' value. Two tables map each
 * option to a builder; buildBy() looks the option up, drops the variables of an earlier option
 * where the new one brings none, and runs the builder on the object. The builders for a contour's
 * line or band are here too and share takeLevel(). Further surface options can be added at run
 * time, which must happen before a surface that uses them is built.
 */
#include "Corvane/src/objects/UserLocations.h"

#include "Corvane/src/objects/ContourZAQObject.h"
#include "Corvane/src/objects/LocationBuilders.h"
#include "Corvane/src/variables/RelatedVariables.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeomDataAccess/SampledSurface.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/CutPart.h"
#include "yol/Geometry/SurfaceOps.h"

namespace yol {

// `place` is a parameter whose default is evaluated at the call, so the error carries the caller's
// place.
[[noreturn]] void refuse(const GeometricZAQObject& object, const std::string& reason, const CodePlace& place) {
    throw data::invalid(UserMsg("%1: %2").arg(object.getName()).arg(reason), place);
}

namespace {

// A line of a contour, or the band below it.
void takeLevel(GeometricZAQObject& object, bool wantsBand) {
    // The cast gives null for a location of another kind, which is refused by name.
    auto* contour = dynamic_cast<ContourZAQObject*>(&getLocation(object, "Contour Name"));
    if (!contour)
        refuse(object, "'" + object.getValue("Contour Name") + "' is no contour.");
    // Called for its effect alone, ahead of reading the levels and contours.
    contour->getGeometry();
    // The user counts from 1, the arrays from 0. Bands number one more than levels: with 3 levels,
    // 4 is a valid band (index 3) but is refused for a line.
    const int level = object.getIntValue("Contour Level") - 1;
    const int count = static_cast<int>(contour->getLevels().size()) + wantsBand;
    if (level < 0 || level >= count)
        refuse(object, "'Contour Level' must be from 1 to " + std::to_string(count) + ".");
    // A domain without bands or lines gets no entry.
    Parts parts;
    for (const auto& [domain, contours] : contour->contours)
        if (wantsBand && contours.bands)
            parts[domain] = SurfaceOps::select(
                *contours.bands, [&](size_t face, std::span<const int>) { return contours.bandOfFace[face] == level; },
                nullptr);
        else if (!wantsBand && contours.lines)
            parts[domain] = std::make_unique<CutPart>(
                std::move(*SurfaceOps::select(*contours.lines, nullptr,
                                              [&](size_t line) { return contours.levelOfSegment[line] == level; })),
                onlyTouches(*contours.lines));
    // Must come before the next call, which moves the parts away.
    keepInDomainsOf(object, *contour, parts);
    setDomainGeometry(object, std::move(parts));
    explainIfEmpty(object, {contour}, UserMsg("'%1' has nothing at this level.").arg(contour->getName()));
}

void takeContourLine(GeometricZAQObject& line) {
    takeLevel(line, false);
}
void takeContourBand(GeometricZAQObject& surface) {
    takeLevel(surface, true);
}

using Builder = void (*)(GeometricZAQObject&);

struct Option {
    Builder build;
    bool bringsVariables = false; // else those of an earlier option go
};
using Options = std::map<std::string, Option>;

const Options polylineOptions = {{"From File", {readPolyline, true}},
                                 {"Boundary Intersection", {intersectBoundaries}},
                                 {"From Contour", {takeContourLine}}};
// Not const, unlike the polyline table: addUserSurfaceOption() writes to it.
Options surfaceOptions = {{"From File", {readSurface, true}},          {"From STL File", {readTriangles}},
                          {"Boundary Intersection", {clipBoundaries}}, {"From Contour", {takeContourBand}},
                          {"Transformed Surface", {transformSurface}}, {"Offset From Surface", {offsetSurface}}};

void buildBy(const Options& options, GeometricZAQObject& object) {
    const std::string option = object.getValue("Option");
    const auto found = options.find(option);
    if (found == options.end())
        refuse(object, "it cannot be made by '" + option + "'.");
    // Cleared before the builder runs, so that nothing the builder sets is lost.
    if (!found->second.bringsVariables)
        setRelatedVariables(object, {});
    found->second.build(object);
}

} // namespace

void buildPolyline(GeometricZAQObject& line) {
    buildBy(polylineOptions, line);
}

// Replaces an option of the same name. It counts as bringing variables, so buildBy() leaves the
// old ones in place and the builder has to set them itself.
void addUserSurfaceOption(const std::string& option, Builder build) {
    surfaceOptions[option] = {build, true};
}

void buildUserSurface(GeometricZAQObject& surface) {
    buildBy(surfaceOptions, surface);
}

} // namespace yol
