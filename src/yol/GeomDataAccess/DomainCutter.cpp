#include "yol/GeomDataAccess/DomainCutter.h"

#include "yol/DataInterface/TROVDI.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/DataStorageBase.h"
#include "yol/GeomDataAccess/FrameOfJoint.h"
#include "yol/GeomDataAccess/SampledSurface.h"
#include "yol/GeomDataAccess/SheetsInCuts.h"
#include "yol/GeomDataAccess/TurnedRows.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/CutPart.h"
#include "yol/Geometry/OnSurface.h"
#include "yol/Geometry/ShapeWeights.h"
#include "yol/Geometry/SurfaceOps.h"
#include "yol/Geometry/ValueOwners.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

// Isosurfaces of values that hardly change may lie so far apart at a joint, in parts of their size.
constexpr double widestStep = 0.01;

static bool (*isFirstFlow)(const std::string& domain, const std::string& other) = nullptr;

void setFirstFlowFinder(bool (*finder)(const std::string& domain, const std::string& other)) {
    isFirstFlow = finder;
}

// Their boxes then have more than an edge, or a point, in common.
bool mayShareJoint(const Geometry& part, const Geometry& other) {
    const Extents &a = part.getExtents(), &b = other.getExtents();
    const double room = getSlack(a) + getSlack(b), apart = room + widestStep * std::min(a.diagonal(), b.diagonal());
    int commonAxes = 0;
    for (size_t c = 0; c < 3; ++c) {
        const float common = std::min(a.max[c], b.max[c]) - std::max(a.min[c], b.min[c]);
        if (!(common >= -apart))
            return false;
        commonAxes += common > 0.1f * room; // a strip along an edge counts, too
    }
    return commonAxes >= (part.getNumFaces() > 0 ? 2 : 1) &&
           ZAQPath(part.getDomain()).getParentPath() == ZAQPath(other.getDomain()).getParentPath();
}

Extents getExtentsOfDomains(const GeometricZAQObject& object) {
    std::vector<const Geometry*> meshes;
    for (const std::string& domain : object.getAvailableDomainNameList())
        if (const Geometry* mesh = DataStorageBase::instance()->getGeometry(domain))
            meshes.push_back(mesh);
    parallelFor(meshes.size(), 1, [&](size_t i, size_t) { meshes[i]->getExtents(); }); // which keep them
    Extents whole;
    for (const Geometry* mesh : meshes)
        whole.add(mesh->getExtents());
    return whole;
}

namespace {

bool isPorous(const std::string& domain) {
    const TROVDIImp* const results = TROVDI::instance()->getImp(domain, "");
    const auto* const domains = results ? &results->getDomainInfoMap() : nullptr;
    return domains && domains->contains(domain) && domains->at(domain).isPorous;
}

// Between a fluid and a solid the fluid has the values that a user looks for there, even if the solid has as many: some
// solvers write zeros. So has the flow outside a bed, in which the velocity may be that between the grains. Else the
// domain with more variables comes first.
class Precedence {
  public:
    bool comesFirst(const Geometry& part, const Geometry& other) {
        const std::string domain = findMaster(part), otherDomain = findMaster(other);
        const Rank own = find(domain), its = find(otherDomain);
        return own != its ? own > its : isFirstFlow && isFirstFlow(domain, otherDomain);
    }

  private:
    using Rank = std::tuple<bool, bool, std::ptrdiff_t>;
    static std::string findMaster(const Geometry& part) {
        return SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(part.getDomain());
    }
    Rank find(const std::string& domain) {
        const auto [known, isNew] = ranks_.try_emplace(domain);
        const TROVDI& results = *TROVDI::instance();
        if (isNew)
            known->second = {!mayBeSolid(domain), !isPorous(domain),
                             std::ranges::count_if(results.getVariableInfoMap(""), [&](const auto& variable) {
                                 return results.hasVariable(variable.first, domain);
                             })};
        return known->second;
    }

    std::map<std::string, Rank> ranks_;
};

// Parts that left something to others, as they were.
using WholeParts = GeometricZAQObject::WholeParts;

void keepWhole(const Geometry& part, WholeParts& wholeParts) {
    if (const auto [kept, isNew] = wholeParts.try_emplace(part.getDomain()); isNew)
        kept->second = std::make_unique<Geometry>(part);
}

// Leaves to the owner what both have. Null when that is all of the part.
Geometry* giveWay(GeometricZAQObject& object, Geometry& part, const Geometry& owner, WholeParts& wholeParts) {
    const GeometryAutoPtr rest = SurfaceOps::leaveOutCovered(part, {&owner});
    if (!rest)
        return &part;
    keepWhole(part, wholeParts);
    const std::string domain = part.getDomain();
    if (rest->getNumVertices() == 0) {
        object.deleteGeometry(domain);
        return nullptr;
    }
    const auto* const cut = dynamic_cast<const CutPart*>(&part);
    auto kept = cut ? cut->makeShared(std::move(*rest)) : std::make_unique<CutPart>(std::move(*rest), true);
    kept->setName(object.getPath());
    kept->setDomain(domain);
    object.setGeometry(domain, std::move(kept));
    return object.getGeometryInStorage(domain);
}

// For each part the numbers of those that it may have a joint with. Of thousands of blocks only a few lie near.
std::vector<std::vector<size_t>> findNeighbours(const std::vector<Geometry*>& parts) {
    Extents whole;
    double slack = 0;
    std::vector<size_t> order;
    for (size_t i = 0; i < parts.size(); ++i)
        if (const Extents& box = parts[i]->getExtents(); !box.min.isUndefined()) {
            whole.add(box);
            slack = std::max(slack, getSlack(box));
            order.push_back(i);
        }
    std::vector<std::vector<size_t>> neighbours(parts.size());
    if (order.empty())
        return neighbours;
    const Triplet sizes = whole.max - whole.min;
    const size_t axis = sizes.x() >= std::max(sizes.y(), sizes.z()) ? 0 : sizes.y() >= sizes.z() ? 1 : 2;
    const auto getStart = [&](size_t part) { return parts[part]->getExtents().min[axis]; };
    std::ranges::sort(order, {}, getStart);
    for (auto part = order.begin(); part != order.end(); ++part) {
        const Extents& box = parts[*part]->getExtents();
        const double end = box.max[axis] + 2 * slack + widestStep * box.diagonal();
        for (auto other = part + 1; other != order.end() && getStart(*other) <= end; ++other)
            if (mayShareJoint(*parts[*part], *parts[*other])) {
                neighbours[*part].push_back(*other);
                neighbours[*other].push_back(*part);
            }
    }
    return neighbours;
}

// How a vertex of a cut lies to its mesh. Beside it, it has the values of the border; when it is apart, that is further
// than by what a user leaves out of a number.
enum Mark : uint8_t { Within, Beside, Apart };

// A line may run between the nodes from which it has its values, but within their mesh.
void forgetThoseInside(const Geometry& mesh, const TripletYOLVector& vertices, std::vector<uint8_t>& marks) {
    std::vector<size_t> numbers;
    std::vector<Triplet> points;
    for (size_t i = 0; i < marks.size(); ++i)
        if (marks[i] == Apart) {
            numbers.push_back(i);
            points.push_back(vertices[i]);
        }
    if (!points.empty())
        mesh.findElements(points, [&](size_t point, const shapeIndex&, const std::vector<float>&) {
            marks[numbers[point]] = Beside;
        });
}

// Of a part that may have a joint with others. Empty when all of it is within its mesh.
std::vector<uint8_t> markThoseBeside(const Geometry& part) {
    const Geometry* const mesh = DataStorageBase::instance()->getGeometry(part.getDomain());
    const Interpolant* const nodes = part.getInterpolant();
    if (!mesh || !nodes || nodes->getDomains() != std::vector{mesh->getName()})
        return {};
    const double reach = std::min(getReachOfRounding(mesh->getExtents()), 1e-3 * mesh->getExtents().diagonal());
    std::vector<uint8_t> marks(part.getVertices().size());
    std::atomic<bool> isAny{false};
    parallelFor(marks.size(), 1 << 12, [&](size_t begin, size_t end) {
        HybridInterpolantData data;
        std::string domain;
        for (size_t i = begin; i < end; ++i) {
            nodes->getInternalData(i, data, domain);
            if (data.nodes.empty())
                continue;
            const TripletD place = mixPlaces<float>(data.nodes, data.weights.data(), mesh->getVertices().data());
            const TripletD way = TripletD(part.getVertices()[i]) - place;
            const double length = way.length();
            if (!(length > reach))
                continue;
            const double unknown = getReachOfDigits(mesh->getExtents(), way * (1 / length), part.getNumFaces() > 0);
            marks[i] = length > unknown ? Apart : Beside;
            isAny.store(true, std::memory_order_relaxed);
        }
    });
    if (!isAny)
        return {};
    forgetThoseInside(*mesh, part.getVertices(), marks);
    return marks;
}

GeometryAutoPtr leaveOutMarked(const Geometry& part, const std::vector<uint8_t>& marks) {
    const auto isFree = [&](int vertex) { return marks[static_cast<size_t>(vertex)] == Within; };
    return SurfaceOps::select(
        part, [&](size_t, std::span<const int> corners) { return std::ranges::all_of(corners, isFree); },
        [&](size_t line) { return isFree(part.getLines()[2 * line]) && isFree(part.getLines()[2 * line + 1]); });
}

// The parts of a cut. Those of which nothing is left become null.
struct Parts {
    explicit Parts(const GeometricZAQObject& object) {
        for (Geometry* part : object.getGeometryInStorage())
            all.push_back(part);
        neighbours = findNeighbours(all);
    }

    std::vector<Geometry*> all;
    std::vector<std::vector<size_t>> neighbours;
};

void keepOnly(GeometricZAQObject& object, Geometry*& part, Geometry& rest, WholeParts& wholeParts) {
    keepWhole(*part, wholeParts);
    dynamic_cast<CutPart&>(*part).keepOnly(rest);
    if (part->getNumVertices() > 0)
        return;
    object.deleteGeometry(std::string(part->getDomain()));
    part = nullptr;
}

std::string getCase(const Geometry& part) {
    return ZAQPath(part.getDomain()).getParentPath();
}

std::vector<std::string> findDomainsBeside(const GeometricZAQObject& object, const Geometry& part) {
    std::vector<std::string> domains = object.getAvailableDomainNameList();
    const std::string own = getCase(part);
    std::erase_if(domains, [&](const std::string& domain) { return ZAQPath(domain).getParentPath() != own; });
    return domains;
}

// The cases in which the cut runs through one mesh where it is apart from the border of another: then it isn't meant to
// lie there.
std::set<std::string> findCasesCutApart(const Parts& parts, const std::vector<std::vector<uint8_t>>& marks) {
    std::set<std::string> cases;
    const auto isIn = [&](const Geometry& other, size_t part) {
        const Geometry* const mesh = DataStorageBase::instance()->getGeometry(other.getDomain());
        const GeometrySearchInfo info;
        std::vector<float> weights;
        for (size_t i = 0; mesh && i < marks[part].size(); ++i)
            if (marks[part][i] == Apart &&
                mesh->findElement(parts.all[part]->getVertices()[i], weights, info).isValid())
                return true;
        return false;
    };
    for (size_t i = 0; i < marks.size(); ++i)
        if (std::ranges::find(marks[i], Apart) != marks[i].end() && !cases.contains(getCase(*parts.all[i])) &&
            std::ranges::any_of(parts.neighbours[i], [&](size_t other) { return isIn(*parts.all[other], i); }))
            cases.insert(getCase(*parts.all[i]));
    return cases;
}

// Beside a joint, but too near to tell whether the joint itself is meant, a cut runs through one domain and past the
// other, which has its border there. The one that it runs through counts.
void leaveToThoseCut(GeometricZAQObject& object, Parts& parts, WholeParts& wholeParts) {
    const size_t count = parts.all.size();
    std::vector<std::vector<uint8_t>> marks(count);
    std::vector<GeometryAutoPtr> within(count); // of one with marks: what is cut from its mesh
    for (size_t i = 0; i < count; ++i)
        if (const Geometry& part = *parts.all[i]; count > 1 && onlyTouches(part))
            if (marks[i] = markThoseBeside(part); !marks[i].empty())
                within[i] = leaveOutMarked(part, marks[i]);
    const std::set<std::string> cutApart = findCasesCutApart(parts, marks);
    for (size_t i = 0; i < count; ++i) {
        if (marks[i].empty())
            continue;
        if (std::ranges::find(marks[i], Apart) != marks[i].end() && cutApart.contains(getCase(*parts.all[i]))) {
            Geometry rest(*within[i]); // others look at it, too
            keepOnly(object, parts.all[i], rest, wholeParts);
            continue;
        }
        std::vector<const Geometry*> cut;
        for (const size_t other : parts.neighbours[i])
            cut.push_back(within[other] ? within[other].get() : parts.all[other]);
        std::erase_if(cut, [](const Geometry* other) { return other->getNumVertices() == 0; });
        if (cut.empty())
            continue;
        if (const GeometryAutoPtr rest = SurfaceOps::leaveOutCovered(*parts.all[i], cut, marks[i]))
            keepOnly(object, parts.all[i], *rest, wholeParts);
    }
}

void leaveOutRepeatedFlow(GeometricZAQObject& object, Parts& parts, Precedence& precedence, WholeParts& wholeParts) {
    std::vector<size_t> numbers; // of parts with faces
    std::vector<const Geometry*> surfaces;
    for (size_t i = 0; i < parts.all.size(); ++i)
        if (parts.all[i] && parts.all[i]->getNumFaces() > 0) {
            numbers.push_back(i);
            surfaces.push_back(parts.all[i]);
        }
    if (surfaces.size() < 2 || std::ranges::none_of(surfaces, [](const Geometry* part) { return onlyTouches(*part); }))
        return;
    const auto comesFirst = [&](const Geometry& part, const Geometry& other) {
        return precedence.comesFirst(part, other);
    };
    for (const auto& [number, repeated] : findRepeatedFlow(surfaces, comesFirst)) {
        Geometry*& part = parts.all[numbers[number]];
        if (const GeometryAutoPtr rest = part ? SurfaceOps::leaveOutCovered(*part, {repeated.get()}) : nullptr)
            keepOnly(object, part, *rest, wholeParts);
    }
}

double findArea(const Geometry& part) {
    const FloatYOLVector& areas = part.getFaceAreas();
    double sum = 0;
    for (size_t i = 0; i < areas.size(); ++i)
        sum += double(areas[i]);
    return sum;
}

// Where a wall begins within the faces of the wider side, these know what passes the whole of each, but not its parts.
// In a flow with values at the nodes, the narrower side alone has some on that edge.
bool isWider(const Geometry& part, const Geometry& other) {
    constexpr double rounding = 1.01;
    const std::string& domain = part.getDomain();
    return onlyTouches(other) && (isSolid(domain) || TROVDI::instance()->variableScatteringNeeded(domain)) &&
           findArea(part) > rounding * findArea(other);
}

} // namespace

void shareJoints(GeometricZAQObject& object) {
    Precedence precedence;
    WholeParts wholeParts;
    Parts parts(object);
    leaveToThoseCut(object, parts, wholeParts);
    leaveOutRepeatedFlow(object, parts, precedence, wholeParts);
    std::vector<bool> isTaken;
    for (const Geometry* part : parts.all)
        isTaken.push_back(part && !onlyTouches(*part));
    for (size_t i = 0; i < isTaken.size(); ++i) {
        Geometry*& part = parts.all[i];
        if (!part || isTaken[i])
            continue;
        std::vector<const Geometry*> owners;
        for (const size_t number : parts.neighbours[i]) {
            Geometry*& other = parts.all[number];
            if (!isTaken[number] || !other || !mayShareJoint(*part, *other))
                continue;
            if (precedence.comesFirst(*part, *other) ||
                (isWider(*part, *other) && !precedence.comesFirst(*other, *part)))
                other = giveWay(object, *other, *part, wholeParts);
            else
                owners.push_back(other);
        }
        if (const GeometryAutoPtr rest = owners.empty() ? nullptr : SurfaceOps::leaveOutCovered(*part, owners))
            keepOnly(object, part, *rest, wholeParts);
        isTaken[i] = true;
    }
    object.setWholeParts(std::move(wholeParts));
    for (Geometry* part : parts.all)
        if (part && onlyTouches(*part)) {
            if (part->hasOwnValues()) // it makes its averages itself, and needs none of the larger part that it was
                part->setValueOwners(nullptr);
            seeFromFrameOfJoint(*part, findDomainsBeside(object, *part));
        }
    warnOfSheets(object);
}

// What a neighbour had may now be free.
static void forgetShares(GeometricZAQObject& object) {
    for (const std::string& domain : object.getDomainList())
        if (onlyTouches(*object.getGeometryInStorage(domain)))
            object.deleteGeometry(domain);
}

// So many at a time, between which the user sees how far it is and can stop it.
static void build(GeometricZAQObject& object, size_t atOnce,
                  const std::function<DomainCut(const std::string&, Geometry&)>& prepare) {
    object.deleteRedundantGeometries();
    forgetShares(object);
    const CommonRounding rounding(getExtentsOfDomains(object));
    const std::vector<std::string> paths =
        SupplementaryGeometryUtilities::getAllAvailableDomainGeometryPaths(object.getAvailableDomainNameList(), false);
    ProgressTracker progress(object.getName(), false);
    progress.add("Domains", 1, static_cast<int>(paths.size()));
    progress.start("Domains");
    struct Part {
        const std::string& path;
        DomainCut cut;
        GeometryAutoPtr result;
    };
    std::vector<Part> parts;
    const auto finish = [&] {
        parallelFor(parts.size(), 1, [&](size_t i, size_t) { parts[i].cut(parts[i].result); });
        for (auto& [path, cut, result] : parts)
            if (result && result->getNumVertices() > 0) {
                result->setName(object.getPath());
                result->setDomain(path);
                object.setGeometry(path, std::move(result));
            }
        parts.clear();
    };
    for (const std::string& path : paths) {
        Geometry* mesh = object.getGeometryInStorage(path) ? nullptr : DataStorageBase::instance()->getGeometry(path);
        if (DomainCut cut = mesh ? prepare(path, *mesh) : nullptr)
            parts.push_back({path, std::move(cut), GeometryAPI::instance()->newGeometry()});
        if (parts.size() == atOnce)
            finish();
        progress.increment();
    }
    finish();
    shareJoints(object);
}

void buildForEachDomain(GeometricZAQObject& object,
                        const std::function<void(GeometryAutoPtr&, const std::string&, Geometry&)>& cut) {
    build(object, 1, [&](const std::string& path, Geometry& mesh) {
        return [&](GeometryAutoPtr& result) { cut(result, path, mesh); };
    });
}

void buildDomainsAtOnce(GeometricZAQObject& object,
                        const std::function<DomainCut(const std::string&, Geometry&)>& prepare) {
    build(object, 64, prepare);
}

} // namespace yol
