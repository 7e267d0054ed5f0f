#pragma once

namespace gtm {

struct Mesh;
class Routine;

// Describes all element meshes, face meshes and connections in the debug log, if the routine is traced. A rule for
// "ElementMesh_print" or "FaceMesh_print" adds every element or face.
void printMeshes(const Mesh& mesh, const Routine& routine);

} // namespace gtm
