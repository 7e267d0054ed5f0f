#include "Corvane/src/regions/DomainInstances.h"

#include "Corvane/src/regions/RegionGeometricZAQObject.h"
#include "Corvane/src/regions/RegionUtilities.h"
#include "Corvane/src/store/DataStorage.h"
#include "yol/Error/UserMsg.h"
#include "yol/GeometricZAQ/CoordinateFrameZAQObject.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

bool leadsByRotation(const ZAQObject& boundary) {
    return boundary.getValue("Periodicity Type") == "Rotation";
}

bool hasAngle(const ZAQObject& boundary) {
    RegionUtilities::calculatePeriodicTransforms(boundary.getPath());
    return boundary.getFloatValue("Rotation Angle") != 0;
}

// A side of the domain from which a rotation leads to the other side; null when there is none.
const ZAQObject* findPeriodicBoundary(const ZAQObject& domain) {
    if (domain.getType() != "DOMAIN")
        return nullptr;
    for (const ZAQObject* boundary : ObjectDB::instance()->getObjectsByType(domain.getParentPath(), "BOUNDARY"))
        if (leadsByRotation(*boundary) &&
            StringUtilities::isInList(boundary->getValue("Domain List"), domain.getPath()) && hasAngle(*boundary))
            return boundary;
    return nullptr;
}

// The angle from one side of the domain to the other. All domains with this pitch turn the same way, or the copies of
// two blocks that make up one passage would part.
float findStepBetweenSides(const ZAQObject& domain) {
    const float angle = DomainInstances::findPeriodicAngle(domain);
    if (angle == 0)
        return 0;
    const auto getTurn = [](const ZAQObject& turned, float by) {
        const auto [from, to] = DomainInstances::readAxis(turned);
        return (to - from) * (by / (to - from).length());
    };
    constexpr float tolerance = 0.01f; // of a pitch
    const Triplet turn = getTurn(domain, angle);
    for (const ZAQObject* other : ObjectDB::instance()->getObjectsByType(domain.getParentPath(), "DOMAIN"))
        if (const float by = DomainInstances::findPeriodicAngle(*other); by != 0)
            if (const float share = getTurn(*other, by).dot(turn) / (angle * angle);
                std::abs(std::abs(share) - 1) < tolerance)
                return share < 0 ? -angle : angle;
    return angle;
}

// Of any domain of the case: a block within a passage has no such side, but its neighbours do.
const ZAQObject* findTurningBoundary(const ZAQObject& domain) {
    if (domain.getType() == "DOMAIN")
        for (const ZAQObject* boundary : ObjectDB::instance()->getObjectsByType(domain.getParentPath(), "BOUNDARY"))
            if (leadsByRotation(*boundary))
                return boundary;
    return nullptr;
}

// From one side to the other, in degrees, where the file tells nothing of them but their names have. Those of any
// domain of the case: a block within a passage has none.
float findAngleOfNamedSides(const ZAQObject& settings) {
    if (settings.getType() != "DOMAIN")
        return 0;
    const DomainInstances::Axis axis = DomainInstances::readAxis(settings);
    for (const ZAQObject* domain : ObjectDB::instance()->getObjectsByType(settings.getParentPath(), "DOMAIN")) {
        const auto sides = RegionUtilities::findPeriodicSides(*domain);
        const Geometry* const from = sides[0] ? sides[0]->getGeometry(domain->getPath()) : nullptr;
        const Geometry* const to = sides[1] ? sides[1]->getGeometry(domain->getPath()) : nullptr;
        double angle = 0;
        if (from && to && RegionUtilities::findRotationAngle(*from, *to, axis.from, axis.to, angle) && angle != 0)
            return static_cast<float>(std::remainder(angle, 2 * std::numbers::pi) * 180 / std::numbers::pi);
    }
    const ZAQObject* const single = findTurningBoundary(settings); // the file may tell of one side alone
    return single ? single->getFloatValue("Rotation Angle", "degree") : 0;
}

// Passages that fill the circle meet at its end, however their pitch was rounded.
double getExactStep(float step) {
    const double passages = step == 0 ? 0 : std::round(360 / double(step));
    const double exact = passages == 0 ? 0 : 360 / passages;
    return std::abs(exact - double(step)) < 1e-5 * std::abs(exact) ? exact : double(step);
}

// From one side to the other where the file's periodic sides lie side by side, as in a cascade. Those of any domain of
// the case: a block within a passage has none.
Triplet findShiftInFile(const ZAQObject& settings) {
    Triplet shift;
    if (settings.getType() != "DOMAIN" || settings.getValue("Instance Definition") != "From File" ||
        settings.getFloatValue("Number of Passages in 360 From File") > 1 || findTurningBoundary(settings))
        return shift;
    for (const ZAQObject* boundary : ObjectDB::instance()->getObjectsByType(settings.getParentPath(), "BOUNDARY")) {
        const bool isOwn = StringUtilities::isInList(boundary->getValue("Domain List"), settings.getPath());
        if (boundary->getValue("Periodicity Type") != "Translation" || (shift != Triplet() && !isOwn))
            continue;
        RegionUtilities::calculatePeriodicTransforms(boundary->getPath());
        const std::vector<float> found = boundary->getFloatArray("Translation Vector");
        if (found.size() != 3 || Triplet(found) == Triplet())
            continue;
        shift = Triplet(found);
        if (isOwn)
            break;
    }
    return shift;
}

// How a copy follows on the one before it.
struct Move {
    bool turns;
    Triplet shift;
};

Move readMove(const ZAQObject& settings) {
    Move move{settings.getBoolValue("Apply Rotation"), {}};
    if (move.turns)
        move.shift = findShiftInFile(settings);
    if (move.shift != Triplet())
        move.turns = false;
    if (settings.getBoolValue("Apply Translation"))
        move.shift = DomainInstances::readVector(settings, "Translation Vector");
    return move;
}

// To each of that many copies, as they follow on one another.
std::vector<GeomTransformer> makeWays(const ZAQObject& settings, const Move& move, float step, int count) {
    const auto [from, to] =
        move.turns ? DomainInstances::readAxis(settings) : DomainInstances::Axis{{0, 0, 0}, {0, 0, 1}};
    if (from == to)
        throw data::invalid(
            UserMsg("The rotation axis of domain '%1' is not properly defined.").arg(settings.getName()));
    std::vector<GeomTransformer> ways(static_cast<size_t>(count));
    Triplet shifted = move.shift;
    for (size_t i = 0; i < ways.size(); ++i) {
        const double angle = getExactStep(step) * static_cast<double>(i + 1) * std::numbers::pi / 180;
        ways[i].setReferencePoint(from);
        ways[i].setRotationMatrixAndInverse(to - from, angle);
        ways[i].setTranslationVector(shifted);
        shifted = ways[0].transformDirection(shifted) + move.shift;
    }
    return ways;
}

// Whether a copy lies in the mesh, as that of a whole wheel does: all there would count again.
bool liesInMesh(const GeomTransformer& way, const Geometry& mesh) {
    constexpr size_t enough = 200;
    const size_t step = mesh.getNumElements() / enough + 1;
    size_t all = 0, within = 0, next = 0; // the number of the next element to try in its set
    std::vector<float> weights;
    for (const ShapeSet* set : mesh.getElementSets()) {
        for (; next < set->size(); next += step, ++all) {
            const Triplet place = way.transformVertex((*set)[next].calcCentroid(mesh.getVertices()));
            within += mesh.findElement(place, weights, {}).isValid();
        }
        next -= set->size();
    }
    return 10 * within > all; // pitches and sides of meshes may be rough
}

} // namespace

Triplet DomainInstances::readVector(const ZAQObject& settings, const char* parameter) {
    const std::vector<float> parts = settings.getFloatArray(parameter);
    if (parts.size() != 3)
        throw data::invalid(UserMsg("Parameter '%1' must be defined by %2 float values.").arg(parameter).arg(3));
    return Triplet(parts);
}

// `findSide` gives the boundary that tells the axis where the file names none for the domain itself.
template <class FindSide>
static DomainInstances::Axis readAxisBy(const ZAQObject& settings, FindSide findSide) {
    using DomainInstances::readVector;
    const std::string type = settings.getValue("Rotation Axis Type");
    if (type == "Coordinate Frame") {
        const std::string frame = settings.getValue("Coord Frame");
        Triplet origin, direction;
        if (!CoordinateFrameZAQObject::parseCFString(frame + "_" + settings.getValue("Axis"), origin, direction))
            throw data::notFound(UserMsg("%1: there is no coordinate frame '%2'.").arg(settings.getName()).arg(frame));
        return {origin, origin + direction};
    }
    if (type != "Principal Axis")
        return {readVector(settings, "Rotation Axis From"), readVector(settings, "Rotation Axis To")};
    if (settings.getValue("Axis From File") == "From File")
        if (const ZAQObject* side = findSide())
            return {readVector(*side, "Rotation Axis From"), readVector(*side, "Rotation Axis To")};
    const std::string axis = settings.getValue("Principal Axis");
    return {{0, 0, 0}, axis == "X" ? Triplet(1, 0, 0) : axis == "Y" ? Triplet(0, 1, 0) : Triplet(0, 0, 1)};
}

DomainInstances::Axis DomainInstances::readAxis(const ZAQObject& settings) {
    return readAxisBy(settings, [&] {
        const ZAQObject* side = findPeriodicBoundary(settings);
        return side ? side : findTurningBoundary(settings);
    });
}

DomainInstances::TurningSides::TurningSides(const std::string& casePath) {
    for (const ZAQObject* boundary : ObjectDB::instance()->getObjectsByType(casePath, "BOUNDARY"))
        if (leadsByRotation(*boundary)) {
            all_.push_back(boundary->getPath());
            for (const std::string& domain : StringUtilities::stringToVector(boundary->getValue("Domain List"), ','))
                ofDomains_[domain].push_back(boundary->getPath());
        }
}

DomainInstances::Axis DomainInstances::readAxis(const ZAQObject& domain, const TurningSides& sides) {
    return readAxisBy(domain, [&]() -> const ZAQObject* {
        const ObjectDB& objects = *ObjectDB::instance();
        if (const auto own = sides.ofDomains_.find(domain.getPath()); own != sides.ofDomains_.end())
            for (const std::string& path : own->second)
                if (const ZAQObject* side = objects.getObjectByPath(path); side && hasAngle(*side))
                    return side;
        return sides.isEmpty() ? nullptr : objects.getObjectByPath(sides.all_.front());
    });
}

bool DomainInstances::turnsCopies(const ZAQObject& domain) {
    return std::max(domain.getIntValue("Number of Data Instances"), domain.getIntValue("Number of Copies")) > 1 &&
           readMove(domain).turns;
}

float DomainInstances::findPeriodicAngle(const ZAQObject& domain) {
    const ZAQObject* side = findPeriodicBoundary(domain);
    return side ? side->getFloatValue("Rotation Angle", "degree") : 0;
}

std::vector<float> DomainInstances::findPitches(const ZAQObject& domain) {
    if (const float own = findPeriodicAngle(domain); own != 0)
        return {own};
    std::vector<float> pitches;
    for (const ZAQObject* boundary : ObjectDB::instance()->getObjectsByType(domain.getParentPath(), "BOUNDARY"))
        if (boundary->getValue("Periodicity Type") == "Rotation") {
            RegionUtilities::calculatePeriodicTransforms(boundary->getPath());
            pitches.push_back(boundary->getFloatValue("Rotation Angle", "degree"));
        }
    return pitches;
}

std::map<std::string, float> DomainInstances::getKnownPeriodicAngles() {
    std::map<std::string, float> angles;
    for (const ZAQObject* boundary : ObjectDB::instance()->getAllObjectsByType("BOUNDARY"))
        if (boundary->getValue("Periodicity Type") == "Rotation" && !boundary->getValue("Rotation Angle").empty())
            if (const float angle = boundary->getFloatValue("Rotation Angle", "degree"); angle != 0)
                for (const std::string& domain :
                     StringUtilities::stringToVector(boundary->getValue("Domain List"), ','))
                    angles.emplace(domain, angle);
    std::map<std::string, float> ofCases;
    for (const auto& [domain, angle] : angles)
        ofCases.emplace(ZAQPath(domain).getParentPath(), angle);
    for (const ZAQObject* domain : ObjectDB::instance()->getAllObjectsByType("DOMAIN"))
        if (const auto known = ofCases.find(domain->getParentPath());
            known != ofCases.end() && domain->getIntValue("Number of Data Instances") > 1)
            angles.emplace(domain->getPath(), known->second);
    return angles;
}

float DomainInstances::findStep(const ZAQObject& settings, int copies) {
    const float fullCircle = 360 / static_cast<float>(std::max(copies, 1));
    const bool isFromFile = settings.getValue("Instance Definition") == "From File";
    const std::string source = isFromFile ? " From File" : "";
    const float passages = settings.getFloatValue("Number of Passages in 360" + source);
    if (isFromFile && passages <= 1) { // a file that doesn't know its machine says 1
        float angle = findStepBetweenSides(settings);
        if (angle == 0 && copies > 1)
            angle = findAngleOfNamedSides(settings);
        return angle != 0 ? angle : fullCircle;
    }
    if (!isFromFile && settings.getBoolValue("Full Circle"))
        return fullCircle;
    if (!isFromFile && settings.getValue("Angle Definition Method") == "Value")
        return settings.getFloatValue("Rotation Angle", "degree");
    return 360 * settings.getFloatValue("Number of Passages in Component" + source) / std::max(passages, 1.0f);
}

std::vector<GeomTransformer> DomainInstances::makeTransformers(const ZAQObject& domain) {
    const int count = domain.getIntValue("Number of Data Instances");
    if (count <= 1)
        return {};
    const Move move = readMove(domain);
    const float step = move.turns ? findStep(domain, std::max(count, domain.getIntValue("Number of Copies"))) : 0;
    constexpr double tolerance = 0.01; // of a step: pitches in files are rounded
    const double places = step == 0 ? 1 : 360 / std::abs(double(step));
    if (move.shift == Triplet() && count > places + tolerance)
        throw data::invalid(
            UserMsg("Domain '%1' has no place for %2 data instances: the angle between them leaves room for "
                    "%3 around its axis.")
                .arg(domain.getName())
                .arg(count)
                .arg(static_cast<int>(places + tolerance)));

    std::vector<GeomTransformer> ways = makeWays(domain, move, step, count - 1);
    const Geometry* const mesh = DataStorage::instance()->getGeometry(domain.getPath());
    if (mesh && liesInMesh(ways[0], *mesh))
        throw data::invalid(
            UserMsg("Domain '%1' has no place for %2 data instances: its mesh lies where the next one would.")
                .arg(domain.getName())
                .arg(count));
    return ways;
}

DomainInstances::DrawnCopies DomainInstances::findDrawnCopies(const ZAQObject& settings, int dataInstances) {
    DrawnCopies drawn{.count = std::max(1, settings.getIntValue("Number of Copies"))};
    const Move move = readMove(settings);
    const float step = move.turns ? findStep(settings, std::max(drawn.count, dataInstances)) : 0;
    drawn.angle = step * static_cast<float>(dataInstances);
    if (dataInstances == 1) {
        drawn.shift = move.shift;
    } else if (move.shift != Triplet()) {
        const Triplet from = move.turns ? readAxis(settings).from : Triplet();
        drawn.shift = makeWays(settings, move, step, dataInstances).back().transformVertex(from) - from;
    } else if (drawn.angle != 0) { // more ones would lie on the first
        drawn.count = std::min(drawn.count, static_cast<int>(std::ceil(360 / std::abs(drawn.angle) - 0.01f)));
    }
    return drawn;
}

} // namespace yol
