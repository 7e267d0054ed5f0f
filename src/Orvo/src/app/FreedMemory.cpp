#include "Orvo/src/app/FreedMemory.h"

#include "yol/GuiProxy/EngineInterface.h"

#include <malloc.h>

#include <QPixmapCache>
#include <QTimer>

namespace {

constexpr int restMilliseconds = 1000;

// One heap for all threads, from before the first one starts. With a heap of its own each would keep the most that it
// has ever needed for a picture: malloc_trim() doesn't shorten those.
[[maybe_unused]] const bool hasOneHeap = mallopt(M_ARENA_MAX, 1);

} // namespace

void giveBackFreedMemory(QObject* owner) {
    QTimer::singleShot(restMilliseconds, owner, [owner] {
        if (!engine().isIdle())
            return giveBackFreedMemory(owner);
        QPixmapCache::clear(); // it holds on to the icons of dialogs that are gone
        malloc_trim(0);
    });
}
