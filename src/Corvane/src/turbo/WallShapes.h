#pragma once

namespace yol {

class CTransformImp_XYZ2ART;
class ZAQObject;

// Where no name tells hub or shroud of a domain, the shapes of its walls do: these two run round the axis, the hub on
// the inner side, and blades cross it. What the user has chosen stays.
void findWallsByShape(ZAQObject& domain, const CTransformImp_XYZ2ART& axis);

} // namespace yol
