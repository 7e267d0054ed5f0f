/*
 * Reads the timesteps of a case from the text lines that the engine returns, and builds the
 * strings that load one. read converts times and angles to the preferred units while it parses, so
 * lookups and write work on values ready for display. Rows keep the order of the lines, and the
 * lookups return positions in that order, or -1 when nothing fits.
 */
#include "Orvo/src/animation/TimestepTable.h"

#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/base/Names.h"
#include "Orvo/src/base/Queries.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiProxy/GuiUnitSystemHandler.h"
#include "yol/GuiUtilities/QStringActionBuilder.h"
#include "yol/GuiWidgets/Ranges.h"
#include "yol/Utilities/FloatFormatUtilities.h"

namespace {

// The order of the comma-separated fields in a line; fieldCount is the number that a complete line
// has.
enum Field { step, solverStep, timeValue, type, added, configuration, phase, crankAngle, fieldCount };

// The factor from the first units to the others, found by converting a 1: from "[ms]" to "s" it is
// 0.001. Units that cannot be converted give 1, which leaves values as they are.
double scaleBetween(QString units, const QString& otherUnits) {
    units.remove('[').remove(']');
    return NumberText{1, "1", units.trimmed()}.in(otherUnits).value_or(1);
}

// Needs exactly fieldCount fields, which read ensures. A number that cannot be parsed becomes 0.
Timestep readRow(const QStringList& fields, double timeScale, double angleScale) {
    const int code = fields[type].toInt();
    Timestep row = {.step = fields[step].toInt(),
                    .solverStep = fields[solverStep].toInt(),
                    .time = fields[timeValue].toDouble() * timeScale,
                    .crankAngle = fields[crankAngle].toDouble() * angleScale,
                    .type = code == 0 || code == 1 ? Timestep::Type(code) : Timestep::steady,
                    .isAdded = fields[added].toInt() == 1,
                    .configuration = fields[configuration].trimmed()};
    // A phase that is blank, not a number or below 0 stays unset, so that it differs from a real
    // phase of 0.
    bool hasPhase = false;
    if (const double value = fields[phase].toDouble(&hasPhase); hasPhase && value >= 0)
        row.phase = value;
    return row;
}

// Marks at most one row, searching from the end. With steps 10, 20 and an added 30, a final step
// of 40 is not found and 20 is marked instead; a final step of 30 finds the added row, and none is
// marked.
void markFinal(std::vector<Timestep>& rows, int finalStep) {
    auto last = std::find_if(rows.rbegin(), rows.rend(), [&](const Timestep& row) { return row.step == finalStep; });
    if (last == rows.rend())
        last = std::find_if(rows.rbegin(), rows.rend(), [](const Timestep& row) { return !row.isAdded; });
    if (last != rows.rend())
        last->isFinal = !last->isAdded;
}

} // namespace

TimestepTable TimestepTable::read(const QString& caseName) {
    TimestepTable table;
    table.caseName = caseName;
    // An empty or unknown case gives a table with its name but no rows.
    if (caseName.isEmpty() || !engine().doesObjectExist(casePath(caseName)))
        return table;
    const auto* units = yol::GuiUnitSystemHandler::instance();
    table.timeUnits = units->getPreferredUnitFor("Time");
    table.angleUnits = units->getPreferredUnitFor("Angle");
    table.fileTimeScale =
        scaleBetween(engine().getObjectParamValueByPath(casePath(caseName), "File Time Units"), table.timeUnits);
    const double angleScale = scaleBetween(units->getBaseUnitsFromQuantity("Angle"), table.angleUnits);
    table.hasCrankAngles = isFileICE(caseName);
    table.hasBladeRows = isFileTBR(caseName);

    const QStringList lines = engine().getResFileTransInfo(caseName)[caseName];
    // The lines before the marker are settings, the one after it is the current step, and the rest
    // are rows. Because that one line is required, sliced(block + 2) stays within the list even
    // when there are no rows.
    const qsizetype block = lines.indexOf("TIMESTEPS:");
    if (block < 0 || block + 1 >= lines.size())
        return table;
    const auto settings = QStringMapUtils::createNameValueMap(lines.first(block));
    table.hasConfigurations =
        settings.contains("SHOWCONFIGNAME") && QStringUtils::isTrue(settings.at("SHOWCONFIGNAME"));
    table.current = lines[block + 1].toInt();
    for (const QString& line : lines.sliced(block + 2)) {
        QStringList fields = line.split(',');
        // With nine fields, a name split into "Fan" and " rear" is joined to "Fan, rear", which
        // leaves eight. Lines with too few fields are skipped.
        while (fields.size() > fieldCount) // the name of the configuration has commas
            fields[configuration] += ',' + fields.takeAt(configuration + 1);
        if (fields.size() == fieldCount)
            table.rows.push_back(readRow(fields, table.fileTimeScale, angleScale));
    }
    markFinal(table.rows, getTimestepOfFinalState(caseName).toInt());
    return table;
}

// finalState stands for the row that markFinal has marked, whatever its step number; if there is
// none, the result is -1.
int TimestepTable::indexOf(int wanted) const {
    const auto found = std::ranges::find_if(
        rows, [wanted](const Timestep& row) { return row.step == wanted || (wanted == finalState && row.isFinal); });
    return found == rows.end() ? -1 : int(found - rows.begin());
}

int TimestepTable::indexNearest(double Timestep::*measure, double value) const {
    int nearest = -1;
    // Because of <=, the later row wins a tie: for 1.5 between times 1 and 2 it is the row with 2.
    for (int i = 0; i < int(rows.size()); ++i)
        if (nearest < 0 || std::abs(rows[i].*measure - value) <= std::abs(rows[nearest].*measure - value))
            nearest = i;
    return nearest;
}

bool TimestepTable::variesIn(double Timestep::*measure) const {
    // front() is reached only from within the test of a row, so an empty table gives false.
    return std::ranges::any_of(rows, [&](const Timestep& row) { return row.*measure != rows.front().*measure; });
}

QString TimestepTable::write(double Timestep::*measure, int row) const {
    const double value = rows[row].*measure;
    // The digits depend on how close the neighbours are: for 0.1001 between 0.1 and 0.2 the gap is
    // 0.0001. Neighbours with the same value are ignored, since no number of digits could tell
    // them apart; without any other value the gap stays infinite.
    double gap = INFINITY; // to the nearest other one
    for (const int other : {row - 1, row + 1})
        if (other >= 0 && other < std::ssize(rows) && rows[other].*measure != value)
            gap = std::min(gap, std::abs(rows[other].*measure - value));
    return QString::number(value, 'g', yol::FloatFormatUtilities::countDigits(value, gap));
}

QString makeTimestepZAQ(const QString& caseName, int step) {
    return yol::QStringActionBuilder("load")
        .addParam("case", caseName)
        .addParam("filename", caseResultsFile(caseName))
        .addParam("timestep", QString::number(step))
        .getZAQ();
}

QString makeTimestepZAQ(const QString& caseName, int step, ParamMap reader) {
    // With sync off or a single case, the load names its case and file itself.
    if (reader.value("Timestep Sync Mode") == "Off" || !hasMultipleCases())
        return EngineInterface::makeZAQ({{paths::dataReader, reader}}, {}, makeTimestepZAQ(caseName, step));
    // In step, the case and its file are passed as reader parameters instead, and the load has
    // just the step, as in "> load timestep=12".
    reader["Active Case Name"] = caseName;
    reader["Current Results File"] = reader["Master Results File"] = caseResultsFile(caseName);
    return EngineInterface::makeZAQ({{paths::dataReader, reader}}, {}, "> load timestep=" + QString::number(step));
}
