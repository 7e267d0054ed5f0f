/*
 * Tells the user what to expect of results that he loads, and asks him before a load that may go
 * wrong. The notices are records that pair a preference and texts with a test on the file; one is
 * shown when its preference is on and its test holds. One record is for the time before a load and
 * is shown at most once per LoadNotices object, the table afterLoad is for the time after it. The
 * two free functions at the end return true when loading may go on.
 */
#include "Orvo/src/app/LoadNotices.h"

#include "Orvo/src/base/ConfigStore.h"
#include "Orvo/src/base/Names.h"
#include "Orvo/src/base/Queries.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiApplication/PreferencesIF.h"
#include "yol/GuiProxy/EngineInterface.h"

namespace {

// The test is a plain function pointer, so the lambdas in the tables can't capture anything: all
// they need must come from the file or from global functions.
struct Notice {
    const char* preference;
    const char* title;
    const char* text;
    bool (*appliesTo)(const ResultsFile&);

    // Read anew at each call, so a notice that is turned off stays away from the next load on.
    bool isWanted() const { return preferences().getBoolValue(preference); }
    void show() const { MessageHandler::displayNotice(preference, QUserMsg(title), QUserMsg(text)); }
};

// Shares its preference with the multi-configuration notice in afterLoad: who turns off one turns
// off both.
const Notice sequence = {
    "Show Multi Config File Load Warning", "Process Multiple Results as a Sequence",
    "Post-processing multiple results or configurations as a sequence works best when changes between results are "
    "limited to topology and simple physics settings. For other cases, not all post-processing features may work as "
    "expected.",
    [](const ResultsFile& file) {
        // The list is separated by commas, so a comma means at least two configurations: "a,b"
        // passes, "a" doesn't. The type is compared first, which spares the engine the question
        // for other files.
        return file.type == fileKinds::trov && engine().getResFileConfigFileList(file.path, file.type).contains(',');
    }};

const Notice afterLoad[] = {
    {"Show Immersed Solid Domain List Warning", "Immersed Solid Domain List",
     "This case contains immersed solid domains. To make plots in these domains (cut planes, contours, etc.), please "
     "use All Immersed Solids filter instead of All Domains.",
     [](const ResultsFile& file) { return doesFileHaveImmersedSolids(file.path); }},
    {"Show Multi Config File Load Warning", "Drelin Multi-Configuration Case",
     "The DRELIN case loaded has changing topology. Post-processing these cases in Lumora is subject to some "
     "restrictions, as documented in the section \"Limitations with DRELIN Files\"",
     [](const ResultsFile& file) {
         return file.type == fileKinds::drelin && doesFileHaveMultiConfigurations(file.path);
     }},
    {"Show Warning for Multiple Reference Frame Velocities", "Drelin Multiple Reference Frames File",
     "The Drelin case loaded has Multiple Reference Frames. 'Velocity in Stn Frame' should be plotted in Lumora as an "
     "equivalent to 'Velocity' in Drelin.",
     [](const ResultsFile& file) {
         return file.type == fileKinds::drelin && warnForMultipleReferenceFrameVelocities(file.path);
     }},
    {"Show Transient Blade Row Processing Warning", "Transient Blade Row Post-processing",
     "You loaded a Transient Blade Row (TBR) case. \nPlease see the documentation for correct \nprocedures on "
     "processing TBR cases and limitations.",
     [](const ResultsFile& file) { return isFileTBR(file.path); }},
};

// Unlike the notices above, this comes once for each file, as the text is the file's own. An empty
// history shows nothing.
void showFileHistory(const ResultsFile& file) {
    static const QString preference = "Show Constructed Drelin File History on Load";
    if (file.type != fileKinds::drelin || !preferences().getBoolValue(preference))
        return;
    if (const QString history = getInfoMessagesForCase(file.path); !history.isEmpty())
        MessageHandler::displayNotice(preference, QUserMsg("File Load Information"), history);
}

} // namespace

void LoadNotices::showBeforeLoad(const ResultsFile& file, const QString& multiConfigurationOption) {
    // The flag is exchanged last, after all other conditions hold. So a file that needs no notice
    // doesn't use up the single showing: if only the second of three files qualifies, the notice
    // comes with the second.
    if (multiConfigurationOption == multiConfiguration::singleCase && sequence.isWanted() && sequence.appliesTo(file) &&
        !std::exchange(isSequenceExplained_, true))
        sequence.show();
}

void LoadNotices::showAfterLoad(const std::vector<ResultsFile>& files) {
    // One notice stands for all files: three transient blade row cases bring it up once. The
    // preference is asked first, so the files aren't examined for a notice that is turned off.
    for (const Notice& notice : afterLoad)
        if (notice.isWanted() && std::ranges::any_of(files, notice.appliesTo))
            notice.show();
    std::ranges::for_each(files, showFileHistory);
    // This warning has no preference, so it can't be turned off. It too comes once, however many
    // cases are incomplete.
    if (std::ranges::any_of(
            files, [](const ResultsFile& file) { return isFileTBR(file.path) && !isTBRFCComplete(file.path); }))
        MessageHandler::displayMessage(
            QUserMsg("Case appears to be incomplete. Some or all solution variables may not be available."),
            QMessageBox::Warning);
}

bool confirmLoadWarning(const QString& text) {
    // The answer is the index of the button, so "Proceed" must stay first in the list.
    return MessageHandler::ask(QUserMsg("Warning"), text, {QUserMsg("Proceed"), QUserMsg("Cancel")},
                               QMessageBox::Warning) == 0;
}

bool checkFileInUse(const QString& file) {
    // The variable counts as soon as it is set, even to an empty value. With a remote host the
    // check is skipped as well; it looks only at the file system of this machine.
    if (qEnvironmentVariableIsSet("TROVPOST_DONT_CHECK_FOR_LCK") || ConfigStore::instance()->getUseRemoteHost())
        return true;
    const bool isLocked = QFileInfo::exists(file + ".lck");
    // For "run.res" the lock is "run.res.lck". A path through a "/.dir/" folder leads to the
    // question even without a lock, with the second of the two texts.
    if (!isLocked && !file.contains("/.dir/"))
        return true;
    QMessageBox box(QMessageBox::Warning, QUserMsg("Warning"), {}, QMessageBox::Ok | QMessageBox::Cancel,
                    QApplication::activeWindow());
    // Otherwise Qt might take a path with angle brackets for rich text.
    box.setTextFormat(Qt::PlainText);
    box.setText(QUserMsg(isLocked
                             ? "File '%1'\nmay be in use by another application. Note that if another\napplication "
                               "is writing to this file, either one or both\napplications may fail."
                             : "File '%1'\nmay be in use by Trov-Solver. Reading this file while\nTrov-Solver is "
                               "writing to it may result in failure of\neither one or both applications.")
                    .arg(file));
    box.button(QMessageBox::Ok)->setText(QUserMsg("Proceed"));
    // Enter alone doesn't start a risky load; the user has to choose "Proceed", which is the Ok
    // button under another label.
    box.setDefaultButton(QMessageBox::Cancel);
    return yol::gui::runModal(box) == QMessageBox::Ok;
}
