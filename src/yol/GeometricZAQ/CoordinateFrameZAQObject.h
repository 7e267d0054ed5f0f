#pragma once

#include "yol/DataHandling/Triplet.h"
#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/ZAQCore/ZAQObjectClass.h"

#include <array>

namespace yol {

// COORDINATE FRAME: an origin and three axes that other objects can be laid out by.
class CoordinateFrameZAQObject : public ZAQObjectClass<CoordinateFrameZAQObject, GeometricZAQObject> {
  public:
    void calculate(const std::string& event) override;

    struct Frame {
        Triplet origin{0, 0, 0};
        std::array<Triplet, 3> axes{Triplet{1, 0, 0}, Triplet{0, 1, 0}, Triplet{0, 0, 1}};

        // Its origin, a point on its third axis, and one in the plane of the first and third. yol::data::invalid when
        // they lie on one line.
        static Frame make(const std::string& name, const Triplet& origin, const Triplet& onAxis3,
                          const Triplet& inPlane13);
    };
    Frame getFrame() const; // throws yol::data::invalid when the points give no frame

    // "Frame 1_Z": the third axis of "Frame 1". "Global" is the frame of all coordinates. False when there is no such
    // frame or axis.
    static bool parseCFString(const std::string& frameAndAxis, Triplet& origin, Triplet& direction);

  private:
    void drawAxes();
};

} // namespace yol
