#pragma once

#include "Corvane/src/results/ResGeometricZAQObject.h"

namespace yol {

// A domain of a case (type DOMAIN). Its mesh lies in the data store; it is read from the results file by a load, or
// when somebody first asks for it.
class DomainGeometricZAQObject : public ResGeometricZAQObject {
  public:
    static void registerBaseType();
    ZAQObject* clone() const override;
    void calculate(const std::string& event) override;

    std::vector<std::string> getDomainNameList() const override; // itself
    Geometry* getGeometry(const std::string& path) override;     // null when unavailable or another domain's
    std::vector<Geometry*> getGeometry() override;
    Geometry* getGeometryInStorage(const std::string& path) const override;
    std::vector<Geometry*> getGeometryInStorage() const override;
    bool hasGeometry() const override;
    void deleteVariable(const std::string& name) override;
    void deleteAllVariables() override;
    void deleteAllExpressions() override;

    // Reads the mesh of the timestep that its case shows. Throws data::error when the file doesn't give it.
    Geometry* buildGeometry();
    // Reads it anew. With onDemand only when it had been read before; else the next getGeometry() does, and the result
    // is null.
    Geometry* rebuildGeometry(bool onDemand);

    bool isTBRFlutterDomain() const; // a vibrating blade row: each passage moves in its own way
};

} // namespace yol
