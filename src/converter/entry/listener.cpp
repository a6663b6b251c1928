// For tests: an application that is notified of each loaded model and prints its name. It crashes
// if the name begins with "x".
#include <csignal>
#include <cstdio>

#include "host/interface/zem.h"

extern "C" __attribute__((visibility("default"))) int modelLoaded(const ZemArgument* arguments,
                                                                  ZemArgument**) {
  printf("loaded ");
  for (const char16_t* c = arguments[0].value.wideText; *c; c++) putchar(*c);
  printf(" of type %d\n", arguments[1].value.integer);
  fflush(stdout);
  if (arguments[0].value.wideText[0] == 'x') raise(SIGSEGV);
  return 0;
}
