/*
 * Reads and writes whole files for tests; writeFile() replaces earlier contents and fails the test
 * if the file cannot be opened.
 */
#pragma once

#include <gtest/gtest.h>

#include <QFile>

// Empty when there is no such file.
inline QString readFile(const QString& path) {
    QFile file(path);
    return file.open(QFile::ReadOnly) ? file.readAll() : QByteArray();
}

inline void writeFile(const QString& path, const QByteArray& contents = {}) {
    QFile file(path);
    ASSERT_TRUE(file.open(QFile::WriteOnly));
    file.write(contents);
}
