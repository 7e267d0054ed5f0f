#pragma once

#include "Corvane/src/gradients/SideCells.h"

namespace yol {

// The outer faces through which heat may flow: those of solids, and in fluids those beside the edges of bodies. Faces
// that touch cells of the same material aren't among them, nor periodic ones.
class OpenFaces {
  public:
    using Domain = SideCells::Domain;
    struct Face {
        uint32_t mesh, number; // among the outer faces
        Triplet area, middle;
        float height = 0; // of the cell behind it, once that is needed
        bool isBesideEdge = false;
    };

    // `contacts` and `solids`: as SideCells has them.
    OpenFaces(const std::vector<Domain>& domains, const JointFaces& contacts, const JointFaces& solids,
              const PeriodicNodes& periodic);

    std::span<const Face> getAll() const { return {faces_.data(), count_}; } // in the order of their domains and cells
    std::span<const Face> of(uint32_t m) const;
    uint32_t find(uint32_t m, const OuterFaces::Face& face) const; // its number here, or none
    // Those through which nothing flows.
    std::span<const Face> getClosed() const { return std::span(faces_).subspan(count_); }
    bool isClosed(uint32_t m, const OuterFaces::Face& face) const;
    const std::vector<SideCells::SingleCells>& getSingleCells() const { return singles_; } // by domain

    std::vector<SideCells::Corner> findCorners() const; // of the open faces and, counted on, the closed ones
    // The open face of another solid in the same place, whether or not the results join them; else none.
    std::vector<uint32_t> findFacing() const;
    Triplet findWayTo(const Face& face) const; // from the middle of its cell

    const Domain& domainOf(uint32_t m) const { return domains_[m]; }
    const Domain& domainOf(const Face& face) const { return domains_[face.mesh]; }
    const OuterFaces::Face& placeOf(const Face& face) const { return (*outer_[face.mesh])[face.number]; }
    Shape cellOf(const Face& face) const { return elements_[face.mesh][placeOf(face).element]; }
    const OuterFaces& outerOf(uint32_t m) const { return *outer_[m]; }
    const NumberedElements& elementsOf(uint32_t m) const { return elements_[m]; }

    static bool hasOpposite(const Triplet& area, const std::vector<Triplet>& areas);
    // Calls visit(corners) for those at each node.
    static void forNodes(const std::vector<SideCells::Corner>& corners, auto visit) {
        for (size_t first = 0, last = 0; first < corners.size(); first = last) {
            while (last < corners.size() && corners[last].place() == corners[first].place())
                ++last;
            visit(std::span(corners).subspan(first, last - first));
        }
    }

  private:
    std::vector<OuterFaces::Face> findClosedFaces(uint32_t m) const;
    void addFacesOfElement(uint32_t m, size_t first, size_t last, const JointFaces& contacts, const JointFaces& solids,
                           const PeriodicNodes& periodic);
    bool isRound(Face& face, const Face& next, float bend) const;
    void markBesideEdges();
    void addClosedFaces();

    const std::vector<Domain>& domains_;
    std::vector<const OuterFaces*> outer_;
    std::vector<NumberedElements> elements_;
    std::vector<std::vector<OuterFaces::Face>> closed_; // ascending
    std::vector<Face> faces_;                           // closed ones follow the open ones
    size_t count_ = 0;                                  // of the open ones
    std::vector<SideCells::SingleCells> singles_;
};

} // namespace yol
