/*
 * Paints triangles into an image of tiles with eight samples per pixel, on several threads.
 * Paint() has the caller emit triangles into blocks, sorts each block's triangles into the tiles
 * that they touch, and then paints tile by tile, so that no two threads write to the same tile.
 * Opaque colours go straight into the samples, while transparent ones are kept as lists of
 * fragments, because their order in depth is known only at the end. Resolve() blends these lists
 * over the samples and writes the averaged pixels. A tile is created when something first falls
 * into it; until then the background stands for it.
 */
#include "ogl/core/Rasteriser.h"

#include "ogl/core/Limited.h"
#include "yol/Utilities/parallelFor.h"

#include <bit>
#include <cstring>
#include <optional>

// The innermost loops are compiled twice, for the vector units of processors since 2013 and for all others; which one
// runs is found out when the program starts.
#if defined(__x86_64__) && !defined(__SANITIZE_ADDRESS__) && !defined(__clang__)
#define FOR_EACH_PROCESSOR __attribute__((target_clones("arch=haswell", "default")))
#else
#define FOR_EACH_PROCESSOR
#endif

namespace {

constexpr int tileSize = 32;
constexpr int tilePixels = tileSize * tileSize;
// As many as an F8 has elements, so that one vector operation handles a whole pixel. The masks of
// fragments use one bit for each.
constexpr int samples = 8;
// One round takes up to 32 * 4096 = 131072 items, which bounds the memory for triangles however
// long the drawing is.
constexpr size_t itemsPerBlock = 4096, blocksAtOnce = 32;
// More layers than this over one pixel on average are merged from behind.
constexpr size_t mostFragments = size_t{tilePixels} * 64;
// Merging starts at 64 layers per pixel on average and goes down to at most 12, so it does not
// have to run again soon.
constexpr size_t layersKept = 12;
// It cannot be taken for the depth of a face, as samples with a depth below 0 are rejected.
constexpr float isLine = -1; // or anything else that is no opaque face

using F8 [[gnu::vector_size(32)]] = float;
using I8 [[gnu::vector_size(32)]] = int32_t;
using F4 [[gnu::vector_size(16)]] = float;

// Where the samples lie within a pixel: no two in one row or column.
constexpr F8 sampleX = {0.5625f, 0.4375f, 0.8125f, 0.3125f, 0.1875f, 0.0625f, 0.6875f, 0.9375f};
constexpr F8 sampleY = {0.3125f, 0.6875f, 0.5625f, 0.1875f, 0.8125f, 0.4375f, 0.9375f, 0.0625f};
// Without antialiasing the eight samples coincide, so a pixel is covered wholly or not at all and
// the rest of the code needs no second path.
constexpr F8 centre = {0.5f, 0.5f, 0.5f, 0.5f, 0.5f, 0.5f, 0.5f, 0.5f};

// The bytes keep their order in memory, so the number depends on the machine and has to be read
// back with unpack().
inline uint32_t pack(Rgba c) {
    return std::bit_cast<uint32_t>(c);
}
inline Rgba unpack(uint32_t value) {
    return std::bit_cast<Rgba>(value);
}
inline F4 rgba(Rgba c) {
    return F4{static_cast<float>(c.r), static_cast<float>(c.g), static_cast<float>(c.b), static_cast<float>(c.a)};
}

// Something transparent over one pixel.
struct Fragment {
    float depth;
    Rgba colour;
    uint32_t mask; // of the samples that it covers
    // An index and not a pointer, because the vector of fragments moves when it grows.
    int32_t next;  // fragment of the same pixel, -1 for the last
};

// A triangle in window coordinates, as it waits in a block between being emitted and being
// painted.
struct Triangle {
    std::array<Rasteriser::Corner, 3> v;
    uint32_t item;                  // or the number of its own attributes in the block,
    bool hasAttributes;             // when it has some
    std::array<uint8_t, 3> corners; // whose attributes belong to v
    uint16_t x0, x1, y0, y1;        // tiles, both ends included
    Rasteriser::Side side;
};

Rgba blend(Rgba under, Rgba over) {
    const auto mix = [a = over.a](uint8_t u, uint8_t o) {
        // Adding 127 rounds to the nearest step: 100 under 200 with a = 128 gives (12700 + 25600 +
        // 127) / 255 = 150.
        return static_cast<uint8_t>((u * (255 - a) + o * a + 127) / 255);
    };
    return {mix(under.r, over.r), mix(under.g, over.g), mix(under.b, over.b), 255};
}

} // namespace

// The triangles of up to itemsPerBlock items. One thread fills and sorts a block; afterwards the
// threads that paint tiles merely read it.
struct Rasteriser::Sink::Block {
    int width, height, tilesAcross, tilesDown;
    std::vector<Triangle> triangles;
    std::vector<std::array<Attributes, 3>> attributes;
    // Triangle numbers, tile after tile.
    std::vector<uint32_t> starts, items;

    // Drops what cannot be seen and notes the range of tiles for the rest. A triangle that is
    // partly outside stays whole, as painting confines it to the image and to the depths from 0 to
    // 1.
    void add(const std::array<Corner, 3>& v, uint32_t item, bool hasAttributes, std::array<uint8_t, 3> corners,
             const Side& side) {
        const float left = std::min({v[0].x, v[1].x, v[2].x}), right = std::max({v[0].x, v[1].x, v[2].x});
        const float bottom = std::min({v[0].y, v[1].y, v[2].y}), top = std::max({v[0].y, v[1].y, v[2].y});
        const auto w = static_cast<float>(width), h = static_cast<float>(height);
        // std::min and std::max may pass over a NaN, so the tests below would not reliably stop
        // one.
        if (std::ranges::any_of(v, [](const Corner& c) { return std::isnan(c.x + c.y + c.z); }))
            return;
        // Written as a negation so that infinite sizes fail too. The limit on the size keeps the
        // later arithmetic in floats from becoming too coarse.
        if (!(right > 0 && left < w && top > 0 && bottom < h && right - left < 1e7f && top - bottom < 1e7f))
            return;
        if (!(std::min({v[0].z, v[1].z, v[2].z}) <= 1 && std::max({v[0].z, v[1].z, v[2].z}) >= 0))
            return;
        // With tiles of 32 pixels, 70 falls into tile 2. The right edge of an image 128 pixels
        // wide would give tile 4, which is limited to the last one, 3.
        const auto tile = [](float pixel, int count) {
            return static_cast<uint16_t>(std::clamp(static_cast<int>(pixel) / tileSize, 0, count - 1));
        };
        triangles.push_back({v, item, hasAttributes, corners, tile(std::max(left, 0.f), tilesAcross),
                             tile(std::min(right, w), tilesAcross), tile(std::max(bottom, 0.f), tilesDown),
                             tile(std::min(top, h), tilesDown), side});
    }

    // A counting sort. Afterwards the triangles of tile t are items[starts[t]] up to, but not
    // including, items[starts[t + 1]], in the order in which they were emitted. That order decides
    // between equal depths.
    void sortIntoTiles() {
        const auto tiles = static_cast<size_t>(tilesAcross) * static_cast<size_t>(tilesDown);
        starts.assign(tiles + 1, 0);
        const auto forEachTile = [&](const Triangle& t, const auto& visit) {
            for (int y = t.y0; y <= t.y1; ++y)
                for (int x = t.x0; x <= t.x1; ++x)
                    visit(static_cast<size_t>(y * tilesAcross + x));
        };
        for (const Triangle& t : triangles)
            forEachTile(t, [&](size_t tile) { ++starts[tile]; });
        // The sums first give the end of each tile's range. If triangle 0 touches tiles 0 and 1
        // and triangle 1 touches tile 1, the counts 1, 2, 0 become 1, 3, 3; filling downwards
        // leaves 0, 1, 3 and the items 0, 0, 1.
        uint32_t sum = 0;
        for (uint32_t& start : starts)
            start = sum += start;
        items.resize(sum);
        // Filled from each tile's end downwards, the last triangle first.
        for (size_t i = triangles.size(); i-- > 0;)
            forEachTile(triangles[i], [&](size_t tile) { items[--starts[tile]] = static_cast<uint32_t>(i); });
    }
};

// Keeps just the number of the item; its attributes are fetched when a pixel needs them, which for
// hidden triangles is not the case.
void Rasteriser::Sink::add(uint32_t item, const std::array<Corner, 3>& v, std::array<uint8_t, 3> corners,
                           const Side& side) {
    block_.add(v, item, false, corners, side);
}

void Rasteriser::Sink::add(const std::array<Corner, 3>& v, const std::array<Attributes, 3>& attributes,
                           const Side& side) {
    // The number is the index that the attributes get in the next line. If the triangle is
    // dropped, its entry stays behind unused and later numbers are still right.
    block_.add(v, static_cast<uint32_t>(block_.attributes.size()), true, {0, 1, 2}, side);
    block_.attributes.push_back(attributes);
}

// Everything painted in one square of the image. The arrays are aligned to 32 bytes because the
// eight samples of a pixel are read and written as one vector.
struct Rasteriser::Tile {
    alignas(32) float depth[tilePixels][samples];     // before which others are seen
    alignas(32) float faceDepth[tilePixels][samples]; // before which faces are seen; `isLine` where a line is
    alignas(32) uint32_t colour[tilePixels][samples];
    struct Wall {
        int part;
        float slack; // below 0 where it is turned away
    };
    // One for the whole pixel and not for each sample, so the face painted last stands for all
    // eight.
    Wall walls[tilePixels]; // the last face that was seen in each pixel
    std::vector<Fragment> fragments;
    // Stays empty until the tile gets its first fragment, so that opaque drawings do not pay for
    // it.
    std::vector<int32_t> first; // fragment of each pixel, -1 for none

    // Puts the fragment at the head of the pixel's list, which therefore runs from the newest to
    // the oldest.
    void add(size_t pixel, float z, Rgba c, uint32_t mask) {
        if (first.empty())
            first.assign(tilePixels, -1);
        // Has to come before first[pixel] is read, as merging numbers the fragments anew. Of 1024
        // * 64 = 65536 fragments, at most 1024 * 12 = 12288 remain.
        if (fragments.size() >= mostFragments)
            mergeFarthest();
        fragments.push_back({z, c, mask, first[pixel]});
        first[pixel] = static_cast<int32_t>(fragments.size()) - 1;
    }

    // The pixel's fragments, farthest first; of equal ones the last comes last.
    void sorted(size_t pixel, std::vector<Fragment>& layers) const {
        layers.clear();
        if (first.empty())
            return;
        for (int32_t i = first[pixel]; i >= 0; i = fragments[static_cast<size_t>(i)].next)
            layers.push_back(fragments[static_cast<size_t>(i)]);
        // The list begins with the newest fragment. Reversed, it is in the order of painting,
        // which the stable sort keeps among equal depths, so that the later one is blended on top.
        std::reverse(layers.begin(), layers.end());
        std::stable_sort(layers.begin(), layers.end(),
                         [](const Fragment& a, const Fragment& b) { return a.depth > b.depth; });
    }

    // Changes the samples for good, rounded to bytes, where the fragment lies before the opaque
    // depth.
    static void blendInto(uint32_t (&colours)[samples], const float (&depths)[samples], const Fragment& f) {
        for (int s = 0; s < samples; ++s)
            if ((f.mask >> s & 1) && f.depth < depths[s])
                colours[s] = pack(blend(unpack(colours[s]), f.colour));
    }

    // Many thin layers change the colour by less than a step each: none may be lost to rounding.
    Rgba mean(size_t pixel, const std::vector<Fragment>& layers) const {
        // Blends in floats for each sample and rounds once, at the end. The tile itself stays as
        // it is, so more can be painted after a Resolve().
        F4 sum{};
        for (int s = 0; s < samples; ++s) {
            F4 seen = rgba(unpack(colour[pixel][s]));
            for (const Fragment& f : layers)
                if ((f.mask >> s & 1) && f.depth < depth[pixel][s]) {
                    const F4 layer = rgba(f.colour);
                    // With 100 seen so far, a layer of 200 with alpha 51 adds 51 / 255 * (200 -
                    // 100) and gives 120. Alpha itself moves towards 255, as though the layer's
                    // own were full cover.
                    seen += layer[3] / 255 * (F4{layer[0], layer[1], layer[2], 255} - seen);
                }
            sum += seen;
        }
        const auto byte = [&](int i) { return static_cast<uint8_t>(sum[i] / samples + 0.5f); };
        return {byte(0), byte(1), byte(2), byte(3)};
    }

    // Hundreds of slices of a volume would fill the memory: the farthest layers become part of what lies behind them.
    void mergeFarthest() {
        std::vector<Fragment> kept, layers;
        for (size_t pixel = 0; pixel < tilePixels; ++pixel) {
            sorted(pixel, layers);
            // Of 15 layers, the 3 farthest are blended into the samples and the 12 nearest are
            // kept.
            const size_t merged = layers.size() > layersKept ? layers.size() - layersKept : 0;
            for (size_t i = 0; i < merged; ++i)
                blendInto(colour[pixel], depth[pixel], layers[i]);
            first[pixel] = -1;
            for (size_t i = merged; i < layers.size(); ++i) {
                // The kept layers come farthest first and each points to the one before it, so the
                // list starts with the nearest. sorted() reverses it again, and equal depths keep
                // their order through a merge.
                layers[i].next = first[pixel];
                kept.push_back(layers[i]);
                first[pixel] = static_cast<int32_t>(kept.size()) - 1;
            }
        }
        // Not before the loop has ended, since sorted() still reads the old fragments through the
        // old indices.
        fragments = std::move(kept);
    }
};

namespace {

using Surface = Rasteriser::Surface;
using Corner = Rasteriser::Corner;
using Attributes = Rasteriser::Attributes;

// Bilinear; the coordinates' origin is the picture's lower left corner.
F4 texel(const Surface::Texture& texture, float s, float t) {
    // Finds the two neighbouring pixels along one axis and returns the share of the higher one.
    const auto along = [&](float f, int size, int& low, int& high) {
        // Colours belong to the middle of the picture's pixels: with a size of 4, 0.5 becomes 1.5,
        // halfway between pixels 1 and 2.
        f = f * static_cast<float>(size) - 0.5f;
        // Converting NaN or a huge number to int is undefined, so both are brought into range
        // first.
        f = std::clamp(std::isfinite(f) ? f : 0, -1e8f, 1e8f);
        const float floor = std::floor(f);
        low = static_cast<int>(floor);
        high = low + 1;
        // A repeated picture of size 4 takes pixel 3 for -1; otherwise the edge pixel 0 is used.
        // The added size is needed because % keeps the sign.
        const auto fit = [&](int i) { return texture.repeat ? (i % size + size) % size : std::clamp(i, 0, size - 1); };
        low = fit(low), high = fit(high);
        return f - floor;
    };
    int x0, x1, y0, y1;
    // The rows are stored from the top, whereas t counts from the bottom.
    const float fx = along(s, texture.width, x0, x1), fy = along(1 - t, texture.height, y0, y1);
    const auto at = [&](int x, int y) {
        return rgba(
            texture.pixels[static_cast<size_t>(y) * static_cast<size_t>(texture.width) + static_cast<size_t>(x)]);
    };
    return (1 - fy) * ((1 - fx) * at(x0, y0) + fx * at(x1, y0)) + fy * ((1 - fx) * at(x0, y1) + fx * at(x1, y1));
}

// The colours of one triangle's pixels.
class Shader {
  public:
    // Copies the corners into vectors, with the normals already in eye space, so that the array of
    // attributes may be overwritten afterwards. The surface is held by reference and must outlive
    // the shader.
    Shader(const Surface& surface, const std::array<Attributes, 3>& v) : surface_(surface) {
        for (size_t i = 0; i < 3; ++i)
            colours_[i] = rgba(v[i].colour);
        // When nothing can vary across the triangle, at() returns the first corner's colour
        // without further work.
        uniform_ =
            v[0].colour == v[1].colour && v[1].colour == v[2].colour && !surface.lit && surface.texture.width == 0;
        packed_ = v[0].colour;
        for (size_t i = 0; i < 3; ++i)
            values_[i] = v[i].value;
        // A negative value at a single corner is enough to fall back to the plain colours.
        byValue_ = !surface.colourTable.empty() && v[0].value >= 0 && v[1].value >= 0 && v[2].value >= 0;
        uniform_ = uniform_ && !byValue_;
        if (surface.lit || surface.texture.reflect) {
            const auto& m = surface.normalMatrix;
            F4 sum{};
            for (size_t i = 0; i < 3; ++i) {
                const Vec3f n = v[i].normal;
                // The matrix is stored column by column, so each component of the normal scales
                // three consecutive entries.
                normals_[i] =
                    n.x * F4{m[0], m[1], m[2], 0} + n.y * F4{m[3], m[4], m[5], 0} + n.z * F4{m[6], m[7], m[8], 0};
                // The sum decides for the three together; turning them one by one could make
                // neighbouring corners point in opposite ways.
                sum += normals_[i];
            }
            // Both sides are lit: the normals of a face seen from behind are turned towards the eye.
            if (sum[2] < 0)
                for (F4& n : normals_)
                    n = -n;
        }
        for (size_t i = 0; i < 3; ++i)
            coordinates_[i] = F4{v[i].s, v[i].t, 0, 0};
    }

    // b and c are the shares of the second and third corner.
    Rgba at(float b, float c) const {
        if (uniform_)
            return packed_;
        const float a = 1 - b - c;
        F4 colour = a * colours_[0] + b * colours_[1] + c * colours_[2];
        if (byValue_) {
            const float value = a * values_[0] + b * values_[1] + c * values_[2];
            const auto last = static_cast<float>(surface_.colourTable.size() - 1);
            // Rounds to the nearest entry: with 256 entries, 0.5 gives 127.5 + 0.5 = 128. The
            // table replaces red, green and blue, while alpha stays that of the corners.
            const F4 entry = rgba(surface_.colourTable[static_cast<size_t>(limited(value * last + 0.5f, 0.f, last))]);
            colour = F4{entry[0], entry[1], entry[2], colour[3]};
        }
        F4 n{0, 0, 1, 0};
        if (surface_.lit || surface_.texture.reflect) {
            n = a * normals_[0] + b * normals_[1] + c * normals_[2];
            const float square = n[0] * n[0] + n[1] * n[1] + n[2] * n[2];
            // Opposite normals can cancel out between corners; such a point is then treated as
            // facing the eye instead of dividing by zero.
            n = square > 0 ? n / std::sqrt(square) : F4{0, 0, 1, 0};
        }
        // The picture comes before the light, which thus shades it too, while the shine added
        // afterwards keeps its white colour.
        if (surface_.texture.width > 0)
            colour = textured(colour, n, a * coordinates_[0] + b * coordinates_[1] + c * coordinates_[2]);
        if (surface_.lit) {
            const Vec3f l = surface_.light;
            const float diffuse = std::max(0.f, n[0] * l.x + n[1] * l.y + n[2] * l.z);
            float shine = 0;
            if (surface_.shine > 0 && diffuse > 0) {
                // The direction halfway between the light and the eye, which looks along z.
                const Vec3f h = normalised({l.x, l.y, l.z + 1});
                const float e = std::max(0.f, n[0] * h.x + n[1] * h.y + n[2] * h.z);
                const float e2 = e * e, e4 = e2 * e2, e8 = e4 * e4, e32 = e8 * e8 * e8 * e8;
                // The exponents add up to 4 + 3 * 32 = 100, a small highlight: at e = 0.99 about
                // 0.37 of the shine is left.
                shine = 255 * surface_.shine * e4 * e32 * e32 * e32;
            }
            // Runs from 0.45 for a face seen edge on and away from the light to 1.2 when it faces
            // both the eye and a light behind the viewer. What exceeds 255 is cut off below.
            const float k = 0.45f + 0.3f * std::max(0.f, n[2]) + 0.45f * diffuse;
            colour = colour * F4{k, k, k, 1} + F4{shine, shine, shine, 0};
        }
        // Limited before rounding: 255 + 0.5 still becomes 255 in the cast, where a larger number
        // would not fit a byte.
        const auto byte = [](float f) { return static_cast<uint8_t>(limited(f, 0.f, 255.f) + 0.5f); };
        return {byte(colour[0]), byte(colour[1]), byte(colour[2]), byte(colour[3])};
    }

  private:
    F4 textured(F4 colour, F4 n, F4 coordinates) const {
        float s = coordinates[0], t = coordinates[1];
        if (surface_.texture.reflect) {
            // Where the ray from the eye is thrown to, on a mirroring ball.
            const float rx = 2 * n[2] * n[0], ry = 2 * n[2] * n[1], rz = 2 * n[2] * n[2] - 1;
            // A normal straight at the eye gives the ray (0, 0, 1) and m = 4, hence the middle of
            // the picture. The lower bound avoids a division by zero where the normal is at right
            // angles to the view and rz is -1.
            const float m = 2 * std::sqrt(std::max(rx * rx + ry * ry + (rz + 1) * (rz + 1), 1e-12f));
            s = rx / m + 0.5f, t = ry / m + 0.5f;
        }
        // The negated test also sends NaN coordinates here.
        if (!surface_.texture.repeat && !(s >= 0 && s <= 1 && t >= 0 && t <= 1))
            return colour; // beside the picture
        const F4 picture = texel(surface_.texture, s, t);
        const float cover = picture[3] / 255;
        // An overlay covers the surface by its own alpha and leaves the surface's alpha alone;
        // other pictures are multiplied with the colour, alpha included.
        if (surface_.texture.overlay) {
            const F4 mixed = cover * picture + (1 - cover) * colour;
            return F4{mixed[0], mixed[1], mixed[2], colour[3]};
        }
        const F4 product = picture * colour / 255;
        return F4{product[0], product[1], product[2], product[3]};
    }

    const Surface& surface_;
    bool uniform_, byValue_;
    Rgba packed_;
    float values_[3];
    F4 colours_[3], normals_[3]{}, coordinates_[3];
};

// One side of a triangle. Both triangles at a side work out the same numbers, so that no sample between them is missed
// or painted twice.
struct Side {
    // The starting point and direction of the side, from its lower end to its upper one.
    float x, y, dx, dy;
    int32_t flip; // all bits set when the triangle lies on the other side

    void set(const Corner& a, const Corner& b, bool clockwise) {
        // Starts from the lower end, or the left one at equal heights, whichever way the triangle
        // runs. Its neighbour thus gets identical floats and differs just in flip.
        const bool swap = b.y < a.y || (b.y == a.y && b.x < a.x);
        const Corner &p = swap ? b : a, &q = swap ? a : b;
        x = p.x, y = p.y, dx = q.x - p.x, dy = q.y - p.y;
        // For a from (4, 9) to b (4, 1), counterclockwise, the ends are swapped and flip is -1. A
        // sample at x = 5 gives -8, fails the test and is turned to inside. One at x = 4 gives 0
        // and goes to the neighbour, whose flip is 0.
        flip = swap != clockwise ? -1 : 0;
    }
};

// The part of a row of pixels (y to y + 1) that the triangle may touch.
inline void rowExtent(const std::array<Corner, 3>& v, float y, float& left, float& right) {
    // If no side reaches the row, left stays beyond right and the caller's loop does not run.
    left = 1e9f, right = -1e9f;
    for (size_t i = 0; i < 3; ++i) {
        const Corner &a = v[i], &b = v[(i + 1) % 3];
        // The side is cut to the height of the row: from (0, 0) to (10, 5), the row at y = 2 sees
        // x from 4 to 6. A level side has no slope and gives both of its ends instead.
        const float low = std::max(std::min(a.y, b.y), y), high = std::min(std::max(a.y, b.y), y + 1);
        if (low > high)
            continue;
        const float slope = a.y != b.y ? (b.x - a.x) / (b.y - a.y) : 0;
        const float x0 = a.y != b.y ? a.x + (low - a.y) * slope : a.x,
                    x1 = a.y != b.y ? a.x + (high - a.y) * slope : b.x;
        left = std::min({left, x0, x1});
        right = std::max({right, x0, x1});
    }
}

[[gnu::always_inline]] inline bool isNone(const I8& mask) {
    uint64_t parts[4];
    // Copied because reading a vector through a pointer to another type would break the aliasing
    // rules.
    std::memcpy(parts, &mask, sizeof parts);
    return (parts[0] | parts[1] | parts[2] | parts[3]) == 0;
}

// How much farther than the one that is seen another face may lie and be seen instead, for it is the side of a common
// wall that belongs to the part before it. Below 0 where it has to be nearer.
template <class Wall>
[[gnu::always_inline]] inline float slackBefore(const Wall& seen, const Wall& other) {
    // Part 0 belongs to no wall. The sign bit is compared and not the number, so that a slack of 0
    // turned away, which is -0, still differs from +0.
    const bool areOfOneWall = seen.part != other.part && seen.part != 0 && other.part != 0 &&
                              std::signbit(seen.slack) != std::signbit(other.slack);
    // With a slack of 0.001 on both, a face towards the eye may lie 0.002 behind one that is
    // turned away and still replace it. In the reverse order the other must be 0.002 nearer, so
    // the result does not depend on which is painted first.
    return areOfOneWall ? other.slack - seen.slack : 0;
}

// Tests the samples of each pixel in reach against the three sides and the depth, and works out a
// colour when at least one passes. Colour is taken once per pixel and depth for each sample, so
// edges and intersections are smooth at the price of one shading.
template <class Tile>
[[gnu::always_inline]] inline void paintTriangle(Tile& tile, int originX, int originY, const Triangle& triangle,
                                                 const Surface& surface, const F8& offsetX, const F8& offsetY,
                                                 const auto& attributesOf) {
    const auto& v = triangle.v;
    // Relative to the first corner; the origin of the tile could lie far away.
    const float bx = v[1].x - v[0].x, by = v[1].y - v[0].y, cx = v[2].x - v[0].x, cy = v[2].y - v[0].y;
    // Twice the area, negative when the corners run clockwise. Triangles without area are left
    // out, as are NaNs, before the division by it.
    const float area = bx * cy - by * cx;
    if (!(std::abs(area) > 1e-12f))
        return;
    const float f = 1 / area;
    const float zb = v[1].z - v[0].z, zc = v[2].z - v[0].z;
    // How much the depth changes for one pixel to the right and one upwards.
    const float zx = (zb * cy - zc * by) * f, zy = (zc * bx - zb * cx) * f;
    const float zMin = std::min({v[0].z, v[1].z, v[2].z}), zMax = std::max({v[0].z, v[1].z, v[2].z});

    Side sides[3];
    for (size_t i = 0; i < 3; ++i)
        sides[i].set(v[i], v[(i + 1) % 3], area < 0);

    const auto lowest = [](float a, float b, float c) { return std::floor(std::min({a, b, c})); };
    const auto highest = [](float a, float b, float c) { return std::floor(std::max({a, b, c})); };
    // Limited before the cast so that far corners fit an int. Both limits lie just outside the
    // tile: with an origin of 64, a corner at 60 gives -1 and one at 200 gives 32, and the bounds
    // below then cut them to the tile.
    const auto in = [](float pixel, int origin) {
        return static_cast<int>(limited(pixel - static_cast<float>(origin), -1.f, tileSize + 0.f));
    };
    const int y0 = std::max(in(lowest(v[0].y, v[1].y, v[2].y), originY), 0);
    const int y1 = std::min(in(highest(v[0].y, v[1].y, v[2].y), originY), tileSize - 1);
    const int x0 = std::max(in(lowest(v[0].x, v[1].x, v[2].x), originX), 0);
    const int x1 = std::min(in(highest(v[0].x, v[1].x, v[2].x), originX), tileSize - 1);
    // The sign carries the direction of the face, which slackBefore() reads.
    const typename Tile::Wall wall{surface.part,
                                   triangle.side.isTurnedAway ? -triangle.side.slack : triangle.side.slack};
    std::optional<Shader> shader; // most triangles of a fine mesh fall between the samples

    for (int y = y0; y <= y1; ++y) {
        const auto row = static_cast<float>(originY + y);
        int from = x0, to = x1;
        // Long slanting triangles leave most of their bounding box empty; for up to four columns
        // the narrowing would cost more than it saves. The margin of 0.01 makes up for rounding,
        // as the exact test follows anyway.
        if (x1 - x0 > 3) {
            float left, right;
            rowExtent(v, row, left, right);
            from = std::max(from, in(std::floor(left - 0.01f), originX));
            to = std::min(to, in(std::floor(right + 0.01f), originX));
        }
        const F8 sy = row + offsetY;
        const F8 e0 = sides[0].dx * (sy - sides[0].y), e1 = sides[1].dx * (sy - sides[1].y),
                 e2 = sides[2].dx * (sy - sides[2].y);
        for (int x = from; x <= to; ++x) {
            const auto column = static_cast<float>(originX + x);
            const F8 sx = column + offsetX;
            // A comparison yields all bits set or none in each element, so the exclusive or with
            // flip turns the answer round.
            I8 inside = (I8)(e0 - sides[0].dy * (sx - sides[0].x) >= 0) ^ sides[0].flip;
            inside &= (I8)(e1 - sides[1].dy * (sx - sides[1].x) >= 0) ^ sides[1].flip;
            inside &= (I8)(e2 - sides[2].dy * (sx - sides[2].x) >= 0) ^ sides[2].flip;
            if (isNone(inside))
                continue;
            const auto pixel = static_cast<size_t>(y * tileSize + x);
            F8& depths = *reinterpret_cast<F8*>(tile.depth[pixel]);
            F8 z = v[0].z + zy * (sy - v[0].y) + zx * (sx - v[0].x);
            // At thin triangles the slope in depth is steep and its rounding errors large; the
            // depth must not leave the range of the corners.
            z = z < zMin ? F8{} + zMin : z;
            z = z > zMax ? F8{} + zMax : z;
            // A face stores its own depth here and in `depth` a value farther back by its room, so
            // that lines on it are seen. With z = 0.5 and room = 0.001, a line at 0.5005 passes
            // against 0.501, whereas another face at 0.5005 fails against 0.5.
            F8& faceDepths = *reinterpret_cast<F8*>(tile.faceDepth[pixel]);
            if (surface.leavesRoom)
                inside &= (I8)(z < (faceDepths == isLine ? depths - triangle.side.room
                                                         : faceDepths + slackBefore(tile.walls[pixel], wall))) &
                          (I8)(z >= 0);
            else
                inside &= (I8)(z < depths) & (I8)(z >= 0);
            if (isNone(inside))
                continue;

            // Shares of the corners at the pixel's centre, or at the nearest point of the triangle.
            const float px = column + 0.5f - v[0].x, py = row + 0.5f - v[0].y;
            // The centre can lie outside although a sample is inside. Negative shares become 0,
            // and a sum above 1 is scaled down: 0.9 and 0.3 become 0.75 and 0.25, so that
            // attributes are not extrapolated.
            float b = std::max((px * cy - py * cx) * f, 0.f), c = std::max((py * bx - px * by) * f, 0.f);
            if (b + c > 1) {
                const float sum = 1 / (b + c);
                b *= sum, c *= sum;
            }
            if (surface.perspective) {
                // Shares on the screen are not shares on the surface. Halfway between corners with
                // inverse w of 1 and 0.25, the second one's share is 0.125 / 0.625 = 0.2.
                const float wb = b * v[1].inverseW, wc = c * v[2].inverseW, w = wb + wc + (1 - b - c) * v[0].inverseW;
                if (w > 0)
                    b = wb / w, c = wc / w;
            }
            // Attributes are fetched here at the earliest, once per triangle and tile.
            if (!shader)
                shader.emplace(surface, attributesOf(triangle));
            const Rgba colour = shader->at(b, c);
            if (surface.transparent && colour.a < 255) {
                // Transparent pixels leave the depths untouched, so that what lies behind them can
                // still be painted later. One depth at the centre serves for the whole fragment.
                uint32_t mask = 0;
                for (int s = 0; s < samples; ++s)
                    mask |= inside[s] != 0 ? 1u << s : 0;
                const float depth = std::clamp(v[0].z + zx * px + zy * py, zMin, zMax);
                if (colour.a > 0)
                    tile.add(pixel, depth, colour, mask);
                continue;
            }
            I8& colours = *reinterpret_cast<I8*>(tile.colour[pixel]);
            const auto packed = static_cast<int32_t>(pack({colour.r, colour.g, colour.b, 255}));
            // Samples outside the mask keep their old colour.
            colours = (colours & ~inside) | (packed & inside);
            depths = inside ? z + triangle.side.room : depths;
            if (surface.leavesRoom)
                tile.walls[pixel] = wall;
            // A line overwrites the face's depth by the mark, and a face painted later is then
            // compared with `depth` instead.
            faceDepths = inside ? (surface.leavesRoom ? z : F8{} + isLine) : faceDepths;
        }
    }
}

} // namespace

// Paints the triangles of a block that touch the tile.
template <class Tile, class Block>
static FOR_EACH_PROCESSOR void paintTile(Tile& tile, int originX, int originY, const Block& block,
                                         const uint32_t* items, size_t count, const Surface& surface,
                                         const Rasteriser::Fetch& fetch, bool antialias) {
    const F8 offsetX = antialias ? sampleX : centre, offsetY = antialias ? sampleY : centre;
    std::array<Attributes, 3> fetched, attributes;
    // The returned reference points to arrays that the next call overwrites; the shader copies
    // from them at once.
    const auto attributesOf = [&](const Triangle& triangle) -> const std::array<Attributes, 3>& {
        if (triangle.hasAttributes)
            return block.attributes[triangle.item];
        fetch(triangle.item, fetched);
        for (size_t i = 0; i < 3; ++i)
            attributes[i] = fetched[triangle.corners[i]];
        return attributes;
    };
    for (size_t i = 0; i < count; ++i)
        paintTriangle(tile, originX, originY, block.triangles[items[i]], surface, offsetX, offsetY, attributesOf);
}

// The number of tiles is rounded up: a width of 100 needs (100 + 31) / 32 = 4. The tiles
// themselves are not created yet.
Rasteriser::Rasteriser(int width, int height, bool antialias)
    : width_(width), height_(height), tilesAcross_((width + tileSize - 1) / tileSize),
      tilesDown_((height + tileSize - 1) / tileSize), antialias_(antialias),
      tiles_(static_cast<size_t>(tilesAcross_) * static_cast<size_t>(tilesDown_)) {}

// Defined here because the pointers to tiles and blocks need the complete types to delete them.
Rasteriser::~Rasteriser() = default;

// Dropping the tiles is enough, since one that does not exist shows the background or the
// backdrop.
void Rasteriser::Clear(Rgba colour) {
    background_ = colour;
    backdrop_.clear();
    for (auto& tile : tiles_)
        tile.reset();
}

void Rasteriser::Clear(std::vector<Rgba> backdrop) {
    // Has to come first, as it empties the backdrop. The new one must hold width * height pixels,
    // top row first.
    Clear(background_);
    backdrop_ = std::move(backdrop);
}

// Creates the tile on first use without a lock. That works in Paint() because one task handles a
// given index.
Rasteriser::Tile& Rasteriser::tileAt(size_t index) {
    auto& tile = tiles_[index];
    if (!tile) {
        // The arrays come uninitialised, so everything that painting reads is filled in here; a
        // depth of 1 is the farthest.
        tile = std::make_unique_for_overwrite<Tile>();
        std::fill_n(&tile->depth[0][0], tilePixels * samples, 1.f);
        std::fill_n(&tile->faceDepth[0][0], tilePixels * samples, 1.f);
        std::fill_n(tile->walls, tilePixels, Tile::Wall{});
        const int left = static_cast<int>(index) % tilesAcross_ * tileSize,
                  bottom = static_cast<int>(index) / tilesAcross_ * tileSize;
        for (int pixel = 0; pixel < tilePixels; ++pixel) {
            // Tiles at the right and upper edges may reach beyond the image; their surplus pixels
            // repeat the last ones so that the backdrop is not read past its end.
            const int x = std::min(left + pixel % tileSize, width_ - 1),
                      y = std::min(bottom + pixel / tileSize, height_ - 1);
            const Rgba c = backdrop_.empty()
                               ? background_
                               : backdrop_[static_cast<size_t>(height_ - 1 - y) * static_cast<size_t>(width_) +
                                           static_cast<size_t>(x)];
            std::fill_n(tile->colour[pixel], samples, pack(c));
        }
    }
    return *tile;
}

// Emits one round of items from `done` on and returns how many blocks it filled. For 200000 items,
// the first round takes 131072 in 32 blocks and the second 68928 in 17.
size_t Rasteriser::emitBlocks(size_t done, size_t count, const Emit& emit) {
    const size_t now = std::min(count - done, blocksAtOnce * itemsPerBlock);
    const size_t blocks = (now + itemsPerBlock - 1) / itemsPerBlock;
    // Blocks stay for later rounds and calls, so that their vectors keep the memory they have
    // grown to.
    while (blocks_.size() < blocks) {
        blocks_.push_back(
            std::make_unique<Sink::Block>(Sink::Block{width_, height_, tilesAcross_, tilesDown_, {}, {}, {}, {}}));
        blocks_.back()->triangles.reserve(std::min(2 * itemsPerBlock, 2 * count));
    }
    yol::parallelFor(now, itemsPerBlock, [&](size_t begin, size_t end) {
        // Relies on ranges that begin at multiples of itemsPerBlock: two sharing a block would
        // overwrite each other. The caller's emit runs on several threads at once, each with its
        // own sink.
        Sink::Block& block = *blocks_[begin / itemsPerBlock];
        block.triangles.clear();
        block.attributes.clear();
        Sink sink(block);
        emit(static_cast<uint32_t>(done + begin), static_cast<uint32_t>(done + end), sink);
        block.sortIntoTiles();
    });
    return blocks;
}

// Hands the emitted triangles with their attributes to the caller instead of painting them, one at
// a time and in order. The attributes passed on may be overwritten by the next triangle, so
// receive has to copy what it wants to keep.
void Rasteriser::Gather(size_t count, const Emit& emit, const Fetch& fetch, const Receive& receive) {
    std::array<Attributes, 3> fetched, attributes;
    for (size_t done = 0; done < count; done += blocksAtOnce * itemsPerBlock) {
        const size_t blocks = emitBlocks(done, count, emit);
        for (size_t b = 0; b < blocks; ++b)
            for (const Triangle& triangle : blocks_[b]->triangles) {
                if (triangle.hasAttributes) {
                    receive(triangle.v, blocks_[b]->attributes[triangle.item]);
                    continue;
                }
                fetch(triangle.item, fetched);
                for (size_t i = 0; i < 3; ++i)
                    attributes[i] = fetched[triangle.corners[i]];
                receive(triangle.v, attributes);
            }
    }
}

// Gives the colour that painting would give. The shares are taken as they are, so under
// perspective they must already be corrected.
Rgba Rasteriser::ColourAt(const Surface& surface, const std::array<Attributes, 3>& attributes, float b, float c) {
    return Shader(surface, attributes).at(b, c);
}

void Rasteriser::Paint(const Surface& surface, size_t count, const Emit& emit, const Fetch& fetch) {
    for (size_t done = 0; done < count; done += blocksAtOnce * itemsPerBlock) {
        const size_t blocks = emitBlocks(done, count, emit);
        // Each tile goes through the blocks in order, which keeps the order of painting although
        // tiles run side by side. The caller's fetch may be called from several threads, and
        // repeatedly for an item that touches several tiles.
        yol::parallelFor(tiles_.size(), 2, [&](size_t begin, size_t end) {
            for (size_t i = begin; i < end; ++i)
                for (size_t b = 0; b < blocks; ++b) {
                    const Sink::Block& block = *blocks_[b];
                    // Tiles that nothing touches are not created.
                    if (const size_t n = block.starts[i + 1] - block.starts[i]; n > 0)
                        paintTile(tileAt(i), static_cast<int>(i) % tilesAcross_ * tileSize,
                                  static_cast<int>(i) / tilesAcross_ * tileSize, block,
                                  block.items.data() + block.starts[i], n, surface, fetch, antialias_);
                }
        });
    }
}

// True when somewhere in the square around the pixel an opaque sample is not nearer than `depth`,
// or nothing has been painted there. Transparent fragments do not count, and a square wholly
// outside the image gives false.
bool Rasteriser::IsSeen(int x, int y, int reach, float depth) const {
    for (int v = std::max(y - reach, 0); v <= std::min(y + reach, height_ - 1); ++v)
        for (int u = std::max(x - reach, 0); u <= std::min(x + reach, width_ - 1); ++u) {
            const Tile* tile = tiles_[static_cast<size_t>(v / tileSize * tilesAcross_ + u / tileSize)].get();
            const auto isBehind = [depth](float z) { return z >= depth; };
            if (!tile ||
                std::ranges::any_of(tile->depth[static_cast<size_t>(v % tileSize * tileSize + u % tileSize)], isBehind))
                return true;
        }
    return false;
}

void Rasteriser::PaintPixel(int x, int y, float depth, Rgba colour) {
    if (x < 0 || y < 0 || x >= width_ || y >= height_ || colour.a == 0)
        return;
    Tile& tile = tileAt(static_cast<size_t>(y / tileSize * tilesAcross_ + x / tileSize));
    const auto pixel = static_cast<size_t>(y % tileSize * tileSize + x % tileSize);
    // Moved, if need be, to the next float before the nearest of the eight samples, so that what
    // is painted there so far does not hide part of the pixel. The mask 255 covers all samples.
    tile.add(pixel, std::min(depth, std::nextafter(std::ranges::min(tile.depth[pixel]), -1.f)), colour,
             (1u << samples) - 1);
}

// Writes the image with the top row first, while tiles count from the bottom; stride is in pixels,
// not bytes. The tiles are not changed.
void Rasteriser::Resolve(Rgba* pixels, size_t stride) const {
    yol::parallelFor(tiles_.size(), 4, [&](size_t begin, size_t end) {
        std::vector<Fragment> layers;
        for (size_t i = begin; i < end; ++i) {
            const Tile* tile = tiles_[i].get();
            const int left = static_cast<int>(i) % tilesAcross_ * tileSize,
                      bottom = static_cast<int>(i) / tilesAcross_ * tileSize;
            // Leaves out the parts of the last tiles that reach beyond the image.
            for (int y = 0; y < std::min(tileSize, height_ - bottom); ++y) {
                // In an image 100 pixels high, the lowest row of the second row of tiles is 100 -
                // 1 - 32 = 67.
                const auto row = static_cast<size_t>(height_ - 1 - bottom - y);
                for (int x = 0; x < std::min(tileSize, width_ - left); ++x) {
                    const auto column = static_cast<size_t>(left + x);
                    Rgba& out = pixels[row * stride + column];
                    if (!tile) {
                        out = backdrop_.empty() ? background_ : backdrop_[row * static_cast<size_t>(width_) + column];
                        continue;
                    }
                    const auto pixel = static_cast<size_t>(y * tileSize + x);
                    tile->sorted(pixel, layers);
                    out = tile->mean(pixel, layers);
                }
            }
        }
    });
}
