#pragma once

#include <string>

class jeqViewer;
class QIODevice;

// Adds a scene to the viewer: a state file or a recorded stream of commands. False, and the user has been told why,
// when it couldn't be read. The name is a path, or an address that begins with "file:", "http:" or "https:".
bool loadScene(jeqViewer&, const std::string& name);
// A state file from where the device stands to its end.
bool loadScene(jeqViewer&, QIODevice&);
