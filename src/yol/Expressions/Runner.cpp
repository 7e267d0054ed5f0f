/*
 * Executes a compiled program over all points, block by block. computeUniforms() comes first,
 * since its values go into the Inputs that the steps read as constants. runEvaluation() and
 * runTotals() then split the points into chunks; each chunk gets its own BlockRunner, which runs
 * every step on one block before it goes to the next, so a register holds only the current block.
 * The chunks share the code and the inputs, which are only read.
 */
#include "yol/Expressions/Runner.h"

#include "yol/Expressions/Kernels.h"
#include "yol/Utilities/parallelFor.h"

#include <algorithm>

namespace yol::expressions {

namespace {

constexpr size_t chunkSize = 1 << 18;
// Programs with many registers work on shorter blocks, so that all of them stay in the processor's nearest caches.
constexpr int shortestBlock = 32;
// In doubles, shared by all registers of a runner. Up to 16 registers leave room for the longest
// block; 32 registers halve it, subject to the rounding to whole lanes and the lower limit.
constexpr int registerMemory = 16 * longestBlock;

struct alignas(64) Line {
    double values[lanes];
};

// The registers of one thread, and the steps that fill them.
class BlockRunner {
  public:
    // registers_ is sized from blockSize_, so blockSize_ must stay declared before it. Whole lanes
    // per block let each register begin on a Line and thus on a 64-byte boundary.
    BlockRunner(const ExpressionProgram::Code& code, const Inputs& inputs)
        : code_(code), inputs_(inputs),
          blockSize_(std::clamp(registerMemory / std::max(code.registerCount, 1) / lanes * lanes, shortestBlock,
                                longestBlock)),
          registers_(static_cast<size_t>(code.registerCount) * blockSize_ / lanes) {}

    // Calls consume(first, count) for each block; operand() then gives the results.
    template <class Consumer>
    void run(size_t begin, size_t end, Consumer consume) {
        for (size_t first = begin; first < end; first += blockSize_) {
            const int count = static_cast<int>(std::min<size_t>(blockSize_, end - first));
            for (const ExpressionProgram::Code::Step& step : code_.steps)
                runStep(step, first, count);
            consume(first, count);
        }
    }

    Operand operand(int number) const {
        // Negative numbers denote uniforms: -1 is uniforms[0], -2 is uniforms[1]. Zero and above
        // are registers, whose contents last until the next block overwrites them.
        if (number < 0)
            return {&inputs_.uniforms[-number - 1], true};
        return {registerValues(number), false};
    }

  private:
    void runStep(const ExpressionProgram::Code::Step& step, size_t first, int count) {
        double* out = const_cast<double*>(registerValues(step.target));
        if (step.operation == Operation::column)
            return load(inputs_.columns[step.index], first, count, out);
        const Operand operands[3] = {operand(step.operands[0]), operand(step.operands[1]), operand(step.operands[2])};
        compute(step.operation, operands, out, count);
    }

    const double* registerValues(int number) const {
        return registers_[static_cast<size_t>(number) * blockSize_ / lanes].values;
    }

    const ExpressionProgram::Code& code_;
    const Inputs& inputs_;
    const int blockSize_;
    std::vector<Line> registers_;
};

} // namespace

// Each step appends exactly one value, so step k is later addressed as -k - 1 and may use only
// earlier steps. With the constants 2 and 3 as steps 0 and 1, an addition with operands -1 and -2
// appends 5. Operands that are not negative count as 0.
std::vector<double> computeUniforms(const ExpressionProgram::Code& code, std::span<const double> callResults) {
    std::vector<double> values;
    for (const ExpressionProgram::Code::Step& step : code.uniformSteps) {
        const auto operand = [&](int k) { return step.operands[k] < 0 ? values[-step.operands[k] - 1] : 0; };
        if (step.operation == Operation::constant)
            values.push_back(step.constant);
        else if (step.operation == Operation::locatorCall)
            values.push_back(callResults[step.index]);
        else
            values.push_back(computeSingle(step.operation, operand(0), operand(1), operand(2)));
    }
    return values;
}

// The results of a point lie side by side, so out needs size * resultCount floats. With three
// results, the second one of point 5 goes to out[16].
void runEvaluation(const ExpressionProgram::Code& code, const Inputs& inputs, size_t size, float* out) {
    const size_t resultCount = code.results.size();
    parallelFor(size, chunkSize, [&](size_t begin, size_t end) {
        BlockRunner runner(code, inputs);
        runner.run(begin, end, [&](size_t first, int count) {
            for (size_t i = 0; i < resultCount; ++i)
                store(runner.operand(code.results[i].operand), count, out + first * resultCount + i, resultCount);
        });
    });
}

ExpressionTotals runTotals(const ExpressionProgram::Code& code, const Inputs& inputs, size_t size) {
    // Added up chunk by chunk, the sums do not depend on the number of threads.
    std::vector<ExpressionTotals> chunks((size + chunkSize - 1) / chunkSize);
    const double one = 1;
    parallelFor(size, chunkSize, [&](size_t begin, size_t end) {
        BlockRunner runner(code, inputs);
        // Each chunk adds to its own element, so no lock is needed. This relies on ranges that
        // begin at multiples of chunkSize: 300000 points make two chunks, the second from 262144.
        ExpressionTotals& totals = chunks[begin / chunkSize];
        runner.run(begin, end, [&](size_t, int count) {
            const Operand weight =
                code.results.size() > 1 ? runner.operand(code.results[1].operand) : Operand{&one, true};
            accumulate(runner.operand(code.results[0].operand), weight, count, totals);
        });
    });
    ExpressionTotals totals;
    for (const ExpressionTotals& chunk : chunks)
        totals += chunk;
    return totals;
}

} // namespace yol::expressions
