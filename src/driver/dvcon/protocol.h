// The line to the parent process: standard input and output, or a socket.
//
// A server sends "$RUN$", "$JOB$", "$SERVER$" and "$EXIT$" lines to a worker and reads "$DONE$",
// "$ERROR$", "$TIME$" and "$MSG$" lines. A parent driver and its child use lines that begin with a
// letter, the child's with the byte 1 before it. docs/worker.md describes the first.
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

// From now on standard input and output belong to the parent. What libraries print goes to standard
// error until the line is closed.
void dvconCommsPipeSet();
void dvconCommsClose();
void dvconSocketClose();  // pipes stay

// Bytes read; -1 when the parent is gone.
int dvconChildRead(char* buffer, int size);

// A line with its "\n", cut at `size` - 1 bytes; the length, or -1. A last line without "\n" is
// taken only when nothing follows it for a while, and never when the parent closes the line.
int dvconChildReadLine(char* buffer, int size);

// All of it, or the process ends: nobody would hear of the result.
void dvconChildWrite(const char* bytes, int length);

int dvconChildBytesAvailable();  // -1 when that can't be told

// 0, or -1 when no server listens.
int dvconServerMessageSend(int length, const char* text);

// The line "$MSG$ TEXT", when a server listens.
void dvconServerTell(const std::string& text);

// From the "$SERVER$" line: DVF_SERVER_... (structure/dvf/driver_hooks.h), and a version that
// decides about line ends. 0 until known.
int32_t dvconServerTypeGet();
int32_t dvconServerVersionGet();

// The text for a log: "***" stands for what follows ":passwd:", also where that is escaped.
std::string dvconPasswordMask(const char* text, size_t length);
