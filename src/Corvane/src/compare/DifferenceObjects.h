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
    bool hasDifference(const GeometricZAQObject& original, bool isShown);
    void followLegends();

    std::map<std::string, std::string> legendPlots_; // of the views' own legends, as last seen
    std::set<std::string> leftOut_;                  // as the user was told
};

void buildDifferenceObject(GeometricZAQObject& object); // the surfaces and lines of its originals

} // namespace yol
