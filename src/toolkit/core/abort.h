// Reporting a broken invariant. btk_abort prints the message and ends the process. If the hook is
// set and returns 0, btk_abort returns instead, and its caller continues with a harmless value.
#pragma once

using btkAbortHook = int (*)(const char* message, const char* file, int line, const char* function);

void btk_abort(const char* message, const char* function, const char* file, int line);

// Null removes the hook.
void btk_set_abort_hook(btkAbortHook hook);
btkAbortHook btk_get_abort_hook();
