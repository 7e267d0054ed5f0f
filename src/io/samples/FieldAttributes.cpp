/*
 * Finds the range of a field's values and turns it, with the field's description, into the
 * attribute texts of its data set. Values are scanned in parallel blocks, each with its own
 * FieldRange, and include merges first values into blocks and then blocks into the result. Without
 * values the range stays unknown.
 */
#include "io/samples/FieldAttributes.h"

#include "yol/Utilities/parallelFor.h"
#include "yol/Utilities/StringUtilities.h"

#include <algorithm>
#include <cmath>

namespace resultswriter {

namespace {

template <class T>
FieldRange findRange(std::span<const T> values, int components) {
    constexpr size_t blockSize = 100000;
    const size_t count = values.size() / components;
    // Rounds up, so 250000 values get 3 blocks. Each call fills just the block its begin falls in,
    // so threads share no range and need no lock.
    std::vector<FieldRange> blocks((count + blockSize - 1) / blockSize);
    yol::parallelFor(count, blockSize, [&](size_t begin, size_t end) {
        FieldRange& range = blocks[begin / blockSize];
        for (size_t i = begin; i < end; ++i) {
            FieldRange value;
            double square = 0;
            for (int c = 0; c < components; ++c) {
                const double component = values[i * components + c];
                value.componentMinimum[c] = value.componentMaximum[c] = component;
                square += component * component;
            }
            // A single component keeps its sign, but a vector counts by its magnitude: (3, -4, 0)
            // gives 5, with -4 only in the component range. At most 3 components fit.
            value.minimum = value.maximum = components == 1 ? value.componentMinimum[0] : std::sqrt(square);
            range.include(value);
        }
    });
    FieldRange result;
    for (const FieldRange& block : blocks)
        result.include(block);
    return result;
}

template <class Numbers>
std::string list(const Numbers& numbers) {
    return yol::StringUtilities::numbersToString(std::vector<float>(std::begin(numbers), std::end(numbers)), " ");
}

} // namespace

void FieldRange::include(const FieldRange& other) {
    // An unknown range must not take part in min and max, as its placeholder would win every
    // maximum. A NaN also counts as unknown, so such a value is skipped once others are known.
    if (!isKnown()) {
        *this = other;
        return;
    }
    if (!other.isKnown())
        return;
    minimum = std::min(minimum, other.minimum);
    maximum = std::max(maximum, other.maximum);
    for (int c = 0; c < 3; ++c) {
        componentMinimum[c] = std::min(componentMinimum[c], other.componentMinimum[c]);
        componentMaximum[c] = std::max(componentMaximum[c], other.componentMaximum[c]);
    }
}

FieldRange rangeOf(std::span<const float> values, int components) {
    return findRange(values, components);
}
FieldRange rangeOf(std::span<const double> values, int components) {
    return findRange(values, components);
}

std::vector<std::string> fieldAttributes(const FieldDescription& field, const FieldRange& range) {
    std::vector<std::string> attributes;
    if (field.components == 3) {
        attributes.push_back("COMPMIN=" + list(range.componentMinimum));
        attributes.push_back("COMPMAX=" + list(range.componentMaximum));
    }
    attributes.push_back("DIMENSIONS=" + list(field.dimensions));
    // Values are written as floats. The placeholder of an unknown range is the greatest float and
    // so survives the conversion.
    attributes.push_back("MIN=" + list(std::array{range.minimum}));
    attributes.push_back("MAX=" + list(std::array{range.maximum}));
    attributes.push_back("HOW=ARRAY");
    attributes.push_back("QUANTITY=" + field.quantity);
    attributes.push_back("USERLEVEL=" + std::to_string(field.userLevel));
    attributes.push_back("WHATALIAS=" + field.name);
    return attributes;
}

} // namespace resultswriter
