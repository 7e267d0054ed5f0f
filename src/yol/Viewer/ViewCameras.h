#pragma once

#include "yol/Viewer/ViewportState.h"

#include <map>
#include <set>
#include <string>

namespace yol {

// Who has placed the camera of each view, and where: one record a view. It hears what happens, and knows no viewer.
//
// The engine places a camera by its CAMERA objects, be it for a session, a state or an editor; the user turns the view
// in a window. Where nobody has placed it, the view is fitted to what it shows.
class ViewCameras {
  public:
    enum class PlacedBy { nobody, fit, engine, user };
    using Contents = std::set<std::string>; // a text for each thing that a view shows
    struct Placement {
        CameraState camera; // where the view must be fitted, only the direction counts
        bool mustFit = false;
        bool operator==(const Placement&) const = default;
    };

    // The viewports show these views, whose CAMERA objects say this. Returns the viewports, from 1, that this gives
    // another camera. The others stay as they are: the user may have turned them since. Synchronised views have one
    // camera, that of the view that was moved, else the leader's.
    std::set<int> show(const ViewerLayout& layout);

    void forget(const std::string& view) { records_.erase(view); } // it is gone

    // For a view that shows this. A fit holds as long as it shows the same things, so that pictures of many timesteps
    // can be compared.
    Placement getPlacement(const std::string& view, const Contents& contents) const;
    PlacedBy getPlacedBy(const std::string& view) const;

    void place(const std::string& view, const CameraState& camera, PlacedBy by);
    void release(const std::string& view); // it is to be fitted; its direction stays
    void noteFit(const std::string& view, const CameraState& camera, const Contents& contents);

    // What the CAMERA object of a view said last. Once it has been brought up to date, that is no news.
    void noteObject(const std::string& view, const CameraState& own);
    bool isKnown(const std::string& view, const CameraState& own) const;

    // Within a movie a fit holds whatever comes and goes, or the frames would zoom.
    void beginMovie() { isMovie_ = true; }
    void dropMovieFit(const std::string& view) { movieFits_.erase(view); }
    void endMovie();

  private:
    struct Camera {
        PlacedBy placedBy = PlacedBy::nobody;
        CameraState state;
        Contents fittedTo;
    };
    struct Record {
        CameraState own; // of the CAMERA object
        std::string frame;
        Camera camera;
        std::map<std::string, Camera> left; // in the frames that the view has had before
    };
    enum class News { none, isNew, moved };

    News hear(const ViewportState& state);
    template <class Change>
    void change(const std::string& view, const Change& change);

    std::map<std::string, Record> records_; // by view
    std::set<std::string> synchronised_;    // views with one camera
    std::map<std::string, CameraState> movieFits_;
    bool isMovie_ = false;
};

// A view in such a frame can't be turned.
bool isFlatFrame(const std::string& frame);

} // namespace yol
