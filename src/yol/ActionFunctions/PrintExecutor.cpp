/*
 * Turns the words of a print action into one request to the viewer. PrintSettings lays the options
 * of the action over the stored parameters of HARDCOPY, and invoke reads each setting through it.
 * The file name and its folder are checked first, then the numbers. The viewer is asked to print
 * only when all of them have passed, so a refused action draws nothing.
 */
#include "yol/ActionFunctions/PrintExecutor.h"

#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/System/YOLFile.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/Viewer/ViewerInterface.h"
#include "yol/ZAQCore/ActionOptions.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

namespace yol {

namespace {

// The options of the action over the parameters of HARDCOPY, which have the same names.
class PrintSettings {
  public:
    explicit PrintSettings(const Names& tokens) : options_(withFilenameOption(tokens), names()) {
        ZAQCoreAPI& core = *ZAQCoreAPI::instance();
        // Without a HARDCOPY object the parameters known for its type stand in.
        stored_ = core.hasObject("/HARDCOPY") ? core.getObjectParamsByPath("/HARDCOPY")
                                              : core.getParamsForObjectType("HARDCOPY");
    }

    bool isGiven(const std::string& name) const { return options_.has(StringUtilities::toLowerCase(name)); }
    std::string text(const std::string& name) const {
        // Names are passed as HARDCOPY spells them, while the options use lower case: "White
        // Background" is looked up as "white background" among the options, but unchanged in
        // stored_.
        if (isGiven(name))
            return options_.get(StringUtilities::toLowerCase(name));
        const auto stored = stored_.find(name);
        return stored == stored_.end() ? "" : stored->second;
    }
    bool truth(const std::string& name) const {
        // The stored value is the fallback for an option that was not given.
        return options_.getBool(StringUtilities::toLowerCase(name), StringUtilities::isTrue(text(name)));
    }
    int number(const std::string& name, int smallest, int largest) const {
        int value = 0;
        // Both limits are allowed: with 0 to 32768, Width=0 passes and Width=-5 is refused.
        if (!StringUtilities::toNumber(text(name), value) || value < smallest || value > largest)
            throw zaq::invalid(UserMsg("%1 must be a number from %2 to %3, not '%4'.")
                                   .arg(name)
                                   .arg(smallest)
                                   .arg(largest)
                                   .arg(text(name)));
        return value;
    }

  private:
    static std::set<std::string> names() {
        // These are the accepted options, in lower case to match isGiven. A new setting has to be
        // added here before an action can give it.
        return {"filename",           "format",           "scale",        "width",         "height",
                "hardcopy tolerance", "white background", "antialiasing", "screen capture"};
    }
    static Names withFilenameOption(Names tokens) {
        // The first word after the action may be a bare file name: "/data/first.png" becomes
        // "filename=/data/first.png". A word that has a '=' is left alone and read as an option.
        if (tokens.size() > 1 && tokens[1].find('=') == std::string::npos)
            tokens[1] = "filename=" + tokens[1];
        return tokens;
    }

    ActionOptions options_;
    ParamMap stored_;
};

} // namespace

void PrintExecutor::invoke(const Names& tokens) {
    const PrintSettings settings(tokens);
    // An action without a file name falls back to the one stored in HARDCOPY.
    const std::string file = settings.text("Filename");
    if (file.empty())
        throw zaq::invalid(UserMsg("Action Parameter is empty"));
    if (!YOLFile::isDirectory(YOLFile::getPath(file)))
        throw file::error(
            UserMsg("The picture cannot be written: there is no folder '%1'.").arg(YOLFile::getPath(file)));

    const std::string ending = YOLFile::getExtension(file);
    // A given Format wins over the ending, and the ending wins over the stored format: "a.png" is
    // written by its ending even if HARDCOPY stores another format. The stored one counts only for
    // a name without ending.
    const std::string format = settings.isGiven("Format") || ending.empty() ? settings.text("Format") : ending;

    static constexpr int largestSide = 32768;
    ViewerInterface::instance()->print({.name = file,
                                        .format = StringUtilities::toUpperCase(format),
                                        .width = settings.number("Width", 0, largestSide),
                                        .height = settings.number("Height", 0, largestSide),
                                        .scale = settings.number("Scale", 1, 10000),
                                        .tolerance = settings.text("Hardcopy Tolerance"),
                                        .whiteBackground = settings.truth("White Background"),
                                        .antialias = settings.truth("Antialiasing"),
                                        .screenCapture = settings.truth("Screen Capture")});
}

} // namespace yol
