#pragma once

namespace yol {

class TROVDIImp;

// What the values of results are like, whoever wrote them and in whatever form: who computes with values asks for this.

bool hasValuesInElements(const TROVDIImp& results);
// Also on the faces of boundaries and joints, which then count for all that lies there. Others tell it by the elements.
bool hasValuesOnFaces(const TROVDIImp& results);
// Pressures that count from zero even where a reference pressure is told. Without any, nothing tells it of others.
bool hasWholePressures(const TROVDIImp& results);

} // namespace yol
