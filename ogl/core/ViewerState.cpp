#include "ogl/core/jeqViewer.h"

bool jeqViewer::SaveState(const std::string&) {
    return false;
}
bool jeqViewer::LoadStateFile(const std::string&) {
    return false;
}
bool jeqViewer::ReadViewsFile(const std::string&) {
    return false;
}
void jeqViewer::DumpState(const std::string&) {}
