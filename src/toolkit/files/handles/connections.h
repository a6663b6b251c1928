// Opens network connections as streams (handle_stream.h), and sends text files over streams. Only
// programs outside the repository use this header.
#pragma once

#include "toolkit/files/handle_stream.h"

struct pfu_listener;

// Creates a listener, which accepts connections from other programs. It listens on all network
// addresses, so any computer that can reach this machine may connect. If `*port` is 0, a free port
// is chosen and stored there. `backlog` is the number of connections that may wait until they are
// accepted. Returns a pfuStatus.
int32_t pfu_listen(int32_t backlog, int32_t* port, pfu_listener** listener);
int32_t pfu_accept(pfu_listener* listener, int32_t access, int32_t mode, int32_t bufferSize,
                   PF_File_Ptr** stream);
int32_t pfu_close_listener(pfu_listener** listener);  // always returns PFU_SUCCESS

// Connects to a port of another computer and opens a stream for the connection. `access` is a
// pfuAccess, `mode` a pfuMode, and `bufferSize` the size of the stream's buffer in bytes. Returns a
// pfuStatus, which is PFU_NOT_FOUND for an unknown host.
int32_t pfu_connect(const char* host, int32_t port, int32_t access, int32_t mode,
                    int32_t bufferSize, PF_File_Ptr** stream);

// ---- Sending texts

// The functions below send and receive texts, or files with text. A byte with the value 4 marks the
// end of a text, so the stream can be used again afterwards. They return a pfuStatus.
int32_t pfu_fsend(PF_File_Ptr* from, PF_File_Ptr* to);  // doesn't flush `to`
// Receives a text from the stream `from` and writes it to `to`. A byte with the value 4 marks the
// end of the text. PFU_END_OF_FILE: the stream ended before that byte.
int32_t pfu_frecv(PF_File_Ptr* from, PF_File_Ptr* to);
int32_t pfu_send_file(const char* path, PF_File_Ptr* to);
int32_t pfu_recv_file(PF_File_Ptr* from, const char* path);
