#pragma once

#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/ZAQCore/ZAQObjectClass.h"

namespace yol {

struct AverageName;

// A TURBO SURFACE or TURBO LINE. With a "Circumferential Average Mode" it shows its colour variable averaged round the
// axis. Each average that is asked of it becomes a variable of its own, listed in "Related Variable List".
class TurboGeometricZAQObject : public ZAQObjectClass<TurboGeometricZAQObject, GeometricZAQObject> {
  public:
    TurboGeometricZAQObject();
    ~TurboGeometricZAQObject() override;
    void calculate(const std::string& event) override;
    void paramChanged(const ParamDefinition& parameter) override;

    // With the average that colours it, which plots on this object take along.
    std::vector<Geometry*> getGeometry() override;
    Geometry* getGeometry(const std::string& domain) override;
    std::string getColourVariableName() const override;
    void deleteVariable(const std::string& name) override; // with the averages of it

    // It has the units and the range of the variable that is averaged. False when there is no such variable.
    bool createCircAverageVarZAQObject(const AverageName& name);

  private:
    void deleteAveragesBut(const std::set<std::string>& kept) const; // their variables
    std::set<std::string> getAverages() const;                       // the names of their variables
    std::optional<AverageName> getColourAverage() const;
    void updateRelatedVariableZAQ();
    void addColourAverage(Geometry* geometry) const;

    std::string samplingPoints_; // with which the averages were made
};

} // namespace yol
