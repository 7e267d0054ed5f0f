#pragma once

namespace yol {

class TROVDIImp;

// What the values of results are like, whoever wrote them and in whatever form: who computes with values asks for this.

bool hasValuesInElements(const TROVDIImp& results);
// Also on the faces of boundaries and joints, which then count for all that lies there. Others tell it by the elements.
bool hasValuesOnFaces(const TROVDIImp& results);
// Whether a flow may have slopes in common with the one behind a joint. Elements end before that, but the nodes of the
// solver's own results tell them up to the joint itself.
bool maySlopesGoOn(const TROVDIImp& results);
// Pressures that count from zero even where a reference pressure is told. Without any, nothing tells it of others.
bool hasWholePressures(const TROVDIImp& results);

} // namespace yol
