#pragma once

#include "yol/GeometricZAQ/TextZAQObject.h"
#include "yol/ZAQCore/ZAQObjectClass.h"

namespace yol {

// TEXT: an annotation whose lines are its TEXT ITEM objects. "<aa>" in a line stands for a live value: an expression,
// the time, the results file ... Each view shows those of its case.
class PostTextZAQObject : public ZAQObjectClass<PostTextZAQObject, TextZAQObject> {
  public:
    std::set<int> getVersions() const override;
    std::string determineOverlayString(int version, int& lineCount) override;

    // That a view shows; -1 when it has none, as its case isn't there.
    static int findVersion(const ZAQObject& view);
};

} // namespace yol
