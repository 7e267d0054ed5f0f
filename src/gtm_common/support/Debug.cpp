/*
 * Reads the debug control file once, when the manager is first asked for, and keeps its log names
 * and the rules that give routines their levels. Each Routine object puts its name into a shared
 * atomic and, if the debug log is open, has the manager look up its levels; a routine without a
 * nonzero level leaves no entry. Code that runs while the manager is being built must not
 * construct a Routine or publish an error, since both would ask for the unfinished static object
 * again.
 */
#include "gtm_common/support/Debug.h"

#include "gtm_common/support/Errors.h"
#include "gtm_common/support/Program.h"
#include "gtm_common/support/RegularExpression.h"
#include "yol/Utilities/StringUtilities.h"

#include <atomic>
#include <cstdlib>

namespace gtm {

namespace {

using yol::StringUtilities;

struct LevelKind {
    const char* tag;
    const char* label;
};
// The row number serves as Rule::kind and as the index into Levels. DEBUG has to stay first,
// because announce returns slot 0 as the routine's debug level.
constexpr LevelKind levelKinds[] = {{"DEBUG", "Debug level       "},
                                    {"TEST", "Self-testing level"},
                                    {"DISPLAY", "Display level     "},
                                    {"TIME", "Timing level      "}};
using Levels = std::array<int, std::size(levelKinds)>;

// One name for the whole process, not one for each thread. The pointer alone is kept, so the text
// behind it must outlive its use; string literals do.
std::atomic<const char*> currentRoutine = "main";

// What stands between "<" and ">"; that of a closing tag begins with "/".
std::optional<std::string> tagOf(std::string_view line) {
    if (!line.starts_with('<'))
        return {};
    // "<DEBUG>" has its ">" at 6, so 5 characters from position 1 give "DEBUG". Without a ">" the
    // count becomes huge and the rest of the line is taken.
    return std::string(line.substr(1, line.find('>') - 1));
}

class DebugManager {
  public:
    static DebugManager& instance() {
        static DebugManager manager;
        return manager;
    }

    // Returns the routine's debug level.
    int announce(const char* name, const char* description) {
        // A new entry starts with zeros, and the rules are tried just this once for each name.
        // They run in file order, so the last match of a kind wins: "Zone_.* = 1" followed by
        // "Zone_Read = 0" leaves Zone_Read at 0.
        const auto [entry, isFirst] = levels_.try_emplace(name);
        Levels& levels = entry->second;
        if (isFirst)
            for (const Rule& rule : rules_)
                if (rule.pattern.exactMatch(name))
                    levels[rule.kind] = rule.level;
        // A level of any kind is enough for an entry. With TIME = 2 alone the routine is
        // announced, yet 0 is returned and its trace calls stay silent.
        if (levels == Levels{})
            return 0;
        const std::string rule(80, '-');
        log.write(format("\n%s\n%s:\n%s\n%s\n%s\n", rule, name,
                         "- - - - - - - - - - - - - - - - - - - - - - - - - - - - - - - - - - - - - - - - ",
                         description, rule));
        if (isFirst) {
            for (size_t kind = 0; kind < levels.size(); ++kind)
                if (levels[kind] != 0)
                    log.write(format("%s = %d\n", levelKinds[kind].label, levels[kind]));
            log.write(std::string(70, '-') + "\n");
        }
        return levels[0];
    }

    DebugControl control;
    Log log;

  private:
    struct Rule {
        size_t kind;
        RegularExpression pattern;
        int level;
    };

    DebugManager() {
        const char* const path = std::getenv("GTM_DEBUG_CONTROL");
        if (!path)
            return;
        if (const std::optional<std::string> text = readTextFile(path)) {
            readControlFile(*text);
            // Opened after reading, because the control file may name the debug log.
            openLog();
        } else {
            // Problems are stored here and published later by the error manager, which itself
            // needs debugControl() while it starts.
            control.problems.emplace_back(GTM_U_INVALID_INPUT, format("Unable to open file %s.\n", path));
        }
    }

    void readControlFile(const std::string& text) {
        std::optional<std::string> section;
        for (const std::string& whole : splitLines(text)) {
            const std::string line = StringUtilities::removeWhitespace(whole);
            if (line.empty() || line.starts_with('#'))
                continue;
            // A section ends at its own closing tag. Until then every other line, even another
            // opening tag, is read as a setting.
            if (!section)
                section = openSection(line);
            else if (tagOf(line) == "/" + *section)
                section.reset();
            else
                readSetting(*section, line);
        }
    }

    std::optional<std::string> openSection(const std::string& line) {
        const std::optional<std::string> tag = tagOf(line);
        if (!tag || tag->starts_with('/')) {
            control.problems.emplace_back(
                GTM_W_INVALID_DATA_IGNORED,
                format("Incorrectly nested tags in gtm.debug.\nProblem with tag: \"%s\"\n", line));
            return {};
        }
        if (!kindOf(*tag) && tag != "LOGS" && tag != "OPTIONS")
            control.problems.emplace_back(GTM_W_INVALID_DATA_IGNORED,
                                          format("\"<%s>\" is an unrecognised tag.\n", *tag));
        // An unrecognised tag still opens a section, so the settings in it are passed over up to
        // its closing tag and not reported one by one.
        return tag;
    }

    static std::optional<size_t> kindOf(const std::string& tag) {
        for (size_t kind = 0; kind < std::size(levelKinds); ++kind)
            if (tag == levelKinds[kind].tag)
                return kind;
        return {};
    }

    void readSetting(const std::string& section, const std::string& line) {
        // The first ":" or "=" ends the key, so a pattern can't contain either. "Zone_.* = 1"
        // splits at 8 into "Zone_.*" and "1". Without a separator the whole line is the key and
        // the value is empty, which atoi reads as level 0.
        const size_t separator = line.find_first_of(":=");
        std::string key = line.substr(0, separator);
        std::erase(key, ' ');
        const std::string value =
            separator == std::string::npos ? "" : StringUtilities::removeWhitespace(line.substr(separator + 1));
        const std::map<std::string, std::string*> logs = {{"MEMORY", &control.memoryLog},
                                                          {"ERROR", &control.errorLog},
                                                          {"SESSION", &control.sessionLog},
                                                          {"DEBUG", &logName_}};
        if (const std::optional<size_t> kind = kindOf(section))
            addRule(*kind, key, std::atoi(value.c_str()));
        else if (section == "OPTIONS" && key == "DisplayErrors")
            control.displayErrors = std::atoi(value.c_str());
        else if (const auto name = logs.find(StringUtilities::toUpperCase(key));
                 section == "LOGS" && name != logs.end())
            *name->second = value;
    }

    // A pattern that the translator rejects ends the program with status 1; it is not put among
    // the problems.
    void addRule(size_t kind, const std::string& pattern, int level) {
        try {
            rules_.push_back({kind, RegularExpression(pattern), level});
        } catch (const std::invalid_argument& error) {
            std::fprintf(stderr, "regexp(3): %s", error.what());
            std::exit(1);
        }
    }

    void openLog() {
        // GTM_DEBUG_LOG takes precedence over the control file's name, and standard output serves
        // when neither gives one.
        if (const char* const name = std::getenv("GTM_DEBUG_LOG"))
            logName_ = name;
        log = Log(logName_.empty() ? "stdout" : logName_);
        if (!log)
            std::fprintf(stderr,
                         "\n\nERROR: Unable to open debug logging file %s.\n"
                         "       Debug logging has not been activated.\n\n",
                         logName_.c_str());
        const std::string rule(80, '=');
        log.write(format("%s\nStarted:        %s %s\n%s\n%s%s\n", rule, Program::date(), Program::time(), rule,
                         Program::identityLines(), rule));
    }

    std::string logName_;
    std::vector<Rule> rules_;
    // The keys view the names given to announce without copying them, so a name must live as long
    // as the manager.
    std::map<std::string_view, Levels> levels_;
};

} // namespace

// The standard streams get a deleter that does nothing, so dropping a Log leaves them open. A file
// is closed when the last copy of its Log goes. It is emptied on opening unless appends is set,
// and "e" keeps child programs from inheriting it.
Log::Log(const std::string& name, bool appends) {
    if (name == "stdout" || name == "stderr")
        stream_.reset(name == "stdout" ? stdout : stderr, [](std::FILE*) {});
    else if (std::FILE* const file = std::fopen(name.c_str(), appends ? "ae" : "we"))
        stream_.reset(file, [](std::FILE* open) { std::fclose(open); });
}

void Log::write(const std::string& text) const {
    if (!stream_)
        return;
    std::fwrite(text.data(), 1, text.size(), stream_.get());
    std::fflush(stream_.get());
}

const DebugControl& debugControl() {
    return DebugManager::instance().control;
}

// The name is exchanged even when no debug log is open, because the memory log and OutOfMemory
// take it from there. Routines must end in reverse order of their start: if B starts within A, the
// end of B brings back A.
Routine::Routine(const char* name, const char* description) : outer_(currentRoutine.exchange(name)) {
    if (DebugManager& manager = DebugManager::instance(); manager.log)
        level_ = manager.announce(name, description);
}

Routine::~Routine() {
    currentRoutine = outer_;
}

const char* Routine::current() {
    return currentRoutine;
}

void Routine::write(const std::string& text) {
    DebugManager::instance().log.write(text);
}

} // namespace gtm
