// Inside the library: how a message line is put together.
#pragma once

#include <cstdarg>
#include <string>

// The formatted text, cut at the length of a message line and without passwords of workspaces.
std::string dpgMessageFormat(const char* format, va_list arguments);

// Writes stamp (when asked for and switched on) and text to the console and the log.
void dpgMessageWrite(bool stamped, const std::string& text);

// Ends the log at process exit, after the driver's own exit hook. Registered by dpgInit.
void dpgExitHandler();
