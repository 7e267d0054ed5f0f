#pragma once

#include "yol/GeometricZAQ/ViewZAQObject.h"
#include "yol/ZAQCore/ConvertibleObject.h"

namespace yol {

// A view that may be kept to one case: "Valid Case" names it, and the view then draws only what lies on its domains.
class PostViewZAQObject : public ViewZAQObject, public ConvertibleObject {
  public:
    PostViewZAQObject();
    static void registerBaseType(); // as "PostViewZAQObject"
    ZAQObject* clone() const override;
    void calculate(const std::string& event) override;

    std::set<std::string> getObjectVisibilitySet() const override;
    bool shouldDraw(const ViewerObjectInfo& info, const GraphicObject& graphic) const override;

  private:
    bool shows(const ViewerObjectInfo& info) const;
    void updateFromParams();
    bool isValidDomain(const std::string& path) const;

    bool caseFilterActive_ = false;
    bool isDifferenceView_ = false;
    std::set<std::string> validDomains_; // of the valid case
};

} // namespace yol
