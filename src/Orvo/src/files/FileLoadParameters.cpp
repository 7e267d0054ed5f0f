/*
 * Translates between the options for loading results and the parameters of the engine's data
 * reader, and loads the file of a case a second time. The constructor takes the engine's present
 * values, callers may change the members, and getDataReaderZAQ() writes them out; reading and
 * writing share the table of switches. The functions at the end find or make a twin, a second case
 * with the same results file.
 */
#include "Orvo/src/files/FileLoadParameters.h"

#include "Orvo/src/base/CaseComparison.h"
#include "Orvo/src/base/ConfigStore.h"
#include "Orvo/src/base/Names.h"
#include "yol/GuiApplication/PreferencesIF.h"
#include "yol/GuiProxy/EngineInterface.h"
#include "yol/GuiUtilities/QStringActionBuilder.h"
#include "yol/Utilities/BoolFromEnvironment.h"

namespace {

const QString fourier = "Construct Variables From Fourier Coefficients";
const QString onDemand = "Load Domain Geometry On Demand";

// Pairs each parameter with its member, so that one loop can read them and another write them. A
// new switch takes a member and an entry here.
const std::pair<QString, bool FileLoadParameters::*> switches[] = {
    {"Append Results", &FileLoadParameters::appendResults},
    {"Clear All Objects", &FileLoadParameters::clearAllObjects},
    {"Open to Compare", &FileLoadParameters::openToCompare},
    {fourier, &FileLoadParameters::constructFourierVariables},
    {"Keep Camera Position", &FileLoadParameters::keepCameraPosition},
    {"Load Particle Tracks", &FileLoadParameters::loadParticleTracks},
    {onDemand, &FileLoadParameters::loadDomainGeometryOnDemand},
    {"Open in New View", &FileLoadParameters::openInNewView},
    {"Edit Case Names", &FileLoadParameters::editCaseNames},
};

QString word(bool value) {
    return value ? "true" : "false";
}

} // namespace

FileLoadParameters::FileLoadParameters() {
    setFromDataReaderParams(engine().getObjectParamsByPath(paths::dataReader));
}

// A parameter that is absent leaves its member unchanged. mustAppend() is applied after the loop,
// so it can turn appending on whatever the parameters say.
void FileLoadParameters::setFromDataReaderParams(const ParamMap& parameters) {
    for (const auto& [name, member] : switches)
        if (parameters.contains(name))
            this->*member = QStringUtils::isTrue(parameters.at(name));
    appendResults = appendResults || mustAppend();
    setMultiConfigurationOption(parameters.value(multiConfiguration::option));
}

bool FileLoadParameters::offersComparison() {
    static const yol::BoolFromEnvironment isOffered("YOL_FILE_OPEN_SHOW_COMPARE");
    return isOffered;
}

bool FileLoadParameters::offersLoadOnDemand() {
    return preferences().getBoolValue("Enable Beta Features");
}

bool FileLoadParameters::mustAppend() {
    return ConfigStore::instance()->isInTovalin();
}

// An unknown or empty option keeps the present one, so parameters without this entry do no harm.
void FileLoadParameters::setMultiConfigurationOption(const QString& option) {
    if (option == "Last Case" || option == "Single Case" || option == "Separate Cases")
        multiConfigurationOption_ = option;
}

QString FileLoadParameters::getDataReaderZAQ(const QStringList& files) const {
    ParamMap block = {{multiConfiguration::option, multiConfigurationOption_}};
    for (const auto& [name, member] : switches)
        block[name] = word(this->*member);
    block.erase(onDemand); // an option of the load action
    if (files.isEmpty())
        block.erase(fourier);

    // The compared case comes first and two names at most are kept: case A with files b and c
    // compares A and b. When fileName is set, a single entry is not enough for a comparison; when
    // it is empty, one will do.
    QStringList compared = comparedCase.isEmpty() ? files : QStringList{comparedCase} + files;
    const bool compares = isOpenToCompare() && compared.size() > (fileName.isEmpty() ? 1 : 0);
    compared = compares ? compared.mid(0, 2) : QStringList();
    // Each name is escaped before joining, so that the commas between names stay distinct from
    // those within them.
    std::ranges::transform(compared, compared.begin(), EngineInterface::escapeArgument);
    // Replaces the value that the loop wrote: the switch may be on while there is too little to
    // compare.
    block["Open to Compare"] = word(compares);
    block["Files to Compare"] = compared.join(',');
    return EngineInterface::makeZAQ({{paths::dataReader, block}});
}

QString findCaseWithSameResultsFile(const QString& caseName) {
    for (const QString& other : loadedCaseNames())
        if (other != caseName && caseResultsFile(other) == caseResultsFile(caseName))
            return other;
    return {};
}

// Gives the name of another case with the same results file. It takes one that is already loaded,
// or else runs the load itself; an empty result means that the load failed.
QString getDataReaderLoadZAQ(const QString& caseName) {
    if (QString twin = findCaseWithSameResultsFile(caseName); !twin.isEmpty())
        return twin;
    const auto read = [&](const QString& name) { return engine().getObjectParamValueByPath(casePath(caseName), name); };
    QString twin = caseName;
    // If "fan" and "fan 1" exist, the twin becomes "fan 2".
    for (int number = 1; engine().doesObjectExist(casePath(twin)); ++number)
        twin = caseName + " " + QString::number(number);

    yol::QStringActionBuilder load("load");
    load.addParam("filename", caseResultsFile(caseName)).addParam("case", twin).addParam("multifile", "append");
    for (const QString quantity : {"Mass", "Length", "Time", "Temperature", "Angle"}) // the file may not tell them
        if (const QString units = read("File " + quantity + " Units"); !units.isEmpty())
            load.addParam(quantity.toLower() + "Unit", units);
    QString actions = load.getZAQ();
    if (actions.isEmpty())
        return {};
    // Splits at commas without a backslash before them: "a,b\,c" gives "a" and "b\,c", with the
    // backslash kept.
    static const QRegularExpression separator(R"((?<!\\),)");
    for (const QString& file : read("Additional Timestep Files").split(separator))
        if (!file.trimmed().isEmpty())
            actions += yol::QStringActionBuilder("addtimestep")
                           .addParam("case", twin)
                           .addParam("filename", file.trimmed())
                           .addParam("ignoreduplicates", "false") // the twin has all that this case has
                           .getZAQ();
    // The twin gets the domains and the configuration option of the original, sent in the same run
    // as the load actions.
    const ParamMap options = {{"Domains to Load", read("Domains to Load")},
                              {multiConfiguration::option, read(multiConfiguration::option)}};
    return engine().runZAQ(EngineInterface::makeZAQ({{paths::dataReader, options}}, {}, actions)) ? twin : QString();
}
