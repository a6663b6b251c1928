// The connection to the parent process: standard input and output, or a socket.
//
// A server sends "$RUN$", "$JOB$", "$SERVER$" and "$EXIT$" lines to a worker and reads "$DONE$",
// "$ERROR$", "$TIME$" and "$MSG$" lines. docs/worker.md describes them. A parent driver and its
// child use lines that begin with a letter; the child sends the byte 1 before it.
#pragma once

#include <cstddef>
#include <cstdint>
#include <string>

enum dvconChannel : int32_t {
  DVCON_CHANNEL_NONE = 0,
  DVCON_CHANNEL_PIPES = 1,
  DVCON_CHANNEL_SOCKET = 2,
};
int32_t dvconCommsGet();

// Reserves standard input and output for the parent process. Text that libraries print then goes to
// standard error, until the connection is closed.
void dvconCommsPipeSet();
void dvconCommsClose();
void dvconSocketClose();  // no effect on pipes

// Reads bytes and returns their number, or -1 if the parent process is gone.
int dvconChildRead(char* buffer, int size);

// Reads a line with its "\n", cut at `size` - 1 bytes, and returns its length, or -1 if the parent
// process is gone. A last line without "\n" is only accepted if nothing follows it for a while.
int dvconChildReadLine(char* buffer, int size);

// Writes all bytes. If that fails, the process ends, because nobody could receive the job's result.
void dvconChildWrite(const char* bytes, int length);

int dvconChildBytesAvailable();  // returns -1 if unknown

// Sends a message to the server. Returns 0, or -1 if there is no server.
int dvconServerMessageSend(int length, const char* text);

// Sends the line "$MSG$ TEXT" to the server, if there is one.
void dvconServerTell(const std::string& text);

// Type and version of the server, from its "$SERVER$" line; 0 until known. The type is a
// DVF_SERVER_... (structure/dvf/driver_hooks.h). The version decides how lines end.
int32_t dvconServerTypeGet();
int32_t dvconServerVersionGet();

// Returns a text for the log, with "***" in place of everything after ":passwd:". This mark is also
// found if it is escaped.
std::string dvconPasswordMask(const char* text, size_t length);
