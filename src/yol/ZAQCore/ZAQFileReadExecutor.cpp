#include "yol/ZAQCore/ZAQFileReadExecutor.h"

#include "yol/Error/UserMsg.h"
#include "yol/Exception/Exceptions.h"
#include "yol/System/YOLFile.h"
#include "yol/System/YOLStream.h"
#include "yol/ZAQCore/ActionOptions.h"
#include "yol/ZAQCore/FileProcessing.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

namespace yol {

void ZAQFileReadExecutor::validateAction(const Names& tokens) {
    ActionOptions(tokens, validParams_);
}

std::string ZAQFileReadExecutor::processParams(const Names& tokens) {
    return ActionOptions(tokens, validParams_).get("filename");
}

void ZAQFileReadExecutor::invoke(const Names& tokens) {
    validateAction(tokens);
    const std::string file = processParams(tokens);
    if (file.empty())
        throw zaq::invalid(UserMsg("Action Parameter is empty"));
    static constexpr std::uint64_t largest = 1ull << 30;
    if (YOLFile::getSize(file) > largest)
        throw file::error(UserMsg("'%1' is too large for a text of commands.").arg(file));
    Names lines = YOLStream(file).getFileAsVector();
    const PathStackEntry searchedFolder(YOLFile::getPath(YOLFile::getFilePath(file)));
    processContents(lines, file);
}

} // namespace yol
