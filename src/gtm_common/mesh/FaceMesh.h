#pragma once

#include "gtm_common/mesh/ElementMesh.h"

namespace gtm {

// Faces of the elements of one element set.
struct FaceSet : Object {
    static constexpr int typeId = 9;

    std::span<const int> elements() const { return kelfc->ints().first(size); }
    std::span<const int> localFaces() const { return krffc->ints().first(size); }

    void exchange(Attributes& attributes) override;

    FaceMesh* faceMesh = nullptr;
    ElementSet* elementSet = nullptr;
    int size = 0;
    Blob* kelfc = nullptr;
    Blob* krffc = nullptr;
};

// The mesh of one surface: faces of the mesh of the volume that it bounds, numbered set after set.
class FaceMesh : public Object {
  public:
    static constexpr int typeId = 8;

    // Faces over a list of their own vertices.
    struct Layout {
        explicit Layout(Array<Face> facesInElementMesh);
        Array<int> vertices; // their numbers in the element mesh, in the order of first use
        Array<Face> faces;   // by positions in that list
    };

    struct Extent {
        Point centroid; // the mean of the vertices
        double diagonal;
    };

    void addFaceSet(ElementSet& set, Array<int> elements, Array<int> localFaces);
    // Makes one face set for each element set of all faces of these meshes.
    void addFacesOf(const std::vector<FaceMesh*>& sources);
    void remove();

    int size() const;
    // By the element mesh's numbers, with split vertices.
    Array<Face> faces() const;
    // Here a split vertex counts as the one that it is a copy of.
    const Layout& layout() const;
    // Of the vertices of layout(), in metres.
    Array<Point> points() const;
    const Extent& extent() const;

    void exchange(Attributes& attributes) override;

    Region* region = nullptr;
    ElementMesh* elementMesh = nullptr;
    std::vector<FaceSet*> faceSets;

  private:
    mutable std::optional<Layout> layout_;
    mutable std::optional<Extent> extent_;
};

// The positions of some vertices of a mesh.
Array<Point> positionsOf(const ElementMesh& mesh, std::span<const int> vertices, const std::string& units);

} // namespace gtm
