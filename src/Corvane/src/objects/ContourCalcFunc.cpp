/*
 * Cuts surfaces into coloured bands and lines at the levels of a variable, and draws them with
 * their numbers. Building merges the locations into one surface for each domain, then either sorts
 * whole faces by the solver's face values or cuts the surface by its vertex values. Both ways end
 * in object.contours, the state from which drawing makes its graphics. Its lists bandOfFace and
 * levelOfSegment run parallel to the faces of the bands and the segments of the lines, so geometry
 * and list must change together.
 */
#include "Corvane/src/objects/ContourCalcFunc.h"

#include "Corvane/src/objects/ContourLabels.h"
#include "Corvane/src/objects/ContourSides.h"
#include "Corvane/src/objects/ContourZAQObject.h"
#include "Corvane/src/objects/PointLabels.h"
#include "Corvane/src/objects/WidthAcross.h"
#include "Corvane/src/variables/PostExpressionServer.h"
#include "yol/DataHandling/VectorLengths.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/Geometry/CutAtJump.h"
#include "yol/Geometry/SurfaceOps.h"
#include "yol/Utilities/FloatFormatUtilities.h"
#include "yol/Viewer/ColourScale.h"
#include "yol/Viewer/GraphicObject.h"
#include "yol/ZAQCore/EngineUnitSystemHandler.h"
#include "yol/ZAQCore/ObjectNames.h"

namespace yol {

namespace {

// The values that the solver gives for each face of a location; undefined where it gives none.
FloatYOLVectorConcrete getFaceValues(const ContourZAQObject& object, Geometry& surface) {
    for (Interpolant* toFaces : surface.getFaceInterpolants())
        toFaces->showWholeElements();
    const Variable* variable = surface.getVariable(object.getColourVariableName(), false, VarLocation::Face);
    // One undefined value for each face lets the caller go on as usual: none of the faces is shown
    // in a band, and build can tell that this domain had no values.
    if (!variable)
        return FloatYOLVectorConcrete(static_cast<size_t>(surface.getNumFaces()), UNDEFINED);
    const Variable::Description onFaces{object.getColourVariableType(), VarLocation::Face};
    // A vector is coloured by its length. Whatever is not a vector is taken for a scalar without a
    // further check.
    if (const auto* vector = dynamic_cast<const VectorVariable*>(variable))
        return getLengths(vector->getTripletValues(onFaces));
    return FloatYOLVectorConcrete(static_cast<const ScalarVariable*>(variable)->getFloatValues(onFaces));
}

// What of the surface isn't drawn in bands stays no part of the object: hasValue(face, corners) tells. It is only
// shown.
template <class F>
void keep(ContourZAQObject& object, const std::string& domain, ContourZAQObject::Contours contours, F hasValue) {
    // Refers to the geometry in storage, which setGeometry replaces below. Both selections
    // therefore have to be made before that call, and the reference must not be used after it.
    const Geometry& surface = *object.getGeometryInStorage(domain);
    const auto hasNone = [&](size_t face, std::span<const int> corners) { return !hasValue(face, corners); };
    GeometryAutoPtr others = SurfaceOps::select(surface, hasNone, nullptr);
    // When every face has a value, the stored surface stays as it is. A surface without faces also
    // goes through here, so that its domain ends with null instead of an empty geometry.
    if (others->getNumFaces() > 0 || surface.getNumFaces() == 0) {
        GeometryAutoPtr rest = SurfaceOps::select(surface, hasValue, nullptr);
        rest->setName(object.getPath());
        object.setGeometry(domain, rest->getNumFaces() > 0 ? std::move(rest) : nullptr);
    }
    // Without clipping, this may be a geometry with no faces rather than null, which is why draw
    // also asks for their number.
    if (!object.getBoolValue("Clip Contour")) // else only what lies in the range is shown
        contours.withoutValues = std::move(others);
    object.contours[domain] = std::move(contours);
}

// Whole faces go into the band of their value.
void sortFacesIntoBands(ContourZAQObject& object, const std::string& domain, const FloatYOLVectorConcrete& values,
                        const std::vector<float>& levels) {
    const bool clips = object.getBoolValue("Clip Contour");
    const auto isShown = [&](size_t face, std::span<const int>) {
        // With clipping, a face goes or stays as a whole, and values equal to the first or last
        // level stay. Without it, faces beyond the levels are shown too, in the outermost bands.
        return face < values.size() && isDefined(values[face]) &&
               !(clips && (values[face] < levels.front() || values[face] > levels.back()));
    };
    Geometry& surface = *object.getGeometryInStorage(domain);
    // The number runs on through all face sets, in the order of the values. It survives the
    // selection below: if face 7 becomes face 3 of the bands, its number is still 7 and its band
    // is found from values[7]. Without this, the values would be read at the wrong places once a
    // face is left out.
    size_t face = 0;
    for (const std::string& name : surface.getFaceSetNames()) // the faces keep their numbers when others go
        for (size_t i = 0; i < surface.getFaceSet(name)->size(); ++i)
            surface.getFaceSet(name)->setNum(i, static_cast<int>(face++));
    ContourZAQObject::Contours contours;
    contours.bands = SurfaceOps::select(surface, isShown, nullptr);
    for (const ShapeSet* set : std::as_const(*contours.bands).getFaceSets())
        for (size_t i = 0; i < set->size(); ++i)
            contours.bandOfFace.push_back(SurfaceOps::findBand(levels, values[set->getNum(i)]));
    keep(object, domain, std::move(contours), isShown);
}

// That of the object in a domain, on whose faces the variable doesn't jump.
Geometry& getSurface(ContourZAQObject& object, const std::string& domain) {
    // Replacing the geometry ends the life of references taken earlier, so callers must use the
    // one returned here, looked up afresh.
    if (GeometryAutoPtr opened = cutAtJump(*object.getGeometryInStorage(domain), object.getColourVariableName()))
        object.setGeometry(domain, std::move(opened));
    return *object.getGeometryInStorage(domain);
}

// The value whose colour a band has: its middle. Outside the levels it is that of the ends.
float getBandValue(const std::vector<float>& levels, int band, bool isLogarithmic) {
    // Band b lies between levels b - 1 and b. With levels 0, 10 and 20, band 1 gets the middle of
    // 0 and 10, band 0 gets 0 and band 3 gets 20.
    if (band <= 0)
        return levels.front();
    if (band >= static_cast<int>(levels.size()))
        return levels.back();
    return ColourScale::getMiddle(levels[band - 1], levels[band], isLogarithmic);
}

// Takes a copy of the levels, as they are converted in place; the caller's keep the units in which
// the surfaces were cut. The texts stay in the order of the levels, so a label finds its own by
// its level.
std::vector<std::string> writeLevels(const std::string& variable, std::vector<float> levels) {
    for (float& value : levels) {
        std::string units;
        EngineUnitSystemHandler::instance()->convertToPreferredUnits(variable, value, units);
    }
    return FloatFormatUtilities::tellApart(levels, "%.5g");
}

// One view has to show both domains; two views with one each don't count. Without a viewport
// manager the answer is no.
bool areShownTogether(const std::string& domain, const std::string& other) {
    const ViewportManagerZAQObject* manager = ViewportManagerZAQObject::getViewportManagerObject();
    for (int viewport = 1; manager && viewport <= manager->getNumViewports(); ++viewport)
        if (const ViewZAQObject* view = manager->getViewObjectInViewport(viewport);
            view && view->showsDomain(domain) && view->showsDomain(other))
            return true;
    return false;
}

// The values of the lines, written beside them. A view may show one case alone, so each has all of its numbers.
void drawLabels(ContourZAQObject& object, const std::vector<float>& levels, const SidesOfLines& sidesOfLines) {
    std::map<std::string, std::vector<std::string>> domainsOfCases;
    for (const auto& [domain, contours] : object.contours)
        if (contours.lines && !contours.lines->getLines().empty())
            domainsOfCases[getPathOfCase(domain)].push_back(domain);
    const std::vector<std::string> numbers = writeLevels(object.getColourVariableName(), levels);
    std::map<std::string, std::vector<Triplet>> placed; // by a domain of the case
    for (const auto& [caseOfDomains, domains] : domainsOfCases) {
        // Places taken by earlier cases matter only if some view shows both cases. The first
        // domain of a case stands for all of it, here and as the key of placed.
        std::vector<Triplet> taken;
        for (const auto& [other, places] : placed)
            if (areShownTogether(domains.front(), other))
                taken.insert(taken.end(), places.begin(), places.end());
        // The parts are in the order of the domains, so label.part leads back to the domain. They
        // point into object.contours, which must stay unchanged until the labels are drawn.
        std::vector<ContourLines> parts;
        for (const std::string& domain : domains) {
            const ContourZAQObject::Contours& contours = object.contours.at(domain);
            parts.push_back({contours.lines.get(), &contours.levelOfSegment});
        }
        std::vector<std::vector<PointLabel>> labels(parts.size());
        for (const ContourLabel& label : placeContourLabels(parts, object.getFloatValue("Text Height"), taken)) {
            const TripletYOLVector& sides = sidesOfLines.at(domains[label.part]);
            labels[label.part].push_back(
                {numbers[label.level], label.vertex, sides.empty() ? Triplet() : sides[label.vertex]});
            placed[domains.front()].push_back(label.place);
        }
        for (size_t i = 0; i < parts.size(); ++i)
            drawPointLabels(object, domains[i], 2, *object.contours.at(domains[i]).lines, labels[i], true);
    }
}

} // namespace

void ContourCalcFunc::build(GeometricZAQObject& base) {
    auto& object = dynamic_cast<ContourZAQObject&>(base);
    object.deleteAllGeometry();
    const std::string name = object.getColourVariableName();
    const VarType type = object.getColourVariableType();

    // The surfaces come first: a local range is that of their values.
    const std::vector<GeometricZAQObject*> locations = getGivenLocations(object);
    PostExpressionServer::makeNamedVariable(name); // such as an average
    for (auto& [domain, surface] : mergeLocations(object, locations))
        object.setGeometry(domain, surface->getNumFaces() > 0 ? std::move(surface) : nullptr);
    if (!object.hasGeometry())
        return explainIfEmpty(object, locations, UserMsg("its locations have no faces."));
    const std::vector<float> levels = object.getLevels();

    VertexValues variable(name, type);
    const bool showsFaces = object.getBoolValue("Use Face Values");
    bool hasFaceValues = false;
    for (const std::string& domain : object.getDomainList()) {
        if (showsFaces) {
            const FloatYOLVectorConcrete values = getFaceValues(object, *object.getGeometryInStorage(domain));
            // Looked at before faces are clipped off, so that values outside the range still count
            // as written by the solver.
            hasFaceValues |= isDefined(values.getMin());
            sortFacesIntoBands(object, domain, values, levels);
            continue;
        }
        if (object.getBoolValue("Clip Contour"))
            for (const auto& [level, side] :
                 {std::pair(levels.front(), SurfaceOps::Side::AtLeast), {levels.back(), SurfaceOps::Side::AtMost}}) {
                // Each pass fetches the surface and computes its values anew, because the clip
                // before it replaced the geometry and its vertices. With levels from 10 to 50, the
                // first pass drops what is below 10 and the second what is above 50.
                Geometry& surface = getSurface(object, domain);
                object.setGeometry(domain, SurfaceOps::clip(surface, variable.at(surface, {level}), level, side));
            }
        Geometry& surface = getSurface(object, domain);
        // One value for each vertex. Bands and lines are cut from the same surface with the same
        // values, so that the lines run along the borders of the bands.
        const FloatYOLVectorConcrete values = variable.at(surface, levels);
        ContourZAQObject::Contours contours;
        contours.bands = SurfaceOps::bands(surface, values, levels, contours.bandOfFace);
        contours.lines = SurfaceOps::levelLines(surface, values, levels, contours.levelOfSegment);
        measureAcrossLevels(name, *contours.lines);
        // One corner without a value is enough to take a face out of the object. The values are
        // captured by reference, which holds because keep calls this only before it returns.
        keep(object, domain, std::move(contours), [&](size_t, std::span<const int> corners) {
            return std::ranges::all_of(corners, [&](int vertex) { return isDefined(values[vertex]); });
        });
    }
    variable.requireSome();
    // Thrown only if no domain had a face value at all. If there were some but clipping removed
    // them all, the explanation below applies instead.
    if (showsFaces && !hasFaceValues)
        throw data::notFound(
            UserMsg("%1: the solver wrote no values of '%2' on these faces.").arg(object.getName()).arg(name));
    explainIfEmpty(object, locations,
                   UserMsg("'%1' has no values on its locations, or none within its range.").arg(name));
}

void ContourCalcFunc::draw(GeometricZAQObject& base) {
    auto& object = dynamic_cast<ContourZAQObject&>(base);
    // Comes before the test of visibility, so that an object that was just hidden leaves the
    // viewer as well.
    object.purgeFromViewer();
    if (!object.isVisible(true))
        return;
    object.getGeometry();
    const std::vector<float> levels = object.hasGeometry() ? object.getLevels() : std::vector<float>();
    // The sides are looked up with at() for the lines and again for the numbers, so this condition
    // has to cover both options.
    const bool showsLines = object.getBoolValue("Draw Contours") || object.getBoolValue("Show Numbers");
    const SidesOfLines sides = showsLines ? findSidesOfLines(object) : SidesOfLines();

    for (const auto& [domain, contours] : object.contours) {
        // Sub-object 0 is the bands, 1 the lines, 2 the numbers that drawLabels adds and 3 the
        // faces without values. The general colours and render parameters are applied in here, so
        // what the code below sets on a graphic overrides them.
        const auto makeGraphic = [&](int subObject, Geometry* geometry) {
            GraphicObject graphic;
            graphic.setPath(object.getPath());
            graphic.setDomain(domain);
            graphic.setSubObj(subObject);
            graphic.setGeometry(geometry);
            object.applyColours(graphic, domain);
            if (!levels.empty())
                graphic.setRange(levels.front(), levels.back());
            object.applyRenderParameters(graphic);
            return graphic;
        };
        const bool showsFaces = object.getBoolValue("Fringe Fill");
        // Comes before the check for bands, so that a domain without any value still shows its
        // surface, in a constant colour.
        if (showsFaces && contours.withoutValues && contours.withoutValues->getNumFaces() > 0) {
            GraphicObject faces = makeGraphic(3, contours.withoutValues.get());
            faces.setColourMode("Constant");
            faces.setFacesOn(true);
            faces.setLinesOn(false);
            faces.setOnSurface(true);
            object.draw(&faces);
        }
        if (!contours.bands || contours.bands->getNumFaces() == 0)
            continue;
        if (showsFaces) {
            GraphicObject bands = makeGraphic(0, contours.bands.get());
            const bool isLogarithmic = object.getValue("Colour Scale") == "Logarithmic";
            FloatYOLVectorConcrete values(contours.bandOfFace.size());
            for (size_t i = 0; i < values.size(); ++i)
                values[i] = getBandValue(levels, contours.bandOfFace[i], isLogarithmic);
            bands.setFaceValues(values);
            bands.setFacesOn(true);
            bands.setLinesOn(false);
            object.draw(&bands);
        }
        // Lines are null when whole faces were sorted into bands, since that way makes none.
        if (object.getBoolValue("Draw Contours") && contours.lines && !contours.lines->getLines().empty()) {
            GraphicObject lines = makeGraphic(1, contours.lines.get());
            // Lines on bands of the same colours would not be seen.
            if (object.getBoolValue("Constant Contour Colour") || object.getBoolValue("Fringe Fill"))
                lines.setColourMode("Constant");
            else {
                FloatYOLVectorConcrete values(contours.levelOfSegment.size());
                for (size_t i = 0; i < values.size(); ++i)
                    values[i] = levels[contours.levelOfSegment[i]];
                lines.setLineValues(values);
            }
            lines.setSeenSides(sides.at(domain));
            lines.setFacesOn(false);
            lines.setLinesOn(true);
            lines.setOnSurface(true);
            object.draw(&lines);
        }
    }
    // Waits until all domains are through, since the numbers of a case are placed over all of its
    // domains together.
    if (object.getBoolValue("Show Numbers"))
        drawLabels(object, levels, sides);
}

} // namespace yol
