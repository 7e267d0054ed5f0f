/*
 * Binds the command words of a session to the executors that carry them out. One call to
 * fillActionRegistry() registers the core executors and then those of this program, through a
 * helper that puts one executor under several words. The executors that load, unload or close
 * results and the one that reads a state share a single DataReader, so they work on the same
 * loaded data.
 */
#include "Corvane/src/app/EngineApp.h"
#include "Corvane/src/app/Registrations.h"
#include "Corvane/src/app/SettingsExecutors.h"
#include "Corvane/src/exchange/ImportExecutor.h"
#include "Corvane/src/exchange/LoadExecutor.h"
#include "Corvane/src/results/DataReader.h"
#include "Corvane/src/session/PostReadSessionExecutor.h"
#include "Corvane/src/session/PostReadStateExecutor.h"
#include "Corvane/src/session/PostWriteStateExecutor.h"
#include "Corvane/src/variables/CalculatorExecutors.h"
#include "Corvane/src/views/PostVisibilityExecutor.h"
#include "Corvane/src/views/ViewportViewExecutor.h"
#include "yol/ActionFunctions/PrintExecutor.h"
#include "yol/ActionFunctions/VariablesExecutor.h"
#include "yol/GeometricZAQ/AutoLegendExecutor.h"
#include "yol/GeometricZAQ/CameraExecutors.h"
#include "yol/GeometricZAQ/CameraPositionHandler.h"
#include "yol/ZAQCore/ActionRegistry.h"
#include "yol/ZAQCore/CoreExecutors.h"
#include "yol/ZAQCore/ZAQCoreAPI.h"

namespace yol {

namespace {

// > quit
class QuitExecutor : public ActionExecutor {
  public:
    // Two things have to end: the application is asked to quit, and the core is told to stop the
    // text it is working through.
    void invoke(const Names&) override {
        EngineApp::instance()->requestQuit();
        ZAQCoreAPI::instance()->stopText();
    }
    bool onlyEdits() const override { return true; }
};

// The words share one object, not a copy each, so whatever an executor keeps between calls is
// common to all its words.
void add(std::initializer_list<const char*> words, IActionExecutor* executor) {
    for (const char* word : words)
        ActionRegistry::instance()->registerExecutor(word, executor);
}

} // namespace

void fillActionRegistry() {
    registerCoreExecutors();
    // Dereferenced at once and handed on by reference, so the reader must exist before this
    // function is called and outlive the executors.
    DataReader& reader = *DataReader::instance();
    add({"readsession"}, new PostReadSessionExecutor);
    add({"readstate"}, new PostReadStateExecutor(reader));
    // Static because the state writer is given its address and is still used after this function
    // has returned.
    static CameraPositionHandler cameras;
    auto* stateWriter = new PostWriteStateExecutor(nullptr, nullptr);
    stateWriter->registerCameraPositionUpdater(&cameras);
    add({"savestate"}, stateWriter);
    add({"quit"}, new QuitExecutor);
    add({"load"}, new LoadExecutor(reader));
    add({"unload"}, new UnloadExecutor(reader));
    add({"addtimestep", "removetimestep"}, new TimestepExecutor(reader));
    add({"close"}, new CloseExecutor(reader));
    add({"import"}, new ImportExecutor);
    add({"preferences"}, new PreferencesExecutor);
    add({"deleteQZParam"}, new DeleteParameterExecutor);
    add({"show", "hide", "toggle"}, new PostVisibilityExecutor);
    add({"calculate"}, new CalculateExecutor);
    add({"mesh"}, new MeshExecutor);
    add({"writevariable"}, new WriteVariableExecutor);
    add({"print"}, new PrintExecutor);
    add({"variables"}, new VariablesExecutor);
    add({"autolegend"}, new AutoLegendExecutor);
    add({"centerview"}, new CenterViewExecutor);
    add({"setcamera"}, new SetCameraExecutor);
    add({"setviewportview"}, new ViewportViewExecutor);
}

} // namespace yol
