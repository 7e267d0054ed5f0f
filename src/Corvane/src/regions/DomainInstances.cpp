/*
 * Turns the instancing parameters of a domain into transforms that carry it to its copies. The
 * parameters, or a period of the domain, first become a Move, the step from one copy to the next,
 * and makeWays chains that step into one transform per copy. The public functions build on this
 * for data instances, for repeats of the flow and for the group of instances that is drawn as one.
 * Angles stay in degrees until makeWays converts them, and a sample of mesh elements tells whether
 * a copy would fall onto the domain itself.
 */
#include "Corvane/src/regions/DomainInstances.h"

#include "Corvane/src/regions/Periods.h"
#include "Corvane/src/regions/RegionUtilities.h"
#include "Corvane/src/store/DataStorage.h"
#include "yol/Error/UserMsg.h"
#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Utilities/ZAQPath.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

namespace {

// Passages that fill the circle meet at its end, however their pitch was rounded.
double getExactStep(float step) {
    // A float step of 360 / 11 gives 11 passages and is replaced by the double 360 / 11. A step of
    // 7 gives 51 passages, whose 7.0588 is too far off, so 7 stays. A step of 0, or one so large
    // that the passages round to 0, comes back unchanged.
    const double passages = step == 0 ? 0 : std::round(360 / double(step));
    const double exact = passages == 0 ? 0 : 360 / passages;
    return std::abs(exact - double(step)) < 1e-5 * std::abs(exact) ? exact : double(step);
}

// How a copy follows on the one before it.
struct Move {
    bool turns;
    float step = 0; // degrees
    Triplet shift{};
    std::optional<Periods::Axis> axis = {}; // none: as the parameters say
};

Move toMove(const Periods::Period& period) {
    return {.turns = period.angle != 0, .step = period.angle, .shift = period.shift, .axis = period.axis};
}

float readStep(const ZAQObject& settings, float fullCircle) {
    if (settings.getValue("Instance Definition") == "From File" || settings.getBoolValue("Full Circle"))
        return fullCircle;
    if (settings.getValue("Angle Definition Method") == "Value")
        return settings.getFloatValue("Rotation Angle", "degree");
    // Two passages in the component out of 60 make 12 degrees. The lower bound of 1 keeps an unset
    // total from dividing by zero.
    return 360 * settings.getFloatValue("Number of Passages in Component") /
           std::max(settings.getFloatValue("Number of Passages in 360"), 1.0f);
}

// Where nothing else tells the step, that many copies make a full circle.
Move readMove(const ZAQObject& settings, int copies) {
    Move move{.turns = settings.getBoolValue("Apply Rotation")};
    // A period that is found replaces the whole move, so a period without an angle also switches
    // the turning off and no step is filled in below.
    if (move.turns && settings.getValue("Instance Definition") == "From File")
        if (const std::optional<Periods::Period> period = Periods::find(settings))
            move = toMove(*period);
    if (move.turns && move.step == 0)
        move.step = readStep(settings, 360 / static_cast<float>(std::max(copies, 1)));
    if (settings.getBoolValue("Apply Translation"))
        move.shift = Periods::readVector(settings, "Translation Vector");
    return move;
}

// To each of that many copies, as they follow on one another.
std::vector<GeomTransformer> makeWays(const ZAQObject& settings, const Move& move, int count) {
    // The axis of a period goes before that of the parameters. A move that only shifts gets the z
    // axis, which passes the check below and has no effect at an angle of 0.
    const auto [from, to] = move.axis    ? *move.axis
                            : move.turns ? Periods::readAxis(settings)
                                         : Periods::Axis{{0, 0, 0}, {0, 0, 1}};
    if (from == to)
        throw data::invalid(
            UserMsg("The rotation axis of domain '%1' is not properly defined.").arg(settings.getName()));
    std::vector<GeomTransformer> ways(static_cast<size_t>(count));
    Triplet shifted = move.shift;
    // Each angle is a multiple of the step, so rounding doesn't add up from copy to copy. The
    // shift can't be multiplied like this, because each further step turns the shifts before it:
    // with a quarter turn from x to y and a shift of (1, 0, 0), the second copy is shifted by (1,
    // 1, 0) and the third by (0, 1, 0).
    for (size_t i = 0; i < ways.size(); ++i) {
        const double angle = getExactStep(move.step) * static_cast<double>(i + 1) * std::numbers::pi / 180;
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
    // About 200 elements are tried however large the mesh is: 1000 elements give a step of 6 and
    // 167 tries.
    const size_t step = mesh.getNumElements() / enough + 1;
    size_t all = 0, within = 0, next = 0; // the number of the next element to try in its set
    std::vector<float> weights;
    for (const ShapeSet* set : mesh.getElementSets()) {
        for (; next < set->size(); next += step, ++all) {
            const Triplet place = way.transformVertex((*set)[next].calcCentroid(mesh.getVertices()));
            within += mesh.findElement(place, weights, {}).isValid();
        }
        // Carries the stride over into the next set: after 0 and 6 in a set of 10, the next set
        // starts at 2. The loop has ended with next at or past the size, so the subtraction can't
        // wrap around.
        next -= set->size();
    }
    return 10 * within > all; // pitches and sides of meshes may be rough
}

} // namespace

bool DomainInstances::turnsCopiesWithoutSides(const ZAQObject& domain) {
    // The 1 given to readMove only affects the size of the step, which isn't used here.
    return std::max(domain.getIntValue("Number of Data Instances"), domain.getIntValue("Number of Copies")) > 1 &&
           !Periods::hasTurningSides(domain) && readMove(domain, 1).turns;
}

std::vector<float> DomainInstances::findPitches(const ZAQObject& domain) {
    if (const float own = Periods::findOwnAngle(domain); own != 0)
        return {own};
    std::vector<float> pitches;
    for (const ZAQObject* boundary : ObjectDB::instance()->getObjectsByType(domain.getParentPath(), "BOUNDARY"))
        if (boundary->getValue("Periodicity Type") == "Rotation") {
            // Has to come before the angle is read, as the angle may not have been worked out yet.
            RegionUtilities::calculatePeriodicTransforms(boundary->getPath());
            pitches.push_back(boundary->getFloatValue("Rotation Angle", "degree"));
        }
    return pitches;
}

std::map<std::string, float> DomainInstances::getKnownPeriodicAngles() {
    // Nothing is calculated here: boundaries whose angle is still empty are passed over. As
    // emplace keeps what is there, the first angle found for a domain stays, also against that of
    // a neighbour further down.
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

std::vector<GeomTransformer> DomainInstances::makeTransformers(const ZAQObject& domain) {
    const int count = domain.getIntValue("Number of Data Instances");
    if (count <= 1)
        return {};
    const Move move = readMove(domain, std::max(count, domain.getIntValue("Number of Copies")));
    constexpr double tolerance = 0.01; // of a step: pitches in files are rounded
    // Steps of 12 degrees leave 30 places. A rounded step of 32.73 gives 10.9991, and only the
    // tolerance lets 11 instances pass. With a shift the copies may go round more than once, so
    // the limit holds only without one.
    const double places = move.step == 0 ? 1 : 360 / std::abs(double(move.step));
    if (move.shift == Triplet() && count > places + tolerance)
        throw data::invalid(
            UserMsg("Domain '%1' has no place for %2 data instances: the angle between them leaves room for "
                    "%3 around its axis.")
                .arg(domain.getName())
                .arg(count)
                .arg(static_cast<int>(places + tolerance)));

    std::vector<GeomTransformer> ways = makeWays(domain, move, count - 1);
    // The check needs the geometry, so it is left out when the storage has none. The count is at
    // least 2 here, so there is a first way to test.
    const Geometry* const mesh = DataStorage::instance()->getGeometry(domain.getPath());
    if (mesh && liesInMesh(ways[0], *mesh))
        throw data::invalid(
            UserMsg("Domain '%1' has no place for %2 data instances: its mesh lies where the next one would.")
                .arg(domain.getName())
                .arg(count));
    return ways;
}

std::vector<GeomTransformer> DomainInstances::findRepeats(const ZAQObject& domain, const Periods::Period& period,
                                                          float reach) {
    constexpr double most = 1000;
    const Geometry* const mesh = DataStorage::instance()->getGeometry(domain.getPath());
    if (!mesh)
        return {};
    // Half a circle to each side is enough for a turn: 40 degrees give 4.5, rounded up to five
    // ways. The limit is applied before the conversion to int, so a tiny pitch can't overflow it.
    const double count = period.angle != 0 ? 180 / std::abs(double(period.angle)) : reach / period.shift.length();
    Move move = toMove(period);
    const auto onwards = makeWays(domain, move, static_cast<int>(std::ceil(std::min(most, count))));
    if (liesInMesh(onwards[0], *mesh))
        return {};
    // With both signs changed, the same construction leads to the other side.
    move.step *= -1;
    move.shift *= -1;
    const auto back = makeWays(domain, move, static_cast<int>(onwards.size()));
    std::vector<GeomTransformer> ways;
    // Taking one way from each side in turn keeps the nearest first: one step on, one step back,
    // two steps on, and so forth.
    for (size_t i = 0; i < onwards.size(); ++i)
        ways.insert(ways.end(), {onwards[i], back[i]});
    return ways;
}

DomainInstances::DrawnCopies DomainInstances::findDrawnCopies(const ZAQObject& settings, int dataInstances) {
    DrawnCopies drawn{.count = std::max(1, settings.getIntValue("Number of Copies"))};
    // dataInstances must be at least 1, the domain itself included. Twelve copies on a full circle
    // with three data instances have a step of 30 degrees, so a drawn group spans 90 and the count
    // is cut to four below.
    const Move move = readMove(settings, std::max(drawn.count, dataInstances));
    drawn.angle = move.step * static_cast<float>(dataInstances);
    if (dataInstances == 1) {
        drawn.shift = move.shift;
    } else if (move.shift != Triplet()) {
        const Triplet from = move.turns ? Periods::readAxis(settings).from : Triplet();
        // A turn leaves the points of its axis in place, so the distance such a point moves along
        // the last way is the shift of the whole group.
        drawn.shift = makeWays(settings, move, dataInstances).back().transformVertex(from) - from;
    } else if (drawn.angle != 0) { // more ones would lie on the first
        // The small deduction keeps a quotient just above a whole number, such as 10.00003, from
        // being rounded up to one copy more.
        drawn.count = std::min(drawn.count, static_cast<int>(std::ceil(360 / std::abs(drawn.angle) - 0.01f)));
    }
    return drawn;
}

} // namespace yol
