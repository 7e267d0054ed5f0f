#include "yol/Viewer/LegendLayout.h"

#include "yol/Viewer/Overlay.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <numbers>
#include <numeric>

namespace yol {

namespace {

constexpr float characterWidth = 0.58f; // of the text height, on average
constexpr float viewportRoom = 0.97f;   // of its smaller side, between the margins

// The first word of a justification, in the numbers of the viewer's anchors.
int toAnchor(const std::string& x, const std::string& y) {
    const int column = x == "Left" ? 1 : x == "Right" ? 2 : x == "Center" ? 3 : 0;
    const int row = y == "Bottom" ? 1 : y == "Top" ? 2 : y == "Center" ? 3 : 0;
    return 4 * column + row;
}

// Builds the drawing in lengths of the viewport's smaller side, from the lower left corner.
class LegendDrawing {
  public:
    LegendDrawing(const LegendSpec& legend, const ColourMap& map) : legend_(legend) {
        for (const ColourMap::Point& point : map.getPoints())
            if (point.position <= 1)
                places_.push_back(point.position);
        label_.anchor = toAnchor(legend.xJustification, legend.yJustification);
        std::copy(legend.position.begin(), legend.position.end(), label_.position);
        label_.family = legend.font == "Serif" ? 0 : 1;
        label_.colourValue = legend.colourIndex;
    }

    LabelRecord draw() {
        const float h = legend_.textHeight, widest = widestTick();
        width_ = std::max(legend_.aspect * legend_.size, h / 2);
        // Below a vertical bar stand the units; below a horizontal one also the tick labels.
        // Labels aslant end at their ticks, or start there: whichever end is the upper one.
        const float along = std::abs(std::cos(angle_)), down = std::abs(std::sin(angle_));
        tickJustification_ = legend_.vertical ? 0 : down < 0.01f ? 1 : std::sin(angle_) > 0 ? 2 : 0;
        left_ = legend_.vertical ? 0 : tickJustification_ == 1 ? widest / 2 : widest * along;
        bottom_ = legend_.vertical ? 1.5f * h : 3 * h + widest * down;
        // A bar as long as the viewport leaves room for the texts at its ends.
        const float texts = legend_.vertical ? bottom_ + 3.9f * h : 2 * left_;
        length_ = legend_.size > 1 ? legend_.size : std::min(legend_.size, std::max(viewportRoom - texts, 0.2f));
        drawBar();
        drawOutline();
        drawTicks(legend_.vertical ? std::min(1.3f * h / along, (widest + 0.4f * h) / down)
                                   : std::min((widest + 0.4f * h) / along, 1.3f * h / down));
        const float top = bottom_ + (legend_.vertical ? length_ : width_);
        // Who reads the drawing back knows these three by their order: the variable, the plot and the units.
        addText(0, top + 2.7f * h, legend_.variable, 0, 0);
        addText(0, top + 1.3f * h, legend_.plot, 0, 0);
        addText(0, h / 2, legend_.units, 0, 0);
        coverTexts(top + 3.9f * h);
        return std::move(label_);
    }

  private:
    int32_t addVertex(float x, float y, float value) {
        label_.vertices.insert(label_.vertices.end(), {x, y});
        label_.vertexValues.push_back(value);
        return static_cast<int32_t>(label_.vertexValues.size()) - 1;
    }
    // A point of the bar, by its place along and across it.
    int32_t addBarVertex(float along, float across, float value) {
        return legend_.vertical ? addVertex(left_ + across * width_, bottom_ + along * length_, value)
                                : addVertex(left_ + along * length_, bottom_ + across * width_, value);
    }
    void addSegment(int32_t a, int32_t b) {
        label_.segments.insert(label_.segments.end(), {a, b});
        label_.segmentValues.push_back(legend_.colourIndex);
    }
    void addFace(int32_t a, int32_t b, int32_t c, int32_t d) {
        label_.faces.insert(label_.faces.end(), {4, a, b, c, d});
        ++label_.numFaces;
    }
    void addText(float x, float y, const std::string& text, int justification, float angle) {
        label_.textPositions.insert(label_.textPositions.end(), {x, y});
        label_.justifications.push_back(justification);
        label_.textSizes.push_back(text.empty() ? 0 : legend_.textHeight);
        label_.textAngles.push_back(angle);
        label_.strings.push_back(text);
        const float width = characterWidth * legend_.textHeight * static_cast<float>(text.size());
        right_ = std::max(right_, x + width * (1 - static_cast<float>(justification) / 2));
    }
    float widestTick() const {
        size_t longest = 0;
        for (const auto& [place, text] : legend_.ticks)
            longest = std::max(longest, text.size());
        return characterWidth * legend_.textHeight * static_cast<float>(longest);
    }

    void drawBar() {
        if (legend_.banded && legend_.ticks.size() > 1) {
            // Between two ticks one colour: that of the middle.
            for (size_t i = 0; i + 1 < legend_.ticks.size(); ++i) {
                const float from = legend_.ticks[i].first, to = legend_.ticks[i + 1].first, value = (from + to) / 2;
                const int32_t a = addBarVertex(from, 0, value), b = addBarVertex(from, 1, value);
                const int32_t c = addBarVertex(to, 1, value), d = addBarVertex(to, 0, value);
                addFace(a, b, c, d);
                label_.faceValues.push_back(value);
            }
            return;
        }
        for (size_t i = 0; i < places_.size(); ++i) {
            const int32_t a = addBarVertex(places_[i], 0, places_[i]), b = addBarVertex(places_[i], 1, places_[i]);
            if (i > 0)
                addFace(a - 2, b - 2, b, a);
        }
    }
    void drawOutline() {
        const float colour = legend_.colourIndex;
        const int32_t a = addBarVertex(0, 0, colour), b = addBarVertex(0, 1, colour);
        const int32_t c = addBarVertex(1, 1, colour), d = addBarVertex(1, 0, colour);
        addSegment(a, b);
        addSegment(b, c);
        addSegment(c, d);
        addSegment(d, a);
    }
    // Where labels would lie on one another, some ticks have none; the ends of the scale keep theirs.
    void drawTicks(float room) {
        float previous = -std::numeric_limits<float>::infinity();
        for (const auto& [place, text] : legend_.ticks) {
            const float toLast = legend_.ticks.back().first - place;
            const bool isLast = &text == &legend_.ticks.back().second;
            const bool hasRoom = (place - previous) * length_ >= room && (isLast || toLast * length_ >= room);
            drawTick(place, hasRoom ? text : "");
            if (hasRoom)
                previous = place;
        }
    }
    void drawTick(float place, const std::string& text) {
        const float h = legend_.textHeight, mark = 0.25f * h / width_;
        if (legend_.vertical) {
            addSegment(addBarVertex(place, 1, legend_.colourIndex), addBarVertex(place, 1 + mark, legend_.colourIndex));
            addText(width_ + h / 2, bottom_ + place * length_, text, 0, legend_.textRotation);
        } else {
            addSegment(addBarVertex(place, 0, legend_.colourIndex), addBarVertex(place, -mark, legend_.colourIndex));
            addText(left_ + place * length_, bottom_ - h, text, tickJustification_, legend_.textRotation);
        }
    }
    // The place of the drawing follows from its vertices: two more make it hold the texts.
    void coverTexts(float top) {
        right_ = std::max(right_, left_ + (legend_.vertical ? width_ : length_));
        addVertex(0, 0, legend_.colourIndex);
        addVertex(right_, top, legend_.colourIndex);
        label_.size = std::max(right_, top); // so that lengths stay as they are
    }

    const LegendSpec& legend_;
    std::vector<float> places_; // of the map's colours
    LabelRecord label_;
    const float angle_ = legend_.textRotation * std::numbers::pi_v<float> / 180;
    int tickJustification_ = 0;
    float left_ = 0, bottom_ = 0, length_ = 0, width_ = 0, right_ = 0;
};

} // namespace

LabelRecord layOutLegend(const LegendSpec& legend, const ColourMap& colourMap) {
    return LegendDrawing(legend, colourMap).draw();
}

} // namespace yol
