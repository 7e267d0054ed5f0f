/*
 * Acts as a user who writes tables, comments, charts, figures and templates, and checks what the
 * report shows, publishes and keeps. Objects are made through the widgets or by text sent to the
 * engine. The outcome is read from the screen, from parameters of the engine or from the files
 * that were written. The tests share no state, since each makes its own user.
 */
#include "Orvo/src/base/ConfigStore.h"
#include "Orvo/src/base/MainWindowIF.h"
#include "Orvo/src/reports/tests/ReportsUser.h"
#include "yol/GuiProxy/EngineInterface.h"

#include <QPlainTextEdit>
#include <QStatusBar>
#include <QTextBrowser>

namespace {

TEST(Reports, ShowAndPublishWhatWasTyped) {
    ReportsUser user("duct");
    QImage picture(40, 30, QImage::Format_RGB32);
    picture.fill(Qt::green);
    // The blank and the "#" have to be encoded when the page refers to this file.
    picture.save(user.file("a #1.png"));
    // These characters mean something in HTML or in the engine's text, or get lost easily, as the
    // second of two blanks does. They have to come through typing, saving and publishing.
    const QString words = "Größe #1 < 2 &  more";
    user.menu("Insert", "Comment").name("Note").type("Heading", "Für #2");
    QTextEdit* body = user.visible<QTextEdit>().at(0);
    user.type({}, words, 2);
    user.perform([body] { body->selectAll(); }).press("Bold Text").press("Insert HTML Link");
    // The quote and the angle brackets would end the attribute too early if they stood in the page
    // as they are. The published page is checked for their entities below.
    user.type("Enter a URL", "http://example.org/?a=\"><b>&c").press("OK");
    user.perform([body] { body->moveCursor(QTextCursor::End); }).press("Insert Picture").chooseFile("a #1.png");
    user.perform([body] { QTest::keyClicks(body, "end"); });
    // Saving the state must leave the open editor as it is, and a new run that loads the file has
    // to show the same text.
    const QString typed = body->toPlainText();
    user.menu("File", "Save State As").chooseFile("s.cst");
    EXPECT_EQ(body->toPlainText(), typed);
    user.restart({"-t", user.file("s.cst")}).doubleClick("Note");
    EXPECT_EQ(user.visible<QTextEdit>().at(0)->toPlainText().toStdString(), typed.toStdString());

    user.send("TABLE: T\nTABLE CELLS:\nA1 = \"=areaAve(Pressure)@Outlet\"\nEND\nEND\n"
              "LINE: L\nPoint 1 = 0, 0.5, 0.5\nPoint 2 = 2, 0.5, 0.5\nEND\n"
              "CHART: C\nDefault Chart X Variable = X\nDefault Chart Y Variable = Pressure\n"
              "CHART SERIES: S\nLocation = L\nEND\nEND\n");
    user.menu("Insert", "Figure").name("F");
    user.doubleClick("T").type("Caption", "Cells #3").press("Apply");
    user.doubleClick("Title Page").type("Title", "A & B #4").press("Refresh Preview");
    const QString preview = user.visible<QTextBrowser>().at(0)->toPlainText();

    user.press("Publish").type("File", "out").press("More Options").choose("Figure Size", "512 x 384 (Standard)");
    // Two dialogs are answered, first the options and then the publishing itself.
    user.press("OK").press("OK");
    // The file is there from the first time, so publishing it again asks in a box that ends with
    // its name. After Cancel the dialog is still open, and the other format leads to a new file
    // without a question.
    user.press("Publish").type("File", "out").press("OK");
    EXPECT_TRUE(user.box().endsWith("out.htm")) << user.box().toStdString();
    user.press("Cancel").choose("Format", "Text").press("OK");
    EXPECT_TRUE(mainWindow().statusBar()->currentMessage().endsWith("out.txt"));
    user.press("Publish").choose("Format", "QRB").press("OK");
    // The preview and the text file have to agree on the contents. The pressure is the calculated
    // value of cell A1, so its expression alone would not do.
    for (const QString& text : {preview, user.contents("out.txt")})
        for (const char* part : {"Für #2", "Größe #1 < 2 &", "1.200e+02 [Pa]", "Cells #3", "A & B #4"})
            EXPECT_TRUE(text.contains(part)) << part << " in\n" << text.toStdString();
    const QString page = user.contents("out.htm");
    EXPECT_TRUE(page.contains("href=\"http://example.org/?a=&quot;&gt;&lt;b&gt;&amp;c\"")) << page.toStdString();
    EXPECT_TRUE(page.contains("font-weight:700"));
    QList<int> widths;
    // Opens the pictures that the page refers to and counts them by width. The chosen size of 512
    // holds for what the report draws, while the inserted picture keeps its width of 40.
    for (const auto& source : QRegularExpression("<img[^>]* src=[\"']([^\"']+)").globalMatch(page))
        widths << QImage(user.file(QUrl(source.captured(1)).path())).width();
    EXPECT_EQ(widths.count(512), 2); // the figure and the chart
    EXPECT_EQ(widths.count(picture.width()), 1);
    // The file is a zip archive, and these begin with "PK".
    EXPECT_TRUE(user.contents("out.qrb").startsWith("PK"));
}

TEST(Reports, ThePreviewTellsWhenItIsOld) {
    ReportsUser user("pump");
    // The plane is shown in a figure of the report, so that changes to it concern the preview.
    user.send("TABLE: T\nTABLE CELLS:\nA1 = \"=maxVal(Pressure)@Chamber\"\nEND\nEND\nPLANE:P\nEND\n"
              "> setViewportView view=/VIEW:Figure 1, viewport=1\n> show P, view=Figure 1\n");
    user.tab("Report Viewer");
    const QString notice = "press Refresh";
    EXPECT_FALSE(user.sees(notice));
    // A timestep, a cell, the place of an object and its look: each has to bring the notice.
    // Refresh takes it away again, so the next change starts from a preview that is up to date.
    for (const char* change :
         {"> load case=Case pump, timestep=3\n", "TABLE: T\nTABLE CELLS:\nB1 = \"mine\"\nEND\nEND\n",
          "PLANE:P\nX = 0.01 [m]\nEND\n", "PLANE:P\nTransparency = 0.5\nEND\n"}) {
        EXPECT_TRUE(user.send(change).sees(notice)) << change;
        EXPECT_FALSE(user.press("Refresh").sees(notice)) << change;
    }
    EXPECT_FALSE(user.send("> report save, format=HTML, name=out\n").sees(notice)) << "publishing changes nothing";
}

TEST(Reports, OfADesignStayTheSameBesideAnother) {
    ReportsUser user("duct");
    // Places and values depend on the x of the outlet, and colours on variables and their ranges.
    // Whatever were evaluated for the other design could therefore end up elsewhere or look
    // different.
    user.send("TABLE: Table\nTABLE CELLS:\nA1 = \"=maxVal(Pressure)@Cut\"\nA2 = \"=area()@Iso\"\nEND\nEND\n"
              "TEXT: Note\nTEXT ITEM: Text Item 1\nText Item Active = On\nEmbed Auto Annotation = On\n"
              "Auto Annotation Type = Expression\nAuto Annotation Expression = maxVal(X)@Outlet\nEND\nEND\n"
              "PLANE: Cut\nX = 0.25 * maxVal(X)@Outlet\nColour Mode = Variable\nColour Variable = Pressure\n"
              "Range = Global\nEND\nISOSURFACE: Iso\nVariable = X\nValue = 0.8 * maxVal(X)@Outlet\nEND\n"
              "CONTOUR: Bands\nLocation List = Iso\nColour Variable = Y\nEND\n"
              "VECTOR: Arrows\nLocation List = Cut\nEND\nPOINT: Spot\nPoint = 0.5 * maxVal(X)@Outlet, 0.5, 0.5\nEND\n"
              "LINE: Centre\nPoint 1 = 0, 0.5, 0.5\nPoint 2 = 0.5 * maxVal(X)@Outlet, 0.5, 0.5\nEND\n"
              "CHART: Rise\nDefault Chart X Variable = X\nDefault Chart Y Variable = Pressure\n"
              "CHART SERIES: S\nLocation = Centre\nEND\nEND\n"
              "CHART: Heap\nChart Type = Histogram\nDefault Chart X Variable = Pressure\n"
              "CHART SERIES: S\nLocation = Cut\nEND\nEND\n"
              "> show Cut, Bands, Arrows, Note, Spot, Centre, Wireframe\n");
    user.menu("Insert", "Figure").name("F");
    // Returns the page from its last "User Data" on, without the running numbers of tables and
    // without the name of the file. "Table 3" and "before" vanish, for example, so that what still
    // differs is a difference in content.
    const auto publish = [&user](const QString& name) {
        user.send("> report save, format=HTML, outdir=., name=" + name + "\n");
        const QString page = user.contents(name + ".htm");
        return page.mid(page.lastIndexOf("User Data"))
            .remove(QRegularExpression("(Table |TABLE)\\d+"))
            .replace(name, "");
    };
    const QString before = publish("before");
    // The plane lies at a quarter of the outlet's x, 0.25 * 2 = 0.5, where the pressure is 105 Pa.
    // Without this value the comparisons below might compare pages that show nothing.
    ASSERT_TRUE(before.contains("1.050e+02 [Pa]")) << before.toStdString();
    const auto expectTheSame = [&](const char* when) {
        EXPECT_EQ(publish("after").toStdString(), before.toStdString()) << when;
        // The pictures lie in a folder named after the page, so those of the two reports pair up
        // by their file names.
        for (const QString& name : QDir(user.file("before_files")).entryList({"Chart*.png", "Figure*.png"}))
            EXPECT_LT(difference(QImage(user.file("before_files/" + name)), QImage(user.file("after_files/" + name))),
                      1e-5)
                << when << ": " << name.toStdString();
    };
    user.send("> load filename=" + user.makeResults("duct-variant") + ", multifile=append\n");
    expectTheSame("loaded");
    // Opening an object on its page must store nothing. A page that wrote the current case into
    // the object, for example, would change the next report.
    for (const char* name : {"Table", "Note", "Cut", "Iso", "Bands", "Arrows", "Rise", "Heap", "Centre", "Spot", "F"})
        user.doubleClick(name);
    expectTheSame("looked at");
    user.tab("Report Viewer").press("Refresh");
    EXPECT_FALSE(user.sees("press Refresh"));
    expectTheSame("previewed");
    EXPECT_FALSE(user.sees("press Refresh")) << "publishing changes nothing";
    user.doubleClick("Rise").press("Apply");
    EXPECT_EQ(user.value("/CHART:Rise", "Default Case Name"), "") << "it shows the new lines from now on";
    // Since Apply the chart draws the lines of the second design too. Naming the first one brings
    // back the picture that the checks below compare with.
    user.send("CHART: Rise\nDefault Case Name = Case duct\nEND\n");
    // Comparing the cases must not change a report that was made for one of them.
    user.send("DATA READER:\nCASE COMPARISON:\nCase Name 1 = Case duct\nCase Name 2 = Case duct-variant\n"
              "Mode Is Active = On\nEND\nEND\n");
    expectTheSame("compared");
    user.send("> unload case=Case duct-variant\n");
    expectTheSame("alone again");
}

TEST(Reports, EscapeStopsTheirFigures) {
    ReportsUser user("duct");
    QString figures;
    // Forty figures keep the report busy long enough for the key to arrive in the middle.
    for (int i = 1; i <= 40; ++i)
        figures += QString("> setViewportView view=/VIEW:F%1, viewport=1\n").arg(i);
    user.send(figures);
    bool hasBegun = false;
    // Progress tells that the work has really begun; an Escape before that would interrupt
    // nothing.
    QObject::connect(&engine(), &EngineInterface::progress, &mainWindow(),
                     [&](int, const QString&) { hasBegun = true; });
    QTimer impatience;
    // The command does not return before the report is done or interrupted, so the key has to come
    // from a timer that fires meanwhile.
    impatience.callOnTimeout([&] {
        if (hasBegun && ConfigStore::instance()->isProcessing()) {
            // One Escape is enough, and another could close the box that is read below.
            impatience.stop();
            QTest::keyClick(&mainWindow(), Qt::Key_Escape);
        }
    });
    user.perform([&] {
        impatience.start(1);
        mainWindow().run("refreshReport");
    });
    EXPECT_EQ(user.box(), "Information: Operation interrupted.");
    user.press("OK");
}

TEST(Reports, ACommentGoesThroughAFileAndFollowsUndo) {
    ReportsUser user;
    const auto body = [&user] { return user.visible<QTextEdit>().at(0)->toPlainText(); };
    user.tab("Comment Viewer").press("New Comment");
    // The dialog has the focus in the field for the name, so the keys go there without looking for
    // it by its label.
    user.perform([] { QTest::keyClicks(QApplication::activeModalWidget()->focusWidget(), "First"); }).press("OK");
    // The angle brackets have to come back from the HTML file as text and not as a tag.
    user.type({}, "one\n<two>", 2).press("Save Comment").chooseFile("c.htm");
    // The dialog proposes a name that is still free.
    EXPECT_EQ(user.press("Open Comment").read("Comment Name"), "Comment 1");
    user.type("Comment Name", "Second").chooseFile("c.htm");
    EXPECT_TRUE(user.sees("<b>Second</b>"));
    // Trimmed, because blank lines around the text do not matter here.
    EXPECT_EQ(body().trimmed(), "one\n<two>");
    user.doubleClick("First").type({}, "three", 2).menu("Edit", "Undo");
    // Another comment was open in between, yet Undo has to bring back the text of this one.
    EXPECT_EQ(body(), "one\n<two>");
    user.send("> delete /COMMENT:First\n");
    // The deleted comment was the open one, so the page asks for another although "Second" still
    // exists.
    EXPECT_TRUE(user.sees("Select 'New'"));
}

TEST(Reports, OnlyWhatIsTypedWithinALinkBelongsToIt) {
    ReportsUser user;
    user.menu("Insert", "Comment").name("Note").type({}, "link", 2);
    QTextEdit* body = user.visible<QTextEdit>().at(0);
    user.perform([body] { body->selectAll(); }).press("Insert HTML Link");
    user.type("Enter a URL", "http://example.org").press("OK");
    user.perform([body] {
        // The text fills just the first line, so a click in the middle of the editor puts the
        // cursor at its end, right behind the link.
        QTest::mouseClick(body->viewport(), Qt::LeftButton, {}, body->viewport()->rect().center());
        QTest::keyClicks(body, " after");
        body->moveCursor(QTextCursor::Start);
        QTest::keyClicks(body, "before ");
        // "before " ends at position 7, so two steps lead to 9, between "li" and "nk". What is
        // typed there lies within the link.
        for (int step = 0; step < 2; ++step)
            body->moveCursor(QTextCursor::Right);
        QTest::keyClicks(body, "mm");
    });
    ASSERT_EQ(body->toPlainText(), "before limmnk after");
    // A cursor tells the format of the character before it. Position 13 therefore stands for the
    // "k", the last letter of the link, and 14 for the blank after it.
    for (const auto& [position, isLink] :
         {std::pair{3, false}, {9, true}, {11, true}, {13, true}, {14, false}, {16, false}}) {
        QTextCursor cursor(body->document());
        cursor.setPosition(position);
        EXPECT_EQ(cursor.charFormat().isAnchor(), isLink) << position;
    }
}

TEST(Reports, SectionsAreEditedByTheirTables) {
    ReportsUser user("duct");
    user.doubleClick("Mesh Report").check("Hexahedra").check("Nodes", false).press("Apply");
    user.doubleClick("Mesh Information for duct");
    EXPECT_FALSE(user.sees("Minimum Face Angle"));
    // Without the nodes the other columns move up, so the elements stand in B and the hexahedra in
    // C.
    EXPECT_EQ(user.shown("B1") + "," + user.shown("C1"), "Elements,Hexahedra");
    user.doubleClick("Report").choose("Figure Size", "Custom").type("Width", "300").press("Apply");
    // The engine keeps separate settings for the preview and for publishing, and one choice on the
    // page has to reach both.
    for (const QString use : {"PREVIEW", "PUBLISH"})
        EXPECT_EQ(user.value("/REPORT/" + use + "/OUTPUT SETTINGS", "Custom Figure Size Width"), "300");
}

TEST(Reports, FiguresThatAreFittedForAReportHaveTheirCamerasAgainAfterIt) {
    ReportsUser user("duct");
    const QImage fitted = user.menu("Insert", "Figure").name("Near").picture();
    const QImage placed = user.drag({0.5, 0.5}, {0.6, 0.3}, Qt::MiddleButton).picture();
    // The drag has to move the view noticeably, or the comparisons below would prove nothing.
    EXPECT_GT(difference(fitted, placed), 0.01);
    user.doubleClick("Report").check("Fit all figures in the viewport before generation.").press("Apply");
    // Making the report fits the figure into the viewport. Afterwards the user has to find the
    // camera as he left it.
    user.send("> report save, format=HTML, outdir=., name=out\n").tab("3D Viewer");
    EXPECT_LT(difference(placed, user.picture()), 0.002);
    // Going to another view and back shows the figure anew, so its own camera has to be right too
    // and not just the picture that was left in the viewport.
    user.press("Near").menu("View 1").press("View 1").menu("Near");
    EXPECT_LT(difference(placed, user.picture()), 0.002);
}

TEST(Reports, ATemplateOfTheCurrentStateServesInTheNextRun) {
    ReportsUser user("duct");
    user.send(
        "REPORT:\nREPORT PROPERTIES:\nKeywords = pipe,water\nEND\nEND\nCOMMENT: Mine\nComment Text = Hello\nEND\n");
    user.menu("File", "Report", "Report Templates").press("Add template").press("From current state");
    // The name is taken by a template that is already there, so the dialog has to refuse it and
    // let the user choose another.
    user.type("Save to", "own.cst").type("Name", "Generic Report").type("Description", "first").press("OK");
    EXPECT_TRUE(user.box().contains("already used")) << user.box().toStdString();
    user.press("OK");
    user.name("Own").select("Own").press("Edit properties");
    // Quotes, bars, "#" and a line that begins with ">" have a meaning in records or in the
    // engine's text. In a description they have to stay plain text.
    user.type("Description", "a \"b\" #1, c|d\n>quit").name("Mine 2").press("Close");
    // The keywords of the current report go into the file of the template; a blank after the comma
    // makes no difference.
    EXPECT_TRUE(user.contents("own.cst").contains(QRegularExpression("Keywords = pipe, ?water")));

    // A copy has the same name within it, and must not take the place of the first.
    QFile::copy(user.file("own.cst"), user.file("copy.cst"));
    // The new run has other results, so that the last check can tell them from those the template
    // was made with.
    user.restart({"-f", user.makeResults("duct", "other.res")});
    while (QApplication::activeModalWidget())
        user.press("OK");
    user.menu("File", "Report", "Report Templates").press("Add template").type("File", user.file("copy.cst"));
    // Double quotes have become single ones and the line break a blank, so that the description
    // fits into one quoted field of a record.
    EXPECT_EQ(user.visible<QPlainTextEdit>().at(0)->toPlainText(), "a 'b' #1, c|d >quit");
    user.name("Copy");
    user.select("Copy").press("Delete");
    // Deleting the copy must leave "Mine 2", which is used next, in the list.
    EXPECT_FALSE(user.hasItem("Copy"));
    user.doubleClick("Mine 2");
    EXPECT_EQ(user.value("/COMMENT:Mine", "Comment Text"), "Hello");
    // The template brings the saved comment, but the results loaded in this run stay.
    EXPECT_EQ(user.value("/DATA READER", "Current Case List"), "Case other");
}

} // namespace
