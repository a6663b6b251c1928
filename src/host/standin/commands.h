// The plug-in's commands, and the macros that wait until the host is idle.
#pragma once

namespace host {

// Runs macros until none is left or the plug-in asks to be ended. Then its commands are gone.
void runMacros();

}  // namespace host
