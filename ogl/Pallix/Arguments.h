#pragma once

#include <optional>
#include <string>
#include <vector>

// What the user, or the engine, asks of Pallix on the command line.
struct Arguments {
    bool headless = false;                                        // -n: no window
    int enginePort = 0;                                           // -r PORT: the engine that draws here
    bool stereo = false;                                          // -s
    bool replay = false;                                          // -e: the recorded events of "viewerEvent.key"
    enum class Convert { no, text, scene } convert = Convert::no; // -d, -c txt, -c qzv
    std::vector<std::string> files;                               // state files and recorded streams

    // Nothing when an argument isn't known.
    static std::optional<Arguments> parse(const std::vector<std::string>& words);
    static const char* usage();
};
