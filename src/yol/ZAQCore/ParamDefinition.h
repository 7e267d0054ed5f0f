#pragma once

#include "yol/ZAQAPI/TypeDefinitions.h"

namespace yol {

// A parameter of an object: what is known of it, and its value text.
// Numbers may carry units in brackets, and an expression may stand wherever a number does. The numeric getters convert
// to the asked units, without any to base units, and throw yol::data::invalid for a text that gives no number, or
// one outside the parameter's range.
class ParamDefinition {
  public:
    explicit ParamDefinition(std::shared_ptr<const ParameterFacets> facets);
    // A parameter that no type declares; a value set later replaces the default. Kind "Other" for plain ones.
    ParamDefinition(const std::string& name, const std::string& type, const std::string& defaultValue,
                    const std::string& units, const std::string& allowedValues, const std::string& kind);

    const std::string& getName() const { return facets_->name; }
    const std::string& getType() const { return facets_->type; }
    const ParameterFacets& getFacets() const { return *facets_; }
    const std::shared_ptr<const ParameterFacets>& shareFacets() const { return facets_; }
    std::string getDefaultValue() const { return facets_->defaultValue; }

    const std::string& getText() const { return value_; } // as stored
    void setText(const std::string& value) { value_ = value; }

    // As stored, or evaluated to a number in the given units, with the units behind it when asked for.
    std::string getValue(bool evaluated = false, const std::string& units = "", bool withUnits = false) const;
    bool getBoolValue() const;
    int getIntValue() const;
    float getFloatValue(const std::string& units = "") const;
    std::vector<float> getFloatArray(const std::string& units = "") const;
    std::vector<int> getIntArray() const;

    // At commas outside quotes and brackets; trimmed, empty entries dropped.
    static Names splitValue(const std::string& value);

  private:
    std::shared_ptr<const ParameterFacets> facets_;
    std::string value_;
};

} // namespace yol
