/*
 * Fills the engine's registries in one pass. registerAreas empties the query functions, lets one
 * area after another enter what it offers, ties preference changes to the results computed from
 * them, and adds two actions and a query of its own. It ends by attaching the load observers to
 * the current DataReader.
 */
#include "Corvane/src/app/Areas.h"

#include "Corvane/src/animation/AnimationArea.h"
#include "Corvane/src/app/SettingsExecutors.h"
#include "Corvane/src/app/StartTexts.h"
#include "Corvane/src/charts/ChartsArea.h"
#include "Corvane/src/commands/Actions.h"
#include "Corvane/src/commands/CommandsArea.h"
#include "Corvane/src/commands/IQHCorvane.h"
#include "Corvane/src/compare/CompareArea.h"
#include "Corvane/src/exchange/ExchangeArea.h"
#include "Corvane/src/loading/CaseObserver.h"
#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/loading/LoadingArea.h"
#include "Corvane/src/objects/ObjectsArea.h"
#include "Corvane/src/queries/QueriesArea.h"
#include "Corvane/src/regions/RegionsArea.h"
#include "Corvane/src/reports/ReportsArea.h"
#include "Corvane/src/session/SessionArea.h"
#include "Corvane/src/sides/SidesArea.h"
#include "Corvane/src/store/StoreArea.h"
#include "Corvane/src/streamlines/StreamlinesArea.h"
#include "Corvane/src/structure/StructureArea.h"
#include "Corvane/src/tracks/TracksArea.h"
#include "Corvane/src/turbo/TurboArea.h"
#include "Corvane/src/variables/VariablesArea.h"
#include "Corvane/src/views/ViewsArea.h"
#include "yol/ApplicationSupport/PreferenceListener.h"
#include "yol/Utilities/StringUtilities.h"
#include "yol/ZAQCore/Reads.h"

namespace yol {

// In the order in which they hear of a load.
static void addObservers(DataReader& reader) {
    // The place in this list is the turn: an observer put after the report observer, for instance,
    // hears of a load only when the reports have.
    reader.addObserver(makeSessionObserver());
    reader.addObserver(makeTracksObserver());
    reader.addObserver(makeTurboObserver());
    reader.addObserver(makeStructureObserver());
    reader.addObserver(makeComparisonObserver());
    reader.addObserver(makeReportObserver());
    reader.addObserver(makeChartObserver());
}

// What was computed with one of the user's options is computed anew when he changes it.
static void followPreferences() {
    // Static, so that the two listeners below can use it without a capture and after this function
    // has returned.
    static const auto factOf = [](const std::string& key) { return Reads::named("preference", key); };
    // The first function notes the preference as something read, the second reports the same fact
    // as changed. Both must build it through factOf, or a change would not match what was noted.
    setPreferenceListener({[](const std::string& key) { Reads::note(factOf(key)); },
                           [](const std::string& key) { Reads::changed(factOf(key)); }});
}

// From the bottom up, as in floors.txt.
void registerAreas() {
    // Must stay first: further down it would also throw away the query functions registered before
    // it.
    IQHCorvane::clearQueryFunctions();
    registerCommands();
    registerStore();
    registerSides();
    registerRegions();
    registerVariables();
    registerViews();
    registerObjects();
    registerLoading();
    registerSession();
    registerTurbo();
    registerTracks();
    registerStreamlines();
    registerComparison();
    registerAnimation();
    registerReports();
    registerCharts();
    registerStructure();
    registerExchange();
    registerQueries();
    followPreferences();
    addAction({"preferences"}, new PreferencesExecutor);
    addAction({"deleteQZParam"}, new DeleteParameterExecutor);
    // The list is worked out anew at each query, not once here, and the query's argument is
    // ignored.
    IQHCorvane::registerQueryFunction("overruled preferences", [](const std::string&) {
        return StringUtilities::vectorToString(findOverruledPreferences(), ',');
    });
    // The reader must already exist: EngineApp::prepare makes its services, the reader among them,
    // before it calls registerAreas.
    addObservers(*DataReader::instance());
}

} // namespace yol
