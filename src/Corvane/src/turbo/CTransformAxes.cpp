// The axes of a case's domains, and where theta begins.

#include "Corvane/src/regions/DomainInstances.h"
#include "Corvane/src/regions/Periods.h"
#include "Corvane/src/regions/RegionUtilities.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainGeometricZAQObject.h"
#include "Corvane/src/store/DomainGeometry.h"
#include "Corvane/src/store/DomainTransformer.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/turbo/AxisByShape.h"
#include "Corvane/src/turbo/CTransform.h"
#include "yol/DataInterfaceBase/DIAxes.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/GeomDataAccess/Reasons.h"
#include "yol/GeomDataAccess/SampledSurface.h"
#include "yol/GeometricZAQ/SupplementaryGeometryUtilities.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/Utilities/BoolFromEnvironment.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/GenericZAQObject.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/Reads.h"
#include "yol/ZAQCore/SchedulerObject.h"
#include "yol/ZAQCore/ZAQObject.h"

#include <iostream>

namespace yol {

namespace {

// The same name serves the switch, the reading of its text and the warnings, so a change here
// reaches all three.
constexpr const char* zeroThetaSwitch = "TROVPOST_ZERO_THETA";
const BoolFromEnvironment hasUserZeroTheta(zeroThetaSwitch);
// Leaves the offset at 0 in settleTheta, so theta counts straight from the zero point, and turns
// beginThetaHere into a call without effect.
const BoolFromEnvironment keepsTheta("TROVPOST_NO_THETA_SHIFT");
// Makes findZeroTheta take the smallest theta of the vertices instead of the start of their arc.
// The two differ where a domain lies across the seam.
const BoolFromEnvironment beginsAtLowestPoint("TROVPOST_USE_OLD_ZEROTHETA");
// Only the domain for which findZeroTheta was called is then measured, and it counts even when it
// is metal. settleTheta calls it for the first domain about each axis, in the order of the paths.
const BoolFromEnvironment searchesFirstDomainOnly("TROVPOST_USE_FIRST_DOMAIN_FOR_ZERO_THETA");

Triplet toTriplet(const float (&point)[3]) {
    return {point[0], point[1], point[2]};
}

std::string toText(const Triplet& point) {
    const std::string units = UnitsConverter::instance().getBaseUnitsFromQuant("Length");
    return StringUtilities::numbersToString(std::array{point.x(), point.y(), point.z()}, ", ", units);
}

// "X", "Y" or "Z"; "" for another line.
std::string findPrincipalAxis(const AxisLine& line) {
    // A line that misses the origin ends the loop before its first round. The direction must match
    // exactly and with its sign: (0, 1, 0) through the origin gives "Y", while (0, -1, 0) gives
    // "".
    for (size_t i = 0; i < 3 && line.point == TripletD(); ++i)
        if (line.direction[i] == 1)
            return {"XYZ"[i]};
    return "";
}

std::string describeLine(const AxisLine& line) {
    const auto list = [](const TripletD& numbers, auto write) {
        return "(" + write("X", numbers.x()) + ", " + write("Y", numbers.y()) + ", " + write("Z", numbers.z()) + ")";
    };
    const auto writePlace = [](const char* name, double value) { return describeValue(name, float(value)); };
    const auto writePart = [](const char*, double part) { return StringUtilities::toString(part, "%.4g"); };
    return UserMsg("%1 along %2").arg(list(line.point, writePlace)).arg(list(line.direction, writePart)).str();
}

void writePoint(ZAQObject& domain, const char* parameter, const Triplet& point) {
    domain.setValueWithoutPending(parameter, toText(point));
}

bool isAxisInFile(const ZAQObject& domain) {
    const TROVDIImp* const results = OpenCases::getDI(domain.getPath(), "");
    return results && trovdi::hasAxes(*results);
}

// That of the domain, or the only one in the file; null when there is none.
const trovdi::DIRotationAxis* searchAxisFromFile(const ZAQObject& domain) {
    const TROVDIImp* const results = OpenCases::getDI(domain.getPath(), "");
    return results ? trovdi::findAxis(*results, domain.getPath()) : nullptr;
}

// "1, 2, 3", also in brackets.
std::optional<Triplet> getUserZeroThetaPoint() {
    if (!hasUserZeroTheta)
        return std::nullopt;
    // A std::string must not be made from a null pointer, which getenv returns for an unset
    // variable. So the switch is tested first.
    std::string text = std::getenv(zeroThetaSwitch);
    std::erase_if(text, [](char c) { return std::string_view("()[]").find(c) != std::string_view::npos; });
    const Names parts = StringUtilities::stringToVector(text, ',');
    Triplet point;
    // Any count of parts other than three skips the loop and ends in the warning, as does the
    // first part that is no number. "(1, 2, 3)" has lost its brackets by now and gives three
    // parts.
    bool isRead = parts.size() == 3;
    for (size_t i = 0; isRead && i < 3; ++i)
        isRead = StringUtilities::toNumber(parts[i], point[i]);
    if (!isRead) {
        warn(UserMsg("Error reading environment variable '%1'.").arg(zeroThetaSwitch));
        return std::nullopt;
    }
    std::cout << "Lumora: Using user zero-theta point specification: ( " << point.toString() << " )" << std::endl;
    return point;
}

// Neither the file nor periodic sides tell it, so that "Principal Axis" does.
bool lacksAxisFromFile(const ZAQObject& domain, const Periods::TurningSides& sides) {
    return domain.getValue("Axis From File") == "From File" &&
           domain.getValue("Rotation Axis Type") == "Principal Axis" && sides.isEmpty() && !isAxisInFile(domain);
}

// Domains about one line count axial distances and theta as the first of them does.
const CTransformImp_XYZ2ART& findLeading(const CTransformImp_XYZ2ART& own,
                                         const std::vector<const CTransformImp_XYZ2ART*>& earlier) {
    // The result refers either to the argument or to an entry of the list. updateAxes compares its
    // address to learn whether a domain leads its line. Callers that pass a temporary must use or
    // copy the result within the same expression.
    const auto shared = std::ranges::find_if(earlier, [&](const auto* other) { return other->hasSameAxis(own); });
    return shared == earlier.end() ? own : **shared;
}

// Stricter than hasSameAxis: two axes on one line may still differ in origin or direction, and
// then their axial distances or the sense of their theta don't agree.
bool countAlike(const CTransformImp_XYZ2ART& one, const CTransformImp_XYZ2ART& other) {
    return one.getAxisOrigin() == other.getAxisOrigin() && one.getAxisUnitVector() == other.getAxisUnitVector();
}

} // namespace

bool CTransform::concerns(const ZAQObject& object) const {
    const Domain* domain = findDomain(object.getPath());
    // A domain that wants no axis any more still counts while it has settings or components, for
    // updateAxis has yet to drop them.
    return Periods::wantsAxis(object) || (domain && (domain->settings || !domain->components.empty()));
}

bool CTransform::updateAxes(ZAQObject& changed) {
    if (hasKnownAxis(changed)) // the others are looked at when it is another: there may be thousands
        return false;
    bool isChanged = false;
    // Holds the first axis on each line, as pointers into domains_. They stay good while
    // operator[] adds entries, since a std::map doesn't move its elements, and each axis is
    // updated before it is put in here.
    Axes axes;
    // Must come before the loop: it writes the axis that it finds into the parameters, and
    // updateAxis reads them there.
    findMissingAxis();
    for (ZAQObject* object : getDomainObjects()) {
        isChanged |= updateAxis(*object, axes, object == &changed);
        if (const auto& axis = domains_[object->getPath()].cylindrical; axis && &findLeading(*axis, axes) == &*axis)
            axes.push_back(&*axis);
    }
    if (const Names unsure = std::exchange(unsure_, {}); !unsure.empty())
        warn(
            UserMsg("The results of '%1' name several axes of rotation. The nearest one is taken for what is joined to "
                    "none of their rotors, or to several: %2. Choose another one in the editor of the domain.")
                .arg(caseName_)
                .arg(StringUtilities::vectorToString(unsure, ", ")));
    // The offset and the cached sectors were measured about the former axes. settleTheta and
    // getSectors make them anew at the next request.
    if (isChanged) {
        thetaOffset_.reset();
        sectors_.clear();
    }
    return isChanged;
}

// Its parameters say the same as before.
bool CTransform::hasKnownAxis(ZAQObject& object) {
    const Domain& domain = domains_[object.getPath()];
    // Without settings nothing has been read yet, and a domain that wants no axis may have an old
    // one to lose. Both need the full pass.
    if (!domain.settings || !Periods::wantsAxis(object))
        return false;
    // Parameters that can't be read throw. updateAxis keeps default settings for such a domain, so
    // a fault that lasts equals them here and leads to no second pass.
    try {
        return domain.settings == readAxisSettings(object, domain);
    } catch (const Error&) {
        return domain.settings == AxisSettings(); // which is reported already
    }
}

const Periods::TurningSides& CTransform::getTurningSides() {
    // The sides are gathered from the boundaries of the whole case, so they are kept until the
    // stamp says that what was read has changed.
    if (sidesRead_.isOutdated()) {
        const Reads::Calculation reading(sidesRead_);
        turningSides_ = Periods::TurningSides(OpenCases::getCasePath(caseName_));
    }
    return turningSides_;
}

bool CTransform::lacksAxis(const ZAQObject& object) {
    const Domain* domain = findDomain(object.getPath());
    // Once a domain has settings or was part of a search, it isn't searched for again. Any
    // principal axis but "Z" also rules out the search. The question to the file comes last,
    // inside lacksAxisFromFile, after the parameters and the periodic sides.
    return (!domain || (!domain->settings && !domain->isAxisSought)) && object.getValue("Principal Axis") == "Z" &&
           (Periods::wantsAxis(object) || DomainInstances::turnsCopiesWithoutSides(object)) &&
           lacksAxisFromFile(object, getTurningSides());
}

void CTransform::prepareCopies(const ZAQObject& domain) {
    if (lacksAxis(domain))
        findMissingAxis();
    const bool needsSides = DomainInstances::turnsCopiesWithoutSides(domain);
    // The names are given to the whole case at once, so one flag is enough, and a call that finds
    // the wanted state does nothing.
    if (areSidesNamed_ == needsSides)
        return;
    const std::vector<ZAQObject*> domains = getDomainObjects();
    if (needsSides)
        RegionUtilities::nameTurboRegions(domains, findMetalOfCase());
    else if (rows_ || std::ranges::any_of(domains, [](const ZAQObject* each) {
                 // The names stay as long as the blade rows are known or some other domain has
                 // copies that need them. The flag then stays true, so a later call tries again to
                 // remove them.
                 return DomainInstances::turnsCopiesWithoutSides(*each);
             }))
        return;
    else // without copies the case is as it was before them
        RegionUtilities::forgetNamedRegions(domains);
    areSidesNamed_ = needsSides;
}

void CTransform::findMissingAxis() {
    std::vector<DomainGeometricZAQObject*> concerned;
    for (ZAQObject* object : getDomainObjects())
        if (lacksAxis(*object)) {
            // Set before the search, so that lacksAxis is false for this domain from now on,
            // whatever the search finds. The warning below is thus given once for a group of
            // domains.
            domains_[object->getPath()].isAxisSought = true;
            concerned.push_back(dynamic_cast<DomainGeometricZAQObject*>(object));
        }
    if (concerned.empty())
        return;
    const std::optional<AxisLine> found = findAxisByShape(OpenCases::getCasePath(caseName_));
    // Three outcomes follow: no line found gives "Z", a line along a coordinate axis through the
    // origin gives its letter, and any other line gives "", for which two points are written
    // instead.
    const std::string principal = found ? findPrincipalAxis(*found) : "Z";
    const UserMsg another("Choose another one with 'Define Global Rotation Axis' on the tab 'Turbo'.");
    warn((!found ? UserMsg("The results of '%1' name no axis of rotation, so the %2 axis is taken. %3")
          : principal.empty()
              ? UserMsg("The results of '%1' name no axis of rotation. Their walls run round the line through %2, so "
                        "that is taken. %3")
              : UserMsg("The results of '%1' name no axis of rotation. Their walls run round the %2 axis, so that is "
                        "taken. %3"))
             .arg(caseName_)
             .arg(principal.empty() ? describeLine(*found) : principal)
             .arg(another));
    for (DomainGeometricZAQObject* domain : concerned) {
        if (!principal.empty()) {
            domain->setFromResults("Principal Axis", principal);
            continue;
        }
        domain->setFromResults("Rotation Axis Type", "Rotation Axis");
        domain->setFromResults("Rotation Axis From", toText(Triplet(found->point)));
        // The parameters describe a free axis by two points, so the direction that was found is
        // turned into a second point on the line.
        domain->setFromResults("Rotation Axis To", toText(findSecondPoint(found->point, found->direction)));
    }
}

bool CTransform::updateAxis(ZAQObject& object, const Axes& earlier, bool mayHaveChanged) {
    Domain& domain = domains_[object.getPath()];
    const bool hadAxis = domain.cylindrical.has_value();
    if (!Periods::wantsAxis(object)) {
        domain.settings.reset();
        domain.cylindrical.reset();
        // Only the loss of an axis counts as a change, so domains that never had one don't make
        // updateAxes forget the offset.
        return hadAxis;
    }
    const std::optional<AxisSettings> before = domain.settings;
    try {
        if (mayHaveChanged || !before) // it takes long where there are hundreds
            domain.settings = readAxisSettings(object, domain);
        // A change of the first domain on a line reaches the others here, even when their own
        // parameters are the same: their axis was a copy of the leading one and no longer agrees
        // with it. An axis is made only from settings, so "before" has a value whenever hadAxis is
        // true.
        const bool isLedAnew =
            hadAxis && !countAlike(*domain.cylindrical, findLeading({before->from, before->to}, earlier));
        if (domain.settings == before && !isLedAnew)
            return false;
        // When only the zero point has changed, the axis and the components made with it are kept.
        const bool isOtherAxis =
            isLedAnew || !before || before->from != domain.settings->from || before->to != domain.settings->to;
        if (isOtherAxis || !hadAxis) {
            domain.components.clear();
            setAxis(object, domain, earlier);
        }
        if (isLedAnew) // no parameter of its own need have changed
            dynamic_cast<GenericZAQObject&>(object).findScheduler("turbo")->setPending();
        const std::optional<Triplet>& point = domain.settings->zeroTheta;
        // Also when the point has just been taken away: the other domains about this axis must
        // lose it, too.
        if (point || (before && before->zeroTheta))
            shareZeroTheta(domain);
    } catch (const Error& error) {
        // Reading threw before the new settings were stored, so default ones take their place as
        // the mark of a known failure. When setAxis threw instead, the settings just read stay:
        // they compare equal next time, and the same fault isn't reported twice.
        if (!domain.settings || domain.settings == before) { // the parameters can't even be read
            if (before == AxisSettings())
                return false;
            domain.settings = AxisSettings();
        }
        domain.cylindrical.reset();
        domain.components.clear();
        ErrorReporter::instance().reportError({error, errorType::warning});
        warn(UserMsg("Cannot initialize cylindrical mode for domain '%1'.\nPlease ensure that rotation axis are "
                     "correctly\ndefined for this domain.")
                 .arg(object.getName()));
    }
    sectors_.clear();
    return true;
}

// Of several in the file that of the nearest domain, where none is its own.
const trovdi::DIRotationAxis* CTransform::findAxisFromFile(const ZAQObject& domain) {
    const trovdi::DIRotationAxis* const own = searchAxisFromFile(domain);
    if (own || !isAxisInFile(domain))
        return own;
    const ZAQObject* const nearest = Periods::findNearest(domain, searchAxisFromFile);
    if (!nearest)
        return nullptr;
    // Only collected here. updateAxes names all such domains in a single warning once its loop is
    // done.
    unsure_.push_back("'" + domain.getName() + "'");
    return searchAxisFromFile(*nearest);
}

// Coordinates and copies turn about the same axis: that of the parameters, into which the file's is written.
CTransform::AxisSettings CTransform::readAxisSettings(ZAQObject& object, const Domain& domain) {
    object.setValueWithoutPending("Ignore Theta Offset", "false");
    AxisSettings settings;
    settings.isFromFile = object.getValue("Axis From File") == "From File";
    // The axis of the file is written only when the user switches to "From File", or at the first
    // reading if no free axis stands in the parameters yet. With settings that said "From File"
    // before, it isn't looked up again.
    const bool isNewlyFromFile =
        domain.settings ? !domain.settings->isFromFile : object.getValue("Rotation Axis Type") != "Rotation Axis";
    if (const auto* axis = settings.isFromFile && isNewlyFromFile ? findAxisFromFile(object) : nullptr) {
        auto& told = dynamic_cast<DomainGeometricZAQObject&>(object);
        told.setFromResults("Rotation Axis Type", "Rotation Axis");
        told.setFromResults("Rotation Axis From", toText(toTriplet(axis->from)));
        told.setFromResults("Rotation Axis To", toText(toTriplet(axis->to)));
    }
    // Read only after the file's axis has been written above, so that the settings hold what the
    // parameters now say.
    const Periods::Axis axis = Periods::readAxis(object, getTurningSides());
    settings.from = axis.from;
    settings.to = axis.to;
    // Needs earlier settings, so the axis that findMissingAxis writes before the first reading
    // isn't taken for a choice of the user's. Later, another end point means that somebody has
    // chosen another axis.
    const bool isOther = domain.settings && domain.settings->isFromFile && domain.settings->to != axis.to;
    // A state must tell the user's Z from an axis that is still to be found.
    if (isOther && lacksAxisFromFile(object, getTurningSides())) {
        object.setValueWithoutPending("Axis From File", "Custom");
        settings.isFromFile = false;
    }
    if (!object.getBoolValue("Is Zero Theta Point Defined"))
        return settings;
    const Triplet point = Periods::readVector(object, "Zero Theta Point");
    // With two equal points there is no axis to try the point on. It is accepted unchecked, and
    // setAxis then refuses the domain. A point on the axis is left out of the settings, so theta
    // begins as if none were given.
    if (settings.from == settings.to || CTransformImp_XYZ2ART(settings.from, settings.to).setZeroThetaPoint(point))
        settings.zeroTheta = point;
    else if (WarningsOnce::isNew("Zero Theta Point of " + object.getPath()))
        warn(UserMsg("The 'Zero Theta Point' of domain '%1' lies on its axis, so theta can't begin there.")
                 .arg(object.getName()));
    return settings;
}

void CTransform::setAxis(ZAQObject& object, Domain& domain, const Axes& earlier) {
    const Triplet from = domain.settings->from, to = domain.settings->to;
    // Written as a negation so that a length that is not a number fails as well; "<= 0" would let
    // it pass.
    if (!((to - from).length() > 0) || from.hasInvalidComponent() || to.hasInvalidComponent())
        throw data::invalid(
            UserMsg("Invalid specification of axis of rotation for domain %1 (pointA = [%2], pointB = [%3]).")
                .arg(object.getName())
                .arg(from.toString())
                .arg(to.toString()));
    // The domain gets a copy of the leading axis, while its settings keep its own two points.
    // Hence the "Current" parameters below can differ from those that were entered.
    domain.cylindrical = findLeading({from, to}, earlier);
    domain.placement =
        DataStorage::instance()->getDomainTransformer()->getCurrentTransformer(object.getPath()).transformer;
    const Triplet origin = domain.cylindrical->getAxisOrigin();
    writePoint(object, "Current Rotation Axis From", origin);
    writePoint(object, "Current Rotation Axis To",
               findSecondPoint(TripletD(origin), TripletD(domain.cylindrical->getAxisUnitVector())));
}

// All domains about an axis count from the point that was given last, or from none.
void CTransform::shareZeroTheta(const Domain& from) {
    // The domain must have its axis by now, which is why updateAxis calls this only after setAxis.
    const std::optional<Triplet> point = from.settings->zeroTheta;
    for (auto& [path, domain] : domains_) {
        if (&domain == &from || !domain.cylindrical || !domain.cylindrical->hasSameAxis(*from.cylindrical))
            continue;
        ZAQObject& object = *ObjectDB::instance()->getObjectByPath(path);
        // Settings and parameters are written together. Otherwise the next reading of this domain
        // would differ from its settings and pass for a change of its own.
        domain.settings->zeroTheta = point;
        object.setValueWithoutPending("Is Zero Theta Point Defined", point ? "true" : "false");
        writePoint(object, "Zero Theta Point", point.value_or(Triplet()));
    }
}

// A little before the domains begin, so that rounding sends none of their points across the seam.
Triplet CTransform::findZeroTheta(const ZAQObject& object, const CTransformImp_XYZ2ART& axis) const {
    constexpr double lead = 0.01; // radian
    // Tried on a copy, since setting the point changes the converter.
    const auto isUsable = [&](const Triplet& point) { return CTransformImp_XYZ2ART(axis).setZeroThetaPoint(point); };
    // The order of preference is the point in the file, then that of the environment, then the
    // start of the meshes. A point on the axis gives no angle and is passed over for the next
    // source.
    if (const auto* ofFile = searchAxisFromFile(object);
        ofFile && ofFile->hasZeroTheta && isUsable(toTriplet(ofFile->zeroTheta)))
        return toTriplet(ofFile->zeroTheta);
    if (const std::optional<Triplet> ofUser = getUserZeroThetaPoint()) {
        if (isUsable(*ofUser))
            return *ofUser;
        warn(UserMsg("The point in '%1' lies on the axis of domain '%2', so theta can't begin there.")
                 .arg(zeroThetaSwitch)
                 .arg(object.getName()));
    }

    ThetaSectors sectors;
    const std::set<std::string> metal = findMetal();
    // Domains about other lines are measured about this axis, too, and all as they stand in their
    // files, so the result doesn't depend on the timestep shown.
    for (const ZAQObject* domain : getDomainObjects())
        if (searchesFirstDomainOnly ? domain == &object : !metal.contains(domain->getPath()))
            sectors.add(getSectorsInFile(domain->getPath(), axis));
    if (beginsAtLowestPoint && !sectors.isEmpty())
        return axis.toCartesian({0, 1}, sectors.getRange().min);
    // The lead is taken off the start of the arc: one that begins at 0.50 gives a zero point at
    // 0.49, from which the first vertices lie at about 0.01. settleTheta takes this remainder out
    // again as the offset.
    if (!sectors.isEmpty() && sectors.getStartOfArc())
        return axis.toCartesian({0, 1}, sectors.getArc().min - lead);
    return axis.toCartesian({0, 1}, 0);
}

// It takes the meshes, which may still be in their file: so it waits until somebody needs it.
void CTransform::settleTheta() {
    if (thetaOffset_)
        return;
    // Set before the work, so that a call from within returns at once. It is also the final value
    // wherever the function leaves early.
    thetaOffset_ = 0;
    // All zero points go first, so that the new ones are sought from unshifted angles and the
    // answer doesn't depend on an earlier one.
    for (auto& [path, domain] : domains_)
        if (domain.cylindrical)
            domain.cylindrical->resetZeroTheta();
    bool isFound = false;
    std::vector<std::pair<CTransformImp_XYZ2ART, Triplet>> points; // by axis
    for (auto& [path, domain] : domains_) {
        if (!domain.cylindrical)
            continue;
        CTransformImp_XYZ2ART& axis = *domain.cylindrical;
        const ZAQObject& object = *ObjectDB::instance()->getObjectByPath(path);
        auto known = std::ranges::find_if(points, [&](const auto& entry) { return entry.first.hasSameAxis(axis); });
        if (known == points.end()) {
            const std::optional<Triplet>& given = domain.settings->zeroTheta;
            isFound |= !given;
            // One point is found for each line, and the domains that follow on it reuse it. The
            // iterator must be the one that insert returns, for growing the vector makes the old
            // end invalid.
            known = points.insert(known, {axis, given ? *given : findZeroTheta(object, axis)});
        }
        if (axis.setZeroThetaPoint(known->second))
            continue;
        warn(UserMsg("Failed to find zero theta point for domain '%1'. Turbo cylindrical coordinate initialization "
                     "failed.")
                 .arg(object.getName()));
        domain.cylindrical.reset(); // it is shown all the same, without such coordinates
        domain.components.clear();
    }
    if (!isFound || keepsTheta || hasUserZeroTheta) // a point of the user's is zero itself
        return;
    // Domains outside the components count only when no others have sectors, so a duct that begins
    // earlier doesn't shift the theta of the blade rows.
    ThetaSectors rows, others;
    const std::set<std::string> metal = findMetal();
    for (const auto& [path, domain] : domains_)
        if (domain.cylindrical && !metal.contains(path))
            (isOutside(path) ? others : rows).add(getSectorsInFile(path, *domain.cylindrical));
    // With the lead of 0.01 the lowest vertex lies at about 0.01. That becomes the offset, and
    // subtracting it makes the shown theta begin at 0.
    thetaOffset_ = (rows.isEmpty() ? others : rows).getRange().min;
}

double CTransform::getThetaOffset() {
    settleTheta();
    return *thetaOffset_;
}

bool CTransform::hasFoundZeroTheta(const std::string& path) const {
    const Domain* domain = findDomain(path);
    return domain && domain->cylindrical && !domain->settings->zeroTheta;
}

void CTransform::beginThetaHere() {
    constexpr double rounding = 2e-5; // of the point's text, in radian: no vertex shall lie before it
    if (keepsTheta || hasUserZeroTheta || !isInitialized("", ConversionType::Cylindrical))
        return;
    Names paths;
    for (const auto& [path, domain] : domains_)
        paths.push_back(path);
    const double start = getSectors(paths).getRange().min - getThetaOffset();
    // A start within 4e-5 of zero counts as being there already, and then no parameter is touched.
    if (std::abs(start) < 2 * rounding)
        return;
    for (const std::string& path : paths)
        if (const std::optional<DomainCoordinates> coordinates = getCoordinates(path)) {
            const Triplet point = coordinates->cylindrical.toCartesian({0, 1}, start - rounding);
            ObjectDB::instance()->getObjectByPath(path)->setValue("Zero Theta Point", toText(point));
        }
}

// Of the domain where it stands in its file, before any timestep has turned it.
ThetaSectors CTransform::getSectorsInFile(const std::string& path, const CTransformImp_XYZ2ART& axis) {
    DomainGeometry* mesh = DataStorage::instance()->getDomainGeometry(path);
    if (!mesh)
        return {};
    // The mesh has separate vertices of the file only when its current ones were moved; otherwise
    // the current ones are those of the file.
    const bool isTurned = !mesh->getVerticesOfFile().empty();
    return ThetaSectors(axis, isTurned ? mesh->getVerticesOfFile() : mesh->getVertices(), *mesh);
}

ThetaSectors CTransform::getSectors(const std::vector<std::string>& paths) {
    ThetaSectors all;
    for (const std::string& path : paths) {
        const std::optional<DomainCoordinates> coordinates = getCoordinates(path);
        const Geometry* mesh = coordinates ? DataStorage::instance()->getGeometry(path) : nullptr;
        if (!mesh)
            continue;
        // Sectors are made again only when the revision of the mesh has changed. The axis is not
        // part of this test, so whoever changes an axis must clear sectors_, as updateAxes and
        // updateAxis do.
        if (auto& [revision, sectors] = sectors_[path]; revision != mesh->getRevision()) {
            sectors = ThetaSectors(coordinates->cylindrical, mesh->getVertices(), *mesh);
            revision = mesh->getRevision();
        }
        all.add(sectors_[path].second);
    }
    return all;
}

static bool isCircle(const ThetaSectors& sectors) {
    const ThetaRange arc = sectors.getArc();
    return arc.max - arc.min == fullTurn;
}

// Whether this is the last passage of a full circle, which ends where theta begins.
static bool endsCircle(const ThetaSectors& passage, double thetaOffset) {
    constexpr double rounding = 1e-3;
    // The end must lie a whole turn after the offset: with an offset of 0.01, a passage whose arc
    // ends at about 6.293 closes the circle. A full circle has no last passage and is ruled out.
    return !isCircle(passage) && std::abs(passage.getArc().max - fullTurn - thetaOffset) < rounding;
}

// Blocks without a period are cut out of a whole wheel, wherever that suited the mesh: theta begins anew in all of it.
bool CTransform::isPartOfWheel(const std::string& path) {
    Names paths;
    for (const auto& [other, domain] : domains_)
        if (domain.cylindrical)
            paths.push_back(other);
    // All domains together must fill the circle, and this one must have no period of its own. A
    // periodic passage is kept in one piece across the seam instead.
    return isCircle(getSectors(paths)) &&
           !Periods::find(*SupplementaryGeometryUtilities::getDomainObjectFromPath(path));
}

CTransformImp_XYZ2ART CTransform::getThetaAxis(const std::string& path) {
    // The domain must have an axis: value() throws without one.
    CTransformImp_XYZ2ART axis = getCoordinates(path).value().cylindrical;
    const ThetaSectors all = getSectors(getMeshes(path));
    std::optional<double> middle = all.getMiddleBeyondSeam();
    // In a full circle the copies give no common middle. Then only the last passage, judged by its
    // own blocks, is carried on beyond the seam, and all others keep their theta within the turn.
    if (isCircle(all) || (middle && isPartOfWheel(path))) {
        const ThetaSectors own = getSectors(getBlocks(path));
        middle = endsCircle(own, getThetaOffset()) ? own.getMiddleBeyondSeam() : std::nullopt;
    } else if (middle) {
        *middle += getTurnsToFlow(path, *middle);
    }
    if (middle)
        axis.keepThetaNear(*middle);
    return axis;
}

// Metal may begin a little before the flow. There theta is below zero, not beyond a whole turn.
double CTransform::getTurnsToFlow(const std::string& path, double middle) {
    if (!mayBeSolid(path))
        return 0;
    const std::set<std::string> metal = findMetal();
    if (metal.empty())
        return 0;
    Names flow;
    for (const auto& [other, domain] : domains_)
        if (domain.cylindrical && !metal.contains(other))
            flow.push_back(other);
    const ThetaRange arc =
        getSectors(SupplementaryGeometryUtilities::getAllAvailableDomainGeometryPaths(flow, false)).getArc();
    // Gives whole turns only. Metal from 6.2 to 6.4 has its middle at 6.3; with flow around 0.255
    // the quotient is about -0.96, which rounds to -1. One turn less puts the metal at about -0.08
    // to 0.12, beside the flow.
    return fullTurn * std::round(((arc.min + arc.max) / 2 - middle) / fullTurn);
}

ThetaRange CTransform::getThetaRange(const std::vector<std::string>& paths) {
    const ThetaSectors sectors = getSectors(paths);
    ThetaRange range = sectors.getRange();
    const std::optional<double> middle = sectors.getMiddleBeyondSeam();
    const bool isPart = middle && isPartOfWheel(paths.front());
    // A passage across the seam would otherwise seem to fill nearly the whole turn. The range is
    // rebuilt from its middle and its width: 6.3 and 0.4 give 6.1 to 6.5.
    if (middle && !isPart) {
        const ThetaRange arc = sectors.getArc();
        range = {*middle - (arc.max - arc.min) / 2, *middle + (arc.max - arc.min) / 2};
    } else if ((isPart || isCircle(sectors)) && std::ranges::any_of(paths, [&](const std::string& path) {
                   return endsCircle(getSectors({path}), getThetaOffset());
               })) {
        // The end of the last passage coincides with the beginning of theta, so the range is
        // extended to the full turn. The offset is added because the return takes it off again,
        // which leaves exactly fullTurn.
        range.max = fullTurn + getThetaOffset();
    }
    return {range.min - getThetaOffset(), range.max - getThetaOffset()};
}

ThetaRange CTransform::getThetaArc(const std::vector<std::string>& paths) {
    // Unlike getThetaRange, this neither closes a circle nor treats a part of a wheel differently:
    // the arc is only shifted by the offset.
    const ThetaRange arc = getSectors(paths).getArc();
    return {arc.min - getThetaOffset(), arc.max - getThetaOffset()};
}

} // namespace yol
