#pragma once

#include "Corvane/src/objects/PointCloudGeometricZAQObject.h"
#include "yol/ZAQCore/ZAQObjectClass.h"

namespace yol {

// STREAMLINE: lines that follow the flow from points chosen on locations. StreamlineCalcFunc traces them.
class StreamlineZAQObject : public ZAQObjectClass<StreamlineZAQObject, PointCloudGeometricZAQObject> {
  public:
    ~StreamlineZAQObject() override;

    std::string getColourVariableName() const override; // also for the modes "Time" and "Unique"
    void render() override;

    // Makes or deletes the objects of the variables "Time on ..." and "Streamline Number on ...".
    void describeVariables(bool areThere);
};

} // namespace yol
