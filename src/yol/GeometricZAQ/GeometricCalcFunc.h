#pragma once

#include "yol/DynamicLoader/CalcBase.h"

namespace yol {

class GeometricZAQObject;

// Base of the calculations of graphic objects: answers the events, so that a type only says how its geometry is built.
//
//   top       the definition changed: everything is thrown away
//   geometry  build(); on a failure the object keeps no geometry and the error goes on
//   colour    -
//   symbol    drawSymbols()
//   render    draw()
class GeometricCalcFunc : public CalcBase {
  public:
    void operator()(ZAQObject* object, const std::string& event) override;

  protected:
    // Is the geometry worth building now? Otherwise it waits until somebody asks for it.
    virtual bool isNeeded(const GeometricZAQObject& object) const;
    // Checks the parameters first, then builds what is missing, one geometry for each domain.
    virtual void build(GeometricZAQObject& object) = 0;
    virtual void drawSymbols(GeometricZAQObject&) {}
    virtual void draw(GeometricZAQObject& object);
    // True: the object is built for each case alone. What it takes from results, such as their extents, their ranges or
    // the time, is that of the same case then, and nothing of it moves when another one is loaded beside it.
    virtual bool isOfEachCase() const { return false; }
    // True: build() itself replaces all geometry that there was. It may go on from that, also when what the old one was
    // made from has changed.
    virtual bool replacesAll() const { return false; }
    // False: the object keeps more of what build() makes than its geometry and its parameters.
    virtual bool isAllInGeometry() const { return true; }

  private:
    class PartsInCases;
    void buildInCases(GeometricZAQObject& object);
    bool takeBack(GeometricZAQObject& object) const;
};

} // namespace yol
