#pragma once

#include "yol/Utilities/ColourMap.h"
#include "yol/ZAQCore/ZAQObjectClass.h"

namespace yol {

// A colour map as the user names and edits it: COLOUR MAP, SYSTEM COLOUR MAP and the default one.
class ColourMapZAQObject : public ZAQObjectClass<ColourMapZAQObject> {
  public:
    void calculate(const std::string& event) override;

    // Never null: "" and "Default Colour Map" give the default one, and so does a name that doesn't exist.
    static ColourMapZAQObject* getColourMapZAQObject(const std::string& name);
    static ColourMapZAQObject* getMinimalColourMapZAQObject(); // "Minimal Map"

    const ColourMap& getColourMap() const; // copy it before adding colours of your own

    // Command text that makes the maps that come with the system, and the default one.
    static std::string getSystemColourMaps(const std::string& defaultMap);

  private:
    mutable ColourMap map_;
    mutable std::string colours_; // the text that map_ was made from
};

} // namespace yol
