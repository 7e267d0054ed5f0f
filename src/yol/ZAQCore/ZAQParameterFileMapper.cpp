/*
 * Asks the host's file manager for the file's present path only when a host supplies one and the
 * parameter holds text; otherwise the stored text is returned as it is.
 */
#include "yol/ZAQCore/ZAQParameterFileMapper.h"

#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

std::string ZAQParameterFileMapper::getFilepath() const {
    const std::string path = object_->getValue(parameter_);
    const ExternalFileManager* files = provider_ ? provider_->getExternalFileManager() : nullptr;
    return files && !path.empty() ? files->getCurrentPath(path) : path;
}

} // namespace yol
