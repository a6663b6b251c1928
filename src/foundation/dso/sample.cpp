// A library for the tests to load.
#define EXPORT extern "C" __attribute__((visibility("default")))

#ifdef WITH_INFO
EXPORT int dapiFileInfo() { return 362; }
#endif
EXPORT int answer() { return 42; }
