#pragma once

#include "yol/GeometricZAQ/GeometricInterfaces.h"

#include <string>

namespace yol {

// Everything that moves a graphic object for display and leaves its geometry alone: its OBJECT VIEW TRANSFORM and that
// of its case, copies around an axis, and the deformation of the mesh.
class PostGraphicTransformer : public GraphicTransformerIF {
  public:
    // False when no view transform applies. Throws yol::data::invalid for vectors without three numbers.
    bool addTransform(GeometricZAQObject* object, GraphicObject* graphic) override;
    void addDeformation(const GeometricZAQObject& object, GraphicObject& graphic) override;

  private:
    static void addInstances(const GeometricZAQObject& object, GraphicObject& graphic);
};

} // namespace yol
