/*
 * Settles the path before YOLStream opens it: for reading, the first folder of PathStackEntry that
 * has the file wins.
 */
#include "yol/ZAQCore/YOLMPStream.h"

#include "yol/System/DirectoryUtils.h"
#include "yol/System/YOLFile.h"
#include "yol/ZAQCore/FileProcessing.h"

namespace yol {

std::string YOLMPStream::findFile(const std::string& path) {
    // A directory of that name doesn't count, so a later folder can still provide the file.
    if (DirectoryUtils::isRelativePath(path))
        for (const std::string& folder : PathStackEntry::getFolders())
            if (const std::string candidate = folder + "/" + path; YOLFile::isRegularFile(candidate))
                return candidate;
    return path;
}

void YOLMPStream::open(const std::string& path, int mode, bool flag) {
    YOLStream::open(mode == read ? findFile(path) : path, mode, flag);
}

} // namespace yol
