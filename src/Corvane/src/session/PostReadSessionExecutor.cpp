#include "Corvane/src/session/PostReadSessionExecutor.h"

#include "Corvane/src/session/PostBackCompatibilityFunctor.h"
#include "yol/System/YOLFile.h"
#include "yol/System/YOLStream.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/FileProcessing.h"
#include "yol/ZAQCore/WriteStateExecutor.h"
#include "yol/ZAQParseUtilities/ActionBuilder.h"

namespace yol {

// Who has added actions has made a session of it.
static bool isSavedState(const std::string& file) {
    YOLStream stream(file);
    if (!stream.isASCII() || !stream.hasInput() || !stream.getNextLine().starts_with(WriteStateExecutor::title))
        return false;
    while (stream.hasInput())
        if (const std::string line = StringUtilities::simplifyWhitespace(stream.getNextLine());
            line.starts_with('>') && line.find("viewersize") == std::string::npos) // which the cameras go with
            return false;
    return true;
}

// Other results may be loaded than those of a state: whoever reads states knows what still holds.
void PostReadSessionExecutor::invoke(const Names& tokens) {
    validateAction(tokens);
    const std::string file = processParams(tokens);
    if (file.empty() || !isSavedState(file))
        return ReadSessionExecutor::invoke(tokens);
    ActionBuilder action("readstate");
    action.addParam("filename", file);
    action.addParam("mode", "append");
    action.addParam("load", "false");
    const PathStackEntry playedFile(YOLFile::getPath(YOLFile::getFilePath(file)));
    runLines({action.getZAQ()}, file, {});
}

void PostReadSessionExecutor::processContents(Names& lines, const std::string& file) {
    PostBackCompatibilityFunctor convert;
    convert(lines, true);
    runLines(lines, file, convert.getSourceLines());
}

} // namespace yol
