/*
 * Turns the physics lines of a definition file into a ZoneMap, and can put new boundary locations
 * back into such lines. Control runs inwards from readPhysics through readCommands, which parses
 * the text, to readObjects, which walks the parsed tree. Domains, subdomains and boundaries are
 * gathered first, because the interfaces read after them hold pointers to those boundaries.
 * Coordinate frames serve the interfaces alone: they turn a named rotation axis into two points of
 * the base frame. A problem found deep down is raised as a Failure, which the two outer layers
 * replace by wider messages. updateLocations works on its own and parses the lines again.
 */
#include "gtm_common/export/ZaqObject.h"
#include "gtm_common/export/ZoneMap.h"
#include "gtm_common/support/Errors.h"
#include "gtm_common/units/Units.h"
#include "yol/Utilities/StringUtilities.h"
#include "zaqparser/ZaqParser.h"

namespace gtm {

namespace {

using yol::StringUtilities;

template <class... Args>
[[noreturn]] void refuse(const char* text, const Args&... arguments) {
    // The message is framed by line breaks here, so the texts passed in carry none at their ends.
    fail(GTM_U_INVALID_ZAQ, "PGT_checkError", "\n%s\n", format(text, arguments...));
}

std::string required(const ZaqObject& object, const char* parameter) {
    const std::optional<std::string> value = object.value(parameter);
    if (!value)
        refuse("pgtGetString: unable to retrieve information for %s in %s", parameter, object.path());
    return *value;
}

// "1 [mm], 0 [mm], 2 [m]", in metres.
std::optional<Point> parseVector(const std::string& text) {
    // There must be exactly three items, and each has its own units: the text above gives 0.001, 0
    // and 2. One item that is no number, or whose units have no conversion to metres, voids the
    // whole vector.
    const Names items = StringUtilities::stringToVector(text, ',');
    if (items.size() != 3)
        return {};
    Point point{};
    for (int i = 0; i < 3; ++i) {
        std::string units;
        const bool isNumber = StringUtilities::valueAsFloat(items[i], point[i], units);
        const std::optional<double> factor = Units::findConversionFactor(units, "m");
        if (!isNumber || !factor)
            return {};
        point[i] *= *factor;
    }
    return point;
}

// The coordinate frames of the library, each defined within another one or the base frame.
class CoordFrames {
  public:
    explicit CoordFrames(const ZaqObject& root)
        : frames_(root.child("LIBRARY").child("COORDINATE FRAME DEFINITIONS").children("COORDINATE FRAME")) {}

    // The origin of a frame and the point 1 along one of its axes, in the base frame.
    std::array<Point, 2> axisOf(const std::string& name, int axis) const {
        // Both points start in the frame's own coordinates: the origin, and 1 on the chosen axis,
        // which counts from 0. Each pass of the loop takes them one frame further out, until a
        // frame refers to the base frame. For the base frame itself the loop does not run.
        std::array<Point, 2> points{};
        points[1][axis] = 1;
        const ZaqObject* frame = name == base ? nullptr : &find(name);
        // This applies just to the frame that was named, since toReference yields plain x, y and z
        // for the frames further out. The first axis gives (1, 0, 0) and the third (0, 0, 1). The
        // second has radius 0, so both points coincide, and readPeriodicity refuses such an axis
        // for a rotation.
        if (frame && !isCartesian(*frame)) // radius, angle and height
            points[1] = {points[1][0] * std::cos(points[1][1]), points[1][0] * std::sin(points[1][1]), points[1][2]};
        for (size_t depth = 0; frame; ++depth) {
            // A chain without a loop passes through each frame at most once. With 3 frames, a
            // fourth step means that they refer to each other in a circle, which would otherwise
            // go on for ever.
            if (depth == frames_.size())
                refuse("Coordinate frame refers to a bad coordinate frame.");
            std::ranges::transform(points, points.begin(), toReference(*frame));
            const std::string reference = frame->value("Reference Coord Frame").value_or(base);
            frame = reference == base ? nullptr : &find(reference);
        }
        return points;
    }

  private:
    static constexpr const char* base = "Coord 0";

    const ZaqObject& find(const std::string& name) const {
        const auto found = std::ranges::find(frames_, name, &ZaqObject::name);
        if (found == frames_.end())
            refuse("Unable to identify the requested coordinate frame.\n\n%s", name);
        return *found;
    }

    static bool hasPointAndNormal(const ZaqObject& frame) { return frame.value("Option") == "Point and Normal"; }
    // A frame given by a point and a normal counts as not Cartesian, whatever its type says, and
    // so does one without a type.
    static bool isCartesian(const ZaqObject& frame) {
        return !hasPointAndNormal(frame) && frame.value("Coord Frame Type") == "Cartesian";
    }

    // Builds the transform from a frame's coordinates to those of its reference frame. The unit
    // axes become the columns of the matrix and the origin becomes the shift.
    static AffineTransform toReference(const ZaqObject& frame) {
        const auto point = [&](const char* withNormal, const char* otherwise) {
            const auto parsed =
                parseVector(frame.value(hasPointAndNormal(frame) ? withNormal : otherwise).value_or(""));
            if (!parsed)
                refuse("Problem parsing the ZAQ that defines a coordinate frame.\n\n%s", frame.name());
            return *parsed;
        };
        const Point origin = point("Origin", "Origin Point");
        // With the origin at 0, the point on axis 3 at (0, 0, 1) and the plane point at (1, 0, 0),
        // second is z × x = y and the first axis is y × z = x. The plane point need not be square
        // to axis 3, because the cross products make the axes so.
        const Point third = point("Point on Axis 3", "Axis 3 Point") - origin;
        const Point second = cross(third, point("Point on Plane 13", "Plane 13 Point") - origin);
        const Point axes[] = {cross(second, third), second, third};
        AffineTransform transform{.shift = origin};
        for (int column = 0; column < 3; ++column) {
            // This also catches a plane point that lies on axis 3, where the cross product
            // vanishes. isnormal turns down infinities and NaN as well, so the division below has
            // a usable length.
            if (!std::isnormal(length(axes[column])))
                refuse("One or more of the coordinate frame axes has zero length.\n\n%s", frame.name());
            for (int row = 0; row < 3; ++row)
                transform.rows[row][column] = axes[column][row] / length(axes[column]);
        }
        return transform;
    }

    // The order matters when two frames share a name, as find takes the first. The size also
    // bounds the chain in axisOf.
    std::vector<ZaqObject> frames_;
};

// An axis comes either as a frame with an axis number or as two points. "Coord 0.3" gives the
// origin and (0, 0, 1). If neither form is there the result is empty, and the caller decides
// whether that matters.
std::optional<std::array<Point, 2>> readAxis(const ZaqObject& definition, const CoordFrames& frames) {
    if (const std::optional<std::string> axis = definition.value("Rotation Axis")) {
        // The last dot is the one that counts, so a frame's name may have dots of its own.
        const size_t dot = axis->rfind('.');
        int number = 0;
        if (dot == 0 || dot == std::string::npos || !StringUtilities::toNumber(axis->substr(dot + 1), number) ||
            number < 1 || number > 3)
            refuse("The \"Rotation Axis\", \"%s\", was not recognised.", *axis);
        return frames.axisOf(axis->substr(0, dot), number - 1);
    }
    constexpr const char* ends[] = {"Rotation Axis From", "Rotation Axis To"};
    if (!definition.value(ends[0]) && !definition.value(ends[1]))
        return {};
    std::array<Point, 2> points{};
    for (int end = 0; end < 2; ++end) {
        const std::optional<std::string> text = definition.value(ends[end]);
        // At least one end is known to be set here, so when this one is missing the message can
        // name the other as present.
        if (!text)
            refuse("\"%s\" was set but \"%s\" was not.", ends[1 - end], ends[end]);
        const std::optional<Point> point = parseVector(*text);
        if (!point)
            refuse("Problem parsing \"%s\", \"%s\".", ends[end], *text);
        points[end] = *point;
    }
    return points;
}

// Its two sides lie where they meet.
bool isGeneral(const std::string& option) {
    return option == "General" || option == "General Connection";
}

// The axis is read before the option is looked at, so a malformed axis is refused even for an
// interface that does not rotate.
Periodicity readPeriodicity(const ZaqObject& interface, const CoordFrames& frames) {
    const ZaqObject models = interface.child("INTERFACE MODELS");
    const std::optional<std::array<Point, 2>> axis = readAxis(models.child("AXIS DEFINITION"), frames);
    const std::string option = models.value("Option").value_or("Translational Periodicity");
    // Without an "Interface Type" there is no periodicity. The warning is kept for an option that
    // was really written and asks for more than a general connection, as the default above must
    // not set it off.
    if (!interface.value("Interface Type")) {
        if (models.value("Option") && !isGeneral(option))
            publish(GTM_W_INVALID_INPUT_IGNORED, "pgtInterfacePeriodicity",
                    "The interface \"%s\" has no \"Interface Type\", so its\n\"%s\" is ignored.\n", interface.name(),
                    option);
        return {};
    }
    if (option == "Translational Periodicity")
        return {Periodicity::translation};
    if (option == "Rotational Periodicity") {
        if (!axis)
            refuse(
                "The interface \"%s\" has a \"Rotational Periodicity\" without an axis.\nIts \"AXIS DEFINITION\" needs "
                "a \"Rotation Axis\", or \"Rotation Axis From\" and\n\"Rotation Axis To\".",
                interface.name());
        if (!std::isnormal(length((*axis)[1] - (*axis)[0])))
            refuse("The rotation axis of the interface \"%s\" has no length: both its points are the same.",
                   interface.name());
        return {Periodicity::rotation, *axis};
    }
    if (!isGeneral(option))
        refuse("The \"Periodic Type\" of the interface, \"%s\", was not recognised.", option);
    return {};
}

DomainInterface readInterface(const ZaqObject& object, const ZoneMap& map, const CoordFrames& frames) {
    const std::string connection = object.child("MESH CONNECTION").value("Option").value_or("Automatic");
    if (connection != "Direct" && connection != "Automatic" && connection != "GGI")
        fail(GTM_U_INVALID_ZAQ, "gtmZoneMap_buildUsingPGT",
             "An unrecognised \"Connection Type\" has been detected for\nDOMAIN INTERFACE: %s.\n", object.name());
    // "Automatic" and "GGI" come out alike here, since just "Direct" sets the flag.
    DomainInterface interface { object.name(), connection == "Direct", readPeriodicity(object, frames) };
    for (int side = 0; side < 2; ++side)
        for (const std::string& name :
             parseLocation(required(object, side == 0 ? "Boundary List1" : "Boundary List2"))) {
            const auto boundary = std::ranges::find(map.boundaries, name, &Patch::name);
            if (boundary == map.boundaries.end())
                refuse("Boundary %s for interface %s could not be found", name, object.name());
            // A boundary listed twice on one side is taken once. The pointers go into
            // map.boundaries, so its elements must stay where they are for as long as the
            // interface is used.
            if (std::ranges::count(interface.boundaries[side], &*boundary) == 0)
                interface.boundaries[side].push_back(&*boundary);
        }
    return interface;
}

std::string readLengthUnits(const ZaqObject& flow) {
    std::string units = flow.child("SOLUTION UNITS").value("Length Units").value_or("");
    // "[m]" becomes "m". If nothing but brackets and blanks is there, the search gives npos and
    // npos + 1 wraps to 0, so the second erase empties the text. Empty units pass unchecked and
    // mean that none were given.
    units.erase(0, units.find_first_not_of("[ \t"));
    units.erase(units.find_last_not_of("] \t") + 1);
    if (!units.empty() && !Units::isValidUnit(units))
        fail(GTM_U_INVALID_ZAQ, "gtmZoneMap_buildUsingPGT", "The solver units \"[%s]\" are not valid.\n", units);
    return units;
}

ZoneMap readObjects(const ZaqObject& root) {
    // The objects may stand inside a FLOW or directly at the top. The frames below are looked up
    // from the root in either case.
    const ZaqObject flow = root.child("FLOW") ? root.child("FLOW") : root;
    ZoneMap map;
    for (const ZaqObject& object : flow.children("DOMAIN")) {
        const std::string type = object.value("Domain Type").value_or("Fluid");
        // Subdomains and boundaries keep the address of this domain while more are added, so the
        // container must not move its elements as it grows.
        const Domain& domain = map.domains.emplace_back(
            Domain{object.name(), required(object, "Location"), type == "Fluid" || type == "Porous"});
        for (const ZaqObject& subdomain : object.children("SUBDOMAIN"))
            map.subdomains.push_back({subdomain.name(), required(subdomain, "Location"), &domain});
        for (const ZaqObject& boundary : object.children("BOUNDARY"))
            map.boundaries.push_back({boundary.name(), required(boundary, "Location"), &domain});
    }
    const CoordFrames frames(root);
    // An interface may join boundaries of different domains, so this waits until the loop over the
    // domains is done.
    for (const ZaqObject& object : flow.children("DOMAIN INTERFACE"))
        map.interfaces.push_back(readInterface(object, map, frames));
    map.solutionUnits = readLengthUnits(flow);
    return map;
}

ZoneMap readCommands(const Names& commands) {
    if (commands.empty())
        fail(GTM_U_INVALID_ZAQ, "gtmZoneMap_buildUsingPGT",
             "The definition file does not contain any physics ZAQ. This\nshould appear in the data set [G/COMMANDS, "
             "EVERY].\n");
    if (commands.size() == 1 && isBlank(commands[0]))
        fail(GTM_U_INVALID_ZAQ, "gtmZoneMap_buildUsingPGT",
             "The definition file does not contain any physics ZAQ. The\ndata set [G/COMMANDS, EVERY] contains a blank "
             "string.\n");
    try {
        // The handle owns the tree that the ZaqObjects point into, so it has to outlive
        // readObjects.
        const auto text = zaqapilt::zaqNewHandle();
        if (const zaqapilt::Error error = zaqapilt::loadZAQData(*text, commands))
            refuse("pgtLoadZAQ: error from ZAQ API: %s", *error);
        return readObjects(ZaqObject(text->root.get()));
    } catch (const Failure&) {
        // Takes the place of the particular refusals raised while the tree was read. The two
        // checks above lie outside the try and go straight to readPhysics.
        fail(GTM_U_INVALID_ZAQ, "gtmZoneMap_buildUsingPGT", "There was a problem reading the physics ZAQ.\n");
    }
}

} // namespace

ZoneMap readPhysics(const Names& commands, const std::string& fileName) {
    try {
        return readCommands(commands);
    } catch (const Failure&) {
        fail(GTM_U_INVALID_ZAQ, "DefWriter_new",
             "There was a problem reading the generic physics ZAQ from\nthe file \"%s\". This could be because:\n\n"
             "  o The file does not exist or is not readable.\n"
             "  o It does not contain the required data set,\n    [\"G/COMMANDS\", \"EVERY\", 0].\n"
             "  o The data set contains invalid ZAQ.\n\n",
             fileName);
    }
}

// Gives the lines back with the "Location" of each listed boundary replaced. Lines of other
// statements pass through unchanged.
Names updateLocations(const Names& commands, const std::list<Patch>& boundaries) {
    const auto text = zaqapilt::zaqNewHandle();
    Names lines;
    size_t begin = 0; // of a statement, which may go on for several lines
    for (const std::string& line : commands) {
        lines.push_back(line);
        zaqapilt::parseZAQLineH(*text, line, 0);
        // Nothing is decided until the statement is complete. Its lines are already in the result,
        // from begin onwards.
        if (!text->pending.empty())
            continue;
        const std::string parameter = StringUtilities::splitString(lines[begin], '=').first;
        const zaqapilt::zaqNode* const object = zaqapilt::findNode(*text, zaqapilt::getCurrentPath(*text));
        // The path after parsing tells which object the statement belongs to. The domain's name is
        // compared too, so that boundaries of one name in two domains are told apart.
        if (StringUtilities::trimmed(parameter) == "Location" && object && object->type == "BOUNDARY")
            for (const Patch& boundary : boundaries)
                if (boundary.name == object->name && boundary.domain->name == object->parent->name) {
                    lines.resize(begin);
                    lines.push_back(parameter + "= " + boundary.location);
                    break;
                }
        begin = lines.size();
    }
    return lines;
}

} // namespace gtm
