#pragma once

#include "yol/Utilities/Observer.h"

#include <utility>
#include <vector>

namespace yol {

// Tells observers, which it doesn't own, of events of the types that they are attached for.
class ObserverSubject {
  public:
    void attach(Observer*, NotifyType); // a second attachment for the same type changes nothing
    void detach(Observer*);             // from all types
    void notify(NotifyType);            // observers may attach and detach themselves and others meanwhile

  private:
    bool isAttached(const std::pair<Observer*, NotifyType>&) const;

    std::vector<std::pair<Observer*, NotifyType>> attachments_;
};

} // namespace yol
