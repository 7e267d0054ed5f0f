#include "Corvane/src/session/SessionArea.h"

#include "Corvane/src/commands/Actions.h"
#include "Corvane/src/loading/DataReader.h"
#include "Corvane/src/session/PostReadSessionExecutor.h"
#include "Corvane/src/session/PostReadStateExecutor.h"
#include "Corvane/src/session/PostWriteStateExecutor.h"
#include "yol/GeometricZAQ/CameraPositionHandler.h"

namespace yol {

void registerSession() {
    addAction({"readsession"}, new PostReadSessionExecutor);
    addAction({"readstate"}, new PostReadStateExecutor(*DataReader::instance()));
    static CameraPositionHandler cameras;
    auto* stateWriter = new PostWriteStateExecutor(nullptr, nullptr);
    stateWriter->registerCameraPositionUpdater(&cameras);
    addAction({"savestate"}, stateWriter);
}

} // namespace yol
