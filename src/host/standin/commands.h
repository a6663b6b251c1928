// The plug-in's commands, the macros that wait until the host is idle, and what a user does then.
#pragma once

namespace host {

// Runs macros until none is left or the plug-in asks to be ended; then the user's "commands" of
// host.json, each with its macros. The plug-in's commands are gone afterwards.
void runMacros();

}  // namespace host
