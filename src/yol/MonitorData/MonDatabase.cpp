/*
 * Collects monitored values by timestep and adds to them as the file grows. updateFrom sets the
 * file and its type, by which updateData picks a reader. Either reader first asks isOfSameRun
 * whether what it remembers is still in the file, and forgets everything if not. Then define names
 * the variables, unless they are known, and new values are stored. variables_ and data_ share one
 * index per variable, which positions_ finds by name.
 */
#include "yol/MonitorData/MonDatabase.h"

#include "io/reader/File.h"
#include "yol/Utilities/InputFile.h"
#include "yol/Utilities/StringUtilities.h"

#include <algorithm>
#include <cmath>
#include <fstream>

namespace yol {

namespace {

constexpr const char* accumulatedTimestep = "ACCUMULATED TIMESTEP";
constexpr const char *dataSetName = "R/MON/DATA", *everywhere = "EVERY";

// Timesteps that a damaged file makes up must not cost memory.
constexpr int64_t widestGap = 1'000'000, mostPerValue = 10'000;

} // namespace

float TimestepData::getValue(int timestep) const {
    const int64_t position = int64_t(timestep) - first_;
    return position >= 0 && position < int64_t(values_.size()) ? values_[size_t(position)] : FLT_MAX;
}

// The first value fixes where the storage begins; earlier timesteps are dropped from then on. Gaps
// hold FLT_MAX: with first_ at 5, a value for 8 makes four slots, of which those for 6 and 7 stay
// without a value.
void TimestepData::set(int timestep, float value) {
    if (values_.empty())
        first_ = timestep;
    const int64_t position = int64_t(timestep) - first_;
    // After one value the limit is 1,010,000 timesteps past the first, after 100 it is 2,000,000.
    // Anything beyond is dropped before the vector can grow.
    if (position < 0 || position > widestGap + mostPerValue * valuesSet_)
        return;
    ++valuesSet_;
    if (size_t(position) >= values_.size())
        values_.resize(size_t(position) + 1, FLT_MAX);
    values_[size_t(position)] = value;
}

MonDatabase::MonDatabase(const std::string& fileName) : fileName_(fileName) {}
MonDatabase::~MonDatabase() = default;

bool MonDatabase::updateFrom(int sourceType, const std::string& fileName) {
    fileName_ = fileName;
    sourceType_ = sourceType;
    return openInput(fileName).good();
}

// True means that variables are known, not that anything new was read. What was stored before an
// exception stays.
bool MonDatabase::updateData() {
    try {
        sourceType_ == monitorFile ? readText() : readResults();
        return !variables_.empty();
    } catch (const std::exception&) {
        return false;
    }
}

void MonDatabase::define(const std::vector<std::string>& names, const std::vector<std::string>& labels,
                         const std::vector<std::string>& timeVariables) {
    for (size_t i = 0; i < names.size(); ++i) {
        // The constructor of MonVariable asks getLabel, so the label must be stored before the
        // variable is made.
        labels_[names[i]] = i < labels.size() ? labels[i] : "";
        if (i < timeVariables.size() && !timeVariables[i].empty())
            timeVariables_[names[i]] = timeVariables[i];
        // Of two equal names emplace keeps the first, so a lookup finds the earlier column, while
        // both have their own place in data_.
        positions_.emplace(names[i], i);
        variables_.emplace_back(names[i], this);
    }
    data_.resize(names.size());
}

void MonDatabase::forget() {
    MonDatabase empty(fileName_);
    empty.sourceType_ = sourceType_;
    *this = empty;
}

// Solvers add data sets, or write one again behind all others.
bool MonDatabase::isOfSameRun(const trovfile::File& file) const {
    const trovfile::DataSet* set = nullptr;
    for (const auto& [when, location] : setsRead_) {
        set = file.find(dataSetName, everywhere, when);
        if (!set || set->location < location)
            return false;
    }
    // With nothing read yet, nothing can contradict. If the last set has moved back, it was
    // written again, and its old values need not match.
    if (!set || set->location != setsRead_.rbegin()->second)
        return true;
    // The last set is still in its old place, so its contents decide: its first row must equal
    // what is stored for that timestep.
    const std::vector<float> values = file.floats(*set);
    for (size_t v = 0; v < std::min(values.size(), data_.size()); ++v) {
        const float known = data_[v].getValue(set->when);
        if (values[v] != known && !(std::isnan(values[v]) && std::isnan(known))) // as runs that diverge have
            return false;
    }
    return true;
}

void MonDatabase::readResults() {
    const trovfile::File file(fileName_);
    if (!isOfSameRun(file))
        forget();
    const auto strings = [&](const char* what) {
        const trovfile::DataSet* set = file.latest(what, everywhere);
        return set ? file.strings(*set) : std::vector<std::string>();
    };
    if (variables_.empty())
        define(strings("R/MON/NAME"), strings("R/MON/LABEL"), strings("R/MON/TIMEVAR"));
    for (const trovfile::DataSet& set : file.sets(dataSetName, everywhere)) {
        if (setsRead_.count(set.when) && setsRead_[set.when] == set.location)
            continue;
        const std::vector<float> values = file.floats(set);
        // Each timestep has a row of values: with 3 variables and a set that starts at timestep
        // 10, values[4] belongs to variable 1 at timestep 11. An incomplete last row is left out.
        // Without variables the step would be 0 and the loop endless, hence the second condition.
        for (size_t i = 0; i + variables_.size() <= values.size() && !variables_.empty(); i += variables_.size())
            for (size_t v = 0; v < variables_.size(); ++v)
                data_[v].set(set.when + int(i / variables_.size()), values[i + v]);
        setsRead_[set.when] = set.location;
    }
}

bool MonDatabase::isOfSameRun(std::istream& file) const {
    if (textRead_ == 0)
        return true;
    std::string line;
    // textRead_ counts the newline too: after 100 bytes, a last line of 19 characters starts at
    // 80.
    file.seekg(std::streamoff(textRead_ - lastLine_.size() - 1));
    return std::getline(file, line) && !file.eof() && line == lastLine_;
}

void MonDatabase::readText() {
    std::ifstream file = openInput(fileName_);
    if (!file)
        return;
    if (!isOfSameRun(file))
        forget();
    // The check may have run into the end of the file, and a stream in a failed state ignores
    // seekg.
    file.clear();
    file.seekg(std::streamoff(textRead_));
    for (std::string line; std::getline(file, line) && !file.eof();) { // at the end: still being written
        textRead_ += line.size() + 1;
        readLine(line);
        lastLine_ = line;
    }
}

// Words separated by tabs: NAME, LABEL and TIMEVAR first, then a line of values for each accumulated timestep.
void MonDatabase::readLine(const std::string& line) {
    std::vector<std::string> words = StringUtilities::stringToVector(line, '\t');
    if (words.empty())
        return;
    for (const auto& [key, list] : {std::pair("NAME", &names_), {"LABEL", &textLabels_}, {"TIMEVAR", &times_}})
        if (words[0] == key) {
            list->assign(words.begin() + 1, words.end());
            return;
        }
    if (variables_.empty())
        define(names_, textLabels_, times_);
    std::vector<float> values(variables_.size(), FLT_MAX); // "undef" stays so
    for (size_t i = 0; i < std::min(values.size(), words.size()); ++i)
        StringUtilities::toNumber(words[i], values[i]);
    // A usable counter sets the timestep; otherwise the lines count on, so that 251 follows 250.
    // The upper limit turns away FLT_MAX, which stands for no value, and keeps the conversion to
    // int in range.
    const auto counter = positions_.find(accumulatedTimestep);
    if (counter != positions_.end() && values[counter->second] >= 0 && values[counter->second] < 2e9f)
        nextTimestep_ = int(values[counter->second]);
    for (size_t i = 0; i < values.size(); ++i)
        data_[i].set(nextTimestep_, values[i]);
    ++nextTimestep_;
}

const TimestepData* MonDatabase::getVariable(const std::string& name) const {
    const auto position = positions_.find(name);
    return position == positions_.end() ? nullptr : &data_[position->second];
}

const MonVariable* MonDatabase::getMonVariable(const std::string& name) const {
    const auto position = positions_.find(name);
    return position == positions_.end() ? nullptr : &variables_[position->second];
}

std::string MonDatabase::getLabel(const std::string& name) const {
    const auto label = labels_.find(name);
    return label == labels_.end() ? "" : label->second;
}

std::string MonDatabase::getAssociatedTimeTransformedVariable(const std::string& name) const {
    const auto variable = timeVariables_.find(name);
    return variable == timeVariables_.end() ? "TIME" : variable->second;
}

} // namespace yol
