// Which port a program's server listens on, for the other programs of the user until he logs off.
//
// A server that has ended leaves its entry behind: the next one takes it over.
#pragma once

#include <cstdint>

// 1 when the entry is this process's now. 0 while another server is there, or this one already.
int32_t reg_pmap_set(int32_t program, int32_t version, int32_t protocol, int32_t port);
int32_t reg_pmap_unset(int32_t program, int32_t version);
int32_t reg_pmap_getport(int32_t program, int32_t version, int32_t protocol);  // 0 for none

// Forgets the server, not its port: 1 when there was one.
int32_t reg_pmap_release(int32_t program, int32_t version);

// ---- With other access to the settings

int32_t reg_pmap_set_low(int32_t program, int32_t version, int32_t protocol, int32_t port,
                         uint32_t access);
int32_t reg_pmap_unset_low(int32_t program, int32_t version, uint32_t access);
int32_t reg_pmap_getport_low(int32_t program, int32_t version, int32_t protocol, uint32_t access);
int32_t reg_pmap_release_low(int32_t program, int32_t version, uint32_t access);
