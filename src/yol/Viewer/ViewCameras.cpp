/*
 * Decides for each view which camera it gets, from a record of the last camera and of who placed
 * it. A layout enters through show, which has hear compare every viewport with its record, so that
 * an unchanged CAMERA object doesn't undo what the user did. Placements and fits are written
 * through change, which spreads them over the synchronised views as the last show grouped them.
 * getPlacement then reads the outcome and alters nothing.
 */
#include "yol/Viewer/ViewCameras.h"

#include <cmath>

namespace yol {

namespace {

using Quaternion = std::array<float, 4>;

// A flat frame must be faced.
bool suits(const Quaternion& direction, const std::string& frame) {
    const auto [x, y, z, w] = direction;
    // One element of the rotation matrix: how far the normal of the flat frame points along the
    // line of sight. The direction {-0.707, 0, 0, 0.707} gives -1 in "2D Meridional" and suits;
    // the unturned {0, 0, 0, 1} gives 0 there, but 1 in the other flat frames.
    const float towardsEye = frame == "2D Meridional" ? 2 * (y * z + x * w) : 1 - 2 * (x * x + y * y);
    return !isFlatFrame(frame) || std::abs(towardsEye) > 0.99f;
}

Quaternion getFirstDirection(const std::string& frame) {
    if (!isFlatFrame(frame))
        return getStandardCamera("Isometric"); // shows planes of every direction
    if (frame == "2D Meridional")
        return {-std::sqrt(0.5f), 0, 0, std::sqrt(0.5f)}; // the axis to the right, the radius up
    return CameraState().quaternion;
}

CameraState onlyTurned(const Quaternion& direction) {
    CameraState camera;
    camera.quaternion = direction;
    return camera;
}

} // namespace

bool isFlatFrame(const std::string& frame) {
    return frame.starts_with("2D");
}

// A camera means nothing in another frame than its own.
ViewCameras::News ViewCameras::hear(const ViewportState& state) {
    const auto [found, isNew] = records_.try_emplace(state.view);
    Record& record = found->second;
    // A new view has no former frame, so it counts as moved but not as reframed.
    const bool hasMoved = isNew || record.own != state.camera, isReframed = !isNew && record.frame != state.frame;
    if (isReframed) {
        record.left[record.frame] = record.camera;
        const Camera first{PlacedBy::nobody, onlyTurned(getFirstDirection(state.frame)), {}};
        // A frame that the view has had before gets back its old camera; another starts unplaced.
        record.camera = record.left.try_emplace(state.frame, first).first->second;
    }
    record.frame = state.frame;
    record.own = state.camera;
    if (hasMoved) {
        // A camera that is unset or looks at a flat frame askew doesn't count as placed, so the
        // view will be fitted.
        const bool isPlaced = !state.camera.isUnset() && suits(state.camera.quaternion, state.frame);
        record.camera = {isPlaced ? PlacedBy::engine : PlacedBy::nobody, state.camera, {}};
    }
    return isNew ? News::isNew : hasMoved || isReframed ? News::moved : News::none;
}

std::set<int> ViewCameras::show(const ViewerLayout& layout) {
    std::set<int> changed, moved;
    for (int viewport = 1; viewport <= std::ssize(layout.viewports); ++viewport)
        if (const News news = hear(layout.viewports[viewport - 1]); news != News::none) {
            changed.insert(viewport);
            if (news == News::moved)
                moved.insert(viewport);
        }
    synchronised_.clear();
    const int leader = layout.synchronizedWith;
    if (leader < 1 || leader > std::ssize(layout.viewports))
        return changed;
    // A changed leader wins, else the first view that moved; a view that is merely new takes the
    // camera of the others. With leader 1 and only viewport 3 moved, all views get the camera of
    // 3, and {3} is returned.
    const int first = changed.contains(leader) || moved.empty() ? leader : *moved.begin();
    const Camera shared = records_[layout.viewports[first - 1].view].camera;
    for (const ViewportState& state : layout.viewports) {
        synchronised_.insert(state.view);
        records_[state.view].camera = shared;
    }
    return changed.contains(first) ? std::set{first} : std::set<int>();
}

ViewCameras::Placement ViewCameras::getPlacement(const std::string& view, const Contents& contents) const {
    const auto found = records_.find(view);
    const Record record = found == records_.end() ? Record() : found->second;
    const auto& [placedBy, state, fittedTo] = record.camera;
    // The order of precedence: a placement by engine or user, the fit of a movie, a fit to the
    // same contents, and at last a new fit.
    if (placedBy == PlacedBy::engine || placedBy == PlacedBy::user)
        return {state, false};
    const Quaternion direction =
        suits(state.quaternion, record.frame) ? state.quaternion : getFirstDirection(record.frame);
    if (const auto fit = movieFits_.find(view); fit != movieFits_.end()) {
        CameraState camera = fit->second;
        camera.quaternion = direction;
        return {camera, false};
    }
    return placedBy == PlacedBy::fit && fittedTo == contents ? Placement{state, false}
                                                             : Placement{onlyTurned(direction), true};
}

ViewCameras::PlacedBy ViewCameras::getPlacedBy(const std::string& view) const {
    const auto found = records_.find(view);
    return found == records_.end() ? PlacedBy::nobody : found->second.camera.placedBy;
}

template <class Change>
void ViewCameras::change(const std::string& view, const Change& change) {
    // An unknown view gets a record here.
    if (!synchronised_.contains(view))
        return change(records_[view].camera);
    for (const std::string& other : synchronised_)
        change(records_[other].camera);
}

void ViewCameras::place(const std::string& view, const CameraState& camera, PlacedBy by) {
    // An unset camera places nothing, whoever sent it.
    change(view, [&](Camera& record) { record = {camera.isUnset() ? PlacedBy::nobody : by, camera, {}}; });
}

void ViewCameras::release(const std::string& view) {
    change(view, [](Camera& record) { record = {PlacedBy::nobody, onlyTurned(record.state.quaternion), {}}; });
}

void ViewCameras::noteFit(const std::string& view, const CameraState& camera, const Contents& contents) {
    // Kept apart from the records, so that endMovie brings back the cameras from before.
    if (isMovie_)
        movieFits_[view] = camera;
    else
        change(view, [&](Camera& record) { record = {PlacedBy::fit, camera, contents}; });
}

void ViewCameras::noteObject(const std::string& view, const CameraState& own) {
    records_[view].own = own;
}

bool ViewCameras::isKnown(const std::string& view, const CameraState& own) const {
    const auto found = records_.find(view);
    return found != records_.end() && found->second.own == own;
}

void ViewCameras::endMovie() {
    isMovie_ = false;
    movieFits_.clear();
}

} // namespace yol
