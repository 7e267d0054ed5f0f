/*
 * Offers SignalAnalysis through C functions and turns its exceptions into messages and a return
 * value of 0. Read_Signal stores pairs of time and value, which Process_and_Plot hands to
 * Process_and_Plot_Signal; callers with their own arrays use the latter directly. That function
 * cuts out the range, fills the statistics, transforms if asked, and delivers the curve to a file
 * or a callback. The callbacks, the chosen transform and the stored signal are global and
 * unguarded, so callbacks and transform have to be set before the calls that use them.
 */
#include "Corvane/src/charts/SignalInterface.h"

#include "Corvane/src/charts/SignalAnalysis.h"
#include "yol/Exception/Exceptions.h"

#include <numeric>

using yol::SignalAnalysis;

// All callbacks start as null, and their users test for that: memory then comes from the standard
// library, messages are dropped and references are 1. The three memory callbacks belong together
// and must not change while a signal is stored, or a block would be resized or freed by an
// allocator that did not make it.
decltype(cx_Malloc_callback) cx_Malloc_callback;
decltype(cx_Realloc_callback) cx_Realloc_callback;
decltype(cx_Free_callback) cx_Free_callback;
decltype(system_msg_callback) system_msg_callback;
decltype(cx_Warning_callback) cx_Warning_callback;
decltype(cx_xy_RP_Get_Float_callback) cx_xy_RP_Get_Float_callback;
decltype(cx_xy_plot_data_callback) cx_xy_plot_data_callback;

namespace {

// Set by Use_MKL_For_FFT and read anew by each analysis, so a change affects later calls, even on
// a signal already stored.
SignalAnalysis::Transform transform = SignalAnalysis::Transform::primeFactor;

// Numbers in the host's memory.
class HostArray {
  public:
    // Capacity grows from 0 to 50, 150, 350 and so on, which keeps reallocations rare for long
    // files. On failure it returns false and the numbers so far remain intact, because data_ is
    // replaced only after success.
    bool append(double number) {
        if (size_ == capacity_) {
            const size_t bytes = (2 * capacity_ + 50) * sizeof(double);
            // The first block comes from malloc, so the host's realloc is never given a null
            // pointer.
            void* grown = data_ ? (cx_Realloc_callback ? cx_Realloc_callback : std::realloc)(data_, bytes)
                                : (cx_Malloc_callback ? cx_Malloc_callback : std::malloc)(bytes);
            if (!grown)
                return false;
            data_ = static_cast<double*>(grown);
            capacity_ = bytes / sizeof(double);
        }
        data_[size_++] = number;
        return true;
    }
    // There is no destructor, so this is what gives the memory back. Resetting all members makes a
    // second call harmless and lets append start afresh.
    void release() {
        if (data_)
            (cx_Free_callback ? cx_Free_callback : std::free)(data_);
        *this = {};
    }
    // The view holds until the next append or release, either of which may move or free the
    // numbers.
    std::span<const double> get() const { return {data_, size_}; }

  private:
    double* data_ = nullptr;
    size_t size_ = 0, capacity_ = 0;
};
// Entries with the same index belong together.
HostArray storedTimes, storedValues;

void tell(const std::string& text) {
    if (system_msg_callback)
        system_msg_callback(text.c_str());
}

// Falls back to `otherwise` for an unknown word and says so unless message is null.
template <class Choice>
Choice choose(const std::vector<SignalAnalysis::Word>& words, const char* word, Choice otherwise, const char* message) {
    const auto choice = SignalAnalysis::find<Choice>(words, &SignalAnalysis::Word::exported, word);
    if (!choice && message)
        tell(message);
    return choice.value_or(otherwise);
}

// The references replace the defaults of SignalAnalysis, so without a callback the reference
// pressure is 1 and not 2e-5. An unknown y function silently becomes power, which has no word of
// its own.
SignalAnalysis makeAnalysis(const char* window, const char* xFunction, const char* yFunction, bool smooths) {
    const auto reference = [](const char* name) {
        return cx_xy_RP_Get_Float_callback ? cx_xy_RP_Get_Float_callback(name) : 1.f;
    };
    return {.window = choose(SignalAnalysis::windows, window, SignalAnalysis::Window::none,
                             "inquire_window_fn: Unhandled string argument!"),
            .xFunction = choose(SignalAnalysis::xFunctions, xFunction, SignalAnalysis::XFunction::frequency,
                                "Warning: Unknown x-function in Process_and_Plot_Signal function.\n"),
            .yFunction = choose(SignalAnalysis::yFunctions, yFunction, SignalAnalysis::YFunction::power, nullptr),
            .transform = transform,
            .smooths = smooths,
            .referencePressure = reference("reference-acoustic-pressure"),
            .referenceLength = reference("reference-length"),
            .referenceVelocity = reference("reference-velocity")};
}

// Needs at least one value, and room for six numbers in statistics. The variance divides by the
// count, not by one less. With the mean subtracted, 1 and 3 become -1 and 1, reported as mean 0,
// variance 1, minimum -1, maximum 1.
void describe(std::span<const double> times, std::vector<double>& values, bool subtractMean, double* statistics) {
    const double mean = std::accumulate(values.begin(), values.end(), 0.) / double(values.size());
    double squares = 0;
    for (double& value : values) {
        // The deviation has to be taken before the next line shifts the value.
        squares += (value - mean) * (value - mean);
        value -= subtractMean ? mean : 0;
    }
    // Taken after the subtraction, so the extremes match the samples that are delivered.
    const auto [min, max] = std::ranges::minmax(values);
    std::ranges::copy(
        std::array{times.front(), times.back(), subtractMean ? 0 : mean, squares / double(values.size()), min, max},
        statistics);
}

SignalAnalysis::Curve analyse(const SignalAnalysis& analysis, std::span<const double> times,
                              const std::vector<double>& values) {
    // Asks for the same length that getSpectrum will cut to, so the notice agrees with the result.
    const size_t length = analysis.getLength(values.size());
    if (length > 0 && length != values.size() && cx_Warning_callback) {
        const std::string notice = "Selecting the largest even number for the prime factor FFT:\n"
                                   "Signal length is reduced from " +
                                   std::to_string(values.size()) + " to " + std::to_string(length) + " samples";
        cx_Warning_callback(notice.c_str());
    }
    // The mean step serves as the interval: 11 times from 0 to 1 give 0.1. For a single sample
    // this is 0 / 0, but getSpectrum checks the count before it looks at the interval.
    return analysis.getSpectrum(values, (times.back() - times.front()) / double(times.size() - 1));
}

// Takes the single precision curve of a spectrum as well as the double precision samples of a raw
// signal.
template <class Numbers>
void deliver(const Numbers& x, const Numbers& y, const char* path) {
    if (!path) {
        // The callback wants writable floats. These copies end with this function, so the host
        // must not keep the pointers.
        std::vector<float> xs(x.begin(), x.end()), ys(y.begin(), y.end());
        if (cx_xy_plot_data_callback)
            cx_xy_plot_data_callback(int(xs.size()), xs.data(), ys.data(), 0);
        return;
    }
    std::FILE* file = std::fopen(path, "a");
    if (!file)
        throw yol::data::invalid("Process_and_Plot: Could not open the file for writing!");
    for (size_t i = 0; i < x.size(); ++i)
        std::fprintf(file, "%10.7e\t%10.7e\n", x[i], y[i]);
    std::fputs(")\n", file);
    // The error flag has to be read while the stream is open. fclose can still fail on its own
    // when it writes out the buffer, for example on a full disk, so both results count.
    const bool hasFailed = std::ferror(file);
    if (std::fclose(file) != 0 || hasFailed)
        throw yol::data::invalid("Process_and_Plot: Could not write the file!");
}

void tellFirstJump(std::span<const double> times) {
    // Steps are compared with the first one and not with their predecessor, so a slow drift is
    // noticed too. Times 0, 0.1, 0.202 differ by 2 percent and report sample 3, counted from 1.
    // The callback is tested here because the loop body calls it directly.
    for (size_t i = 2; i < times.size() && system_msg_callback; ++i) {
        if (std::abs((times[i] - times[i - 1]) / (times[1] - times[0]) - 1) > 0.01) {
            tell("\nWarning: Read_Signal: FFT can handle a constant sampling interval only!");
            system_msg_callback("\nJump in sampling interval at sample number %d is more than %g percent!\n",
                                int(i + 1), 1.);
            return;
        }
    }
}

} // namespace

// Passing null to this or the following setters brings back the behaviour without that callback.
void setMallocCallback(decltype(cx_Malloc_callback) callback) {
    cx_Malloc_callback = callback;
}
void setReallocCallback(decltype(cx_Realloc_callback) callback) {
    cx_Realloc_callback = callback;
}
void setFreeCallback(decltype(cx_Free_callback) callback) {
    cx_Free_callback = callback;
}
void setMessageCallback(decltype(system_msg_callback) callback) {
    system_msg_callback = callback;
}
void setWarningCallback(decltype(cx_Warning_callback) callback) {
    cx_Warning_callback = callback;
}
void setRPGetFloatCallback(decltype(cx_xy_RP_Get_Float_callback) callback) {
    cx_xy_RP_Get_Float_callback = callback;
}
void setCXXYPlotDataCallback(decltype(cx_xy_plot_data_callback) callback) {
    cx_xy_plot_data_callback = callback;
}

void Use_MKL_For_FFT(int option) {
    using enum SignalAnalysis::Transform;
    // Negative options end up as shortened, like 1.
    transform = option == 0 ? primeFactor : option > 1 ? fullLength : shortened;
}

// A real signal of n samples has n / 2 + 1 lines from frequency 0 on: 1000 transformed samples
// give 501. The answer depends on the transform set at the time, and a negative count is treated
// as 0.
int Get_Number_of_Frequencies(int count) {
    return int(SignalAnalysis{.transform = transform}.getLength(size_t(std::max(count, 0))) / 2 + 1);
}

int Process_and_Plot_Signal(int count, const double* values, const double* times, const char* outputPath,
                            const char* window, int smooth, int spectrum, int plotRaw, const char* xFunction,
                            const char* yFunction, int allData, double rangeMin, double rangeMax, double* statistics,
                            int subtractMean) {
    // The caller may be written in another language, so these errors must become a message and a 0
    // here instead of unwinding through it.
    try {
        if (count <= 0)
            throw yol::data::invalid("Process_and_Plot: No data points in the input sound signal!");
        // Expects ascending times: the range runs from the first time not below rangeMin to just
        // before the first one above rangeMax. For times 0 to 5 and a range from 1.5 to 4, samples
        // 2, 3 and 4 remain. With allData the limits are ignored.
        const double* first = std::find_if(times, times + count, [&](double t) { return allData || t >= rangeMin; });
        const double* end = std::find_if(first, times + count, [&](double t) { return !allData && t > rangeMax; });
        if (first == end)
            throw yol::data::invalid("Process_and_Plot: No data points in the specified range!");
        // Working on copies keeps the caller's samples unchanged when the mean is subtracted, so a
        // stored signal can be processed repeatedly with other settings.
        const std::vector<double> chosenTimes(first, end);
        std::vector<double> chosen(values + (first - times), values + (end - times));
        // Done before the transform, so the statistics are filled even if the spectrum then fails,
        // or if no curve is wanted at all.
        describe(chosenTimes, chosen, subtractMean, statistics);
        if (spectrum) {
            const auto [x, y] = analyse(makeAnalysis(window, xFunction, yFunction, smooth), chosenTimes, chosen);
            deliver(x, y, outputPath);
        } else if (plotRaw) {
            deliver(chosenTimes, chosen, outputPath);
        }
        return 1;
    } catch (const yol::Error& error) {
        tell(error.getMessage());
    } catch (const std::bad_alloc&) {
        tell("Process_and_Plot: Out of memory!");
    }
    return 0;
}

void Read_Signal(std::FILE* file, int mode) {
    // A new signal replaces the stored one instead of extending it.
    Finish_FFT_Process();
    for (double time = 0, value = 0;;) {
        // fscanf gives 0 for text that is no number and leaves it unread. Other modes stop there
        // quietly, for instance at the closing bracket that deliver writes. In mode 0 the read of
        // the value then fails on the same text and reports an incomplete file.
        const int hasTime = std::fscanf(file, "%le", &time);
        if (hasTime == EOF || (hasTime == 0 && mode != 0))
            break;
        // A time without a value is dropped. If the file simply ends there, no message is given.
        if (const int hasValue = std::fscanf(file, "%le", &value); hasValue != 1) {
            if (hasValue != EOF)
                tell("Read_Signal: Incomplete file!");
            break;
        }
        // Running out of memory keeps the pairs read so far but skips the check of the intervals.
        if (!storedTimes.append(time) || !storedValues.append(value))
            return tell("Read_Signal: Out of memory.");
    }
    tellFirstJump(storedTimes.get());
}

int Process_and_Plot(const char* outputPath, const char* window, int smooth, int spectrum, int plotRaw,
                     const char* xFunction, const char* yFunction, int allData, double rangeMin, double rangeMax,
                     double* statistics, int subtractMean) {
    // The count comes from the values because, after a failed append, there can be one more time
    // than values. With nothing stored it is 0, which is refused before the pointers are used.
    const std::span<const double> values = storedValues.get();
    return Process_and_Plot_Signal(int(values.size()), values.data(), storedTimes.get().data(), outputPath, window,
                                   smooth, spectrum, plotRaw, xFunction, yFunction, allData, rangeMin, rangeMax,
                                   statistics, subtractMean);
}

// Also fine with nothing stored. A host that wants to change its memory callbacks has to call this
// first.
void Finish_FFT_Process() {
    storedTimes.release();
    storedValues.release();
}
