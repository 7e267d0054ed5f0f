#pragma once

#include "Corvane/src/store/ResGeometricZAQObject.h"
#include "yol/Geometry/GeomTransformer.h"
#include "yol/ZAQCore/ZAQObjectClass.h"

#include <memory>

namespace yol {

class DomainGeometry;
class TROVDIImp;

// A domain of a case (type DOMAIN). Its mesh lies in the data store; it is read from the results file by a load, or
// when somebody first asks for it. "Number of Data Instances" tells how many passages of the machine it stands for:
// each further one is a copy of the mesh with a path of its own (see SupplementaryGeometryUtilities), which shares the
// domain's elements and values.
class DomainGeometricZAQObject : public ZAQObjectClass<DomainGeometricZAQObject, ResGeometricZAQObject> {
  public:
    // What an event of all domains does, where that takes the knowledge of a higher area.
    using Calculation = void (*)(DomainGeometricZAQObject& domain);
    static void setCalculation(const std::string& event, Calculation calculation);
    void calculate(const std::string& event) override;
    void paramChanged(const ParamDefinition& parameter) override;

    std::vector<std::string> getDomainNameList() const override; // itself
    // Of the domain or one of its copies. Null when unavailable or another domain's.
    Geometry* getGeometry(const std::string& path) override;
    std::vector<Geometry*> getGeometry() override;
    Geometry* getGeometryInStorage(const std::string& path) const override;
    std::vector<Geometry*> getGeometryInStorage() const override;
    bool hasGeometry() const override;
    void deleteVariable(const std::string& name) override;
    void deleteAllVariables() override;

    // Reads the mesh of the timestep that its case shows. Throws data::error when the file doesn't give it.
    Geometry* buildGeometry();
    // Reads the meshes of several domains anew, side by side where their file allows it. With onDemand only those that
    // had been read before; the others come with the next getGeometry().
    static void rebuildGeometries(const std::vector<DomainGeometricZAQObject*>& domains, bool onDemand);

    // What its results say about it. Whatever its parameters say later is the user's.
    void rememberResultsSettings();
    void setFromResults(const std::string& parameter, const std::string& value); // what they tell later
    const ParamMap& getResultsSettings() const { return resultsSettings_; }

    bool isTBRFlutterDomain() const; // a vibrating blade row: each passage moves in its own way
    const std::vector<GeomTransformer>& getCopies() const { return copies_; } // how they lie to the domain
    bool setCopies(std::vector<GeomTransformer> copies);                      // false: they lie so already
    int getNumCopies() const override { return static_cast<int>(copies_.size()); }

  private:
    Geometry* buildCopy(const std::string& path);
    std::unique_ptr<DomainGeometry> readMesh(TROVDIImp& results) const;
    Geometry* takeMesh(std::unique_ptr<DomainGeometry> mesh);

    std::vector<GeomTransformer> copies_;
    ParamMap resultsSettings_; // empty before there are results
};

} // namespace yol
