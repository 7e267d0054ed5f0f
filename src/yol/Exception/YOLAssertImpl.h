#pragma once

namespace yol {

// Reports a broken assumption of the program to the error log and standard error and returns; the caller then fails in
// its own way. Stops the process only when YOL_ASSERT_ABORT is set.
class YOLAssertImpl {
  public:
    static void assertFail(const char* condition, const char* file, int line);
};

} // namespace yol

#define YOL_ASSERT(condition) ((condition) ? void() : yol::YOLAssertImpl::assertFail(#condition, __FILE__, __LINE__))
