#pragma once

#include "yol/Geometry/GeometryInterfaces.h"

#include <map>
#include <memory>
#include <string>

namespace yol {

using GeometryAutoPtr = std::unique_ptr<Geometry>;

// Makes geometries of the kinds that other libraries register, and knows who provides their variables.
class GeometryAPI {
  public:
    static GeometryAPI* instance();

    // "" is a plain geometry; an unknown kind throws data::notFound.
    GeometryAutoPtr newGeometry(const std::string& type = "") const;
    // New ones are made by prototype->newGeometry().
    void registerGeometry(const std::string& type, GeometryAutoPtr prototype);

    // The last one registered counts. They are not owned and must live to the end; null removes one.
    void registerVariableProvider(GeometryVariableProviderIF* provider) { variableProvider_ = provider; }
    void registerVariableLocationProvider(VariableLocationProviderIF* provider) { locationProvider_ = provider; }
    void registerFaceCenterCalculator(FaceCenterCalculator* calculator) { faceCenterCalculator_ = calculator; }
    GeometryVariableProviderIF* getVariableProvider() const { return variableProvider_; }
    VariableLocationProviderIF* getVariableLocationProvider() const { return locationProvider_; }
    FaceCenterCalculator* getFaceCenterCalculator() const { return faceCenterCalculator_; }

  private:
    GeometryAPI();
    ~GeometryAPI();

    std::map<std::string, GeometryAutoPtr> prototypes_;
    GeometryVariableProviderIF* variableProvider_ = nullptr;
    VariableLocationProviderIF* locationProvider_ = nullptr;
    FaceCenterCalculator* faceCenterCalculator_ = nullptr;
};

} // namespace yol
