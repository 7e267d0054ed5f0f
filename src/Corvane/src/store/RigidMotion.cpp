/*
 * Fits the velocity and spin of a rigid body to fluid velocities on faces: the constructor sums
 * the faces into six equations about their centre, solves them and keeps the share of squares left
 * over.
 */
#include "Corvane/src/store/RigidMotion.h"

#include <Eigen/QR>

namespace yol {

RigidMotion::RigidMotion(const std::vector<Face>& faces, double along) {
    double whole = 0;
    for (const Face& face : faces) {
        centre_ += face.middle * face.area.length();
        whole += face.area.length();
    }
    if (!(whole > 0))
        return;
    centre_ = centre_ * (1 / whole);
    // Divides the arms, so that turning and moving have like magnitudes under the threshold below;
    // rate_ undoes it.
    const double size = std::sqrt(whole);
    using Vector = Eigen::Matrix<double, 6, 1>;
    Eigen::Matrix<double, 6, 6> products = Eigen::Matrix<double, 6, 6>::Zero();
    Vector right = Vector::Zero();
    double squares = 0;
    for (const Face& face : faces) {
        const double area = face.area.length();
        // One value that is not a number would spoil all sums.
        if (!(area > 0) || std::isnan(face.velocity.length()))
            continue;
        const auto count = [&](const TripletD& direction, double weight) {
            // Spin · (arm × direction) is the speed that the spin gives along the direction.
            const TripletD turn = (face.middle - centre_).cross(direction) / size;
            const Vector part(direction.x(), direction.y(), direction.z(), turn.x(), turn.y(), turn.z());
            const double speed = face.velocity.dot(direction);
            products += weight * part * part.transpose();
            right += weight * speed * part;
            squares += weight * speed * speed;
        };
        // With along 0.25 and area 2, this counts 1.5 and each axis 0.5: together 2 across the
        // face and 0.5 along it.
        count(face.area / area, area * (1 - along));
        if (along > 0)
            for (const TripletD& axis : {TripletD(1, 0, 0), TripletD(0, 1, 0), TripletD(0, 0, 1)})
                count(axis, area * along);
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
    // With squares of 100 and 90 of them met by the motion, 0.1 remains; rounding can't push it
    // below 0.
    unlike_ = std::max(0., 1 - motion.dot(right) / squares);
}

} // namespace yol
