#pragma once

#include "yol/GeometricZAQ/SymbolGeometricZAQObject.h"

namespace yol {

// An object that stands on points chosen on other objects: POINT CLOUD, VECTOR and STREAMLINE.
//
// "Location List" names the locations and "Locator Sampling Method" says how points are chosen on them. A number of
// points is shared out by area, so that large locations get more.
class PointCloudGeometricZAQObject : public SymbolGeometricZAQObject {
  public:
    static void registerBaseType(); // as "PointCloudGeometricZAQObject"
    ZAQObject* clone() const override;

    // How a method (empty: that of the object) chooses points.
    bool usePointsAllocation(const std::string& method = "") const; // a given number of them
    bool usePointsReduction(const std::string& method = "") const;  // all that there are, thinned out

    // The points on one geometry of a locator; null when there are none.
    GeometryAutoPtr getLocatorSampleGeometry(const Geometry& location, int count, const std::string& method = "") const;

    // The points on each place of the locators, in their order.
    struct Samples {
        std::string domain;
        GeometryAutoPtr points;
    };
    std::vector<Samples> getSamples(const std::vector<GeometricZAQObject*>& locators) const;

    // Chooses the points on all locations: one geometry for each domain.
    void sampleLocations();
};

} // namespace yol
