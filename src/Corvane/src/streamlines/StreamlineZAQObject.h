#pragma once

#include "Corvane/src/objects/PointCloudGeometricZAQObject.h"

namespace yol {

// STREAMLINE: lines that follow the flow from points chosen on locations. StreamlineCalcFunc traces them.
class StreamlineZAQObject : public PointCloudGeometricZAQObject {
  public:
    static void registerBaseType(); // as "StreamlineZAQObject"
    ~StreamlineZAQObject() override;
    ZAQObject* clone() const override;

    std::string getColourVariableName() const override; // also for the modes "Time" and "Unique"
    void render() override;

    // Makes the objects of the variables "Time on ..." and "Streamline Number on ..." for the lines as they are now.
    void describeVariables();
};

} // namespace yol
