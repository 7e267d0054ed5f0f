#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

namespace yol {

class ZAQObject;

// What a comparison changes to show two cases side by side, and what was there before. As a text it can stand in an
// object, so that states and undo know it too.
//
//     ViewsBefore before;       // the views, viewports and default legends
//     before.add(boundary);     // what else is to be arranged, with its parts
//     ...                       // it is
//     const std::string arranged = before.describeChanges();
//     ViewsBefore::giveBack(arranged); // all but what the user has changed meanwhile
class ViewsBefore {
  public:
    ViewsBefore();
    void add(const ZAQObject& object);
    std::string describeChanges() const;
    static void giveBack(const std::string& changes);

  private:
    Names objects_;
    ObjectMap before_;
};

} // namespace yol
