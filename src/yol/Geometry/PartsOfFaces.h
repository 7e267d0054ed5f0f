#pragma once

#include "yol/Geometry/FacesOfParts.h"
#include "yol/Geometry/SlopesOnFaces.h"

namespace yol {

class ElementsInCut;

// The values of faces that were cut from those of a surface. Each has what the whole face has, brought to its own
// middle as the faces around tell: so a strip has the mean of the strip, and all parts together have that of the whole.
class PartsOfFaces : public FacesOfParts {
  public:
    // The faces of `surface` have their values by `toFaces`; `origins` tells from which each of `cut` comes.
    static std::unique_ptr<Interpolant> make(const Interpolant& toFaces, const Geometry& surface, const Geometry& cut,
                                             const std::vector<int>& origins);
    // For others, each of which lies on a face of the surface with its middle. -1: on none, so it has no value.
    static std::unique_ptr<Interpolant> makeAt(const Interpolant& toFaces, const Geometry& surface,
                                               const std::vector<int>& faces, const TripletYOLVector& middles);
    // The same where the surface was joined from others, whose faces `toFaces` has one after the other.
    static std::unique_ptr<Interpolant> makeAt(const Interpolant& toFaces,
                                               std::shared_ptr<const FacesOfSurface> surface,
                                               const std::vector<int>& faces, const TripletYOLVector& middles);
    std::unique_ptr<Interpolant> clone() const override { return std::make_unique<PartsOfFaces>(*this); }
    void showWholeElements() override;

    // From `components` values for each whole face to those of the parts.
    std::vector<float> bringToParts(const std::vector<float>& ofWholes, size_t components,
                                    const QuantityKind& kind) const;

  private:
    using FaceNodes = std::vector<std::span<const int>>;
    using Vertices = std::shared_ptr<const TripletYOLVector>;
    struct Parts {
        std::vector<int> wholes;   // from which each comes; -1: it has no value
        std::vector<Triplet> ways; // from the middle of that to its own
    };
    struct Slopes {
        SlopesOnFaces onFaces;    // those that were cut
        std::vector<int> numbers; // there, for each part; -1: it is the whole face
    };
    struct Shape {
        std::shared_ptr<const FacesOfSurface> surface;
        std::vector<Triplet> ways;
        std::optional<Slopes> slopes{}; // none until somebody asks for values
    };
    PartsOfFaces(const Interpolant& toWholes, std::shared_ptr<const FacesOfSurface> surface, Parts parts);

    template <class F>
    static std::unique_ptr<Interpolant> makeFrom(const Interpolant& toFaces, const Geometry& surface,
                                                 const std::vector<int>& wholes, F findMiddleOf);
    static std::unique_ptr<Interpolant> take(const Interpolant& toFaces, const Vertices& vertices,
                                             const FaceNodes& faces, Parts parts);
    static std::unique_ptr<Interpolant> takeFromSeveral(const FacesOfParts& toFaces, const Vertices& vertices,
                                                        const FaceNodes& faces, const Parts& parts);
    static std::unique_ptr<Interpolant> takeFromCut(const ElementsInCut& toFaces, const Vertices& vertices,
                                                    const FaceNodes& faces, const Parts& parts);
    std::unique_ptr<Interpolant> takePartsOfParts(Parts parts) const;
    const Slopes& getSlopes() const;
    void fill(const std::vector<const Variable*>& perDomain, VarType type, int components, float* out) const override;

    std::shared_ptr<Shape> shape_; // copies share what was found
    bool isWhole_ = false;
};

} // namespace yol
