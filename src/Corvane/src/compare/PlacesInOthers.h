#pragma once

#include "yol/DataHandling/TripletYOLVector.h"
#include "yol/Geometry/Interpolant.h"
#include "yol/ZAQParseUtilities/ZAQTypes.h"

#include <functional>
#include <memory>

namespace yol {

class Geometry;

// Where points of one compared case lie in the domains of the other one.

// Points of a domain. Where a thin wall stands beside one, it counts on which side of that the domain lies.
struct PointsOfDomain {
    const TripletYOLVector& places;
    std::function<Triplet(size_t point)> findInside; // a place nearby, deeper in the domain if the point is at its end
};

// Places within a mesh that belong to its nodes: for those at its ends the middle of the elements there.
class PlacesInside {
  public:
    static const PlacesInside& of(const std::string& domain); // known until its mesh changes
    Triplet get(int node) const;
    Triplet get(const HybridInterpolantData& point) const;

  private:
    void findMiddles();

    const Geometry* mesh_ = nullptr;
    std::vector<int> atEnds_; // ascending
    TripletYOLVector middles_;
};

// Points in or at the twin domain, which may be the first, get its values, though other domains reach there too, as at
// the rim of a rotor. Points beyond its end get those of its neighbours. Null when none has a place.
std::unique_ptr<HybridInterpolant> findInOthers(const PointsOfDomain& points, const Names& domains, bool isFirstTwin);
// Those of the domains that may have values for what lies beside the twin.
Names findThoseBeside(const Names& domains, bool isFirstTwin);

// `way` may be null: then nothing is found.
bool isFound(const HybridInterpolant* way, size_t point);
TripletD findPlace(const HybridInterpolant& way, size_t point); // of one that is found
std::vector<size_t> listMissing(const HybridInterpolant* way, size_t count);
// Adds what another one has for the points `missing`.
std::unique_ptr<HybridInterpolant> join(std::unique_ptr<HybridInterpolant> way, const std::vector<size_t>& missing,
                                        std::unique_ptr<HybridInterpolant> other, size_t count);
// The points `some`, ascending, take what another one has for them in this order, or nothing.
std::unique_ptr<HybridInterpolant> exchange(const HybridInterpolant& way, const std::vector<size_t>& some,
                                            const HybridInterpolant* others);

} // namespace yol
