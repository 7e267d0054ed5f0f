#include "Corvane/src/session/PostReadSessionExecutor.h"

#include "Corvane/src/session/PostBackCompatibilityFunctor.h"

namespace yol {

void PostReadSessionExecutor::processContents(Names& lines, const std::string& file) {
    PostBackCompatibilityFunctor convert;
    convert(lines, true);
    runLines(lines, file, convert.getSourceLines());
}

} // namespace yol
