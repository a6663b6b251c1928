// Reports an error that must never happen. btk_abort prints the message and ends the process.
//
// The program that uses the toolkit can set a hook, which btk_abort calls first. If the hook
// returns 0, btk_abort returns, too, and its caller continues with a harmless value.
#pragma once

using btkAbortHook = int (*)(const char* message, const char* file, int line, const char* function);

void btk_abort(const char* message, const char* function, const char* file, int line);

// btk_abort reports an error that must never happen, and ends the process. Sets a function that it
// calls first; if that function returns 0, the process goes on. Null removes the function.
void btk_set_abort_hook(btkAbortHook hook);
btkAbortHook btk_get_abort_hook();
