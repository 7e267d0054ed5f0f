// Lines and surfaces that come from files or from other objects: POLYLINE and USER SURFACE.
#include "Corvane/src/objects/ContourZAQObject.h"
#include "Corvane/src/objects/FinerTriangles.h"
#include "Corvane/src/objects/FlatDrawing.h"
#include "Corvane/src/objects/LocationBuilders.h"
#include "Corvane/src/objects/RevolvedShape.h"
#include "Corvane/src/objects/RotationAxis.h"
#include "Corvane/src/objects/SurfaceFiles.h"
#include "Corvane/src/objects/WidthAcross.h"
#include "Corvane/src/regions/DrawnGeometry.h"
#include "Corvane/src/sides/LastUsed.h"
#include "Corvane/src/variables/GeomVariableUtils.h"
#include "Corvane/src/variables/RelatedVariables.h"
#include "yol/DataInterfaceBase/DIVariableInfo.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/GeomDataAccess/DataStorageBase.h"
#include "yol/GeomDataAccess/DomainCutter.h"
#include "yol/GeomDataAccess/JoinedPoints.h"
#include "yol/GeomDataAccess/Locations.h"
#include "yol/GeomDataAccess/SampledSurface.h"
#include "yol/GeometricZAQ/AcrossDomains.h"
#include "yol/GeometricZAQ/AvailableDomains.h"
#include "yol/GeometricZAQ/InCase.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/CutAtJump.h"
#include "yol/Geometry/CutPart.h"
#include "yol/Geometry/EndsAtWalls.h"
#include "yol/Geometry/OnSurface.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/Geometry/ShapeWeights.h"
#include "yol/Geometry/SurfaceBends.h"
#include "yol/Geometry/SurfaceGroupGeometry.h"
#include "yol/Geometry/SurfaceOps.h"
#include "yol/Geometry/WaysAlongNormals.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/FilesRead.h"
#include "yol/ZAQCore/ObjectNames.h"

#include <numeric>
#include <optional>
#include <ranges>

namespace yol {

namespace {

[[noreturn]] void refuse(const GeometricZAQObject& object, const std::string& reason,
                         const CodePlace& place = CodePlace::current()) {
    throw data::invalid(UserMsg("%1: %2").arg(object.getName()).arg(reason), place);
}

using Parts = std::map<std::string, GeometryAutoPtr>; // by domain

// --- From files

std::string getInputFile(const GeometricZAQObject& object) {
    const std::string file = object.getValue("Input File");
    if (file.empty())
        refuse(object, "no file is given.");
    FilesRead::note(file);
    return file;
}

// Whatever goes wrong there is told without results, too.
GeometryAutoPtr readInput(const std::function<GeometryAutoPtr()>& read) {
    try {
        return read();
    } catch (const Error& error) {
        throw file::error(error.getText(), error.getErrorType(), error.getPlace());
    }
}

// The variables that came with the file, as objects that can be chosen and have a range.
void showVariables(const GeometricZAQObject& object, const Geometry& geometry,
                   const std::vector<FileVariable>& variables) {
    std::vector<trovdi::DIVariableInfo> infos;
    for (const FileVariable& variable : variables) {
        trovdi::DIVariableInfo& info = infos.emplace_back();
        info.name = variable.name;
        info.group = "User Defined";
        info.units = variable.units;
        const UnitDimensions dimensions = UnitsConverter::instance().dimsFromUnits(variable.units);
        for (int i = 0; i < UnitDimensions::count; ++i)
            info.dimensions[i] = dimensions.getValue(i);
        const Variable* values = geometry.findVariable(variable.name);
        info.ranges.isValid = isDefined(values->getMin());
        info.ranges.min = values->getMin();
        info.ranges.max = values->getMax();
    }
    setRelatedVariables(object, infos);
}

GeometryAutoPtr readFile(GeometricZAQObject& object) {
    const std::string file = getInputFile(object);
    std::vector<FileVariable> variables;
    GeometryAutoPtr geometry =
        readInput([&] { return readDataFile(file, object.getValue("Input Block"), object.getName(), variables); });
    if (!object.getBoolValue("Add Local Variable"))
        for (const FileVariable& variable : std::exchange(variables, {})) {
            geometry->findVariable(variable.name)->setTimestep(0); // else it would stay
            geometry->deleteVariable(variable.name);
        }
    showVariables(object, *geometry, variables);
    return geometry;
}

void readPolyline(GeometricZAQObject& line) {
    GeometryAutoPtr geometry = readFile(line);
    if (geometry->getLines().empty()) // points alone follow each other
        for (int i = 1; i < geometry->getNumVertices(); ++i)
            geometry->getLines().insert(geometry->getLines().end(), {i - 1, i});
    line.deleteAllGeometry();
    setSampledGeometry(line, std::move(geometry));
}

// Its points are those of the file, which may hold values for them.
void readSurface(GeometricZAQObject& surface) {
    constexpr int many = 250000; // hardly any mesh has more there, and the look takes long
    GeometryAutoPtr geometry = readFile(surface);
    if (geometry->getNumFaces() == 0)
        refuse(surface, "its file has no faces.");
    if (geometry->getNumVertices() < many && isCoarserThan(findMeshes(surface), *geometry))
        warn(
            UserMsg("%1 has values at the points of its file alone. These lie further apart than those of the mesh, so "
                    "averages over it miss what is between them.")
                .arg(surface.getName()));
    surface.deleteAllGeometry();
    setSampledGeometry(surface, std::move(geometry));
}

template <class Drawn>
void keepDrawing(GeometricZAQObject& surface, const std::shared_ptr<const Geometry>& drawing) {
    for (const std::string& domain : surface.getDomainList())
        if (Geometry* const part = surface.getGeometryInStorage(domain))
            surface.setGeometry(domain, std::make_unique<Drawn>(std::move(*part), drawing));
}

void readTriangles(GeometricZAQObject& surface) {
    const std::string file = getInputFile(surface);
    const std::shared_ptr<const Geometry> drawn =
        readInput([&] { return readStlFile(file, surface.getValue("File Units")); });
    surface.deleteAllGeometry();
    if (isFlat(*drawn)) { // as a plane
        setSampledGeometry(surface, makeAsFineAs(findMeshes(surface), *drawn), Beyond::CutOffBesideRest);
        return keepDrawing<FlatDrawing>(surface, drawn);
    }
    constexpr int finerAtRim = 4;
    setSampledGeometry(surface, makeAsFineAs(findMeshes(surface), *drawn, finerAtRim), Beyond::Undefined, drawn.get());
    keepDrawing<DrawnGeometry>(surface, drawn);
}

// The wide faces of a round drawing cut through a solid that it was drawn around. The surface knows that it shows the
// fluid there; its part shall, too.
void takeFluidsFrom(const Geometry& surface, Geometry& part) {
    const Interpolant &known = *surface.getInterpolant(), &own = *part.getInterpolant();
    const TripletYOLVector& vertices = part.getVertices();
    const auto listSolids = [](const Interpolant& places) {
        std::vector<char> areSolid;
        for (const std::string& domain : places.getDomains())
            areSolid.push_back(mayBeSolid(domain));
        return areSolid;
    };
    const std::vector<char> isSolidThere = listSolids(known), isSolidHere = listSolids(own);
    std::vector<int> fluids(vertices.size(), -1); // to which vertices change, as the surface counts them
    TripletYOLVector normals(vertices.size());
    surface.getFaceTree();
    parallelFor(vertices.size(), 256, [&](size_t begin, size_t end) {
        std::vector<float> weights;
        Triplet place;
        for (size_t i = begin; i < end; ++i) {
            if (const int domain = own.getDomainNumber(i); domain < 0 || !isSolidHere[size_t(domain)])
                continue;
            const Shape face = surface.findNearestFace(vertices[i], place, weights).shape;
            face.getNormal(surface.getVertices(), normals[i]);
            bool isAtSolid = false; // where the surface really goes into it
            for (size_t k = 0; k < weights.size(); ++k)
                if (const int domain = known.getDomainNumber(size_t(face.getVertex(int(k))));
                    domain >= 0 && weights[k] > 0) {
                    isAtSolid = isAtSolid || isSolidThere[size_t(domain)];
                    fluids[i] = isAtSolid ? -1 : domain;
                }
        }
    });
    std::vector<std::unique_ptr<ExternalInterpolant>> places(known.getDomains().size());
    std::vector<const Geometry*> meshes(places.size());
    std::vector<size_t> numbers(vertices.size()); // among those of their fluid
    for (size_t domain = 0; domain < places.size(); ++domain) {
        TripletYOLVector points;
        for (size_t i = 0; i < vertices.size(); ++i)
            if (fluids[i] == int(domain)) {
                numbers[i] = points.size();
                points.push_back(vertices[i]);
            }
        if (points.empty())
            continue;
        meshes[domain] = DataStorageBase::instance()->getGeometry(known.getDomains()[domain]);
        places[domain] =
            ExternalInterpolant::make(points, {meshes[domain]}, ExternalInterpolant::Outside::NearestBoundary);
    }
    auto all = std::make_unique<HybridInterpolant>();
    HybridInterpolantData data;
    std::string domain;
    const auto crossesJoint = [&](size_t i) {
        constexpr double steepest = 0.77;
        const TripletYOLVector& nodes = meshes[size_t(fluids[i])]->getVertices();
        const TripletD way = mixPlaces(data.nodes, data.weights.data(), nodes.data()) - TripletD(vertices[i]);
        return way.length() > getReachOfRounding(part.getExtents()) &&
               std::abs(way.dot(TripletD(normals[i]))) < steepest * way.length();
    };
    for (size_t i = 0; i < vertices.size(); ++i) {
        const auto* const inFluid = fluids[i] < 0 ? nullptr : places[size_t(fluids[i])].get();
        if (inFluid)
            inFluid->getInternalData(numbers[i], data, domain);
        if (!inFluid || crossesJoint(i))
            own.getInternalData(i, data, domain);
        all->pushVertex(data, domain);
    }
    part.setInterpolant(std::move(all));
}

// What lies in the meshes of a surface from a drawing; null when nothing does. Finding it takes longer than using it:
// the last ones are kept while all stays as it is.
const Geometry* findPartInMeshes(const Geometry& surface, const std::vector<std::string>& domains) {
    std::vector<uint64_t> revisions{surface.getRevision()};
    std::vector<const DomainGeometry*> meshes;
    for (const std::string& domain : domains)
        if (const Geometry* mesh = DataStorageBase::instance()->getGeometry(domain)) {
            revisions.push_back(mesh->getRevision());
            if (const auto* ofCase = dynamic_cast<const DomainGeometry*>(mesh))
                meshes.push_back(ofCase);
        }
    return getKept<LastUsed<std::vector<uint64_t>, GeometryAutoPtr, 4>>(meshes)
        .get(revisions,
             [&] {
                 GeometryAutoPtr part = keepInDomains(surface, domains);
                 if (part && surface.getInterpolant() && std::ranges::any_of(domains, mayBeSolid))
                     takeFluidsFrom(surface, *part);
                 if (part)
                     addValuesOfElements(*part);
                 return part;
             })
        .get();
}

// --- From boundaries

// Whether it consists of points that were looked up in the meshes, or is a part of such surfaces. Cuts end at the flat
// faces of a round wall, these where the wall is.
bool isSampled(GeometricZAQObject& surface) {
    if (surface.getType() == "ISO CLIP" || surface.getType() == "SURFACE GROUP") {
        const std::vector<GeometricZAQObject*> sources = getLocations(surface, "Location List");
        return !sources.empty() && std::ranges::all_of(sources, [](auto* source) { return isSampled(*source); });
    }
    const std::vector<Geometry*> parts = surface.getGeometry();
    return !parts.empty() && std::ranges::all_of(parts, [](const Geometry* part) {
        return dynamic_cast<const ExternalInterpolant*>(part->getInterpolant()) && !isFlat(*part);
    });
}

// Where it is a flat drawing that knows a domain.
const FlatDrawing* findFlatDrawing(const Geometry& surface, const std::string& domain) {
    const Interpolant* const places = surface.getInterpolant();
    return places && std::ranges::find(places->getDomains(), domain) != places->getDomains().end()
               ? dynamic_cast<const FlatDrawing*>(&surface)
               : nullptr;
}

// Calls add(lines) for those in which boundaries of a domain meet a bent surface of points.
template <class Add>
void forEndsOfSampled(const Geometry& part, const std::string& domain, const Geometry& surface, Add add) {
    const Interpolant* const places = surface.getInterpolant();
    const Geometry* const mesh = DataStorageBase::instance()->getGeometry(domain);
    if (!places || !mesh)
        return;
    std::vector<const Geometry*> meshes{mesh};
    for (const std::string& other : places->getDomains())
        if (const Geometry* behind = other == domain ? nullptr : DataStorageBase::instance()->getGeometry(other))
            meshes.push_back(behind);
    const auto points = std::views::iota(size_t(0), surface.getVertices().size());
    const bool isCut = std::ranges::all_of(points, [&](size_t i) { return places->getDomainNumber(i) >= 0; });
    const Geometry* const within = isCut ? &surface : findPartInMeshes(surface, places->getDomains());
    if (!within)
        return;
    add(findEndsAtWalls(part, *within, *mesh));
    if (const GeometryAutoPtr inner = selectWithin(part, meshes))
        add(SurfaceOps::intersectSurfaces(*inner, *within));
}

// Lines of several surfaces on one wall. What they have in common is there once.
class LinesOnce {
  public:
    void add(GeometryAutoPtr lines) {
        if (GeometryAutoPtr rest = all_.empty() || !lines ? nullptr : SurfaceOps::leaveOutCovered(*lines, all_)) {
            const bool onlyTouch = onlyTouches(*lines);
            lines = std::make_unique<CutPart>(std::move(*rest), onlyTouch);
        }
        if (!lines || lines->getLines().empty())
            return;
        all_.push_back(lines.get());
        found_.push_back(std::move(lines));
    }
    GeometryAutoPtr join() { // null when there are none
        if (found_.size() < 2)
            return found_.empty() ? nullptr : std::move(found_.front());
        const bool onlyTouch = std::ranges::any_of(all_, [](const Geometry* lines) { return onlyTouches(*lines); });
        return std::make_unique<CutPart>(std::move(*joinParts(all_)), onlyTouch);
    }

  private:
    std::vector<GeometryAutoPtr> found_;
    std::vector<const Geometry*> all_;
};

// Whether the parameters of a surface tell where it meets a wall. They tell more than its faces, which end there.
bool isKnownExactly(const GeometricZAQObject& surface) {
    const bool isClip = surface.getType() == "ISO CLIP";
    if (!isClip && surface.getType() != "SURFACE GROUP")
        return surface.isA("edge-based") || surface.getType() == "SURFACE OF REVOLUTION";
    const auto isLine = [](const ZAQObject* limiter) { return limiter->getValue("Limiter Operation") == "Equal To"; };
    if (isClip && (surface.getValue("Iso Clip Geometry") == "Lines Only" ||
                   std::ranges::any_of(surface.getChildObjectsByType("ISO CLIP LIMITER"), isLine)))
        return false;
    const std::vector<GeometricZAQObject*> members = getLocations(surface, "Location List");
    return !members.empty() && std::ranges::all_of(members, [](const auto* member) { return isKnownExactly(*member); });
}

// Of lines on a wall, those that lie at the domains of a surface: it may be known on the other side of the wall alone.
GeometryAutoPtr keepBesideDomainsOf(const GeometricZAQObject& surface, const Geometry& whole) {
    constexpr float mostBulge = 0.12f; // between two meshes that follow a curve in different steps
    const IntYOLVector& lines = whole.getLines();
    const auto getEnd = [&](size_t i) { return whole.getVertices()[size_t(lines[i])]; };
    float longest = 0;
    for (size_t i = 0; i + 1 < lines.size(); i += 2)
        longest = std::max(longest, (getEnd(i + 1) - getEnd(i)).length());
    std::vector<const Geometry*> meshes = findMeshes(surface);
    if (const std::string itsCase = getPathOfCase(whole.getDomain()); !itsCase.empty())
        std::erase_if(meshes, [&](const Geometry* mesh) { return getPathOfCase(mesh->getName()) != itsCase; });
    return std::make_unique<CutPart>(
        std::move(
            *SurfaceOps::select(whole, nullptr,
                                [&](size_t line) {
                                    const Triplet middle = (getEnd(2 * line) + getEnd(2 * line + 1)) * 0.5f;
                                    std::vector<float> weights;
                                    return std::ranges::any_of(meshes, [&](const Geometry* mesh) {
                                        return mesh->findElement(middle, weights, {}).isValid() ||
                                               mesh->findNearestElement(middle, mostBulge * longest, weights).isValid();
                                    });
                                })),
        onlyTouches(whole));
}

using RevolvedShapes = std::map<const GeometricZAQObject*, std::optional<RevolvedShape>>; // each is read once

// Each surface of a group tells how it stands on the wall.
GeometryAutoPtr cutExactly(GeometricZAQObject& surface, Geometry& part, const std::string& domain,
                           RevolvedShapes& shapes) {
    if (surface.isA("edge-based")) {
        GeometryAutoPtr lines = cutFaces(surface, part);
        if (lines)
            measureAcross(surface, *lines);
        return lines;
    }
    if (surface.getType() == "SURFACE OF REVOLUTION") {
        std::optional<RevolvedShape>& shape = shapes[&surface];
        if (!shape)
            shape = RevolvedShape::read(surface);
        GeometryAutoPtr lines = cutFacesByRevolved(*shape, part);
        return !lines || AvailableDomains(surface).contains(domain) ? std::move(lines)
                                                                    : keepBesideDomainsOf(surface, *lines);
    }
    LinesOnce lines;
    for (GeometricZAQObject* member : getLocations(surface, "Location List"))
        lines.add(cutExactly(*member, part, domain, shapes));
    GeometryAutoPtr joined = lines.join();
    if (!joined || surface.getType() != "ISO CLIP")
        return joined;
    const bool onlyTouch = onlyTouches(*joined);
    joined->setDomain(part.getDomain());
    Parts within;
    within[domain] = std::move(joined);
    keepWithinLimits(surface, within, false);
    return std::make_unique<CutPart>(std::move(*within[domain]), onlyTouch);
}

// The lines in which one part of the boundaries meets surfaces, of its own domain and of others in its case. What they
// find twice is there once.
GeometryAutoPtr findMeetingLines(const Geometry& part, const std::string& domain, const std::vector<Place>& surfaces,
                                 bool areSampled) {
    LinesOnce found;
    const auto add = [&](GeometryAutoPtr lines) { found.add(std::move(lines)); };
    const std::string itsCase = getPathOfCase(domain);
    const auto isInItsCase = [&](const Place& surface) { return getPathOfCase(surface.domain) == itsCase; };
    const auto isOwn = [&](const Place& surface) {
        return surface.domain == domain || surface.domain.empty() ||
               (isAcrossDomains(surface.domain) && isInItsCase(surface));
    };
    for (const Place& surface : surfaces)
        if (isOwn(surface) && areSampled)
            forEndsOfSampled(part, domain, *surface.geometry, add);
        else if (const FlatDrawing* drawing = isOwn(surface) ? findFlatDrawing(*surface.geometry, domain) : nullptr)
            add(drawing->cutFaces(part));
        else if (isOwn(surface))
            add(SurfaceOps::intersectSurfaces(part, *surface.geometry));
    for (const Place& surface : surfaces)
        if (!isOwn(surface) && isInItsCase(surface))
            add(SurfaceOps::findTouchingSides(part, *surface.geometry));
    GeometryAutoPtr lines = found.join();
    if (!lines)
        return nullptr;
    return std::make_unique<CutPart>(std::move(*lines), true); // boundaries of two domains may end in the same line
}

// An assembly of surfaces and volumes has the faces of the surfaces only. The hulls of the volumes belong to it, too.
void addPlacesWithHulls(GeometricZAQObject& location, std::vector<Place>& all) {
    std::vector<Place> places = getPlaces(location);
    const std::vector<std::string> dimensions = StringUtilities::stringToVector(location.getValue("Dimensions"), ',');
    for (size_t i = 0, count = dimensions.size() > 1 ? places.size() : 0; i < count; ++i)
        if (places[i].geometry->getNumElements() > 0) {
            std::shared_ptr<Geometry> hull =
                SurfaceOps::selectElements(*places[i].geometry, [](int, int) { return true; });
            hull->calculateFaces();
            places.push_back({places[i].domain, hull.get(), hull});
        }
    std::ranges::move(places, std::back_inserter(all));
}

// Where boundaries meet a plane, an isosurface or another surface.
void intersectBoundaries(GeometricZAQObject& line) {
    const std::vector<GeometricZAQObject*> cuts = getLocationInEachCase(line, "Location");
    GeometricZAQObject& cut = *cuts.front();
    if (waitsForMachine(cut))
        return line.deleteAllGeometry();
    const std::vector<GeometricZAQObject*> boundaries = getLocationsLeft(line, "Boundary List");
    const CommonRounding rounding(getExtentsOfDomains(line));
    Parts parts = mergeLocations(line, boundaries);
    const bool isExact = isKnownExactly(cut);
    std::vector<Place> surfaces;
    for (GeometricZAQObject* ofCase : isExact ? std::vector<GeometricZAQObject*>() : cuts)
        addPlacesWithHulls(*ofCase, surfaces);
    const bool areSampled = !isExact && isSampled(cut);
    RevolvedShapes shapes;
    for (auto& [domain, part] : parts) {
        part = isExact ? cutExactly(cut, *part, domain, shapes) : findMeetingLines(*part, domain, surfaces, areSampled);
        const auto ofCase = std::ranges::find_if(cuts, [&](const GeometricZAQObject* each) {
            return getPathOfCase(each->getPath()) == getPathOfCase(domain);
        });
        if (part && !isExact)
            measureAcross(ofCase == cuts.end() ? cut : **ofCase, *part);
    }
    setDomainGeometry(line, std::move(parts));
    explainIfEmpty(line, boundaries, UserMsg("'%1' doesn't meet its boundaries.").arg(cut.getName()));
}

// The part of boundaries in front of a cut.
void clipBoundaries(GeometricZAQObject& surface) {
    const GeometricZAQObject& cut = getLocation(surface, "Location");
    const std::vector<GeometricZAQObject*> boundaries = getLocationsLeft(surface, "Boundary List");
    const CommonRounding rounding(getExtentsOfDomains(surface));
    Parts parts = mergeLocations(surface, boundaries);
    for (auto& [domain, part] : parts) {
        if (GeometryAutoPtr opened = cut.hasParam("Variable") ? cutAtJump(*part, cut.getValue("Variable")) : nullptr)
            part = std::move(opened);
        part = SurfaceOps::clip(*part, getSides(cut, *part).inFront, 0, SurfaceOps::Side::AtLeast);
    }
    setDomainGeometry(surface, std::move(parts));
    explainIfEmpty(surface, boundaries, UserMsg("nothing of its boundaries lies in front of '%1'.").arg(cut.getName()));
}

// --- From contours

// A line of a contour, or the band below it.
void takeLevel(GeometricZAQObject& object, bool wantsBand) {
    auto* contour = dynamic_cast<ContourZAQObject*>(&getLocation(object, "Contour Name"));
    if (!contour)
        refuse(object, "'" + object.getValue("Contour Name") + "' is no contour.");
    contour->getGeometry();
    const int level = object.getIntValue("Contour Level") - 1;
    const int count = static_cast<int>(contour->getLevels().size()) + wantsBand;
    if (level < 0 || level >= count)
        refuse(object, "'Contour Level' must be from 1 to " + std::to_string(count) + ".");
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

// --- From other surfaces

using Sources = std::vector<std::shared_ptr<Geometry>>; // the parts of the surface that another one is made of

// Which faces are the back of a wall whose front others have. Two meshes follow a curve in different steps.
std::vector<char> findBacks(const Geometry& part, const std::vector<const Geometry*>& others) {
    constexpr double farthest = 0.1; // of a face's length
    for (const Geometry* other : others)
        other->getFaceTree(); // made before many threads search it
    const TripletYOLVector &centres = part.getFaceCenters(), &normals = part.getFaceNormals();
    std::vector<char> areBacks;
    for (const ShapeSet* set : part.getFaceSets()) {
        const size_t first = areBacks.size();
        areBacks.resize(first + set->size());
        parallelFor(set->size(), 1 << 8, [&](size_t begin, size_t end) {
            std::vector<float> weights;
            Triplet place;
            for (size_t i = begin; i < end; ++i) {
                const Triplet &centre = centres[first + i], &normal = normals[first + i];
                double length = 0;
                for (const int corner : set->getVertices(i))
                    length = std::max(length, 2 * double((part.getVertices()[size_t(corner)] - centre).length()));
                areBacks[first + i] = std::ranges::any_of(others, [&](const Geometry* other) {
                    return other->findNearestFaceAgainst(normal, farthest * length, centre, place, weights).isValid();
                });
            }
        });
    }
    return areBacks;
}

// Where a wall has a side in two domains, as that of a pipe in the fluid and in the metal, those count that the new
// surface knows.
Sources leaveOutBacks(const std::vector<Geometry*>& parts, const AvailableDomains& domains) {
    const auto isKnown = [&](const Geometry* part) {
        return part->getDomain().empty() || domains.contains(part->getDomain());
    };
    std::vector<const Geometry*> known;
    std::ranges::copy_if(parts, std::back_inserter(known), isKnown);
    Sources sources;
    for (Geometry* part : parts) {
        const std::vector<char> areBacks =
            isKnown(part) || known.empty() ? std::vector<char>() : findBacks(*part, known);
        const auto isFront = [&](size_t face, std::span<const int>) { return !areBacks[face]; };
        if (std::ranges::find(areBacks, char(true)) == areBacks.end())
            sources.emplace_back(std::shared_ptr<void>(), part); // not owned
        else if (std::ranges::find(areBacks, char(false)) != areBacks.end())
            sources.push_back(SurfaceOps::select(*part, isFront, nullptr));
    }
    return sources;
}

// The parts themselves, for a surface that hasn't moved: where a wall has two sides, each has its own values. None when
// something is to be looked up: what has no domain, or one that the surface doesn't know, and a part of one case in
// another. `cases` are those whose parts are known.
Parts takeUnmoved(const GeometricZAQObject& surface, const Sources& sources, const AvailableDomains& domains,
                  std::set<std::string> cases) {
    Parts parts;
    for (const auto& source : sources) {
        const std::string& domain = source->getDomain();
        if (domain.empty() || !domains.contains(domain))
            return {};
        parts[domain] = std::make_unique<Geometry>(*source);
        cases.insert(getPathOfCase(domain));
    }
    const auto isMissing = [&](const std::string& domain) { return !cases.contains(getPathOfCase(domain)); };
    return std::ranges::any_of(surface.getAvailableDomainNameList(), isMissing) ? Parts() : std::move(parts);
}

// Where its parts touch, a surface has vertices twice. Gives for each the first in its place, unless they have moved
// apart. Those of the parts follow each other in both lists.
std::vector<size_t> findFirstInPlace(const TripletYOLVector& moved, const TripletYOLVector& before,
                                     const Sources& parts) {
    std::vector<size_t> firstInPlace(moved.size()), firstOfParts{0};
    std::iota(firstInPlace.begin(), firstInPlace.end(), size_t(0));
    std::vector<const Geometry*> geometries;
    for (const auto& part : parts) {
        geometries.push_back(part.get());
        firstOfParts.push_back(firstOfParts.back() + part->getVertices().size());
    }
    const double rounding = getReachOfRounding(getExtents(moved));
    const SharedVertices joined = findJoinedPoints(geometries);
    for (size_t group = 0; group < joined.size(); ++group) {
        const auto numberOf = [&](const SharedVertices::Place& place) {
            return firstOfParts[place.mesh] + place.vertex;
        };
        const auto wayOf = [&](size_t vertex) { return moved[vertex] - before[vertex]; };
        const size_t first = numberOf(std::ranges::min(joined[group]));
        for (const SharedVertices::Place& place : joined[group])
            if (const size_t other = numberOf(place); (wayOf(other) - wayOf(first)).length() <= rounding)
                firstInPlace[other] = first;
    }
    return firstInPlace;
}

// Leaves the first in each place, as in a mesh of one piece.
void joinVertices(Geometry& surface, const std::vector<size_t>& firstInPlace) {
    TripletYOLVector kept;
    std::vector<int> numbers;
    for (size_t i = 0; i < firstInPlace.size(); ++i) {
        const bool isFirst = firstInPlace[i] == i;
        numbers.push_back(isFirst ? int(kept.size()) : numbers[firstInPlace[i]]);
        if (isFirst)
            kept.push_back(surface.getVertices()[i]);
    }
    const auto renumber = [&](std::span<int> nodes) {
        for (int& node : nodes)
            node = numbers[size_t(node)];
    };
    for (const std::string& name : surface.getFaceSetNames())
        renumber({surface.getFaceSet(name)->vertices(), surface.getFaceSet(name)->getNumVertexEntries()});
    renumber(surface.getLines());
    surface.getVertices() = std::move(kept);
    surface.clearCache();
}

// Copies a surface with all its vertices moved. Values come from where it stands then.
void moveSurface(GeometricZAQObject& surface, const std::function<void(Geometry& whole, const Sources& parts)>& move) {
    const std::vector<GeometricZAQObject*> source = getLocationInEachCase(surface, "Surface Name");
    const AvailableDomains domains(surface);
    Parts ofCases;
    std::set<std::string> cases;
    Sources sources;
    bool hasMoved = false;
    for (const auto& [path, parts] : getPartsByCase(source, surface)) {
        const Sources ofCase = leaveOutBacks(parts, domains);
        SurfaceGroupGeometry whole;
        for (const auto& part : ofCase)
            whole.addPart(*part);
        const TripletYOLVector before = whole.getVertices();
        const InCase inCase(surface, path); // a distance may go along with the time of a run
        move(whole, ofCase);
        hasMoved |= !std::ranges::equal(before, std::span(whole.getVertices().data(), before.size()));
        joinVertices(whole, findFirstInPlace(whole.getVertices(), before, ofCase));
        std::ranges::copy(ofCase, std::back_inserter(sources));
        cases.insert(path);
        ofCases[path] = whole.getNumVertices() > 0 ? std::make_unique<CutPart>(std::move(whole)) // one surface again
                                                   : nullptr;
    }
    surface.deleteAllGeometry();
    if (Parts unmoved = hasMoved ? Parts() : takeUnmoved(surface, sources, domains, std::move(cases)); !unmoved.empty())
        setDomainGeometry(surface, std::move(unmoved));
    else if (!sources.empty())
        setSampledGeometry(surface, std::move(ofCases));
    explainIfEmpty(surface, source, UserMsg(""));
}

std::function<Triplet(const Triplet&)> readTransformation(const GeometricZAQObject& surface) {
    const double scale = surface.getBoolValue("Apply Scale") ? surface.getFloatValue("Scale Factor") : 1;
    if (!(scale > 0))
        refuse(surface, "'Scale Factor' must be greater than 0.");
    const bool turns = surface.getBoolValue("Apply Rotation");
    const RotationAxis axis = turns ? RotationAxis::read(surface) : RotationAxis();
    const double angle = turns ? surface.getFloatValue("Rotation Angle", "radian") : 0;
    const Triplet shift =
        surface.getBoolValue("Apply Translation") ? surface.getTriplet("Translation Vector") : Triplet();
    return [=](const Triplet& point) { return (turns ? axis.turn(point * scale, angle) : point * scale) + shift; };
}

void transformSurface(GeometricZAQObject& surface) {
    readTransformation(surface); // tells what is wrong with it, also without results
    moveSurface(surface, [&](Geometry& whole, const auto&) {
        std::ranges::transform(whole.getVertices(), whole.getVertices().begin(), readTransformation(surface));
    });
}

// Other numbers make a relief of a variable, which the user may want, but they are no distances.
void warnUnlessLength(const GeometricZAQObject& surface, const std::string& variable) {
    const UnitDimensions dimensions = ExpressionEvaluator::getDimensions(variable, "");
    const UnitsConverter& converter = UnitsConverter::instance();
    const std::string metre = converter.getBaseUnitsFromQuant("Length");
    if (!dimensions.isDimensionless() && dimensions != converter.dimsFromUnits(metre))
        warn(UserMsg("%1: 'Offset Variable = %2' is no length. Each [%3] moves the surface by 1 [%4].")
                 .arg(surface.getName())
                 .arg(variable)
                 .arg(converter.getBaseUnitName(dimensions))
                 .arg(metre));
}

// The normals of boundaries lead out of the flow, and so may the way to the air before a wall. What still touches the
// flow there, as the rim of a roof, would stand for the whole.
void warnOfOtherSide(const GeometricZAQObject& surface) {
    size_t points = 0, outside = 0;
    for (const Geometry* part : surface.getGeometryInStorage())
        if (const Interpolant* places = part->getInterpolant()) {
            points += part->getVertices().size();
            for (size_t i = 0; i < part->getVertices().size(); ++i)
                outside += places->getDomainNumber(i) < 0;
        }
    if (outside < points && 2 * outside > points)
        warn(UserMsg(
                 "%1 lies mostly beside the flow, and its values are those of the rest. The other sign of the distance "
                 "leads to the other side.")
                 .arg(surface.getName()));
}

void offsetSurface(GeometricZAQObject& surface) {
    const bool alongNormals = surface.getValue("Offset Type") != "Translational";
    Triplet direction;
    if (!alongNormals) {
        direction = surface.getTriplet("Offset Direction");
        if (!(direction.length() > 0))
            refuse(surface, "'Offset Direction' has no direction.");
        direction.normalize();
    }
    const bool byVariable = surface.getValue("Offset Mode") == "Variable";
    VertexValues values(surface.getValue("Offset Variable"), VarType::Current);
    moveSurface(surface, [&](Geometry& whole, const auto& parts) {
        std::vector<float> distances(byVariable ? 0 : whole.getVertices().size(),
                                     surface.getFloatValue("Offset Distance"));
        for (size_t i = 0; i < parts.size() && byVariable; ++i)
            std::ranges::copy(values.at(*parts[i]), std::back_inserter(distances));
        WaysAlongNormals ways;
        if (alongNormals)
            ways = partAlongNormals(whole);
        for (const int vertex : ways.copied)
            distances.push_back(distances[size_t(vertex)]);
        TripletYOLVector& moved = whole.getVertices();
        for (size_t i = 0; i < moved.size(); ++i)
            if (isDefined(distances[i])) // else the point stays
                moved[i] += (alongNormals ? ways.directions[i] : direction) * double(distances[i]);
    });
    values.requireSome();
    if (byVariable)
        warnUnlessLength(surface, surface.getValue("Offset Variable"));
    warnOfOtherSide(surface);
}

// --- Options

using Builder = void (*)(GeometricZAQObject&);

struct Option {
    Builder build;
    bool bringsVariables = false; // else those of an earlier option go
};
using Options = std::map<std::string, Option>;

const Options polylineOptions = {{"From File", {readPolyline, true}},
                                 {"Boundary Intersection", {intersectBoundaries}},
                                 {"From Contour", {takeContourLine}}};
Options surfaceOptions = {{"From File", {readSurface, true}},          {"From STL File", {readTriangles}},
                          {"Boundary Intersection", {clipBoundaries}}, {"From Contour", {takeContourBand}},
                          {"Transformed Surface", {transformSurface}}, {"Offset From Surface", {offsetSurface}}};

void buildBy(const Options& options, GeometricZAQObject& object) {
    const std::string option = object.getValue("Option");
    const auto found = options.find(option);
    if (found == options.end())
        refuse(object, "it cannot be made by '" + option + "'.");
    if (!found->second.bringsVariables)
        setRelatedVariables(object, {});
    found->second.build(object);
}

} // namespace

void buildPolyline(GeometricZAQObject& line) {
    buildBy(polylineOptions, line);
}

void addUserSurfaceOption(const std::string& option, Builder build) {
    surfaceOptions[option] = {build, true};
}

void buildUserSurface(GeometricZAQObject& surface) {
    buildBy(surfaceOptions, surface);
}

std::unique_ptr<Geometry> makePartInMeshes(Geometry& surface, const std::vector<std::string>& variables) {
    const GeometricZAQObject* object = GeometricZAQObject::find(surface.getName());
    constexpr std::string_view withPlacesOnly[] = {"From STL File", "Transformed Surface", "Offset From Surface"};
    if (!object || object->getType() != "USER SURFACE" ||
        std::ranges::find(withPlacesOnly, object->getValue("Option")) == std::end(withPlacesOnly) ||
        !dynamic_cast<const ExternalInterpolant*>(surface.getInterpolant()))
        return nullptr;
    const auto endsWithMesh = [&](const std::string& name) {
        const Variable* values = surface.getVariable(name);
        const FloatYOLVector* scalars = GeomVariableUtils::getScalars(values, VarType::Current);
        const TripletYOLVector* vectors = GeomVariableUtils::getVectors(values, VarType::Current);
        for (size_t i = 0; i < surface.getVertices().size(); ++i)
            if ((scalars && !isDefined((*scalars)[i])) || (vectors && (*vectors)[i].isUndefined()))
                return true;
        return false;
    };
    if (std::ranges::none_of(variables, endsWithMesh))
        return nullptr;
    std::vector<std::string> domains = object->getAvailableDomainNameList();
    const std::string itsCase = getPathOfCase(PointsOfGeometry::findHomeDomain(surface));
    std::erase_if(domains, [&](const std::string& domain) { return getPathOfCase(domain) != itsCase; });
    const Geometry* inMeshes =
        findPartInMeshes(surface, SupplementaryGeometryUtilities::getAllAvailableDomainGeometryPaths(domains, false));
    if (!inMeshes)
        return nullptr;
    auto part = std::make_unique<Geometry>(*inMeshes);
    part->setName(surface.getName());
    part->setDomain(surface.getDomain());
    return part;
}

} // namespace yol
