/*
 * Turns faces, lines, points and sprites into triangles or pixels for a Rasteriser and assembles
 * the finished picture in a QImage. DrawScene lets the viewer draw the scene once for each band,
 * from the bottom up. BeginPass cuts the viewport to the band and makes a rasteriser, the Draw
 * methods feed it, finishScene resolves it into pane_, overlays may be painted over that, and
 * EndPass copies it into image_. Viewports and bands count rows from the bottom, QImage from the
 * top, so transfers flip them. What was decided about sprites outlasts a band, since a sprite may
 * reach into several.
 */
#include "ogl/core/GraphicsZeltRaster.h"

#include "ogl/core/FaceParts.h"
#include "ogl/core/jeqViewer.h"
#include "ogl/core/Projector.h"
#include "ogl/core/Sprite.h"
#include "yol/Utilities/parallelFor.h"

#include <numbers>
#include <optional>
#include <QPainter>

namespace {

// The texture only refers to the pixels of `converted`, so the caller must keep that image alive
// and unchanged for as long as the texture is used. Without a picture the texture stays empty.
Rasteriser::Surface::Texture textureOf(const SurfaceStyle& style, QImage& converted) {
    Rasteriser::Surface::Texture texture;
    if (!style.texture || style.texture->isNull())
        return texture;
    // Four bytes per pixel leave no padding at the ends of rows, so the whole image can be handed
    // on as one run of width * height pixels.
    converted = style.texture->convertToFormat(QImage::Format_RGBA8888);
    texture.pixels = {reinterpret_cast<const Rgba*>(converted.constBits()),
                      static_cast<size_t>(converted.width()) * static_cast<size_t>(converted.height())};
    texture.width = converted.width();
    texture.height = converted.height();
    texture.repeat = style.textureRepeats;
    texture.overlay = style.textureOverlay;
    texture.reflect = style.textureReflects;
    return texture;
}

// Which sides of faces are seen, and how far back they lie.
class FaceSides {
  public:
    FaceSides(const FaceMesh& mesh, const SurfaceStyle& style, bool isFrontPositive, const Graphics& graphics,
              bool areStepsEven)
        : culling_(style.culling), isFrontPositive_(isFrontPositive), areStepsEven_(areStepsEven),
          pixelDepth_(graphics.PixelDepth()), room_(graphics.LineRoom(style)),
          slack_(graphics.StepFromOtherParts(mesh)), front_(graphics.StepInPlace(mesh, style, false)),
          back_(graphics.StepInPlace(mesh, style, true)), isFrontAway_(Graphics::IsTurnedAway(style, false)) {}

    // Puts a triangle back from others in its place; none when it isn't seen.
    std::optional<Rasteriser::Side> place(std::array<Rasteriser::Corner, 3>& v) const {
        // Twice the signed area: corners (0,0), (2,0), (0,2) give 4, and the reverse order gives
        // -4. The sign tells which side is seen, and a mirroring view swaps its meaning through
        // isFrontPositive_.
        const float bx = v[1].x - v[0].x, by = v[1].y - v[0].y, cx = v[2].x - v[0].x, cy = v[2].y - v[0].y;
        const float area = bx * cy - by * cx;
        const bool isFront = (area > 0) == isFrontPositive_;
        // Triangles without area are dropped whatever the culling is; that also protects the
        // division by the area below.
        if (area == 0 || (culling_ != SurfaceStyle::noCulling && (culling_ == SurfaceStyle::backFaces) != isFront))
            return std::nullopt;
        const float bz = v[1].z - v[0].z, cz = v[2].z - v[0].z;
        const float zx = bz * cy - cz * by, zy = cz * bx - bz * cx;
        // The slope is the change of depth per pixel in the steepest direction. With depths 0, 1,
        // 0 at (0,0), (2,0), (0,2), zx is 2, zy is 0 and the area 4, so it is 0.5. The limit keeps
        // faces seen nearly edge-on from stepping back without bounds. Even steps ignore the
        // slope, since neighbours of different slope would otherwise lose their common corners.
        const float slope =
            areStepsEven_ ? pixelDepth_
                          : std::min(std::sqrt(zx * zx + zy * zy) / std::abs(area), Graphics::steepest * pixelDepth_);
        const auto depthOf = [&](const Graphics::StepBack& step) {
            return step.slopes * slope + step.pixels * pixelDepth_;
        };
        // All three corners move by the same depth, so the slope computed above still holds
        // afterwards.
        stepBack(v, depthOf(isFront ? front_ : back_));
        // Front and back are opposites here: a side is turned away exactly when it is the front
        // and fronts are away, or neither is true.
        return Rasteriser::Side{depthOf(room_), depthOf(slack_), isFront == isFrontAway_};
    }

    static void stepBack(std::array<Rasteriser::Corner, 3>& v, float depth) {
        for (Rasteriser::Corner& corner : v)
            corner.z += depth;
    }

  private:
    const int culling_;
    const bool isFrontPositive_, areStepsEven_;
    const float pixelDepth_;
    const Graphics::StepBack room_, slack_, front_, back_;
    const bool isFrontAway_;
};

} // namespace

// The band starts as the full height, so a frame that is drawn without DrawScene gets the whole
// picture at once.
GraphicsZeltRaster::GraphicsZeltRaster(const GraphicsSettings& settings, bool antialias)
    : Graphics(settings), antialias_(antialias), bandTop_(settings.height) {}

GraphicsZeltRaster::~GraphicsZeltRaster() = default;

bool GraphicsZeltRaster::DrawScene(jeqViewer& viewer, int pixelsAtOnce) {
    // A width of 4000 gives 6,000,000 / 4000 = 1500 rows per band, so a height of 4000 takes three
    // bands, the last with 1000 rows. Very wide pictures still get 16 rows at a time.
    const int rows = std::max(pixelsAtOnce / std::max(settings.width, 1), 16);
    for (bandBottom_ = 0; bandBottom_ < settings.height; bandBottom_ += rows) {
        bandTop_ = std::min(bandBottom_ + rows, settings.height);
        if (!viewer.DrawWith(*this))
            return false;
    }
    return !image_.isNull();
}

bool GraphicsZeltRaster::BeginFrame() {
    // Sprites are numbered anew in each band. The viewer has to draw them in the same order every
    // time, because spritesSeen_ is looked up by this number.
    spriteCount_ = 0;
    if (!image_.isNull())
        return true; // the next band
    image_ = QImage(settings.width, settings.height, QImage::Format_RGBX8888);
    if (image_.isNull())
        return false;
    // A new QImage has undefined contents, and viewports needn't cover all of it.
    image_.fill(Qt::black);
    return true;
}

bool GraphicsZeltRaster::BeginPass(bool) {
    // The pass is the overlap of viewport and band. A viewport from row 100 with height 800 ends
    // at 900; in the band from 0 to 500 its pass starts at 100 with height 400, and rowsAbove_ is
    // 900 - 500 = 400.
    const int top = viewport().y + viewport().height;
    pass_ = viewport();
    pass_.y = std::max(pass_.y, bandBottom_);
    pass_.height = std::min(top, bandTop_) - pass_.y;
    rowsAbove_ = top - std::min(top, bandTop_);
    if (image_.isNull() || viewport().width < 1 || viewport().height < 1)
        return false;
    // The pass goes on without a rasteriser: most drawing methods then return at once, but
    // DrawSprite still counts, so that its numbers agree between bands.
    if (pass_.height < 1)
        return true; // all of it belongs to other bands
    rasteriser_ = std::make_unique<Rasteriser>(pass_.width, pass_.height, antialias_);
    const auto byte = [](float f) { return static_cast<uint8_t>(f * 255 + 0.5f); };
    const Vec3f c = settings.background1;
    rasteriser_->Clear(Rgba{byte(c.x), byte(c.y), byte(c.z), 255});
    return true;
}

void GraphicsZeltRaster::EndPass() {
    // Does nothing if BeginOverlays has resolved the scene already; pane_ then holds the overlays
    // too and must not be made again.
    finishScene();
    if (pane_.isNull())
        return;
    QPainter painter(&image_);
    painter.setCompositionMode(QPainter::CompositionMode_Source);
    // Flips the position: in an image of height 1000, a pass from row 100 with height 400 lands at
    // row 1000 - 100 - 400 = 500 from the top.
    painter.drawImage(pass_.x, settings.height - pass_.y - pass_.height, pane_);
    // Emptied, so that a later pass that has no rows in its band finds nothing to copy.
    pane_ = {};
}

// Everything with a depth is there; what follows lies flat over it.
void GraphicsZeltRaster::finishScene() {
    if (!rasteriser_)
        return;
    pane_ = QImage(pass_.width, pass_.height, QImage::Format_RGBX8888);
    if (pane_.isNull())
        return Abort();
    // The stride is passed in pixels, not in bytes.
    rasteriser_->Resolve(reinterpret_cast<Rgba*>(pane_.bits()),
                         static_cast<size_t>(pane_.bytesPerLine()) / sizeof(Rgba));
    // A missing rasteriser marks the scene as finished: a second call returns at once, and further
    // faces, lines and points are ignored.
    rasteriser_.reset();
}

void GraphicsZeltRaster::DrawBackdrop(const QImage& picture) {
    if (!rasteriser_)
        return;
    const QImage image = picture.convertToFormat(QImage::Format_RGBX8888);
    std::vector<Rgba> pixels(static_cast<size_t>(pass_.width) * static_cast<size_t>(pass_.height));
    // The picture belongs to the whole viewport, so the rows of higher bands are skipped. If it is
    // smaller than the pass, the remaining pixels keep their default value; if it ends above this
    // band, the limit is negative and nothing is copied.
    for (int y = 0; y < std::min(pass_.height, image.height() - rowsAbove_); ++y)
        std::copy_n(reinterpret_cast<const Rgba*>(image.constScanLine(y + rowsAbove_)),
                    std::min(pass_.width, image.width()),
                    pixels.begin() + static_cast<std::ptrdiff_t>(y) * pass_.width);
    rasteriser_->Clear(std::move(pixels));
}

// Derived classes override this to receive the placed and clipped triangles of DrawFaces instead
// of having them painted here.
void GraphicsZeltRaster::paintFaces(const Rasteriser::Surface& surface, size_t count, const Rasteriser::Emit& emit,
                                    const Rasteriser::Fetch& fetch) {
    rasteriser_->Paint(surface, count, emit, fetch);
}

Rasteriser::Fetch GraphicsZeltRaster::fetchAttributes(const FaceMesh& mesh, const SurfaceStyle& style,
                                                      bool withNormals) const {
    // Opacities are worked out once for all 256 alphas, so that each corner needs only a lookup.
    std::array<uint8_t, 256> opacities;
    for (size_t alpha = 0; alpha < opacities.size(); ++alpha)
        opacities[alpha] = style.opacityOf(static_cast<uint8_t>(alpha));
    const bool convert = settings.colourMode != GraphicsSettings::colour;
    // The function copies the table and flags but refers to the mesh, which must outlive it.
    return [=, this, &mesh](uint32_t triangle, std::array<Rasteriser::Attributes, 3>& attributes) {
        const uint32_t face = mesh.faceOf(triangle);
        for (size_t i = 0; i < 3; ++i) {
            const uint32_t corner = mesh.triangles[3 * size_t{triangle} + i];
            Rasteriser::Attributes& a = attributes[i];
            // Colours of corners take precedence over those of faces; a single face colour serves
            // the whole mesh. Faces may consist of several triangles, hence the lookup by face
            // rather than by triangle.
            a.colour =
                mesh.colours.empty() ? mesh.faceColours[mesh.faceColours.size() > 1 ? face : 0] : mesh.colours[corner];
            if (!mesh.values.empty())
                a.value = mesh.values[corner];
            if (convert)
                a.colour = ConvertColor(a.colour);
            a.colour.a = opacities[a.colour.a];
            if (withNormals)
                a.normal = mesh.normals.empty() ? mesh.faceNormals[face] : mesh.normals[corner];
            if (!mesh.textureCoordinates.empty()) {
                a.s = mesh.textureCoordinates[2 * size_t{corner}];
                a.t = mesh.textureCoordinates[2 * size_t{corner} + 1];
            }
        }
    };
}

// Projects all positions once, then emits triangles on demand. Whole triangles are passed on by
// their number, so that `fetch` can supply their attributes later; clipped ones have new corners
// and must bring their attributes along.
void GraphicsZeltRaster::DrawFaces(const FaceMesh& mesh, const SurfaceStyle& style) {
    if (!rasteriser_ || mesh.triangles.empty())
        return;
    if (style.polygonMode == SurfaceStyle::line)
        return DrawLines(outlinesOf(mesh), style);
    if (style.polygonMode == SurfaceStyle::point)
        return DrawPoints(cornersOf(mesh), style);
    Projector projector(*this, pass_);
    projector.project(mesh.positions);

    // Owns the pixels that surface.texture refers to, so it has to live until paintFaces returns.
    QImage picture;
    Rasteriser::Surface surface;
    surface.texture = textureOf(style, picture);
    surface.perspective = projector.isPerspective();
    surface.transparent = style.transparent;
    surface.leavesRoom = !style.transparent && !style.isSymbol && !evenSteps_;
    surface.part = style.part;
    surface.lit = style.lit && settings.colourMode != GraphicsSettings::blackAndWhite;
    surface.shine = style.specular ? mesh.getShine() : 0;
    surface.normalMatrix = projector.modelView().normalMatrix();
    surface.light = LightDirection();
    // The colour table needs the same conversion as the colours in fetchAttributes, or values
    // would keep their colours in a grey picture.
    const bool convert = settings.colourMode != GraphicsSettings::colour;
    std::vector<Rgba> colourTable(mesh.colourTable.begin(), mesh.colourTable.end());
    for (Rgba& colour : colourTable)
        colour = convert ? ConvertColor(colour) : colour;
    surface.colourTable = colourTable;
    // Reflecting textures need normals even where the surface isn't lit.
    const Rasteriser::Fetch fetch = fetchAttributes(mesh, style, surface.lit || surface.texture.reflect);
    const FaceSides sides(mesh, style, !projector.modelView().isMirroring(), *this, evenSteps_);
    const auto place = [&](std::array<Rasteriser::Corner, 3>& v) {
        std::optional<Rasteriser::Side> side = sides.place(v);
        // A surface that leaves no room steps back by that amount itself. The exchange sets the
        // room to 0, so that it isn't counted twice.
        if (side && !surface.leavesRoom)
            FaceSides::stepBack(v, std::exchange(side->room, 0.f));
        return side;
    };
    paintFaces(
        surface, mesh.triangles.size() / 3,
        [&](uint32_t begin, uint32_t end, Rasteriser::Sink& sink) {
            for (uint32_t triangle = begin; triangle < end; ++triangle) {
                const uint32_t* c = &mesh.triangles[3 * size_t{triangle}];
                const uint8_t a = projector.outside[c[0]], b = projector.outside[c[1]], d = projector.outside[c[2]];
                // Each value has a bit per limit that the corner lies beyond. Values 0, 0, 0 mean
                // a whole triangle; 1, 3, 1 share a bit, so all of it is outside; 1, 0, 0 needs
                // clipping. So does 1, 2, 4, though nothing may be left of it.
                if (!(a | b | d)) {
                    std::array<Rasteriser::Corner, 3> v{projector.points[c[0]], projector.points[c[1]],
                                                        projector.points[c[2]]};
                    if (const auto side = place(v))
                        sink.add(triangle, v, {0, 1, 2}, *side);
                } else if (!(a & b & d)) {
                    std::array<Rasteriser::Attributes, 3> attributes;
                    fetch(triangle, attributes);
                    const std::array<Vec3f, 3> positions{mesh.positions[c[0]], mesh.positions[c[1]],
                                                         mesh.positions[c[2]]};
                    const auto part = projector.clipped(positions, attributes);
                    // Splits the clipped polygon into a fan: four corners give 0-1-2 and 0-2-3,
                    // fewer than three give nothing.
                    for (size_t i = 2; i < part.corners.size(); ++i) {
                        std::array<Rasteriser::Corner, 3> v{part.corners[0], part.corners[i - 1], part.corners[i]};
                        if (const auto side = place(v))
                            sink.add(v, {part.attributes[0], part.attributes[i - 1], part.attributes[i]}, *side);
                    }
                }
            }
        },
        fetch);
}

void GraphicsZeltRaster::DrawLines(const LineMesh& mesh, const SurfaceStyle& style) {
    if (!rasteriser_ || mesh.segments.empty())
        return;
    Projector projector(*this, pass_, LineSlack(style));
    projector.project(mesh.positions);
    Rasteriser::Surface surface;
    surface.transparent = style.transparent;
    const float half = PixelWidth(style.lineWidth) / 2;

    // Fills only two of the three attributes; the triangles made by `widen` name end 0 or 1 for
    // each of their corners.
    const auto fetch = [&](uint32_t segment, std::array<Rasteriser::Attributes, 3>& ends) {
        for (size_t i = 0; i < 2; ++i)
            ends[i].colour =
                ConvertColor(!mesh.colours.empty() ? mesh.colours[mesh.segments[2 * size_t{segment} + i]]
                                                   : mesh.segmentColours[mesh.segmentColours.size() > 1 ? segment : 0]);
    };
    // Two triangles along the line; `paint` gets the corners and the end that each belongs to.
    const auto widen = [&](Rasteriser::Corner from, Rasteriser::Corner to, const auto& paint) {
        const float dx = to.x - from.x, dy = to.y - from.y, length = std::hypot(dx, dy);
        // A line seen end-on has no direction to widen across. Written as a negation, the test
        // also drops lengths that aren't numbers.
        if (!(length > 1e-6f))
            return;
        // Thick lines reach beyond their ends, so that polylines have no notches at their corners.
        const float ax = dx / length * half, ay = dy / length * half, reach = half > 0.75f ? 0.7f : 0.f;
        // For a line to the right with a half width of 2, ax is 2 and ay is 0, so along -1 and
        // across 1 move the corner by (-1.4, 2). The depth stays that of the end.
        const auto corner = [&](Rasteriser::Corner c, float along, float across) {
            c.x += along * reach * ax - across * ay;
            c.y += along * reach * ay + across * ax;
            return c;
        };
        const auto a = corner(from, -1, 1), b = corner(from, -1, -1), c = corner(to, 1, -1), d = corner(to, 1, 1);
        paint(std::array{a, b, c}, std::array<uint8_t, 3>{0, 0, 1});
        paint(std::array{a, c, d}, std::array<uint8_t, 3>{0, 1, 1});
    };
    rasteriser_->Paint(
        surface, mesh.segments.size() / 2,
        [&](uint32_t begin, uint32_t end, Rasteriser::Sink& sink) {
            for (uint32_t segment = begin; segment < end; ++segment) {
                const uint32_t a = mesh.segments[2 * size_t{segment}], b = mesh.segments[2 * size_t{segment} + 1];
                if (projector.isWholeLine(a, b)) {
                    widen(projector.points[a], projector.points[b],
                          [&](const auto& v, const auto& ends) { sink.add(segment, v, ends); });
                } else if (!projector.isHiddenLine(a, b)) {
                    std::array<Rasteriser::Attributes, 3> ends;
                    fetch(segment, ends);
                    const std::array<Vec3f, 2> positions{mesh.positions[a], mesh.positions[b]};
                    // Only the first two attributes are filled, hence the shorter span. Afterwards
                    // the ends 0 and 1 refer to the clipped part, no longer to the segment.
                    if (const auto part = projector.clipped(positions, std::span(ends).first(2));
                        part.corners.size() == 2)
                        widen(part.corners[0], part.corners[1], [&](const auto& v, const auto& from) {
                            sink.add(v, {part.attributes[from[0]], part.attributes[from[1]], part.attributes[from[2]]});
                        });
                }
            }
        },
        fetch);
}

void GraphicsZeltRaster::DrawPoints(const PointMesh& mesh, const SurfaceStyle& style) {
    if (!rasteriser_ || mesh.positions.empty())
        return;
    Projector projector(*this, pass_);
    projector.project(mesh.positions);
    Rasteriser::Surface surface;
    surface.transparent = style.transparent;
    rasteriser_->Paint(
        surface, mesh.positions.size(),
        [&](uint32_t begin, uint32_t end, Rasteriser::Sink& sink) {
            for (uint32_t i = begin; i < end; ++i) {
                // Sizes are diameters before scaling: size 6 at pixelScale 2 gives a radius of 6
                // and so a disc of 16 corners.
                const float radius = (mesh.sizes.empty() ? style.pointSize : mesh.sizes[i]) * settings.pixelScale / 2;
                // Points aren't clipped: one whose centre is outside vanishes whole.
                if (projector.outside[i] || !(radius > 0))
                    continue;
                // A disc; small ones are squares, whose corners nobody sees.
                const int corners = radius < 1 ? 4 : radius < 4 ? 8 : 16;
                // The half step turns the polygon so that four corners lie at 45, 135, 225 and 315
                // degrees, which makes an upright square. All corners share the depth of the
                // centre.
                const auto onCircle = [&](int k) {
                    const float angle =
                        (static_cast<float>(k) + 0.5f) * 2 * std::numbers::pi_v<float> / static_cast<float>(corners);
                    Rasteriser::Corner c = projector.points[i];
                    c.x += radius * std::cos(angle);
                    c.y += radius * std::sin(angle);
                    return c;
                };
                for (int k = 2; k < corners; ++k)
                    sink.add(i, {onCircle(0), onCircle(k - 1), onCircle(k)});
            }
        },
        [&](uint32_t i, std::array<Rasteriser::Attributes, 3>& attributes) {
            const Rgba colour =
                mesh.colours.empty() ? Rgba{} : ConvertColor(mesh.colours[mesh.colours.size() > 1 ? i : 0]);
            for (Rasteriser::Attributes& a : attributes)
                a.colour = colour;
        });
}

// The band that holds the anchor decides for all bands that the picture reaches into. What it has in finished ones is
// painted onto them.
void GraphicsZeltRaster::DrawSprite(const Sprite& sprite) {
    // Counted before any return, even in bands that have no part of this viewport.
    const size_t number = spriteCount_++;
    if (number >= spritesSeen_.size())
        spritesSeen_.resize(number + 1);
    if (!rasteriser_ || !(sprite.anchor.z >= 0 && sprite.anchor.z <= 1))
        return;
    // An anchor beyond the viewport's edge is moved onto it, so that some band holds its row and
    // decides.
    const auto& pane = viewport();
    const int x = std::clamp(static_cast<int>(sprite.anchor.x), pane.x, pane.x + pane.width - 1) - pass_.x,
              y = std::clamp(static_cast<int>(sprite.anchor.y), pane.y, pane.y + pane.height - 1) - pass_.y;
    const bool decides = y >= 0 && y < pass_.height;
    if (decides) {
        // Among overlapping sprites the earlier one wins, since only those already shown are
        // compared.
        spritesSeen_[number] =
            rasteriser_->IsSeen(x, y, sprite.reach, sprite.anchor.z) &&
            std::ranges::none_of(shownSprites_, [&](const Sprite& other) { return sprite.isUnder(other); });
        if (spritesSeen_[number])
            shownSprites_.push_back(sprite);
    }
    // Bands below the deciding one come first and still find false here, so they leave the sprite
    // out; bands above it find the decision.
    if (!spritesSeen_[number])
        return;
    const QImage image = sprite.picture.convertToFormat(QImage::Format_RGBA8888);
    const int left = sprite.left() - pass_.x, bottom = sprite.bottom() - pass_.y;
    for (int row = 0; row < image.height(); ++row) {
        const auto* pixels = reinterpret_cast<const Rgba*>(image.constScanLine(image.height() - 1 - row));
        for (int column = 0; column < image.width(); ++column)
            rasteriser_->PaintPixel(left + column, bottom + row, sprite.anchor.z, pixels[column]);
    }
    // Adds the rows that lower bands left out. Their depths are gone, so this part is painted
    // without a test. The clip confines it to finished rows of this viewport: with height 1000,
    // pass_.y 500 and pane.y 0, to rows 500 to 999 from the top.
    if (decides && bottom < 0 && pass_.y > pane.y) {
        QPainter painter(&image_);
        painter.setClipRect(pane.x, settings.height - pass_.y, pane.width, pass_.y - pane.y);
        painter.drawImage(sprite.left(), settings.height - sprite.bottom() - image.height(), image);
    }
}

QPainter* GraphicsZeltRaster::BeginOverlays() {
    // Overlays have no depth, so the scene must be resolved first.
    finishScene();
    if (pane_.isNull())
        return nullptr;
    painter_ = std::make_unique<QPainter>(&pane_);
    // Callers use coordinates of the whole viewport, from its top. Each band shifts them by the
    // rows above it and shows its own section.
    painter_->translate(0, -rowsAbove_);
    painter_->setRenderHints(QPainter::Antialiasing | QPainter::TextAntialiasing | QPainter::SmoothPixmapTransform,
                             antialias_);
    return painter_.get();
}

void GraphicsZeltRaster::EndOverlays() {
    // The painter has to end before EndPass replaces pane_, as Qt doesn't allow an image to go
    // while it is being painted on.
    painter_.reset();
}
