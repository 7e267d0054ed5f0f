#pragma once

// Places in the model, as the viewer's tools read and write them. Lengths are in base units unless they are texts.

#include "yol/GuiProxy/ParamMap.h"
#include "yol/GuiWidgets/Ranges.h"

#include <array>
#include <QVector3D>
#include <vector>

struct PickData;

UnitsOffer lengthUnits();
QString lengthText(double length); // in the preferred units: "25 [mm]"
QString pointText(QVector3D point);
// A number with or without units, or an expression. Nothing when it has no value in these units.
std::optional<double> readQuantity(const QString& text, const UnitsOffer& units);
std::optional<QVector3D> readPoint(const QString& text);

// A point picked on that object in the current view, which may be an unrolled one.
std::optional<QVector3D> convertPickToCartesian(std::vector<float> picked, const PickData& object);

// A point's place along an axis and its distance from it. Nothing unless the axis is two different points.
std::vector<float> toAxialRadial(const std::vector<float>& point, const QString& axisFrom, const QString& axisTo);

// The box around the loaded meshes.
struct DomainBox {
    static DomainBox current();

    struct AxisDistance {
        int axis;
        float distance; // from the middle, in parts of the extent: 0.5 on a face or beyond, 0 on an axis without extent
    };
    std::array<AxisDistance, 3> distancesFromMiddle(QVector3D point) const; // ascending
    Range along(QVector3D direction) const;                                 // of direction · point within the box

    QVector3D min, max;
};

// Where a point, line or plane is, and the parameters that put it elsewhere.
class Placement {
  public:
    static std::optional<Placement> of(const QString& path); // nothing when it cannot be read or not be moved

    ParamMap movedBy(QVector3D shift) const;
    std::optional<QVector3D> normal() const { return normal_; } // of a plane, of length 1
    double distance() const;                                    // of a plane from the origin
    QString coordinate() const { return coordinate_; }          // "X" for a YZ plane; empty for oblique ones

  private:
    static std::optional<Placement> ofPoints(const ParamMap& object, const QStringList& names);
    static std::optional<Placement> ofPlane(const ParamMap& plane);

    std::map<QString, QVector3D> points_;
    std::optional<QVector3D> normal_;
    QString coordinate_;
};

inline const QStringList axisPlaneOptions = {"YZ Plane", "ZX Plane", "XY Plane"}; // by the axis of their normal
inline const QStringList axisNames = {"X", "Y", "Z"};
