#include "ogl/core/jeqViewer.h"

void jeqViewer::SetOutputFileName(const std::string& name) {
    output_.fileName = name;
}

bool jeqViewer::WriteOutputFile(bool, bool, int, int) {
    Report(ViewerHost::Message::error, "This viewer can't write pictures yet.\n");
    return false;
}
