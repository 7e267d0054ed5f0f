#pragma once

#include "Corvane/src/results/ResGeometricZAQObject.h"

namespace trovdi {
struct DIDomainInfo;
}

namespace yol {

class TROVDIImp;

// A domain of a case (type DOMAIN). Its mesh lies in the data store, read from the results file when it is first
// needed.
class DomainGeometricZAQObject : public ResGeometricZAQObject {
  public:
    DomainGeometricZAQObject();
    static void registerBaseType();
    ZAQObject* clone() const override;
    void calculate(const std::string& event) override;

    void setDI(TROVDIImp* dataInterface) { dataInterface_ = dataInterface; }
    void setConfigInfo(const trovdi::DIDomainInfo& info);

    std::vector<std::string> getDomainNameList() const override; // itself
    Geometry* getGeometry(const std::string& path) override;     // null when unavailable or another domain's
    std::vector<Geometry*> getGeometry() override;
    Geometry* getGeometryInStorage(const std::string& path) const override;
    std::vector<Geometry*> getGeometryInStorage() const override;
    bool hasGeometry() const override;

    Geometry* buildGeometry(); // reads the mesh of the data interface's current timestep
    // Reads it anew. With onDemand only when it had been read before; else the next getGeometry() reads it, and the
    // result is null.
    Geometry* rebuildGeometry(int timestep, bool onDemand);

    bool isTBRFlutterDomain() const;

  private:
    TROVDIImp* dataInterface_ = nullptr; // of its case
    bool mustRebuild_ = false;
};

} // namespace yol
