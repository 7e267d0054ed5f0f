#pragma once

#include "Corvane/src/turbo/MeridionalOutlines.h"
#include "yol/CoordTransform/MeridionalMesh.h"

#include <set>
#include <string>

namespace yol {

class ComponentSettings;

// Where a point lies in a machine. The whole part of the streamwise location tells the component, the rest runs from
// its inlet to its outlet; the span runs from 0 at the hub to 1 at the shroud.
struct TurboPlace {
    float streamwise = UNDEFINED;
    float span = UNDEFINED;

    bool isDefined() const { return streamwise != UNDEFINED; }
};

// The coordinates of one turbo component: its meridional section, and where that stands in the machine.
class CTransformImp_XYZ2MTS {
  public:
    using Space = TurboTransform::Space;

    // Its walls may lie in several blocks. Throws data::error or data::notFound, which tell the user what is wrong with
    // the settings.
    CTransformImp_XYZ2MTS(const ComponentSettings& settings, const std::vector<ComponentSettings>& blocks,
                          const CTransformImp_XYZ2ART& cylindrical);
    // The coordinates of another block, by its own name.
    CTransformImp_XYZ2MTS(std::string name, const CTransformImp_XYZ2MTS& ofSameRow) : CTransformImp_XYZ2MTS(ofSameRow) {
        name_ = std::move(name);
    }

    const std::string& getComponentName() const { return name_; }
    const std::set<int>& getElementSetNums() const { return elementSets_; }
    const MeridionalMesh& getBackgroundMesh() const { return section_->mesh(); }
    // The spans of the mesh's nodes on the inlet or the outlet, whichever has more; ascending.
    std::vector<float> getMeshDensitySpanValues() const;

    // Its streamwise locations run from the offset to one more, and M and M' go on from those before it.
    void setPosition(float offset, const std::vector<const CTransformImp_XYZ2MTS*>& before, bool isFollowed);
    float getOffset() const { return offset_; }
    // The location at its outlet belongs to the component that follows, if there is one.
    bool holds(float streamwise) const;

    TurboPlace toPlace(const MeridionalMesh::Place& inMesh) const;
    MeridionalMesh::Place inMesh(const TurboPlace& place) const {
        return getBackgroundMesh().placeOf(double(place.streamwise) - offset_, place.span);
    }
    MeridionalPoint getPoint(const TurboPlace& place) const { return getBackgroundMesh().pointAt(inMesh(place)); }
    // What the components before it add to MPrimeLocal or MLengthLocal.
    double getStart(Space space, float span) const;

  private:
    static constexpr size_t c_polyOrder = 100;
    using AlongSpan = std::array<double, c_polyOrder + 1>;

    std::string name_;
    std::set<int> elementSets_;
    std::shared_ptr<const TurboTransform> section_;
    MeridionalCurve finerEnd_;
    float offset_ = 0;
    bool isFollowed_ = false;
    AlongSpan mPrimeStart_{}, mLengthStart_{};
};

} // namespace yol
