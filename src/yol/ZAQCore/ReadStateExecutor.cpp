/*
 * Reads a state file into objects. processParams takes the mode and the load option, which
 * processContents needs afterwards. That one parses the whole text first, lets a subclass prepare
 * it, deletes the user's objects if they are to be replaced, runs the settings and then the
 * objects. The virtual methods are the places where subclasses step in; the order of the steps
 * stays here.
 */
#include "yol/ZAQCore/ReadStateExecutor.h"

#include "yol/Error/Shortfalls.h"
#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/ActionOptions.h"
#include "yol/ZAQCore/FileProcessing.h"
#include "yol/ZAQCore/ObjectBlock.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

ReadStateExecutor::ReadStateExecutor() {
    addValidParam("mode");
    addValidParam("load");
}

std::string ReadStateExecutor::processParams(const Names& tokens) {
    const ActionOptions options(tokens, getValidParams());
    // Case does not matter: "OverWrite" is accepted too, and becomes "Overwrite" below, the
    // spelling that processContents compares with.
    const std::string mode = StringUtilities::toLowerCase(options.get("mode", "append"));
    if (mode != "overwrite" && mode != "append")
        throw zaq::invalid(UserMsg("Invalid parameter in %1 action: '%2'.").arg(tokens[0]).arg("mode=" + mode));
    mode_ = mode == "overwrite" ? "Overwrite" : "Append";
    load_ = options.getBool("load");
    file_ = options.get("filename");
    return file_;
}

// Reads the whole text without running it. What a full disk leaves of a state is refused too.
static void checkContents(const Names& lines, const std::string& file) {
    const std::string text = StringUtilities::vectorToString(lines, '\n');
    ZAQLineReader reader(text);
    bool isEmpty = true;
    try {
        std::vector<ObjectBlock::Action> actions;
        while (reader.next()) {
            // The read stands on the left of && so that it runs for each block. On the right it
            // would be skipped once isEmpty is false, and the reader would go on inside the
            // object.
            if (reader.type == MiniZAQParser::OBJECT)
                isEmpty = ObjectBlock::read(reader, actions).type == "COMMAND FILE" && isEmpty;
            else if (reader.type == MiniZAQParser::ACTION)
                isEmpty = false;
            else
                throwSyntaxError(reader);
        }
    } catch (const zaq::invalid& error) {
        throw zaq::invalid(UserMsg("%1, line %2: %3").arg(file).arg(reader.line).arg(error.getMessage()));
    }
    // A file with nothing but "COMMAND FILE" blocks counts as empty too.
    if (isEmpty)
        throw zaq::invalid(UserMsg("'%1' holds no state: there are no objects in it.").arg(file));
}

void ReadStateExecutor::processContents(Names& lines, const std::string& file) {
    // Before the lines are prepared, so that an error names the line of the file, and before the
    // first deletion, so that a bad file costs no objects.
    checkContents(lines, file);
    std::string settings;
    prepareStateContents(lines, settings);
    {
        const FileReadingScope reading("State");
        if (mode_ == "Overwrite" && !load_) // a load has cleared everything
            deleteUserObjects();
        // The settings run before the objects, and after the deletion.
        if (!settings.empty())
            ZAQCoreAPI::instance()->processZAQ(settings, zaqUpdateWholeState);
        loadStateData(lines);
    }
    finishStateLoad();
    Shortfalls::tolerate(); // what could not be made is left out, and the rest is shown
    Shortfalls::forgetDoubts();
}

void ReadStateExecutor::loadStateData(Names& lines) {
    ZAQCoreAPI::instance()->processZAQ(StringUtilities::vectorToString(lines, '\n'), zaqUpdateWholeState);
}

void ReadStateExecutor::deleteUserObjects() {
    // Works with paths, so that no pointer to an object is held while others are deleted.
    for (const std::string& path : pathsOf(ZAQCoreAPI::instance()->getTopObjectsByCategory("deletable")))
        ObjectDB::instance()->deleteObject(path);
}

void ReadStateExecutor::prepareStateContents(Names&, std::string&) {}
void ReadStateExecutor::finishStateLoad() {}

} // namespace yol
