#pragma once

#include "Corvane/src/streamlines/StreamDomainInfo.h"
#include "Corvane/src/streamlines/StreamSettings.h"
#include "Corvane/src/streamlines/StreamSurface.h"

#include <span>

namespace yol {

class GeometricZAQObject;
class PointCloudGeometricZAQObject;

// Where the lines of a STREAMLINE start. Each seed gives its forward line, then its backward line, as far as they are
// wanted. Numbers count from 0 in each location, through all of its domains.

// The graphic objects that a parameter names where one of the kind is asked for (ObjectNames.h); other entries are
// reported. Throws data::invalid when it names nothing.
std::vector<GeometricZAQObject*> getLocatorObjects(const GeometricZAQObject& object, const std::string& parameter,
                                                   const std::string& kind = "geometry");

// On the objects of "Location List", as "Locator Sampling Method" says.
std::vector<StreamSeed> findSeeds(const PointCloudGeometricZAQObject& object,
                                  std::span<const StreamDomainInfo> domains);

// As "Seed Point Type" says.
std::vector<StreamSeed> findSeeds(const PointCloudGeometricZAQObject& object, std::span<const StreamSurface> surfaces);

} // namespace yol
