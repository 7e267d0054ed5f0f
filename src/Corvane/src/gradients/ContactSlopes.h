#pragma once

#include "Corvane/src/gradients/StoredHeat.h"
#include "Corvane/src/gradients/ThinLayers.h"
#include "Corvane/src/sides/JointFaces.h"
#include "Corvane/src/sides/NumberedElements.h"

#include <functional>

namespace yol {

// A temperature in the cells of a domain.
struct TemperatureInCells {
    std::function<float(const Shape&)> valueIn;
    std::function<Triplet(const Shape&)> conductivityIn; // along each axis; empty when it isn't known
    TripletYOLVector* slopes = nullptr;                  // at the nodes
    // What a solid stores as it warms up or cools down.
    struct Storage {
        bool mayBe = false;           // the results are of a moment of a run
        bool isCapacityKnown = false; // else what it stores is but as much as solids usually do
        bool isKnown = false;         // also without cells inside that bear it out
        std::function<StoredHeat::Seeming(const Shape&)> heatIn; // empty where nothing tells it
    } stored{};
};

// The slopes across the faces at which solids touch, by what flows from the cells on one side to those on the other:
// their values tell it. At the end of a contact, as at the foot of a fin, the temperature bends without end, and the
// slopes at the nodes there tell little of it.
class ContactSlopes {
  public:
    // `ofOneMaterial`: some of those of all solids. At the others both conductivities must be known.
    ContactSlopes(const std::vector<SideCells::Domain>& domains, const JointFaces& ofOneMaterial,
                  const JointFaces& solids);

    bool has(size_t domain) const { return !ofDomains_[domain].empty(); }
    // `onFaces`: the slopes on the outer faces of a domain. How they run along these stays.
    // `known`: what flows out, by area, where that isn't what the temperatures on both sides tell.
    void writeTo(TripletYOLVector& onFaces, size_t domain, const std::vector<TemperatureInCells>& fields,
                 const std::map<ThinLayers::Contact, float>& known) const;
    // Corrects the slopes at the nodes of layers that are a single cell thick between two others, by those faces:
    // nothing inside tells them.
    void correctNodesOfSingleCells(TripletYOLVector& atNodes, TripletYOLVector& onFaces, size_t domain,
                                   const DomainGeometry& mesh) const;

  private:
    struct Contact { // of a face with another cell
        uint32_t face, element, otherDomain, otherElement;
        float part;          // of the face
        Triplet normal;      // outwards
        float way, otherWay; // from the middles of both cells, straight to the face
        Triplet beside;      // and what is left of the way from one to the other
    };
    std::vector<Contact> findContacts(uint32_t domain, const std::vector<SideCells::Domain>& domains,
                                      const JointFaces& ofOneMaterial, const JointFaces& solids) const;

    float findSlope(const Contact& contact, size_t domain, const std::vector<TemperatureInCells>& fields,
                    const std::map<ThinLayers::Contact, float>& known) const;

    std::vector<NumberedElements> elements_;
    std::vector<std::vector<Contact>> ofDomains_; // by face
};

} // namespace yol
