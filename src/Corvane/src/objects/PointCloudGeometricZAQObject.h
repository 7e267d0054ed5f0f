#pragma once

#include "yol/GeometricZAQ/SymbolGeometricZAQObject.h"
#include "yol/Geometry/SamplePointsGeometry.h"
#include "yol/ZAQCore/ZAQObjectClass.h"

namespace yol {

// An object that stands on points chosen on other objects: POINT CLOUD, VECTOR and STREAMLINE.
//
// "Location List" names the locations and "Locator Sampling Method" says how points are chosen on them. A number of
// points is shared out by area, so that large locations get more.
class PointCloudGeometricZAQObject : public ZAQObjectClass<PointCloudGeometricZAQObject, SymbolGeometricZAQObject> {
  public:
    // Does a method (empty: that of the object) take all points that there are, thinned out?
    bool usePointsReduction(const std::string& method = "") const;

    // The points on surfaces and other locations, whose parts lie in several domains. Those of one case share the
    // number of points.
    using Parts = std::vector<const Geometry*>;
    using Points = std::vector<std::unique_ptr<SamplePointsGeometry>>; // for each part; null where none lies
    std::vector<Points> samplePoints(const std::vector<Parts>& locations, const std::string& method = "") const;

    // The points on each locator, in their order, domain by domain.
    struct Samples {
        std::string domain;
        std::unique_ptr<SamplePointsGeometry> points;
    };
    std::vector<std::vector<Samples>> getSamples(const std::vector<GeometricZAQObject*>& locators) const;

    // Chooses the points on all locations: one geometry for each domain.
    void sampleLocations();
};

} // namespace yol
