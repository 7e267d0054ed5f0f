#pragma once

namespace yol {

class GeometricZAQObject;
class ViewsBefore;
class ZAQUpdateInfo;

// The counterparts of plots, locations and legends, which show differences where their originals show variables, and
// the twins in the two cases, which look alike.
//
// A counterpart is nothing but a function of its original: update() writes what that gives now. So it doesn't matter
// whether the original has changed by a command, an undo, a state or an animation.
class DifferenceObjects {
  public:
    void update();
    void deleteAll();

    static void copyLookToTwins(const std::string& casePath, ViewsBefore& before);
    static void passChangesToTwins(const ZAQUpdateInfo& changes);

  private:
    void followLegends();
    void tellMissing(std::map<std::string, std::string> missing); // once

    std::map<std::string, std::string> legendPlots_; // of the views' own legends, as last seen
    std::map<std::string, std::string> missing_;     // what is shown, and its variable that has no difference
};

void buildDifferenceObject(GeometricZAQObject& object); // the surfaces and lines of its originals

} // namespace yol
