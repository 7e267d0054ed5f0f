/*
 * Makes the animate action known to the command layer, together with a query by which others can
 * ask whether the keyframes can be played.
 */
#include "Corvane/src/animation/AnimationArea.h"

#include "Corvane/src/animation/AnimationExecutor.h"
#include "Corvane/src/commands/Actions.h"
#include "Corvane/src/commands/IQHCorvane.h"

namespace yol {

void registerAnimation() {
    addAction({"animate"}, new AnimationExecutor);
    IQHCorvane::registerQueryFunction("is valid animation",
                                      [](const std::string&) { return AnimationExecutor::isValidAnimation(); });
}

} // namespace yol
