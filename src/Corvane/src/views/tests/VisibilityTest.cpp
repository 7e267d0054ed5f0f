/*
 * Checks what the views show after show, hide, toggle, delete, undo and unload, and what follows
 * from it for legends, edge colours and redrawing. Commands go in as text, and the result is read
 * from a view's "Object Visibility List" or from the viewer. While visibility is synchronized, a
 * change in one plain view reaches the other, but a figure stays apart.
 */
#include "Corvane/src/app/StartTexts.h"
#include "Corvane/src/loading/tests/EngineFixture.h"
#include "Corvane/src/views/ViewportUtilities.h"
#include "io/samples/HalfDuct.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/GeometricZAQ/ViewerClient.h"
#include "yol/GeometricZAQ/ViewportManagerZAQObject.h"
#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/GraphicObject.h"
#include "yol/Viewer/ViewerInterface.h"
#include "yol/Viewer/ViewerObjectInfo.h"
#include "yol/ZAQCore/Reads.h"

using namespace yol;

namespace {

class VisibilityTest : public EngineFixture {
  protected:
    VisibilityTest() {
        // Two plain views and a figure fill the three viewports, and synchronization is on. The
        // tests that need views to be independent switch it off first.
        run("VIEW:View 1\nEND\nVIEW:View 2\nEND\nVIEW:Figure 1\n  Is A Figure = true\nEND\nPLANE:Plane 1\nEND\n"
            "DEFAULT LEGEND:Default Legend View 1\nEND\nDEFAULT LEGEND:Default Legend View 2\nEND\n"
            "VIEWPORT MANAGER:\n  Viewport Layout = Vertical And Top Split\n  Viewport 1 View = View 1\n"
            "  Viewport 2 View = View 2\n  Viewport 3 View = Figure 1\n  Synchronize Visibility = On\nEND\n");
    }
    // The list comes as text with full paths, in the order in which the objects were shown, so
    // comparisons with it depend on that order.
    static std::string shownIn(const std::string& view) { return value("/VIEW:" + view, "Object Visibility List"); }
};

} // namespace

TEST_F(VisibilityTest, ActsOnAllViewsEachWithItsOwnLegend) {
    // The view is named once by its path and further down by its bare name; both work. In View 2
    // the legend of View 1 is replaced by that view's own.
    run("> show Plane 1, Default Legend View 1, view=/VIEW:View 1\n");
    EXPECT_EQ(shownIn("View 1"), "/PLANE:Plane 1, /DEFAULT LEGEND:Default Legend View 1");
    EXPECT_EQ(shownIn("View 2"), "/PLANE:Plane 1, /DEFAULT LEGEND:Default Legend View 2");
    EXPECT_EQ(shownIn("Figure 1"), "");

    // With the list of View 2 emptied, the plane is shown in View 1 only. The toggle goes by the
    // state of the view it acts on, so the plane leaves View 1 and appears in View 2.
    run("VIEW:View 2\n  Object Visibility List =\nEND\n> toggle Plane 1, view=View 1\n");
    EXPECT_EQ(shownIn("View 1"), "/DEFAULT LEGEND:Default Legend View 1");
    EXPECT_EQ(shownIn("View 2"), "/PLANE:Plane 1");

    run("VIEW:View 1\n  Object Visibility List =\nEND\nVIEW:View 2\n  Object Visibility List =\nEND\n"
        "> show Default Legend View 2\n"); // in the first viewport, which has another one
    EXPECT_EQ(shownIn("View 1"), "/DEFAULT LEGEND:Default Legend View 1");
    EXPECT_EQ(shownIn("View 2"), "/DEFAULT LEGEND:Default Legend View 2");
}

TEST_F(VisibilityTest, ShowingOnceMoreIsNoStepToUndo) {
    // The plane is already in the list, so showing it again changes nothing.
    run("VIEWPORT MANAGER:\n  Synchronize Visibility = Off\nEND\n"
        "VIEW:View 1\n  Object Visibility List = /PLANE:Plane 1,/DEFAULT LEGEND:Default Legend View 1\nEND\n");
    ZAQInterface& user = *ZAQInterface::instance();
    // Whatever is on the stack afterwards must come from the show command below.
    user.clearUndoStacks();
    user.runUserText("> show Plane 1\n");
    EXPECT_TRUE(user.undoStack().empty());
}

TEST_F(VisibilityTest, AViewGoesOnWhenThePlaneThatClipsItIsGone) {
    run("CLIP PLANE:Half\n  Option = From Slice Plane\n  Slice Plane = Plane 1\nEND\n"
        "VIEW:View 1\n  Clip Scene = On\n  Clip Plane = Half\nEND\n");
    // Lives to the end of the test, so the deletion and the change of background both fall within
    // it.
    const WarningsOnce command;
    run("> delete Plane 1\n");
    EXPECT_EQ(warnings, Names{"Half: there is no plane 'Plane 1'."});
    // A black background must still turn the outline white, which shows that settings reach the
    // viewer although the clip plane has lost its slice plane.
    run("VIEWPORT MANAGER:\n  Background Colour Type = Solid\n  Background Colour = 0, 0, 0\nEND\n");
    EXPECT_EQ(ViewerInterface::instance()->getOutlineColour(), Colour(1, 1, 1));
}

TEST_F(VisibilityTest, EdgesAreSeenOnEveryBackground) {
    // Sets the background and returns the outline colour that the viewer has then.
    const auto colourOn = [](const std::string& background, const std::string& type = "Solid") {
        run("VIEWPORT MANAGER:\n  Background Colour Type = " + type + "\n  Background Colour = " + background +
            "\nEND\n");
        return ViewerInterface::instance()->getOutlineColour();
    };
    EXPECT_EQ(colourOn("0, 0, 0"), Colour(1, 1, 1));
    EXPECT_EQ(colourOn("0.4, 0.5, 0.9"), Colour(0, 0, 0));
    // Almost white, so it cannot serve on white, where black takes its place. On the black
    // background at the end it is used as it is.
    run("VIEWPORT MANAGER:\n  Global Edge Colour = 1, 0.9, 0.9\nEND\n");
    EXPECT_EQ(colourOn("1, 1, 1"), Colour(0, 0, 0));
    EXPECT_EQ(colourOn("1, 1, 1", "Top-Bottom Gradient"), Colour(0, 0, 0)); // both ends are white
    EXPECT_EQ(colourOn("0, 0, 0"), Colour(1, 0.9f, 0.9f));
}

TEST_F(VisibilityTest, LeavesOtherViewsAloneWhereItShould) {
    // Synchronization is still on here, so it is the figure itself that keeps the plane from View
    // 1.
    run("> show Plane 1, view=/VIEW:Figure 1\n"); // figures keep to themselves
    EXPECT_EQ(shownIn("Figure 1"), "/PLANE:Plane 1");
    EXPECT_EQ(shownIn("View 1"), "");
    run("VIEWPORT MANAGER:\n  Synchronize Visibility = Off\nEND\n> show Plane 1, view=/VIEW:View 2\n");
    EXPECT_EQ(shownIn("View 2"), "/PLANE:Plane 1");
    EXPECT_EQ(shownIn("View 1"), "");
}

TEST_F(VisibilityTest, ANewObjectDoesNotTakeThePlaceOfADeletedOne) {
    ZAQInterface& user = *ZAQInterface::instance();
    run("> show Plane 1, view=View 1\n");
    user.runUserText("> delete Plane 1\n");
    // Undoing the deletion brings back the plane and also its place in the view's list.
    user.undo();
    EXPECT_EQ(shownIn("View 1"), "/PLANE:Plane 1");
    // The new plane has the same path as the deleted one. Were the path left in the list, the new
    // plane would be shown at once.
    user.runUserText("> delete Plane 1\nPLANE:Plane 1\nEND\n");
    EXPECT_EQ(shownIn("View 1"), "");
}

// Hidden plots, deleted ones and empty ones have no colours to explain.
TEST_F(VisibilityTest, ADefaultLegendIsAboutAPlotThatIsShown) {
    load("duct.res", resultswriter::writeDuct);
    for (const char* plane : {"Low", "High"})
        run("PLANE:" + std::string(plane) + "\n Colour Mode = Variable\n Colour Variable = Pressure\nEND\n");
    // Ties the legend of View 1 to Low. High is shown as well and can take over when Low drops
    // out.
    run("> show Low, High\n> autolegend plot=Low, view=View 1\n");
    const auto& legend = dynamic_cast<GenericZAQObject&>(
        *ObjectDB::instance()->getObjectByPath("/DEFAULT LEGEND:Default Legend View 1"));
    // Gives the name of the plot that the legend explains in the first viewport, empty if there is
    // none, and whether the viewer has the legend among its objects.
    const auto explained = [&legend] {
        const auto* view = ViewportManagerZAQObject::getViewportManagerObject()->getViewObjectInViewport(1);
        const GeometricZAQObject* plot = view->findExplainedPlot(legend);
        return std::pair(plot ? plot->getName() : "",
                         ViewerInterface::instance()->getObjectPaths().contains(legend.getPath()));
    };
    EXPECT_EQ(explained(), std::pair(std::string("Low"), true));
    // The legend passes to the other visible plot. Once that is hidden too, the legend leaves the
    // viewer.
    run("> hide Low\n");
    EXPECT_EQ(explained(), std::pair(std::string("High"), true));
    run("> hide High\n");
    EXPECT_EQ(explained(), std::pair(std::string(), false));
    // High is named first here, yet the legend returns to Low: the tie made by autolegend outlasts
    // the hiding and goes before the order.
    run("> show High, Low\n");
    EXPECT_EQ(explained(), std::pair(std::string("Low"), true));
    run("> delete Low\n");
    EXPECT_EQ(explained(), std::pair(std::string("High"), true));

    // The pressure is added in the loop. At 105 Pa the surface exists; at 1000 Pa it is empty, so
    // the legend passes to High although Level is shown and tied to it. The third round checks the
    // way back.
    const std::string level = "ISOSURFACE:Level\n Colour Mode = Variable\n Colour Variable = X\n Variable = Pressure\n"
                              " Value = ";
    for (const auto& [pressure, plot] : {std::pair{"105", "Level"}, {"1000", "High"}, {"105", "Level"}}) {
        run(level + pressure + " [Pa]\nEND\n> show Level\n> autolegend plot=Level, view=View 1\n");
        EXPECT_EQ(explained(), std::pair(std::string(plot), true)) << pressure;
    }
    run("> delete Level\n");

    run("POINT:Start\nEND\nSTREAMLINE:Lines\n Location List = Start\n Colour Mode = Variable\nEND\n> show Lines\n"
        "> autolegend plot=Lines, view=View 1\n");
    EXPECT_EQ(explained(), std::pair(std::string("Lines"), true));
    // The command reports an error because the streamlines lose their start, but the deletion
    // takes effect: the lines are empty from here on and High is explained instead.
    EXPECT_THROW(run("> delete Start\n"), Error);
    EXPECT_EQ(explained(), std::pair(std::string("High"), true));
    run("> hide High\n");
    // Lines was never hidden, but without a start it has nothing to draw, so it does not count as
    // a plot to explain.
    EXPECT_EQ(explained(), std::pair(std::string(), false));
    // A new point of the same name fills the lines again. As they kept their place in the view and
    // their tie to the legend, that is enough to bring the legend back.
    run("POINT:Start\nEND\n");
    EXPECT_EQ(explained(), std::pair(std::string("Lines"), true));
}

// Else a click on one object would send all others to the viewer once more.
TEST_F(VisibilityTest, WhatIsDrawnDoesNotDependOnWhatElseIsShown) {
    run("PLANE:Plane 2\nEND\n> show Plane 1, Plane 2\n");
    Reads::Stamp drawing;
    {
        // Ties what shouldDraw reads to the stamp. The block ends before the next command, so
        // nothing but this one question is recorded.
        const Reads::Calculation reading(drawing);
        EXPECT_TRUE(ViewerClient().shouldDraw(1, {"", "/PLANE:Plane 2", "", 0, "Cartesian", 0, false}, {}));
    }
    run("> hide Plane 1\n");
    // Hiding Plane 1 changes the view's list. The stamp of Plane 2 must not become outdated by it,
    // so the answer may not rest on the list as a whole.
    EXPECT_FALSE(drawing.isOutdated());
}

// Each case has a viewport of its own, and the scene was made in the first one.
TEST_F(VisibilityTest, TheSceneStaysInSightWhenACaseGoes) {
    reader.setInitialState([] { run(makeInitialObjects()); });
    for (const char* change : {"> unload case=Case duct\n", "> unload case=Case variant\n",
                               "> load filename=next.res, multifile=overwrite\n"}) {
        // Starts afresh for each change, since the round before has left one view and its own
        // cases behind.
        reader.clearAndReset();
        run("DATA READER:\n  Open in New View = On\nEND\n");
        load("duct.res", resultswriter::writeDuct);
        // Made while only the first case is loaded. The second case then opens View 2, and the
        // plane has to outlast the loss of either view.
        run("PLANE:Cut\n  Colour Mode = Variable\nEND\n> show Cut\n> autolegend plot=Cut\n");
        load("variant.res", resultswriter::writeDuctVariant, ", multifile=append");
        EXPECT_EQ(getViewportViews(true), (Names{"View 1", "View 2"}));
        resultswriter::writeDuct(folder + "next.res", 2);
        // Puts the folder before the file name in the load command. The unload commands contain no
        // "filename=" and stay as they are.
        run(StringUtilities::replaceSubstring(change, "filename=", "filename=" + folder));
        const Names views = getViewportViews(true);
        // Ends the test here if no view is left, as front() below needs one.
        ASSERT_EQ(views.size(), 1u) << change;
        // Which view remains is left open, so the legend's name is made from it: if View 2 stays,
        // "Default Legend View 2" is expected. Sets are compared because the order does not
        // matter.
        EXPECT_EQ(StringUtilities::stringToSet(shownIn(views.front()), ','),
                  (std::set<std::string>{"/WIREFRAME:Wireframe", "/PLANE:Cut",
                                         "/DEFAULT LEGEND:Default Legend " + views.front()}))
            << change;
    }
}
