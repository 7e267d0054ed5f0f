/*
 * Turns a model into the text of its physics: nested objects with parameters, as a list of lines.
 * Both public functions fill a TextWriter of their own, which keeps the depth of nesting and cuts
 * long lines, and hand out its lines at the end. A zone's object picks its boundaries and
 * subdomains from the model's lists by comparing zone names; the interfaces follow after all
 * zones. An object that is begun must also be ended, or what comes after it is nested wrongly.
 */
#include "io/samples/PhysicsText.h"

#include "yol/Utilities/StringUtilities.h"

namespace resultswriter {

using yol::StringUtilities;

namespace {

// Counts the indentation, and the backslash of a continued line too.
constexpr size_t longestLine = 78;

// Writes nested objects; what doesn't fit on a line goes on behind a backslash.
class TextWriter {
  public:
    void begin(const std::string& object) {
        line(object);
        depth_ += 2;
    }
    // Steps back before it writes, so that END lines up with the line that opened the object.
    // depth_ is unsigned, so an end without a begin would wrap round to a huge indentation.
    void end() {
        depth_ -= 2;
        line("END");
    }
    void parameter(const std::string& name, const std::string& value) { line(name + " = " + value); }

    // Cuts a long text into pieces of 77 characters and a backslash. 200 characters, indentation
    // included, give two full lines and one of 46; exactly 78 still fit on one line. Only the
    // first piece is indented, since spaces before the others would end up inside the joined text.
    void line(std::string text) {
        text.insert(0, depth_, ' ');
        while (text.size() > longestLine) {
            lines_.emplace_back(text, 0, longestLine - 1) += '\\';
            text.erase(0, longestLine - 1);
        }
        lines_.push_back(text);
    }

    // Moves the lines out, so it has to be the last call.
    std::vector<std::string> take() { return std::move(lines_); }

  private:
    std::vector<std::string> lines_;
    size_t depth_ = 0;
};

void writeZone(TextWriter& text, const Model& model, const Zone& zone) {
    std::vector<std::string> volumes;
    for (const Volume& volume : zone.volumes)
        volumes.push_back(volume.name);
    text.begin("DOMAIN: " + zone.name);
    text.parameter("Domain Type", zone.type);
    text.parameter("Location", StringUtilities::vectorToString(volumes, ','));
    // A boundary whose zone name matches no zone doesn't appear in the text at all.
    for (const Boundary& boundary : model.boundaries) {
        if (boundary.zone != zone.name)
            continue;
        text.begin("BOUNDARY: " + boundary.name);
        text.parameter("Boundary Type", boundary.type);
        text.parameter("Location", StringUtilities::vectorToString(boundary.surfaces, ','));
        text.end();
    }
    for (const Subdomain& subdomain : model.subdomains) {
        if (subdomain.zone != zone.name)
            continue;
        text.begin("SUBDOMAIN: " + subdomain.name);
        text.parameter("Location", StringUtilities::vectorToString(subdomain.volumes, ','));
        text.end();
    }
    text.end();
}

std::string lengths(const Position& position, const std::string& units) {
    return StringUtilities::numbersToString(position, ",", units);
}

void writeInterface(TextWriter& text, const Interface& interface, const std::string& units) {
    // Indexed by Interface::Kind, so the order must follow that enum: rotational is 2 and gives
    // the third name.
    constexpr const char* models[] = {"General", "Translational Periodicity", "Rotational Periodicity"};
    text.begin("DOMAIN INTERFACE: " + interface.name);
    text.parameter("Boundary List1", interface.side1);
    text.parameter("Boundary List2", interface.side2);
    text.parameter("Interface Type", "Fluid Fluid");
    text.begin("INTERFACE MODELS:");
    text.parameter("Option", models[static_cast<int>(interface.kind)]);
    if (interface.kind == Interface::Kind::rotational) {
        text.begin("AXIS DEFINITION:");
        text.parameter("Rotation Axis From", lengths(interface.axis[0], units));
        text.parameter("Rotation Axis To", lengths(interface.axis[1], units));
        text.end();
    }
    text.end();
    text.begin("MESH CONNECTION:");
    text.parameter("Option", interface.isMatched ? "Direct" : "GGI");
    text.end();
    text.end();
}

} // namespace

std::vector<std::string> physicsText(const Model& model) {
    TextWriter text;
    if (!model.expressions.empty()) {
        text.begin("LIBRARY:");
        text.begin("WYL:");
        text.begin("EXPRESSIONS:");
        for (const auto& [name, definition] : model.expressions)
            text.parameter(name, definition);
        text.end();
        text.end();
        text.end();
    }
    text.begin("FLOW: Main");
    text.begin("SOLUTION UNITS:");
    text.parameter("Length Units", "[" + model.lengthUnits + "]");
    text.end();
    for (const Zone& zone : model.zones)
        writeZone(text, model, zone);
    for (const Interface& interface : model.interfaces)
        writeInterface(text, interface, model.lengthUnits);
    text.end();
    return text.take();
}

// An assembly "Rotor" becomes the object "Rotor Region", whose list holds "Rotor". Without
// assemblies the map is still written, with nothing in it.
std::vector<std::string> regionMapText(const Model& model) {
    TextWriter text;
    text.begin("REGION MAP: Primary Map");
    for (const Assembly& assembly : model.assemblies) {
        text.begin("REGION: " + assembly.name + " Region"); // assemblies are defined already, by their numbers
        text.parameter("Combination", "Alias");
        text.parameter("Region List", assembly.name);
        text.end();
    }
    text.end();
    return text.take();
}

} // namespace resultswriter
