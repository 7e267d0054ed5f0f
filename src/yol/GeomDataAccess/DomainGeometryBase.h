#pragma once

#include "yol/DataInterfaceBase/DIGeometry.h"
#include "yol/Geometry/Geometry.h"

#include <cstdint>

namespace yol {

// What the mesh of a domain knows beyond its geometry: the face sets of the results file, and which of its faces belong
// to which boundary. All numbers count from 0, except those inside of face sets.
class DomainGeometryBase {
  public:
    virtual ~DomainGeometryBase() = default;

    // A moved copy knows what its master knows, and must not outlive it.
    void followMaster(const DomainGeometryBase& master) { master_ = &master; }

    void setDIFaceSetVec(std::vector<trovdi::DIFaceSet> faceSets) { faceSets_ = std::move(faceSets); }
    const std::vector<trovdi::DIFaceSet>& getDIFaceSetVec() const { return master_ ? master_->faceSets_ : faceSets_; }

    // One number for a face: element set, element, local face.
    static uint64_t placeOf(int set, int element, int face) {
        return static_cast<uint64_t>(set) << 48 | static_cast<uint64_t>(static_cast<uint32_t>(element)) << 16 |
               static_cast<uint64_t>(static_cast<uint16_t>(face));
    }
    // Forgets all boundary faces. Regions tell theirs one by one while they are built.
    void initialiseBoundaryFlags();
    void setBoundaryFlag(int set, int element, int face, const std::string& region);
    std::vector<int> getBoundaryFacesInElement(int set, int element) const; // ascending
    // The region objects that the face belongs to, first those that are boundaries; none for a face inside of the
    // domain.
    std::vector<std::string> getBoundaryNames(int set, int element, int face) const;

    // Looks the points up in domains (DOMAIN paths; those without a mesh are left out). Null when none holds any point.
    // Points within the preference "Interpolation Tolerance" of a domain count as inside; those between a fluid and a
    // solid lie in the fluid. For those of a surface, see ExternalInterpolant::Fluids.
    static std::unique_ptr<ExternalInterpolant>
    makeExternalInterpolant(const TripletYOLVector& points, const std::vector<std::string>& domains,
                            ExternalInterpolant::Outside outside = ExternalInterpolant::Outside::Undefined,
                            const Geometry* drawing = nullptr);

  private:
    struct BoundaryFace {
        uint64_t place;
        uint32_t region;
        bool operator==(const BoundaryFace&) const = default;
    };
    std::span<const BoundaryFace> findFaces(uint64_t first, uint64_t last) const; // of these places
    void sortFaces() const;

    const DomainGeometryBase* master_ = nullptr;
    std::vector<trovdi::DIFaceSet> faceSets_;
    mutable std::vector<BoundaryFace> boundaryFaces_; // sorted when somebody asks
    mutable size_t sortedFaces_ = 0;
    std::vector<std::string> regions_;
    std::unordered_map<std::string, uint32_t> regionNumbers_;
};

} // namespace yol
