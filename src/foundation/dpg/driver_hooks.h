// Functions of the conversion driver that the foundation calls. The driver belongs to a higher
// layer and fills this table when it starts. Until then the functions do nothing and answer no;
// only messages are printed.
#pragma once

#include <cstdint>

struct dpgDriverHooks {
  // Calls dvconMessageSend, which sends a message to the parent process. Without a parent process,
  // the message is printed with a time stamp.
  void (*messageSend)(const char* format, ...) __attribute__((format(printf, 1, 2)));
  // Calls dvconInitDoneGet, which returns true when the driver has started. The environment
  // variable KSTEL_WORKING_DIR has no effect after that.
  bool (*initDoneGet)();
  // Calls dvconProgressUpdate, which shows that the job still runs. Call this now and then during
  // long work.
  void (*progressUpdate)();
  // Calls dvconFlipPrompt, which asks the operator whether to reverse some triangles of a mesh, so
  // that all face the same way. The arguments are the numbers of triangles that would be kept and
  // reversed. Returns 0 for no, 1 for yes and 2 if the user wants to quit.
  int (*flipPrompt)(int32_t keptTriangles, int32_t flippedTriangles);
};
extern dpgDriverHooks dpgDriver;
