#pragma once

#include "yol/Viewer/ViewerClients.h"

namespace yol {

class DomainGeometricZAQObject;

// Unrolls a machine for the views that show it in its own coordinates: "3D Turbo" and "2D Blade-to-blade" show theta,
// M' and the span, "3D Meridional" and "2D Meridional" the axial distance, theta and the radius. The flat ones leave
// out span and theta. Points of domains without those coordinates become undefined.
class TurboFrameConverter : public FrameConverterIF {
  public:
    void convert(const std::string& frame, const std::string& domain, TripletYOLVector& points) const override;
};

// The way back, for picked points: "M', theta, span, context" and "axial, theta, radius, context" to "x, y, z". The
// context is the path of the domain or object that was picked. Empty when the point lies outside of the machine.
std::string convertMTSToXYZ(const std::string& arguments);
std::string convertATRToXYZ(const std::string& arguments);

void redrawTurboViews(); // their coordinates have changed
// For the GUI, which shows them while a machine is set up: the outline and the background mesh of each component.
void drawComponents(DomainGeometricZAQObject& domain);
void eraseComponents(const std::string& domain);

} // namespace yol
