#pragma once

#include <array>
#include <istream>
#include <map>
#include <optional>
#include <QString>
#include <string>
#include <string_view>
#include <vector>

class QRawFont;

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

    // A line of text from its beginning on the baseline.
    struct Line {
        std::vector<Point> strokes, triangles;
        int width = 0;
    };

    // "serif" or "sanserif": the file NAME.fnt in RIMBECK_FONT_DIR, else in RIMBECK_DIR/Utility, else beside the
    // program. What such a file lacks, and everything without a sound one, gets the outlines that the viewer's texts
    // have.
    void loadStrokeFont(const std::string& name);
    // The text of a font file. False when it is damaged: the font then has no glyphs.
    bool read(std::istream&);

    Line write(const std::string& text); // in UTF-8, of any script
    double sizeHeight() const;           // what a text's size stands for
    double baseline() const;             // from the middle of a line down to it

    const Glyph* glyph(char) const; // null for a character that the font lacks
    int CharAdvance(char) const;    // without the spacing; digits, signs and the point are equally wide
    int LineWidth(std::string_view line) const;
    int spacing() const { return maxWidth_ / 10; }
    int ascent() const { return ascent_; }
    int lineHeight() const { return ascent_ + descent_ + (isTraced() ? 0 : (ascent_ + descent_) / 10); }

  private:
    bool isTraced() const { return glyphs_.empty(); }
    void trace(const QString& text, Line&);
    const std::vector<Point>& traced(const QRawFont&, quint32 glyph, double scale);
    void add(Glyph);

    std::vector<Glyph> glyphs_; // from the blank on
    int family_ = 1;            // as TextStyle has it
    bool fixedPitch_ = false;
    int ascent_ = 0, descent_ = 0, maxWidth_ = 0, digitWidth_ = 0;
    std::map<std::pair<QString, quint32>, std::vector<Point>> traced_; // letters that were written before
};

// The two fonts of the viewer's texts, each loaded when it is first asked for.
class StrokeFonts {
  public:
    StrokeFont& operator[](int family); // as TextStyle has it

  private:
    std::array<std::optional<StrokeFont>, 2> fonts_;
};
