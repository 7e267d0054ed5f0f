#pragma once

#include <QSaveFile>
#include <string>
#include <string_view>

// Writes a file that takes the place of another one when it is complete: write(QFileDevice&) says whether it is. False,
// and the old file stays, when not all could be written.
template <class Write>
bool ReplaceFile(const std::string& path, const Write& write) {
    QSaveFile file(QString::fromStdString(path));
    return file.open(QIODevice::WriteOnly) && write(file) && file.flush() && // commit() overlooks a failure there
           file.commit();
}

inline bool ReplaceFileContents(const std::string& path, std::string_view bytes) {
    return ReplaceFile(
        path, [&](QIODevice& file) { return file.write(bytes.data(), std::ssize(bytes)) == std::ssize(bytes); });
}
