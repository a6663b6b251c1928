// Registers the port on which a program's server listens, so that other programs of the same user
// can find it until he logs off. Only programs outside the repository use this header.
//
// If a server ends without removing its entry, the next server replaces it.
#pragma once

#include <cstdint>

// Registers the port of this process as that of a server, and returns 1. The numbers `program` and
// `version` identify the server; `protocol` has no effect. Returns 0 when this server is running
// already, even if that is this process.
int32_t reg_pmap_set(int32_t program, int32_t version, int32_t protocol, int32_t port);
int32_t reg_pmap_unset(int32_t program, int32_t version);
// Returns the port of the server that `program` and `version` identify, or 0 if none is registered.
int32_t reg_pmap_getport(int32_t program, int32_t version, int32_t protocol);

// Marks the server that `program` and `version` identify as ended, but keeps its port in the
// registry. Returns 1 if the server was running.
int32_t reg_pmap_release(int32_t program, int32_t version);

// ---- The same functions with a choice of the access rights for the registry

int32_t reg_pmap_set_low(int32_t program, int32_t version, int32_t protocol, int32_t port,
                         uint32_t access);
int32_t reg_pmap_unset_low(int32_t program, int32_t version, uint32_t access);
int32_t reg_pmap_getport_low(int32_t program, int32_t version, int32_t protocol, uint32_t access);
int32_t reg_pmap_release_low(int32_t program, int32_t version, uint32_t access);
