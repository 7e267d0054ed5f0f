#include "yol/Error/ErrorReporter.h"

#include "yol/Exception/ErrorLogFile.h"

#include <atomic>
#include <iostream>
#include <mutex>

namespace yol {

namespace {

std::recursive_mutex sinkMutex; // recursive: a sink may itself report a failure
ErrorSinkIF* currentSink = nullptr;
std::atomic<unsigned> errorCount{0};

void log(const ErrorMsg& message) {
    ErrorLogFile::logEntry(message.getKeyword() + " " + message.getClassName() + "::" + message.getMethodName() + ": " +
                           message.getEnglishMessage());
}

void show(const ErrorMsg& message) {
    const std::lock_guard lock(sinkMutex);
    if (currentSink)
        currentSink->reportError(message);
    else
        std::cerr << message.getKeyword() + ": " + message.getMessage() + "\n" << std::flush;
}

} // namespace

ErrorReporter& ErrorReporter::instance() {
    static ErrorReporter reporter;
    return reporter;
}

void ErrorReporter::reportError(const ErrorMsg& message) noexcept {
    try {
        if (const std::string keyword = message.getKeyword(); keyword == "ERROR" || keyword == "SEVERE")
            ++errorCount;
        log(message);
        show(message);
    } catch (...) {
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
