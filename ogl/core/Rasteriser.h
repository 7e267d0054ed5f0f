#pragma once

#include "ogl/core/Vector.h"

#include <array>
#include <functional>
#include <memory>
#include <span>
#include <vector>

// Paints triangles into a picture in memory, on all cores: eight samples per pixel with a depth each, so that edges are
// smooth, and whatever is transparent sorted by depth.
//
// The picture is cut into tiles. Triangles are prepared in blocks, assigned to the tiles they touch, and painted tile
// by tile in the order in which they came: the picture is the same on any number of cores.
class Rasteriser {
  public:
    struct Corner {
        float x, y, z;  // pixels from the lower left corner, depth 0 near to 1 far
        float inverseW; // 1 without perspective
    };
    // What changes gradually between the corners of a triangle.
    struct Attributes {
        Rgba colour;
        float value = -1; // place in the colour table, 0 to 1; -1: the colour counts
        Vec3f normal;     // in model coordinates; only read while lit
        float s = 0, t = 0;
    };

    // What all triangles of one drawing have in common.
    struct Surface {
        bool perspective = false;
        bool transparent = false;
        // Opaque faces: of these the nearest is seen, however much room each leaves for the lines on it.
        bool leavesRoom = false;
        int part = 0; // of the model, see SurfaceStyle
        bool lit = false;
        float shine = 0;
        std::array<float, 9> normalMatrix{1, 0, 0, 0, 1, 0, 0, 0, 1}; // column after column, to eye coordinates
        Vec3f light{0, 0, 1};

        std::span<const Rgba> colourTable;

        struct Texture {
            std::span<const Rgba> pixels; // rows from the top, straight alpha
            int width = 0, height = 0;
            bool repeat = false;
            bool overlay = false; // laid over the colour instead of multiplied with it
            bool reflect = false; // found by the normal instead of s and t
        };
        Texture texture;
    };

    Rasteriser(int width, int height, bool antialias);
    ~Rasteriser();

    // What is seen where nothing is painted; a transparent colour gives a premultiplied picture. A backdrop has a
    // colour for each pixel, rows from the top.
    void Clear(Rgba colour);
    void Clear(std::vector<Rgba> backdrop);

    // How a face gets on with others. All lengths are depths.
    struct Side {
        float room;        // what isn't a face is seen so far behind it
        float slack;       // it may lie so far from the face of another part that ends at the same wall
        bool isTurnedAway; // from whoever looks at it: of such a wall, the other side is seen
    };

    // Receives the triangles that a drawing's items consist of.
    class Sink {
      public:
        // `corners` tells which of the item's attributes belong to which corner. Triangles outside the picture or the
        // depths are left out.
        void add(uint32_t item, const std::array<Corner, 3>&, std::array<uint8_t, 3> corners = {0, 1, 2},
                 const Side& = {});
        // A part of an item, with attributes of its own.
        void add(const std::array<Corner, 3>&, const std::array<Attributes, 3>&, const Side& = {});

      private:
        friend class Rasteriser;
        struct Block;
        explicit Sink(Block& block) : block_(block) {}
        Block& block_;
    };
    using Emit = std::function<void(uint32_t begin, uint32_t end, Sink&)>;
    using Fetch = std::function<void(uint32_t item, std::array<Attributes, 3>&)>;
    // `emit` is called for ranges of the items, `fetch` for the attributes of items that are seen; both on several
    // threads at once.
    void Paint(const Surface&, size_t count, const Emit& emit, const Fetch& fetch);
    // Hands on the triangles that lie within the picture instead of painting them, in their order.
    using Receive = std::function<void(const std::array<Corner, 3>&, const std::array<Attributes, 3>&)>;
    void Gather(size_t count, const Emit& emit, const Fetch& fetch, const Receive& receive);
    // The colour within a triangle; b and c are the shares of its second and third corner.
    static Rgba ColourAt(const Surface&, const std::array<Attributes, 3>&, float b, float c);
    // Whether something at this depth would be seen anywhere within a square of `reach` pixels around the place.
    bool IsSeen(int x, int y, int reach, float depth) const;
    // A single pixel, before whatever isn't transparent.
    void PaintPixel(int x, int y, float depth, Rgba colour);

    // The finished colours, rows from the top, `stride` pixels apart.
    void Resolve(Rgba* pixels, size_t stride) const;

  private:
    struct Tile;
    Tile& tileAt(size_t index);
    // Prepares the next items in blocks; answers how many blocks they fill.
    size_t emitBlocks(size_t done, size_t count, const Emit& emit);

    int width_, height_, tilesAcross_, tilesDown_;
    bool antialias_;
    Rgba background_{0, 0, 0, 255};
    std::vector<Rgba> backdrop_;
    std::vector<std::unique_ptr<Tile>> tiles_; // made when first painted on
    std::vector<std::unique_ptr<Sink::Block>> blocks_;
};
