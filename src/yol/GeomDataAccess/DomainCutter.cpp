#include "yol/GeomDataAccess/DomainCutter.h"

#include "yol/DataInterface/TROVDI.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeomDataAccess/DataStorageBase.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/CutPart.h"
#include "yol/Geometry/OnSurface.h"
#include "yol/Geometry/ShapeWeights.h"
#include "yol/Geometry/SurfaceOps.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

// Their boxes then have more than an edge, or a point, in common. Isosurfaces of values that hardly change may lie
// apart.
bool mayShareJoint(const Geometry& part, const Geometry& other) {
    const Extents &a = part.getExtents(), &b = other.getExtents();
    const double room = getSlack(a) + getSlack(b), apart = room + 0.01 * std::min(a.diagonal(), b.diagonal());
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

// Between a fluid and a solid the fluid has the values that a user looks for there.
class KnownVariables {
  public:
    bool areMoreIn(const Geometry& part, const Geometry& other) {
        return count(part.getDomain()) > count(other.getDomain());
    }

  private:
    std::ptrdiff_t count(const std::string& path) {
        const std::string domain =
            SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(path);
        const auto [known, isNew] = counts_.try_emplace(domain);
        const TROVDI& results = *TROVDI::instance();
        if (isNew)
            known->second = std::ranges::count_if(results.getVariableInfoMap(""), [&](const auto& variable) {
                return results.hasVariable(variable.first, domain);
            });
        return known->second;
    }

    std::map<std::string, std::ptrdiff_t> counts_;
};

// Parts that left something to others, as they were.
using WholeParts = GeometricZAQObject::WholeParts;

void keepWhole(const Geometry& part, WholeParts& wholeParts) {
    if (const auto [kept, isNew] = wholeParts.try_emplace(part.getDomain()); isNew)
        kept->second = std::make_unique<Geometry>(part);
}

// Leaves to the owner what both have. Null when that is all of the part.
const Geometry* giveWay(GeometricZAQObject& object, const Geometry& part, const Geometry& owner,
                        WholeParts& wholeParts) {
    const GeometryAutoPtr rest = SurfaceOps::leaveOutCovered(part, {&owner});
    if (!rest)
        return &part;
    keepWhole(part, wholeParts);
    const std::string domain = part.getDomain();
    if (rest->getNumVertices() == 0) {
        object.deleteGeometry(domain);
        return nullptr;
    }
    auto kept = std::make_unique<CutPart>(std::move(*rest), true);
    kept->setName(object.getPath());
    kept->setDomain(domain);
    object.setGeometry(domain, std::move(kept));
    return object.getGeometryInStorage(domain);
}

// Of a part that may have a joint with others: the vertices that lie beside its mesh, from whose border they have their
// values. Empty without any.
std::vector<uint8_t> markThoseBeside(const Geometry& part) {
    const Geometry* const mesh = DataStorageBase::instance()->getGeometry(part.getDomain());
    const Interpolant* const nodes = part.getInterpolant();
    if (!mesh || !nodes || nodes->getDomains() != std::vector{mesh->getName()})
        return {};
    const double reach = getReachOfRounding(mesh->getExtents());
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
            marks[i] = (TripletD(part.getVertices()[i]) - place).length() > reach;
            if (marks[i])
                isAny.store(true, std::memory_order_relaxed);
        }
    });
    return isAny ? marks : std::vector<uint8_t>();
}

GeometryAutoPtr leaveOutMarked(const Geometry& part, const std::vector<uint8_t>& marks) {
    const auto isFree = [&](int vertex) { return marks[static_cast<size_t>(vertex)] == 0; };
    return SurfaceOps::select(
        part, [&](size_t, std::span<const int> corners) { return std::ranges::all_of(corners, isFree); },
        [&](size_t line) { return isFree(part.getLines()[2 * line]) && isFree(part.getLines()[2 * line + 1]); });
}

// Beside a joint, but too near to tell whether the joint itself is meant, a cut runs through one domain and past the
// other, which has its border there. The one that it runs through counts.
void leaveToThoseCut(GeometricZAQObject& object, WholeParts& wholeParts) {
    struct Part {
        Geometry* geometry;
        std::vector<uint8_t> marks = {};
        GeometryAutoPtr within = nullptr; // of one with marks: what is cut from its mesh
    };
    std::vector<Part> parts;
    for (Geometry* geometry : object.getGeometryInStorage())
        parts.push_back({geometry});
    const auto mayShare = [&](const Part& part, const Part& other) {
        return &part != &other && mayShareJoint(*part.geometry, *other.geometry);
    };
    for (Part& part : parts)
        if (onlyTouches(*part.geometry) &&
            std::ranges::any_of(parts, [&](const Part& other) { return mayShare(part, other); }))
            if (part.marks = markThoseBeside(*part.geometry); !part.marks.empty())
                part.within = leaveOutMarked(*part.geometry, part.marks);
    for (const Part& part : parts) {
        if (part.marks.empty())
            continue;
        std::vector<const Geometry*> cut;
        for (const Part& other : parts)
            if (mayShare(part, other))
                cut.push_back(other.within ? other.within.get() : other.geometry);
        std::erase_if(cut, [](const Geometry* other) { return other->getNumVertices() == 0; });
        if (const GeometryAutoPtr rest = SurfaceOps::leaveOutCovered(*part.geometry, cut, part.marks)) {
            keepWhole(*part.geometry, wholeParts);
            dynamic_cast<CutPart&>(*part.geometry).keepOnly(*rest);
        }
    }
    for (const Part& part : parts)
        if (part.geometry->getNumVertices() == 0)
            object.deleteGeometry(std::string(part.geometry->getDomain()));
}

} // namespace

void shareJoints(GeometricZAQObject& object) {
    KnownVariables known;
    WholeParts wholeParts;
    leaveToThoseCut(object, wholeParts);
    std::vector<const Geometry*> taken;
    std::vector<CutPart*> touching;
    for (Geometry* part : object.getGeometryInStorage())
        if (onlyTouches(*part))
            touching.push_back(dynamic_cast<CutPart*>(part));
        else
            taken.push_back(part);
    for (CutPart* part : touching) {
        const std::string domain = part->getDomain();
        std::vector<const Geometry*> neighbours;
        for (const Geometry*& other : taken)
            if (!mayShareJoint(*part, *other))
                continue;
            else if (known.areMoreIn(*part, *other))
                other = giveWay(object, *other, *part, wholeParts);
            else
                neighbours.push_back(other);
        std::erase(taken, nullptr);
        const GeometryAutoPtr rest = neighbours.empty() ? nullptr : SurfaceOps::leaveOutCovered(*part, neighbours);
        if (rest) {
            keepWhole(*part, wholeParts);
            part->keepOnly(*rest);
        }
        if (part->getNumVertices() > 0)
            taken.push_back(part);
        else
            object.deleteGeometry(domain);
    }
    object.setWholeParts(std::move(wholeParts));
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
