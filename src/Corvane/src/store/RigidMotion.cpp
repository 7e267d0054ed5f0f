#include "Corvane/src/store/RigidMotion.h"

#include <Eigen/QR>

namespace yol {

RigidMotion::RigidMotion(const std::vector<Face>& faces) {
    double whole = 0;
    for (const Face& face : faces) {
        centre_ += face.middle * face.area.length();
        whole += face.area.length();
    }
    if (!(whole > 0))
        return;
    centre_ = centre_ * (1 / whole);
    const double size = std::sqrt(whole);
    using Vector = Eigen::Matrix<double, 6, 1>;
    Eigen::Matrix<double, 6, 6> products = Eigen::Matrix<double, 6, 6>::Zero();
    Vector right = Vector::Zero();
    double squares = 0;
    for (const Face& face : faces) {
        const double area = face.area.length(), across = face.velocity.dot(face.area) / area;
        if (!(area > 0) || std::isnan(across))
            continue;
        const TripletD normal = face.area / area, turn = (face.middle - centre_).cross(normal) / size;
        const Vector part(normal.x(), normal.y(), normal.z(), turn.x(), turn.y(), turn.z());
        products += area * part * part.transpose();
        right += area * across * part;
        squares += area * across * across;
    }
    if (!(squares > 0))
        return;
    // A ball that turns, or a plane that slides, moves no fluid: of such movements the body has none.
    Eigen::CompleteOrthogonalDecomposition<Eigen::Matrix<double, 6, 6>> solver;
    solver.setThreshold(1e-3);
    solver.compute(products);
    const Vector motion = solver.solve(right);
    atCentre_ = TripletD(motion[0], motion[1], motion[2]);
    rate_ = TripletD(motion[3], motion[4], motion[5]) / size;
    unlike_ = std::max(0., 1 - motion.dot(right) / squares);
}

} // namespace yol
