/*
 * Turns the command line into an EngineOptions. parse goes through the arguments from left to
 * right and looks each one up in a table, whose row holds the function that writes the option into
 * the result; an argument that is no option is sorted by its file ending. The help text and the
 * hint for unknown options are drawn from the same table, so a new option needs just a row there.
 * Bad input leaves as data::invalid, while files that don't exist are found by findMissingFile,
 * after parsing.
 */
#include "Corvane/src/app/EngineOptions.h"

#include "yol/Error/UserMsg.h"
#include "yol/System/YOLFile.h"
#include "yol/Utilities/NameHints.h"
#include "yol/Utilities/StringUtilities.h"

#include <filesystem>
#include <iomanip>

namespace yol {

namespace {

// Zero passes, and its meaning is up to the option: for -port the system chooses, while for
// -viewerport, -viewer and -externalport it equals leaving the option out. The option's name is
// needed for the message alone.
int readPort(const std::string& option, const std::string& text) {
    int port = -1;
    if (!StringUtilities::toNumber(text, port) || port < 0 || port > 65535)
        throw data::invalid(UserMsg("'%1' is not a port number: option %2 takes 0 to 65535.").arg(text).arg(option));
    return port;
}

// Works on the text of the path, so the file need not exist: in /work, "../a/./b.res" becomes
// "/a/b.res". Links are not followed, so a file and a link to it stay two different paths.
std::string absolute(const std::string& path) {
    return std::filesystem::absolute(path).lexically_normal().string();
}

// The results are the exact words that EngineApp::loadResults writes into its DATA READER text, so
// they must not be reworded here. Capitals count: "Last" is refused.
std::string readMultiConfiguration(const std::string& text) {
    if (text == "single")
        return "Single Case";
    if (text == "separate")
        return "Separate Cases";
    if (text == "last")
        return "Last Case";
    throw data::invalid(UserMsg("Option -multiconfig takes single, separate or last, not '%1'.").arg(text));
}

// A file that is named twice is loaded once.
void addResults(EngineOptions& options, const std::string& file) {
    std::vector<std::string>& files = options.resultsFiles;
    // Both sides are normalised, so "a.res" and "./a.res" are the same file. It keeps its first
    // place, which matters because the first file replaces what is loaded and later ones are
    // appended.
    if (std::find(files.begin(), files.end(), absolute(file)) == files.end())
        files.push_back(absolute(file));
}

void setState(EngineOptions& options, const std::string& file) {
    // Unlike a results file, a state named twice is refused even if both names are equal.
    if (!options.state.empty())
        throw data::invalid(
            UserMsg("Only one state can be read: '%1' or '%2'.").arg(options.state).arg(absolute(file)));
    options.state = absolute(file);
}

void addFile(EngineOptions& options, const std::string& file) {
    // Just the part from the last dot counts, capitals included: "run.cse" is a session, but
    // "run.CSE" and "run.cse.bak" are taken as results. Files given with -s, -t or -f don't come
    // through here.
    const std::string extension = std::filesystem::path(file).extension().string();
    if (extension == ".cse")
        options.sessions.push_back(absolute(file));
    else if (extension == ".cst")
        setState(options, file);
    else
        addResults(options, file);
}

// One row of the table. apply is a plain function pointer, so its lambdas can't capture anything
// and have to put their outcome into the EngineOptions they are given.
struct Option {
    const char* shortName;
    const char* longName;
    const char* value; // what the value is called; null: the option takes none
    const char* help;
    void (*apply)(EngineOptions&, const std::string& value);
};

// The first row that matches wins, so names must not repeat between rows. A repeated option that
// sets a single value overwrites the earlier one: "-b -g" ends in gui mode. Results and sessions
// collect instead, and a second state throws.
const Option options[] = {
    {"-b", "-batch", nullptr, "run the files of the command line without a display, then end",
     [](EngineOptions& o, const std::string&) { o.mode = EngineOptions::batch; }},
    {"-c", "-console", nullptr, "read commands from the console (the default)",
     [](EngineOptions& o, const std::string&) { o.mode = EngineOptions::line; }},
    {"-g", "-gui", nullptr, "serve the graphical program",
     [](EngineOptions& o, const std::string&) { o.mode = EngineOptions::gui; }},
    {"-nogui", "-nogui", nullptr, "serve the graphical program's commands without graphics",
     [](EngineOptions& o, const std::string&) { o.mode = EngineOptions::noGui; }},
    {"-f", "-res", "file", "results file; may repeat", addResults},
    {"-t", "-state", "file", "state file to read", setState},
    {"-s", "-session", "file", "session file to run; may repeat",
     [](EngineOptions& o, const std::string& v) { o.sessions.push_back(absolute(v)); }},
    {"-i", "-monitor", "directory", "follow the solver run there",
     [](EngineOptions& o, const std::string& v) { o.monitorDirectory = absolute(v); }},
    {"-m", "-multiconfig", "how", "single, separate or last: how a file of several configurations is loaded",
     [](EngineOptions& o, const std::string& v) { o.multiConfiguration = readMultiConfiguration(v); }},
    {"-r", "-report", "template", "write a report", [](EngineOptions& o, const std::string& v) { o.report = v; }},
    {"-o", "-outDir", "directory", "where the report is saved",
     [](EngineOptions& o, const std::string& v) { o.outputDirectory = absolute(v); }},
    {"-n", "-name", "name", "name of the report", [](EngineOptions& o, const std::string& v) { o.reportName = v; }},
    {"-p", "-port", "port", "port for commands; 0 chooses one",
     [](EngineOptions& o, const std::string& v) { o.port = readPort("-port", v); }},
    {"-vp", "-viewerport", "port", "port on which the graphical program waits for graphics",
     [](EngineOptions& o, const std::string& v) { o.viewerPort = readPort("-viewerport", v); }},
    {"-v", "-viewer", "port", "port on which to wait for a viewer",
     [](EngineOptions& o, const std::string& v) { o.listenPort = readPort("-viewer", v); }},
    {"-x", "-externalport", "port", "port of a hosting platform",
     [](EngineOptions& o, const std::string& v) { o.externalPort = readPort("-externalport", v); }},
    {"-h", "-help", nullptr, "show this list", [](EngineOptions& o, const std::string&) { o.help = true; }},
};

// Two dashes count as one.
const Option* findOption(const std::string& written) {
    // "--batch" and "--b" are looked up as "-batch" and "-b". Just one dash is dropped, so
    // "---batch" finds nothing.
    const std::string name = written.starts_with("--") ? written.substr(1) : written;
    for (const Option& option : options)
        if (name == option.shortName || name == option.longName)
            return &option;
    return nullptr;
}

[[noreturn]] void refuseOption(const std::string& name) {
    // The long names alone are offered as hints, since short ones are too brief to resemble a
    // mistyped word.
    std::vector<std::string> known;
    for (const Option& option : options)
        known.emplace_back(option.longName);
    throw data::invalid(withNameHint(UserMsg("Unknown option '%1'.").arg(name), name, known));
}

} // namespace

// For example, "-b run.cse -f a.res b.res" gives batch mode, one session and two results files. An
// option that takes a value consumes the next argument whatever it looks like: in "-p -1" the "-1"
// reaches readPort, which refuses it.
EngineOptions EngineOptions::parse(const std::vector<std::string>& arguments) {
    EngineOptions result;
    for (size_t i = 0; i < arguments.size(); ++i) {
        const std::string& argument = arguments[i];
        const Option* option = findOption(argument);
        if (!option) {
            // The test for empty comes first because front() must not be called on an empty
            // string. A lone "-" is refused too.
            if (argument.empty() || argument.front() == '-')
                refuseOption(argument);
            addFile(result, argument);
        } else if (!option->value)
            option->apply(result, "");
        else if (i + 1 == arguments.size())
            throw data::invalid(UserMsg("Option %1 needs a value: %2.").arg(argument).arg(option->value));
        else
            option->apply(result, arguments[++i]);
    }
    return result;
}

std::string EngineOptions::getHelp() {
    std::ostringstream text;
    text << "engine [options] [files]\n\n"
            "Files are taken by their endings: .cse is a session, .cst a state, everything else a results file.\n\n";
    for (const Option& option : options) {
        std::string names = option.shortName;
        // Compared as strings, since comparing the two pointers would not compare the names.
        // "-nogui" has the same name twice and is listed once.
        if (std::string(option.longName) != option.shortName)
            names += std::string(", ") + option.longName;
        if (option.value)
            names += std::string(" <") + option.value + ">";
        // setw holds for one output only, so it is set again in each row. Names longer than 30
        // characters would push their help text to the right, not be cut.
        text << "  " << std::left << std::setw(30) << names << option.help << "\n";
    }
    return text.str();
}

std::string EngineOptions::findMissingFile() const {
    // The order decides which name is reported when several are missing: results, sessions, state,
    // then the monitored directory. The report's template and output directory are not checked.
    std::vector<std::string> files = resultsFiles;
    files.insert(files.end(), sessions.begin(), sessions.end());
    files.insert(files.end(), {state, monitorDirectory});
    for (const std::string& file : files)
        if (!file.empty() && !YOLFile::exists(file))
            return file;
    return "";
}

} // namespace yol
