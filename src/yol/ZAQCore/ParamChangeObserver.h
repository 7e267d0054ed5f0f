#pragma once

namespace yol {

class ParamDefinition;

// Is told when a parameter has taken another value.
class ParamChangeObserver {
  public:
    virtual void paramChanged(const ParamDefinition& parameter) = 0;
    virtual ~ParamChangeObserver() = default;
};

} // namespace yol
