#pragma once

#include "yol/DataHandling/TripletYOLVector.h"

namespace yol {

// What the velocity gradient tells about vortices, point by point. Row i of the tensor A at a point is the gradient of
// velocity component i. Each query fills a list of n values in one parallel pass; undefined input gives an undefined
// value. The gradients are not copied: they must outlive this object.
class TensorEigenizer {
  public:
    TensorEigenizer(size_t n, const TripletYOLVector& gradU, const TripletYOLVector& gradV,
                    const TripletYOLVector& gradW);

    void getDivergence(FloatYOLVector& out) const;
    void getInvariantQ(FloatYOLVector& out) const;    // ½((trace A)² − trace A²)
    void getDiscrim(FloatYOLVector& out) const;       // positive exactly where two eigenvalues are complex
    void get2ndEValSymmTT(FloatYOLVector& out) const; // middle eigenvalue of S² + Ω²
    void getVorticity(TripletYOLVector& out) const;
    void getHelicity(const TripletYOLVector& velocity, FloatYOLVector& out) const;

    // Imaginary part of the complex eigenvalues, and the real eigenvalue. Where all three are real: 0 and undefined.
    void getSwirlStrength(FloatYOLVector& swirl, FloatYOLVector& real) const;

    // These take the results of getSwirlStrength and are 0 where nothing swirls. Eigenvector and normal of the plane
    // of swirl point to the side of the vorticity, so that neighbouring points agree.
    void getSwirlNormal(const FloatYOLVector& swirl, const FloatYOLVector& real, TripletYOLVector& out) const;
    void getEVecReal(const FloatYOLVector& swirl, const FloatYOLVector& real, TripletYOLVector& out) const;
    void getSwirlStretchRate(const FloatYOLVector& swirl, const FloatYOLVector& real, FloatYOLVector& out) const;
    void getNormEigenHelicity(const FloatYOLVector& swirl, const FloatYOLVector& real, FloatYOLVector& out) const;
    void getRealEigenHelicity(const FloatYOLVector& swirl, const FloatYOLVector& real, FloatYOLVector& out) const;

  private:
    struct Tensor;
    struct Swirl;
    Tensor tensorAt(size_t i) const;
    template <class List, class F>
    void forEachTensor(List& out, F value) const;
    template <class List, class F>
    void forEachSwirl(const FloatYOLVector& swirl, const FloatYOLVector& real, List& out, F value) const;

    size_t n_;
    const TripletYOLVector* gradients_[3];
};

} // namespace yol
