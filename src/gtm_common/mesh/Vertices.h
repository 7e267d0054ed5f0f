#pragma once

#include "gtm_common/database/Blob.h"
#include "gtm_common/mesh/AffineTransform.h"

namespace gtm {

// The positions of a mesh's vertices. Behind the stored ones follow split vertices: copies that part the two sides of a
// thin wall.
struct Vertices : Object {
    static constexpr int typeId = 18;

    // Of x, y and z of one vertex after the other, as floats or doubles.
    template <class Real>
    static Vertices* create(StateManager& manager, Array<Real> coordinates, const std::string& units) {
        Vertices& vertices = manager.create<Vertices>();
        vertices.storedCount = static_cast<int>(coordinates.size() / 3);
        vertices.xyz = Blob::create(manager, std::move(coordinates));
        vertices.units = units;
        return &vertices;
    }
    void remove();

    int size() const { return storedCount + static_cast<int>(splitVertices.size()); }
    int unsplit(int vertex) const { return vertex < storedCount ? vertex : splitVertices[vertex - storedCount]; }
    bool areReflected() const { return transform && transform->reversesOrientation(); }

    // Gives the position of any vertex, transformed and in the units asked for.
    class Positions {
      public:
        Positions(const Vertices& vertices, const std::string& units);
        Point operator[](int vertex) const {
            const size_t first = 3 * static_cast<size_t>(vertices_.unsplit(vertex));
            const Point stored = floats_.empty() ? Point::at(&doubles_[first])
                                                 : Point{floats_[first], floats_[first + 1], floats_[first + 2]};
            return (transform_ ? (*transform_)(stored) : stored) * factor_;
        }

      private:
        const Vertices& vertices_;
        std::span<const float> floats_;
        std::span<const double> doubles_;
        std::optional<AffineTransform> transform_;
        double factor_;
    };

    void exchange(Attributes& attributes) override;

    int storedCount = 0;
    Blob* xyz = nullptr;
    std::string units;
    std::vector<int> splitVertices; // the vertex that each is a copy of
    std::optional<AffineTransform> transform;
    std::string transformUnits;
};

} // namespace gtm
