/*
 * Replaces the values of a variable in one domain, keeps and restores backups of them, and stores
 * lines of text in the results file. The writing methods share one order: find the place, read
 * what is still needed from the file, open the writer, write, close it, then make the open case
 * forget the file so that the next reading sees the new data. Writing and restoring values end
 * with an update of the ranges, in the catalogue in memory as well as in the table of the file.
 */
#include "yol/DataInterfaceTROV/VariableWriter.h"

#include "io/DataSetWriter.h"
#include "yol/DataInterfaceBase/DIFailure.h"
#include "yol/DataInterfaceTROV/FieldReader.h"
#include "yol/Utilities/StringUtilities.h"

#include <unistd.h>

#include <algorithm>
#include <filesystem>

namespace yol {

namespace {

// The parts of a zone that backups cover. Either may be missing from the file; createBackup and
// restoreBackup then pass over it.
constexpr const char* parts[] = {"VX", "HX"};

std::string numberList(const float* values, int count) {
    std::string text;
    for (int i = 0; i < count; ++i)
        text += (i ? " " : "") + StringUtilities::toString(values[i]);
    return text;
}

// The attributes of the old field with the ranges of the new values.
std::vector<std::string> attributesFor(const trovfile::Header& old, const std::vector<float>& values, int components) {
    std::vector<std::string> attributes;
    // The old ranges go first, and "COMPM" catches both COMPMIN and COMPMAX. When the new values
    // give no valid ranges, the field is left without range lines instead of with outdated ones.
    for (const std::string& line : old.attributes)
        if (!line.starts_with("MIN=") && !line.starts_with("MAX=") && !line.starts_with("COMPM"))
            attributes.push_back(line);
    const trovdi::DIVarRanges ranges = trovdi::DIVarRanges::of(values, components);
    if (ranges.isValid) {
        attributes.push_back("MIN=" + numberList(&ranges.min, 1));
        attributes.push_back("MAX=" + numberList(&ranges.max, 1));
        if (components == 3) {
            attributes.push_back("COMPMIN=" + numberList(ranges.componentMin, 3));
            attributes.push_back("COMPMAX=" + numberList(ranges.componentMax, 3));
        }
    }
    return attributes;
}

// A field as it stands in the file. Read before a writer opens the file, for that changes it.
struct StoredField {
    trovfile::Header header;
    std::vector<double> doubles;
    std::vector<float> floats;

    // Fills just one of the two vectors, by the element type in the header, so that doubles are
    // copied without being rounded to float; write() makes the same choice.
    StoredField(const ResultsFile& source, const trovfile::DataSet& set) : header(source.file().header(set)) {
        if (header.element == trovfile::Element::real64)
            doubles = source.file().doubles(header);
        else
            floats = source.file().floats(header);
    }

    void write(solverfile::DataSetWriter& writer, const std::string& what) const {
        const solverfile::DataSetName name{what, header.where, header.when};
        // The writer gets 0 for plain scalars: a count of 3 gives record length 3, a count of 1
        // gives 0.
        const int recordLength = header.count > 1 ? int(header.count) : 0;
        writer.setAttributes(header.attributes);
        if (header.element == trovfile::Element::real64)
            writer.write(name, doubles, recordLength);
        else
            writer.write(name, floats, recordLength);
    }
};

} // namespace

bool VariableWriter::canWrite(const std::string& path) {
    std::error_code ignored;
    // The overload with an error code keeps exists() from throwing when the lock file can't be
    // looked up.
    return access(path.c_str(), W_OK) == 0 && !std::filesystem::exists(path + ".lck", ignored);
}

// Turns the names of the user into the keys of the file. A domain number of 0 means an unknown
// domain; that, an unknown variable or an unknown timestep ends in notFound, so callers needn't
// check the result. The strings are copies and stay usable after the file was forgotten.
VariableWriter::Place VariableWriter::place(const std::string& variable, const std::string& domain,
                                            int timestep) const {
    const VariableCatalogue::Entry* entry = open_.variable(variable);
    const OpenCase::DomainPlace where = open_.domain(domain, timestep);
    const OpenCase::Step* step = open_.step(timestep);
    if (!entry || !where.number || !step)
        throw trovdi::DIFailure(trovdi::errorCode::notFound, "There is no " + variable + " in " + domain + ".");
    return {step->file, zoneTag(where.number), step->when, entry->field(), entry->solverName};
}

void VariableWriter::write(const std::string& variable, const std::string& domain, const std::string& part,
                           std::vector<float> values, int components, int timestep) {
    const Place at = place(variable, domain, timestep);
    const std::string where = at.zone + "/" + part;
    const ResultsFile& file = open_.file(at.path);
    const trovfile::DataSet* old = file.file().find(at.field, where, at.when);
    // Without an old field the header is a default one, and the new field gets no attributes but
    // its ranges.
    const trovfile::Header header = old ? file.file().header(*old) : trovfile::Header();

    // From base units back to those of the file. This has to come before attributesFor, because
    // range attributes are in file units too. If the conversion to base multiplies by 0.001, a
    // given 0.25 is stored as 250.
    open_.units().toBase(open_.variable(variable)->dimensions).inverse().apply(values);
    solverfile::DataSetWriter writer(at.path);
    writer.setAttributes(attributesFor(header, values, components));
    writer.write({at.field, where, at.when}, values, components == 3 ? 3 : 0);
    writer.close();
    // Must follow close() and precede updateRanges, which opens the file again to read the
    // attributes just written. `file` and `old` aren't used from here on.
    open_.forgetFile(at.path);
    updateRanges(at.path, variable);
}

// The variable map and the catalogue in the file follow the values.
void VariableWriter::updateRanges(const std::string& path, const std::string& variable) {
    // refreshRanges changes the catalogue entry and returns the numbers in file units, as the
    // table below needs them; updateUnits then makes the records in base units from the changed
    // entry.
    const std::array<float, 24> ranges = open_.variables().refreshRanges(open_.file(path), variable);
    open_.variables().updateUnits(open_.units());
    const ResultsFile& file = open_.file(path);
    std::vector<float> all = file.floats("R/VAR/RANGE");
    const std::vector<std::string> names = file.strings("R/VAR/NAME");
    const std::string& name = open_.variable(variable)->solverName;
    // The table has one row of 24 numbers for each name, in the order of the names: row 2 begins
    // at number 48. With 10 names it must hold 240 numbers. If the size differs or the name isn't
    // listed, the table stays as it is.
    const size_t row = size_t(std::find(names.begin(), names.end(), name) - names.begin());
    if (all.size() != names.size() * ranges.size() || row == names.size())
        return;
    std::copy(ranges.begin(), ranges.end(), all.begin() + std::ptrdiff_t(row * ranges.size()));
    solverfile::DataSetWriter writer(path);
    writer.write({"R/VAR/RANGE"}, all, int(ranges.size()));
    writer.close();
    open_.forgetFile(path);
}

bool VariableWriter::hasBackup(const std::string& prefix, const std::string& variable,
                               const std::string& domain) const {
    // Timestep -1 means the current one, here and in the other backup methods. Only the "VX" part
    // is asked for.
    const Place at = place(variable, domain, -1);
    return open_.file(at.path).has(prefix + at.field, at.zone + "/VX");
}

void VariableWriter::createBackup(const std::string& prefix, const std::string& variable, const std::string& domain,
                                  const std::vector<std::string>& expressions) {
    const Place at = place(variable, domain, -1);
    const ResultsFile& file = open_.file(at.path);
    // The fields are held in memory with their attributes, because they must be read before the
    // writer opens the file.
    std::vector<StoredField> fields;
    for (const char* part : parts)
        if (const trovfile::DataSet* set = file.file().find(at.field, at.zone + "/" + part, at.when))
            fields.emplace_back(file, *set);
    solverfile::DataSetWriter writer(at.path);
    for (const StoredField& field : fields)
        field.write(writer, prefix + at.field);
    // The expressions stand beside the values, under "X/" instead of "V/": with the prefix
    // "POST/BACKUP/" that is "POST/BACKUP/X/" and the solver's name. restoreBackup and
    // backupExpressions build the same key.
    writer.writeStrings({prefix + "X/" + at.solverName, at.zone}, expressions);
    writer.close();
    open_.forgetFile(at.path);
}

void VariableWriter::restoreBackup(const std::string& prefix, const std::string& variable, const std::string& domain) {
    const Place at = place(variable, domain, -1);
    const std::string backup = prefix + at.field;
    const ResultsFile& file = open_.file(at.path);
    std::vector<StoredField> fields;
    // Unlike createBackup this takes each set found under the backup's name, whatever its time,
    // and the header of each says where and when it goes back.
    for (const char* part : parts)
        for (const trovfile::DataSet& set : file.file().sets(backup, at.zone + "/" + part))
            fields.emplace_back(file, set);
    // Checked before a writer exists, so a missing backup leaves the file untouched.
    if (fields.empty())
        throw trovdi::DIFailure(trovdi::errorCode::notFound, "There is no backup of " + variable + ".");
    solverfile::DataSetWriter writer(at.path);
    for (const StoredField& field : fields)
        field.write(writer, at.field);
    // The backup is erased after its values were written back under the variable's own name. The
    // expressions go too, else backupExpressions would still find them.
    for (const StoredField& field : fields)
        writer.erase({backup, field.header.where, field.header.when});
    writer.erase({prefix + "X/" + at.solverName, at.zone, 0});
    writer.close();
    open_.forgetFile(at.path);
    // The range attributes came back with the fields, and the catalogue and the table have to
    // follow them.
    updateRanges(at.path, variable);
}

std::vector<std::string> VariableWriter::backupExpressions(const std::string& prefix, const std::string& variable,
                                                           const std::string& domain) const {
    const Place at = place(variable, domain, -1);
    return open_.file(at.path).strings(prefix + "X/" + at.solverName, at.zone);
}

void VariableWriter::writeTexts(const std::string& what, const std::vector<std::string>& lines) {
    // Texts go to the main path of the case, not to the file of a timestep as values do.
    solverfile::DataSetWriter writer(open_.path());
    writer.writeStrings({what}, lines);
    writer.close();
    open_.forgetFile(open_.path());
}

} // namespace yol
