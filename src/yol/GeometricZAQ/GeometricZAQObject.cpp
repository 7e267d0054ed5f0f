/*
 * Holds the geometry of a graphic object, one part for each domain, and hands it coloured to the
 * viewer. The scheduler's events mostly raise renderNeed_ and clear the caches of ranges and of
 * domains with a variable; the parts themselves change through setGeometry() and the delete
 * methods. getGeometry() and getVariable() pass through bringUpToDate(), which first catches up on
 * a calculation that was put off, while the calls named InStorage take what is there. render()
 * draws from the parts and leaves the viewer without the object when it is hidden or drawing
 * fails. While a stopped calculation could still be taken back, parts that get lost move into
 * ReplacedResults, and what was there first wins.
 */
#include "yol/GeometricZAQ/GeometricZAQObject.h"

#include "yol/DataHandling/Triplet.h"
#include "yol/DataHandling/VectorLengths.h"
#include "yol/Error/ProgressReporting.h"
#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Expressions/UnknownNames.h"
#include "yol/GeometricZAQ/AvailableDomains.h"
#include "yol/GeometricZAQ/ColourMapZAQObject.h"
#include "yol/GeometricZAQ/ExpectedVariable.h"
#include "yol/GeometricZAQ/GeometricInterfaces.h"
#include "yol/GeometricZAQ/InCase.h"
#include "yol/GeometricZAQ/PictureFile.h"
#include "yol/GeometricZAQ/RangeAboveZero.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/Geometry/CutAtJump.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/JointNormals.h"
#include "yol/System/DirectoryUtils.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/Meanwhile.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/GraphicObject.h"
#include "yol/Viewer/ViewerInterface.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ObjectNames.h"
#include "yol/ZAQCore/Reads.h"
#include "yol/ZAQCore/ReplacedResults.h"
#include "yol/ZAQCore/Scheduler.h"
#include "yol/ZAQCore/SchedulerObject.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

namespace yol {

namespace {

// Both are null until their setters are called, and each use checks for that: without a parser a
// domain list is taken as written, without a transformer a graphic gets no movement.
DomainNameListParserIF* domainNameListParser = nullptr;
GraphicTransformerIF* graphicTransformer = nullptr;

// 0 stands for no mesh: for the empty domain name, or as long as nobody gives information on
// meshes. A part stored with 0 becomes redundant once its domain has a mesh with another revision.
uint64_t meshRevision(const std::string& domain) {
    const GeometryInfoInterface* info = Geometry::getGeometryInfo();
    const Geometry* mesh = info && !domain.empty() ? info->getDomainGeometry(domain) : nullptr;
    return mesh ? mesh->getRevision() : 0;
}

// What belongs to a figure keeps its colours when a case is loaded that the figure doesn't show, and so does what a
// figure shows that is seen alone. Null: there is none, or it shows nothing of the object now.
const ViewZAQObject* findFigure(const GeometricZAQObject& object) {
    // The figure that owns the object goes before the one that is shown. When the chosen one shows
    // none of the object's domains the answer is null, without a look at a second figure.
    const ViewZAQObject* figure = nullptr;
    for (const ZAQObject* each : ObjectDB::instance()->getAllObjectsByType("VIEW"))
        if (const auto* view = dynamic_cast<const ViewZAQObject*>(each); view && view->owns(object.getPath())) {
            figure = view;
            break;
        }
    if (!figure)
        figure = ViewportManagerZAQObject::getShownFigure();
    const auto isShown = [&](const std::string& domain) { return figure->showsDomain(domain); };
    // The test for null must stay in front, since isShown follows the pointer.
    return figure && std::ranges::any_of(object.getDomainList(), isShown) ? figure : nullptr;
}

std::vector<Variable*> getShownVariable(GeometricZAQObject& object, const std::string& name) {
    std::vector<Variable*> variables = object.getVariable(name); // brings it up to date
    // The figure is sought after the update, because findFigure() looks at the domains that the
    // update leaves. With a figure the list from above is gathered anew from the domains it shows,
    // so that values of a case outside it don't widen the range.
    if (const ViewZAQObject* figure = findFigure(object)) {
        variables.clear();
        for (const std::string& domain : object.getDomainList())
            if (Variable* variable = figure->showsDomain(domain) ? object.getVariable(name, domain) : nullptr)
                variables.push_back(variable);
    }
    return variables;
}

// They tell ranges over different cases apart.
std::string nameWithCases(const GeometricZAQObject& object, const std::string& variable) {
    // 'Pressure' in a figure whose Valid Case is 'A' gives 'Pressure in A'. As part of a key in
    // localRanges_ it keeps the range of one figure from being taken for that of another.
    const ViewZAQObject* figure = findFigure(object);
    return figure ? variable + " in " + figure->getValue("Valid Case") : variable;
}

using Range = std::pair<float, float>;

// Bounds may be negative: for -8 to 2 this is 8.
float getLargest(const Range& range) {
    return std::max(std::abs(range.first), std::abs(range.second));
}

// What differs by its rounding alone is the same everywhere.
Range withoutRounding(const Range& range) {
    // For 1000 to 1000.0003 the rounding is about 0.0005, so both bounds become the middle; 1000
    // to 1000.001 stays as it is. The middle is the lower bound plus half the width, as the sum of
    // two large bounds of one sign could overflow. 0 to 0 passes the test with a rounding of 0.
    const float rounding = 4 * FLT_EPSILON * getLargest(range), middle = range.first + (range.second - range.first) / 2;
    return range.second - range.first <= rounding ? Range(middle, middle) : range;
}

// Without what stems from rounding or from interpolation.
Range getShownRange(GeometricZAQObject& object, const std::string& variable, VarType type) {
    const std::string kind = object.getRangeKind();
    // A range that the user has written is returned as it is, even if its bounds nearly meet.
    const Range range = object.getVariableRangeForType(kind, variable, type, VarLocation::Vertex);
    if (kind == "User Specified")
        return range;
    // Between two vectors that point in different directions lie shorter ones.
    constexpr float mostShortened = 0.1f;
    const Variable* const shown = kind == "Local" ? object.findVariable(variable) : nullptr;
    // Say a vector has length 10 everywhere and a plot interpolates it to 9.2 to 10. The width of
    // 0.8 is below a tenth of 10, so the global range is asked; if that shrinks to a single value,
    // it is shown instead. A local range of 5 to 10 is wide enough to be believed at once.
    if (shown && shown->isVector() && range.second - range.first < mostShortened * getLargest(range)) {
        const Range whole = object.getVariableRangeForType("Global", variable, type, VarLocation::Vertex);
        if (const Range same = withoutRounding(whole); same.first == same.second)
            return same;
    }
    return withoutRounding(range);
}

// What counts as part of a mesh is neither kept in ReplacedResults nor noted as read. A
// res-user-surface is treated like a plot in both, even if it is a region2d too.
bool isPartOfMesh(const ZAQObject& object) {
    return object.isA("region2d") && !object.isA("res-user-surface");
}

// Where to keep the geometries that the object loses. Null: nobody wants them. Meshes are large, and quickly read.
template <class Built>
Built* findReplaced(const GeometricZAQObject& object) {
    // The store is made at the first loss. Null therefore means that no result is held for the
    // geometry event, not that nothing has been lost so far.
    const SchedulerObject* const event = isPartOfMesh(object) ? nullptr : object.findScheduler("geometry");
    ReplacedResults::Result* const result = event ? ReplacedResults::find(*event) : nullptr;
    if (result && !result->value)
        result->value = std::make_shared<Built>();
    // The value has no type of its own, so Built must be the same type here as where takeBack() in
    // GeometricCalcFunc casts it back.
    return result ? static_cast<Built*>(result->value.get()) : nullptr;
}

// The first ones alone are from before.
template <class WholeParts>
void keepFirst(WholeParts& before, WholeParts& lost) {
    // The entry under the empty name goes in once, so later calls leave the store alone and parts
    // of a half-finished new build can't mix with the old ones. It is set even if there was
    // nothing to move: takeBack() then knows that the object had no whole parts, and clears those
    // of the stopped build.
    if (before.try_emplace("").second) // takeBack() looks for this mark
        before.merge(lost);
}

// A logical parameter that the type may lack.
bool isOn(const ZAQObject& object, const char* parameter, bool standard) {
    return object.hasParam(parameter) ? object.getBoolValue(parameter) : standard;
}

} // namespace

GeometricZAQObject::GeometricZAQObject() = default;
GeometricZAQObject::~GeometricZAQObject() {
    if (getPath().empty())
        return;
    // The members would free themselves. The call comes before that so that the parts can move
    // into the store of findReplaced() instead of being destroyed with the object.
    GeometricZAQObject::deleteAllGeometry(); // an object that comes back wants it
    ViewerInterface::instance()->deleteFromViewer(getPath(), "__ALL DOMAINS__", -1, true);
}

// Settings go over here, but no parts, caches or render need: the copy has to build its own
// geometry. A target that isn't a graphic object makes the cast to a reference throw.
void GeometricZAQObject::copyInternals(GenericZAQObject& target) const {
    GenericZAQObject::copyInternals(target);
    auto& copy = dynamic_cast<GeometricZAQObject&>(target);
    copy.available_ = available_;
    copy.domainListParameter_ = domainListParameter_;
    copy.useVisibility_ = useVisibility_;
}

// The cast gives null for an object of another class, so callers have to check.
GeometricZAQObject* GeometricZAQObject::find(const std::string& nameOrPath, const std::string& kind) {
    return dynamic_cast<GeometricZAQObject*>(findNamedObject(nameOrPath, {kind}));
}

// --- Domains

void GeometricZAQObject::setDomainNameListParser(DomainNameListParserIF* parser) {
    domainNameListParser = parser;
}

std::vector<std::string> GeometricZAQObject::getDomainNameList() const {
    if (!hasParam(domainListParameter_))
        return {};
    std::vector<std::string> domains = StringUtilities::stringToVector(getValue(domainListParameter_), ',');
    // The parser changes the list in place and may return true without filling it. The next step
    // then puts in all domains, whether the list is empty or holds one empty name; a list that the
    // parser has filled stands.
    const bool all = domainNameListParser && domainNameListParser->expandDomainNameList(domains, domainListParameter_);
    if (all && (domains.empty() || (domains.size() == 1 && domains.front().empty())))
        domains = ObjectDB::instance()->getAllObjectPathsByType("DOMAIN");
    // While buildInCases() works on one case, an InCase limits the object to it, and this is where
    // the limit takes hold: of domains in cases A and B just those of A remain during the turn of
    // A. build() needs to know nothing of it. An empty path sets no limit.
    const std::string onlyCase = InCase::find(*this);
    std::erase_if(domains, [&](const std::string& domain) {
        return domain.empty() || (!onlyCase.empty() && getPathOfCase(domain) != onlyCase);
    });
    return domains;
}

// Each call makes its own AvailableDomains. A loop over domains should make one and keep it, as
// deleteRedundantGeometries() does.
bool GeometricZAQObject::isAvailable(const std::string& domain) const {
    return AvailableDomains(*this).contains(domain);
}

// An object that is itself not available has no available domains, whatever its list says. A
// listed domain that exists but isn't available appears neither here nor in getMissingDomains().
std::vector<std::string> GeometricZAQObject::getAvailableDomainNameList() const {
    std::vector<std::string> domains = available_ ? getDomainNameList() : std::vector<std::string>();
    std::erase_if(domains, [](const std::string& domain) {
        const auto* object = SupplementaryGeometryUtilities::getDomainGeometricObjectFromPath(domain);
        return !object || !object->isAvailable();
    });
    return domains;
}

std::vector<std::string> GeometricZAQObject::getMissingDomains() const {
    std::vector<std::string> domains = getDomainNameList();
    // The lookup itself is the condition: a pointer that isn't null counts as true and removes the
    // name, so that names without an object stay.
    std::erase_if(domains, SupplementaryGeometryUtilities::getDomainGeometricObjectFromPath);
    return domains;
}

// Without them it may still show something, with too small numbers.
void GeometricZAQObject::tellOfMissingDomains() const {
    const std::vector<std::string> missing = isA("deletable") ? getMissingDomains() : std::vector<std::string>();
    if (missing.empty())
        return;
    // Groups are candidates for the hint as well, since a domain list may name them. The hint is
    // sought for the first missing name, though the message lists all of them.
    std::vector<std::string> known;
    for (const char* type : {"DOMAIN", "DOMAIN GROUP"})
        for (const ZAQObject* domain : ObjectDB::instance()->getAllObjectsByType(type))
            known.push_back(domain->getName());
    const UserMsg text =
        UserMsg("%1: there is no domain '%2'.").arg(getName()).arg(StringUtilities::vectorToString(missing, ", "));
    Shortfalls::report({withNameHint(text, missing.front(), known), errorType::warning});
}

std::vector<std::string> GeometricZAQObject::getDomainList() const {
    std::vector<std::string> domains;
    for (const auto& [domain, stored] : geometries_)
        domains.push_back(domain);
    // getGeometryInStorage() as defined below goes over the same empty map, so the loop finds
    // something just where a derived class answers that call from elsewhere.
    if (domains.empty()) // a domain's mesh lies in the data store
        for (const Geometry* mesh : getGeometryInStorage())
            domains.push_back(mesh->getDomain());
    return domains;
}

// --- Geometry

// Regions are parts of meshes, whose revision tells what is to be made anew: nothing else follows a mesh that turns.
void GeometricZAQObject::noteGeometryRead() const {
    if (Reads::areNoted() && !isPartOfMesh(*this))
        if (const SchedulerObject* event = findScheduler("geometry"))
            Reads::noteResult(*event);
}

void GeometricZAQObject::buildNow(const char* event) {
    // The calculation postpones itself when nobody demands it and the object is hidden. With
    // demanded_ set it has to build; without it, a reader of a hidden object would get nothing.
    // Both locals undo their effect on leaving, also when the calculation throws.
    const Meanwhile demanded(demanded_, true);
    const Reads::Calculation reading(findScheduler(event));
    calculate(event);
}

// Whoever reads an object gets what its parameters say now: also when its turn in this update comes later, when an
// interruption has left it undone, and when it is hidden.
void GeometricZAQObject::bringUpToDate() {
    noteGeometryRead();
    SchedulerObject* const event = findScheduler("geometry");
    // An event that was put off is updated for any reader, one that is merely pending just while
    // reads are being noted.
    if (event && (event->isPutOff() || (event->isPending() && Reads::areNoted()))) {
        const Scheduler::Catching catching; // its failure is not that of the reader
        event->update(false);
    }
    // The flag is cleared before the build, not after it: a build that asks its own object for
    // geometry comes through here again and would otherwise start itself once more.
    if (!std::exchange(postponed_, false))
        return;
    try {
        buildNow("geometry");
    } catch (const Interrupt&) {
        // After an interruption the next reader tries again. Other exceptions pass with the flag
        // cleared, so that a build that fails isn't repeated at each read.
        postponed_ = true;
        throw;
    }
}

void GeometricZAQObject::tellIfEmpty() const {
    const bool isOfUser = isA("deletable"); // others follow those of the user, or wait for something
    // A reason that the build has left is told for any object, even beside geometry that exists.
    // Without one, silence is right if there is geometry, if the object isn't the user's, or if it
    // has no available domain to be empty in.
    if (!reasonIfEmpty_ && (hasGeometry() || !isOfUser || getAvailableDomainNameList().empty()))
        return;
    const MessageText reason = reasonIfEmpty_.value_or(UserMsg("nothing of its domains belongs to it."));
    // A reason without a shown text keeps the object quiet on purpose.
    if (reason.shown.empty() || !WarningsOnce::isNew(getPath() + " is empty"))
        return;
    warn(UserMsg(hasGeometry() ? "%1 has no values: %2" : "%1 is empty: %2").arg(getName()).arg(reason));
}

std::vector<Geometry*> GeometricZAQObject::getGeometry() {
    bringUpToDate();
    return getGeometryInStorage();
}

Geometry* GeometricZAQObject::getGeometry(const std::string& domain) {
    bringUpToDate();
    return getGeometryInStorage(domain);
}

// The pointers still belong to geometries_. They may dangle after the next setGeometry() or
// deletion, so don't keep them across a calculation.
std::vector<Geometry*> GeometricZAQObject::getGeometryInStorage() const {
    noteGeometryRead();
    std::vector<Geometry*> all;
    for (const auto& [domain, stored] : geometries_)
        all.push_back(stored.geometry.get());
    return all;
}

Geometry* GeometricZAQObject::getGeometryInStorage(const std::string& domain) const {
    noteGeometryRead();
    const auto found = geometries_.find(domain);
    return found == geometries_.end() ? nullptr : found->second.geometry.get();
}

void GeometricZAQObject::setGeometry(const std::string& domain, GeometryAutoPtr newGeometry) {
    // For a domain that had no part, the index makes an empty entry and that is stored too:
    // takeBack() drops entries without geometry, so a domain that was new in the stopped build
    // disappears again. If the domain is set a second time, try_emplace() keeps the first part and
    // leaves its argument unmoved.
    if (Built* const before = findReplaced<Built>(*this))
        before->first.try_emplace(domain, std::move(geometries_[domain]));
    // The revision of the mesh is noted at this moment; deleteRedundantGeometries() later compares
    // it with the current one.
    if (newGeometry)
        geometries_[domain] = {std::move(newGeometry), meshRevision(domain)};
    else
        geometries_.erase(domain);
    forgetAboutValues();
    // The larger need wins, so that a full redraw asked for earlier isn't reduced to a smaller
    // one. The render event resets it when it has drawn.
    renderNeed_ = std::max<int>(renderNeed_, geometry);
}

void GeometricZAQObject::deleteGeometry(const std::string& domain) {
    setGeometry(domain, nullptr);
}

void GeometricZAQObject::deleteAllGeometry() {
    if (Built* const before = findReplaced<Built>(*this)) {
        // merge() moves the parts of domains that the store lacks. Those left behind were made
        // since then and are freed by clear().
        before->first.merge(geometries_);
        keepFirst(before->second, wholeParts_);
    }
    geometries_.clear();
    wholeParts_.clear();
    forgetAboutValues();
    renderNeed_ = everything;
}

void GeometricZAQObject::deleteRedundantGeometries() {
    const AvailableDomains available(*this);
    const auto isRedundant = [&](const std::string& domain, const Stored& stored) {
        // A part under the empty name belongs to no single domain and is spared. Another goes when
        // its domain is no longer available or its mesh has changed: one stored at revision 3 is
        // dropped when the mesh is at 4.
        return !domain.empty() && (!available.contains(domain) || stored.domainRevision != meshRevision(domain));
    };
    Built* const before = findReplaced<Built>(*this);
    for (auto each = geometries_.begin(); each != geometries_.end();) {
        // The loop's iterator moves on first, because erase() invalidates the one it is given.
        const auto entry = each++;
        if (!isRedundant(entry->first, entry->second))
            continue;
        if (before)
            before->first.try_emplace(entry->first, std::move(entry->second));
        geometries_.erase(entry);
    }
}

void GeometricZAQObject::setWholeParts(WholeParts parts) {
    // The first call moves the old parts into the store; what later calls find here came from the
    // new build and is simply overwritten.
    if (Built* const before = findReplaced<Built>(*this))
        keepFirst(before->second, wholeParts_);
    wholeParts_ = std::move(parts);
}

bool GeometricZAQObject::hasGeometry() const {
    return !geometries_.empty();
}

void GeometricZAQObject::computeObjectGeometry() {
    // The order matters: the top event may send the geometry event back to its start, so geometry
    // built before it would be out of date.
    for (const char* event : {"top", "geometry"}) {
        const Meanwhile demanded(demanded_, true);
        SchedulerObject* scheduler = findScheduler(event);
        // demanded_ is set around the update as well, or a hidden object would postpone its
        // geometry there. An event that is busy isn't started again below, as this call may come
        // from within it.
        if (scheduler)
            scheduler->update(false);
        // A suspended object is passed over by the update, yet its geometry was asked for.
        if (!scheduler || (scheduler->isPending() && !scheduler->isBusy()))
            buildNow(event);
    }
    bringUpToDate();
}

// --- Variables and colour

std::vector<Variable*> GeometricZAQObject::getVariable(const std::string& name) {
    bringUpToDate();
    std::vector<Variable*> variables;
    for (const std::string& domain : getDomainList())
        if (Variable* variable = getVariable(name, domain))
            variables.push_back(variable);
    return variables;
}

Variable* GeometricZAQObject::getVariable(const std::string& name, const std::string& domain) {
    Geometry* stored = getGeometry(domain);
    return stored ? stored->getVariable(name) : nullptr;
}

// It is asked for each domain that is drawn, and there may be thousands.
Variable* GeometricZAQObject::findVariable(const std::string& name) {
    bringUpToDate();
    // The name of the domain is remembered, not the variable, whose pointer could go stale. A
    // search without success is remembered too, as an entry without a domain, so that a missing
    // variable isn't looked for in each domain again and again.
    if (const auto known = domainsWith_.find(name); known != domainsWith_.end())
        return known->second ? getVariable(name, *known->second) : nullptr;
    for (const std::string& domain : getDomainList())
        if (Variable* const variable = getVariable(name, domain)) {
            domainsWith_[name] = domain;
            return variable;
        }
    domainsWith_[name].reset();
    return nullptr;
}

void GeometricZAQObject::forgetAboutValues() {
    localRanges_.clear();
    domainsWith_.clear();
}

// Who throws values away has read nothing.
void GeometricZAQObject::deleteVariable(const std::string& name) {
    // The parts are taken directly: getGeometry() could run a postponed build just to have its
    // values thrown away.
    for (const auto& [domain, stored] : geometries_)
        stored.geometry->deleteVariable(name);
    forgetAboutValues();
}

void GeometricZAQObject::deleteAllVariables() {
    for (const auto& [domain, stored] : geometries_)
        stored.geometry->deleteAllVariables();
    forgetAboutValues();
}

std::string GeometricZAQObject::getColourMode() const {
    // A colour mode set on an object whose definition doesn't list it is ignored, and the object
    // is Constant. Without any definition the parameter is believed.
    const bool isUnknown =
        getDefinition() && getDefinition()->indexOf("Colour Mode") < 0; // and may be given all the same
    return hasParam("Colour Mode") && !isUnknown ? getValue("Colour Mode") : "Constant";
}

// An empty name means that no variable colours the object; render() and applyColours() both test
// for it.
std::string GeometricZAQObject::getColourVariableName() const {
    const std::string mode = getColourMode();
    if (mode == "Variable")
        return getValue("Colour Variable");
    return mode == "Use Plot Variable" ? getValue("Variable") : std::string();
}

VarType GeometricZAQObject::getColourVariableType() const {
    return Variable::getVarType(getValue(getColourMode() == "Use Plot Variable" ? "Variable Boundary Values"
                                                                                : "Colour Variable Boundary Values"));
}

std::string GeometricZAQObject::getRangeKind() const {
    return getValue(hasParam("Contour Range") ? "Contour Range" : "Range");
}

std::pair<float, float> GeometricZAQObject::getColourVariableRange() {
    const std::string name = getColourVariableName();
    const VarType type = getColourVariableType();
    const auto range = getShownRange(*this, name, type);
    if (range.first > 0 || !hasParam("Colour Scale") || getValue("Colour Scale") != "Logarithmic")
        return range;
    // Written as a negation so that NaN fails as well.
    if (!(range.second > 0))
        throw data::invalid(UserMsg("%1: a logarithmic scale needs a range above 0.").arg(getName()));
    const std::string kind = getRangeKind();
    if (kind != "Local")
        return getRangeAboveZero(*this, range, kind, name, type);
    // The suffix keeps this entry apart from the plain range of the same variable. With values
    // from -2 to 50 and 0.5 as the smallest above 0, the entry holds 0.5 twice and the answer is
    // 0.5 to 50.
    const RangeKey key{nameWithCases(*this, name) + " above 0", type, VarLocation::Vertex};
    const auto known = localRanges_.find(key);
    const float smallest =
        known != localRanges_.end() ? known->second.first : findSmallestAboveZero(getShownVariable(*this, name), type);
    localRanges_[key] = {smallest, smallest};
    // The lower bound is held at or below the upper one, in case the search yields something
    // larger.
    return {std::min(smallest, range.second), range.second};
}

std::pair<float, float> GeometricZAQObject::getVariableRangeForType(const std::string& rangeKind,
                                                                    const std::string& variable, VarType type,
                                                                    VarLocation location) {
    if (rangeKind == "User Specified")
        return {getFloatValueOf(variable, *this, "Min"), getFloatValueOf(variable, *this, "Max")};
    if (rangeKind == "Local")
        return getLocalRange(variable, type, location);
    if (rangeKind != "Global")
        throw data::invalid(UserMsg("Unrecognized colour variable range mode '%1'").arg(rangeKind));

    // toValidatedPath() gets a copy, as the name is still needed as written for the message and
    // for the local range.
    std::string path = variable;
    const ZAQObject* object =
        ZAQCoreAPI::instance()->toValidatedPath(path) ? ObjectDB::instance()->getObjectByPath(path) : nullptr;
    if (!object)
        throw data::notFound(describeUnknownVariable(variable, UserMsg("Cannot find variable '%1'.").arg(variable)));
    const GeometryInfoInterface* info = Geometry::getGeometryInfo();
    const auto range =
        info ? info->getGlobalRange(object->getName(), type == VarType::Hybrid, getCasesOfRanges()) : std::nullopt;
    // Where no global range is known, the range of the object's own values takes its place.
    return range ? *range : getLocalRange(variable, type, location);
}

std::string GeometricZAQObject::getCasesOfRanges() const {
    const ViewZAQObject* figure = findFigure(*this);
    return figure ? Reads::findCasesOf(*figure) : "";
}

float GeometricZAQObject::getFloatValueOf(const std::string& variable, const ZAQObject& holder,
                                          const std::string& parameter) {
    const float value = holder.getFloatValue(parameter);
    const std::string units = holder.getQuantityValue(parameter).getUnits();
    std::string path = variable;
    const ZAQObject* object =
        ZAQCoreAPI::instance()->toValidatedPath(path) ? ObjectDB::instance()->getObjectByPath(path) : nullptr;
    // Those of a user's variable are known only when it has been worked out.
    const std::string dimensions =
        object && !object->isA("user-variable") ? object->getValue("Variable Dimensions") : "";
    // The check needs both sides: a number without units, or a variable whose dimensions aren't
    // known yet, is taken as it stands.
    if (!units.empty() && !dimensions.empty() &&
        UnitsConverter::instance().dimsFromUnits(units).commaString() != dimensions)
        throw data::invalid(UserMsg("'%1 = %2' doesn't have the units of '%3'.")
                                .arg(parameter)
                                .arg(holder.getValue(parameter))
                                .arg(variable));
    // A difference of 10 C is 10 K, whereas a temperature of 10 C is 283.15 K. So the number as
    // written is converted again, without the offset.
    if (object && !units.empty() && object->getBoolValue("Is Temperature Difference"))
        return UnitsConverter::instance().convertDifferenceUnits(units, object->getValue("Base Units"),
                                                                 holder.getQuantityValue(parameter).getVal());
    return value;
}

std::pair<float, float> GeometricZAQObject::getLocalRange(const std::string& variable, VarType type,
                                                          VarLocation location) {
    const RangeKey key{nameWithCases(*this, variable), type, location};
    if (const auto known = localRanges_.find(key); known != localRanges_.end())
        return known->second;
    // It starts the wrong way round, so that the first defined value sets both bounds. If it is
    // still so at the end, nothing was defined.
    std::pair<float, float> range{UNDEFINED, -UNDEFINED};
    const std::vector<Variable*> shown = getShownVariable(*this, variable);
    const auto add = [&](float min, float max) { range = {std::min(range.first, min), std::max(range.second, max)}; };
    for (const Variable* values : shown)
        if (const float min = values->getMin(type, location); isDefined(min))
            add(min, values->getMax(type, location));
    // A variable that jumps at the end of its cycle is drawn with the bounds of that cycle, which
    // may lie beyond its values. Counting in shown leaves out parts that the figure doesn't show
    // and parts that lack the variable.
    for (const auto& [domain, stored] : geometries_)
        if (const auto cycle = findCycleAcross(*stored.geometry, variable);
            cycle && std::ranges::count(shown, stored.geometry->getVariable(variable)) > 0)
            add(cycle->low, cycle->high); // as they are drawn
    if (range.first > range.second)
        range = {0, 0}; // nothing is defined there
    // The 0 to 0 of an undefined variable is kept too, until forgetAboutValues() clears it.
    return localRanges_[key] = range;
}

Colour GeometricZAQObject::getColour(const std::string& parameter) const {
    const std::vector<float> parts = hasParam(parameter) ? getFloatArray(parameter) : std::vector<float>();
    // A missing or too short colour gives light grey instead of an error, unlike getTriplet(),
    // which insists on three numbers.
    return parts.size() >= 3 ? Colour(parts[0], parts[1], parts[2]) : Colour(0.75f, 0.75f, 0.75f);
}

Triplet GeometricZAQObject::getTriplet(const std::string& parameter) const {
    const std::vector<float> values = getFloatArray(parameter);
    if (values.size() != 3)
        throw data::invalid(UserMsg("'%1' of %2 must hold three numbers.").arg(parameter).arg(getName()));
    return Triplet(values);
}

// --- Events

void GeometricZAQObject::topSchedulerFired() {
    renderNeed_ = everything;
}

void GeometricZAQObject::geometrySchedulerFired() {
    forgetAboutValues();
    renderNeed_ = std::max<int>(renderNeed_, geometry);
}

void GeometricZAQObject::colourSchedulerFired() {
    if (getColourMode() == "Variable")
        expectVariable(*this, "Colour Variable");
    // A change of colour may bring another variable or another kind of range, so ranges are worked
    // out anew; the shapes stay, hence the smaller need.
    forgetAboutValues();
    renderNeed_ = std::max<int>(renderNeed_, attributes);
}

void GeometricZAQObject::symbolSchedulerFired() {
    renderNeed_ = std::max<int>(renderNeed_, attributes);
}

void GeometricZAQObject::render() {
    if (!isVisible(true)) {
        purgeFromViewer();
        return;
    }
    throwWhenStopped();
    bringUpToDate();
    // This is asked after the update, since a build in there raises the need. What the viewer has
    // is then removed first, including domains that no longer have a part.
    if (doesGraphicsUpdateNeedGeometry())
        purgeFromViewer();
    // With a variable that no part has there is nothing to cut by. applyColours() is the one that
    // reports it.
    std::string variable = getColourVariableName();
    if (!variable.empty() && !findVariable(variable))
        variable.clear();
    // It owns the cut copies, which must outlive the loop that draws them. All parts are prepared
    // first because JointNormals takes them together.
    std::vector<GeometryAutoPtr> opened; // null where the part itself is drawn
    std::vector<const Geometry*> parts;
    try {
        for (const auto& [domain, stored] : geometries_) {
            opened.push_back(variable.empty() ? nullptr : cutAtJump(*stored.geometry, variable));
            parts.push_back(opened.back() ? opened.back().get() : stored.geometry.get());
        }
        const JointNormals joints(parts);
        // Runs in step with geometries_, one entry for each part in the same order, so nothing in
        // this loop may add or remove parts.
        auto itsOpened = opened.begin();
        for (const auto& [domain, stored] : geometries_) {
            GraphicObject graphic;
            graphic.setPath(getPath());
            graphic.setDomain(domain);
            graphic.setGeometry(stored.geometry.get());
            graphic.setJoints(&joints);
            graphic.setAllChanged(doesGraphicsUpdateNeedGeometry());
            applyColours(graphic, domain);
            if (const GeometryAutoPtr& part = *itsOpened++) {
                // A cut part has its own copy of the values. This has to follow applyColours(),
                // which sets the variable of the uncut part; its range and colour mode stay in
                // force.
                graphic.setGeometry(part.get());
                graphic.setColourVariable(part->getVariable(variable), getColourVariableType());
            }
            applyRenderParameters(graphic);
            draw(&graphic);
        }
    } catch (...) {
        // A failure halfway would otherwise leave some domains drawn and others not.
        purgeFromViewer();
        throw;
    }
}

void GeometricZAQObject::applyColours(GraphicObject& graphic, const std::string& domain) {
    graphic.setColourMap(ColourMapZAQObject::getColourMapZAQObject(getValue("Colour Map"))->getColourMap());
    // Colours are passed as indices into the map of this graphic, so the map must be set before
    // any colour is added to it.
    graphic.setColourIndex(graphic.getColourMap().addCustomColour(getColour("Colour")));
    // Without a colour of their own, lines are not the edges of faces but the object itself.
    const bool isLine = !hasParam("Line Colour Mode");
    const Colour lineColour = isLine ? getColour("Colour")
                              : getValue("Line Colour Mode") == "User Specified"
                                  ? getColour("Line Colour")
                                  : ViewerInterface::instance()->getOutlineColour();
    graphic.setLineColourIndex(graphic.getColourMap().addCustomColour(lineColour));
    graphic.setColourLinesByVar(isLine);

    const std::string name = getColourVariableName();
    graphic.setColourMode(name.empty() ? "Constant" : getColourMode());
    if (name.empty())
        return;
    // Two cases must be told apart: a variable that exists in other domains, and one that exists
    // nowhere, which deserves a message. Both end in the constant mode for this part.
    const bool isAnywhere = findVariable(name);
    Variable* variable = isAnywhere ? getVariable(name, domain) : nullptr;
    if (!variable) {
        if (!isAnywhere) // else this domain is drawn in the colour of undefined values
            Shortfalls::report(
                {describeUnknownVariable(name, UserMsg("Couldn't find variable %1 for %2.").arg(name).arg(getName())),
                 errorType::warning});
        graphic.setColourMode("Constant");
        return;
    }
    graphic.setColourVariable(variable, getColourVariableType());
    // This throws for a logarithmic scale without values above 0; render() then takes the object
    // out of the viewer.
    const auto [min, max] = getColourVariableRange();
    graphic.setRange(min, max);
    if (hasParam("Colour Scale"))
        graphic.setColourScale(getValue("Colour Scale"));
}

namespace {

GraphicObject::Texture readTexture(const GeometricZAQObject& object) {
    GraphicObject::Texture texture;
    texture.reflected = object.getBoolValue("Transform Texture");
    texture.blended = object.getBoolValue("Blend Texture");
    texture.tiled = object.getBoolValue("Tile Texture");
    texture.angle = object.getFloatValue("Texture Angle", "degree");
    texture.scale = object.getFloatValue("Texture Scale");
    // A direction of 0 0 2 becomes 0 0 1. One without length can't be scaled to 1 and leaves the
    // standard direction in place, as do fewer than three numbers.
    if (const std::vector<float> direction = object.getFloatArray("Texture Direction"); direction.size() >= 3)
        if (const Triplet towards(direction[0], direction[1], direction[2]); towards.length() > 0)
            texture.direction = towards * (1 / towards.length());
    if (const std::vector<float> position = object.getFloatArray("Texture Position"); position.size() >= 2)
        texture.position = {position[0], position[1]};
    // A file of the user ends here, so the rule below about which materials reflect doesn't touch
    // it: reflection is then just what the parameter says.
    if (object.getValue("Texture Type") == "Custom") {
        texture.file =
            findPicture(object, "Texture File",
                        UserMsg("'%1' is drawn without its texture: there is no file '%2'.").arg(object.getName()));
        return texture;
    }
    const std::string material = object.getValue("Texture Material");
    texture.file = DirectoryUtils::getDataDirectory() + "/textures/" + material + ".png";
    // Smooth metals show what is around them, the others their own grain.
    texture.reflected |= material != "Brushed Metal" && material != "Rough Wall" && material != "Brick";
    return texture;
}

} // namespace

void GeometricZAQObject::applyRenderParameters(GraphicObject& graphic) const {
    graphic.setVisibility(true);
    graphic.setFacesOn(isOn(*this, "Draw Faces", true));
    // The standard depends on the type: one that can draw faces starts without lines, one that
    // can't would otherwise show nothing.
    graphic.setLinesOn(isOn(*this, "Draw Lines", !hasParam("Draw Faces")));
    if (hasParam("Render Edge Angle"))
        graphic.setRenderEdgeAngle(getFloatValue("Render Edge Angle", "degree"));
    graphic.setLineWidth(std::to_string(getIntValue("Line Width")));
    if (hasParam("Surface Drawing"))
        graphic.setSurfaceDrawing(getValue("Surface Drawing"));
    if (hasParam("Culling Mode"))
        graphic.setCullingMode(getValue("Culling Mode"));
    graphic.setLighting(isOn(*this, "Lighting", false));
    graphic.setSpecularOn(isOn(*this, "Specular Lighting", false));
    graphic.setTransparency(getValue("Transparency"));
    if (getBoolValue("Apply Texture"))
        graphic.setTexture(readTexture(*this));
}

// The legend follows its plot's "colour" event by itself.
void GeometricZAQObject::updateDefaultLegend() {}

// --- Viewer

void GeometricZAQObject::purgeFromViewer() {
    deleteFromViewer("__ALL DOMAINS__", -1);
}

void GeometricZAQObject::deleteFromViewer(const std::string& domain, int subObject) {
    ViewerInterface::instance()->deleteFromViewer(getPath(), domain, subObject, false);
}

void GeometricZAQObject::setGraphicTransformer(GraphicTransformerIF* transformer) {
    graphicTransformer = transformer;
}

void addMovement(GeometricZAQObject& object, GraphicObject& graphic) {
    if (graphicTransformer)
        graphicTransformer->addTransform(&object, &graphic);
}

TripletYOLVector getShownVertices(const GeometricZAQObject& object, Geometry& geometry) {
    // This graphic serves the calculation alone and isn't drawn. It gets the deformation but not
    // the view transforms, which the symbols receive when they are drawn themselves.
    GraphicObject graphic;
    graphic.setGeometry(&geometry);
    if (graphicTransformer)
        graphicTransformer->addDeformation(object, graphic);
    return graphic.getDeformedVertices();
}

void GeometricZAQObject::draw(GraphicObject* graphic) {
    addMovement(*this, *graphic);
    ViewerInterface::instance()->draw(*graphic);
}

bool GeometricZAQObject::isVisible(bool checkViews) const {
    const Reads::Calculation ofNobody(nullptr); // whoever shows or hides an object says so
    if (useVisibility_ && hasParam("Visibility") && !getBoolValue("Visibility"))
        return false;
    // isNeeded() asks without views, so an object that is switched on gets its geometry even if no
    // view lists it. Drawing asks with them.
    if (!checkViews)
        return true;
    const ViewportManagerZAQObject* manager = ViewportManagerZAQObject::getViewportManagerObject();
    // Viewports count from 1. One view that lists the object is enough, and without a manager
    // nothing is visible.
    for (int viewport = 1; manager && viewport <= manager->getNumViewports(); ++viewport)
        if (const ViewZAQObject* view = manager->getViewObjectInViewport(viewport);
            // By the list itself: a view that filters leaves out what isn't drawn yet.
            view && view->getListed().contains(getPath()))
            return true;
    return false;
}

} // namespace yol
