#pragma once

#include <string>

class jeqViewer;

// Writes the scenes of all viewports in the early form of glTF, for viewers on WebGL: the document NAME.gltf and beside
// it NAME.Buffer12.bin, NAME.Shader40.glsl, NAME.Image57.png and so on. A path that ends in ".qzv" gets all of these as
// one zip archive. Backdrops are left out; the clip plane stands in the document, for that viewer to cut the scene.
//
// False after a failure, which the viewer has reported. Exporter.h tells how it is done.
bool exportGLTF(jeqViewer&, const std::string& path);
