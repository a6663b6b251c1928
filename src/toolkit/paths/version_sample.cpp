// A library for tests, which reports a version number.
#include <cstdint>

extern "C" __attribute__((visibility("default"))) int32_t DllGetVersion(uint32_t* request) {
  if (request[0] != 20) return -1;
  request[1] = 7;
  request[2] = 2;
  request[3] = 3;
  return 0;
}
