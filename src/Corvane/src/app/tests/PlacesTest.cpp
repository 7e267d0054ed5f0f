// Every kind of location, wherever the window offers it: it gives a result, or the user is told why not.
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/ViewerInterface.h"

#include <numbers>

namespace yol {

namespace {

// Runs the engine inside the test instead of as a program. Complaints can reach a test in two
// ways, as a thrown Error or through the lists of errors and warnings, and the two methods here
// bring them together in one text.
class Places : public EngineFixture {
  protected:
    // Empties both lists, so each call gives only what came since the last one: errors first, then
    // warnings, one to a line, and an empty text if there were none.
    std::string takeMessages() {
        Names all = std::exchange(errors, {});
        std::ranges::copy(std::exchange(warnings, {}), std::back_inserter(all));
        return StringUtilities::vectorToString(all, '\n');
    }

    // What the user is told; semicolons stand for line ends.
    std::string tell(const std::string& text) {
        // "PLANE:Cut;Z = 5 [mm]" is run as two lines followed by END. The text therefore has to
        // leave its outermost block open, while blocks inside it need an END of their own. A
        // thrown message comes first in the answer, before the collected ones.
        std::string said;
        try {
            run(StringUtilities::replaceSubstring(text, ";", "\n") + "\nEND\n");
        } catch (const Error& error) {
            said = error.getMessage();
        }
        return said + takeMessages();
    }
};

// One that takes a location: what its list offers (categories and types), and the object that it makes on @.
struct Place {
    const char* label;
    Names offered;
    std::string object;
};

// Ends in an open assignment, to which each entry below adds its sampling method. Both texts must
// stay above the table, as objects of one file are initialized in the order of their definitions.
const std::string sampled = ";Location List = @;Number of Samples = 30;Locator Sampling Method = ";
const std::string boundaries =
    ";Option = Boundary Intersection;Boundary List = Rotor Hub, Stator Hub, Tube Casing;Location = @";

// Each object is called New, the name that the test looks up, expects in messages and deletes. The
// limit of the iso clips, -100 m, lies far below everything in the results, so it cuts nothing
// away.
const Place places[] = {
    {"evenly spaced points", {"line", "surface", "volume"}, "POINT CLOUD:New" + sampled + "Equally Spaced"},
    {"random points", {"line", "surface", "volume"}, "POINT CLOUD:New" + sampled + "Random"},
    {"points at vertices", {"line", "surface", "volume"}, "POINT CLOUD:New" + sampled + "Vertex"},
    {"points on a grid", {"surface", "volume"}, "POINT CLOUD:New" + sampled + "Rectangular Grid"},
    {"points on faces", {"surface", "volume"}, "POINT CLOUD:New" + sampled + "Face Center"},
    {"vectors", {"has-variable", "DOMAIN"}, "VECTOR:New" + sampled + "Equally Spaced"},
    {"streamlines", {"has-variable", "DOMAIN"}, "STREAMLINE:New" + sampled + "Equally Spaced"},
    {"lines on surfaces", {"surface"}, "STREAMLINE:New;Location List = @;Streamline Type = Surface Streamline"},
    {"lines from points on surfaces",
     {"point"},
     "STREAMLINE:New;Location List = Stator Inlet;Streamline Type = Surface Streamline;Seed Point Type = Locations"
     ";Seed Location List = @"},
    {"contours", {"surface"}, "CONTOUR:New;Location List = @;Colour Variable = Pressure"},
    {"iso clips",
     {"line", "surface", "volume"},
     "ISO CLIP:New;Location List = @;ISO CLIP LIMITER:A;Variable = X;Value = -100 [m];END"},
    {"surface groups", {"surface"}, "SURFACE GROUP:New;Location List = @"},
    {"highest points",
     {"line", "surface", "volume"},
     "POINT:New;Option = Variable Maximum;Location = @;Variable = Pressure"},
    {"volumes", {"edge-based"}, "VOLUME:New;Option = From Surface;Location List = @"},
    {"lines on boundaries", {"mesh-density"}, "POLYLINE:New" + boundaries},
    {"parts of boundaries", {"edge-based"}, "USER SURFACE:New" + boundaries},
    {"moved surfaces",
     {"surface"},
     "USER SURFACE:New;Option = Transformed Surface;Surface Name = @;Apply Scale = On;Scale Factor = 0.9"},
    {"offset surfaces",
     {"surface"},
     "USER SURFACE:New;Option = Offset From Surface;Surface Name = @;Offset Distance = -0.1 [mm]"},
    {"turned lines", {"line"}, "SURFACE OF REVOLUTION:New;Option = From Line;Location List = @"},
};

// One of each type that a user can make, in a machine and beside it.
const char* const locations[] = {
    "PLANE:Plane 1;Option = XY Plane;Z = 5 [mm]",
    "PLANE:Sampled Plane;Option = XY Plane;Z = 5 [mm];Plane Type = Sample;Plane Bound = Rectangular",
    "ISOSURFACE:Isosurface 1;Variable = Z;Value = 6 [mm]",
    "ISO CLIP:Iso Clip 1;Location List = Plane 1",
    "LINE:Line 1;Point 1 = 1 [mm], 1 [mm], 1 [mm];Point 2 = 99 [mm], 1 [mm], 1 [mm]",
    "POLYLINE:Polyline 1;Option = Boundary Intersection;Boundary List = Tube Casing;Location = Plane 1",
    "POINT:Point 1;Point = 50 [mm], 5 [mm], 5 [mm]",
    "POINT CLOUD:Point Cloud 1;Location List = Plane 1",
    "VOLUME:Volume 1;Option = Isovolume;Variable = Z;Value 1 = 5 [mm]",
    "SURFACE GROUP:Surface Group 1;Location List = Plane 1, Inlet",
    ("SURFACE OF REVOLUTION:Turned 1;Rotation Axis Type = Rotation Axis;Rotation Axis From = 0 [mm], 10 [mm], 10 [mm]"
     ";Rotation Axis To = 1 [mm], 10 [mm], 10 [mm];Meridional Point 1 = 10 [mm], 5 [mm];Meridional Point 2 = 90 [mm], "
     "5 [mm]"),
    "USER SURFACE:User Surface 1;Option = Transformed Surface;Surface Name = Plane 1",
    "STREAMLINE:Streamline 1;Location List = Stator Inlet",
    "TURBO SURFACE:Span",
    "TURBO SURFACE:Across;Option = Constant Streamwise Location;Streamwise Location = 1.5",
    "TURBO SURFACE:Half Plane;Option = Constant Theta;Theta = 10 [degree]",
    ("TURBO SURFACE:Cone 1;Option = Cone;Point Coord System = Cylindrical;Point 1 = 0.5 [m], 1 [m];Point 2 = 0.6 [m], "
     "2 "
     "[m]"),
    "TURBO LINE:Turbo Line 1",
};

} // namespace

TEST_F(Places, GiveAResultOrSayWhyNot) {
    load("annulus.res", resultswriter::writeAnnulus, "", 200);
    // Comes before the locations are made, since the turbo surfaces and the turbo line among them
    // need it.
    run("> turbo init\n");
    load("exchanger.res", resultswriter::writeExchanger, ", multifile=append", 200);
    // Made in the order of the list, because later ones build on Plane 1. None may cause a
    // message, or it would be mixed up with those of the places.
    for (const char* location : locations)
        EXPECT_EQ(tell(location), "") << location;
    // Tries every place on every location that its list offers, of both cases, including
    // boundaries and domains as well as those made above.
    for (const Place& place : places)
        for (const ZAQObject* location : ObjectDB::instance()->getAllObjectsByCategory("geometry")) {
            const auto isOffered = [&](const std::string& kind) {
                return location->isA(kind) || location->getType() == kind;
            };
            // Passes over internal objects and those of a kind that this list does not offer.
            if (location->getType().starts_with("INTERNAL ") || std::ranges::none_of(place.offered, isOffered))
                continue;
            // The full path, as both cases can have a location of the same name.
            const std::string path = location->getPath();
            const std::string said = tell(StringUtilities::replaceSubstring(place.object, "@", path));
            int points = 0;
            for (const Geometry* part : GeometricZAQObject::find("New")->getGeometry())
                points += part->getNumVertices();
            // Two messages that begin with New although it has points; they must not count as a
            // refusal.
            const bool isThere = said.starts_with("New has no values") || // smaller than a hub
                                 said.starts_with("New: all lines end where they start");
            // Exactly one of the two must hold: there are points, or there is a reason. Points
            // without complaint give true against false and pass, and so does a refusal without
            // points. Nothing at all without a word fails, and so do points together with a
            // refusal. A message that mentions Velocity counts as a reason as well.
            EXPECT_NE(points > 0, (said.starts_with("New") && !isThere) || said.find("Velocity") != std::string::npos)
                << place.label << " on " << path << ": " << points << " points. " << said;
            // Makes room for the next New, which would otherwise take over settings of this one.
            run("> delete New\n");
        }
}

// Each case has a velocity of its own, and the second knows no "Inlet Speed".
TEST_F(Places, AreUndefinedWhereACaseLacksTheVariable) {
    run("VIEW: View 1\nEND\nVIEWPORT MANAGER:\n  Viewport 1 View = View 1\nEND\n");
    load("duct.res", resultswriter::writeDuct);
    load("exchanger.res", resultswriter::writeExchanger, ", multifile=append", 200);
    // The order counts: the plane is made first and coloured by Speed only once that variable
    // exists. Each definition must pass without a message, although Speed has no value in the
    // exchanger.
    for (const char* object :
         {"PLANE:Cut;Option = XY Plane;Z = 5 [mm]", "USER SCALAR VARIABLE:Speed;Expression = Velocity / Inlet Speed",
          "USER SCALAR VARIABLE:Water Speed;Expression = 2 * Water.Velocity u",
          "PLANE:Cut;Colour Mode = Variable;Colour Variable = Speed",
          "CONTOUR:Bands;Location List = Cut;Colour Variable = Speed",
          "ISO CLIP:Clip;Location List = Cut;ISO CLIP LIMITER:A;Variable = Speed;Value = 0.5;END",
          ("VOLUME:Fast;Option = Isovolume;Variable = Speed;Isovolume Intersection Mode = Above "
           "Value;Value 1 = 0.5"),
          "POINT:Highest;Option = Variable Maximum;Location = Cut;Variable = Speed",
          "VECTOR:Arrows;Location List = Cut;Variable = Water.Velocity", "VOLUME RENDERING:Cloud;Variable = Speed"})
        EXPECT_EQ(tell(object), "") << object;
    // In the duct the velocity equals the inlet speed, so Speed is 1 throughout. It is above the
    // limit of 0.5 everywhere, and clip and volume keep all of the duct: 2 m * 1 m of the plane
    // and 2 cubic metres.
    EXPECT_NEAR(evaluate("areaAve(Speed)@CASE:duct.Cut"), 1, 1e-5);
    EXPECT_NEAR(evaluate("areaAve(Water Speed)@CASE:exchanger.Cut"), 2, 1e-5);
    EXPECT_NEAR(evaluate("area()@CASE:duct.Clip"), 2, 1e-5);
    EXPECT_NEAR(evaluate("volume()@CASE:duct.Fast"), 2, 1e-5);
    EXPECT_EQ(evaluate("count()@CASE:duct.Highest"), 1);
    EXPECT_EQ(takeMessages(), "");
    run("> show Bands, view=View 1\n");
    std::set<std::string> shown; // the other case in the colour of undefined values
    for (const ViewerObjectInfo& drawn : ViewerInterface::instance()->getObjects("/CONTOUR:Bands"))
        shown.insert(drawn.geometryPath);
    // Every domain of the plane has to be drawn, those without a value too. The set counts a
    // geometry once even if several objects draw it.
    EXPECT_EQ(shown.size(), GeometricZAQObject::find("Cut")->getDomainList().size());
    // Being undefined in one case is accepted in silence, but this variable has to be reported.
    EXPECT_NE(tell("ISO CLIP:Clip;ISO CLIP LIMITER:A;Variable = Steel.Velocity;END"), "");
}

TEST_F(Places, OfAMachineCutItsBoundaries) {
    load("annulus.res", resultswriter::writeAnnulus, "", 2000); // 30 degrees of two rings, 1 m long, from 1 to 2 m
    run("> turbo init\n");
    // The 30 degrees as an angle, which is also the length of the arc at the hub, radius 1 m:
    // about 0.524 m. At the shroud, radius 2 m, it is twice that.
    const double arc = std::numbers::pi / 6;
    // Each row has a turbo surface, the boundaries to be cut, what cuts them, and the expected
    // length in metres. The last two rows cut with another boundary, so Cut is made there but not
    // used.
    const std::tuple<const char*, const char*, const char*, double> lines[] = {
        {"Span = 0.5", "Rotor Blade", "Cut", 1}, // both sides of half a metre
        {"Option = Constant Streamwise Location;Streamwise Location = 1.5", "Stator Hub, Rotor Hub", "Cut", arc},
        {"Option = Constant Theta;Theta = 10 [degree]", "Stator Hub, Rotor Hub", "Cut", 2},
        {"Option = Constant Theta;Theta = 10 [degree];Surface Bound = Rectangular;Streamwise Min = 0.5",
         "Stator Hub, Rotor Hub", "Cut", 0.5},
        {"Option = Cone;Point Coord System = Cylindrical;Point 1 = 0.5 [m], 1 [m];Point 2 = 0.5 [m], 2 [m]",
         "Rotor Shroud", "Cut", 2 * arc},
        {"Span = 0.5", "Stator Hub", "Stator Inlet", arc}, // two boundaries that meet in an edge
        {"Span = 0.5", "Stator Hub", "Rotor Hub", arc},    // the same in two domains
    };
    for (const auto& [surface, onto, cutter, length] : lines) {
        EXPECT_EQ(tell("TURBO SURFACE:Cut;" + std::string(surface)), "");
        EXPECT_EQ(tell("POLYLINE:Line;Option = Boundary Intersection;Boundary List = " + std::string(onto) +
                       ";Location = " + cutter),
                  "");
        // One percent is allowed because the mesh replaces the arcs by straight pieces, which are
        // a little shorter.
        EXPECT_NEAR(evaluate("length()@Line"), length, 0.01 * length) << surface << " on " << onto;
        // Both names are used again by the next row.
        run("> delete Line\n> delete Cut\n");
    }
    tell("TURBO SURFACE:Cut;Option = Constant Streamwise Location;Streamwise Location = 1.5");
    tell("VOLUME:Behind;Option = From Surface;Location List = Cut;Volume Intersection Mode = Below Intersection");
    // The passage has a cross-section of pi * (4 - 1) / 12 = pi / 4 square metres, and 1.5 of its
    // 2 m are kept: about 1.18 cubic metres.
    EXPECT_NEAR(evaluate("volume()@Behind"), 1.5 * std::numbers::pi / 4, 0.15);
}

TEST_F(Places, OfOneCaseHaveNoValueInOthers) {
    load("duct.res", resultswriter::writeDuct);
    load("exchanger.res", resultswriter::writeExchanger, ", multifile=append", 200);
    tell("PLANE:Cut;Option = XY Plane;Z = 5 [mm]");
    const std::string inlet = "/DATA READER/CASE:Case exchanger/BOUNDARY:Inlet";
    // Function, location, case and the expected text. An empty one means that the location has no
    // value in that case, like the inlet of the exchanger in the duct. The same plane gives 2 or
    // 0.15, the largest X of whichever case is asked.
    const std::tuple<std::string, std::string, std::string, std::string> calculations[] = {
        {"maxVal", "/PLANE:Cut", "duct", "2"},          {"maxVal", "/PLANE:Cut", "exchanger", "0.15"},
        {"maxVal", "All Domains", "exchanger", "0.15"}, {"count", "All duct Domains", "duct", "12"},
        {"area", inlet, "exchanger", "0.0004"},         {"area", inlet, "duct", ""},
        {"area", "Hot Parts", "exchanger", "0.002"},    {"volume", "Hot Parts", "exchanger", "2e-05"},
    };
    for (const auto& [function, location, caseName, result] : calculations) {
        // The text closes its first block itself so that it can calculate. The empty CALCULATOR at
        // the end is there to take the END that tell adds.
        const std::string said = tell("CALCULATOR:;Function = " + function + ";Expression = X;Location = " + location +
                                      ";Case Name = Case " + caseName + ";END;> calculate;CALCULATOR:");
        EXPECT_EQ(value("/CALCULATOR", "Result"), result) << function << " on " << location << ", " << caseName;
        // A message must come exactly when there is no result: neither an empty result without a
        // word nor a value with a complaint passes.
        EXPECT_EQ(said.empty(), !result.empty()) << said;
    }
}

} // namespace yol
