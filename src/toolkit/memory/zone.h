// Zones: many small pieces of memory that are freed at once. The functions for
// zones are in memmgr.h.
//
//   btkZone* zone = zone_create(nullptr, 0, BTK_ZONE_OWNED | BTK_ZONE_LARGE_PAGES);
//   auto* node = static_cast<Node*>(zone_getmem(zone, sizeof(Node)));
//   zone_destroy(zone);
//
// Pieces are aligned to 8 bytes. A piece that is larger than a page ends the process, unless the
// zone has BTK_ZONE_LARGE_PAGES.
#pragma once

#include "toolkit/memory/memmgr.h"

enum btkZoneFlags : uint32_t {
  BTK_ZONE_OWNED = 1,        // only one thread uses the zone at a time, so it needs no lock
  BTK_ZONE_LARGE_PAGES = 4,  // a piece that is too large gets a page of its own
  BTK_ZONE_MARKS = 8,        // zone_release_to may free a piece and all later ones
};

// ---- A zone for each thread
//
// Each thread can have a zone of its own, from which w_getmem allocates memory. If the toolkit has
// started the thread, its zone is deleted when the thread ends. Other threads must call
// delete_w_zone.

void init_w_getmem();
void create_w_zone();
void* w_getmem(int32_t size);  // a size below 1 frees everything and returns null
void delete_w_zone();
void destroy_w_getmem();  // ends the process if neither init_w_getmem nor create_w_zone was called
