// Part of every program that is built with the sanitizers: a library, once loaded, stays. The search for leaks comes
// after the OpenGL driver would be unloaded, and would take what only the driver's variables point to for lost.
extern "C" int dlclose(void*) {
    return 0;
}
