#pragma once

#include "yol/Geometry/Geometry.h"
#include "yol/Utilities/ReductionUtility.h"

#include <span>

namespace yol {

// Points chosen on another geometry: where vectors and other symbols stand, and where streamlines begin. Values come
// from the domain through the source.
class SamplePointsGeometry : public Geometry {
  public:
    enum class Method { EquallySpaced, RectangularGrid, Vertex, FaceCentre, FreeEdge, Random };

    struct Options {
        Method method = Method::EquallySpaced;
        int count = 0; // for EquallySpaced and Random
        // RectangularGrid: distance of the points as a part of the geometry's largest extent, how much further apart
        // they are in the second direction, and the angle of the grid in radian.
        double spacing = 0.1;
        double aspectRatio = 1;
        double gridAngle = 0;
        uint64_t seed = 1;            // Random: the same seed gives the same points everywhere
        double accuracy = 1;          // EquallySpaced: higher makes distances more even and takes longer
        bool withNormals = false;     // "Normal" is that of the source
        ReductionUtility reduction{}; // Vertex, FaceCentre, FreeEdge: thins out the points
    };

    std::unique_ptr<Geometry> newGeometry() const override { return std::make_unique<SamplePointsGeometry>(); }

    // The parts that one location has in several domains are sampled as the whole that they are: count, grid and order
    // are those of the location. One geometry for each part, null where no sample lies. Samples lie in elements if
    // there are any, else on faces, else on lines, else they are vertices.
    static std::vector<std::unique_ptr<SamplePointsGeometry>> sampleParts(std::span<const Geometry* const> parts,
                                                                          const Options& options);
    // Of each vertex among the samples of the whole, in their order.
    const std::vector<int>& getNumbers() const { return numbers_; }

  protected:
    std::unique_ptr<Variable> makeFundamentalVariable(const std::string& name, VarLocation location) override;

  private:
    std::vector<int> numbers_;
    TripletYOLVector normals_;
};

} // namespace yol
