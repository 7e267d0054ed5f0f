#pragma once

#include "Corvane/src/variables/SheetSides.h"
#include "yol/Geometry/Interpolant.h"

#include <memory>

namespace yol {

// How points take values from a surface that they lie on or near: the nodes of a structure from a flow boundary.
struct SurfaceMapping {
    // As the user's preferences have them. Without the layer a node belongs to a face that is no further away than it
    // is large; one that is still near the boundary takes the nearest vertex. With it only nodes within the layer
    // count.
    struct Options {
        bool usesLayer;
        float layerTolerance; // percent of the boundary's extent; of the face's size when negative

        static Options fromPreferences();
    };

    // The nearest face of several parts to a point, as far as the options reach. Good for many threads.
    class Search {
      public:
        struct Match {
            int part = -1; // its position in the list; -1: the point is too far away
            bool isOnFace = false;
            bool isOtherSide = false; // of a thin part or a corner: the side that is nearer looks another way
            Shape face;
            Triplet place; // the nearest one on it
            HybridInterpolantData corners;
        };
        // `model`: what points with directions will belong to. It tells which way they look. Where it lies on a wall
        // between a fluid and metal, and both are among the parts, the fluid's side counts. `metal`: what else it may
        // lie on, where it finds nothing.
        Search(const std::vector<Geometry*>& parts, const Options& options, const Geometry* model = nullptr,
               const std::vector<Geometry*>& metal = {});
        // Of the two sides of a thin part, and of the walls of a corner, the one that the direction points away from is
        // meant; it leads from there into the flow. The back of a solid, whose front lies on the boundary, finds
        // nothing.
        void find(const Triplet& point, Match& match, std::vector<float>& scratch, const Triplet& outwards = {}) const;

      private:
        void compareWithModel(const std::vector<Geometry*>& metal);
        void findSides(const std::vector<Geometry*>& metal);
        bool getNormal(const Match& match, Triplet& normal) const;
        bool getNormal(size_t part, const Shape& face, Triplet& normal) const;
        Shape findAgainst(size_t part, const Triplet& outwards, double distance, const Triplet& point, Triplet& place,
                          std::vector<float>& weights) const;
        bool isOfOther(const Triplet& place, double distance, const Triplet& outwards = {}) const;
        bool isBehindFlow(size_t part, const Shape& face, const Triplet& place) const;
        double findNearest(const Triplet& point, Match& match, std::vector<float>& scratch,
                           bool onlyFlow = false) const;
        bool areNeighbours(const Triplet& point, const Triplet& place) const;
        bool goesOnTo(const Triplet& point, const Triplet& place, float straight) const;
        bool findInCorner(const Triplet& point, const Triplet& outwards, const Triplet& ofModel, double nearest,
                          Match& match, std::vector<float>& scratch) const;
        bool findFacing(const Triplet& point, const Triplet& outwards, double nearest, Match& match,
                        std::vector<float>& scratch, const SheetSides::Found& own = {}) const;

        const std::vector<Geometry*>& parts_;
        std::vector<char> areMetal_; // the parts, where there is a model
        const Options options_;
        double extent_;
        const Geometry* const model_;
        double usualDistance_ = 0;                // of the model
        bool isTurned_ = false;                   // its directions lead away from the flow
        std::unique_ptr<const SheetSides> sides_; // of the model
        bool hasMetalBeside_ = false;
    };

    // Each node goes to the nearest face of all parts. `model`: what the nodes belong to, if its elements have sides.
    SurfaceMapping(const TripletYOLVector& nodes, const std::vector<Geometry*>& parts, const Options& options,
                   const Geometry* model = nullptr);

    // Its nodes are vertices of the parts, which it names by their domains.
    HybridInterpolant interpolant;
    int successPercentage = 0; // nodes that found a face
};

} // namespace yol
