#pragma once

#include "yol/ZAQParseUtilities/ZAQTypes.h"

namespace yol {

class ZAQObject;

// Or by the window's pages for him, as turbo plots are.
bool isMadeByUser(const ZAQObject& object);

// The copy is calculated with all else: one that fails then, as its original does, costs nothing else.
void copyWithoutCalculation(const ZAQObject& original, const std::string& path);

// The case that the expressions of such an object mean when its figure doesn't show the active one: that which was
// active before. "" for all other objects.
std::string findCaseOfFigure(const ZAQObject& object);

// The objects that belong to one figure: copies of what users make, and what stands for parts of the results. Within
// the figure, a name means its own copy where there is one: in lists and expressions, also in those of parts such as
// the lines of a text.
//
//     FigureObjects objects("Figure 1");
//     objects.addShown(plane);
//     objects.redirect("/VIEW:Figure 1");
class FigureObjects {
  public:
    explicit FigureObjects(const std::string& figure) : figure_(figure) {}

    void addShown(const ZAQObject& original); // with everything that users can change and that it is made from
    void addSourcesOf(const ZAQObject& object);
    void addCopy(const ZAQObject& original, const std::string& name);
    const Names& getPaths() const { return made_; }

    void redirect(const std::string& path) const; // an object of the figure, to its own ones
    void redirectCopies() const;
    std::string redirectShown(const std::string& visibilityList) const;

  private:
    void addWithSources(const ZAQObject& original);
    void addStandIn(const ZAQObject& original, const std::string& type, ParamMap parameters);
    std::string makeName(const ZAQObject& original) const;
    std::string getOwnName(const ZAQObject& named, const std::string& text) const;

    std::string figure_;
    std::map<std::string, std::string> standIns_; // by the paths of the originals
    std::map<std::string, std::string> copies_;
    Names made_;
};

} // namespace yol
