// What the foundation calls of the conversion driver, which stands above it and fills this table
// when it starts. Until then each entry does something harmless.
#pragma once

#include <cstdint>

struct dpgDriverHooks {
  // dvconMessageSend: to the parent process when there is one, else a stamped line.
  void (*messageSend)(const char* format, ...) __attribute__((format(printf, 1, 2)));
  // dvconInitDoneGet: the driver has started, so KSTEL_WORKING_DIR isn't applied any more.
  bool (*initDoneGet)();
  // dvconProgressUpdate: a tick during long work.
  void (*progressUpdate)();
  // dvconFlipPrompt: asks the operator whether to turn a section of a mesh round; 0 is no.
  int (*flipPrompt)(int32_t keptTriangles, int32_t flippedTriangles);
};
extern dpgDriverHooks dpgDriver;
