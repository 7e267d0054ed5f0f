#pragma once

#include <array>
#include <istream>
#include <string>
#include <string_view>
#include <vector>

// Letters as strokes or polygons, for outputs that hold nothing but geometry. Lengths are in the font's own units, y
// runs up from the baseline.
class StrokeFont {
  public:
    using Point = std::array<int, 2>;
    struct Glyph {
        int left = 0, right = 0;
        std::vector<Point> strokes;   // two points each
        std::vector<Point> triangles; // three points each
        bool isEmpty() const { return strokes.empty() && triangles.empty(); }
    };

    // "serif" or "sanserif": the file NAME.fnt in RIMBECK_FONT_DIR, else in RIMBECK_DIR/Utility, else beside the
    // program; without such a file, the outlines of the font in which the viewer paints its texts.
    bool loadStrokeFont(const std::string& name);
    // The text of a font file. False when it is damaged: the font then has no glyphs.
    bool read(std::istream&);

    const Glyph* glyph(char) const; // null for a character that the font lacks
    int CharAdvance(char) const;    // without the spacing; digits, signs and the point are equally wide
    int LineWidth(std::string_view line) const;
    int spacing() const { return maxWidth_ / 10; }
    int ascent() const { return ascent_; }
    int lineHeight() const { return ascent_ + descent_ + (ascent_ + descent_) / 10; }

  private:
    void traceOutlines(int family);
    void add(Glyph);

    std::vector<Glyph> glyphs_; // from the blank on
    bool fixedPitch_ = false;
    int ascent_ = 0, descent_ = 0, maxWidth_ = 0, digitWidth_ = 0;
};
