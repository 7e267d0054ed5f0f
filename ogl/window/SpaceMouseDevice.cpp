/*
 * Reads a 3-D mouse through libspnav, which is loaded at run time, so the program also starts
 * without it. Opening wraps the library's descriptor in a socket notifier; each activation drains
 * the waiting events and hands them on as one batch.
 */
#include "ogl/window/SpaceMouseDevice.h"

#include <poll.h>

#include <QLibrary>
#include <QSocketNotifier>

namespace {

// As libspnav fills it.
union Event {
    static constexpr int motionType = 1;
    struct {
        int type, x, y, z, rx, ry, rz;
    } motion;
    void* roomForOtherTypes[16];
};

struct Library {
    // Must stay the first member: the initialisers below look their functions up in it, in the
    // order of declaration.
    QLibrary file{"spnav", 0};
    int (*open)() = find<int()>("spnav_open");
    int (*close)() = find<int()>("spnav_close");
    int (*socket)() = find<int()>("spnav_fd");
    int (*takeEvent)(Event*) = find<int(Event*)>("spnav_poll_event");

    template <class Function>
    Function* find(const char* name) {
        return reinterpret_cast<Function*>(file.resolve(name));
    }
    bool isThere() const { return open && close && socket && takeEvent; }
};

const Library& library() {
    static const Library loaded;
    return loaded;
}

} // namespace

SpaceMouseDevice::SpaceMouseDevice(std::function<void(std::span<const VWindow::SpaceMotion>)> moved)
    : moved_(std::move(moved)) {}

SpaceMouseDevice::~SpaceMouseDevice() {
    Close();
}

void SpaceMouseDevice::Open() {
    if (notifier_ || !library().isThere() || library().open() == -1)
        return;
    notifier_ = std::make_unique<QSocketNotifier>(library().socket(), QSocketNotifier::Read);
    QObject::connect(notifier_.get(), &QSocketNotifier::activated, [this] { read(); });
}

void SpaceMouseDevice::Close() {
    if (!notifier_)
        return;
    notifier_->setEnabled(false);
    notifier_.release()->deleteLater(); // it may be the caller
    library().close();
}

void SpaceMouseDevice::read() {
    const auto hasServiceEnded = [] {
        // Doesn't wait, as the timeout is 0. A closed connection stays readable, so without this
        // test the notifier would fire without end.
        pollfd connection{library().socket(), POLLRDHUP, 0};
        return ::poll(&connection, 1, 0) > 0;
    };
    std::vector<VWindow::SpaceMotion> motions;
    for (Event event{}; !hasServiceEnded() && library().takeEvent(&event) != 0;)
        if (const auto& m = event.motion; m.type == Event::motionType)
            motions.push_back({{m.rx, m.ry, m.rz}, {m.x, m.y, m.z}});
    if (hasServiceEnded())
        Close();
    // The batch may be empty, which VWindow::SpaceMouseMotion ignores.
    moved_(motions);
}
