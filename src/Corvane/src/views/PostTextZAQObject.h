#pragma once

#include "yol/GeometricZAQ/TextZAQObject.h"
#include "yol/ZAQCore/ZAQObjectClass.h"

namespace yol {

// TEXT: an annotation whose lines are its TEXT ITEM objects. "<aa>" in a line stands for a live value: an expression,
// the time, the results file ...
class PostTextZAQObject : public ZAQObjectClass<PostTextZAQObject, TextZAQObject> {
  public:
    std::string determineOverlayString(const OverlayZAQObject& overlay, int& lineCount) override;
};

} // namespace yol
