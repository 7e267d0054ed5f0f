#pragma once

#include "yol/GeometricZAQ/GeometricZAQObject.h"

#include <set>

namespace yol {

// An object whose geometry comes from a results file: base of domains, regions, results surfaces and particle clouds.
// It follows the timestep that its case shows; where the results don't have it, it is unavailable and gives no
// geometry.
class ResGeometricZAQObject : public GeometricZAQObject {
  public:
    void calculate(const std::string& event) override; // nothing

    // An empty set stands for all timesteps.
    void setAvailableTimesteps(std::set<int> timesteps);
    virtual bool isTimestepAvailable(int timestep) const { return timesteps_.empty() || timesteps_.contains(timestep); }

    // Makes the object available or not, and tells it in "Object State".
    void setCurrentTimestep(int timestep);

    virtual void followMesh(const Geometry&) {} // whose vertices have moved

    // The object at a path when it is available and has geometry, else null.
    static ResGeometricZAQObject* findReady(const std::string& path);

  protected:
    void copyInternals(GenericZAQObject& target) const override;

  private:
    std::set<int> timesteps_;
};

} // namespace yol
