#pragma once

#include <map>
#include <QString>

// The parameters of an object: name and value, both as the command language writes them.
struct ParamMap : std::map<QString, QString> {
    using map::map;

    QString value(const QString& name, const QString& otherwise = {}) const {
        const auto found = find(name);
        return found == end() ? otherwise : found->second;
    }
};

// The parameters of several objects, by path. The engine's keys are full paths; in an editor's state "" is the edited
// object, and other keys lie below it.
struct ParamCollection : std::map<QString, ParamMap> {
    using map::map;

    ParamMap value(const QString& path) const {
        const auto found = find(path);
        return found == end() ? ParamMap() : found->second;
    }
};
