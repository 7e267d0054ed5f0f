#pragma once

namespace yol {

// While any of these lives the viewer draws nothing; when the last one goes it draws once. Put one around everything
// that belongs to one step of the user.
class ViewerUpdateSentry {
  public:
    ViewerUpdateSentry();
    ~ViewerUpdateSentry(); // a broken connection is no reason to throw here
    ViewerUpdateSentry(const ViewerUpdateSentry&) = delete;
    ViewerUpdateSentry& operator=(const ViewerUpdateSentry&) = delete;
};

} // namespace yol
