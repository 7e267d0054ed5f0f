#pragma once

#include "Corvane/src/store/ResGeometricZAQObject.h"
#include "yol/ZAQCore/ZAQObjectClass.h"

namespace yol {

// A region of a loaded case: boundary, subdomain, part of the mesh or group of parts. Its geometry in a domain is made
// when somebody first asks for it, and again after the domain's mesh has changed.
class RegionGeometricZAQObject : public ZAQObjectClass<RegionGeometricZAQObject, ResGeometricZAQObject> {
  public:
    void calculate(const std::string& event) override;
    void render() override;

    std::vector<std::string> getDomainNameList() const override; // those that the case shows now
    std::string getCurrentDomainName() const;                    // the first of them, or ""
    Geometry* getGeometry(const std::string& domain) override;   // null when it has no part there
    std::vector<Geometry*> getGeometry() override;
    // NOLINTNEXTLINE(bugprone-parent-virtual-call): it keeps its geometries itself, as the user's objects do
    void deleteGeometry(const std::string& domain) override;
    void deleteAllGeometry() override;
    void followMesh(const Geometry& mesh) override;

  protected:
    virtual GeometryAutoPtr buildGeometry(const std::string& domain);
    // Of the domain's mesh. Another number than before: the geometry must be built anew. 0: there is none.
    static uint64_t getSourceRevision(const std::string& domain);
    // The geometry in a copy of a domain, which has a path of its own.
    virtual GeometryAutoPtr makeCopy(const std::string& domain);

    std::map<std::string, uint64_t> builtFor_; // source revisions by domain; a failure isn't repeated
};

// A boundary (type BOUNDARY).
class BoundaryGeometricZAQObject : public ZAQObjectClass<BoundaryGeometricZAQObject, RegionGeometricZAQObject> {
  public:
    // What getGeometry() would make of each boundary in each of its domains, side by side.
    static void buildAll(const std::vector<BoundaryGeometricZAQObject*>& boundaries);

    // "period" finds the way to the opposite periodic boundary.
    void calculate(const std::string& event) override;
    // Whether that was looked for.
    bool getPeriodicInfoFlag() const { return isPeriodicInfoKnown_; }
    void setPeriodicInfoFlag(bool isKnown) { isPeriodicInfoKnown_ = isKnown; }
    void deleteAllGeometry() override;
    void paramChanged(const ParamDefinition& parameter) override; // a text may bring an older way, or none

  private:
    bool isPeriodicInfoKnown_ = false;
};

} // namespace yol
