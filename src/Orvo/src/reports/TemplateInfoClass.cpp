/*
 * Translates between the forms in which a report template is described: records with bars between
 * the fields, and parameters. fromRecord and fromProperties read them, getUpdateRecord and
 * getProperties write them. The category and the support level are worked out from the fields when
 * asked for, so they cannot disagree with them.
 */
#include "Orvo/src/reports/TemplateInfoClass.h"

#include "yol/GuiUtilities/QStringUtils.h"

std::optional<TemplateInfoClass> TemplateInfoClass::fromRecord(const QString& record) {
    static constexpr int fieldCount = 7;
    // The quotes are removed after the split, so that a bar within them, as in "a|b", does not
    // begin a new field.
    const QStringList fields = QStringUtils::splitOutsideQuotes(record, '|').replaceInStrings("\"", "");
    // Further fields after the seventh are accepted and ignored.
    if (fields.size() < fieldCount)
        return {};
    return TemplateInfoClass{.name = fields[0],
                             .description = fields[1],
                             .keywords = fields[2],
                             .executionType = fields[3],
                             .path = fields[4],
                             .isUserTemplate = fields[5] == "USER",
                             .isBeta = fields[6] == "Beta"};
}

// The properties do not tell where the file is, so the path stays empty for the caller to fill in.
TemplateInfoClass TemplateInfoClass::fromProperties(const ParamMap& properties) {
    return {.name = properties.value("Report Template Name"),
            .description = properties.value("Report Template Description"),
            .keywords = properties.value("Keywords"),
            .executionType = properties.value("Execution Type", "Automatic"),
            .path = {}};
}

TemplateInfoClass::Category TemplateInfoClass::getCategory() const {
    // The origin goes first: a user's template with the keyword "Turbo" is still listed under
    // user.
    return isUserTemplate ? user : QStringUtils::isInList(keywords.toLower(), "turbo") ? turbo : other;
}

bool TemplateInfoClass::isStateTemplate() const {
    return executionType == "State" || path.endsWith(".cst", Qt::CaseInsensitive);
}

QString TemplateInfoClass::getEffectiveSupportLevel() const {
    return isUserTemplate ? "None" : isBeta ? "Beta" : "Full";
}

ParamMap TemplateInfoClass::getProperties() const {
    return {{"Report Template Name", name},
            {"Report Template Description", description},
            {"Keywords", keywords},
            {"Execution Type", executionType},
            {"Report Support Level", getEffectiveSupportLevel()}};
}

// The description and the keywords must hold no double quotes of their own, since these mark where
// a field ends.
QString TemplateInfoClass::getUpdateRecord() const {
    return QStringList{name, '"' + description + '"', '"' + keywords + '"', executionType}.join('|');
}
