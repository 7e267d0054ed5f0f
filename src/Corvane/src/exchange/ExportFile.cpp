/*
 * Formats long lists on many threads while keeping their order in the file, and turns numbers into
 * text with std::to_chars, which does not depend on the locale.
 */
#include "Corvane/src/exchange/ExportFile.h"

#include "Corvane/src/exchange/ExportKinds.h"
#include "yol/Error/ProgressTracker.h"
#include "yol/Utilities/parallelFor.h"

namespace yol {

namespace {

constexpr size_t blockSize = 2048, blocksAtOnce = 64;
constexpr int highestPrecision = 50;

} // namespace

void ExportFile::writeItems(size_t count, const std::function<void(std::string&, size_t)>& addItem) {
    // That is 2048 * 64 = 131072 items, and the count of batches is rounded up: 300000 items take
    // 3.
    constexpr size_t batchSize = blockSize * blocksAtOnce;
    ProgressTracker progress(UserMsg("Export"), false);
    progress.add("Write", 1, static_cast<int>((count + batchSize - 1) / batchSize));
    progress.start("Write");
    struct alignas(64) Block { // a cache line of its own
        std::string text;
    };
    std::vector<Block> blocks(blocksAtOnce);
    for (size_t first = 0; first < count; first += batchSize) {
        parallelFor(std::min(batchSize, count - first), blockSize, [&](size_t begin, size_t end) {
            // Each range has a text of its own, so no lock is needed. This relies on ranges that
            // start at multiples of the block size: 4096 goes to block 2.
            for (size_t i = begin; i < end; ++i)
                addItem(blocks[begin / blockSize].text, first + i);
        });
        for (Block& block : blocks) {
            write(block.text);
            block.text.clear();
        }
        progress.increment();
    }
}

NumberFormat::NumberFormat(const ZAQObject& settings, std::chars_format style)
    : style_(style), precision_(settings.getIntValue("Precision")) {
    if (precision_ < 0 || precision_ > highestPrecision)
        refuseExport(UserMsg("The 'Precision' may be from 0 to %1, not %2.").arg(highestPrecision).arg(precision_));
}

void NumberFormat::add(std::string& text, double value) const {
    // Enough for the scientific style: sign, digit, point, 50 decimals and an exponent of five
    // characters make 58 of the 66.
    char digits[highestPrecision + 16];
    const char* end = std::to_chars(digits, std::end(digits), value + 0.0, style_, precision_).ptr; // no -0
    text.append(digits, static_cast<size_t>(end - digits));
}

void addInteger(std::string& text, long long value) {
    char digits[24];
    text.append(digits, static_cast<size_t>(std::to_chars(digits, std::end(digits), value).ptr - digits));
}

} // namespace yol
