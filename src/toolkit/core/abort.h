// The end after a broken invariant. It prints the message and stops the process, unless a hook
// answers 0: then btk_abort returns, and its caller goes on with a harmless value.
#pragma once

using btkAbortHook = int (*)(const char* message, const char* file, int line, const char* function);

void btk_abort(const char* message, const char* function, const char* file, int line);

// Null takes the hook away.
void btk_set_abort_hook(btkAbortHook hook);
btkAbortHook btk_get_abort_hook();
