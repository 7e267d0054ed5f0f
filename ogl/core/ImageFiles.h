#pragma once

#include <QByteArray>
#include <QImage>
#include <span>
#include <string>

// Pictures as the engine sends them inside object data, and as the viewer writes them to files.

// Decodes PNG, JPEG, BMP, PPM or six of these that form a cube, below each other in the order +x +y -x -y -z +z.
// Pixels of the key colour (red, green, blue; null: none) become invisible, the others fade by the transparency, 0 to
// 1. Premultiplied; a null image when the data are no such picture.
QImage ReadImage(std::span<const uint8_t> data, const int32_t* keyColour = nullptr, float transparency = 0);

// The sphere seen from the middle of such a cube, twice as wide as high.
QImage MakeSphericalPanorama(const QImage& cube);

// The numbers are those of the viewer's output types.
enum class ImageFileType { png = 0, jpg = 2, bmp = 3, ppm = 4 };

// Both replace an existing file only once the new one is complete; false when it can't be written.
bool WriteImage(const QImage& image, const std::string& path, ImageFileType type, int jpegQuality = 90);

// A picture on a page, lengths in its own pixels of 1/dpi inch.
struct PostScriptPage {
    bool encapsulated = false; // a picture for other documents in place of a page to print
    bool landscape = false;
    int marginX = 150, marginY = 150;
    int height = 3300; // of the page
    int dpi = 300;
};
// The pixels as PostScript reads them through its filters ASCII85Decode and RunLengthDecode: red, green and blue, the
// lowest row first.
QByteArray EncodePostScriptPixels(const QImage&);
bool WritePostScriptImage(const QImage& image, const std::string& path, const PostScriptPage& page);
