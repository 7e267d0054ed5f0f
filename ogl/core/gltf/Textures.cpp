// Pictures on objects and colour maps as textures.

#include "ogl/core/ColourSource.h"
#include "ogl/core/gltf/Exporter.h"
#include "ogl/core/Graphics.h"

#include <QBuffer>

namespace GraphicsGLTF {

namespace {

// Reads the bytes as red, green, blue, alpha, so the image has to be in Format_RGBA8888, as both
// callers make it.
std::span<Rgba> rowOf(QImage& image, int y) {
    return {reinterpret_cast<Rgba*>(image.scanLine(y)), static_cast<size_t>(image.width())};
}

// From the plane of projection to the picture, whose longer side is as long as the texture's scale.
Matrix4 projectionMatrix(const TextureRecord& record, double width, double height) {
    const double size = record.scale != 0 ? 1 / record.scale : 1;
    return Matrix4::translation(0.5, 0.5, 0) *
           Matrix4::scaling(size * std::max(height / width, 1.0), size * std::max(width / height, 1.0), 1) *
           Matrix4::rotation(record.angle, 0, 0, 1) * Matrix4::translation(-record.offset[0], -record.offset[1], 0);
}

} // namespace

// The image is upright: a texture's coordinates begin in its lower left corner.
Texture& Exporter::makeTexture(const QImage& picture, bool repeat) {
    auto& texture = store.create<Texture>();
    auto& sampler = store.create<Sampler>();
    sampler.wrap = repeat ? webgl::repeat : webgl::clampToEdge;
    sampler.checksum.feed(webgl::linear).feed(webgl::linear).feed(sampler.wrap).feed(sampler.wrap);
    QBuffer png;
    // A null picture, for one, can't be saved and ends the export of this texture with an
    // exception.
    if (!picture.save(&png, "png"))
        throw std::runtime_error("Texture Create Error");
    auto& image = store.create<Image>();
    image.path = writeFile(image, ".png", {png.data().data(), static_cast<size_t>(png.data().size())});
    texture.sampler = &sampler;
    texture.source = &image;
    texture.repeat = repeat;
    texture.checksum.combine(image.checksum).combine(sampler.checksum).feed(webgl::texture2D).feed(webgl::rgba);
    return texture;
}

const Texture* Exporter::makeImageTexture(const TextureRecord& record, const QImage& pixels) {
    QImage picture = pixels.convertToFormat(QImage::Format_RGBA8888);
    for (int y = 0; y < picture.height(); ++y)
        for (Rgba& pixel : rowOf(picture, y))
            pixel.a = std::max<uint8_t>(pixel.a, 1); // browsers forget the colour of what is quite clear
    const bool reflects = record.mode == 1;
    Texture& texture = makeTexture(picture, !reflects && record.repeat != 0);
    texture.blendMode = static_cast<Texture::Blend>(std::clamp(record.blend, 0, 2));
    texture.coordinateSource = reflects ? Texture::reflection : Texture::planes;
    if (reflects) {
        // At the angles of fresh settings both rotations are by zero and the matrix is the
        // identity.
        const GraphicsSettings usual; // the reflection turns with the light
        texture.matrix = makeMatrix("value", Matrix4::rotation(lightAngleXToZ - usual.lightAngles[0], 0, 1, 0) *
                                                 Matrix4::rotation(lightAngleZToY - usual.lightAngles[1], 1, 0, 0));
        return &texture;
    }
    texture.matrix = makeMatrix("value", projectionMatrix(record, picture.width(), picture.height()));
    // The two axes span the plane across the direction: for +z they are s = +x and t = +y. Near
    // the y axis the cross product with -y would shrink towards zero, so -z takes its place.
    const Vec3f d{record.direction[0], record.direction[1], record.direction[2]};
    const Vec3f s = normalised(cross(d, std::abs(d.y) > 0.9f ? Vec3f{0, 0, -1} : Vec3f{0, -1, 0}));
    const Vec3f t = normalised(cross(d, s));
    texture.planeS = makeValue("value", {s.x, s.y, s.z, 0});
    texture.planeT = makeValue("value", {t.x, t.y, t.z, 0});
    return &texture;
}

// With both maps, colour runs along the columns and transparency along the rows of a 256 by 256
// picture; a single map needs one row. Place 0 falls on the first pixel and place 1 on the last,
// number 255.
const Texture* Exporter::makeColourMapTexture(const ColorMap* colours, const TransparencyMap* transparencies,
                                              const LegendRange* range) {
    constexpr int size = 256;
    const auto place = [](int i) { return static_cast<float>(i) / (size - 1); };
    QImage image(size, colours && transparencies ? size : 1, QImage::Format_RGBA8888);
    const ColourSource source{colours, transparencies};
    for (int row = 0; row < image.height(); ++row) {
        // Filled from the bottom, since texture coordinates begin there: transparency 0 belongs to
        // the lowest row.
        const std::span<Rgba> pixels = rowOf(image, image.height() - 1 - row);
        // Without colours the single row runs through the transparencies instead, so the column
        // takes the part of the row.
        for (int column = 0; column < size; ++column)
            pixels[static_cast<size_t>(column)] = source.at(place(column), place(colours ? row : column));
    }
    Texture& texture = makeTexture(image, false);
    texture.mapChannels = !colours ? Texture::transparency : transparencies ? Texture::both : Texture::colour;
    if (range) {
        texture.hasRange = true;
        texture.rangeMin = range->min;
        texture.rangeMax = range->max;
        texture.logarithmic = range->logarithmic;
    }
    return &texture;
}

} // namespace GraphicsGLTF
