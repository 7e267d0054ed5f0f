/*
 * Turns marked-up text into strokes and triangles in the plane z = 0. For each line of text the
 * font first writes all pieces, since the line's width must be known before the pen is placed.
 * Then the points of each piece are moved by the pen, scaled, turned and shifted to the origin,
 * and go into the Lettering of the piece's colour.
 */
#include "ogl/core/Lettering.h"

#include "ogl/core/TextPainter.h"

#include <numbers>

void writeLetters(const std::string& text, int justification, double degrees, StrokeFont& font, double height,
                  Vec3f origin, std::vector<Lettering>& letterings) {
    const double unit = height / font.sizeHeight(), angle = degrees * std::numbers::pi / 180;
    const double c = std::cos(angle) * unit, s = std::sin(angle) * unit;
    double penX = 0, penY = -font.baseline();
    // Adding a Lettering may move the others, so a reference from here holds only until the next
    // call.
    const auto shapesIn = [&](const TextPiece& piece) -> Shapes& {
        const auto colour = piece.hasColour ? std::optional(piece.colour) : std::nullopt;
        const auto known = std::ranges::find(letterings, colour, &Lettering::colour);
        return known != letterings.end() ? known->shapes : letterings.emplace_back(Lettering{colour, {}}).shapes;
    };
    for (const std::vector<TextPiece>& pieces : parseMarkup(text)) {
        std::vector<StrokeFont::Line> lines;
        int width = 0;
        for (const TextPiece& piece : pieces)
            width += lines.emplace_back(font.write(piece.text)).width;
        penX = -0.5 * width * std::clamp(justification, 0, 2);
        for (size_t i = 0; i < lines.size(); ++i) {
            Shapes& shapes = shapesIn(pieces[i]);
            const auto addVertex = [&](const StrokeFont::Point& point) {
                const double x = penX + point[0], y = penY + point[1];
                shapes.vertices.insert(shapes.vertices.end(), {origin.x + static_cast<float>(c * x - s * y),
                                                               origin.y + static_cast<float>(s * x + c * y), 0});
                return shapes.numVertices() - 1;
            };
            for (const auto& point : lines[i].strokes)
                shapes.lineSegs.push_back(addVertex(point));
            for (size_t k = 0; k < lines[i].triangles.size(); k += 3, ++shapes.numFaces) {
                // A face is its number of corners, then their vertex numbers.
                shapes.faces.push_back(3);
                for (size_t corner = k; corner < k + 3; ++corner)
                    shapes.faces.push_back(addVertex(lines[i].triangles[corner]));
            }
            penX += lines[i].width;
        }
        penY -= font.lineHeight();
    }
}
