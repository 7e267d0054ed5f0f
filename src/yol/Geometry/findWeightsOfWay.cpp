#include "findWeightsOfWay.h"

#include <Eigen/Dense>

namespace yol {

static Eigen::Matrix3Xd toMatrix(std::span<const TripletD> places) {
    Eigen::Matrix3Xd matrix(3, places.size());
    for (size_t i = 0; i < places.size(); ++i)
        matrix.col(Eigen::Index(i)) << places[i][0], places[i][1], places[i][2];
    return matrix;
}

static Eigen::Matrix3d toSpread(Eigen::Matrix3Xd& places) {
    places.colwise() -= places.rowwise().mean().eval();
    return places * places.transpose();
}

std::vector<float> findWeightsOfWay(const TripletD& way, std::span<const TripletD> places,
                                    std::span<const TripletD> corners) {
    constexpr double flat = 1e-3; // a single layer tells nothing across it
    Eigen::Matrix3Xd own = toMatrix(corners);
    const Eigen::LLT<Eigen::Matrix3d> size(toSpread(own));
    Eigen::Matrix3Xd around = size.matrixL().solve(toMatrix(places));
    const Eigen::SelfAdjointEigenSolver<Eigen::Matrix3d> axes(toSpread(around));
    Eigen::Vector3d slopes =
        axes.eigenvectors().transpose() * size.matrixL().solve(Eigen::Vector3d(way[0], way[1], way[2]));
    for (Eigen::Index c = 0; c < 3; ++c)
        slopes[c] = axes.eigenvalues()[c] > flat ? slopes[c] / axes.eigenvalues()[c] : 0;
    const Eigen::VectorXf weights = (around.transpose() * (axes.eigenvectors() * slopes)).cast<float>();
    return weights.allFinite() ? std::vector<float>(weights.begin(), weights.end()) : std::vector<float>();
}

} // namespace yol
