// Functions of the conversion driver that the foundation calls. The driver belongs to a higher
// layer and fills this table when it starts. Until then each function does something harmless.
#pragma once

#include <cstdint>

struct dpgDriverHooks {
  // dvconMessageSend: sends a message to the parent process, or prints it with a time stamp when
  // there is none.
  void (*messageSend)(const char* format, ...) __attribute__((format(printf, 1, 2)));
  // dvconInitDoneGet: true when the driver has started. KSTEL_WORKING_DIR isn't applied after that.
  bool (*initDoneGet)();
  // dvconProgressUpdate: call this now and then during long work.
  void (*progressUpdate)();
  // dvconFlipPrompt: asks the operator whether to flip a section of a mesh. 0 means no.
  int (*flipPrompt)(int32_t keptTriangles, int32_t flippedTriangles);
};
extern dpgDriverHooks dpgDriver;
