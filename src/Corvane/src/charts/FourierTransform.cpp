/*
 * Turns real samples into the unscaled lines of their spectrum, from zero up to half the length.
 * The free transformReal takes any length and leaves those with a large prime factor to a
 * convolution. PrimeFactorFFT wants an even length from getEvenLength, splits it into factors
 * without a common divisor and transforms by one after another in place; its sign gives the
 * direction of rotation.
 */
#include "Corvane/src/charts/FourierTransform.h"

#include "yol/Utilities/FieldValues.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>
#include <bit>
#include <numbers>
#include <numeric>
#include <unsupported/Eigen/FFT>

namespace yol {

namespace {

using Complex = std::complex<double>;

Complex turned(double revolutions) {
    return std::polar(1., 2 * std::numbers::pi * revolutions);
}

// The number must not be 0, which would never leave the inner loop; transformReal deals with short
// input before. Up to 31, 62 passes as 2 * 31, but 37 does not.
bool hasOnlyFactorsUpTo(size_t number, size_t largest) {
    for (size_t factor = 2; factor <= largest; ++factor) {
        while (number % factor == 0)
            number /= factor;
    }
    return number == 1;
}

// Bluestein's method: jk = (j^2 + k^2 - (k - j)^2) / 2 makes the transform a convolution, which may have any length.
std::vector<Complex> transformByConvolution(std::span<const double> values) {
    const size_t count = values.size(), lines = count / 2 + 1;
    // For 1009 values there are 505 lines, together 1514: eighth is 256, parts 6 and length 1536.
    // Seven parts become eight, to avoid a factor of 7.
    const size_t eighth = std::max<size_t>(std::bit_ceil(count + lines) / 8, 1); // factors of 2 are the fastest
    const size_t parts = (count + lines + eighth - 1) / eighth;
    const size_t length = (parts == 7 ? 8 : parts) * eighth;

    using Buffer = std::vector<Complex, UnfilledAllocator<Complex>>; // fresh small pages would cost more than the sums
    Buffer chirp(count), factor(length), signal(length), kernel(length);
    parallelFor(count, 1 << 16, [&](size_t begin, size_t end) {
        for (size_t j = begin; j < end; ++j) {
            // The chirp repeats when j * j grows by 2 * count, so the remainder, taken in
            // integers, keeps the angle precise for a large j.
            chirp[j] = turned(-double(j * j % (2 * count)) / double(2 * count));
            factor[j] = values[j] * chirp[j];
        }
    });
    Eigen::FFT<double> kit;
    kit.fwd(signal.data(), factor.data(), Eigen::Index(length));

    // The kernel needs zeros between its two ends. Negative differences k - j wrap round to the
    // back, so -1 stands at length - 1.
    std::ranges::fill(factor, 0);
    for (size_t j = 0; j < count; ++j)
        factor[(length - j) % length] = std::conj(chirp[j]);
    for (size_t j = 0; j < lines; ++j)
        factor[j] = std::conj(chirp[j]);
    kit.fwd(kernel.data(), factor.data(), Eigen::Index(length));

    // Backwards is forwards between two conjugations, and needs no table of its own so.
    for (size_t k = 0; k < length; ++k)
        factor[k] = std::conj(signal[k] * kernel[k]);
    kit.fwd(signal.data(), factor.data(), Eigen::Index(length));
    std::vector<Complex> result(lines);
    for (size_t k = 0; k < lines; ++k)
        result[k] = chirp[k] * std::conj(signal[k]) / double(length);
    return result;
}

// All transforms of one factor's length. Their roots are rotated so that the results come out in their order.
void transformFactor(int sign, size_t factor, std::span<Complex> values) {
    // The factor must lie between 2 and 16 and share no divisor with others, or the search for
    // rotation never ends. With 12 values and factor 4, others is 3, rotation 3 (9 % 4 is 1) and
    // stride 9, so the first group is 0, 9, 6, 3.
    const size_t count = values.size(), others = count / factor;
    size_t rotation = 1;
    while (rotation * others % factor != 1)
        ++rotation;
    const size_t stride = rotation * others;
    Complex roots[16], taken[16];
    size_t places[16];
    for (size_t j = 0; j < factor; ++j)
        roots[j] = turned((sign < 0 ? -1. : 1.) * double(j * rotation % factor) / double(factor));

    for (size_t first = 0; first < count; first += factor) {
        for (size_t j = 0; j < factor; ++j) {
            places[j] = (first + j * stride) % count;
            // Copied first, since the sums overwrite the same places.
            taken[j] = values[places[j]];
        }
        for (size_t k = 0; k < factor; ++k) {
            Complex sum = 0;
            for (size_t j = 0; j < factor; ++j)
                sum += taken[j] * roots[j * k % factor];
            values[places[k]] = sum;
        }
    }
}

} // namespace

std::vector<Complex> transformReal(std::span<const double> values) {
    if (values.size() < 2)
        return {values.begin(), values.end()};
    if (!hasOnlyFactorsUpTo(values.size(), 31)) // Eigen's time grows with the square of a prime factor
        return transformByConvolution(values);
    Eigen::FFT<double> kit({}, Eigen::FFT<double>::HalfSpectrum);
    std::vector<Complex> lines(values.size() / 2 + 1);
    kit.fwd(lines.data(), values.data(), Eigen::Index(values.size()));
    return lines;
}

// Finds the largest even divisor of longest, 720720, that does not exceed count: 1000 gives 990. A
// count below 2 gives 0.
int PrimeFactorFFT::getEvenLength(int count) {
    constexpr int longest = 16 * 9 * 5 * 7 * 11 * 13;
    int length = std::clamp(count, 0, longest) / 2 * 2;
    while (length > 0 && longest % length != 0)
        length -= 2;
    return length;
}

void PrimeFactorFFT::transform(int sign, std::span<Complex> values) {
    size_t left = values.size();
    for (const size_t factor : {16, 13, 11, 9, 8, 7, 5, 4, 3, 2}) {
        // The gcd test also passes over an empty span, with which transformFactor would not end.
        if (left % factor != 0 || std::gcd(values.size() / factor, factor) != 1)
            continue;
        left /= factor;
        transformFactor(sign, factor, values);
    }
}

// Even and odd samples are transformed together, as the two parts of complex numbers.
std::vector<Complex> PrimeFactorFFT::transformReal(int sign, std::span<const double> values) {
    const size_t half = values.size() / 2;
    std::vector<Complex> pairs(half), lines;
    for (size_t j = 0; j < half; ++j)
        pairs[j] = {values[2 * j], values[2 * j + 1]};
    transform(sign, pairs);
    // Separates the two parts again. Samples 1 and 2 make the pair 1+2i, with even part 1 and odd
    // part 2; the lines are 1 + 2 = 3 and, after half a turn, 1 - 2 = -1.
    for (size_t k = 0; k <= half && half > 0; ++k) {
        const Complex own = pairs[k % half], mirrored = std::conj(pairs[(half - k) % half]);
        const Complex shift = turned((sign < 0 ? -1. : 1.) * double(k) / double(values.size()));
        lines.push_back(0.5 * (own + mirrored) + Complex(0, -0.5) * shift * (own - mirrored));
    }
    return lines;
}

} // namespace yol
