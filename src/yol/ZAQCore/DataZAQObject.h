#pragma once

#include "yol/ZAQCore/ParamDefinition.h"
#include "yol/ZAQCore/ZAQObject.h"

namespace yol {

// Keeps an object's parameters: those of its type in the type's order, then others in the order in which they came.
// A parameter that still has its default takes no memory of its own.
class DataZAQObject : public ZAQObject {
  public:
    bool hasParam(const std::string& name) const override;
    std::string getValue(const std::string& name) const override;
    ParamDefinition* getParam(const std::string& name) override;
    void setValueWithoutPending(const std::string& name, const std::string& value) override;
    void visitParameters(const ParameterVisitor& visit) const override;

  protected:
    void typeChanged() override;

    void addParameter(ParamDefinition* parameter); // takes ownership; replaces one of the same name
    void removeParameter(const std::string& name); // one of the type's goes back to its default
    void copyParameters(DataZAQObject& target) const;

    // The facets of a parameter without making room for its value; null when the object has none of that name.
    const ParameterFacets* findFacets(const std::string& name) const;
    // The parameter, added as a plain one when the type does not declare it.
    ParamDefinition& getOrAddParameter(const std::string& name);

  private:
    std::vector<std::unique_ptr<ParamDefinition>> declared_; // by the type's index; null: the default
    std::vector<std::unique_ptr<ParamDefinition>> others_;   // null: removed
    std::unordered_map<std::string, std::size_t> otherIndex_;
};

} // namespace yol
