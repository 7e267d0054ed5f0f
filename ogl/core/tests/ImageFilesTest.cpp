/*
 * Checks reading pictures from memory and writing them to files. Test pictures are made of plain
 * colours and encoded in memory, so the expected pixels are known exactly. Broken input has to
 * give a null image, and a failed write has to return false and leave an earlier file alone.
 */
#include "ogl/core/ImageFiles.h"

#include "testing/TestFolder.h"

#include <fstream>
#include <QBuffer>
#include <QColor>
#include <QTemporaryDir>

namespace {

std::vector<uint8_t> encoded(const QImage& image, const char* format) {
    QByteArray bytes;
    QBuffer buffer(&bytes);
    buffer.open(QIODevice::WriteOnly);
    image.save(&buffer, format);
    return {bytes.begin(), bytes.end()};
}

QImage square(int size, QColor colour) {
    QImage image(size, size, QImage::Format_RGB32);
    image.fill(colour);
    return image;
}

TEST(ImageFiles, EveryFormatComesBackWithKeyColourAndTransparency) {
    QImage image = square(5, Qt::red);
    // One odd pixel in a corner also shows a picture that comes back flipped or turned.
    image.setPixelColor(4, 0, Qt::blue); // upper right
    const int32_t blue[] = {0, 0, 255};
    for (const char* format : {"png", "bmp", "ppm"}) {
        SCOPED_TRACE(format);
        const QImage read = ReadImage(encoded(image, format), blue, 0.5f);
        ASSERT_EQ(read.size(), image.size());
        EXPECT_EQ(qAlpha(read.pixel(4, 0)), 0);
        // Half of 255 is 127.5, cut to 127. The pixel in the key colour gets 0 instead, whatever
        // the transparency.
        EXPECT_EQ(read.pixelColor(0, 0).alpha(), 127);
        EXPECT_EQ(read.pixelColor(0, 0).red(), 255);
    }
    // JPEG changes colours slightly, so exact pixels are not compared.
    EXPECT_FALSE(ReadImage(encoded(image, "jpg")).isNull());
}

TEST(ImageFiles, RefusesWhatIsNoPicture) {
    std::vector<uint8_t> png = encoded(square(64, Qt::red), "png");
    png.resize(png.size() / 2);
    const std::string svg = "<svg xmlns='http://www.w3.org/2000/svg'/>";
    // A cube file with a face length of 0xffffffff and nothing behind it. The length 11, seven
    // bytes of head and four of size, is given because the text contains zeros.
    const std::string cube("CAT\0\0\0\6\xff\xff\xff\xff", 11);
    EXPECT_TRUE(ReadImage({}).isNull());
    EXPECT_TRUE(ReadImage(png).isNull());
    EXPECT_TRUE(ReadImage({reinterpret_cast<const uint8_t*>(svg.data()), svg.size()}).isNull());
    EXPECT_TRUE(ReadImage({reinterpret_cast<const uint8_t*>(cube.data()), cube.size()}).isNull());
}

// Seen from the middle of a cube, +z is above and +x straight ahead at the picture's left border.
TEST(ImageFiles, CubeBecomesPanorama) {
    const QColor faces[] = {Qt::red, Qt::green, Qt::blue, Qt::yellow, Qt::black, Qt::white};
    std::vector<uint8_t> cube = {'C', 'A', 'T', 0, 0, 0, 6};
    for (const QColor& face : faces) {
        const std::vector<uint8_t> png = encoded(square(64, face), "png");
        // Each face is preceded by its length in four bytes, high byte first.
        for (const int shift : {24, 16, 8, 0})
            cube.push_back(static_cast<uint8_t>(png.size() >> shift));
        cube.insert(cube.end(), png.begin(), png.end());
    }
    const QImage strip = ReadImage(cube);
    // Six faces of 64 rows stand one below the other: 6 * 64 = 384. The panorama is four faces
    // wide and two high.
    ASSERT_EQ(strip.size(), QSize(64, 384));
    const QImage panorama = MakeSphericalPanorama(strip);
    ASSERT_EQ(panorama.size(), QSize(256, 128));
    // Row 64 is the horizon, where a new face is straight ahead every 64 columns. The last two
    // faces are met at the top and bottom rows.
    const struct {
        int x, y;
        QColor colour;
    } places[] = {{0, 64, Qt::red},      {64, 64, Qt::green},  {128, 64, Qt::blue},
                  {192, 64, Qt::yellow}, {40, 127, Qt::white}, {40, 0, Qt::black}};
    for (const auto& [x, y, colour] : places)
        EXPECT_EQ(panorama.pixelColor(x, y), colour) << x << ' ' << y;
}

TEST(ImageFiles, WritesWhatWasAskedForOrFails) {
    QTemporaryDir folder;
    const std::string path = folder.filePath("picture.png").toStdString();
    EXPECT_TRUE(WriteImage(square(8, Qt::green), path, ImageFileType::png));
    EXPECT_EQ(QImage(QString::fromStdString(path)).pixelColor(7, 7), QColor(Qt::green));
    EXPECT_FALSE(
        WriteImage(square(8, Qt::green), folder.filePath("missing/picture.png").toStdString(), ImageFileType::png));
    EXPECT_FALSE(WriteImage({}, path, ImageFileType::png));
    EXPECT_TRUE(QImage(QString::fromStdString(path)).size() == QSize(8, 8)); // still the earlier one
}

TEST(ImageFiles, PostScriptHoldsThePixels) {
    QTemporaryDir folder;
    const std::string path = folder.filePath("picture.eps").toStdString();
    QImage image(100, 50, QImage::Format_RGB888);
    image.fill(Qt::white);
    ASSERT_TRUE(WritePostScriptImage(image, path, {.encapsulated = true}));
    const std::string text = contentsOf(path);
    // 100 by 50 pixels become 24 by 12 points, 0.24 for a pixel, which is 300 pixels to the inch.
    EXPECT_NE(text.find("%%BoundingBox: 36 36 60 48\n"), std::string::npos);
    // 15000 equal bytes: 117 runs of 128 (81 ff) and one of 24 (e9 ff), then the end mark.
    const std::size_t data = text.find("colorimage\n") + 11;
    // Base 85 turns four bytes into five characters, so these cover the first two runs.
    EXPECT_EQ(text.substr(data, 5), "JcC<$"); // 81 ff 81 ff
    EXPECT_EQ(text.substr(text.size() - 12), "~>\nshowpage\n");
}

} // namespace
