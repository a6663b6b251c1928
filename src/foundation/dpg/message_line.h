// Inside the library: composing a message line.
#pragma once

#include <cstdarg>
#include <string>

// Formats a message, cuts it at the maximum length of a line and replaces passwords by "***".
std::string dpgMessageFormat(const char* format, va_list arguments);

// Writes a text to the console and the log. With `stamped`, a time stamp comes first if the user
// has switched that on.
void dpgMessageWrite(bool stamped, const std::string& text);

// Calls the driver's exit hook, removes the private temporary folder and closes the log. dpgInit
// makes this run when the process exits.
void dpgExitHandler();
