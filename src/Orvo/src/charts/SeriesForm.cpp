// Where the data of a series come from.

#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/charts/ChartForms.h"
#include "Orvo/src/widgets/FileFormatRows.h"
#include "Orvo/src/widgets/FormatWidgets.h"
#include "Orvo/src/widgets/LocatorParamWgt.h"
#include "Orvo/src/widgets/MonVariableParamWgt.h"
#include "yol/GuiApplication/MessageHandler.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiWidgets/TextWidgets.h"

namespace {

// Asks about a file once, until the user chooses a file again.
class FileAnswers {
  public:
    explicit FileAnswers(QString query) : query_(std::move(query)) {}
    void forget() { answers_.clear(); }
    // An answer that fails is kept as an empty one, so a file that can't be read isn't queried
    // again with every refresh of the form. forget() makes the next call ask anew.
    QString about(const QString& file) {
        if (file.trimmed().isEmpty())
            return {};
        if (!answers_.contains(file)) {
            const QString answer = engine().tryQuery(query_ + ',' + engine().escapeArgument(file)).value_or(QString());
            answers_[file] = answer;
        }
        return answers_[file];
    }

  private:
    QString query_;
    QStringMap answers_;
};

struct Sections {
    QStringList names;
    std::map<QString, QStringList> fields;
};

// The answer comes in pairs of lines, the name of a section and then its "Result Fields". With
// five lines, the pairs 0/1 and 2/3 are read and the last line is ignored, as with a trailing line
// break. A blank name becomes "DefaultSectionName", and pairs with another key are skipped.
Sections parseSections(const QString& answer) {
    Sections sections;
    const QStringList lines = answer.split('\n');
    for (qsizetype line = 0; line + 1 < lines.size(); line += 2) {
        const auto [key, fields] = QStringUtils::splitNameValue(lines[line + 1]);
        if (key != "Result Fields")
            continue;
        sections.names << (lines[line].trimmed().isEmpty() ? "DefaultSectionName" : lines[line].trimmed());
        for (QString field : QStringUtils::splitOutsideQuotes(fields))
            sections.fields[sections.names.last()] << field.remove('"').trimmed();
    }
    return sections;
}

// Keeps the present value if it is among the names. Otherwise it takes the preferred index, or the
// first name if the list is too short: index 1 of a single field gives that field. An empty list
// leaves the value alone, so a file that can't be read for now doesn't wipe the choice.
void offer(const Row& row, const QStringList& names, int preferred) {
    row.as<ComboParamWgt>().setValueList(names);
    if (!names.isEmpty() && !names.contains(row->getValue()))
        row->setValue(names.value(preferred, names.first()));
}

void addFileRows(const Rows& rows) {
    const auto answers = std::make_shared<FileAnswers>("available csv variables");
    const Row file = rows.add<FileParamWgt>("Chart Line Filename", "File", "Import Generic");
    const Rows group = rows.group("File Variable Selection");
    const Row section = group.add<ComboParamWgt>("File Data Section Name", "Section Name");
    const Row x = group.add<ComboParamWgt>("File Data X Variable", "X Variable");
    const Row y = group.add<ComboParamWgt>("File Data Y Variable", "Y Variable");
    // Copies the rows and the shared pointer, since it runs long after addFileRows() has returned.
    // The section is offered first because its value decides which fields X and Y can have. X
    // prefers the first field and Y the second.
    const auto offerFields = [=] {
        Sections sections = parseSections(answers->about(file->getValue()));
        offer(section, sections.names, 0);
        // A single section is still set as the value, though there is nothing to choose.
        section->setShown(sections.names.size() > 1);
        offer(x, sections.fields[section->getValue()], 0);
        offer(y, sections.fields[section->getValue()], 1);
        return !sections.names.isEmpty();
    };
    group.whileInSight([=](const Values&) {
        // A half-typed name would cost a query to the engine for each state of the text.
        if (!isBeingTyped(file))
            offerFields();
    });
    onFileChosen(file, [=] {
        // The same file may have new contents, so choosing it again has to lead to a new query.
        answers->forget();
        if (offerFields() || file->getValue().trimmed().isEmpty())
            return;
        // Comes from the cache that offerFields() has just filled. An error text of the engine is
        // shown as it is; other answers without a section get the general message.
        const QString answer = answers->about(file->getValue());
        MessageHandler::displayMessage(answer.startsWith("ERROR:") ? answer
                                                                   : translated("Error reading data from the file."),
                                       QMessageBox::Warning, translated("Bad File Data"));
    });
}

// Collects the variables of the files, whose answers list pairs of a name and a second value. In a
// name '#' stands for a comma, so "A#B" becomes "A,B". If several files have a variable, the first
// one counts.
void offerMonitorVariables(const std::vector<Row>& axes, const QStringList& files, FileAnswers& answers) {
    std::vector<QStringPair> variables;
    QStringList names;
    for (const QString& file : files) {
        const QStringList items = QStringUtils::qStringToQStringList(answers.about(file));
        for (qsizetype item = 0; item + 1 < items.size(); item += 2) {
            const QString name = QString(items[item]).replace('#', ',');
            if (name.section(',', 0, 0) == "TRANSFORMED TIME" || names.contains(name))
                continue;
            names << name;
            variables.emplace_back(name, items[item + 1]);
        }
    }
    for (const Row& axis : axes) {
        axis.as<MonVariableParamWgt>().setVariables(variables);
        // In order of preference: the present value, then the two time variables, then the first
        // variable there is. Without variables nothing is found, and the axis keeps its value.
        const QStringList wanted = {axis->getValue(), "TIME", "ACCUMULATED TIMESTEP", names.value(0)};
        const auto found = std::ranges::find_if(wanted, [&](const QString& name) { return names.contains(name); });
        if (found != wanted.end())
            axis->setValue(*found);
    }
}

void addMonitorRows(const Rows& rows) {
    const auto answers = std::make_shared<FileAnswers>("available monitor variables");
    const Condition fromFile = is("Monitor Data Source", "File");
    rows.radio("Monitor Data Source", "Source", {Choice("Case", "Current Cases"), Choice("File")});
    const Row file = rows.add<FileParamWgt>("Monitor Data Filename", "File", "Import Monitor Data").shownIf(fromFile);
    std::vector<Row> axes;
    for (const QString axis : {"X", "Y"}) {
        axes.push_back(rows.add<MonVariableParamWgt>("Monitor Data " + axis + " Variable", axis + " Variable"));
        rows.row("Monitor Data " + axis + " Variable Absolute Value", "Take absolute value of data points");
    }
    rows.whileInSight([=](const Values& values) {
        QStringList files;
        for (const QString& name : loadedCaseNames())
            files << caseResultsFile(name);
        if (!isBeingTyped(file))
            offerMonitorVariables(axes, fromFile.holds(values) ? QStringList{file->getValue()} : files, *answers);
    });
    onFileChosen(file, [=] {
        answers->forget();
        // A file that was just chosen is read at once, without the test for typing.
        offerMonitorVariables(axes, {file->getValue()}, *answers);
    });
}

// One choice for the user, two parameters for the engine.
void addSourceChoice(const Rows& rows) {
    // The engine has no source "Expression" of its own: it is a regular series of a time chart
    // whose "Time Chart Type" says so.
    const Condition byExpression =
        isTimeChart() && is("Chart Series Type", "Regular") && is("Time Chart Type", "Expression");
    rows.hidden("Chart Series Type");
    rows.hidden("Time Chart Type");
    const Row source = rows.add<ComboParamWgt>("Source", "Data Source").local("Regular");
    source.choices([](const Values& values) {
        Choices sources = {{"Regular", "Location"}, Choice("From File", "File"), {"From Monitor Data", "Monitor Data"}};
        if (isTimeChart().holds(values))
            sources.insert(sources.begin() + 2, Choice("Expression"));
        return sources;
    });
    // Translates the choice into the engine's parameters: "Expression" gives the types "Regular"
    // and "Expression", while "From File" gives "From File" and "Point". Custom data selection is
    // switched off for files and monitor data, because its group is out of sight there.
    source.onEdit([](const Values& values) {
        const QString chosen = values["Source"];
        values.set("Chart Series Type", chosen == "Expression" ? "Regular" : chosen);
        values.set("Time Chart Type", chosen == "Expression" ? chosen : "Point");
        if (chosen.startsWith("From"))
            values.set("Chart Line Custom Data Selection", "Off");
    });
    // The way back, which derives the local "Source" from the stored parameters. "Regular" with
    // "Expression" shows as Expression in a time chart, but as Location in a chart of another
    // type.
    source.rule([byExpression](const Values& values) {
        values.set("Source", byExpression.holds(values) ? "Expression" : values["Chart Series Type"]);
    });
}

void addCustomRows(const Rows& rows) {
    const Rows x = rows.group("X Axis"), y = rows.group("Y Axis");
    x.add<ExpressionParamWgt>("Time Chart X Expression", "Expression").shownIf(isTimeChart());
    addDataRows(x.section().shownIf(!isTimeChart()), {}, "X");
    y.row("Histogram Y Axis Weighting", "Weighting").shownIf(isHistogram());
    addDataRows(y.section().shownIf(is("Chart Type", "XY")), {}, "Y");
    // For a time chart these rows take the place of the Y rows above, and they are disabled while
    // an expression supplies the values.
    addDataRows(y.section().shownIf(isTimeChart()).enabledIf(!is("Source", "Expression")), {}, "Time");
}

} // namespace

void addSeriesRows(const Rows& rows) {
    const Condition atLocation = is("Source", "Regular");
    rows.add<StringParamWgt>("Series Name", "Name", StringOptions{.pattern = "[^#\\$]*"});
    addSourceChoice(rows);
    const Row location = rows.add<LocatorParamWgt>("Location", "Location", LocatorOptions{.allowEmpty = true});
    // The row serves several chart types, so its options follow the type: a histogram takes
    // several locations of four categories, other charts a single line.
    location.shownIf(atLocation && !isTimeChart()).rule([location](const Values& values) {
        const bool takesAny = isHistogram().holds(values);
        LocatorOptions& options = location.as<LocatorParamWgt>().options();
        options.categories = takesAny ? QStringList{"domain", "line", "surface", "volume"} : QStringList{"line"};
        options.multiple = takesAny;
    });
    // Time charts keep their points in a parameter of their own, so changing the chart type
    // doesn't overwrite the other location. Code that reads locations has to pick the parameter by
    // chart type, as ChartSeriesPanel::getLocations() does.
    rows.add<LocatorParamWgt>("Time Chart Location", "Location", LocatorOptions{.types = {"POINT"}, .allowEmpty = true})
        .shownIf(atLocation && isTimeChart());
    rows.add<ExpressionParamWgt>("Time Chart Expression", "Expression").shownIf(is("Source", "Expression"));
    addFileRows(rows.section().shownIf(is("Source", "From File")));
    addMonitorRows(rows.group("Monitor Variable Selection").shownIf(is("Source", "From Monitor Data")));
    addCustomRows(rows.checkGroup("Chart Line Custom Data Selection", "Custom Data Selection")
                      .shownIf(is("Chart Series Type", "Regular"))
                      .enabledIf(!isHistogram() && !isSpectrum()));
}
