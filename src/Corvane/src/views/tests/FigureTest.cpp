/*
 * Checks that a figure made with setViewportView keeps showing what the viewport showed, whatever
 * happens afterwards to the originals, the cases or the view. Most tests build a view, put it into
 * viewport 1, make a figure and then change something, often within a single text. They then
 * compare settings and evaluated numbers of the copies with those from before. Later tests turn to
 * cases that are appended, unloaded or replaced, and to figures that are deleted or named without
 * existing.
 */
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "Corvane/src/views/ViewportUtilities.h"
#include "io/samples/HalfDuct.h"
#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/GraphicObject.h"
#include "yol/Viewer/ViewerObjectInfo.h"

using namespace yol;

using FigureTest = EngineFixture;

TEST_F(FigureTest, KeepsWhatAViewportShowed) {
    load("duct.res", resultswriter::writeDuct);
    // The plane is moved to 0.5 m by the last lines of the same text, after the figure was made,
    // so the copy must still say 1 m.
    run("VIEW:View 1\n  CAMERA:\n    Scale = 3\n  END\nEND\nVIEWPORT MANAGER:\n  Viewport 1 View = View 1\nEND\n"
        "DEFAULT LEGEND:Default Legend View 1\nEND\nPLANE:Plane 1\n  Option = YZ Plane\n  X = 1 [m]\nEND\n"
        "CONTOUR:Contour 1\n  Location List = Plane 1\n  Variable = Pressure\nEND\n"
        "> show Contour 1, Default Legend View 1, view=View 1\n"
        "> autolegend view=View 1\n"
        "> setViewportView view=/VIEW:Figure 1, viewport=1, copy=true\n"
        "PLANE:Plane 1\n  X = 0.5 [m]\nEND\n");
    EXPECT_EQ(value("/VIEW:Figure 1", "Is A Figure"), "true");
    EXPECT_EQ(value("/VIEW:Figure 1/CAMERA", "Scale"), "3");
    const std::string shown = value("/VIEW:Figure 1", "Object Visibility List");
    // One search covers both entries and their order: the contour's copy, then the legend's.
    EXPECT_NE(shown.find("/CONTOUR:Contour 1 Figure 1, /DEFAULT LEGEND:Default Legend Figure 1"), std::string::npos)
        << shown;
    // The contour is shown and the plane is not. The plane was copied because the contour's
    // location names it, and the copied contour must point to that copy.
    EXPECT_EQ(value("/CONTOUR:Contour 1 Figure 1", "Location List"), "Plane 1 Figure 1");
    EXPECT_EQ(value("/PLANE:Plane 1 Figure 1", "X"), "1 [m]");
    // Legends name plots by their originals, so a copy has to know the name that it came from.
    EXPECT_EQ(getNameOfOriginal(*ObjectDB::instance()->getObjectByPath("/PLANE:Plane 1 Figure 1")), "Plane 1");
    EXPECT_EQ(value("/DEFAULT LEGEND:Default Legend Figure 1", "Legend Plot"), "/CONTOUR:Contour 1 Figure 1");

    run("> setViewportView view=/VIEW:Figure 2, viewport=1\n");
    // Without copy the contour itself is listed. The comma in the search keeps "Contour 1 Figure
    // 1" from matching.
    EXPECT_NE(value("/VIEW:Figure 2", "Object Visibility List").find("/CONTOUR:Contour 1,"), std::string::npos);
    // View 1 is what viewport 1 shows, and a view cannot be copied onto itself.
    EXPECT_THROW(run("> setViewportView view=/VIEW:View 1, viewport=1\n"), Error);
    // A view is also found by a path without the leading slash, but a view that does not exist is
    // an error.
    EXPECT_NO_THROW(run("> autolegend view=VIEW:Figure 2\n"));
    EXPECT_THROW(run("> autolegend view=/VIEW:Figure 3\n"), Error);
}

TEST_F(FigureTest, KeepsTheSurfaceOfAnImmersedBody) {
    load("tank.res", resultswriter::writeImmersedBody);
    run("VIEW:View 1\nEND\nVIEWPORT MANAGER:\n  Viewport 1 View = View 1\nEND\n> show Body Skin, view=View 1\n"
        "> setViewportView view=/VIEW:Figure 1, viewport=1, copy=true\n");
    EXPECT_EQ(errors, Names());
    // The copy must build the same surface, not merely exist: equal areas show that it has one.
    EXPECT_NEAR(evaluate("area()@Body Skin Figure 1"), evaluate("area()@Body Skin"), 1e-6);
}

// Which the window moves to another span for the next figure.
TEST_F(FigureTest, KeepsItsTurboPlots) {
    load("annulus.res", resultswriter::writeAnnulus, "", 300);
    // Called twice with different spans: first to make the slice, then to move it once the figure
    // exists.
    const auto showAt = [](const std::string& span) {
        return "INTERNAL TURBO SURFACE:Slice\n  Option = Constant Span\n  Span = " + span + "\nEND\n";
    };
    run("> turbo init\n" + showAt("0.25") +
        "INTERNAL CONTOUR:Levels\n  Location List = Slice\n  Colour Variable = Pressure\nEND\n"
        "INTERNAL LEGEND:Key\n  Legend Plot = Levels\nEND\n"
        "VIEW:Flat\n  Object Visibility List = /INTERNAL CONTOUR:Levels, /INTERNAL LEGEND:Key\nEND\n"
        "VIEWPORT MANAGER:\n  Viewport 1 View = Flat\nEND\n"
        "> setViewportView view=/VIEW:Figure 1, viewport=1, copy=true\n" +
        showAt("0.75"));
    EXPECT_EQ(value("/VIEW:Figure 1", "Object Visibility List"),
              "/INTERNAL CONTOUR:Levels Figure 1, /INTERNAL LEGEND:Key Figure 1");
    // The legend names its plot without a path, and the redirected name keeps that form.
    EXPECT_EQ(value("/INTERNAL LEGEND:Key Figure 1", "Legend Plot"), "Levels Figure 1");
    // 1250 is the mean pressure at span 0.25. The original slice is at 0.75 by now, so a copied
    // contour that still pointed to it would miss this value.
    EXPECT_NEAR(evaluate("ave(Pressure)@Levels Figure 1"), 1250, 1);
    // The new results have no turbo machine, so the plots of the figure cannot be drawn, and that
    // must pass without an error.
    load("duct.res", resultswriter::writeDuct);
    EXPECT_EQ(errors, Names()) << "it waits for another machine";
}

TEST_F(FigureTest, HasItsOwnBoundariesAndTheVariablesOfItsOwnLines) {
    load("duct.res", resultswriter::writeDuct);
    // Changes one setting of the boundary. The text runs once before the figure is made and once
    // after it.
    const auto makeWalls = [](const std::string& line) {
        return "DATA READER:\n CASE:Case duct\n  BOUNDARY:Walls\n" + line + "\n  END\n END\nEND\n";
    };
    run("VIEW:View 1\nEND\nVIEWPORT MANAGER:\n  Viewport 1 View = View 1\nEND\n" + makeWalls("Transparency = 0.5") +
        "STREAMLINE:Lines\n Location List = Inlet\n Colour Mode = Variable\n Colour Variable = Time on Lines\nEND\n"
        "> show Walls, Lines\n> setViewportView view=/VIEW:Figure 1, viewport=1, copy=true\n" +
        makeWalls("Transparency = 0"));
    // A boundary is part of its case, so its copy is a surface group that lies on the boundary and
    // has taken over its look. It keeps 0.5 although the boundary is set to 0 afterwards.
    EXPECT_EQ(value("/SURFACE GROUP:Walls Figure 1", "Transparency"), "0.5");
    EXPECT_EQ(value("/SURFACE GROUP:Walls Figure 1", "Location List"), "/DATA READER/CASE:Case duct/BOUNDARY:Walls");
    // The variable "Time on Lines" is named after its streamlines, so the copied lines have one of
    // their own and must be coloured by that.
    EXPECT_EQ(value("/STREAMLINE:Lines Figure 1", "Colour Variable"), "Time on Lines Figure 1");
    EXPECT_EQ(value("/VIEW:Figure 1", "Object Visibility List").find("BOUNDARY"), std::string::npos);
}

// In lists and in expressions, also in those that it uses and in its lines.
TEST_F(FigureTest, ItsObjectsMeanEachOther) {
    load("duct.res", resultswriter::writeDuct);
    // With Cut at 0.5 m, Place is 0.5 and Twice is 1, so Clip lies at 1 m and Next at 3 * 0.5 =
    // 1.5 m.
    run("VIEW:View 1\nEND\nVIEWPORT MANAGER:\n  Viewport 1 View = View 1\nEND\n"
        "LIBRARY:\n WYL:\n EXPRESSIONS:\n Place = maxVal(X)@Cut\n Twice = 2 * Place\n END\n END\nEND\n"
        "PLANE:Cut\n  Option = YZ Plane\n  X = 0.5 [m]\nEND\nCOORDINATE FRAME:Frame\nEND\n"
        "PLANE:Clip\n  Option = YZ Plane\n  X = Twice\nEND\nCLIP PLANE:Half\n  Slice Plane = Clip\nEND\n"
        "PLANE:Next\n  Option = YZ Plane\n  X = 3 * maxVal(X)@CASE:duct.Cut\nEND\n"
        "TEXT:Note\n  TEXT ITEM:Text Item 1\n    Embed Auto Annotation = On\n    Auto Annotation Type = Expression\n"
        "    Auto Annotation Expression = Place + 0 [m N^-1] * force_x_Frame()@Next\n  END\nEND\n"
        "VIEW:View 1\n  Clip Plane = Half\nEND\n> show Note, Next, view=View 1\n"
        "> setViewportView view=/VIEW:Figure 1, viewport=1, copy=true\n");
    const std::string own = value("/VIEW:Figure 1", "Local Object List");
    // What the note's expression needs comes right after the note, and what the view itself uses,
    // the clip plane and its slice, comes last. Cut appears once although the note, Next and Clip
    // all depend on it.
    EXPECT_EQ(own, "/TEXT:Note Figure 1, /PLANE:Cut Figure 1, /PLANE:Next Figure 1, /COORDINATE FRAME:Frame Figure 1, "
                   "/CLIP PLANE:Half Figure 1, /PLANE:Clip Figure 1");
    const std::string text = value("/TEXT:Note Figure 1/TEXT ITEM:Text Item 1", "Auto Annotation Expression");
    // Place is shared by everything that uses it and goes on meaning the original Cut. Its content
    // is therefore put in its place, in brackets so that the surrounding terms cannot change its
    // meaning. The force is multiplied by 0: it adds nothing to the value but brings in the frame
    // and Next.
    EXPECT_EQ(text, "(maxVal(X)@Cut Figure 1) + 0 [m N^-1] * force_x_Frame Figure 1()@Next Figure 1");
    // The originals follow Cut to 0.1 m, which puts Next at 0.3 m and Clip at 0.2 m. The copies
    // must stay at 1.5 m and 1 m.
    run("PLANE:Cut\n  X = 0.1 [m]\nEND\n");
    EXPECT_NEAR(evaluate(text), 0.5, 1e-5);
    EXPECT_NEAR(evaluate("maxVal(X)@Next Figure 1"), 1.5, 1e-5);
    EXPECT_NEAR(evaluate("maxVal(X)@Clip Figure 1"), 1, 1e-5);
    EXPECT_EQ(value("/VIEW:Figure 1", "Clip Plane"), "Half Figure 1");
}

// The plane of a figure stays where it was, and so does what is made of it.
TEST_F(FigureTest, KeepsTheVariablesThatItsObjectsGive) {
    load("duct.res", resultswriter::writeDuct);
    // Double Loss depends on Cut only through Loss, so the search for what needs a copy has to go
    // through both variables.
    run("VIEW:View 1\nEND\nVIEWPORT MANAGER:\n  Viewport 1 View = View 1\nEND\n"
        "PLANE:Cut\n  Option = YZ Plane\n  X = 0.2 [m]\nEND\n"
        "USER SCALAR VARIABLE:Loss\n  Expression = Pressure - areaAve(Pressure)@Cut\nEND\n"
        "USER SCALAR VARIABLE:Double Loss\n  Expression = 2 * Loss\nEND\n"
        "USER SCALAR VARIABLE:Double Pressure\n  Expression = 2 * Pressure\nEND\n"
        "CONTOUR:Bands\n  Location List = Inlet\n  Colour Variable = Double Loss\nEND\n"
        "PLANE:Plain\n  X = 1 [m]\n  Colour Mode = Variable\n  Colour Variable = Double Pressure\nEND\n"
        "> show Bands, Plain, view=View 1\n> setViewportView view=/VIEW:Figure 1, viewport=1, copy=true\n"
        "PLANE:Cut\n  X = 1.2 [m]\nEND\n");
    // The name of the copied variable is read from the contour rather than assumed.
    const std::string shown = value("/CONTOUR:Bands Figure 1", "Colour Variable");
    // The inlet lies 2 Pa below the mean at 0.2 m, which doubled gives -4. For the original, whose
    // plane has moved to 1.2 m, it is 12 Pa and so -24.
    EXPECT_NEAR(evaluate("maxVal(" + shown + ")@Inlet"), 2 * -2, 1e-3) << shown;
    EXPECT_NEAR(evaluate("maxVal(Double Loss)@Inlet"), 2 * -12, 1e-3);
    // Double Pressure depends on no object that was copied, so the figure shares the original
    // variable.
    EXPECT_EQ(value("/PLANE:Plain Figure 1", "Colour Variable"), "Double Pressure");
}

TEST_F(FigureTest, GoesOnShowingItsCaseWhenAnotherIsAppended) {
    load("duct.res", resultswriter::writeDuct);
    // The plane's place depends on the results: 0.01 * 100 = 1 m in the first case, where 90 Pa in
    // the variant would give 0.9 m.
    run("VIEW:View 1\nEND\nVIEWPORT MANAGER:\n  Viewport 1 View = View 1\nEND\n"
        "PLANE:Cut\n  Option = YZ Plane\n  X = 0.01 [m Pa^-1] * areaAve(Pressure)@Inlet\nEND\n"
        "CONTOUR:Bands\n  Location List = Inlet, Outlet\n  Contour Range = Local\nEND\n"
        "> show Cut, Bands, view=View 1\n"
        "> setViewportView view=/VIEW:Figure 1, viewport=1, copy=true\n");
    const auto getColours = [](const char* plot) {
        return dynamic_cast<GeometricZAQObject&>(*ObjectDB::instance()->getObjectByPath(plot)).getColourVariableRange();
    };
    // Taken before the second case arrives. The range of the original contour grows with the new
    // case, that of the copy must not.
    const auto colours = getColours("/CONTOUR:Bands Figure 1");
    load("variant.res", resultswriter::writeDuctVariant, ", multifile=append");
    EXPECT_EQ(getColours("/CONTOUR:Bands Figure 1"), colours);
    EXPECT_NE(getColours("/CONTOUR:Bands"), colours);
    // Appending a case ties the existing figure to the case that it was made with, while the
    // ordinary view goes on to show all of them.
    EXPECT_EQ(value("/VIEW:Figure 1", "Valid Case"), "Case duct");
    EXPECT_EQ(value("/VIEW:View 1", "Valid Case"), "All Cases");
    EXPECT_NEAR(evaluate("maxVal(X)@Cut"), 1, 1e-3) << "in the case that it was made with";
    EXPECT_NEAR(evaluate("maxVal(X)@Cut Figure 1"), 1, 1e-3);
    run("> setViewportView view=/VIEW:Figure 2, viewport=1, copy=true\n");
    load("third.res", resultswriter::writeDuct, ", multifile=append");
    // This figure was made while two cases were open, so it is tied to both and leaves out the
    // third.
    EXPECT_EQ(value("/VIEW:Figure 2", "Valid Case"), "Case duct, Case variant");
    EXPECT_NEAR(evaluate("maxVal(X)@Cut Figure 2"), 1, 1e-3);
    run("> unload case=Case duct\n");
    // Unloading a case does not take its name out of the figures that mean it.
    EXPECT_EQ(value("/VIEW:Figure 1", "Valid Case"), "Case duct");
    EXPECT_EQ(value("/VIEW:Figure 2", "Valid Case"), "Case duct, Case variant");
}

TEST_F(FigureTest, GoesOnMeaningCasesThatAreUnloaded) {
    load("duct.res", resultswriter::writeDuct);
    run("VIEW:View 1\nEND\nVIEWPORT MANAGER:\n  Viewport 1 View = View 1\nEND\n"
        "PLANE:Cut\n  Option = YZ Plane\nEND\n> show Cut, view=View 1\n"
        "> setViewportView view=/VIEW:Figure 1, viewport=1, copy=true\n");
    load("variant.res", resultswriter::writeDuctVariant, ", multifile=append");
    run("> setViewportView view=/VIEW:Figure 2, viewport=1, copy=true\n"
        "VIEW:View 1\n  Valid Case = Case variant\nEND\n");
    // Asks the view about the plane on each domain, one at a time. The set sorts the case names
    // and joins several domains of one case into one entry, which makes the result fit for
    // comparison.
    const auto getShown = [](const std::string& figure) { // cases of the domains on which its plane is drawn
        const auto& view = dynamic_cast<ViewZAQObject&>(*ObjectDB::instance()->getObjectByPath("/VIEW:" + figure));
        // View 1 draws the original plane and a figure draws its own copy.
        const std::string plane = figure == "View 1" ? "/PLANE:Cut" : "/PLANE:Cut " + figure;
        std::set<std::string> shown;
        for (const ZAQObject* domain : ObjectDB::instance()->getAllObjectsByType("DOMAIN"))
            if (view.shouldDraw({"", plane, domain->getPath(), 0, "Cartesian", 0, false}, {}))
                shown.insert(domain->getValue("Case Name"));
        return StringUtilities::vectorToString(Names(shown.begin(), shown.end()), ';');
    };
    // The steps build on each other and cannot be reordered. The empty first command checks the
    // start. When duct is unloaded Figure 1 shows nothing, and it shows duct again once the file
    // is back. Overwriting with other results moves both figures to the new case, and there they
    // stay when the variant is appended.
    struct {
        const char* command;
        const char* first;
        const char* second;
        const char* view; // which shows what there is while its case is gone
    } const steps[] = {
        {"", "Case duct", "Case duct;Case variant", "Case variant"},
        {"> unload case=Case duct\n", "", "Case variant", "Case variant"},
        {"> load filename=duct.res, multifile=append\n", "Case duct", "Case duct;Case variant", "Case variant"},
        {"> unload case=Case variant\n", "Case duct", "Case duct", "Case duct"},
        {"> load filename=variant.res, multifile=append\n", "Case duct", "Case duct;Case variant", "Case variant"},
        {"> unload case=Case variant\nVIEW:View 1\n  Valid Case = All Cases\nEND\n", "Case duct", "Case duct",
         "Case duct"},
        {"> load filename=variant.res, multifile=append\n", "Case duct", "Case duct;Case variant",
         "Case duct;Case variant"},
        {"VIEW:View 1\n  Valid Case = Case variant\nEND\n> unload case=Case variant\n", "Case duct", "Case duct",
         "Case duct"},
        {"> load filename=other.res, multifile=overwrite\n", "Case other", "Case other", "Case other"},
        {"> load filename=variant.res, multifile=append\n", "Case other", "Case other", "Case other;Case variant"}};
    // Written here because one of the later steps loads it.
    resultswriter::writeDuct(folder + "other.res", 2);
    for (const auto& step : steps) {
        // Puts the test folder before each file name. Commands without a file name pass unchanged.
        run(StringUtilities::replaceSubstring(step.command, "filename=", "filename=" + folder));
        EXPECT_EQ(getShown("Figure 1"), step.first) << step.command;
        EXPECT_EQ(getShown("Figure 2"), step.second) << step.command;
        EXPECT_EQ(getShown("View 1"), step.view) << step.command;
    }
}

// The plane is limited to two domains, and the expectations place it in the variant: a view kept
// to duct must leave it out. Slices and samples are both tried.
TEST_F(FigureTest, OfACaseLeavesOutWhatLiesInAnother) {
    load("duct.res", resultswriter::writeDuct);
    load("variant.res", resultswriter::writeDuctVariant, ", multifile=append");
    run("VIEW:View 1\nEND\n");
    const auto& view = dynamic_cast<ViewZAQObject&>(*ObjectDB::instance()->getObjectByPath("/VIEW:View 1"));
    for (const char* type : {"Slice", "Sample"}) {
        SCOPED_TRACE(type);
        run(std::string("PLANE:Cut\n  Option = XY Plane\n  Z = 0.5\n  Plane Type = ") + type +
            "\n  Domain List = Upstream, Downstream\nEND\n");
        auto& plane = dynamic_cast<GeometricZAQObject&>(*ObjectDB::instance()->getObjectByPath("/PLANE:Cut"));
        // The geometry is made before the view is asked.
        plane.getGeometry();
        for (const char* name : {"Case duct", "Case variant"}) {
            run(std::string("VIEW:View 1\n  Valid Case = ") + name + "\nEND\n");
            EXPECT_EQ(view.mayShow(plane), std::string(name) == "Case variant") << name;
        }
    }
}

TEST_F(FigureTest, IsAsBeforeAsAreViewsWhenACaseThatWasLookedAtHasGone) {
    load("duct.res", resultswriter::writeDuct);
    // Figure 1 is made with one case open and Figure 2 with two, which decides how each of them
    // ends.
    run("VIEW:View 1\nEND\nVIEWPORT MANAGER:\n  Viewport 1 View = View 1\nEND\n"
        "> setViewportView view=/VIEW:Figure 1, viewport=1\n");
    load("variant.res", resultswriter::writeDuctVariant, ", multifile=append");
    run("> setViewportView view=/VIEW:Figure 2, viewport=1\nVIEW:View 1\n  Valid Case = Case duct\nEND\n"
        "> unload case=Case variant\n");
    // With the variant gone, the one case that Figure 1 was made with is all there is, so its
    // limit is lifted again. The limit of View 1 goes too, although it was set by hand.
    EXPECT_EQ(value("/VIEW:Figure 1", "Valid Case"), "All Cases");
    EXPECT_EQ(value("/VIEW:View 1", "Valid Case"), "All Cases");
    // Figure 2 meant both cases and goes on naming the one that has gone.
    EXPECT_EQ(value("/VIEW:Figure 2", "Valid Case"), "Case duct, Case variant");
}

// Other results take the place of all cases of a state, but not of the missing one.
TEST_F(FigureTest, OfAStateFollowsOnlyWhereAllResultsAreOthers) {
    load("duct.res", resultswriter::writeDuct);
    load("variant.res", resultswriter::writeDuctVariant, ", multifile=append");
    run("VIEW:Figure 1\n  Is A Figure = On\n  Valid Case = Case duct\nEND\n"
        "> savestate filename=" +
        folder + "two.cst, mode=overwrite\n");
    // The state holds duct and variant. With variant.res open one of them is still there, so the
    // figure keeps its absent duct. With other.res neither is, and the limit becomes empty so that
    // the figure can follow the new results.
    for (const auto& [loaded, validCase] : {std::pair{"variant.res", "Case duct"}, {"other.res", ""}}) {
        reader.clearAndReset();
        load(loaded, resultswriter::writeDuct);
        // With load=false the state is applied to the results that are open now and does not fetch
        // its own.
        run("> readstate filename=" + folder + "two.cst, load=false\n");
        EXPECT_EQ(value("/VIEW:Figure 1", "Valid Case"), validCase) << loaded;
    }
}

TEST_F(FigureTest, IsWholeAlsoWhereAnObjectFails) {
    load("duct.res", resultswriter::writeDuct);
    run("VIEW:View 1\nEND\nVIEWPORT MANAGER:\n  Viewport 1 View = View 1\nEND\n");
    // The error comes when the isosurface is calculated; the object itself exists and has been
    // shown.
    EXPECT_THROW(run("ISOSURFACE:Faulty\n  Variable = Nothing\nEND\n> show Wireframe, Faulty, view=View 1\n"), Error);
    // The copy fails for the same reason, but the calculation waits until the figure has its lists
    // and its mark, so the figure is complete all the same.
    EXPECT_THROW(run("> setViewportView view=/VIEW:Figure 1, viewport=1, copy=true\n"), Error);
    EXPECT_EQ(value("/VIEW:Figure 1", "Is A Figure"), "true");
    // The wireframe is listed as itself and gets no copy.
    EXPECT_EQ(value("/VIEW:Figure 1", "Object Visibility List"), "/WIREFRAME:Wireframe, /ISOSURFACE:Faulty Figure 1");
}

// Whatever a text or a state says.
TEST_F(FigureTest, ThatHasGoneIsShownNowhere) {
    for (const char* view : {"View 1", "View 2", "View 3"})
        run("VIEW:" + std::string(view) + "\nEND\nDEFAULT LEGEND:Default Legend " + view +
            "\n  Related Object = " + view + "\nEND\n");
    // Viewport 2 shows View 3 before it shows the figure, and that is the view which has to return
    // when the figure goes.
    run("VIEWPORT MANAGER:\n  Viewport Layout = Vertical Split\n  Viewport 2 View = View 3\nEND\n"
        "> setViewportView view=/VIEW:Figure 1, viewport=2\nVIEWPORT MANAGER:\n  Viewport 2 View = Figure 1\nEND\n");
    const Names before = {"View 1", "View 3"}, withFigure = {"View 1", "Figure 1"};
    const std::string legend = "/DEFAULT LEGEND:Default Legend Figure 1";
    ZAQInterface& user = *ZAQInterface::instance();
    // Run as the user's own text, so that undo() and redo() have a step to work on.
    user.runUserText("> delete /VIEW:Figure 1\n");
    EXPECT_EQ(getViewportViews(false), before);
    // The legend goes with its view, although the command names the view alone.
    EXPECT_FALSE(exists(legend));
    user.undo();
    // One undo brings back the view, its legend and its place in the viewport.
    EXPECT_EQ(getViewportViews(false), withFigure);
    EXPECT_TRUE(exists(legend));
    user.redo();
    EXPECT_EQ(getViewportViews(false), before);

    // A state that names Figure 1 in a viewport and in a legend but does not contain the view.
    std::ofstream(folder + "old.cst") << "VIEWPORT MANAGER:\n  Viewport 2 View = Figure 1\nEND\n"
                                         "DEFAULT LEGEND:Default Legend Figure 1\n  Related Object = Figure 1\nEND\n";
    run("> readstate filename=" + folder + "old.cst\n");
    EXPECT_EQ(getViewportViews(false), before);
    EXPECT_FALSE(exists(legend));
    // Two texts: the first ends with Figure 2 still absent, so viewport 2 goes back to View 3.
    // Making the view later does not change that.
    run("VIEWPORT MANAGER:\n  Viewport 2 View = Figure 2\nEND\n");
    run("VIEW:Figure 2\nEND\n");
    EXPECT_EQ(getViewportViews(false), before) << "nobody thinks of that any more";
    // Here Figure 4 is made within the same text, but View 3 was chosen explicitly between the
    // update and its making, and that choice wins.
    run("VIEWPORT MANAGER:\n  Viewport 2 View = Figure 4\nEND\n> update\n"
        "VIEWPORT MANAGER:\n  Viewport 2 View = View 3\nEND\nVIEW:Figure 4\nEND\n");
    EXPECT_EQ(getViewportViews(false), before) << "the view that was shown meanwhile was chosen";
    // The update finds Figure 3 absent, yet the rest of the text makes it and chooses nothing
    // else, so the viewport shows it in the end.
    run("VIEWPORT MANAGER:\n  Viewport 2 View = Figure 3\nEND\n> update\nVIEW:Figure 3\nEND\n");
    EXPECT_EQ(getViewportViews(false), (Names{"View 1", "Figure 3"})) << "the same text makes it";
}
