#pragma once

#include "Corvane/src/exchange/ExportUnits.h"
#include "yol/DataHandling/TripletYOLVector.h"
#include "yol/GeometricZAQ/CoordinateFrameZAQObject.h"
#include "yol/Geometry/Variable.h"

#include <optional>

namespace yol {

// Before the name of a velocity's component: that component of its direction.
inline constexpr std::string_view velocityDirectionMark = "___Velocity Direction___";

// A column of a text export: what it is called, and where its numbers come from.
class ExportColumn {
  public:
    using Frame = CoordinateFrameZAQObject::Frame;
    struct Options {
        VarType type;
        std::optional<Frame> frame; // that points and vectors are turned into
        bool showsVectorsAsScalars;
    };

    // Besides variables: "X", "Y", "Z", "r", "Node Number", "Heat Flow" and marked directions. Throws data::invalid.
    ExportColumn(const std::string& name, const ExportUnits& units, const Options& options);

    const std::string& getName() const { return name_; }
    const std::string& getTitle() const { return title_; }
    const std::string& getUnits() const { return conversion_.units; }
    bool isNodeNumber() const { return source_ == Source::nodeNumber; }
    bool isVector() const { return isVector_; } // the variable; it may still be written as one number
    size_t getWidth() const { return reading_ == Reading::vector ? 3 : 1; }
    void negate() { conversion_.scale = -conversion_.scale; }

    // The column on one geometry. Good for many threads, until the next variable of that geometry is made.
    class Values {
      public:
        bool exist() const { return scalars_ || vectors_; }
        bool get(size_t vertex, TripletD& numbers) const; // as they are written; false when undefined

      private:
        friend class ExportColumn;
        const ExportColumn* column_ = nullptr;
        const FloatYOLVector* scalars_ = nullptr;
        const TripletYOLVector* vectors_ = nullptr;
        std::unique_ptr<FloatYOLVector> computed_;
        std::unique_ptr<Variable> withWalls_;
    };
    Values read(Geometry& geometry) const; // not for node numbers

  private:
    enum class Source { nodeNumber, vertices, variable, heatFlow, mixtureTemperature };
    enum class Reading { scalar, length, vector, component, direction };

    void describeVariable(const std::string& name, const ExportUnits& units);
    const Variable* findVariable(Geometry& geometry) const;
    std::unique_ptr<FloatYOLVector> compute(Geometry& geometry) const;

    std::string name_, title_, variable_;
    Options options_;
    Source source_ = Source::variable;
    Reading reading_ = Reading::scalar;
    size_t component_ = 0;
    bool isVector_ = false;
    ExportConversion conversion_;
};

} // namespace yol
