#pragma once

#include "Corvane/src/turbo/CTransformImp_XYZ2MTS.h"

#include <optional>

namespace yol {

struct DomainCoordinates;

enum class BAStreamwiseLocationType { Linear, Standard };

// The blade-aligned streamwise location of a domain: the streamwise location, stretched at each span so that the
// leading edge has one value from hub to shroud, and the trailing edge another. Before and behind the components that
// hold the blade, both locations are the same.
class BladeAlignedMesh {
  public:
    // From the blade's regions. Standard follows the edges, but not their jumps; Linear takes them for straight lines.
    // None when the blade shows at too few spans.
    static std::optional<BladeAlignedMesh> make(BAStreamwiseLocationType type,
                                                const std::vector<const Geometry*>& blade,
                                                const DomainCoordinates& coordinates);

    float getLeadingEdge() const { return static_cast<float>(aligned_[1]); }
    float getTrailingEdge() const { return static_cast<float>(aligned_[2]); }

    float getBAStreamwiseLocation(const TurboPlace& place) const;
    float getStreamwiseLocation(float bladeAligned, float span) const;
    // Users give the leading edge as 0.25 behind the inlet and the trailing edge as 0.25 before the outlet.
    float getRealBAStreamwiseLocation(float normalised) const;

    static constexpr size_t rows = 50;
    using Edge = std::array<double, rows>; // streamwise locations at even spans

  private:
    using Nodes = std::array<double, 4>; // inlet, leading edge, trailing edge, outlet

    BladeAlignedMesh(const Edge& leading, const Edge& trailing);
    Nodes getNodesAt(float span) const;

    Edge leading_, trailing_;
    Nodes aligned_;
};

} // namespace yol
