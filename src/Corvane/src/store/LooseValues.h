#pragma once

#include "yol/DataInterfaceBase/DIVariableInfo.h"

namespace yol {

class DomainGeometry;

// What a file says of vertices that no element has belongs to nothing: it becomes undefined.
void forgetLooseValues(trovdi::DIFieldData& field, const DomainGeometry& mesh);

} // namespace yol
