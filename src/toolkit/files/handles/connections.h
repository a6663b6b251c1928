// Connections as streams of handle_stream.h, and texts that are sent over streams.
#pragma once

#include "toolkit/files/handle_stream.h"

struct pfu_listener;

// On every address of this machine, so any computer that reaches it may connect. Port 0 becomes a free one.
int32_t pfu_listen(int32_t backlog, int32_t* port, pfu_listener** listener);
int32_t pfu_accept(pfu_listener* listener, int32_t access, int32_t mode, int32_t bufferSize,
                   PF_File_Ptr** stream);
int32_t pfu_close_listener(pfu_listener** listener);  // PFU_SUCCESS

// PFU_NOT_FOUND for an unknown host.
int32_t pfu_connect(const char* host, int32_t port, int32_t access, int32_t mode,
                    int32_t bufferSize, PF_File_Ptr** stream);

// ---- Texts. Byte 4 ends one, so that the stream can go on

int32_t pfu_fsend(PF_File_Ptr* from, PF_File_Ptr* to);  // `to` isn't flushed
int32_t pfu_frecv(PF_File_Ptr* from, PF_File_Ptr* to);  // PFU_END_OF_FILE: the end is missing
int32_t pfu_send_file(const char* path, PF_File_Ptr* to);
int32_t pfu_recv_file(PF_File_Ptr* from, const char* path);
