// Zones: many small pieces of memory that go back at once. The operations of zones are in memmgr.h.
//
//   btkZone* zone = zone_create(nullptr, 0, BTK_ZONE_OWNED | BTK_ZONE_LARGE_PAGES);
//   auto* node = static_cast<Node*>(zone_getmem(zone, sizeof(Node)));
//   zone_destroy(zone);
//
// A piece lies on 8 bytes. One that is larger than a page ends the process, unless the zone has large pages.
#pragma once

#include "toolkit/memory/memmgr.h"

enum btkZoneFlags : uint32_t {
  BTK_ZONE_OWNED = 1,        // only one thread uses it at a time: no lock
  BTK_ZONE_LARGE_PAGES = 4,  // a large piece gets a page of its own
  BTK_ZONE_MARKS = 8,        // zone_release_to takes back what came after a piece, and the piece
};

// ---- A zone for each thread, which goes when the thread ends that the toolkit started
//
// Other threads delete theirs.

void init_w_getmem();
void create_w_zone();
void* w_getmem(int32_t size);  // less than 1 takes everything back and answers null
void delete_w_zone();
void destroy_w_getmem();  // after init_w_getmem or create_w_zone: without them the process stops
