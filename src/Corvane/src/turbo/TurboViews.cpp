/*
 * Converts points between Cartesian space and the frames of turbo views, and draws the outline and
 * background mesh of a domain's components. TurboFrameConverter goes from Cartesian to a frame,
 * with theta cut open at the angle from findSeam. The two text functions go the other way for a
 * picked point, which Pick parses and pairs with coordinates. All of them depend on CTransformDB
 * having coordinates: without these, points become undefined, texts come back empty and drawn
 * components are erased.
 */
#include "Corvane/src/turbo/TurboViews.h"

#include "Corvane/src/commands/IQHCorvane.h"
#include "Corvane/src/commands/RunningEngine.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometricZAQObject.h"
#include "Corvane/src/turbo/ComponentSettings.h"
#include "Corvane/src/turbo/CTransformDB.h"
#include "yol/GeomDataAccess/GridSurface.h"
#include "yol/GeometricZAQ/ColourMapZAQObject.h"
#include "yol/GeometricZAQ/ViewerClient.h"
#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/Geometry/SurfaceOps.h"
#include "yol/Geometry/SurfaceRims.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/GraphicObject.h"
#include "yol/Viewer/ViewerInterface.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

namespace {

// Viewports count from 1. Without a manager the list is empty, and viewports without a view are
// passed over.
std::vector<const ViewZAQObject*> getTurboViews() {
    std::vector<const ViewZAQObject*> views;
    const ViewportManagerZAQObject* manager = ViewportManagerZAQObject::getViewportManagerObject();
    for (int viewport = 1; manager && viewport <= manager->getNumViewports(); ++viewport)
        if (const ViewZAQObject* view = manager->getViewObjectInViewport(viewport);
            view && view->getValue("Coord Transform") != "Cartesian")
            views.push_back(view);
    return views;
}

// The angle at which the picture is cut open. A passage stays whole: its seam lies opposite to it, wherever it has
// turned. A ring opens at the origin of theta, moved by the view's "Angular Coord Shift".
double findSeam(const std::string& frame, const std::string& domain, const CTransformImp_XYZ2ART& axis) {
    // The seam is the middle of the arc less half a turn: an arc from 1 to 2 gives 1.5 - fullTurn
    // / 2. An arc of a full turn has no gap to cut in and goes on to the views below.
    if (!domain.empty()) {
        CTransform& transform = CTransformDB::instance()->getObjectByDomainPath(domain);
        if (const ThetaRange arc = transform.getThetaArc(transform.getBlocks(domain)); arc.max - arc.min < fullTurn)
            return (arc.min + arc.max - fullTurn) / 2;
    }
    // The first view with this frame decides. A shift of 0.3 with an offset of 0.1 puts the seam
    // at 0.2.
    for (const ViewZAQObject* view : getTurboViews())
        if (view->getValue("Coord Transform") == frame)
            return view->getFloatValue("Angular Coord Shift", "radian") - axis.getThetaOffset();
    return -axis.getThetaOffset();
}

// --- Picked points

struct Pick {
    Triplet point;
    std::optional<DomainCoordinates> coordinates; // none also when the text is no point

    explicit Pick(const std::string& text) {
        Names arguments = IQHCorvane::splitArguments(text);
        // Fills up with empty texts or cuts off the surplus, so the indices 0 to 3 exist below. A
        // missing number then fails in toNumber as text that is none.
        arguments.resize(4);
        for (size_t i = 0; i < 3; ++i)
            if (!StringUtilities::toNumber(arguments[i], point[i]))
                return;
        CTransformDB& transforms = *CTransformDB::instance();
        // With a domain path the coordinates come from the transform of that domain, otherwise
        // from the lookup without a domain.
        coordinates = arguments[3].starts_with("/DATA READER/CASE:")
                          ? transforms.getObjectByDomainPath(arguments[3]).getMachineCoordinates()
                          : transforms.getCoordinates("");
    }
};

// --- Components

constexpr const char* meshType = "/COMPBGMESH:";
// These prefixes plus the component's name form the viewer paths. Drawing and erasing must build
// them alike, or old pictures would stay.
constexpr const char* outlineType = "/COMPHIGHLIGHT:";

void drawHighlight(const std::string& path, Geometry& geometry, const char* lineWidth) {
    GraphicObject graphic;
    graphic.setPath(path);
    graphic.setHighlightType("Surface Mesh");
    graphic.setLineWidth(lineWidth);
    graphic.setGeometry(&geometry);
    graphic.setAllChanged(true);
    // The colour map has to be set before the next line, which adds the outline colour to the
    // graphic's own map and keeps its index.
    graphic.setColourMap(ColourMapZAQObject::getMinimalColourMapZAQObject()->getColourMap());
    graphic.setLineColourIndex(graphic.getColourMap().addCustomColour(ViewerInterface::instance()->getOutlineColour()));
    ViewerInterface::instance()->draw(graphic);
}

// Every so many lines of it: all would fill the section with one colour.
GeometryAutoPtr makeBackgroundMesh(const CTransformImp_XYZ2MTS& component, const CTransformImp_XYZ2ART& axis) {
    // Columns run along the component and rows across the span, both from 0 to 1: column 10 of 0
    // to 40 lies at 0.25. The 1.0 in the divisors keeps the division from being an integer one.
    constexpr int rows = 16, columns = 41;
    return makeGridSurface(rows, columns, false, [&](int row, int column) {
        const MeridionalMesh& mesh = component.getBackgroundMesh();
        return axis.toCartesian(mesh.pointAt(mesh.placeOf(column / (columns - 1.0), row / (rows - 1.0))), 0);
    });
}

GeometryAutoPtr makeOutline(const ComponentSettings& settings) {
    GeometryAutoPtr outline = GeometryAPI::instance()->newGeometry();
    for (const char* kind : {"Hub", "Shroud", "Inlet", "Outlet", "Blade"})
        for (const std::string& name : settings.getRegions(kind)) {
            GeometricZAQObject* region = GeometricZAQObject::find(name);
            const Geometry* faces = region ? region->getGeometry(settings.domain.getPath()) : nullptr;
            for (const Side& side : faces ? findRim(*faces, findFreeSides(*faces)) : std::vector<Side>())
                for (const int vertex : {side.first, side.second}) {
                    // The index goes in before its vertex, when the number of vertices equals the
                    // position that the vertex is about to take. Sides share no vertices, so each
                    // adds two.
                    outline->getLines().push_back(outline->getNumVertices());
                    outline->getVertices().push_back(faces->getVertices()[vertex]);
                }
        }
    return outline;
}

} // namespace

void TurboFrameConverter::convert(const std::string& frame, const std::string& domain, TripletYOLVector& points) const {
    const std::optional<DomainCoordinates> coordinates = CTransformDB::instance()->getCoordinates(domain);
    if (!coordinates)
        return void(std::ranges::fill(points, Triplet::undefined()));
    const CTransformImp_XYZ2ART& axis = coordinates->cylindrical;
    const bool isMeridional = frame.find("Meridional") != std::string::npos, isFlat = frame.starts_with("2D");
    const double seam = findSeam(frame, domain, axis);
    const auto toFrame = [&](const Triplet& point) {
        // Moves theta by whole turns into the one that starts at the seam. An angle 0.5 before the
        // seam gives floor(...) = -1 and lands at seam + fullTurn - 0.5.
        const double beyondSeam = axis.getTheta(point) - seam;
        const auto theta = static_cast<float>(seam + beyondSeam - fullTurn * std::floor(beyondSeam / fullTurn));
        if (isMeridional) {
            const MeridionalPoint place = axis.toMeridional(point);
            return Triplet(static_cast<float>(place.axial), isFlat ? 0 : theta, static_cast<float>(place.radial));
        }
        // Here theta comes first, then M Prime and span; convertMTSToXYZ expects M Prime first and
        // theta second.
        const TurboPlace place = coordinates->find(point);
        return Triplet(theta, coordinates->getValue(CoordVariable::MPrime, place), isFlat ? 0 : place.span);
    };
    // The seam was found before this loop, so all points are cut at the same angle. Invalid points
    // stay as they are.
    parallelFor(points.size(), 1 << 11, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            if (!points[i].hasInvalidComponent())
                points[i] = toFrame(points[i]);
    });
}

std::string convertMTSToXYZ(const std::string& arguments) {
    const Pick pick(arguments);
    if (!pick.coordinates)
        return "";
    const float span = pick.point.z();
    for (const CTransformImp_XYZ2MTS* component : pick.coordinates->components) {
        constexpr auto space = TurboTransform::Space::MPrimeLocal;
        constexpr double rounding = 1e-5;
        const MeridionalMesh& mesh = component->getBackgroundMesh();
        // Distance from the start of this component at the picked span. With a start of 0.4 and a
        // length of 0.5, a pick at 0.6 gives 0.2 and fits, while 1.0 gives 0.6 and goes on to the
        // next component.
        const double local = pick.point.x() - component->getStart(space, span);
        // The rounding lets picks on the very edge through. On the border of two components, the
        // first in the list takes the point.
        if (span > -rounding && span < 1 + rounding && local > -rounding &&
            local < mesh.valueAt(space, mesh.placeOf(1, span)) + rounding)
            return pick.coordinates->cylindrical.toCartesian(mesh.locate(space, local, span), pick.point.y())
                .toString();
    }
    return "";
}

// The text holds axial distance, theta and radius in this order. Unlike convertMTSToXYZ, it needs
// no component to contain the point.
std::string convertATRToXYZ(const std::string& arguments) {
    const Pick pick(arguments);
    if (!pick.coordinates)
        return "";
    return pick.coordinates->cylindrical.toCartesian({pick.point.x(), pick.point.z()}, pick.point.y()).toString();
}

void redrawTurboViews() {
    if (!getTurboViews().empty())
        ViewerClient().redrawAll();
}

// Needs a geometry that is in storage already and does nothing without one.
void drawComponents(DomainGeometricZAQObject& domain) {
    if (!RunningEngine::hasGui() || !DataStorage::instance()->getGeometryInStorage(domain.getPath()))
        return;
    const std::optional<DomainCoordinates> coordinates = CTransformDB::instance()->getCoordinates(domain.getPath());
    if (!coordinates)
        return eraseComponents(domain.getPath());
    for (const ComponentSettings& settings : ComponentSettings::of(domain)) {
        drawHighlight(outlineType + settings.name, *makeOutline(settings), "3"); // on top of the wireframe
        const auto component =
            std::ranges::find(coordinates->components, settings.name, &CTransformImp_XYZ2MTS::getComponentName);
        // The outline needs only the regions, but the mesh needs the component's transform. Where
        // that is missing, a mesh from an earlier drawing is removed.
        if (component == coordinates->components.end())
            ViewerInterface::instance()->deleteFromViewer(meshType + settings.name, "__ALL DOMAINS__", -1, true);
        else
            drawHighlight(meshType + settings.name, *makeBackgroundMesh(**component, coordinates->cylindrical), "1");
    }
}

// The domain object must still exist, as its "Component List" supplies the names. The domain's own
// name is tried as well.
void eraseComponents(const std::string& domain) {
    const ZAQObject& object = *ObjectDB::instance()->getObjectByPath(domain);
    Names names = StringUtilities::stringToVector(object.getValue("Component List"), ',');
    names.push_back(object.getName());
    for (const std::string& name : names)
        for (const char* type : {meshType, outlineType})
            ViewerInterface::instance()->deleteFromViewer(type + name, "__ALL DOMAINS__", -1, true);
}

} // namespace yol
