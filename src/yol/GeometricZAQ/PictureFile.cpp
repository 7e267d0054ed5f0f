/*
 * Turns a picture parameter into the name of an existing file, or into an empty one.
 */
#include "yol/GeometricZAQ/PictureFile.h"

#include "yol/Error/Shortfalls.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/System/YOLFile.h"
#include "yol/ZAQCore/FilesRead.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

std::string findPicture(const ZAQObject& object, const std::string& parameter, UserMsg missing) {
    const std::string file = object.getValue(parameter);
    // Noted before the check, so that a missing file is on record too.
    FilesRead::note(file);
    if (file.empty() || YOLFile::isRegularFile(file))
        return file;
    // Once for each pair of object and file.
    if (WarningsOnce::isNew(object.getPath() + file))
        Shortfalls::report({missing.arg(file), errorType::warning});
    return "";
}

} // namespace yol
