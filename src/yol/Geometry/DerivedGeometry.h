#pragma once

#include "yol/Geometry/Geometry.h"

#include <unordered_map>

namespace yol {

// The values that only this geometry has and keeps, from files or along streamlines; parts of it get copies. Owners are
// asked instead (ValueOwners). A region of a mesh has none: what it keeps are flows through its own faces, which say
// nothing about a part of it.
std::vector<const Variable*> getOwnVariables(const Geometry& geometry);

// Builds a geometry from parts of another one. Each new point is a mixture of vertices of the source, so the way from
// the domains' nodes to the source leads on to the new points, and any variable can be shown there. Values that only
// the source has go with it.
class DerivedGeometry {
  public:
    explicit DerivedGeometry(const Geometry& source);

    // Each gives the number of the new vertex. The same vertex, and the same place on the same edge, is made once;
    // `mark` tells apart the places on an edge, for example the levels of a contour.
    int addVertex(int vertex);
    int addOnEdge(int from, int to, double share, int mark = 0);
    int addMixture(const std::vector<int>& vertices, const std::vector<double>& weights);

    // On a face with this normal.
    void addLine(int from, int to, const Triplet& normal = Triplet::undefined());
    void addPartOfLine(size_t line, int from, int to); // of the source
    // Corners are new vertices; equal neighbours count once. Faces of more than six corners are split. False when there
    // is no face left. The face comes from face number `source` of the source, counted through all sets, which stands
    // for the element `element` (ShapeSet::getNum).
    bool addFace(std::vector<int> corners, int source, int element);
    // How many faces addFace has made; they are later sorted by type.
    size_t getNumFaces() const { return faces_.size(); }

    // The finished geometry. `order`, if given, tells for each face of it which one was added.
    std::unique_ptr<Geometry> finish(std::vector<int>* order = nullptr);

  private:
    struct EdgeKey {
        int low, high, mark;
        bool operator==(const EdgeKey&) const = default;
    };
    struct EdgeHash {
        size_t operator()(const EdgeKey& k) const {
            uint64_t x = uint64_t(static_cast<uint32_t>(k.low)) << 32 | static_cast<uint32_t>(k.high);
            x = (x ^ static_cast<uint64_t>(k.mark) * 0x9E3779B97F4A7C15u) * 0xBF58476D1CE4E5B9u;
            return x ^ x >> 32;
        }
    };
    struct Face {
        int source;
        int element;
        std::array<int, 6> corners;
        size_t size;
    };

    int add(std::initializer_list<std::pair<int, double>> parts);
    TripletYOLVector makePoints() const;
    std::vector<int> addFacesTo(Geometry& result) const; // sorted by type; returns their numbers in faces_
    std::unique_ptr<Interpolant> composeInterpolant(const Interpolant* toDomain) const; // null: the source is one
    void carryVariables(Geometry& result) const;

    const Geometry& source_;
    SharedArray<int> known_; // new number of each vertex from 1; untouched pages cost nothing, and most parts use few
    std::unordered_map<EdgeKey, int, EdgeHash> onEdges_;
    // New point i is made of the source's vertices nodes_[offsets_[i]] …
    std::vector<size_t> offsets_{0};
    std::vector<int> nodes_;
    std::vector<double> weights_;
    IntYOLVector lines_;
    TripletYOLVector lineNormals_;
    std::vector<Face> faces_;
};

} // namespace yol
