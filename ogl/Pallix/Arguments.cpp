/*
 * Turns the words of the command line into settings, or into nothing if one of them can't be used,
 * and gives the usage text. Words are taken from left to right, and a switch with a value takes
 * the next word too; the checks that need all words follow after the loop. Later words overwrite
 * earlier settings, so the last of several conversions counts.
 */
#include "ogl/Pallix/Arguments.h"

#include <cstdlib>

std::optional<Arguments> Arguments::parse(const std::vector<std::string>& words) {
    Arguments arguments;
    for (size_t i = 0; i < words.size(); ++i) {
        const std::string& word = words[i];
        // Empty at the end of the line, so that a last -r or -c fails like one with a wrong value.
        const std::string next = i + 1 < words.size() ? words[i + 1] : "";
        if (word.empty())
            continue;
        if (word[0] != '-') {
            arguments.files.push_back(word);
        } else if (word == "-n") {
            arguments.headless = true;
        } else if (word == "-r") {
            arguments.enginePort = std::atoi(next.c_str());
            // atoi gives 0 for a word that doesn't start with a number, which the lower bound
            // rejects; 70000 fails at the upper.
            if (arguments.enginePort < 1 || arguments.enginePort > 0xffff)
                return std::nullopt;
            ++i;
        } else if (word == "-s") {
            arguments.stereo = true;
        } else if (word == "-e") {
            arguments.replay = true;
        } else if (word == "-d" || (word == "-c" && (next == "txt" || next == "TXT"))) {
            arguments.convert = Convert::text;
            // Skips the format after -c; -d has none.
            i += word == "-c";
        } else if (word == "-c" && (next == "qzv" || next == "QZV")) {
            arguments.convert = Convert::scene;
            ++i;
        } else if (word != "-t") { // once needed before a file
            // Reached also by -c with another format, and by -h, -register and -unregister.
            return std::nullopt;
        }
    }
    if (arguments.convert != Convert::no && arguments.files.empty())
        return std::nullopt;
    // A conversion runs without a window. The variable counts as soon as it is set, even if empty.
    if (arguments.convert != Convert::no || std::getenv("RIMBECK_VIEWER_NOWINDOW"))
        arguments.headless = true;
    return arguments;
}

const char* Arguments::usage() {
    return "Usage: Pallix [-h] [-n] [-r <port_num>] [-s] [-e] [-d | -c txt|qzv] [viewer_state_file ...]\n\n"
           "where:\n"
           "  d            - text dump of geometry file\n"
           "  c [txt|qzv]  - text or qzv dump of geometry file\n"
           "  h            - print this message\n"
           "  n            - no window\n"
           "  r <port_num> - non-stand-alone mode (stand-alone is default)\n"
           "  s            - stereo\n"
           "  t            - load geometry file\n"
           "  e            - load event file\n\n"
           "Pallix -register makes the desktop open .wqs files with this program, -unregister ends that.\n";
}
