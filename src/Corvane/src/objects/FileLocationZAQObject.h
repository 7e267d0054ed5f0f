#pragma once

#include "yol/GeometricZAQ/GeometricZAQObject.h"
#include "yol/ZAQCore/ZAQObjectClass.h"

namespace yol {

// USER SURFACE and POLYLINE: a file that they are read from may bring variables, which go with them.
class FileLocationZAQObject : public ZAQObjectClass<FileLocationZAQObject, GeometricZAQObject> {
  public:
    ~FileLocationZAQObject() override;
};

} // namespace yol
