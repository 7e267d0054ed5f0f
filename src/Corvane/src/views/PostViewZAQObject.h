#pragma once

#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/ZAQCore/ConvertibleObject.h"
#include "yol/ZAQCore/Reads.h"

namespace yol {

// A view that may be kept to some cases: "Valid Case" names them, and the view then draws only what lies on their
// domains. While none of them is loaded, or no other one, it shows all that there are and remembers its own: they count
// again when they can, unless somebody has chosen others since. Figures go on naming theirs instead.
class PostViewZAQObject : public ZAQObjectClass<PostViewZAQObject, ViewZAQObject>, public ConvertibleObject {
  public:
    PostViewZAQObject();
    void calculate(const std::string& event) override;
    std::string setValue(const std::string& name, const std::string& value) override;

    std::set<std::string> getObjectVisibilitySet() const override;
    bool shouldDraw(const ViewerObjectInfo& info, const GraphicObject& graphic) const override;
    bool mayShow(const GeometricZAQObject& object) const override;
    bool showsDomain(const std::string& domain) const override;
    bool owns(const std::string& object) const override;

    std::string getChosenCases() const; // "Valid Case" as somebody has set it
    void waitFor(const std::string& chosenCases);
    void returnToCases(); // when they are back, beside others

  private:
    struct CaseFilter {
        bool isOn = false;
        bool isOfDifference = false;
        std::set<std::string> domains; // of the valid cases
        Reads::Stamp stamp;
    };
    const CaseFilter& getFilter() const;
    bool shows(const ViewerObjectInfo& info) const;

    mutable CaseFilter filter_;
};

} // namespace yol
