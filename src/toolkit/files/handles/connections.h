// Network connections as streams of handle_stream.h, and sending text files over streams.
#pragma once

#include "toolkit/files/handle_stream.h"

struct pfu_listener;

// Listens on all network addresses, so any computer that can reach this machine may connect. Port 0
// is replaced by a free port.
int32_t pfu_listen(int32_t backlog, int32_t* port, pfu_listener** listener);
int32_t pfu_accept(pfu_listener* listener, int32_t access, int32_t mode, int32_t bufferSize,
                   PF_File_Ptr** stream);
int32_t pfu_close_listener(pfu_listener** listener);  // always returns PFU_SUCCESS

// Returns PFU_NOT_FOUND for an unknown host.
int32_t pfu_connect(const char* host, int32_t port, int32_t access, int32_t mode,
                    int32_t bufferSize, PF_File_Ptr** stream);

// ---- Sending texts. A byte with the value 4 marks the end of a text, so the stream can be used
// again afterwards

int32_t pfu_fsend(PF_File_Ptr* from, PF_File_Ptr* to);  // doesn't flush `to`
// PFU_END_OF_FILE: the stream ended before the text was complete.
int32_t pfu_frecv(PF_File_Ptr* from, PF_File_Ptr* to);
int32_t pfu_send_file(const char* path, PF_File_Ptr* to);
int32_t pfu_recv_file(PF_File_Ptr* from, const char* path);
