/*
 * Turns three lists of gradients into fields of flow quantities: the gradients at one entry are
 * the rows of a 3×3 tensor, which is evaluated in double and stored as float or Triplet.
 * forEachTensor is the loop behind the plain quantities; forEachSwirl builds on it for those that
 * need the real eigenvalue. getSwirlStrength has to run before these, as its two lists are their
 * input. Where the tensor is undefined, so are the results.
 */
#include "TensorEigenizer.h"

#include "yol/Utilities/stoppableFor.h"

#include <Eigen/Eigenvalues>

namespace yol {
namespace {

constexpr size_t grain = 1 << 12;

// The characteristic polynomial λ³ − Pλ² + Qλ − R, shifted by P/3 so that it reads μ³ + pμ + q.
struct Cubic {
    double shift, p, q;

    // Q is the sum of the principal 2×2 minors, got from traces. Example: the rows (1,0,0),
    // (0,0,-2), (0,2,0) have the eigenvalues 1 and ±2i. P = 1, Q = 4 and R = 4 give shift = 1/3, p
    // = 11/3 and q = -74/27.
    explicit Cubic(const Eigen::Matrix3d& a) {
        const double P = a.trace(), Q = 0.5 * (P * P - (a * a).trace()), R = a.determinant();
        shift = P / 3;
        p = Q - P * P / 3;
        q = -2 * P * P * P / 27 + P * Q / 3 - R;
    }
    // Positive for one real root and a complex pair, otherwise all three roots are real.
    double discriminant() const { return p * p * p / 27 + q * q / 4; }
    // The one real root where the discriminant is positive.
    double realRoot() const {
        // Cardano's formula, for a discriminant that is not negative. Taking the sign opposite to
        // q adds both parts of the cube instead of cancelling them. The second term follows from
        // the first, as their product is -p/3; u is 0 only if p and q are 0 too.
        const double u = -std::copysign(std::cbrt(std::fabs(q) / 2 + std::sqrt(discriminant())), q);
        double root = u == 0 ? 0 : u - p / (3 * u);
        // One Newton step removes most of the rounding error; a flat slope would divide by 0.
        const double slope = 3 * root * root + p;
        if (slope != 0)
            root -= (root * root * root + p * root + q) / slope;
        return root;
    }
};

// The direction that both of the most independent two of three vectors are perpendicular to.
Eigen::Vector3d commonNormal(const Eigen::Vector3d& a, const Eigen::Vector3d& b, const Eigen::Vector3d& c) {
    // If the three vectors lie in one plane, all their cross products point along its normal. The
    // longest suffers least from rounding. If all are parallel, the result stays zero.
    Eigen::Vector3d best = a.cross(b);
    for (const Eigen::Vector3d& other : {Eigen::Vector3d(b.cross(c)), Eigen::Vector3d(c.cross(a))})
        if (other.squaredNorm() > best.squaredNorm())
            best = other;
    return best.normalized();
}

void assign(float& out, double value) {
    out = static_cast<float>(value);
}

void assign(Triplet& out, const Eigen::Vector3d& v) {
    out = Triplet(static_cast<float>(v.x()), static_cast<float>(v.y()), static_cast<float>(v.z()));
}

void makeUndefined(float& out) {
    out = UNDEFINED;
}

void makeUndefined(Triplet& out) {
    out = Triplet::undefined();
}

} // namespace

// Row = which gradient, column = its component. The matrix has no usable values unless defined is
// set.
struct TensorEigenizer::Tensor {
    bool defined;
    Eigen::Matrix3d a;

    Eigen::Vector3d vorticity() const { return {a(2, 1) - a(1, 2), a(0, 2) - a(2, 0), a(1, 0) - a(0, 1)}; }
};

// For the real eigenvalue: eigenvector is the right one, normal the left one, which is
// perpendicular to the plane of the complex pair. Both have unit length, or are zero.
struct TensorEigenizer::Swirl {
    double strength;
    Eigen::Vector3d vorticity, eigenvector, normal;
};

// Keeps only the addresses: the three lists must outlive this object.
TensorEigenizer::TensorEigenizer(size_t n, const TripletYOLVector& gradU, const TripletYOLVector& gradV,
                                 const TripletYOLVector& gradW)
    : n_(n), gradients_{&gradU, &gradV, &gradW} {}

TensorEigenizer::Tensor TensorEigenizer::tensorAt(size_t i) const {
    Tensor t{true, {}};
    for (int row = 0; row < 3; ++row) {
        const TripletYOLVector& gradient = *gradients_[row];
        // A list that is too short counts as undefined here, so the gradients may differ in
        // length.
        if (i >= gradient.size() || gradient[i].hasInvalidComponent())
            return {false, {}};
        for (int column = 0; column < 3; ++column)
            t.a(row, column) = gradient[i][column];
    }
    return t;
}

template <class List, class F>
void TensorEigenizer::forEachTensor(List& out, F value) const {
    // Sized before the loop, since the ranges then write to their own entries only.
    out.resize(n_);
    stoppableFor(n_, grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i)
            if (const Tensor t = tensorAt(i); t.defined)
                assign(out[i], value(t, i));
            else
                makeUndefined(out[i]);
    });
}

void TensorEigenizer::getDivergence(FloatYOLVector& out) const {
    forEachTensor(out, [](const Tensor& t, size_t) { return t.a.trace(); });
}

void TensorEigenizer::getInvariantQ(FloatYOLVector& out) const {
    forEachTensor(out, [](const Tensor& t, size_t) {
        const double trace = t.a.trace();
        return 0.5 * (trace * trace - (t.a * t.a).trace());
    });
}

void TensorEigenizer::getDiscrim(FloatYOLVector& out) const {
    forEachTensor(out, [](const Tensor& t, size_t) { return Cubic(t.a).discriminant(); });
}

void TensorEigenizer::get2ndEValSymmTT(FloatYOLVector& out) const {
    forEachTensor(out, [](const Tensor& t, size_t) {
        const Eigen::Matrix3d square = t.a * t.a;
        Eigen::SelfAdjointEigenSolver<Eigen::Matrix3d> solver;
        // Eigenvalues come in rising order, so [1] is the middle one. The matrix is the symmetric
        // part of the squared tensor. For the example at Cubic the square is diagonal with 1, -4,
        // -4, which gives -4.
        solver.computeDirect(0.5 * (square + square.transpose()), Eigen::EigenvaluesOnly);
        return solver.eigenvalues()[1];
    });
}

void TensorEigenizer::getVorticity(TripletYOLVector& out) const {
    forEachTensor(out, [](const Tensor& t, size_t) { return t.vorticity(); });
}

void TensorEigenizer::getHelicity(const TripletYOLVector& velocity, FloatYOLVector& out) const {
    forEachTensor(out, [&](const Tensor& t, size_t i) -> double {
        if (i >= velocity.size() || velocity[i].hasInvalidComponent())
            return UNDEFINED;
        const Triplet& v = velocity[i];
        return t.vorticity().dot(Eigen::Vector3d(v.x(), v.y(), v.z()));
    });
}

void TensorEigenizer::getSwirlStrength(FloatYOLVector& swirl, FloatYOLVector& real) const {
    swirl.resize(n_);
    real.resize(n_);
    stoppableFor(n_, grain, [&](size_t begin, size_t end) {
        for (size_t i = begin; i < end; ++i) {
            // Three outcomes: both undefined without a tensor; swirl 0 and real undefined if all
            // eigenvalues are real; both set if there is a complex pair.
            swirl[i] = real[i] = UNDEFINED;
            const Tensor t = tensorAt(i);
            if (!t.defined)
                continue;
            const Cubic cubic(t.a);
            swirl[i] = 0;
            // Written as a negation so that NaN ends here too; realRoot needs a positive
            // discriminant.
            if (!(cubic.discriminant() > 0))
                continue;
            const double root = cubic.realRoot();
            // The imaginary part of the complex pair, whose real part is -root/2 in the shifted
            // cubic. The example at Cubic has root = 2/3: 0.75 · 4/9 + 11/3 = 4, so the swirl is
            // 2, and real becomes 2/3 + 1/3 = 1. Rounding must not bring a negative number to the
            // root.
            swirl[i] = static_cast<float>(std::sqrt(std::max(0.0, 0.75 * root * root + cubic.p)));
            real[i] = static_cast<float>(root + cubic.shift);
        }
    });
}

template <class List, class F>
void TensorEigenizer::forEachSwirl(const FloatYOLVector& swirl, const FloatYOLVector& real, List& out, F value) const {
    forEachTensor(out, [&](const Tensor& t, size_t i) {
        const Eigen::Vector3d zero = Eigen::Vector3d::Zero();
        // Without swirl the callers get zeros, hence a result of 0 and not an undefined one.
        if (i >= swirl.size() || i >= real.size() || swirl[i] == 0 || !isDefined(swirl[i]) || !isDefined(real[i]))
            return value(Swirl{0, zero, zero, zero});
        // Subtracting its eigenvalue makes the tensor singular. What is perpendicular to all rows
        // is then the right eigenvector, and to all columns the left one. So real must stem from
        // the same gradients.
        const Eigen::Matrix3d m = t.a - double(real[i]) * Eigen::Matrix3d::Identity();
        Swirl s{swirl[i], t.vorticity(), commonNormal(m.row(0), m.row(1), m.row(2)),
                commonNormal(m.col(0), m.col(1), m.col(2))};
        // Cross products leave the sign open; both directions are turned to the side of the
        // vorticity, so that neighbouring entries can be compared.
        for (Eigen::Vector3d* direction : {&s.eigenvector, &s.normal})
            if (direction->dot(s.vorticity) < 0)
                *direction = -*direction;
        return value(s);
    });
}

void TensorEigenizer::getSwirlNormal(const FloatYOLVector& swirl, const FloatYOLVector& real,
                                     TripletYOLVector& out) const {
    forEachSwirl(swirl, real, out, [](const Swirl& s) -> Eigen::Vector3d { return s.strength * s.normal; });
}

void TensorEigenizer::getEVecReal(const FloatYOLVector& swirl, const FloatYOLVector& real,
                                  TripletYOLVector& out) const {
    forEachSwirl(swirl, real, out, [](const Swirl& s) -> Eigen::Vector3d { return s.strength * s.eigenvector; });
}

void TensorEigenizer::getSwirlStretchRate(const FloatYOLVector& swirl, const FloatYOLVector& real,
                                          FloatYOLVector& out) const {
    // The product of the unit vectors is the cosine between them: the full strength if the axis is
    // normal to the swirl plane, less if it leans.
    forEachSwirl(swirl, real, out, [](const Swirl& s) { return s.strength * s.eigenvector.dot(s.normal); });
}

void TensorEigenizer::getNormEigenHelicity(const FloatYOLVector& swirl, const FloatYOLVector& real,
                                           FloatYOLVector& out) const {
    // Not scaled by the strength, and not negative, since the normal was turned towards the
    // vorticity.
    forEachSwirl(swirl, real, out, [](const Swirl& s) { return s.vorticity.dot(s.normal); });
}

void TensorEigenizer::getRealEigenHelicity(const FloatYOLVector& swirl, const FloatYOLVector& real,
                                           FloatYOLVector& out) const {
    forEachSwirl(swirl, real, out, [](const Swirl& s) { return s.vorticity.dot(s.eigenvector); });
}

} // namespace yol
