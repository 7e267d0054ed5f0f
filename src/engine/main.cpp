/*
 * Passes the arguments after the program's name to the application, whose result becomes the exit
 * code.
 */
#include "Corvane/src/app/EngineApp.h"

int main(int argc, char** argv) {
    return yol::EngineApp::instance()->execute({argv + 1, argv + argc});
}
