#pragma once

#include "Corvane/src/streamlines/StreamDomainInfo.h"
#include "yol/Geometry/GeometrySearch.h"

#include <array>

namespace yol {

// Reads the flow of one domain along one line. The stages of a step keep returning to a few elements, which it
// remembers, so that most points need no search.
//
//     if (probe.moveTo(place))
//         velocity = probe.getVelocity();
class FlowProbe {
  public:
    explicit FlowProbe(const StreamDomainInfo& domain) : domain_(&domain) {}
    const StreamDomainInfo& getDomain() const { return *domain_; }

    bool moveTo(const TripletD& place); // false outside of the mesh
    // Also from a place that lies at most `reach` outside.
    bool moveNear(const TripletD& place, double reach);
    // To the place of an element that is nearest, when it lies beside it. False for a broken element.
    bool moveInto(const shapeIndex& element, const TripletD& place);

    // --- After a move that succeeded
    const shapeIndex& getElement() const { return element_; }
    std::span<const int> getNodes() const { return nodes_; }
    std::span<const double> getWeights() const { return {weights_.data(), nodes_.size()}; }
    TripletD getPlace() const;
    std::optional<TripletD> getVelocity() const; // none where it is undefined

    struct Measures {
        double size = 0;  // the cube root of the volume; in a sheet the root of the area
        double reach = 0; // how far it goes on along the flow; in long elements no more than their size
        TripletD vorticity;
    };
    Measures measureElement(const TripletD& velocity) const; // the flow here

    // The boundary through which a line leaves here in a direction; null when there is none.
    const StreamBoundary* findBoundary(const TripletD& direction) const;

    // Whether a face here has all of its corners at the other mesh. Where that is round and has smaller faces, such a
    // face lies apart from it between its corners.
    bool touches(const FlowProbe& other, double reach) const;

  private:
    struct Visited {
        shapeIndex element;
        Triplet min{1}, max{-1};
    };
    double weigh(const shapeIndex& element, const TripletD& place); // how far outside it is
    double findReach(const TripletD& velocity, double volume) const;
    void remember();

    const StreamDomainInfo* domain_;
    shapeIndex element_;
    std::span<const int> nodes_;
    std::vector<double> weights_ = std::vector<double>(8);
    std::vector<float> searchWeights_;
    std::array<Visited, 4> visited_; // the latest first
};

} // namespace yol
