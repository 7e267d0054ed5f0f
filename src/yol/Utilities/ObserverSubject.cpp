/*
 * Keeps pairs of observer and event type and calls update in the order of attachment.
 */
#include "yol/Utilities/ObserverSubject.h"

namespace yol {

bool ObserverSubject::isAttached(const std::pair<Observer*, NotifyType>& attachment) const {
    return std::find(attachments_.begin(), attachments_.end(), attachment) != attachments_.end();
}

void ObserverSubject::attach(Observer* observer, NotifyType type) {
    if (observer && !isAttached({observer, type}))
        attachments_.emplace_back(observer, type);
}

void ObserverSubject::detach(Observer* observer) {
    std::erase_if(attachments_, [&](const auto& attachment) { return attachment.first == observer; });
}

void ObserverSubject::notify(NotifyType type) {
    // Goes through a copy, since update may change the list. The second look at the list skips
    // observers detached meanwhile; those newly attached wait for the next event.
    const auto attachedNow = attachments_;
    for (const auto& attachment : attachedNow)
        if (attachment.second == type && isAttached(attachment))
            attachment.first->update(type);
}

} // namespace yol
