/*
 * Drives the turbo page as a user would, through tabs, buttons, menus and the viewer, and compares
 * charts, pictures and engine values with known results. Each test makes its own User on a named
 * set of results, and most then answer the offer to initialize before they select a plot. In the
 * annulus the pressure rises from 1000 at the hub to 2000 at the shroud, so the value at a given
 * span can be worked out by hand. Several tests switch between the turbo page and the Outline,
 * because entering and leaving must give back the viewports, the cameras and the undo steps.
 */
#include "Orvo/journey/User.h"
#include "Orvo/src/base/TurboPlots.h"
#include "Orvo/src/charts/ChartView.h"
#include "Orvo/src/turbo/TurboViews.h"
#include "yol/GuiPlot/Plot.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiWidgets/ParamWgt.h"

#include <QTreeWidget>

namespace {

const QString viewports = "/VIEWPORT MANAGER";

// The question must be open as soon as the tab is shown, so this suits a fresh User whose machine
// is not initialized. A preference that suppresses the question would make it fail.
User& initialise(User& user) {
    EXPECT_EQ(user.tab("Turbo").box(), "Turbo Initialization: Auto-initialize all turbo components?");
    return user.press("Yes");
}

QString domainValue(User& user, const QString& domain, const QString& parameter) {
    return user.value(engine().getObjectPathByName(domain), parameter);
}

// Takes the first visible chart, so the plot that is applied must be a chart.
std::vector<Chart::Line> applyChart(User& user) {
    return user.press("Apply").visible<ChartView>().at(0)->getPlot().chart().lines;
}

// Within half a percent; gaps between domains don't count.
void expectConstant(std::vector<double> values, double expected) {
    // Gaps go first, so that the count below is of real values and an empty line cannot pass.
    std::erase_if(values, [](double value) { return std::isnan(value); });
    ASSERT_GE(values.size(), 10u);
    // The margin is relative with a floor: 1556 may be off by 7.78, while 0 and 1 may be off by
    // 0.1.
    for (const double value : values)
        ASSERT_NEAR(value, expected, std::max(0.005 * expected, 0.1));
}

TEST(Turbo, ChartsShowTheKnownPressuresOfTheAnnulus) {
    User user("annulus");
    initialise(user).select("Inlet to Outlet");
    expectConstant(applyChart(user).at(0).y, 1556);
    // A quarter of the way from 1000 to 2000 is 1250.
    user.select("Circumferential").type("Span", "0.25");
    const std::vector<double> around = applyChart(user).at(0).y;
    expectConstant(around, 1250);
    EXPECT_GE(around.size(), 360u) << "a wheel of many blades needs several in each passage";

    user.select("Hub to Shroud").type("Samples", "120");
    const Chart::Line profile = applyChart(user).at(0);
    // The profile has the pressure along x, unlike the two charts before it, so its ends are read
    // from x.
    EXPECT_NEAR(profile.x.front(), 1000, 5);
    EXPECT_NEAR(profile.x.back(), 2000, 10);
    EXPECT_EQ(applyChart(user.type("Samples", "12").press("Two Lines")).size(), 2u);
    // Both lines have the same profile, which makes their difference 0 and their ratio 1 at each
    // point.
    expectConstant(applyChart(user.choose("Display", "Difference (s2-s1)")).at(0).x, 0);
    expectConstant(applyChart(user.choose("Display", "Ratio (s2/s1)")).at(0).x, 1);

    // The ratio goes with its lines, and takes no variable along.
    EXPECT_EQ(applyChart(user.press("Single Line")).size(), 1u);
    EXPECT_TRUE(engine().getObjectsByType("USER SCALAR VARIABLE").empty());
    // Three chart plots have been used by now, and going back from two lines to one leaves three
    // line objects.
    EXPECT_EQ(engine().countObjectsByType("INTERNAL TURBO LINE"), 3);
    EXPECT_NEAR(user.evaluate("maxVal(Pressure)@Rotor"), 2000, 1);

    // Appending keeps the first case, so the chart has a line for each case, in the order of
    // loading.
    user.send("> load filename=" + user.makeResults("annulus-pump") + ", multifile=append\n");
    const std::vector<Chart::Line> ofCases = applyChart(user.select("Inlet to Outlet"));
    ASSERT_EQ(ofCases.size(), 2u);
    expectConstant(ofCases[0].y, 1556);
    expectConstant(ofCases[1].y, 6000);
}

TEST(Turbo, ViewsShowTheAnnulusAndGiveTheViewportsBack) {
    User user("annulus");
    // The user's layout differs from the turbo one in its split and its synchronization, so the
    // end of the test can tell whether both have come back.
    user.send("VIEWPORT MANAGER:\n  Viewport Layout = Vertical Split\n  Synchronize Visibility = On\nEND\n");
    // The flag is cleared here so that it reports just what the visit itself sends.
    engine().setZAQSentToEngineFlag(false);
    user.tab("Turbo").press("No").tab("Outline");
    EXPECT_FALSE(engine().getZAQSentToEngineFlag()) << "looking in is no change";

    // The first selection cannot show the plot yet: without an initialized machine showPlot turns
    // to the setup, which has the button. The plot is therefore selected again.
    user.tab("Turbo").select("Blade-to-Blade").press("Initialize All Components");
    user.select("Blade-to-Blade").press("Apply");
    // Mid-span lies halfway between 1000 and 2000; 7.5 is half a percent of 1500.
    EXPECT_NEAR(user.evaluate("areaAve(Pressure)@Blade to Blade Surface"), 1500, 7.5);
    const QImage bladeToBlade = user.picture();
    const QColor middle = bladeToBlade.pixelColor(bladeToBlade.rect().center());
    EXPECT_TRUE(middle.green() > 200 && middle.red() < 50 && middle.blue() < 50) << middle.name().toStdString();

    // The viewer's menus know the turbo plots.
    user.select("Meridional").press("Apply").clickInView({0.6, 0.5}, Qt::RightButton).menu("Color", "Velocity");
    // A choice in the viewer's menu must reach the legend and the panel alike, or the next Apply
    // would bring the old variable back.
    EXPECT_EQ(user.value(turbo::meridionalLegend, "Legend Title"), "Velocity");
    EXPECT_EQ(user.read("Variable"), "Velocity");
    user.select("Blade-to-Blade");
    EXPECT_LT(difference(user.picture(), bladeToBlade), 0.01) << "each view has kept its camera";
    user.select("Hub to Shroud").tab("3D Viewer").clickInView({0.5, 0.5}, Qt::RightButton).menu("Edit");
    EXPECT_TRUE(user.sees("Angular Shift"));

    // Copies belong to a domain, so the 12 for the rotor must not appear when the stator is
    // chosen.
    user.select("3D View").check("Hub").choose("Domain", "Rotor").type("# of Copies", "12").press("Apply");
    EXPECT_EQ(domainValue(user, "Rotor", "Number of Copies"), "12");
    EXPECT_EQ(user.choose("Domain", "Stator").read("# of Copies"), "1");

    // The ruler is not among the layout parameters that are kept on entry, so a change made on
    // this page outlives it.
    user.clickInView({0.05, 0.9}, Qt::RightButton).menu("Ruler").tab("Outline");
    EXPECT_EQ(user.value(viewports, "Ruler Visibility"), "Off") << "only the layout is the page's own";
    EXPECT_EQ(user.value(viewports, "Viewport Layout"), "Vertical Split");
    EXPECT_EQ(user.value(viewports, "Viewport 1 View"), "View 1");
    EXPECT_EQ(user.value(viewports, "Synchronize Visibility"), "On");
    EXPECT_FALSE(isShownIn("/VIEW:View 1", turbo::bladeToBladeSurface));
    // The state is saved after leaving, when the engine no longer holds a kept layout. The switch
    // to No Split then makes the scene differ from the file.
    user.send("> savestate filename=split.cst, mode=overwrite\nVIEWPORT MANAGER:\nViewport Layout = No Split\nEND\n");
    EXPECT_EQ(user.tab("Turbo").value(viewports, "Viewport 1 View"), "Turbo Regions View");

    // Read while the turbo page is open, the state must replace the No Split that was kept on
    // entry with its own Vertical Split.
    user.send("> readstate filename=split.cst, mode=overwrite, load=true\n").tab("Outline");
    EXPECT_EQ(user.value(viewports, "Viewport Layout"), "Vertical Split") << "of the scene that is shown now";
}

TEST(Turbo, AProbeInTheFlatViewLiesAtTheSpanThatIsShown) {
    User user("annulus");
    initialise(user).select("Blade-to-Blade").type("Span", "0.75").press("Apply").menu("Tools", "Probe");
    // The click gives a place in the unrolled view, and the span gives the height: 1000 + 0.75 *
    // 1000 = 1750.
    EXPECT_NEAR(user.clickInView({0.52, 0.4}).evaluate("probe(Pressure)@Probe Point"), 1750, 10);
    // Colouring by Z must not disturb the probe, which still reads the pressure, now at span 0.25.
    user.type("Span", "0.25").press("Contour").choose("Variable", "Z").press("Apply");
    EXPECT_NEAR(user.clickInView({0.52, 0.6}).evaluate("probe(Pressure)@Probe Point"), 1250, 10);
}

TEST(Turbo, OnlyChangesThatWereNotAppliedAreAskedAbout) {
    User user("annulus");
    initialise(user);
    engine().setZAQSentToEngineFlag(false);
    // Each of these pages applies or lays out something when it is shown, yet nothing may count as
    // a change to the scene.
    user.select("Meridional").select("Initialization").press("Three Views").select("Hub to Shroud").select("3D View");
    EXPECT_FALSE(engine().getZAQSentToEngineFlag()) << "looking is no change";
    user.select("Initialization").press("Single View").select("Blade-to-Blade");
    const QList<ParamWgt*> rows = user.visible<ParamWgt>();
    const auto shift = std::ranges::find(rows, "Angular Coord Shift", &ParamWgt::getName);
    ASSERT_NE(shift, rows.end());
    // The untouched row shows its default with the unit.
    EXPECT_EQ((*shift)->getValue(), "0 [degree]");
    // Each plot is edited and applied, so none of them has anything left to ask about when the
    // case is closed.
    user.type("Span", "0.25").press("Contour").press("Apply");
    user.select("Meridional").press("Vector").check("Show sample mesh").press("Apply");
    user.select("3D View").check("Hub").check("Show Mesh Lines").press("Apply").choose("Domain", "Rotor");
    user.select("Hub to Shroud").press("Two Lines").press("Apply");
    // New units change how values are displayed, and that must not be taken for typing.
    user.send("UNIT SYSTEM:\n  Preferred Units System = US Customary\nEND\n").menu("File", "Close");
    EXPECT_TRUE(user.box().startsWith("Close case")) << user.box().toStdString();

    // Each round starts by cancelling the box that the round before has left open, then makes one
    // edit that differs from what was applied.
    for (const QString plot : {"Blade-to-Blade", "3D View", "Hub to Shroud"}) {
        user.press("Cancel").select(plot);
        plot == "Blade-to-Blade" ? user.type("Span", "0.3")
        : plot == "3D View"      ? user.check("Shroud")
                                 : user.type("Samples", "12");
        user.menu("File", "Close");
        EXPECT_TRUE(user.box().contains("have not been applied")) << user.box().toStdString();
        // Apply in this box stores the edit and goes on to the usual question about closing.
        EXPECT_TRUE(user.press("Apply").box().startsWith("Close case")) << user.box().toStdString();
    }
    // The edit of the first round has reached the engine, so the box did more than dismiss it.
    EXPECT_EQ(user.press("Cancel").value(turbo::bladeToBladeSurface, "Span"), "0.3");
}

TEST(Turbo, UndoTakesBackWhatWasChangedBeforeALook) {
    User user("annulus");
    initialise(user).tab("Outline");
    // Sends the whole plane, so each call is one step to undo.
    const auto movePlane = [&user](const char* z) {
        user.send(QString("PLANE: Cut\n  Option = XY Plane\n  Z = %1 [m]\nEND\n").arg(z));
    };
    movePlane("0.1");
    movePlane("0.2");
    // These visits come between the change and the undo. If they made steps of their own, Undo
    // would take back one of them and leave the plane at 0.2.
    user.tab("Turbo").select("Blade-to-Blade").select("Meridional").select("Initialization").press("Three Views");
    user.tab("Outline").menu("Edit", "Undo");
    EXPECT_EQ(user.value("/PLANE:Cut", "Z"), "0.1 [m]");
    EXPECT_EQ(user.value(viewports, "Viewport 1 View"), "View 1");
    // Entering and leaving once more must not throw away what can be redone.
    EXPECT_EQ(user.tab("Turbo").tab("Outline").menu("Edit", "Redo").value("/PLANE:Cut", "Z"), "0.2 [m]");

    // The page comes back with the three views it had when it was left, so a single view is asked
    // for first.
    user.tab("Turbo").press("Single View").select("Blade-to-Blade");
    // Two separate applications: undo takes back 0.3 and stops at 0.7.
    user.type("Span", "0.7").press("Apply").type("Span", "0.3").press("Apply").menu("Edit", "Undo");
    EXPECT_EQ(user.read("Span"), "0.7") << "each change of a plot is a step";
}

TEST(Turbo, AFigureKeepsItsPlotWhileThePageGoesOn) {
    User user("annulus");
    initialise(user).select("Blade-to-Blade").type("Span", "0.25").press("Apply");
    // The figure is made at span 0.25 and the page then moves to 0.75, so the two surfaces must
    // give 1250 and 1750.
    user.menu("Insert", "Figure").press("OK").type("Span", "0.75").press("Apply");
    // Inserting a figure must not leave it in the viewport, or the page would go on in the
    // figure's view.
    EXPECT_EQ(user.value(viewports, "Viewport 1 View"), "Blade to Blade View");
    EXPECT_NEAR(user.evaluate("areaAve(Pressure)@Blade to Blade Surface"), 1750, 7.5);
    EXPECT_NEAR(user.evaluate("areaAve(Pressure)@Blade to Blade Surface Figure 1"), 1250, 7.5);
}

TEST(Turbo, AFigureWithoutCopiesFollowsThePage) {
    User user("annulus");
    initialise(user).select("Blade-to-Blade").press("Contour").press("Apply");
    // Without copies the figure shows the page's own objects, so a later change of plot type must
    // appear in it too.
    user.menu("Insert", "Figure").check("Make copies of objects", false).press("OK");
    const QImage page = user.press("Color").press("Apply").picture();
    EXPECT_EQ(user.value(viewports, "Viewport 1 View"), "Blade to Blade View");
    // Puts the figure in the viewport, to be compared with the picture of the page.
    user.send("VIEWPORT MANAGER:\n  Viewport 1 View = Figure 1\nEND\n");
    EXPECT_LT(difference(user.picture(), page), 0.001) << "with its legend";
}

TEST(Turbo, ATypingErrorLeavesThePlot) {
    User user("annulus");
    initialise(user).select("Blade-to-Blade").type("Span", "0.25").press("Apply");
    // One text is a malformed number and the other reads as the name of a variable, so each brings
    // a message of its own.
    for (const auto& [typed, message] : {QStringPair{"0.0.9", "'Span' must be a number, not '0.0.9'."},
                                         {"halfway", "Span: 'halfway' is not a variable"}}) {
        user.type("Span", typed).press("Apply");
        EXPECT_TRUE(user.box().contains(message)) << user.box().toStdString();
        user.press("OK");
        // Still the pressure at span 0.25: a refused value must not reach the surface.
        EXPECT_NEAR(user.evaluate("areaAve(Pressure)@Blade to Blade Surface"), 1250, 7.5);
    }
}

TEST(Turbo, NewViewsAreFittedAndAStateKeepsTheirCameras) {
    User user("annulus");
    // Viewport 2 gets View 3 instead of its usual view, so the end of the test sees whether the
    // assignment is given back as well as the split.
    user.send("VIEWPORT MANAGER:\n  Viewport Layout = Vertical Split\n  Viewport 2 View = View 3\nEND\n");
    const QImage machine = initialise(user).picture();
    user.select("Meridional").press("Apply").select("Blade-to-Blade").press("Apply").select("3D View");
    // The view of the regions must show the machine exactly as the initialisation view did, after
    // two other views have been fitted in between.
    EXPECT_EQ(difference(user.picture(), machine), 0);

    const QImage turned = user.drag({0.3, 0.3}, {0.6, 0.5}).picture();
    // The state is saved on the turbo page and opened by a new session, which goes through
    // resumeState. The kept layout travels in the state.
    user.send("> savestate filename=" + user.file("s.cst") + "\n").restart({"-t", user.file("s.cst")});
    EXPECT_LT(difference(user.picture(), turned), 0.001);
    EXPECT_TRUE(user.sees("Parts to Draw")) << "he goes on where he was";
    // Leaving in the new session gives back the layout from before the state was saved.
    EXPECT_EQ(user.tab("Outline").value(viewports, "Viewport 1 View"), "View 1");
    EXPECT_EQ(user.value(viewports, "Viewport Layout"), "Vertical Split");
    EXPECT_EQ(user.value(viewports, "Viewport 2 View"), "View 3");
}

TEST(Turbo, AnotherMachineInPlaceIsFittedAndOffersItsOwnDomain) {
    QImage bladeToBlade;
    {
        // The reference picture comes from a session that had no other machine before. The block
        // ends that User before the next one starts.
        User user("impeller");
        bladeToBlade = initialise(user).select("Blade-to-Blade").press("Apply").picture();
    }
    User user("annulus");
    // This becomes Figure 1, of the unrolled blades; the next line makes Figure 2, of the machine.
    initialise(user).select("Blade-to-Blade").press("Apply").menu("Insert", "Figure").press("OK");
    user.select("3D View").menu("Insert", "Figure").press("OK");
    applyChart(user.select("Blade Loading"));
    // Without multifile=append the new results replace the annulus in the running session, so
    // panels and views live on.
    user.send("> load filename=" + user.makeResults("impeller") + "\n").press("Initialize All Components");
    // The chart was applied for the annulus, whose domains are gone; it must now name the domain
    // of the impeller.
    EXPECT_EQ(user.select("Blade Loading").read("Domain"), engine().getObjectsByType("DOMAIN").at(0));
    const Chart::Line loading = user.visible<ChartView>().at(0)->getPlot().chart().lines.at(0);
    EXPECT_GE(loading.x.size(), 10u);
    EXPECT_LT(difference(user.select("Blade-to-Blade").picture(), bladeToBlade), 0.01);
    const QImage regions = user.select("3D View").picture();
    user.send("VIEWPORT MANAGER:\n  Viewport 1 View = Figure 2\nEND\n");
    // The figures were made with the first machine, so followMachine has to release their cameras
    // for them to match the page.
    EXPECT_LT(difference(user.picture(), regions), 0.001);
    user.send("VIEWPORT MANAGER:\n  Viewport 1 View = Figure 1\nEND\n");
    EXPECT_LT(difference(user.picture(), bladeToBlade), 0.01);
}

TEST(Turbo, EveryPlotOfThePassageComesWithoutABox) {
    User user("passage");
    initialise(user);
    // The order of the types counts: each is compared with the picture of the one before, so
    // neighbours must look different.
    const struct {
        QString plot, view;
        std::vector<QStringPair> types; // with the object that each shows
    } plots[] = {{turbo::bladeToBlade,
                  turbo::bladeToBladeView,
                  {{"Stream", turbo::bladeToBladeStream},
                   {"Vector", turbo::bladeToBladeVector},
                   {"Color", turbo::bladeToBladeSurface},
                   {"Contour", turbo::bladeToBladeContour}}},
                 {turbo::meridional,
                  turbo::meridionalView,
                  {{"Vector", turbo::meridionalVector},
                   {"Outline", turbo::meridionalSurface},
                   {"Color", turbo::meridionalSurface},
                   {"Contour", turbo::meridionalContour}}}};
    for (const auto& [plot, view, types] : plots) {
        user.select(plot);
        for (const auto& [type, object] : types) {
            const QImage before = user.picture();
            // A type that changed nothing would leave the picture as it was.
            EXPECT_GT(difference(user.press(type).press("Apply").picture(), before), 0.001) << type.toStdString();
            EXPECT_TRUE(isShownIn(view, object)) << type.toStdString();
        }
        // By now the last type is shown, and the object of the first must have gone from the view.
        EXPECT_FALSE(isShownIn(view, types.front().second));
    }
    // The second promotion finds the first set of names taken, so its objects are called "Copy 1".
    for (int copy = 0; copy < 2; ++copy)
        user.rightClick("Meridional").menu("Promote to General Mode");
    // The second contour must point to the surface of its own set, not to the page's or to that of
    // the first copy.
    EXPECT_EQ(user.value("/CONTOUR:Meridional Contour Copy 1", "Colour Variable"),
              "Pressure ACA on Meridional Surface Copy 1");
    user.send("> delete Meridional Contour Copy, Meridional Contour Copy 1\n");

    // Both sides of the blade run from its leading to its trailing edge, and meet there.
    const Chart::Line loading = applyChart(user.select("Blade Loading")).at(0);
    // Gives the spread of the values within 0.03 of x, so 0.4 takes in 0.37 to 0.43. With fewer
    // than two points it gives -1, which makes "at least 0" a check that both sides reach that
    // end.
    const auto rangeAt = [&](double x) {
        std::vector<double> near;
        for (size_t i = 0; i < loading.x.size(); ++i)
            if (std::abs(loading.x[i] - x) < 0.03)
                near.push_back(loading.y[i]);
        return near.size() < 2 ? -1 : std::ranges::max(near) - std::ranges::min(near);
    };
    // Away from the edges the two sides of the blade must differ clearly in pressure.
    EXPECT_GT(rangeAt(0.4), 10000);
    EXPECT_GE(rangeAt(0), 0);
    EXPECT_GE(rangeAt(1), 0);

    applyChart(user.select("Hub to Shroud").press("Two Lines").choose("Display", "Difference (s2-s1)"));
    // Going to the Outline and back tests that the page remembers its three views.
    user.select("Initialization").press("Three Views").tab("Outline").tab("Turbo");
    EXPECT_TRUE(showsThreeViews());
    // Initializing anew must take the chart from the difference of two lines back to a single
    // line.
    user.press("Uninitialize All Components").press("Initialize All Components").select("Hub to Shroud");
    EXPECT_EQ(user.visible<ChartView>().at(0)->getPlot().chart().lines.size(), 1u);
}

TEST(Turbo, AWrongHubIsRedUntilItsEditorMendsIt) {
    User user("annulus");
    const auto isRed = [&] {
        // The tree marks a faulty component by the colour of its text, so the row is found by its
        // label and its colour compared.
        const QTreeWidget* tree = user.visible<QTreeWidget>().at(0);
        return tree->findItems("Rotor (Rotor)", Qt::MatchRecursive).at(0)->foreground(0).color() == Qt::red;
    };
    // The inlet is a region of the rotor but no hub, so initializing the component fails.
    initialise(user).select("Stator (Stator)").select("Rotor (Rotor)").choose("Hub", "Rotor inlet").press("Apply");
    EXPECT_TRUE(user.box().contains("Cannot initialize component 'Rotor'"));
    user.press("OK");
    EXPECT_TRUE(isRed());
    // The failure stays with the rotor; its neighbour remains initialized.
    EXPECT_EQ(domainValue(user, "Stator", "Initialized Components"), "Stator");
    // Initialize applies the corrected hub too, without an Apply before it.
    user.choose("Hub", "Rotor hub").press("Initialize");
    EXPECT_FALSE(isRed());
    EXPECT_EQ(domainValue(user, "Rotor", "Initialized Components"), "Rotor");
}

TEST(Turbo, ComponentsOfOneDomainAreSetUpOneByOne) {
    User user("impeller");
    const QString domain = engine().getObjectsByType("DOMAIN").at(0);
    // Both labels carry the same domain, so the name of the component has to tell them apart.
    const QString impeller = "Impeller (" + domain + ")", diffuser = "Diffuser (" + domain + ")";
    const auto initialised = [&] { return domainValue(user, domain, "Initialized Components"); };
    user.tab("Turbo").press("No").rightClick(impeller).menu("Initialize");
    EXPECT_EQ(initialised(), "Impeller");
    user.rightClick(diffuser).menu("Initialize");
    // The list has the same order whichever component came first, as the last tick below shows
    // again.
    EXPECT_EQ(initialised(), "Diffuser,Impeller");
    // Clearing the tick uninitializes this component and must leave the other in the list.
    user.tick(impeller, false);
    EXPECT_EQ(initialised(), "Diffuser");
    user.tick(impeller);
    EXPECT_EQ(initialised(), "Diffuser,Impeller");

    const QString hub = user.select(diffuser).read("Hub");
    // Each component has a hub of its own although they share a domain.
    EXPECT_NE(user.select(impeller).read("Hub"), hub);
    // A change to one component must neither overwrite the regions of the other nor drop either
    // from the list.
    EXPECT_EQ(user.choose("Blade", " ").press("Apply").select(diffuser).read("Hub"), hub);
    EXPECT_EQ(initialised(), "Diffuser,Impeller");
}

TEST(Turbo, MacrosGiveTheKnownFigures) {
    // A null inlet marks a macro that asks for the number of blades instead of two regions.
    struct Run {
        const char *macro, *inlet, *outlet;
        std::map<QString, double> figures;
    };
    const char *front = "Stator Inlet", *back = "Rotor Outlet";
    // Swapping front and back runs a machine as its opposite. For the liquid the efficiency is
    // then the reciprocal, 1 / 0.8558 or about 1.1685; for the gas 1.1132 is not 1 / 0.876, so it
    // is given by itself.
    const std::map<QString, std::vector<Run>> runs = {
        {"annulus-compressor",
         {{"Gas Compressor Performance", front, back, {{"Turbo Compressor Isentropic Efficiency", 0.876}}},
          {"Gas Turbine Performance", back, front, {{"Turbo Turbine Isentropic Efficiency", 1.1132}}}}},
        {"passage", {{"Gas Turbine Performance", front, back, {{"Turbo Turbine Outlet Total Temperature", 460}}}}},
        {"annulus-pump",
         {{"Pump Performance", front, back, {{"Turbo Pump Head", 10}, {"Turbo Pump Efficiency", 0.8558}}},
          {"Liquid Turbine Performance", back, front, {{"Turbo Liquid Turbine Efficiency", 1 / 0.8558}}},
          {"Fan Noise", nullptr, nullptr, {{"Fan Tone Frequency", 191}}}}}};
    for (const auto& [results, macros] : runs) {
        User user(results);
        initialise(user);
        for (const Run& run : macros) {
            user.select(run.macro).choose("Rotor Blades", "Rotor Blade");
            if (run.inlet)
                user.choose("Inlet Region", run.inlet).choose("Outlet Region", run.outlet);
            else
                user.type("Number of Blades", "12");
            EXPECT_TRUE(user.press("Calculate").sees("The macro has run."));
            // Half a percent of each figure is allowed: a head of 10 may be off by 0.05.
            for (const auto& [name, value] : run.figures)
                EXPECT_NEAR(user.evaluate(name), value, 0.005 * value) << name.toStdString();
        }
    }
}

// One side alone has many times the torque of the blade.
TEST(Turbo, MacrosTakeBladesWhole) {
    User user("annulus-compressor");
    const QString rotor = engine().getObjectPathByName("Rotor");
    // The engine is told directly that the hub region belongs to the blade, to get a blade of two
    // regions from results that have none.
    initialise(user).perform([&] { // two sides of a blade, for once
        engine().setParameters({{rotor, {{"Blade Region", "Rotor Blade, Rotor Hub"}}}});
    });
    user.select("Gas Compressor Performance").choose("Rotor Blades", "Rotor Blade");
    user.choose("Inlet Region", "Stator Inlet").choose("Outlet Region", "Rotor Outlet").press("Calculate");
    // Choosing one of the two regions is refused, and the message names the one that is missing.
    EXPECT_TRUE(user.box().contains("'Rotor Hub' is a part of the same blades.")) << user.box().toStdString();
    user.press("OK");
    // Both regions are entered as a list, straight into the row.
    for (ParamWgt* row : user.visible<ParamWgt>())
        if (row->getName() == "Rotor Blades")
            row->edit("Rotor Blade, Rotor Hub");
    EXPECT_TRUE(user.press("Calculate").sees("The macro has run."));
    // The combined region must have the sum of both areas, so that neither part is left out or
    // counted twice.
    EXPECT_NEAR(user.evaluate("area()@Rotor Blade and Rotor Hub"),
                user.evaluate("area()@Rotor Blade + area()@Rotor Hub"), 1e-4);
}

} // namespace
