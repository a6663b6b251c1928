// Registers the port on which a program's server listens, so that other programs of the same user
// can find it until he logs off.
//
// If a server ends without removing its entry, the next server replaces it.
#pragma once

#include <cstdint>

// Returns 1 when this process has registered its port, and 0 when a running server is registered
// already, even if that is this process.
int32_t reg_pmap_set(int32_t program, int32_t version, int32_t protocol, int32_t port);
int32_t reg_pmap_unset(int32_t program, int32_t version);
// Returns 0 if there is none.
int32_t reg_pmap_getport(int32_t program, int32_t version, int32_t protocol);

// Marks the server as ended, but keeps its port. Returns 1 if a server was running.
int32_t reg_pmap_release(int32_t program, int32_t version);

// ---- The same functions with a choice of the access rights for the registry

int32_t reg_pmap_set_low(int32_t program, int32_t version, int32_t protocol, int32_t port,
                         uint32_t access);
int32_t reg_pmap_unset_low(int32_t program, int32_t version, uint32_t access);
int32_t reg_pmap_getport_low(int32_t program, int32_t version, int32_t protocol, uint32_t access);
int32_t reg_pmap_release_low(int32_t program, int32_t version, uint32_t access);
