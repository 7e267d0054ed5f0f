/*
 * Finds by what rotation or shift a domain repeats itself, about which axis, and how many passages
 * fill the circle. Sides collects the periodic boundaries of a case; its find takes the period of
 * the domain itself or else of the nearest domain that has one, and then makes its sense agree
 * with the rest of the case. Axes come from the parameters of the domain, unless these refer to
 * the file and the case has rotating sides. Sides keeps periods and connections once found, so
 * requests for several domains of a case should share one.
 */
#include "Corvane/src/regions/Periods.h"

#include "Corvane/src/regions/RegionGeometricZAQObject.h"
#include "Corvane/src/regions/RegionUtilities.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/OpenCases.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeometricZAQ/CoordinateFrameZAQObject.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ObjectDB.h"

namespace yol {

using Periods::Axis;
using Periods::Period;

namespace {

using Objects = std::vector<ZAQObject*>;
using Fits = std::function<bool(const ZAQObject& domain)>;
using Joints = std::map<std::string, std::set<std::string>>; // for each domain those on the other side

Objects getBoundariesOfCase(const ZAQObject& domain) {
    return ObjectDB::instance()->getObjectsByType(domain.getParentPath(), "BOUNDARY");
}

// As its parameters say.
Axis readOwnAxis(const ZAQObject& settings) {
    // Returns two points on the axis, whichever way the parameters describe it. A type that is
    // neither a frame nor a principal axis is read as two points.
    const std::string type = settings.getValue("Rotation Axis Type");
    if (type == "Coordinate Frame") {
        const std::string frame = settings.getValue("Coord Frame");
        Triplet origin, direction;
        if (!CoordinateFrameZAQObject::parseCFString(frame + "_" + settings.getValue("Axis"), origin, direction))
            throw data::notFound(UserMsg("%1: there is no coordinate frame '%2'.").arg(settings.getName()).arg(frame));
        // The frame gives a direction, but an axis consists of two points.
        return {origin, origin + direction};
    }
    if (type != "Principal Axis")
        return {Periods::readVector(settings, "Rotation Axis From"), Periods::readVector(settings, "Rotation Axis To")};
    const std::string axis = settings.getValue("Principal Axis");
    // Whatever isn't X or Y counts as Z.
    return {{0, 0, 0}, axis == "X" ? Triplet(1, 0, 0) : axis == "Y" ? Triplet(0, 1, 0) : Triplet(0, 0, 1)};
}

// The file names no axis for the domain itself.
bool followsSides(const ZAQObject& settings) {
    return settings.getValue("Rotation Axis Type") == "Principal Axis" &&
           settings.getValue("Axis From File") == "From File";
}

float getPassagesFromFile(const ZAQObject& domain) {
    return domain.getFloatValue("Number of Passages in 360 From File"); // 1 when the file doesn't know its machine
}

// The periodic sides of a case, of whose domains there may be thousands.
class Sides {
  public:
    explicit Sides(const ZAQObject& domain);
    std::optional<Period> find(const ZAQObject& domain) const;
    Axis readAxis(const ZAQObject& settings) const;
    const ZAQObject* findNearest(const ZAQObject& domain, const Fits& fits) const;

  private:
    const ZAQObject* findTold(const ZAQObject& domain, const char* periodicity) const;
    const std::optional<Period>& getOwn(const ZAQObject& domain) const;
    std::optional<Period> findOwn(const ZAQObject& domain) const;
    float findAngleOfNamed(const ZAQObject& domain) const;
    const ZAQObject* findJoined(const ZAQObject& domain, const Fits& fits) const;
    const ZAQObject* findBeside(const ZAQObject& domain, const Fits& fits) const;
    Triplet getDirection(const ZAQObject& domain) const;
    Triplet getWay(const ZAQObject& domain, const Period& period) const;
    Triplet turnLikeOthers(const Triplet& way, bool turns) const;

    Objects domains_;                     // first those whose passages the file counts: they follow the axis
    std::map<std::string, Objects> told_; // by domain
    // Null when no boundary of the case rotates; readAxis then keeps to the parameters.
    const ZAQObject* turning_;
    // May be null, in which case findJoined finds nothing and findBeside has to decide.
    TROVDIImp* results_;
    mutable std::optional<Joints> joints_; // once they are needed
    // Also remembers domains without a period, so that the costly search in their meshes isn't
    // repeated.
    mutable std::map<const ZAQObject*, std::optional<Period>> own_;
};

Joints findJoints(TROVDIImp& results) {
    Joints joints;
    // Joins the domains on a boundary with those beyond it, in both directions, so that the search
    // can start from either. Boundaries without geometry information are left out.
    const auto& geometries = results.getBoundaryGeometryInfoMap(false);
    for (const auto& [path, boundary] : results.getBoundaryInfoMap())
        if (const auto geometry = geometries.find(path); geometry != geometries.end())
            for (const std::string& other : boundary.domainsBeyond)
                for (const std::string& one : geometry->second.domains) {
                    joints[one].insert(other);
                    joints[other].insert(one);
                }
    return joints;
}

bool moveAlike(const TROVDIImp& results, const std::string& one, const std::string& other) {
    return results.getFrameMotion(one).angularVelocity == results.getFrameMotion(other).angularVelocity;
}

// How far two boxes share each coordinate, at least; negative for a gap.
float getSharedWidth(const Extents& one, const Extents& other) {
    // With x from 0 to 2 and from 1 to 5, the share is 2 - 1 = 1. If the boxes are 0.5 apart in y,
    // the result is -0.5, however much they share elsewhere.
    float least = std::numeric_limits<float>::max();
    for (size_t c = 0; c < 3; ++c)
        least = std::min(least, std::min(one.max[c], other.max[c]) - std::max(one.min[c], other.min[c]));
    return least;
}

// 1 or -1 where one period goes the same or the opposite way as the other; else 0.
float compare(const Triplet& way, const Triplet& other) {
    // Allows about 8 degrees between the two. A way of length zero makes the share not a number,
    // which fails both comparisons and so gives 0.
    constexpr float parallel = 0.99f;
    const float share = way.dot(other) / (way.length() * other.length());
    return share > parallel ? 1.f : share < -parallel ? -1.f : 0.f;
}

// The first of the case, whether or not its angle is known.
const ZAQObject* findTurningSide(const ZAQObject& domain) {
    // Settings of other types than a domain have no sides to follow.
    if (domain.getType() == "DOMAIN")
        for (const ZAQObject* boundary : getBoundariesOfCase(domain))
            if (boundary->getValue("Periodicity Type") == "Rotation")
                return boundary;
    return nullptr;
}

// From which the file leads to the other side of the domain; null when there is none.
const ZAQObject* findToldSide(const Objects& boundaries, const ZAQObject& domain, const std::string& periodicity) {
    for (const ZAQObject* boundary : boundaries) {
        if (boundary->getValue("Periodicity Type") != periodicity ||
            !StringUtilities::isInList(boundary->getValue("Domain List"), domain.getPath()))
            continue;
        // Must come before the values are read, as angle and translation may only now be
        // calculated.
        RegionUtilities::calculatePeriodicTransforms(boundary->getPath());
        // A side whose transform is still zero or lacking tells nothing, so the next one is tried.
        if (periodicity == "Rotation" ? boundary->getFloatValue("Rotation Angle") != 0
                                      : boundary->getFloatArray("Translation Vector").size() == 3 &&
                                            Periods::readVector(*boundary, "Translation Vector") != Triplet())
            return boundary;
    }
    return nullptr;
}

Axis readAxisOfSide(const ZAQObject& side) {
    return {Periods::readVector(side, "Rotation Axis From"), Periods::readVector(side, "Rotation Axis To")};
}

Sides::Sides(const ZAQObject& domain)
    : domains_(ObjectDB::instance()->getObjectsByType(domain.getParentPath(), "DOMAIN")),
      turning_(findTurningSide(domain)), results_(OpenCases::getDI(domain.getPath(), "")) {
    // Sorted by domain once, so that findTold needn't go through all boundaries of the case for
    // each domain. A boundary of several domains is entered under each.
    for (ZAQObject* boundary : getBoundariesOfCase(domain))
        if (!boundary->getValue("Periodicity Type").empty())
            for (const std::string& path : StringUtilities::stringToVector(boundary->getValue("Domain List"), ','))
                told_[path].push_back(boundary);
    // Stable, so that the order of the case is kept within both groups. turnLikeOthers lets the
    // first suitable domain lead, and findBeside falls back on the first.
    std::ranges::stable_partition(domains_, [](const ZAQObject* known) { return getPassagesFromFile(*known) > 1; });
}

// --- What a domain tells by itself

const ZAQObject* Sides::findTold(const ZAQObject& domain, const char* periodicity) const {
    const auto sides = told_.find(domain.getPath());
    return sides == told_.end() ? nullptr : findToldSide(sides->second, domain, periodicity);
}

// Between sides of which the file tells nothing, but their names do.
float Sides::findAngleOfNamed(const ZAQObject& domain) const {
    // Returns degrees, or 0 when a side, its mesh or a matching face is lacking.
    const auto sides = RegionUtilities::findPeriodicSides(domain);
    const Geometry* const from = sides[0] ? sides[0]->getGeometry(domain.getPath()) : nullptr;
    const Geometry* const to = sides[1] ? sides[1]->getGeometry(domain.getPath()) : nullptr;
    if (!from || !to)
        return 0;
    const Axis axis = readAxis(domain);
    double angle = 0;
    if (!RegionUtilities::findRotationAngle(*from, *to, axis.from, axis.to, angle))
        return 0;
    // Brings the angle to between -180 and 180 degrees: 350 becomes -10, while 90 stays.
    return static_cast<float>(std::remainder(angle, 2 * std::numbers::pi) * 180 / std::numbers::pi);
}

std::optional<Period> Sides::findOwn(const ZAQObject& domain) const {
    // The file's own count comes first, as it needs no search. With 36 passages in the circle and
    // 2 of them in the component, the angle is 360 * 2 / 36 = 20 degrees.
    if (const float passages = getPassagesFromFile(domain); passages > 1)
        return Period{.angle = 360 * domain.getFloatValue("Number of Passages in Component From File") / passages};
    // Rotation goes before translation, so a domain that has both kinds of sides is taken to turn.
    if (const ZAQObject* side = findTold(domain, "Rotation"))
        return Period{.angle = side->getFloatValue("Rotation Angle", "degree")};
    if (const ZAQObject* side = findTold(domain, "Translation"))
        return Period{.shift = Periods::readVector(*side, "Translation Vector")};
    // The last resort, as it has to search through meshes.
    if (const float angle = findAngleOfNamed(domain); angle != 0)
        return Period{.angle = angle};
    return std::nullopt;
}

const std::optional<Period>& Sides::getOwn(const ZAQObject& domain) const {
    // The reference stays valid while further domains are added, because a map doesn't move its
    // entries.
    const auto known = own_.find(&domain);
    return known != own_.end() ? known->second : own_.emplace(&domain, findOwn(domain)).first->second;
}

// --- What others tell

const ZAQObject* Sides::findJoined(const ZAQObject& domain, const Fits& fits) const {
    if (!results_)
        return nullptr;
    if (!joints_)
        joints_ = findJoints(*results_);
    // The first round goes only through domains of the same angular velocity; the second goes
    // through all, so a domain that moves otherwise is used only when none that moves alike can be
    // reached.
    for (const bool mayMoveOtherwise : {false, true}) {
        std::vector<std::string> reached{domain.getPath()};
        std::set<std::string> known{domain.getPath()};
        // Goes outwards step by step, so the first that fits has the fewest connections in
        // between. The list grows during the loop, hence the index; the set of known domains keeps
        // circles from going on forever.
        for (size_t i = 0; i < reached.size(); ++i) {
            const ZAQObject* object = ObjectDB::instance()->getObjectByPath(reached[i]);
            // The start is left out, as findNearest has already tested it.
            if (i > 0 && object && fits(*object))
                return object;
            if (const auto beyond = joints_->find(reached[i]); beyond != joints_->end())
                for (const std::string& next : beyond->second)
                    if ((mayMoveOtherwise || moveAlike(*results_, beyond->first, next)) && known.insert(next).second)
                        reached.push_back(next);
        }
    }
    return nullptr;
}

const ZAQObject* Sides::findBeside(const ZAQObject& domain, const Fits& fits) const {
    std::vector<const ZAQObject*> fitting;
    for (const ZAQObject* other : domains_)
        if (other != &domain && fits(*other))
            fitting.push_back(other);
    // Meshes are fetched only when there is a choice to make. Without the domain's own mesh the
    // first candidate is taken.
    const Geometry* const mesh = fitting.size() > 1 ? DataStorage::instance()->getGeometry(domain.getPath()) : nullptr;
    const ZAQObject* nearest = fitting.empty() ? nullptr : fitting.front();
    // Starts below any gap, so that among boxes that don't touch the one with the smallest gap
    // wins. On a tie the earlier one stays.
    float most = std::numeric_limits<float>::lowest();
    for (const ZAQObject* other : fitting)
        if (const Geometry* const beside = mesh ? DataStorage::instance()->getGeometry(other->getPath()) : nullptr)
            if (const float shared = getSharedWidth(mesh->getExtents(), beside->getExtents()); shared > most) {
                most = shared;
                nearest = other;
            }
    return nearest;
}

// The domain itself, or the nearest other one; null when none fits.
const ZAQObject* Sides::findNearest(const ZAQObject& domain, const Fits& fits) const {
    if (fits(domain))
        return &domain;
    // A real connection in the results says more than boxes that lie close together.
    const ZAQObject* const joined = findJoined(domain, fits);
    return joined ? joined : findBeside(domain, fits);
}

// --- Which way round

Triplet Sides::getDirection(const ZAQObject& domain) const {
    // Of length 1, so that getWay can give it the length of the angle.
    const auto [from, to] = readAxis(domain);
    Triplet direction = to - from;
    direction.normalize();
    return direction;
}

Triplet Sides::getWay(const ZAQObject& domain, const Period& period) const {
    // Makes a rotation comparable with a shift, as one vector: 20 degrees about z become (0, 0,
    // 20), and -20 degrees (0, 0, -20). Turning by 20 about the reversed axis gives the latter
    // too, which is indeed the same rotation.
    return period.angle == 0 ? period.shift : getDirection(domain) * period.angle;
}

// The first domain with a period leads.
Triplet Sides::turnLikeOthers(const Triplet& way, bool turns) const {
    // Only domains with the same kind of period and a nearly parallel way can lead; others are
    // passed over. If the leader shifts by (0, 1, 0), a way of (0, -2, 0) becomes (0, 2, 0): the
    // sense changes, the length doesn't. Without a leader the way stays.
    for (const ZAQObject* other : domains_)
        if (const std::optional<Period>& own = getOwn(*other); own && (own->angle != 0) == turns)
            if (const float sign = compare(getWay(*other, *own), way); sign != 0)
                return way * sign;
    return way;
}

std::optional<Period> Sides::find(const ZAQObject& domain) const {
    const Fits hasOwn = [&](const ZAQObject& other) { return getOwn(other).has_value(); };
    // Ensures that findNearest below finds something, since its result is used without a check for
    // null.
    if (std::ranges::none_of(domains_, [&](const ZAQObject* other) { return hasOwn(*other); }))
        return std::nullopt;
    const ZAQObject& source = *findNearest(domain, hasOwn);
    Period period = getOwn(source).value();
    const bool turns = period.angle != 0;
    Triplet way = getWay(source, period);
    // A count from the file already follows the axis, so its sense must not be changed by others.
    if (getPassagesFromFile(source) <= 1)
        way = turnLikeOthers(way, turns);
    if (turns) {
        // The source may have its axis pointing the other way. With a way of (0, 0, 20) and a
        // domain whose axis points along -z, the product is negative and the angle becomes -20,
        // which about that axis is the same rotation.
        period.angle = std::copysign(period.angle, way.dot(getDirection(domain)));
        period.axis = readAxis(domain);
    } else {
        period.shift = way;
    }
    return period;
}

Axis Sides::readAxis(const ZAQObject& settings) const {
    if (!turning_ || !followsSides(settings))
        return readOwnAxis(settings);
    // Asks for told sides and not for getOwn, which may itself need this axis to measure an angle
    // between named sides and would call back without end.
    const ZAQObject* const nearest =
        findNearest(settings, [&](const ZAQObject& domain) { return findTold(domain, "Rotation") != nullptr; });
    // The first rotating side of the case serves when no domain has one with a known angle, as its
    // axis can still be read.
    return readAxisOfSide(nearest ? *findTold(*nearest, "Rotation") : *turning_);
}

} // namespace

bool Periods::wantsAxis(const ZAQObject& domain) {
    return domain.getBoolValue("Do Cylindrical Initialization") || domain.getValue("Domain Type") == "Turbo Component";
}

std::vector<const ZAQObject*> Periods::findRows(const std::vector<Geometry*>& parts) {
    // The set drops rows that several parts share. It sorts by address, so callers can't count on
    // the order of the result.
    std::set<const ZAQObject*> rows;
    for (const Geometry* part : parts)
        if (const ZAQObject* domain = ObjectDB::instance()->getObjectByPath(
                SupplementaryGeometryUtilities::getMasterGeometryPathForSupplementaryGeometryPath(
                    PointsOfGeometry::findHomeDomain(*part))))
            if (wantsAxis(*domain))
                rows.insert(domain);
    return {rows.begin(), rows.end()};
}

Triplet Periods::readVector(const ZAQObject& settings, const char* parameter) {
    const std::vector<float> parts = settings.getFloatArray(parameter);
    if (parts.size() != 3)
        throw data::invalid(UserMsg("Parameter '%1' must be defined by %2 float values.").arg(parameter).arg(3));
    return Triplet(parts);
}

Axis Periods::readAxis(const ZAQObject& settings) {
    // Settings that don't follow the file, or a case without rotating sides, need no search.
    if (!followsSides(settings) || !hasTurningSides(settings))
        return readOwnAxis(settings);
    // A side of its own spares the domain the collecting of the whole case in Sides.
    const ZAQObject* const own = findToldSide(getBoundariesOfCase(settings), settings, "Rotation");
    return own ? readAxisOfSide(*own) : Sides(settings).readAxis(settings);
}

// Collects the rotating sides of a case once, for reading the axes of many domains. It keeps paths
// instead of pointers and looks the objects up at each use, so a side that no longer exists is
// skipped.
Periods::TurningSides::TurningSides(const std::string& casePath) {
    const ZAQObject* first = nullptr;
    for (const ZAQObject* boundary : ObjectDB::instance()->getObjectsByType(casePath, "BOUNDARY")) {
        if (boundary->getValue("Periodicity Type") != "Rotation")
            continue;
        if (!first) {
            first = boundary;
            first_ = boundary->getPath();
        }
        // Compares the parameters as text, so the same axis written differently counts as another
        // one. That only costs the shortcut in findAny.
        for (const char* end : {"Rotation Axis From", "Rotation Axis To"})
            haveOneAxis_ = haveOneAxis_ && boundary->getValue(end) == first->getValue(end);
        for (const std::string& domain : StringUtilities::stringToVector(boundary->getValue("Domain List"), ','))
            ofDomains_[domain].push_back(boundary->getPath());
    }
}

const ZAQObject* Periods::TurningSides::findAny() const {
    // Any side will do only while all of them share one axis; otherwise the caller has to search
    // for the nearest.
    return haveOneAxis_ ? ObjectDB::instance()->getObjectByPath(first_) : nullptr;
}

const ZAQObject* Periods::TurningSides::find(const ZAQObject& domain) const {
    Objects sides;
    if (const auto own = ofDomains_.find(domain.getPath()); own != ofDomains_.end())
        for (const std::string& path : own->second)
            if (ZAQObject* side = ObjectDB::instance()->getObjectByPath(path))
                sides.push_back(side);
    return findToldSide(sides, domain, "Rotation");
}

Axis Periods::readAxis(const ZAQObject& domain, const TurningSides& sides) {
    if (!followsSides(domain) || sides.isEmpty())
        return readOwnAxis(domain);
    const ZAQObject* side = sides.find(domain);
    if (!side)
        side = sides.findAny(); // the search for the nearest one goes through the whole case
    // Reached without a side when the axes differ or the first side is gone.
    return side ? readAxisOfSide(*side) : Sides(domain).readAxis(domain);
}

const ZAQObject* Periods::findNearest(const ZAQObject& domain, const Fits& fits) {
    return Sides(domain).findNearest(domain, fits);
}

bool Periods::hasTurningSides(const ZAQObject& domain) {
    return findTurningSide(domain) != nullptr;
}

float Periods::findOwnAngle(const ZAQObject& domain) {
    // In degrees, and 0 without a rotating side of its own; unlike find, it doesn't ask other
    // domains.
    const ZAQObject* const side = findToldSide(getBoundariesOfCase(domain), domain, "Rotation");
    return side ? side->getFloatValue("Rotation Angle", "degree") : 0;
}

std::vector<std::optional<Period>> Periods::find(const std::vector<const ZAQObject*>& domains) {
    std::vector<std::optional<Period>> periods;
    std::map<std::string, Sides> sides; // by case
    // A Sides is built only for the first domain of each case; later ones profit from what it has
    // already found. The pointers must not be null.
    for (const ZAQObject* domain : domains)
        periods.push_back(sides.try_emplace(domain->getParentPath(), *domain).first->second.find(*domain));
    return periods;
}

std::vector<int> Periods::countPassages(const std::vector<const ZAQObject*>& domains) {
    // One passage is the answer for domains that shift or have no period. The counts are filled
    // only after all periods are found, so an error leaves every one at 1.
    std::vector<int> counts(domains.size(), 1);
    try {
        const std::vector<std::optional<Period>> periods = find(domains);
        // The sense of the rotation doesn't matter here: 20 and -20 degrees both give 18 passages.
        // Rounding makes up for inexact angles, so 7.2001 degrees still give 50.
        for (size_t i = 0; i < periods.size(); ++i)
            if (const float angle = periods[i] ? std::abs(periods[i]->angle) : 0; angle > 0)
                counts[i] = static_cast<int>(std::lround(360 / angle));
    } catch (const Error&) { // of an axis that isn't defined: no reason to lose a state, and told by whoever needs it
    }
    return counts;
}

std::optional<Period> Periods::find(const ZAQObject& domain) {
    // Objects of other types have no period, and Sides isn't built for them.
    return domain.getType() == "DOMAIN" ? Sides(domain).find(domain) : std::nullopt;
}

} // namespace yol
