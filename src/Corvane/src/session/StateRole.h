#pragma once

#include "yol/Utilities/Meanwhile.h"

namespace yol {

// What the state that is being read is for. Unless somebody says otherwise while it runs, it is a scene that the user
// opens or adds to his own.
class StateRole {
  public:
    enum Kind {
        scene,
        reportTemplate, // for other results than those that it was made with
        exactScene      // shown as it is, such as a keyframe
    };
    explicit StateRole(Kind kind) : reading_(now_, kind) {}
    static Kind now() { return now_; }

  private:
    static inline Kind now_ = scene;
    const Meanwhile<Kind> reading_;
};

} // namespace yol
