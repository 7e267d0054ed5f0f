// The parts of surfaces and lines where variables keep within limits.
#include "Corvane/src/objects/LocationBuilders.h"
#include "Corvane/src/objects/WidthAcross.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/DomainCutter.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Geometry/CutAtJump.h"
#include "yol/Geometry/CutPart.h"
#include "yol/Geometry/OnSurface.h"
#include "yol/Geometry/SurfaceOps.h"
#include "yol/Utilities/BoolFromEnvironment.h"
#include "yol/Viewer/GraphicObject.h"

namespace yol {

namespace {

// When this is on, buildIsoClip sets a clone of the interpolant that a part returns as the
// interpolant of that part, after the cuts and the choice of faces or lines.
const BoolFromEnvironment leavesFaceValuesOut("TROVPOST_SKIP_ELEMENTINTERPOLANT_FOR_ISOCLIP");

// Of one variable.
struct Limits {
    std::string variable;
    VarType type;
    bool areEqual; // the place where it has the one value
    // With "Equal To" both ends are the same value, so keepWithinLimits can take low for it.
    SurfaceOps::Range range;
};

// Those of one variable together: what is cut in two steps has lost the faces that told of its values. For the same
// reason places, which need none, come last.
std::vector<Limits> findLimits(const GeometricZAQObject& clip) {
    std::vector<Limits> all;
    for (const ZAQObject* limiter : clip.getChildObjectsByType("ISO CLIP LIMITER")) {
        const std::string variable = limiter->getValue("Variable"), operation = limiter->getValue("Limiter Operation");
        const VarType type = Variable::getVarType(limiter->getValue("Variable Boundary Values"));
        const float value = GeometricZAQObject::getFloatValueOf(variable, *limiter, "Value");
        const bool isEqual = operation == "Equal To";
        // Limiters of the same variable and boundary type share an entry, unless one is "Equal
        // To", which gets its own. From lower limits 2 and 5 and an upper limit 9 comes one range
        // from 5 to 9.
        auto own = std::ranges::find_if(all, [&](const Limits& one) {
            return !isEqual && !one.areEqual && one.variable == variable && one.type == type;
        });
        if (own == all.end())
            own = all.insert(own, {variable, type, isEqual, {}});
        // An operation other than "Less Or Equal To" sets the lower end, and the tightest limit
        // wins at both ends. "Equal To" passes here and below, which makes low and high equal.
        if (operation != "Less Or Equal To")
            own->range.low = std::max(own->range.low, value);
        if (isEqual || operation == "Less Or Equal To")
            own->range.high = std::min(own->range.high, value);
    }
    // The partition is stable, so within the axes and within the other variables the order of the
    // limiters stays.
    std::ranges::stable_partition(all, [](const Limits& one) { return !findAxis(one.variable); });
    return all;
}

// One level for each end that is defined: a range with just a lower limit 5 gives {5}.
std::vector<float> getLevels(const SurfaceOps::Range& range) {
    std::vector<float> levels{range.low, range.high};
    std::erase_if(levels, [](float level) { return !isDefined(level); });
    return levels;
}

} // namespace

// The limits are applied one after another to what the earlier ones left, so the result satisfies
// them all. Parts are replaced in place under their domain; one that loses everything stays in the
// map, empty.
void keepWithinLimits(const GeometricZAQObject& clip, std::map<std::string, GeometryAutoPtr>& parts, bool areAll) {
    for (const auto& [variable, type, areEqual, range] : findLimits(clip)) {
        // One object serves the variable in all domains, so that requireSome can judge after the
        // last of them whether the variable was found at all.
        VertexValues values(variable, type, VertexValues::Rim::OfFaces);
        // Opening at jumps comes before the values are asked for, because it can give the part
        // other vertices and the clip needs values that match them. Null means that the part stays
        // as it is.
        for (auto& [domain, part] : parts)
            if (GeometryAutoPtr opened = cutAtJump(*part, variable))
                part = std::move(opened);
        for (auto& [domain, part] : parts)
            if (part->getNumVertices() > 0) {
                const FloatYOLVectorConcrete atVertices = values.at(*part, getLevels(range));
                part = areEqual ? SurfaceOps::clip(*part, atVertices, range.low, SurfaceOps::Side::Equal)
                                : SurfaceOps::clip(*part, atVertices, range);
            }
        if (areEqual)
            for (auto& [domain, part] : parts)
                measureAcrossLevels(variable, *part);
        // With areAll false, a variable missing from these parts is accepted, since the caller
        // passes just some of the domains.
        if (areAll)
            values.requireSome();
    }
}

void buildIsoClip(GeometricZAQObject& clip) {
    const std::vector<GeometricZAQObject*> locations = getGivenLocations(clip);
    // Not read again: it works by its lifetime, so it has to be made before the merge and last
    // until the geometry is stored.
    const CommonRounding rounding(getExtentsOfDomains(clip));
    std::map<std::string, GeometryAutoPtr> parts = mergeLocations(clip, locations);
    keepWithinLimits(clip, parts, true);
    // This follows the cuts, so that lines left by "Equal To" limiters take part in the choice.
    // "Faces Only" drops lines and "Lines Only" drops faces.
    if (const std::string kind = clip.getValue("Iso Clip Geometry"); kind != "Both Faces and Lines")
        for (auto& [domain, part] : parts) {
            GeometryAutoPtr chosen = SurfaceOps::select(
                *part, [&](size_t, std::span<const int>) { return kind == "Faces Only"; },
                [&](size_t) { return kind == "Lines Only"; });
            // The selection is new geometry, so the mark is read from the old part, which still
            // exists until the assignment is done.
            part = std::make_unique<CutPart>(std::move(*chosen), onlyTouches(*part)); // a neighbour may have it too
        }
    if (leavesFaceValuesOut)
        for (auto& [domain, part] : parts)
            if (const Interpolant* toNodes = part->getInterpolant())
                part->setInterpolant(toNodes->clone());
    setDomainGeometry(clip, std::move(parts));
    explainIfEmpty(clip, locations, UserMsg("nothing of its locations lies within its limits."));
}

void drawIsoClip(GeometricZAQObject& clip) {
    // The old graphics go before visibility is tested; otherwise a clip that was just hidden would
    // stay in the viewer.
    clip.purgeFromViewer();
    if (!clip.isVisible(true))
        return;
    // The result is dropped. The call stands before the loop because that reads geometry from
    // storage.
    clip.getGeometry();
    for (const std::string& domain : clip.getDomainList()) {
        Geometry* geometry = clip.getGeometryInStorage(domain);
        // A domain gives up to two graphics, faces first and then lines. They share path and
        // domain, and setSubObj tells them apart. A domain with 200 faces and no lines gives one
        // graphic.
        for (const bool drawsLines : {false, true}) {
            if (drawsLines ? geometry->getLines().empty() : geometry->getNumFaces() == 0)
                continue;
            GraphicObject graphic;
            graphic.setPath(clip.getPath());
            graphic.setDomain(domain);
            graphic.setSubObj(drawsLines);
            graphic.setGeometry(geometry);
            clip.applyColours(graphic, domain);
            clip.applyRenderParameters(graphic);
            graphic.setPartOfSurface(true);
            if (drawsLines) {
                graphic.setLineColourIndex(graphic.getColourMap().addCustomColour(clip.getColour("Colour")));
                graphic.setColourLinesByVar(true);
                graphic.setLineWidth(std::to_string(clip.getIntValue("Iso Line Width")));
                graphic.setFacesOn(false);
                graphic.setOnSurface(true);
            }
            // Where it has lines of its own, those would be taken for the edges of its faces.
            graphic.setLinesOn(drawsLines || (clip.getBoolValue("Draw Lines") && geometry->getLines().empty()));
            clip.draw(&graphic);
        }
    }
}

} // namespace yol
