/*
 * Takes failures from the whole program, turns expected ones into warnings, drops repeated ones,
 * counts the errors among the rest, and passes them to the log and then to the sink or standard
 * error. Scope objects steer this while they live, through the variables at the top. One recursive
 * mutex guards these, except the two atomic counters.
 */
#include "yol/Error/ErrorReporter.h"

#include "yol/Error/Failures.h"
#include "yol/Error/WarningsOnce.h"
#include "yol/Exception/ErrorLogFile.h"

#include <atomic>
#include <iostream>
#include <mutex>
#include <set>
#include <utility>

namespace yol {

namespace {

std::recursive_mutex sinkMutex; // recursive: a sink may itself report a failure
ErrorSinkIF* currentSink = nullptr;
std::atomic<unsigned> errorCount{0};
std::atomic<int> expectedFailures{0}; // scopes
int onceScopes = 0;
std::set<std::string> warningsTold; // within them
int knownTroublesScopes = 0;
std::set<std::string> everTold;
RecurringTroubles* computedNow = nullptr;

bool isRepeated(const ErrorMsg& message) {
    // Asked for errors too, though outside KnownTroubles they are shown however often they come: a
    // later warning with the same text is then dropped.
    const bool isNew = WarningsOnce::isNew(message.getMessage()); // an error has told it too
    return (message.getErrorType() == errorType::warning || knownTroublesScopes > 0) && !isNew;
}

void log(const ErrorMsg& message) {
    ErrorLogFile::logEntry(message.getKeyword() + " " + message.getPlaceName() + ": " + message.getEnglishMessage());
}

void show(const ErrorMsg& message) {
    // Held while the sink works, so setSink waits until a running report is through.
    const std::lock_guard lock(sinkMutex);
    if (currentSink)
        currentSink->reportError(message);
    else
        std::cerr << message.getKeyword() + ": " + message.getMessage() + "\n" << std::flush;
}

} // namespace

WarningsOnce::WarningsOnce() {
    const std::lock_guard lock(sinkMutex);
    ++onceScopes;
}

WarningsOnce::~WarningsOnce() {
    const std::lock_guard lock(sinkMutex);
    // Scopes may nest; the warnings are forgotten when the last one ends.
    if (--onceScopes == 0)
        warningsTold.clear();
}

bool WarningsOnce::isNew(const std::string& subject) {
    const std::lock_guard lock(sinkMutex);
    // Must be asked before the insertion below, or each subject would count as known inside
    // KnownTroubles at its first telling.
    const bool isRepeated = isKnownTrouble(subject);
    everTold.insert(subject);
    const bool isFirstHere = onceScopes == 0 || warningsTold.insert(subject).second;
    return isFirstHere && !isRepeated;
}

bool WarningsOnce::isKnownTrouble(const std::string& subject) {
    const std::lock_guard lock(sinkMutex);
    // This call also notes the subject for the next computation, so it stands first and isn't
    // skipped when the other condition holds.
    const bool isRecurring = computedNow && computedNow->isRecurring(subject);
    return isRecurring || (knownTroublesScopes > 0 && everTold.contains(subject));
}

KnownTroubles::KnownTroubles() {
    const std::lock_guard lock(sinkMutex);
    ++knownTroublesScopes;
}

KnownTroubles::~KnownTroubles() {
    const std::lock_guard lock(sinkMutex);
    --knownTroublesScopes;
}

void KnownTroubles::forget() {
    const std::lock_guard lock(sinkMutex);
    everTold.clear();
}

// `told` belongs to the caller and must outlive this object. It is emptied and filled again with
// what is told now. If the last computation told A and nothing has changed, A recurs and B is new;
// after a change `before_` stays empty and nothing recurs.
RecurringTroubles::RecurringTroubles(std::set<std::string>& told, bool hasChanged) : told_(told) {
    const std::lock_guard lock(sinkMutex);
    if (!hasChanged)
        before_ = told;
    told_.clear();
    // Computations may nest: the inner one takes over, and its destructor gives the place back.
    outer_ = std::exchange(computedNow, this);
}

RecurringTroubles::~RecurringTroubles() {
    const std::lock_guard lock(sinkMutex);
    computedNow = outer_;
}

bool RecurringTroubles::isRecurring(const std::string& subject) {
    told_.insert(subject);
    return before_.contains(subject);
}

ErrorReporter& ErrorReporter::instance() {
    static ErrorReporter reporter;
    return reporter;
}

ExpectedFailures::ExpectedFailures() {
    ++expectedFailures;
}
ExpectedFailures::~ExpectedFailures() {
    --expectedFailures;
}

void ErrorReporter::reportError(const ErrorMsg& failure) noexcept {
    try {
        const bool isExpected = expectedFailures > 0 && failure.getErrorType() != errorType::information;
        const ErrorMsg message = isExpected ? ErrorMsg(failure, errorType::warning) : failure;
        // Decided after the change to a warning, so expected failures are told once within a
        // WarningsOnce scope. What is dropped here is neither counted nor logged.
        if (isRepeated(message))
            return;
        if (const std::string keyword = message.getKeyword(); keyword == "ERROR" || keyword == "SEVERE")
            ++errorCount;
        log(message);
        show(message);
    } catch (...) {
        // The function is noexcept: an exception from the log or the sink would end the program if
        // it got past this point.
        std::fputs("An error could not be reported.\n", stderr);
    }
}

void ErrorReporter::setSink(ErrorSinkIF* sink) {
    const std::lock_guard lock(sinkMutex);
    currentSink = sink;
}

unsigned ErrorReporter::getErrorCount() const {
    return errorCount;
}

} // namespace yol
