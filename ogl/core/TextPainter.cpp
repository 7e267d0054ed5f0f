/*
 * Lays out and draws texts that may carry line breaks and colour tags. Markup is split into lines
 * of one-coloured pieces, which are wrapped at blanks if the style sets a width, and both
 * measuring and drawing start from that same layout, so a measured size fits what is drawn.
 * Lengths come from the metrics of the font that the style yields, while the distance between
 * lines is the style's own height. Nothing is kept between calls.
 */
#include "ogl/core/TextPainter.h"

#include "ogl/core/Graphics.h"
#include "ogl/core/KeyLines.h"

#include <charconv>
#include <QFont>
#include <QFontMetricsF>
#include <QPainter>
#include <QPainterPath>

QFont fontOf(const TextStyle& style) {
    QFont font;
    if (style.family == 0) {
        font.setFamilies({"Times", "Liberation Serif", "DejaVu Serif"});
        font.setStyleHint(QFont::Serif);
    } else {
        font.setFamilies({"Helvetica", "Liberation Sans", "DejaVu Sans"});
        font.setStyleHint(QFont::SansSerif);
    }
    font.setStyleStrategy(QFont::StyleStrategy(QFont::PreferAntialias | QFont::NoSubpixelAntialias));
    font.setHintingPreference(QFont::PreferNoHinting);
    // The size that makes a line as high as it is wanted.
    font.setPixelSize(100);
    // Measured at a trial size of 100 pixels and then scaled: if that gives lines of 125 pixels
    // and 25 are wanted, the font gets 25 * 100 / 125 = 20 pixels.
    const double lineHeight = QFontMetricsF(font).height();
    font.setPixelSize(std::clamp(static_cast<int>(std::lround(style.height * 100 / lineHeight)), 1, 10000));
    return font;
}

namespace {

// The tag's length when the text has it at this place, 0 otherwise.
size_t tagAt(std::string_view text, size_t at, std::string_view tag) {
    // The place must not lie beyond the text's end, where substr would throw; parseMarkup stays
    // below it.
    return equalIgnoringCase(text.substr(at, tag.size()), tag) ? tag.size() : 0;
}

double widthOf(const std::vector<TextPiece>& line, const QFontMetricsF& metrics) {
    double width = 0;
    for (const TextPiece& piece : line)
        width += metrics.horizontalAdvance(QString::fromStdString(piece.text));
    return width;
}

// Breaks lines between words where they grow too long.
std::vector<std::vector<TextPiece>> wrapped(const std::vector<std::vector<TextPiece>>& lines, double width,
                                            const QFontMetricsF& metrics) {
    std::vector<std::vector<TextPiece>> result;
    for (const auto& line : lines) {
        // Comes before any word is looked at, so that an empty line stays as an empty line.
        result.emplace_back();
        double used = 0;
        for (const TextPiece& piece : line) {
            size_t at = 0;
            while (at < piece.text.size()) {
                // A word takes the blanks behind it along: in "ab  cd" the first one ends at 4,
                // not at 2. The minima turn "not found" into the text's end.
                const size_t next =
                    std::min(piece.text.find_first_not_of(' ', std::min(piece.text.find(' ', at), piece.text.size())),
                             piece.text.size());
                TextPiece word = piece;
                word.text = piece.text.substr(at, next - at);
                // Measured without its blanks, so that a word which just fits isn't pushed down by
                // the blank after it.
                const double length = metrics.horizontalAdvance(QString::fromStdString(word.text).trimmed());
                // A word wider than the whole width stays alone on its line, since a line with
                // nothing on it yet is not broken.
                if (used > 0 && used + length > width) {
                    result.emplace_back();
                    used = 0;
                }
                used += metrics.horizontalAdvance(QString::fromStdString(word.text));
                result.back().push_back(std::move(word));
                at = next;
            }
        }
    }
    return result;
}

std::vector<std::vector<TextPiece>> layOut(const std::string& text, const TextStyle& style,
                                           const QFontMetricsF& metrics) {
    auto lines = parseMarkup(text);
    return style.wrapWidth > 0 ? wrapped(lines, style.wrapWidth, metrics) : lines;
}

} // namespace

std::vector<std::vector<TextPiece>> parseMarkup(const std::string& text) {
    std::vector<std::vector<TextPiece>> lines(1);
    TextPiece piece;
    // Closes the current piece but leaves its colour, which therefore lasts over line breaks until
    // the closing tag.
    const auto finish = [&] {
        if (!piece.text.empty())
            lines.back().push_back(piece);
        piece.text.clear();
    };
    for (size_t at = 0; at < text.size();) {
        size_t skip = text[at] == '\n' ? 1 : tagAt(text, at, "<BR>");
        if (skip > 0) {
            finish();
            lines.emplace_back();
        } else if ((skip = tagAt(text, at, "</COLOR>")) > 0) {
            finish();
            piece.hasColour = false;
        } else if (unsigned value = 0;
                   tagAt(text, at, "<COLOR=") > 0 && at + 13 < text.size() && text[at + 13] == '>' &&
                   std::from_chars(&text[at + 7], &text[at + 13], value, 16).ptr == &text[at + 13]) {
            // The tag has 14 characters: 7 up to the equals sign, six hexadecimal digits and the
            // bracket. If one of the six isn't a digit the tag is shown as ordinary text. FF8000
            // becomes 255, 128, 0.
            skip = 14;
            finish();
            piece.hasColour = true;
            piece.colour = {static_cast<uint8_t>(value >> 16), static_cast<uint8_t>(value >> 8),
                            static_cast<uint8_t>(value), 255};
        } else {
            skip = 1;
            if (text[at] != ' ' || !piece.text.empty() || !lines.back().empty()) // none before a line
                piece.text += text[at];
        }
        at += skip;
    }
    finish();
    return lines;
}

// An empty text still has one line and so the height of one.
QSizeF measureText(const std::string& text, const TextStyle& style) {
    const QFontMetricsF metrics(fontOf(style));
    const auto lines = layOut(text, style, metrics);
    double width = 0;
    for (const auto& line : lines)
        width = std::max(width, widthOf(line, metrics));
    return {width, style.height * static_cast<double>(lines.size())};
}

void drawText(QPainter& painter, QPointF at, const std::string& text, const TextStyle& style) {
    // Written as a negation so that a height that is not a number is turned away too.
    if (!(style.height > 1) || text.empty() || !std::isfinite(at.x() + at.y()))
        return;
    const QFont font = fontOf(style);
    const QFontMetricsF metrics(font);
    painter.save();
    painter.setFont(font);
    painter.translate(at);
    // Qt turns clockwise for positive angles, the style counts the other way.
    painter.rotate(-style.angle);
    // Puts the baseline where the letters are centred on the point: ascent 9 and descent 3 give 3
    // pixels below it.
    double y = (metrics.ascent() - metrics.descent()) / 2;
    for (const auto& line : layOut(text, style, metrics)) {
        // Justification 0, 1 or 2 moves the line back by none, half or all of its width.
        double x = -widthOf(line, metrics) * style.justification / 2;
        for (const TextPiece& piece : line) {
            const Rgba c = !piece.hasColour ? style.colour
                           : style.output   ? style.output->TextColour(piece.colour)
                                            : piece.colour;
            const QString words = QString::fromStdString(piece.text);
            if (style.halo) {
                QPainterPath outline;
                outline.addText(QPointF(x, y), font, words);
                // The weights add up to 1000, so the limit is a brightness of 127.5. Yellow has
                // 225930 and gets a black halo, pure blue has 29070 and gets a white one.
                const int contrast = c.r * 299 + c.g * 587 + c.b * 114 > 127500 ? 0 : 255;
                painter.strokePath(outline, QPen(QColor(contrast, contrast, contrast, 110), style.height * 0.12,
                                                 Qt::SolidLine, Qt::RoundCap, Qt::RoundJoin));
            }
            // Opacity comes from the style even for words with their own colour, so that a text
            // fades as a whole.
            painter.setPen(QColor(c.r, c.g, c.b, style.colour.a));
            painter.drawText(QPointF(x, y), words);
            x += metrics.horizontalAdvance(words);
        }
        y += style.height;
    }
    painter.restore();
}
