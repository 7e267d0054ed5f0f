#pragma once

#include "yol/GuiWidgets/ParamWgt.h"
#include "yol/Utilities/ColourMap.h"

// The points of a colour map as a bar with markers, position 1 at the top. A click on the bar inserts a point, a marker
// is dragged or deleted; the two ends stay. Of a zebra map only the first two points count: its colours.
class ColourMapPanel : public ParamWgt {
    Q_OBJECT
  public:
    ColourMapPanel(QWidget* parent, const QString& name);

    const yol::ColourMap& colourMap() const { return map_; }
    void setZebraDivisions(int divisions); // 0 for a gradient
    void setEditable(bool isEditable) { isEditable_ = isEditable; }

    yol::ColourMap::Point selectedPoint() const;
    void selectPoint(float position);
    void selectNeighbour(int direction); // upwards for 1; round the ends

    // These work on the selected point, and count as edits of the user.
    bool canChangePoints() const { return isEditable_ && divisions_ == 0; }
    bool isSelectionMovable() const { return isMovable(selected_); }
    bool canInsert() const;
    void insertPoint(); // halfway to its neighbour
    void deletePoint();
    void movePoint(float position); // in the place of one that is there
    void setPointColour(const yol::Colour& colour);
    void distribute();

    QPoint markerAt(float position) const;
    QSize sizeHint() const override;

  Q_SIGNALS:
    void pointSelected();                 // or changed
    void basicColourAsked(int direction); // with the keys Left and Right

  protected:
    void doSetValue(const QString& value) override;
    void paintEvent(QPaintEvent* event) override;
    void keyPressEvent(QKeyEvent* event) override;
    void mousePressEvent(QMouseEvent* event) override;
    void mouseMoveEvent(QMouseEvent* event) override;
    void mouseReleaseEvent(QMouseEvent* event) override;
    void contextMenuEvent(QContextMenuEvent* event) override;

  private:
    int markerCount() const;
    int markerUnder(const QPoint& place) const; // -1 for none
    bool isMovable(int index) const { return canChangePoints() && index > 0 && index < markerCount() - 1; }
    float positionAt(int y) const;
    float halfwayToNeighbour() const;
    void addPoint(float position);
    void take(const yol::ColourMap& map, float selectedPosition);

    yol::ColourMap map_;
    int selected_ = 0, divisions_ = 0, hovered_ = -1;
    bool isEditable_ = true, isDragging_ = false;
};
