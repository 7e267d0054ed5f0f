#include "Orvo/src/base/ConfigStore.h"

#include "Orvo/src/base/Names.h"
#include "yol/GuiUtilities/QUserMsg.h"

#include <ostream>

namespace {

QStringMap makeTypeIcons() {
    const std::pair<QString, QStringList> typesByIcon[] = {
        {"boundary", {"BOUNDARY"}},
        {"qz_environment", {"CASE"}},
        {"comparison", {"CASE COMPARISON"}},
        {"chart", {"CHART", "CHART SERIES"}},
        {"chartline", {"CHART LINE"}},
        {"clip", {"CLIP PLANE"}},
        {"colourmap", {"COLOUR MAP", "SYSTEM COLOUR MAP"}},
        {"comment", {"COMMENT"}},
        {"composite", {"COMPOSITE", "COMPOSITE PERIODIC", "COMPOSITE INTER BLOCK"}},
        {"contour", {"CONTOUR"}},
        {"volumerendering", {"VOLUME RENDERING"}},
        {"coord", {"COORDINATE FRAME"}},
        {"transformation", {"DEFAULT INSTANCE TRANSFORM", "INSTANCE TRANSFORM"}},
        {"legend", {"DEFAULT LEGEND", "LEGEND"}},
        {"domain", {"DOMAIN", "DOMAIN GROUP"}},
        {"expression", {"EXPRESSION"}},
        {"isosurf", {"ISOSURFACE", "INTERNAL ISOSURFACE"}},
        {"point", {"INTERNAL PARTICLE INJECTION REGION", "POINT"}},
        {"isoclip", {"ISO CLIP", "ISO CLIP LIMITER"}},
        {"line", {"LINE", "INTERNAL LINE"}},
        {"ptrack", {"PARTICLE TRACK", "RES PARTICLE TRACK"}},
        {"pointcloud", {"PARTICLE CLOUD", "POINT CLOUD"}},
        {"plane", {"PLANE"}},
        {"polyline", {"POLYLINE", "INTERNAL POLYLINE"}},
        {"prim2d", {"PRIMITIVE2D"}},
        {"prim3d", {"PRIMITIVE3D"}},
        {"qz_model", {folders::meshRegions, folders::periodicRegions, folders::interBlockRegions}},
        {"usersurf", {"RES SURFACE", "USER SURFACE"}},
        {"report", {"REPORT"}},
        {"scalarvariable", {"SCALAR VARIABLE", "USER SCALAR VARIABLE"}},
        {"streamline", {"STREAMLINE", "INTERNAL STREAMLINE"}},
        {"subdomain", {"SUBDOMAIN"}},
        {"surfgroup", {"SURFACE GROUP", "INTERNAL SURFACE GROUP"}},
        {"surfaceofrevolution", {"SURFACE OF REVOLUTION"}},
        {"table", {"TABLE", "INTERNAL TABLE"}},
        {"text", {"TEXT"}},
        {"reportitem", {"TITLE PAGE"}},
        {"turboline", {"TURBO LINE", "INTERNAL TURBO LINE"}},
        {"turbosurface", {"TURBO SURFACE", "INTERNAL TURBO SURFACE"}},
        {"vectorvariable", {"USER VECTOR VARIABLE", "VECTOR VARIABLE"}},
        {"vector", {"VECTOR"}},
        {"view", {"VIEW"}},
        {"volume", {"VOLUME"}},
        {"vortexSurface", {"VORTEX CORE REGION"}},
        {"wireframe", {"WIREFRAME"}},
        {"qz_solution", {folders::userLocations}},
        {"solutioncombination", {folders::cases}},
        {"disp_props_defaults", {folders::displayProperties}},
        {"colourmaps", {folders::colourMaps, folders::custom, folders::system}},
    };
    QStringMap icons;
    for (const auto& [icon, types] : typesByIcon)
        for (const QString& type : types)
            icons[type.toUpper()] = icon;
    for (const auto& [type, tables] : reportTablesByOptions)
        icons[type] = "reportitem";
    return icons;
}

struct ValueOption {
    const char* complaint; // when the value is missing; without one that is no fault
    void (*take)(CommandLine&, const QString& value);
};

void takeMultiConfiguration(CommandLine& line, const QString& value) {
    line.multiConfigMode = QStringMap{{"single", multiConfiguration::singleCase},
                                      {"separate", multiConfiguration::separateCases},
                                      {"last", multiConfiguration::lastCase}}[value];
}

const std::map<QChar, ValueOption> valueOptions = {
    {'d', {"The host name argument is missing.", [](CommandLine& c, const QString& v) { c.remoteHost = v; }}},
    {'f', {"The results file argument is missing.", [](CommandLine& c, const QString& v) { c.resultsFiles << v; }}},
    {'i', {nullptr, [](CommandLine& c, const QString& v) { c.monitorDirectory = v; }}},
    {'m',
     {"The multi-configuration option argument is missing or invalid.\n"
      "   Valid options are: single, separate, and last.",
      takeMultiConfiguration}},
    {'p', {"The port number argument is missing.", [](CommandLine& c, const QString& v) { c.port = v.toInt(); }}},
    {'s', {"The session file argument is missing.", [](CommandLine& c, const QString& v) { c.sessionFile = v; }}},
    {'t', {"The state file argument is missing.", [](CommandLine& c, const QString& v) { c.stateFile = v; }}},
    {'v', {"The port number argument is missing.", [](CommandLine& c, const QString& v) { c.remotePort = v.toInt(); }}},
    {'w', {"The parent window id is missing.", [](CommandLine& c, const QString& v) { c.parentWindow = v; }}},
    {'x',
     {"The external port number is missing.", [](CommandLine& c, const QString& v) { c.externalPort = v.toInt(); }}},
};

void takeLoneFile(QStringList& files, const char* ending, QString& file) {
    if (files.size() == 1 && file.isEmpty() && files.first().endsWith(ending, Qt::CaseInsensitive))
        file = files.takeFirst();
}

} // namespace

const char* CommandLine::usage() {
    return "Usage: Orvo [options]\n\n"
           "  -f FILE         results to load; may repeat\n"
           "  -t FILE         a state to load\n"
           "  -s FILE         a session to play\n"
           "  -m MODE         a file of several configurations as single, separate or last case\n"
           "  -i DIRECTORY    a running solver to monitor\n"
           "  -p PORT         the engine's port; -r takes a random one\n"
           "  -c -d HOST -p PORT -v PORT\n"
           "                  join an engine started with 'engine -gui -port PORT -viewer PORT'\n"
           "  -w WINDOW       live in the window of another program, given by its X11 number\n"
           "  -x PORT         talk to a hosting platform\n"
           "  -h              print this list\n";
}

bool CommandLine::parse(const QStringList& arguments, std::ostream& messages) {
    for (qsizetype i = 0; i < arguments.size(); ++i) {
        const QChar letter = arguments[i].size() > 1 && arguments[i][0] == '-' ? arguments[i][1] : QChar();
        useRemoteHost = useRemoteHost || letter == 'c';
        useRandomPort = useRandomPort || letter == 'r';
        if (letter.isNull()) {
            warnings << QUserMsg("The argument '%1' is ignored. To open a file, put -f before it.").arg(arguments[i]);
            messages << warnings.last().toStdString() << std::endl;
        }
        const auto option = valueOptions.find(letter);
        if (option == valueOptions.end()) {
            if (!letter.isNull() && letter != 'c' && letter != 'r')
                messages << QString(QUserMsg("The option '%1' is unknown and ignored. 'Orvo -h' lists all.")
                                        .arg(arguments[i]))
                                .toStdString()
                         << std::endl;
            continue;
        }
        const bool hasValue = ++i < arguments.size();
        if (hasValue)
            option->second.take(*this, arguments[i]);
        if (option->second.complaint && (!hasValue || (letter == 'm' && multiConfigMode.isEmpty()))) {
            messages << option->second.complaint << std::endl;
            return false;
        }
    }
    takeLoneFile(resultsFiles, ".cst", stateFile);
    takeLoneFile(resultsFiles, ".cse", sessionFile);
    return true;
}

ConfigStore::ConfigStore(CommandLine commandLine) : commandLine_(std::move(commandLine)) {
    setTypeToIconMap(makeTypeIcons());
}

ConfigStore* ConfigStore::instance() {
    return dynamic_cast<ConfigStore*>(baseInstance());
}
