/*
 * Checks which camera a view gets, whether it still has to be fitted and who has placed it, after
 * layouts, turns by the user, fits, saving and movies in varying order. Small functions build
 * cameras and layouts or wrap one call as an Event, and a table lists sequences of events with the
 * placement expected at the end. ViewCameras remembers what it was told before, so the order of
 * events decides the result. A second test checks which viewports show() reports as having news.
 */
#include "yol/Viewer/ViewCameras.h"

#include <functional>

using namespace yol;

namespace {

using enum ViewCameras::PlacedBy;
using Contents = ViewCameras::Contents;
using Event = std::function<void(ViewCameras&)>;

// With scale 1 and no pivot or pan, isUnset() is true whatever the direction. So at(1, ...) only
// chooses a direction, and a camera that counts as placed needs another scale.
CameraState at(float scale, const std::array<float, 4>& direction = getStandardCamera("+X")) {
    CameraState camera;
    camera.scale = scale;
    camera.quaternion = direction;
    return camera;
}
// The scales 2, 3 and 4 tell the cameras apart, also in the message of a failure. They can be
// built before main because getStandardCamera() reads a constexpr table, which needs no
// initialisation at run time.
const CameraState unset = at(1, getStandardCamera("Isometric")), ofEngine = at(2),
                  ofUser = at(3, getStandardCamera("-Y")), ofFit = at(4);
const Contents plane{"Plane"}, planeAndLine{"Line", "Plane"};

ViewportState view(const std::string& name, const CameraState& own, const std::string& frame = "Cartesian") {
    ViewportState state;
    state.view = name;
    state.camera = own;
    state.frame = frame;
    return state;
}
ViewerLayout layout(const std::vector<ViewportState>& viewports, int leader = 0) {
    ViewerLayout layout;
    layout.viewports = viewports;
    layout.synchronizedWith = leader;
    return layout;
}

// The first viewport shows "View", the second "Other".
Event show(const CameraState& own, const std::string& frame = "Cartesian") {
    // The event runs when the arguments may be gone; [=] copies the objects behind the references.
    return [=](ViewCameras& cameras) { cameras.show(layout({view("View", own, frame)})); };
}
Event showBoth(const CameraState& own, const CameraState& ofOther, int leader = 0) {
    return [=](ViewCameras& cameras) { cameras.show(layout({view("View", own), view("Other", ofOther)}, leader)); };
}
Event turnTo(const CameraState& camera, const std::string& view = "View") {
    return [=](ViewCameras& cameras) { cameras.place(view, camera, user); };
}
Event fitTo(const Contents& contents, const CameraState& camera = ofFit) {
    return [=](ViewCameras& cameras) { cameras.noteFit("View", camera, contents); };
}
Event save() { // as a state does: the CAMERA object takes what is seen
    return [](ViewCameras& cameras) { cameras.noteObject("View", cameras.getPlacement("View", plane).camera); };
}
const Event release = [](ViewCameras& cameras) { cameras.release("View"); };
const Event beginMovie = [](ViewCameras& cameras) { cameras.beginMovie(); };
const Event endMovie = [](ViewCameras& cameras) { cameras.endMovie(); };

ViewCameras::Placement fitted(const std::string& direction) {
    return {at(1, getStandardCamera(direction)), true};
}
ViewCameras::Placement kept(const CameraState& camera) {
    return {camera, false};
}

} // namespace

TEST(ViewCameras, TellWhereEachCameraBelongs) {
    const ViewCameras::Placement facing{CameraState(), true};
    const struct {
        const char* what;
        // They run in this order. Showing the same camera again is no news: after turnTo(ofUser) a
        // second show(ofEngine) leaves the user's camera, and after release it doesn't place the
        // view again.
        std::vector<Event> events;
        // A fit for the plane holds while the plane is shown, with scale 4. If it was made for
        // planeAndLine, the view is to be fitted again: scale 1, but still the +X of that fit. In
        // a movie the scale 4 of the fit is combined with the view's own direction, Isometric or
        // what show() has set since.
        ViewCameras::Placement expected; // of "View" while it shows the plane
        // Independent of mustFit: a fit for other contents has to be repeated, yet remains `fit`.
        // After save(), show(ofFit) only returns what was noted and stays `fit` too; after a turn
        // by the user the same call counts as `engine`.
        ViewCameras::PlacedBy by;
    } cases[] = {
        {"nobody has placed it", {show(unset)}, fitted("Isometric"), nobody},
        {"only its direction is chosen", {show(at(1))}, fitted("+X"), nobody},
        {"a session has placed it", {show(ofEngine)}, kept(ofEngine), engine},
        {"the user has turned it", {show(ofEngine), turnTo(ofUser), show(ofEngine)}, kept(ofUser), user},
        {"then an editor has moved it", {show(ofEngine), turnTo(ofUser), show(ofFit)}, kept(ofFit), engine},
        {"then an editor has reset it", {show(ofEngine), turnTo(ofUser), show(unset)}, fitted("Isometric"), nobody},
        {"it is to be fitted", {show(ofEngine), release, show(ofEngine)}, fitted("+X"), nobody},
        {"a fit holds", {show(unset), fitTo(plane), show(unset)}, kept(ofFit), fit},
        {"until it shows something else", {show(unset), fitTo(planeAndLine)}, fitted("+X"), fit},
        {"or is to be fitted", {show(unset), fitTo(plane), release}, fitted("+X"), nobody},
        {"saving changes nothing", {show(unset), fitTo(plane), save(), show(ofFit)}, kept(ofFit), fit},
        {"nor does it later", {show(unset), fitTo(plane), save(), show(ofFit), fitTo({})}, fitted("+X"), fit},
        {"a flat frame is faced", {show(ofEngine, "2D Blade-to-blade")}, facing, nobody},
        {"another frame begins anew", {show(ofEngine), show(ofEngine, "3D Turbo")}, fitted("Isometric"), nobody},
        {"and leaves the camera of the first",
         {show(ofEngine), turnTo(ofUser), show(ofEngine, "3D Turbo"), turnTo(ofFit), show(ofEngine)},
         kept(ofUser),
         user},
        {"a movie keeps its first fit",
         {show(unset), beginMovie, fitTo(plane), fitTo(planeAndLine)},
         kept(at(4, getStandardCamera("Isometric"))),
         nobody},
        {"but turns as it is told",
         {show(unset), beginMovie, fitTo(plane), show(at(1, ofUser.quaternion))},
         kept(at(4, ofUser.quaternion)),
         nobody},
        {"and leaves no fit behind", {show(unset), beginMovie, fitTo(plane), endMovie}, fitted("Isometric"), nobody},
        {"synchronised: the leader's", {showBoth(ofEngine, ofUser, 2)}, kept(ofUser), engine},
        {"or that of the one that moved",
         {showBoth(ofEngine, ofUser, 2), showBoth(ofFit, ofUser, 2)},
         kept(ofFit),
         engine},
        {"which all are turned with", {showBoth(ofEngine, unset, 2), turnTo(ofUser, "Other")}, kept(ofUser), user},
        {"and keep",
         {showBoth(ofEngine, unset, 1), turnTo(ofUser, "Other"), showBoth(ofEngine, unset), turnTo(ofFit, "Other")},
         kept(ofUser),
         user},
    };
    for (const auto& [what, events, expected, by] : cases) {
        // Begun afresh, since cameras kept from the case before would change the result.
        ViewCameras cameras;
        for (const Event& event : events)
            event(cameras);
        const auto [camera, mustFit] = cameras.getPlacement("View", plane);
        EXPECT_EQ(mustFit, expected.mustFit) << what;
        EXPECT_EQ(camera, expected.camera) << what << ": scale " << camera.scale;
        EXPECT_EQ(cameras.getPlacedBy("View"), by) << what;
    }
}

// The user may have turned the others.
TEST(ViewCameras, MoveOnlyTheViewportsWithNews) {
    ViewCameras cameras;
    // Hides the function of the same name and returns the viewports, counted from 1, whose camera
    // has to be sent.
    const auto show = [&](int leader, const CameraState& one, const CameraState& two) {
        return cameras.show(layout({view("One", one), view("Two", two)}, leader));
    };
    using Viewports = std::set<int>;
    // All calls go to the same object, so each is compared with the one before: first both are
    // new, then neither, then only the second.
    EXPECT_EQ(show(0, unset, ofEngine), (Viewports{1, 2}));
    EXPECT_EQ(show(0, unset, ofEngine), Viewports{});
    EXPECT_EQ(show(0, unset, ofUser), Viewports{2});
    EXPECT_EQ(show(1, unset, ofUser), Viewports{}); // the viewer synchronises them by itself
    // The leader is the first viewport, but the news is in the second: its camera goes from ofUser
    // to ofEngine, so this is the one to move.
    EXPECT_EQ(show(1, unset, ofEngine), Viewports{2});
}
