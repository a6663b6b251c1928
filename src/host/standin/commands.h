// The plug-in's commands; the macros, which wait until this program is idle; and the commands that
// a simulated user calls after them.
#pragma once

namespace host {

// Runs the macros that the plug-in has queued, until none is left or the plug-in asks to be ended.
// Then runs each of the user's "commands" in host.json, the settings of this program, together with
// the macros that it queues. Removes the plug-in's commands afterwards.
void runMacros();

}  // namespace host
