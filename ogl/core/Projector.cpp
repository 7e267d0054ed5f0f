/*
 * Takes model points through the matrices to window coordinates and finds out which of them lie
 * before the near plane or behind a clip plane. The constructor gathers the matrices, planes and
 * window offsets of one drawing. project() then fills points and outside for a whole array, and
 * clipped() works a triangle or line out afresh from its model corners when part of it has to go.
 * Both use the same combined matrix and window formula, so cut and uncut pieces fit together.
 */
#include "ogl/core/Projector.h"

#include "yol/Utilities/parallelFor.h"

namespace {

// A point before the division by w, with what is interpolated between the corners.
struct ClipVertex {
    std::array<double, 4> position;
    std::array<double, 3> eye;
    Rasteriser::Attributes attributes;
};

ClipVertex between(const ClipVertex& a, const ClipVertex& b, double f) {
    ClipVertex v = a;
    // The cast truncates for bytes: going from 10 to 20 with f = 0.25 gives 12.5, which is stored
    // as 12.
    const auto mix = [f](auto& x, auto y) { x = static_cast<std::remove_reference_t<decltype(x)>>(x + f * (y - x)); };
    for (size_t i = 0; i < 4; ++i)
        mix(v.position[i], b.position[i]);
    for (size_t i = 0; i < 3; ++i)
        mix(v.eye[i], b.eye[i]);
    auto& c = v.attributes;
    const auto& d = b.attributes;
    mix(c.colour.r, d.colour.r), mix(c.colour.g, d.colour.g), mix(c.colour.b, d.colour.b), mix(c.colour.a, d.colour.a);
    mix(c.normal.x, d.normal.x), mix(c.normal.y, d.normal.y), mix(c.normal.z, d.normal.z);
    mix(c.s, d.s), mix(c.t, d.t);
    // A negative value says that a corner has none; mixing it with a real one would give a number
    // without meaning.
    if (c.value >= 0 && d.value >= 0)
        mix(c.value, d.value);
    else
        c.value = -1;
    return v;
}

// What remains of a polygon (or, with two corners, of a line) on the positive side.
void cut(std::vector<ClipVertex>& polygon, const auto& side) {
    std::vector<ClipVertex> kept;
    const size_t n = polygon.size();
    // A line has a single side to walk along, while a polygon also has the one from its last
    // corner back to the first. The second corner of a line is therefore kept separately below.
    for (size_t i = 0; i < (n == 2 ? 1 : n); ++i) {
        const ClipVertex &a = polygon[i], &b = polygon[(i + 1) % n];
        const double da = side(a), db = side(b);
        if (da >= 0)
            kept.push_back(a);
        // The new corner lies where the distance falls to zero: with da = 3 and db = -1, f is 3 /
        // 4. Distances that are not finite give no usable f.
        if ((da < 0) != (db < 0) && std::isfinite(da - db))
            kept.push_back(between(a, b, da / (da - db)));
        if (n == 2 && db >= 0)
            kept.push_back(b);
    }
    polygon = std::move(kept);
}

} // namespace

// Members are initialised in the order of their declaration, so the two matrices must stay
// declared before all_, and the half sizes before the centres.
Projector::Projector(const Graphics& g, const Graphics::PixelRect& pass, std::array<float, 2> slack)
    : modelView_(g.matrices.GetMatrix(MatrixStack::modelView)),
      projection_(g.matrices.GetMatrix(MatrixStack::projection)), all_(projection_ * modelView_),
      planes_(g.clipPlanes()), slack_(slack), halfWidth_(g.viewport().width * 0.5),
      halfHeight_(g.viewport().height * 0.5), centreX_(g.viewport().x - pass.x + halfWidth_),
      centreY_(g.viewport().y - pass.y + halfHeight_) {
    // Entry 11 is what z in eye space adds to w; where it is zero, w does not change with depth.
    isPerspective_ = projection_.m[11] != 0;
    // Clip planes as the model's points see them.
    for (size_t i = 0; i < planes_.size(); ++i)
        if (planes_[i])
            for (size_t column = 0; column < 4; ++column) {
                // Plane times matrix gives a model point the same distance that the plane gives
                // the point in eye space, which spares project() a second transformation.
                modelPlanes_[i][column] = 0;
                for (size_t row = 0; row < 4; ++row)
                    modelPlanes_[i][column] += (*planes_[i])[row] * modelView_.m[4 * column + row];
            }
}

void Projector::project(std::span<const Vec3f> positions) {
    points.resize(positions.size());
    outside.resize(positions.size());
    yol::parallelFor(positions.size(), 16384, [&](size_t begin, size_t end) {
        const auto& m = all_.m;
        for (size_t i = begin; i < end; ++i) {
            const double x = positions[i].x, y = positions[i].y, z = positions[i].z;
            const double w = m[3] * x + m[7] * y + m[11] * z + m[15], d = 1 / w;
            const double cz = m[2] * x + m[6] * y + m[10] * z + m[14];
            points[i] = {static_cast<float>((m[0] * x + m[4] * y + m[8] * z + m[12]) * d * halfWidth_ + centreX_),
                         static_cast<float>((m[1] * x + m[5] * y + m[9] * z + m[13]) * d * halfHeight_ + centreY_),
                         static_cast<float>((cz * d + 1) * 0.5), static_cast<float>(d)};
            // The negated comparison also marks points with NaN coordinates as outside.
            outside[i] = !(cz + w >= 0);
            // Beyond the slack, 10 sets the plane's bits 2 and 8 together; shifted by one for the
            // second plane they become 4 and 16.
            for (size_t k = 0; k < planes_.size(); ++k)
                if (const auto& p = modelPlanes_[k]; planes_[k])
                    if (const double side = p[0] * x + p[1] * y + p[2] * z + p[3]; !(side >= 0))
                        outside[i] |= static_cast<uint8_t>((side >= -slack_[k] * w ? 2 : 10) << k);
        }
    });
}

Projector::Part Projector::clipped(std::span<const Vec3f> positions,
                                   std::span<const Rasteriser::Attributes> attributes) const {
    std::vector<ClipVertex> polygon;
    for (size_t i = 0; i < positions.size(); ++i) {
        const std::array<double, 4> p{positions[i].x, positions[i].y, positions[i].z, 1};
        const auto eye = modelView_.transform(p);
        polygon.push_back({all_.transform(p), {eye[0], eye[1], eye[2]}, attributes[i]});
    }
    const auto sideOf = [&](size_t k, const ClipVertex& v) {
        const auto& plane = *planes_[k];
        return plane[0] * v.eye[0] + plane[1] * v.eye[1] + plane[2] * v.eye[2] + plane[3];
    };
    // Decided on the uncut corners: a plane that they pass by no more than the slack is left
    // alone. Once a corner lies farther behind, the cut runs along the plane itself and not along
    // the slack.
    std::array<bool, 2> cuts{};
    for (size_t k = 0; k < cuts.size(); ++k)
        cuts[k] = planes_[k] && !std::ranges::all_of(polygon, [&](const ClipVertex& v) {
                      return sideOf(k, v) >= -slack_[k] * v.position[3];
                  });
    // The near plane comes first, before anything is divided by w. The small amount taken off puts
    // a corner exactly on the plane outside.
    cut(polygon, [](const ClipVertex& v) { return v.position[2] + v.position[3] - 1e-9; });
    for (size_t k = 0; k < cuts.size(); ++k)
        if (cuts[k] && polygon.size() > 1)
            cut(polygon, [&](const ClipVertex& v) { return sideOf(k, v); });
    // A triangle may come out with up to six corners, since each of the three cuts can add one.
    Part part;
    for (const ClipVertex& v : polygon) {
        const double d = 1 / v.position[3];
        part.corners.push_back({static_cast<float>(v.position[0] * d * halfWidth_ + centreX_),
                                static_cast<float>(v.position[1] * d * halfHeight_ + centreY_),
                                static_cast<float>((v.position[2] * d + 1) * 0.5), static_cast<float>(d)});
        part.attributes.push_back(v.attributes);
    }
    return part;
}
