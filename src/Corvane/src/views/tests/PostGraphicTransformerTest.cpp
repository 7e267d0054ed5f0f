/*
 * Checks when addTransform reports a movement for a drawn object, and which warnings it gives on
 * the way. The tests load results, set transforms as command text through run(), then hand an
 * object and a GraphicObject to a PostGraphicTransformer. The transforms come from the object
 * itself, from the case in the graphic's domain path, or from the default transform. The outcome
 * is read from the returned flag, from the fixture's warnings, or by comparing two graphics with
 * isMovedLike.
 */
#include "Corvane/src/views/PostGraphicTransformer.h"

#include "Corvane/src/loading/tests/EngineFixture.h"
#include "Corvane/src/loading/tests/TwoPitches.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/Viewer/GraphicObject.h"

using namespace yol;

using ObjectMovement = EngineFixture;

// Neither the plane nor its case moves anything at first, so the answer is false. A translation in
// either of them is enough for true, and switching off the one in the case leads back to false.
TEST_F(ObjectMovement, ComesFromTheObjectAndItsCase) {
    load("duct.res", resultswriter::writeDuct);
    run("PLANE:Plane 1\nEND\n");
    auto* plane = dynamic_cast<GeometricZAQObject*>(ObjectDB::instance()->getObjectByPath("/PLANE:Plane 1"));
    GraphicObject graphic;
    graphic.setDomain("/DATA READER/CASE:Case duct/DOMAIN:Duct");
    PostGraphicTransformer transformer;
    EXPECT_FALSE(transformer.addTransform(plane, &graphic));

    // Stops after the second component, so that a step can add the third, as the next command
    // does, or leave the vector incomplete.
    const std::string shift = "OBJECT VIEW TRANSFORM:\nApply Translation = On\nTranslation Vector = 0 [m], 2 [m]";
    run("DATA READER:\nCASE:Case duct\n" + shift + ", 0 [m]\nEND\nEND\nEND\n");
    EXPECT_TRUE(transformer.addTransform(plane, &graphic));
    // What is looked up in the mesh belongs to no domain, but shows the values of the case.
    run("POINT:Point 1\nOption = XYZ\nPoint = 0.5, 0.5, 0.5\nEND\n");
    auto* point = dynamic_cast<GeometricZAQObject*>(ObjectDB::instance()->getObjectByPath("/POINT:Point 1"));
    // Has no domain set, unlike the graphic of the plane, and still gets the translation of the
    // case.
    GraphicObject sampled;
    EXPECT_TRUE(transformer.addTransform(point, &sampled));
    run("DATA READER:\nCASE:Case duct\nOBJECT VIEW TRANSFORM:\nApply Translation = Off\nEND\nEND\nEND\n");
    EXPECT_FALSE(transformer.addTransform(plane, &graphic));

    // Only two components arrive here. The command itself goes through, and it is addTransform
    // that throws when it needs the vector.
    run("PLANE:Plane 1\n" + shift + "\nEND\nEND\n");
    EXPECT_THROW(transformer.addTransform(plane, &graphic), Error);
    // Completes the vector and switches a reflection on as well; both together still count as one
    // movement to report.
    run("PLANE:Plane 1\n" + shift + ", 0 [m]\nApply Reflection = On\nEND\nEND\n");
    EXPECT_TRUE(transformer.addTransform(plane, &graphic));
}

TEST_F(ObjectMovement, GoesOnWithoutAMirrorThatIsNoPlane) {
    load("duct.res", resultswriter::writeDuct);
    run("PLANE:Mirror\nEND\nPLANE:Plane 1\nOBJECT VIEW TRANSFORM:\nApply Reflection = On\n"
        "Reflection Plane Option = From Plane\nReflection Plane = Mirror\nEND\nEND\n");
    // The command throws, yet the zero normal stays in the mirror, as the warning expected at the
    // end shows.
    EXPECT_THROW(run("PLANE:Mirror\nOption = Point and Normal\nNormal = 0, 0, 0\nEND\n"), Error);
    // Leaves only what addTransform itself warns of to be compared below.
    warnings.clear();
    GraphicObject graphic;
    auto* plane = dynamic_cast<GeometricZAQObject*>(ObjectDB::instance()->getObjectByPath("/PLANE:Plane 1"));
    // True although the mirror is of no use: the bad plane costs a warning that names it, not the
    // drawing of Plane 1.
    EXPECT_TRUE(PostGraphicTransformer().addTransform(plane, &graphic));
    EXPECT_EQ(warnings, Names{"Mirror: the normal has no direction."});
}

TEST_F(ObjectMovement, ACaseSaysThatItCanOnlyBeShifted) {
    load("duct.res", resultswriter::writeDuct);
    // The warnings are not cleared between the two rounds, so the counts are running totals.
    // Translation must come first and give none, then rotation adds the single one.
    for (const auto& [setting, count] : {std::pair("Apply Translation = On", 0), {"Apply Rotation = On", 1}}) {
        run(std::string("DATA READER:\nCASE:Case duct\nOBJECT VIEW TRANSFORM:\n") + setting + "\nEND\nEND\nEND\n");
        EXPECT_EQ(warnings.size(), size_t(count)) << setting;
    }
}

// A direction along the mirror or the axis stays what it is.
TEST_F(ObjectMovement, TellsOfComponentsThatAreOthersInCopies) {
    load("duct.res", resultswriter::writeDuct);
    // Both texts act on the same default transform, so each switches off what the other one
    // switches on. Otherwise the second round would mirror and turn at once.
    const std::string mirrored = "Apply Rotation = Off\nApply Reflection = On\nReflection Plane Option = ZX Plane\n",
                      turned = "Apply Reflection = Off\nApply Rotation = On\nPrincipal Axis = Y\nFull Circle = On\n"
                               "Number of Copies = 4\n";
    // The ZX plane reverses y, so v differs in the mirror image while u stays. Four copies on a
    // full circle about Y lie 90 degrees apart, so there u differs and v stays. Plain "Velocity"
    // is expected to give no warning either way.
    const struct {
        const char* variable;
        bool isOtherInMirror, isOtherWhenTurned;
    } cases[] = {{"Velocity u", false, true}, {"Velocity v", true, false}, {"Velocity", false, false}};
    for (const auto& [variable, isOtherInMirror, isOtherWhenTurned] : cases)
        for (const bool isMirrored : {true, false}) {
            run("DEFAULT INSTANCE TRANSFORM:Default Transform\nInstancing Info From Domain = Off\n" +
                (isMirrored ? mirrored : turned) +
                "END\nPLANE:Plane 1\nColour Mode = Variable\nColour Variable = " + variable + "\nEND\n");
            warnings.clear();
            GraphicObject graphic;
            graphic.setDomain("/DATA READER/CASE:Case duct/DOMAIN:Duct");
            PostGraphicTransformer().addTransform(GeometricZAQObject::find("/PLANE:Plane 1"), &graphic);
            // The flag becomes the expected count: "Velocity u" gives 0 warnings when mirrored and
            // 1 when turned, "Velocity v" the reverse.
            EXPECT_EQ(warnings.size(), size_t(isMirrored ? isOtherInMirror : isOtherWhenTurned))
                << variable << isMirrored;
        }
}

// A line runs through all domains that it is given.
TEST_F(ObjectMovement, RepeatsWhatIsSampledLikeItsDomains) {
    writeTwoPitches(folder + "rows.res", false, false);
    run("> load filename=" + folder + "rows.res\n");
    std::string text = "DEFAULT INSTANCE TRANSFORM:Default Transform\nInstancing Info From Domain = On\nEND\n"
                       "DATA READER:\nCASE:Case rows\n";
    for (const char* domain : {"Front", "Front Pin", "Rear", "Rear Pin"})
        text += std::string("DOMAIN:") + domain + "\nNumber of Copies = 4\nEND\n";
    run(text + "END\nEND\n");
    // The second text names the domain whose movement the line should share. It is empty for
    // "Front, Rear", which equals neither name below, so there both comparisons must fail.
    for (const auto& [domains, like] :
         {std::pair{"Front, Front Pin", "Front"}, {"Rear, Rear Pin", "Rear"}, {"Front, Rear", ""}}) {
        run(std::string("LINE:Line\nPoint 1 = 0.6, 0.1, 0.5\nPoint 2 = 1.8, 0.3, 0.5\nDomain List = ") + domains +
            "\nEND\n");
        for (const std::string domain : {"Front", "Rear"}) {
            // One graphic has no domain, so its movement has to come from the line's domain list.
            // The other one names its domain and serves as the measure.
            GraphicObject sampled, inDomain;
            inDomain.setDomain("/DATA READER/CASE:Case rows/DOMAIN:" + domain);
            PostGraphicTransformer().addTransform(GeometricZAQObject::find("/LINE:Line"), &sampled);
            PostGraphicTransformer().addTransform(GeometricZAQObject::find("/LINE:Line"), &inDomain);
            // With "Rear, Rear Pin" this expects false for Front and true for Rear.
            EXPECT_EQ(sampled.isMovedLike(inDomain), domain == like) << domains;
        }
    }
}
