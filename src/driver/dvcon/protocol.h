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

// Uses standard input and output as the connection to the parent process. Until the connection is
// closed, text that libraries print goes to standard error instead.
void dvconCommsPipeSet();
void dvconCommsClose();
void dvconSocketClose();  // no effect on pipes

// Reads up to `size` bytes from the parent process. Returns their number, or -1 if the parent
// process is gone.
int dvconChildRead(char* buffer, int size);

// Reads a line from the parent process, with its "\n", and returns its length. Cuts it at `size` -
// 1 bytes. A last line without "\n" is only accepted if nothing follows it for a while. Returns -1
// if the parent process is gone.
int dvconChildReadLine(char* buffer, int size);

// Between two requests, a signal that asks this process to end lets the run end in the ordinary way,
// as if the parent process were gone. dvconIdleBegin begins this time, before the parent gets its
// answer. dvconIdleEnd ends it when a line has come. It returns false if a signal came first: a
// request in that line mustn't be carried out.
void dvconIdleBegin();
bool dvconIdleEnd();
// For the handler of the signal. Returns false if a job is running, and for every later signal: the
// handler must then end the process itself.
bool dvconIdleInterrupt();

// Sends bytes to the parent process. If that fails, this process ends, because nobody could receive
// the job's result.
void dvconChildWrite(const char* bytes, int length);

int dvconChildBytesAvailable();  // returns -1 if unknown

// Sends the first `length` bytes of `text` to the server that has started this worker, without
// adding a line feed. Returns 0, or -1 if there is no server.
int dvconServerMessageSend(int length, const char* text);

// Sends the line "$MSG$ TEXT" to the server from which the jobs come, if there is one.
void dvconServerTell(const std::string& text);

// These two functions return the type and the version of the server that sends the jobs, from its
// "$SERVER$" line, or 0 until that has come. The type is a DVF_SERVER_...
// (structure/dvf/driver_hooks.h). The version decides how lines end.
int32_t dvconServerTypeGet();
int32_t dvconServerVersionGet();

// Returns a text without its password, for the log: everything after ":passwd:" is replaced by
// "***". The mark ":passwd:" is also found if its characters are written as escapes.
std::string dvconPasswordMask(const char* text, size_t length);
