#pragma once

#include "Corvane/src/store/DomainGeometry.h"

#include <map>

namespace yol {

class SharedNodes;

// The mesh of a body that the file has in several pieces, as if it were in one: nodes in their joints are one, and the
// faces there are none of its sides.
class WholeBody {
  public:
    struct Boundaries { // to which a face set belongs; those of the same ones are one in the whole
        std::string paths{};
        bool areNamed = false; // by the file
    };
    using BoundariesOfFaceSets = std::map<std::pair<std::string, int>, Boundaries>; // by domain and number
    // `numbers`: of the pieces among all meshes, of which `shared` tells where they go on.
    WholeBody(const std::vector<const DomainGeometry*>& meshes, const std::vector<uint32_t>& numbers,
              const SharedNodes& shared, const BoundariesOfFaceSets& boundaries);

    struct Elements { // one set of a piece, which lies in one of the whole in one go
        int setNumber;
        size_t first, count;   // among all of the piece
        size_t set, begin;     // of the whole, and where they lie there
        size_t firstOfAll = 0; // the same among all of the whole
    };
    struct Piece {
        const DomainGeometry* mesh;
        std::string domain;
        std::vector<int> nodes; // their numbers in the whole
        std::vector<Elements> elements{};
        std::vector<int> faceSets{}; // in the whole, from 1

        uint32_t findInWhole(uint32_t element) const; // counted through all sets
    };
    const std::vector<Piece>& getPieces() const { return pieces_; }
    const std::string& getDomain() const { return pieces_[0].domain; } // the first one stands for the whole
    const std::vector<size_t>& getSizes() const { return sizes_; }     // of its element sets
    const DomainGeometry& getMesh() const { return *mesh_; }
    // Whether the file names faces between two pieces: then something may stand there, such as a fan.
    bool hasNamedJoint() const { return hasNamedJoint_; }

    // Of the values on nodes, on outer faces and in elements of the whole, those of a piece.
    template <class List>
    List takeAtNodes(const Piece& piece, const List& ofWhole) const {
        List own(piece.nodes.size());
        for (size_t i = 0; i < own.size(); ++i)
            own[i] = ofWhole[size_t(piece.nodes[i])];
        return own;
    }
    template <class List>
    List takeInElements(const Piece& piece, const List& ofWhole) const {
        List own(ofWhole.empty() ? 0 : piece.elements.back().first + piece.elements.back().count);
        for (const Elements& set : piece.elements)
            for (size_t i = 0; i < set.count && !own.empty(); ++i)
                own[set.first + i] = ofWhole[set.firstOfAll + i];
        return own;
    }
    // `inJoints`: what the faces there get, or else nothing.
    template <class List>
    List takeOnFaces(const Piece& piece, const List& ofWhole, List inJoints) const {
        const std::vector<size_t> faces = ofWhole.empty() ? std::vector<size_t>() : findOuterFaces(piece);
        for (size_t i = 0; i < faces.size(); ++i)
            if (faces[i] < ofWhole.size())
                inJoints[i] = ofWhole[faces[i]];
        return faces.empty() ? List() : inJoints;
    }

  private:
    friend class WholeBodies;
    void numberNodes(const std::vector<uint32_t>& numbers, const SharedNodes& shared);
    void joinElements();
    void joinFaceSets(const BoundariesOfFaceSets& boundaries);
    std::vector<size_t> findOuterFaces(const Piece& piece) const; // in the whole; beyond its last in joints

    std::vector<Piece> pieces_;
    std::vector<size_t> sizes_;
    bool hasNamedJoint_ = false;
    GeometryAutoPtr stored_; // the store has it while the whole is shown
    DomainGeometry* mesh_;
};

} // namespace yol
