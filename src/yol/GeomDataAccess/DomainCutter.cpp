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
#include "yol/Geometry/SurfaceOps.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

// Their boxes then have more than an edge, or a point, in common.
bool mayShareJoint(const Geometry& part, const Geometry& other) {
    const Extents &a = part.getExtents(), &b = other.getExtents();
    const double room = getSlack(a) + getSlack(b);
    int commonAxes = 0;
    for (size_t c = 0; c < 3; ++c) {
        const float common = std::min(a.max[c], b.max[c]) - std::max(a.min[c], b.min[c]);
        if (!(common >= -room))
            return false;
        commonAxes += common > room;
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

} // namespace

void shareJoints(GeometricZAQObject& object) {
    KnownVariables known;
    WholeParts wholeParts;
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
