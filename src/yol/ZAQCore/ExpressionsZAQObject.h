#pragma once

#include "yol/ZAQCore/ZAQObjectClass.h"

namespace yol {

// The library of the user's expressions: each parameter is one, its value the definition. Each has a scheduler object
// of its own, which the objects follow that use the expression. An empty definition removes it. One that has a syntax
// error or leads back to itself is refused, and the old one stays.
class ExpressionsZAQObject : public ZAQObjectClass<ExpressionsZAQObject> {
  public:
    static constexpr const char* path = "/LIBRARY/WYL/EXPRESSIONS";
    static GenericZAQObject* find(); // null as long as there are none

    // All expressions may have other values now (another timestep): whatever uses one becomes pending.
    static void invalidateExpressionsCache();

    // The present text again counts as a change too: what it stands for may have changed.
    std::string setValue(const std::string& name, const std::string& value) override;
    void paramChanged(const ParamDefinition&) override {} // setValue tells it, when the expression has its event

  protected:
    void findDependencies(const ParameterFacets& facets, const std::string& value, std::vector<Dependency>& found,
                          std::set<std::string>& mentioned) const override;
};

} // namespace yol
