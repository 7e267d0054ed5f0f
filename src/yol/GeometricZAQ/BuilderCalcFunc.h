#pragma once

#include "yol/GeometricZAQ/GeometricCalcFunc.h"

namespace yol {

// The calculation of a type that differs from others only in how its geometry is built, and perhaps drawn.
class BuilderCalcFunc : public GeometricCalcFunc {
  public:
    using Step = void (*)(GeometricZAQObject& object);

    explicit BuilderCalcFunc(Step build, Step draw = nullptr) : build_(build), draw_(draw) {}
    CalcBase* clone() const override { return new BuilderCalcFunc(build_, draw_); }

  protected:
    void build(GeometricZAQObject& object) override { build_(object); }
    void draw(GeometricZAQObject& object) override {
        if (draw_)
            draw_(object);
        else
            GeometricCalcFunc::draw(object);
    }

  private:
    Step build_, draw_;
};

// The same for locations.
class LocationCalcFunc : public BuilderCalcFunc {
  public:
    using BuilderCalcFunc::BuilderCalcFunc;
    CalcBase* clone() const override { return new LocationCalcFunc(*this); }

  protected:
    bool isOfEachCase() const override { return true; }
};

} // namespace yol
