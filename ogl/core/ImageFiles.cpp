/*
 * Decodes pictures and cube maps from memory, turns cubes into spherical panoramas, and writes
 * pictures as image files or PostScript. ReadImage sends single pictures and each face of a cube
 * through the same decoder; a cube becomes one column of six squares, the layout that
 * MakeSphericalPanorama requires. Readers report failure by a null image, writers by false. For
 * PostScript, pixels are packed as runs and then turned into printable text, so the page's head
 * must name the decoders in the opposite order.
 */
#include "ogl/core/ImageFiles.h"

#include "ogl/core/Limited.h"
#include "ogl/core/ReplaceFile.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <QBuffer>
#include <QImageReader>
#include <QImageWriter>

namespace {

constexpr int cubeFaces = 6;

QByteArray bytesOf(std::span<const uint8_t> data) {
    // Wraps the bytes without copying them, so the data must outlive the result.
    return QByteArray::fromRawData(reinterpret_cast<const char*>(data.data()), static_cast<qsizetype>(data.size()));
}

// The format by the first bytes. Only these are decoded, whatever else Qt's plug-ins could read.
const char* formatOf(const QByteArray& bytes) {
    if (bytes.startsWith("\x89PNG"))
        return "png";
    if (bytes.startsWith("\xff\xd8"))
        return "jpeg";
    if (bytes.startsWith("BM"))
        return "bmp";
    if (bytes.startsWith("P3") || bytes.startsWith("P6"))
        return "ppm";
    return nullptr;
}

QImage readSingle(std::span<const uint8_t> data, const int32_t* keyColour, float transparency) {
    QByteArray bytes = bytesOf(data);
    const char* format = formatOf(bytes);
    if (!format)
        return {};
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::ReadOnly);
    // If decoding fails the image is null and has no rows, so the loop is skipped and null is
    // returned.
    QImage image = QImageReader(&buffer, format).read().convertToFormat(QImage::Format_ARGB32);
    const float opacity = 1 - limited(transparency, 0.f, 1.f);
    const QRgb key = keyColour ? qRgb(keyColour[0], keyColour[1], keyColour[2]) : 0; // alpha 0 is never met below
    for (int y = 0; y < image.height(); ++y) {
        auto* row = reinterpret_cast<QRgb*>(image.scanLine(y));
        // The key is compared with the alpha forced to 255, so the file's own alpha doesn't
        // matter. Other pixels have theirs scaled: a transparency of 0.25 turns alpha 200 into
        // 150.
        for (int x = 0; x < image.width(); ++x)
            row[x] = (row[x] | 0xff000000) == key
                         ? 0
                         : qRgba(qRed(row[x]), qGreen(row[x]), qBlue(row[x]),
                                 static_cast<int>(static_cast<float>(qAlpha(row[x])) * opacity));
    }
    // Premultiplying comes last, because the comparison with the key needs the original channels.
    return image.convertToFormat(QImage::Format_ARGB32_Premultiplied);
}

// "CAT", the number of pictures, then for each its size and its bytes.
QImage readCube(std::span<const uint8_t> data, const int32_t* keyColour, float transparency) {
    // Skips "CAT". ReadImage has checked for it, so at least three bytes exist and the
    // subtractions from data.size() can't wrap.
    std::size_t position = 3;
    // Reads four bytes, highest first: 0, 0, 1, 44 give 300. When fewer are left it returns 0,
    // which is refused as a count and, as a size, leads to an empty picture that is refused too.
    const auto number = [&]() -> std::size_t {
        if (data.size() - position < 4)
            return 0;
        const uint8_t* b = data.data() + position;
        position += 4;
        return std::size_t{b[0]} << 24 | std::size_t{b[1]} << 16 | std::size_t{b[2]} << 8 | b[3];
    };
    if (number() != cubeFaces)
        return {};
    QImage cube;
    for (int face = 0; face < cubeFaces; ++face) {
        const std::size_t size = number();
        // Compared with what is left rather than added to the position, so that a huge size can't
        // overflow.
        if (size > data.size() - position)
            return {};
        const QImage image = readSingle(data.subspan(position, size), keyColour, transparency);
        position += size;
        // The first face sets the edge length. If it isn't square, the cube stays null and the
        // next test gives up; later faces must have the same size.
        if (face == 0 && !image.isNull() && image.width() == image.height())
            cube = QImage(image.width(), cubeFaces * image.height(), QImage::Format_ARGB32_Premultiplied);
        if (cube.isNull() || image.width() != cube.width() || image.height() != cube.width())
            return {};
        // Format and width agree, so whole rows can be copied. With an edge of 256, face 2 starts
        // at row 512.
        for (int y = 0; y < image.height(); ++y)
            std::copy_n(image.constScanLine(y), image.bytesPerLine(), cube.scanLine(face * image.height() + y));
    }
    return cube;
}

// The pixel of the cube in a direction, given by the angle around the z axis and the one from it.
QRgb cubePixel(const QImage& cube, float around, float fromAxis) {
    // Faces 0 to 3 are centred at 0, 90, 180 and 270 degrees around the z axis; 4 and 5 lie at
    // negative and positive z. `around` is expected between 0 and a full turn.
    constexpr float quarter = std::numbers::pi_v<float> / 4;
    const float x = std::sin(fromAxis) * std::cos(around), y = std::sin(fromAxis) * std::sin(around);
    const float z = std::cos(fromAxis);
    int face = 0;
    if (around > quarter && around <= 7 * quarter)
        face = around <= 3 * quarter ? 1 : around <= 5 * quarter ? 2 : 3;
    // Even faces look along x and odd ones along y, so z has to exceed that component for the
    // direction to leave through the bottom or top.
    if (std::abs(z) > (face % 2 == 0 ? std::abs(x) : std::abs(y)))
        face = z > 0 ? 5 : 4;
    // Dividing by the largest component moves the direction onto a cube reaching from -1 to 1, so
    // places on the face stay in that range.
    const float length = std::abs(face >= 4 ? z : face % 2 == 0 ? x : y);
    const float px = x / length, py = y / length, pz = z / length;
    const float places[cubeFaces][2] = {{py, pz}, {-px, pz}, {-py, pz}, {px, pz}, {px, -py}, {px, py}};
    const int last = cube.width() - 1;
    // Maps -1 to the first and 1 to the last pixel: with 255 as the last, 0 gives 128. The clamp
    // catches rounding beyond the edges.
    const auto pixel = [last](float place) {
        return std::clamp(static_cast<int>(static_cast<float>(last) * (place + 1) / 2 + 0.5f), 0, last);
    };
    const auto* row = reinterpret_cast<const QRgb*>(cube.constScanLine(face * cube.width() + pixel(places[face][1])));
    return row[pixel(places[face][0])];
}

// PostScript's RunLengthDecode: n + 1 bytes as they are, or one byte 257 - n times; 128 ends.
QByteArray packRuns(const QByteArray& bytes) {
    constexpr qsizetype longest = 128;
    const auto repeats = [&](qsizetype at) {
        qsizetype end = at + 1;
        while (end < bytes.size() && end - at < longest && bytes[end] == bytes[at])
            ++end;
        return end - at;
    };
    QByteArray packed;
    packed.reserve(bytes.size() / 2);
    for (qsizetype at = 0; at < bytes.size();) {
        // Five equal bytes become 252 and the byte. Runs of two stay among the plain bytes, where
        // splitting would save nothing.
        if (const qsizetype run = repeats(at); run >= 3) {
            packed += static_cast<char>(257 - run);
            packed += bytes[at];
            at += run;
            continue;
        }
        // Plain bytes go on until a run of three begins or 128 are reached. So 1 2 3 3 3 becomes
        // 1, 1, 2 and then 254, 3.
        qsizetype end = at + 1;
        while (end < bytes.size() && end - at < longest && repeats(end) < 3)
            ++end;
        packed += static_cast<char>(end - at - 1);
        packed.append(bytes.constData() + at, end - at);
        at = end;
    }
    return packed += static_cast<char>(128);
}

// Four bytes as five printable characters, in lines of 80.
QByteArray encodeAscii85(const QByteArray& bytes) {
    QByteArray text;
    text.reserve(bytes.size() * 5 / 4 + bytes.size() / 60 + 8);
    int column = 0;
    for (qsizetype at = 0; at < bytes.size(); at += 4) {
        const qsizetype count = std::min<qsizetype>(4, bytes.size() - at);
        uint32_t word = 0;
        for (qsizetype i = 0; i < 4; ++i)
            word = word << 8 | (i < count ? static_cast<uint8_t>(bytes[at + i]) : 0);
        // The short form stands for four zero bytes, so a shorter group at the end has to be
        // written out even if it is zero.
        if (word == 0 && count == 4) {
            text += 'z';
            column += 1;
        } else {
            char digits[5];
            for (int i = 4; i >= 0; --i, word /= 85)
                digits[i] = static_cast<char>('!' + word % 85);
            // A last group of n bytes is filled up with zeros and keeps n + 1 characters, which
            // tells the decoder its length: a single byte 65 becomes "5l".
            text.append(digits, count + 1);
            column += 5;
        }
        if (column >= 80) {
            text += '\n';
            column = 0;
        }
    }
    if (column > 0)
        text += '\n';
    return text += "~>";
}

} // namespace

QImage ReadImage(std::span<const uint8_t> data, const int32_t* keyColour, float transparency) {
    return bytesOf(data).startsWith("CAT") ? readCube(data, keyColour, transparency)
                                           : readSingle(data, keyColour, transparency);
}

QImage MakeSphericalPanorama(const QImage& cube) {
    // cubePixel reads 32-bit pixels and expects six squares below each other, as readCube makes
    // them.
    if (cube.isNull() || cube.height() != cubeFaces * cube.width() ||
        cube.format() != QImage::Format_ARGB32_Premultiplied)
        return {};
    // Twice the largest power of two within the edge: edges of 256 and 300 both give a height of
    // 512 and a width of 1024.
    const int height = 2 << static_cast<int>(std::log2(cube.width()));
    const int width = 2 * height;
    QImage panorama(width, height, QImage::Format_ARGB32_Premultiplied);
    // Columns cover a full turn. Row 0 looks along negative z and the last rows towards positive
    // z.
    const auto sample = [&](float column, float row) {
        return cubePixel(cube, 2 * std::numbers::pi_v<float> * column / static_cast<float>(width),
                         std::numbers::pi_v<float> * (1 - row / static_cast<float>(height)));
    };
    // Fetched once before the threads start, since bits() may detach the image. Each thread then
    // writes only its own rows.
    QRgb* const pixels = reinterpret_cast<QRgb*>(panorama.bits());
    yol::parallelFor(static_cast<size_t>(height), 16, [&](size_t begin, size_t end) {
        for (size_t y = begin; y < end; ++y) {
            QRgb* row = pixels + y * static_cast<size_t>(width);
            for (int x = 0; x < width; ++x) {
                const auto left = static_cast<float>(x), top = static_cast<float>(y);
                // Five samples smooth each pixel: the centre counts four times and each corner
                // once, and adding 4 rounds the eighths. A centre of 255 among zeros gives 1024 /
                // 8 = 128.
                const QRgb middle = sample(left + 0.5f, top + 0.5f);
                const QRgb corners[] = {sample(left, top), sample(left + 1, top), sample(left, top + 1),
                                        sample(left + 1, top + 1)};
                const auto mix = [&](int (*channel)(QRgb)) {
                    int sum = 4 * channel(middle);
                    for (const QRgb corner : corners)
                        sum += channel(corner);
                    return (sum + 4) / 8;
                };
                row[x] = qRgba(mix(qRed), mix(qGreen), mix(qBlue), mix(qAlpha));
            }
        }
    });
    return panorama;
}

bool WriteImage(const QImage& image, const std::string& path, ImageFileType type, int jpegQuality) {
    const char* format = nullptr;
    switch (type) {
    case ImageFileType::png:
        format = "png";
        break;
    case ImageFileType::jpg:
        format = "jpeg";
        break;
    case ImageFileType::bmp:
        format = "bmp";
        break;
    case ImageFileType::ppm:
        format = "ppm";
        break;
    }
    return format && !image.isNull() && ReplaceFile(path, [&](yol::FileReplacement& file) {
               QBuffer bytes;
               QImageWriter writer(&bytes, format);
               if (type == ImageFileType::jpg)
                   writer.setQuality(std::clamp(jpegQuality, 0, 100));
               // Encoded in memory first, and the result tells ReplaceFile whether encoding
               // worked. RGB888 has no alpha, so transparency is lost even in a png.
               const bool isWritten = writer.write(image.convertToFormat(QImage::Format_RGB888));
               file.write({bytes.data().data(), size_t(bytes.size())});
               return isWritten;
           });
}

QByteArray EncodePostScriptPixels(const QImage& image) {
    const QImage rgb = image.convertToFormat(QImage::Format_RGB888);
    QByteArray pixels;
    pixels.reserve(qsizetype{3} * rgb.width() * rgb.height());
    // Rows go from the bottom up, as the image matrix in WritePostScriptImage expects. Only the
    // pixels are taken, because scan lines may end with padding.
    for (int y = rgb.height() - 1; y >= 0; --y)
        pixels.append(reinterpret_cast<const char*>(rgb.constScanLine(y)), qsizetype{3} * rgb.width());
    return encodeAscii85(packRuns(pixels));
}

bool WritePostScriptImage(const QImage& image, const std::string& path, const PostScriptPage& page) {
    if (image.isNull())
        return false;
    // Points per pixel: 144 dpi give 0.5, and a length of 301 pixels is cut to 150 points.
    const float scale = 72.f / static_cast<float>(std::max(page.dpi, 1));
    const auto points = [scale](int length) {
        return QByteArray::number(static_cast<int>(static_cast<float>(length) * scale));
    };
    QByteArray head;
    if (page.encapsulated) {
        head = "%!PS-Adobe-3.0 EPSF-3.0\n%%BoundingBox: " + points(page.marginX) + ' ' + points(page.marginY) + ' ' +
               points(page.marginX + image.width()) + ' ' + points(page.marginY + image.height()) + '\n';
    } else {
        head = "%!PS-Adobe-3.0\n";
        // Moves the origin to the right edge of the upright sheet and turns the axes, so that x
        // runs up the sheet and y to the left.
        if (page.landscape)
            head += points(page.height) + " 0 translate\n90 rotate\n";
    }
    const QByteArray factor = QByteArray::number(scale, 'f', 4);
    // After scaling, one unit is one pixel, so margins have to be moved by before, in points. The
    // operator reads its data from the file itself, so the encoded pixels must follow it directly.
    head += points(page.marginX) + ' ' + points(page.marginY) + " translate\n" + factor + ' ' + factor + " scale\n" +
            QByteArray::number(image.width()) + ' ' + QByteArray::number(image.height()) +
            " 8\n[1 0 0 1 0 1]\ncurrentfile\n/ASCII85Decode filter\n/RunLengthDecode filter\nfalse\n3\ncolorimage\n";
    const QByteArray text = head + EncodePostScriptPixels(image) + "\nshowpage\n";
    return ReplaceFileContents(path, {text.begin(), text.end()});
}
