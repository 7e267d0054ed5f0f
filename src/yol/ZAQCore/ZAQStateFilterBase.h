#pragma once

#include <string>

namespace yol {

class ZAQObject;

// Decides what is left out when the state of objects is written or read: true means leave out.
class ZAQStateFilterBase {
  public:
    virtual ~ZAQStateFilterBase() = default;
    virtual bool filterObject(const ZAQObject& object) const = 0;
    virtual bool filterParameter(const ZAQObject& object, const std::string& parameter) const = 0;
};

// Leaves out the parameters that the object's own settings switch off.
class ObjectContextRuleFilter : public ZAQStateFilterBase {
  public:
    explicit ObjectContextRuleFilter(const ZAQObject* object) : object_(object) {}
    bool filterObject(const ZAQObject&) const override { return false; }
    bool filterParameter(const ZAQObject& object, const std::string& parameter) const override;

  private:
    const ZAQObject* object_;
};

} // namespace yol
