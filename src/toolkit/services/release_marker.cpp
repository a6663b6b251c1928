// A library for release_test.cpp, which says that it needs the build of week 52 of 2018.
extern "C" __attribute__((visibility("default"))) void i_am_362018520_224() {}
