/*
 * Finds weights that turn the values at some places into the change of a field along a way, by a
 * least squares fit with Eigen. Both fits first divide all lengths by the Cholesky factor of the
 * spread of the corners. The linear one centres the places on their mean and serves one way or all
 * three axes at once. The parabola keeps its origin, solves for nine terms and lets near places
 * count more. A result that is not finite becomes an empty list.
 */
#include "findWeightsOfWay.h"

#include <Eigen/Dense>

namespace yol {

static Eigen::Matrix3Xd toMatrix(std::span<const TripletD> places) {
    Eigen::Matrix3Xd matrix(3, places.size());
    for (size_t i = 0; i < places.size(); ++i)
        matrix.col(Eigen::Index(i)) << places[i][0], places[i][1], places[i][2];
    return matrix;
}

// Centres the places in the caller's matrix, too, which findWeights relies on when it uses
// `around` again. Without eval() the mean would change while the columns are being shifted.
static Eigen::Matrix3d toSpread(Eigen::Matrix3Xd& places) {
    places.colwise() -= places.rowwise().mean().eval();
    return places * places.transpose();
}

// Of each place, for each of the ways; empty when nothing can be told.
template <class Ways>
static Eigen::Matrix<float, Eigen::Dynamic, Ways::ColsAtCompileTime>
findWeights(const Ways& ways, std::span<const TripletD> places, std::span<const TripletD> corners) {
    constexpr double flat = 1e-3; // a single layer tells nothing across it
    Eigen::Matrix3Xd own = toMatrix(corners);
    const Eigen::LLT<Eigen::Matrix3d> size(toSpread(own));
    // Measured so, the corners have a spread of 1 in each direction, and `flat` is a part of that.
    Eigen::Matrix3Xd around = size.matrixL().solve(toMatrix(places));
    const Eigen::SelfAdjointEigenSolver<Eigen::Matrix3d> axes(toSpread(around));
    Ways slopes = axes.eigenvectors().transpose() * size.matrixL().solve(ways);
    // Divides by the spread along each axis. With all places in one layer that is 0 across it, so
    // this part of the way gets no weight instead of an infinite one.
    for (Eigen::Index c = 0; c < 3; ++c)
        if (axes.eigenvalues()[c] > flat)
            slopes.row(c) /= axes.eigenvalues()[c];
        else
            slopes.row(c).setZero();
    Eigen::Matrix<float, Eigen::Dynamic, Ways::ColsAtCompileTime> weights =
        (around.transpose() * (axes.eigenvectors() * slopes)).template cast<float>();
    if (!weights.allFinite())
        weights.resize(0, Ways::ColsAtCompileTime);
    return weights;
}

std::vector<float> findWeightsOfWay(const TripletD& way, std::span<const TripletD> places,
                                    std::span<const TripletD> corners) {
    const Eigen::VectorXf weights = findWeights(Eigen::Vector3d(way[0], way[1], way[2]), places, corners);
    return {weights.begin(), weights.end()};
}

std::vector<Triplet> findWeightsOfSlopes(std::span<const TripletD> places, std::span<const TripletD> corners) {
    // The columns of the identity are the three ways, so column 0 of the weights belongs to x, 1
    // to y and 2 to z.
    const auto weights = findWeights(Eigen::Matrix3d(Eigen::Matrix3d::Identity()), places, corners);
    std::vector<Triplet> slopes;
    for (Eigen::Index i = 0; i < weights.rows(); ++i)
        slopes.emplace_back(weights(i, 0), weights(i, 1), weights(i, 2));
    return slopes;
}

namespace {

using Parabola = Eigen::Matrix<double, 9, 1>; // how much each of its terms counts

// Half the squares, then the mixed products: (1, 2, 0) gives 0 0 0, 0.5 2 0, 2 0 0.
Parabola bendsOf(const Eigen::Vector3d& way) {
    Parabola terms;
    terms << 0, 0, 0, way.cwiseAbs2() / 2, way[0] * way[1], way[1] * way[2], way[2] * way[0];
    return terms;
}

Parabola termsOf(const Eigen::Vector3d& way) {
    Parabola terms = bendsOf(way);
    terms.head<3>() = way;
    return terms;
}

} // namespace

// There is no constant term, so the weights apply to values less that in the middle.
std::vector<float> findWeightsOfParabola(const TripletD& way, const TripletD& bendOnly,
                                         std::span<const TripletD> places, std::span<const TripletD> corners) {
    constexpr double nearest = 0.2;   // nearer places count no more than this
    constexpr double rounding = 0.01; // of the terms: two places in a line tell no bend
    Eigen::Matrix3Xd own = toMatrix(corners);
    const Eigen::LLT<Eigen::Matrix3d> size(toSpread(own));
    const auto inSize = [&](const TripletD& of) -> Eigen::Vector3d {
        return size.matrixL().solve(Eigen::Vector3d(of[0], of[1], of[2]));
    };
    using Terms = Eigen::Matrix<double, 9, Eigen::Dynamic>;
    Terms terms(9, places.size());
    Eigen::VectorXd counts(places.size());
    for (Eigen::Index i = 0; i < counts.size(); ++i) {
        const Eigen::Vector3d place = inSize(places[size_t(i)]);
        // A place at 0.5 counts 2, one at 0.1 counts 5 like one at 0.2, and one in the middle does
        // not divide by 0.
        counts[i] = 1 / std::max(place.norm(), nearest);
        terms.col(i) = termsOf(place) * counts[i];
    }
    const Parabola change = termsOf(inSize(way)) + bendsOf(inSize(bendOnly));
    Eigen::CompleteOrthogonalDecomposition<Terms> parts;
    parts.setThreshold(rounding);
    // The columns were scaled by `counts`, so the solution of least norm must be scaled by them
    // again to fit the values themselves.
    const Eigen::VectorXf weights = parts.compute(terms).solve(change).cwiseProduct(counts).cast<float>();
    return weights.allFinite() ? std::vector<float>(weights.begin(), weights.end()) : std::vector<float>();
}

} // namespace yol
