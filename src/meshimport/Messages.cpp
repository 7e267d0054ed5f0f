#include "meshimport/Messages.h"

#include "yol/Exception/Exceptions.h"

#include <algorithm>
#include <iostream>
#include <sstream>

namespace meshimport {

namespace {

void printBlock(const std::string& kind, const std::string& text) {
    std::cout << "<" << kind << "_BEG>\n";
    std::istringstream lines(text);
    for (std::string line; std::getline(lines, line);)
        std::cout << asLine(line) << "\n";
    std::cout << "<" << kind << "_END>" << std::endl;
}

} // namespace

std::string asLine(std::string text) {
    std::ranges::replace_if(
        text, [](unsigned char c) { return c < ' '; }, ' ');
    return text.starts_with('<') ? " " + text : text;
}

void warn(const std::string& text) {
    printBlock("WARNING", text);
}

bool takeOptions(const std::vector<std::string>& options) {
    std::string ignored;
    for (const std::string& option : options)
        if (option != "-v" && option != "-n")
            ignored += " " + option;
    if (!ignored.empty())
        warn("These options are not known and have been ignored:" + ignored);
    return std::ranges::count(options, "-v") > 0;
}

int runProgram(const std::function<void()>& work) {
    try {
        work();
        return 0;
    } catch (const yol::Error& error) {
        printBlock("ERROR", error.getMessage());
    } catch (const std::bad_alloc&) {
        printBlock("ERROR", "There is not enough memory for the mesh.");
    } catch (const std::exception& error) {
        printBlock("ERROR", error.what());
    }
    return 1;
}

} // namespace meshimport
