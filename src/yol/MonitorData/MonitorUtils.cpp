/*
 * Answers questions about the monitored quantities of a run, given its file name. Queries that
 * take a file first go through getDatabase, which holds one database per file name in files_ and
 * reads the file again when its stamp differs. They then pick variables by a rule (select) or by a
 * name, encoded or not (knownName), and return copies, so results outlast a later reload.
 */
#include "yol/MonitorData/MonitorUtils.h"

#include "yol/MonitorData/MonDatabase.h"
#include "yol/Utilities/FileStamp.h"
#include "yol/Utilities/StringUtilities.h"

namespace yol {

namespace {

// The variable must come from this run's own list: the lookup is dereferenced unchecked, and an
// unknown name gives null.
float valueOf(const MonDatabase& run, const MonVariable& variable, int timestep) {
    const TimestepData& data = *run.getVariable(variable.getName());
    return data.getValue(timestep == MonitorUtils::lastTimestep ? data.getLastTimestep() : timestep);
}

std::vector<MonVariable> select(const MonDatabase& run, const std::string& ruleText) {
    const MonVariableRule rule(ruleText);
    std::vector<MonVariable> chosen;
    for (const MonVariable& variable : run.getVariableList()) {
        if (rule.match(variable))
            chosen.push_back(variable);
    }
    return chosen;
}

// Names come encoded, unless they hold a "#" of their own.
std::string knownName(const MonDatabase& run, const std::string& name) {
    if (run.getVariable(name))
        return name;
    for (const MonVariable& variable : run.getVariableList()) {
        // Encoding both sides lets "FLOW#BOUNDARY" find "FLOW,BOUNDARY", and also copes with a
        // stored name such as "A#1,B", which becomes "A#1#B" either way. The first match in the
        // list wins.
        if (MonitorUtils::encodeName(variable.getName()) == MonitorUtils::encodeName(name))
            return variable.getName();
    }
    return name;
}

} // namespace

struct MonitorUtils::Entry {
    FileStamp stamp;
    MonDatabase run;
};

MonitorUtils& MonitorUtils::instance() {
    static MonitorUtils monitors;
    return monitors;
}

// Defined here because destroying files_ needs the complete Entry, which the header only declares.
MonitorUtils::MonitorUtils() = default;
MonitorUtils::~MonitorUtils() = default;

const MonDatabase& MonitorUtils::getDatabase(const std::string& file) {
    // The stamp is taken before the file is read. If the solver writes in between, the stored
    // stamp is already out of date and the next call reads again.
    const FileStamp stamp(file);
    std::unique_ptr<Entry>& entry = files_[file];
    if (!entry || entry->stamp != stamp) {
        // The old database dies here, so references and pointers from an earlier call for this
        // file must not be kept.
        entry.reset(new Entry{stamp, MonDatabase(file)});
        entry->run.updateFrom(file.ends_with(".mon") ? MonDatabase::monitorFile : MonDatabase::resultsFile, file);
        entry->run.updateData();
    }
    return entry->run;
}

std::vector<MonitorUtils::BoundaryFlow> MonitorUtils::getBoundaryFlows(const std::string& file, int timestep) {
    using enum MonVariable::Tag;
    const MonDatabase& run = getDatabase(file);
    std::vector<BoundaryFlow> flows;
    for (const MonVariable& flow :
         select(run, "GROUP = Momentum and Mass ; CATEGORY = FLOW ; SUBCATEGORY = list:BOUNDARY/ ; "
                     "EQN_TYPE = list:P-Vol/P-Mass/U-Mom/V-Mom/W-Mom/Mass"))
        flows.push_back(
            {flow.get(equation), flow.get(fluid), "BOUNDARY", flow.get(location), valueOf(run, flow, timestep)});
    for (const MonVariable& source :
         select(run, "GROUP = Momentum and Mass ; CATEGORY = SOURCE ; EQN_TYPE = list:U-Mom/V-Mom/W-Mom")) {
        // Only particle sources without a location count; the particle then fills the location
        // field.
        if (source.get(location).empty() && !source.get(particle).empty())
            flows.push_back({source.get(equation), source.get(fluid), "PARTICLE SOURCE", source.get(particle),
                             valueOf(run, source, timestep)});
    }
    return flows;
}

std::vector<MonitorUtils::ForceOrTorque> MonitorUtils::getForcesAndTorques(const std::string& file, int timestep) {
    const MonDatabase& run = getDatabase(file);
    std::vector<ForceOrTorque> loads;
    for (const std::string category : {"FORCE", "MOMENT"}) {
        for (const std::string subcategory : {"NORMAL", "TANGENTIAL"}) {
            const std::string rule =
                "CATEGORY = " + category + " ; SUBCATEGORY = " + subcategory + " ; EQN_TYPE = list:X-DIR/Y-DIR/Z-DIR";
            for (const MonVariable& load : select(run, rule))
                loads.push_back({category, subcategory, load.get(MonVariable::location),
                                 load.get(MonVariable::equation), valueOf(run, load, timestep)});
        }
    }
    return loads;
}

std::vector<float> MonitorUtils::getVariableData(const std::string& file, const std::string& variable) {
    const MonDatabase& run = getDatabase(file);
    const TimestepData* timesteps = run.getVariable("ACCUMULATED TIMESTEP");
    const TimestepData* data = run.getVariable(knownName(run, variable));
    std::vector<float> values;
    if (timesteps && data) {
        // The run's own timestep range sets the length, not that of the variable: entry i belongs
        // to timestep first + i, with FLT_MAX where the variable has no value.
        for (int timestep = timesteps->getFirstTimestep(); timestep <= timesteps->getLastTimestep(); ++timestep)
            values.push_back(data->getValue(timestep));
    }
    return values;
}

std::string MonitorUtils::getVariableLabel(const std::string& file, const std::string& variable) {
    const MonDatabase& run = getDatabase(file);
    const MonVariable* found = run.getMonVariable(knownName(run, variable));
    return found ? found->getPreferredLabel() : "";
}

std::string MonitorUtils::getTimeVariable(const std::string& file, const std::string& variable) {
    const MonDatabase& run = getDatabase(file);
    return run.getAssociatedTimeTransformedVariable(knownName(run, variable));
}

std::string MonitorUtils::getNamesAndLabels(const std::string& file) {
    std::vector<std::string> items;
    for (const MonVariable& variable : getDatabase(file).getVariableList()) {
        // Encoding leaves commas only between items, so a reader can split the text into pairs.
        items.push_back(encodeName(variable.getName()));
        items.push_back(encodeName(variable.getPreferredLabel()));
    }
    return StringUtilities::vectorToString(items, ',');
}

std::string MonitorUtils::encodeName(const std::string& name) {
    // A "#" already in the name stays, so encoding cannot be undone for certain.
    return StringUtilities::replaceSubstring(name, ",", "#");
}

} // namespace yol
