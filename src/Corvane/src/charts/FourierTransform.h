#pragma once

#include <complex>
#include <span>
#include <vector>

namespace yol {

// X_k = sum of x_j exp(-2 pi i jk / n) for k = 0 to n / 2, unscaled. Takes n log n steps for any length.
std::vector<std::complex<double>> transformReal(std::span<const double> values);

// Temperton's self-sorting prime factor algorithm, in place. Its lengths are the divisors of 720720.
namespace PrimeFactorFFT {

int getEvenLength(int count); // the longest of them that fits; 0 for less than two

// The sign is that of the exponent.
void transform(int sign, std::span<std::complex<double>> values);
std::vector<std::complex<double>> transformReal(int sign, std::span<const double> values); // of an even length

} // namespace PrimeFactorFFT

} // namespace yol
