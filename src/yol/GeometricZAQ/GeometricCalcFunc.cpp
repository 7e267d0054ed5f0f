#include "yol/GeometricZAQ/GeometricCalcFunc.h"

#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Exception/Exceptions.h"
#include "yol/GeometricZAQ/AcrossDomains.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/GeometricZAQ/InCase.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/ReplacedResults.h"
#include "yol/ZAQCore/Scheduler.h"

namespace yol {

void GeometricCalcFunc::operator()(ZAQObject* zaqObject, const std::string& event) {
    auto* object = dynamic_cast<GeometricZAQObject*>(zaqObject);
    if (!object)
        throw internal::bad_cast("'" + zaqObject->getPath() + "' is not a graphic object.");
    const SchedulerObject* const running = object->findScheduler(event);
    const bool isTakenBack = ReplacedResults::areTakenBack() && running && running->isBusy();
    if (event == "top") {
        object->topSchedulerFired();
        // The geometry stays until its own event replaces it, which may have to wait for a suspended object.
        if (!isTakenBack) // else it may be what the geometry needs
            if (SchedulerObject* geometry = object->findScheduler("geometry"))
                geometry->beginAnew();
    } else if (event == "geometry") {
        SchedulerObject* const scheduler = object->findScheduler(event);
        const bool isOutdated = scheduler && scheduler->takeOutdated();
        if (isTakenBack && takeBack(*object))
            return;
        if ((isOutdated && !replacesAll()) || isTakenBack)
            object->deleteAllGeometry(); // it was made from something else
        object->geometrySchedulerFired();
        object->postponed_ = !object->demanded_ && !isNeeded(*object);
        if (object->postponed_) {
            object->deleteAllGeometry();
            return;
        }
        object->tellOfMissingDomains();
        object->reasonIfEmpty_.reset();
        try {
            buildInCases(*object);
        } catch (...) {
            object->deleteAllGeometry();
            object->purgeFromViewer();
            throw;
        }
        object->tellIfEmpty();
    } else if (event == "colour") {
        object->colourSchedulerFired();
    } else if (event == "symbol") {
        object->symbolSchedulerFired();
        if (object->isVisible(true))
            drawSymbols(*object);
    } else if (event == "render") {
        if (SchedulerObject* scheduler = object->findScheduler(event); scheduler && scheduler->takeOutdated())
            object->setRenderNeed(GeometricZAQObject::everything);
        draw(*object);
        object->updateDefaultLegend();
        // What is hidden has left the viewer, so that it must go there as a whole when it is shown again.
        object->setRenderNeed(object->isVisible(true) ? GeometricZAQObject::nothing : GeometricZAQObject::everything);
    }
}

// Those in which it may lie. The one that its numbers mean comes last: what the object then tells of itself, such as
// the level of a vortex core, is that of this one.
static std::vector<std::string> findCases(const GeometricZAQObject& object) {
    std::vector<std::string> cases;
    for (const std::string& domain : object.getAvailableDomainNameList())
        if (const std::string path = getPathOfCase(domain); std::ranges::find(cases, path) == cases.end())
            cases.push_back(path);
    std::ranges::stable_partition(cases, [own = getActiveCasePath()](const std::string& path) { return path != own; });
    return cases;
}

// Leaves an object the parts that it has in one case at a time, and gives it all of them at the end.
class GeometricCalcFunc::PartsInCases {
  public:
    explicit PartsInCases(GeometricZAQObject& object) : object_(object) {
        object.deleteRedundantGeometries();  // of cases that have gone
        if (object.geometries_.contains("")) // from when there was one case
            object.deleteGeometry("");
        object.geometries_.swap(parts_);
    }
    ~PartsInCases() {
        putAside();
        object_.geometries_.swap(parts_);
        object_.wholeParts_.swap(wholeParts_);
        object_.forgetAboutValues();
    }
    PartsInCases(const PartsInCases&) = delete;

    void take(const std::string& casePath) {
        for (auto each = parts_.begin(); each != parts_.end();)
            if (const auto part = each++; getPathOfCase(part->first) == casePath)
                object_.geometries_.insert(parts_.extract(part));
    }
    // What lies across the domains of the only case that the object knows has no name yet.
    void nameAcross(const std::string& anyDomain) {
        if (auto across = object_.geometries_.extract(""))
            object_.setGeometry(nameAcrossDomains(anyDomain), std::move(across.mapped().geometry));
    }
    void putAside() {
        parts_.merge(object_.geometries_);
        wholeParts_.merge(object_.wholeParts_);
        object_.geometries_.clear();
        object_.wholeParts_.clear();
    }

  private:
    GeometricZAQObject& object_;
    decltype(GeometricZAQObject::geometries_) parts_;
    GeometricZAQObject::WholeParts wholeParts_;
};

static UserMsg describeFailure(const GeometricZAQObject& object, const std::string& casePath, const Error& error) {
    return UserMsg("In '%1', %2%3")
        .arg(ZAQPath(casePath).getLastName())
        .arg(Scheduler::getErrorPrefix(object.getPath(), error.getMessage()))
        .arg(error.getText());
}

// In a case that lacks what the object is made of, such as a variable, it is empty. A place in a machine has nothing to
// do with the duct beside it.
void GeometricCalcFunc::buildInCases(GeometricZAQObject& object) {
    const std::vector<std::string> cases = isOfEachCase() ? findCases(object) : std::vector<std::string>();
    if (cases.size() < 2) {
        const InCase inCase(object, cases.empty() ? "" : cases.front()); // its numbers may be those of another one
        return build(object);
    }
    std::vector<std::exception_ptr> failures;
    std::vector<UserMsg> unexpected;
    std::vector<MessageText> reasons;
    {
        PartsInCases parts(object);
        for (const std::string& casePath : cases) {
            const InCase inCase(object, casePath);
            parts.take(casePath);
            object.reasonIfEmpty_.reset();
            try {
                build(object);
                parts.nameAcross(object.getAvailableDomainNameList().front());
            } catch (const Error& error) {
                object.deleteAllGeometry();
                failures.push_back(std::current_exception());
                if (!dynamic_cast<const data::notFound*>(&error)) // the case has what the object is made of
                    unexpected.push_back(describeFailure(object, casePath, error));
            }
            if (object.reasonIfEmpty_)
                reasons.push_back(*object.reasonIfEmpty_);
            parts.putAside();
        }
    }
    const bool isExplained = object.hasGeometry() || !reasons.empty();
    if (failures.size() == cases.size() || (!failures.empty() && !isExplained))
        std::rethrow_exception(failures.back());
    for (const UserMsg& failure : unexpected)
        warn(failure);
    object.reasonIfEmpty_.reset();
    if (!reasons.empty() && (reasons.size() == cases.size() || !object.hasGeometry()))
        object.reasonIfEmpty_ = reasons.back();
}

// What is kept aside hears of no variable that throws its values away.
static void forgetValues(Geometry& geometry) {
    for (const ZAQObject* variable : ObjectDB::instance()->getAllObjectsByCategory("variable"))
        if (variable->isA("user-variable") || !variable->getBoolValue("Is Local Variable"))
            geometry.deleteVariable(variable->getName());
}

// The user has stopped what would have replaced it.
bool GeometricCalcFunc::takeBack(GeometricZAQObject& object) const {
    ReplacedResults::Result* const before = ReplacedResults::takeBack(*object.findScheduler("geometry"));
    if (!before || !isAllInGeometry() || Scheduler::instance().isCalculatingFor())
        return false;
    before->isLost = true; // unless all goes well
    if (const auto value = std::exchange(before->value, nullptr)) {
        auto& [geometries, wholeParts] = *static_cast<GeometricZAQObject::Built*>(value.get());
        for (auto& [domain, stored] : geometries)
            object.geometries_[domain] = std::move(stored);
        std::erase_if(object.geometries_, [](const auto& entry) { return !entry.second.geometry; }); // new ones
        if (wholeParts.erase("") > 0)
            object.wholeParts_ = std::move(wholeParts);
    }
    if (object.geometries_.empty())
        return false;
    const GeometryInfoInterface* const info = Geometry::getGeometryInfo();
    for (auto& [domain, stored] : object.geometries_) { // a stopped load has read the meshes anew, as they were
        const Geometry* const mesh = info && !domain.empty() ? info->getDomainGeometry(domain) : nullptr;
        const uint64_t revision = mesh ? mesh->getRevision() : 0;
        if (std::exchange(stored.domainRevision, revision) != revision && (!mesh || stored.geometry->getValueOwners()))
            return false; // it asks others for values, and they have gone
        forgetValues(*stored.geometry);
    }
    for (const auto& [domain, part] : object.wholeParts_)
        forgetValues(*part);
    object.geometrySchedulerFired();
    object.setRenderNeed(GeometricZAQObject::everything);
    object.postponed_ = false;
    before->isLost = false;
    return true;
}

bool GeometricCalcFunc::isNeeded(const GeometricZAQObject& object) const {
    return object.isVisible(false);
}

void GeometricCalcFunc::draw(GeometricZAQObject& object) {
    object.render();
}

} // namespace yol
