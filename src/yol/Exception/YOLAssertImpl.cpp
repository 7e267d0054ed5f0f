/*
 * Writes one line with the failed condition and its place to the log and standard error before the
 * environment variable can stop the process.
 */
#include "yol/Exception/YOLAssertImpl.h"

#include "yol/Exception/ErrorLogFile.h"

#include <cstdlib>
#include <iostream>

namespace yol {

void YOLAssertImpl::assertFail(const char* condition, const char* file, int line) {
    const std::string text =
        "Assertion failed: " + std::string(condition) + " (" + file + ":" + std::to_string(line) + ")";
    ErrorLogFile::logEntry(text);
    std::cerr << text << std::endl;
    if (std::getenv("YOL_ASSERT_ABORT"))
        std::abort();
}

} // namespace yol
