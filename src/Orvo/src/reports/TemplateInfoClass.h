#pragma once

#include "yol/GuiProxy/ParamMap.h"

#include <optional>
#include <QStringList>

// A template of reports: a state or session file that the engine knows by a name.
struct TemplateInfoClass {
    QString name;
    QString description; // in the safe form
    QString keywords;    // joined by ","
    QString executionType = "Automatic";
    QString path;
    bool isUserTemplate = true, isBeta = false;
    bool isFromState = false; // it is yet to be made, by saving the current state

    // Of the engine's name|"description"|"keywords"|execution type|path|origin|support level; none when some are
    // missing.
    static std::optional<TemplateInfoClass> fromRecord(const QString& record);
    static TemplateInfoClass fromProperties(const ParamMap& properties); // of REPORT PROPERTIES

    enum Category { user, other, turbo }; // in the order of the list
    Category getCategory() const;
    bool isStateTemplate() const;
    QString getEffectiveSupportLevel() const;

    ParamMap getProperties() const;
    QString getUpdateRecord() const; // for "updatetemplate"
};

using Templates = std::map<QString, TemplateInfoClass>; // by name
