// The plug-in's commands, the macros that wait until the host is idle, and what a user does then.
#pragma once

namespace host {

// Runs the waiting macros until none is left or the plug-in asks to be ended. Then does the same
// for each of the user's "commands" in host.json. Removes the plug-in's commands afterwards.
void runMacros();

}  // namespace host
