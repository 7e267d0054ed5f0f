// Variables of results that an expression replaces: their values go into the results file, which keeps the solver's.

#include "Corvane/src/store/CaseObjects.h"
#include "Corvane/src/store/DataStorage.h"
#include "Corvane/src/store/DomainTransformer.h"
#include "Corvane/src/store/OpenCases.h"
#include "Corvane/src/variables/VariableUtilities.h"
#include "Corvane/src/variables/VariableZAQObject.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceBase/TROVDIImp.h"
#include "yol/Error/ErrorReporter.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Error/UserMsg.h"
#include "yol/Error/warn.h"
#include "yol/Expressions/ExpressionEvaluator.h"
#include "yol/Geometry/PointsOfGeometry.h"
#include "yol/System/YOLFile.h"
#include "yol/Units/UnitsConverter.h"
#include "yol/ZAQCore/ObjectDB.h"
#include "yol/ZAQCore/ZAQInterface.h"

namespace yol {

namespace {

// Prefix for what is kept in the results file about replaced variables: the backups with their
// expressions, and the list EXPRESSIONS. The slash at its end is needed, since
// writeVariableExpressions appends the list's name directly. With another prefix, backups in
// existing files would no longer be found.
const std::string backupArea = "POST/BACKUP/";

// The results that can be written to. Throws data::error when there are none.
TROVDIImp& findWritableCase() {
    // The checks build on each other: domains.front() needs at least one domain, and with a single
    // case the first domain is enough to find the results.
    const std::vector<ZAQObject*> cases = CaseObjects::getCases();
    const std::vector<std::string> domains = ObjectDB::instance()->getAllObjectPathsByType("DOMAIN");
    if (cases.empty() || domains.empty())
        throw data::error(UserMsg("Cannot write variable. No file loaded."));
    if (cases.size() > 1)
        throw data::error(UserMsg("Cannot write variables when multiple files are loaded."));
    TROVDIImp* results = OpenCases::getDI(domains.front(), "");
    if (!results || results->getInterfaceType() != trovdi::DIInterfaceType::trov5)
        throw data::error(UserMsg("Variable writing is only supported for TROV Results."));
    if (results->getTimestepOfFinalState() != results->getCurrentTimestep())
        throw data::error(UserMsg("Variable writing is only supported for final timesteps."));
    return *results;
}

// Two causes get two messages: the file cannot be written and has no .lck beside it, or it cannot
// be written and the lock file is there. A lock file beside a writable file stops nothing.
void checkIsUnlocked(const TROVDIImp& results) {
    const std::string file = results.getFileName();
    if (!results.canWriteFile(file) && !YOLFile::exists(file + ".lck"))
        throw data::error(UserMsg("Cannot write variable. \nPlease ensure that the results file is writable."));
    if (!results.canWriteFile(file))
        throw data::error(
            UserMsg("Cannot write variable: results file is locked. \nEnsure that no other application is "
                    "using the file \nand then remove the lock file: \n%1.lck")
                .arg(file));
}

// x, y, z … at all vertices; what is undefined becomes 0, for the solver to go on with.
std::vector<float> evaluateInDomain(const std::vector<std::string>& expressions, const std::string& domain) {
    // A missing mesh throws expressions::error, the type that writeToResults catches for each
    // domain, so the other domains still get their values.
    Geometry* mesh = DataStorage::instance()->getGeometry(domain);
    if (!mesh)
        throw expressions::error(UserMsg("Domain '%1' has no mesh.").arg(domain));
    const ExpressionProgram program = ExpressionEvaluator::compile(expressions, "");
    PointsOfGeometry points(*mesh, VarLocation::Vertex);
    // The values of one vertex stand together: 3 expressions at 4 vertices make 12 floats, and
    // those of vertex 2 start at index 6. writeInDomain counts on this order.
    std::vector<float> values(points.size() * expressions.size());
    ExpressionEvaluator::evaluate(program, points, values.data());
    // One undefined component clears the whole vertex: (1, undefined, 3) becomes (0, 0, 0), not a
    // vector with a direction that nobody computed.
    for (size_t i = 0; i < values.size(); i += expressions.size())
        if (std::any_of(&values[i], &values[i] + expressions.size(), [](float value) { return !isDefined(value); }))
            std::fill_n(&values[i], expressions.size(), 0.f);
    return values;
}

// Turns a copy held in triplets and puts the result back in place, so the number of values must be
// a multiple of 3. at() throws when the results do not list the vector.
void turnToFile(const std::string& vector, const TROVDIImp& results, const std::string& domain,
                std::vector<float>& values) {
    TripletYOLVector triplets;
    triplets.redefine(std::vector(values));
    DataStorage::instance()->getDomainTransformer()->turnToFile(results.getVariableInfoMap().at(vector), domain,
                                                                triplets);
    // Float 7 is component 1 of triplet 2, as 7 / 3 = 2 and 7 % 3 = 1.
    for (size_t i = 0; i < values.size(); ++i)
        values[i] = triplets[i / 3][i % 3];
}

std::string unitsOf(const std::string& expression) {
    return UnitsConverter::instance().getBaseUnitName(ExpressionEvaluator::getDimensions(expression, ""));
}

// "" when the expressions have the units of the variable.
std::string describeWrongUnits(const std::vector<std::string>& expressions, const std::string& units) {
    // Both sides are brought to names of base units, so that comparing the texts is enough. One
    // wrong component makes the answer list all three.
    std::vector<std::string> own;
    for (const std::string& expression : expressions)
        own.push_back(unitsOf(expression));
    const std::string expected = UnitsConverter::instance().getBaseUnitsFromUnits(units);
    if (std::all_of(own.begin(), own.end(), [&](const std::string& each) { return each == expected; }))
        return "";
    // Needs one or three expressions, which is what getExpressionParameters provides.
    return own.size() == 1 ? "[" + own[0] + "]" : "x = [" + own[0] + "], y = [" + own[1] + "], z = [" + own[2] + "]";
}

} // namespace

// Refusals and checks of the file come before the first change to it. Then the solver's values
// return, all domains are evaluated, and after that the writing begins.
void VariableZAQObject::writeToResults() {
    if (!getBoolValue("Can Be Overwritten") || !isA("fundamental-variable"))
        throw data::error(UserMsg("Cannot write variable %1. \nOnly loaded variables can be written back to the file.")
                              .arg(getName()));
    if (getValue("Recipe") == "Fourier Coefficients")
        throw data::error(UserMsg("Cannot write variable %1. \nIt is made of its Fourier coefficients, which can be "
                                  "written instead.")
                              .arg(getName()));
    TROVDIImp& results = findWritableCase();
    checkIsUnlocked(results);
    const std::vector<std::string> expressions = getExpressions();
    // Found out before the file is touched, but used for the warning at the end: wrong units do
    // not stop the writing.
    const std::string wrongUnits = describeWrongUnits(expressions, getValue("Base Units"));

    // The expression always stands on the solver's own values, in all domains.
    const UninterruptedWork wholeFile;
    // With the formula P * 2 and 5 from the solver, the file holds 10. Writing again without this
    // step would double the 10 to 20; with it, 5 comes back first and the result is 10 again.
    const bool wasReplaced = restoreSolverValues(results);
    // Kept apart from the writing, so that no domain is evaluated while another one already has
    // new values in the file.
    std::map<std::string, std::vector<float>> values;
    for (const std::string& domain : ObjectDB::instance()->getAllObjectPathsByType("DOMAIN"))
        if (results.hasVariable(getName(), domain))
            try {
                // The right side is evaluated before values[domain] makes an entry, so a domain
                // whose evaluation throws has none and is not written.
                std::vector<float>& own = values[domain] = evaluateInDomain(expressions, domain);
                if (expressions.size() == 3)
                    turnToFile(getName(), results, domain, own);
            } catch (const expressions::error& error) {
                ErrorReporter::instance().reportError(error);
            }
    // Tells after a failure whether the file was changed: if the second of three domains fails,
    // the first is already replaced, and the object must say so before the error goes on to the
    // caller.
    bool isWritten = false;
    try {
        for (const auto& [domain, list] : values) {
            writeInDomain(results, domain, expressions, list);
            isWritten = true;
        }
    } catch (const Error&) {
        followFile(results, isWritten);
        throw;
    }
    // Also needed when backups were restored but no domain could be evaluated: the variable then
    // counts as replaced no longer.
    if (wasReplaced || isWritten)
        followFile(results, isWritten);
    if (!isWritten)
        return;
    if (!wrongUnits.empty())
        warn(UserMsg("Expression units do not match variable units:\n\nExpression units: %1\nShould be: [%2]\n\nThe "
                     "variable was still written to the file.")
                 .arg(wrongUnits)
                 .arg(getValue("Base Units")));
}

void VariableZAQObject::writeInDomain(TROVDIImp& results, const std::string& domain,
                                      const std::vector<std::string>& expressions,
                                      const std::vector<float>& values) const {
    const auto components = static_cast<int>(expressions.size());
    const UserMsg purpose = UserMsg("Cannot write variable. \nPlease ensure that the results file is writable.\n%1");
    trovdi::readFor(purpose, [&] {
        // Gathered before the file is touched, so an index out of range throws at at() while the
        // file is unchanged. With 3 components, vertex 5 gives values 15, 16 and 17.
        std::vector<float> hybridValues;
        if (getBoolValue("Has Hybrid Values"))
            for (const int vertex : results.getHybridVertexIndices(domain))
                for (int i = 0; i < components; ++i)
                    hybridValues.push_back(values.at(static_cast<size_t>(vertex * components + i)));
        // Must come before the writing, which overwrites the values to be kept. The expressions go
        // along for updateBackupStatus to read later.
        results.createBackup(backupArea, getName(), domain, expressions);
        results.writeVariableData(getName(), domain, values, components);
        if (!hybridValues.empty())
            results.writeHybridVariableData(getName(), domain, hybridValues, components);
    });
}

void VariableZAQObject::restoreFromResults() {
    TROVDIImp& results = findWritableCase();
    checkIsUnlocked(results);
    const UninterruptedWork wholeFile;
    // Without backups the file is as before, so the undo stacks and the list of expressions are
    // left alone.
    if (restoreSolverValues(results))
        followFile(results, false);
}

// True when the file held backups.
bool VariableZAQObject::restoreSolverValues(TROVDIImp& results) {
    // Each domain is asked for itself, since a write that failed halfway, or a domain that could
    // not be evaluated, leaves backups in some domains and not in others.
    bool isRestored = false;
    for (const std::string& domain : ObjectDB::instance()->getAllObjectPathsByType("DOMAIN"))
        if (results.hasBackup(backupArea, getName(), domain)) {
            trovdi::readFor(UserMsg("The solver's values of %1 cannot be restored. \nPlease ensure that the results "
                                    "file is writable.\n%2")
                                .arg(getName()),
                            [&] { results.restoreBackup(backupArea, getName(), domain); });
            isRestored = true;
        }
    setPending(); // with all that was computed from the values
    // Done at once, because writeToResults evaluates its expressions right after this call.
    update();
    return isRestored;
}

// The object tells what the file holds now.
void VariableZAQObject::followFile(TROVDIImp& results, bool isReplaced) {
    const UninterruptedWork fileHasChanged;
    ZAQInterface::instance()->clearUndoStacks(); // no undo reaches the file
    // Must come before writeVariableExpressions, which lists the variables that carry this mark.
    setReplaced(isReplaced);
    writeVariableExpressions(results);
    setPending();
    update();
}

void VariableZAQObject::setReplaced(bool isReplaced) {
    setValue("Replaced with Expression", isReplaced ? "Yes" : "No");
    for (VariableZAQObject* component : getComponentObjects())
        component->setValue("Replaced with Expression", isReplaced ? "Yes" : "No");
}

// Takes the mark and the expressions from the file. The first domain with enough expressions
// decides, and the others are not asked.
void VariableZAQObject::updateBackupStatus(const TROVDIImp& results) {
    std::vector<std::string> expressions;
    bool isReplaced = false;
    for (const std::string& domain : results.getDomainNames())
        if (!isReplaced) {
            expressions = results.getBackupExpressions(backupArea, getName(), domain);
            // A vector needs three expressions. Fewer do not count as a backup, and the loop below
            // would read past their end.
            isReplaced = !expressions.empty() && expressions.size() >= getExpressionParameters().size();
        }
    if (isReplaced)
        for (size_t i = 0; i < getExpressionParameters().size(); ++i)
            setValue(getExpressionParameters()[i], expressions[i]);
    setReplaced(isReplaced);
}

// The list tells other programs what the file holds.
void VariableZAQObject::writeVariableExpressions(TROVDIImp& results) {
    std::vector<std::string> lines;
    for (const ZAQObject* object : ObjectDB::instance()->getAllObjectsByCategory("fundamental-variable")) {
        const auto* variable = dynamic_cast<const VariableZAQObject*>(object);
        // Components carry the mark of their vector, whose line already holds their expressions.
        if (!variable || !variable->getBoolValue("Replaced with Expression") ||
            variable->getValue("Recipe") == "Vector Component")
            continue;
        std::string line = variable->getName() + " = ";
        // The line ends with " = " before its first expression, which therefore gets no comma: "V
        // = " becomes "V = a" and then "V = a, b".
        for (const std::string& expression : variable->getExpressions())
            line += (line.ends_with(" = ") ? "" : ", ") + expression;
        lines.push_back(line);
    }
    // Written with no lines too, so that the list is emptied when the last variable gets its
    // solver's values back.
    results.writeTextList(backupArea + "EXPRESSIONS", lines);
}

} // namespace yol
