// The limits that the host observes when it divides surfaces into triangles.
#pragma once

#include "converter/client/host.h"

struct dtarnFile;

// Returns how far triangles may be from the surface, in the model's length unit. Returns 0 if the
// recipe doesn't limit this distance.
double dtarnGetChordHeight(const dtarnFile* job);

struct dtarnTessellationInput {
  ZemTessellationInput handle = nullptr;

  dtarnTessellationInput() = default;
  dtarnTessellationInput(const dtarnTessellationInput&) = delete;
  dtarnTessellationInput& operator=(const dtarnTessellationInput&) = delete;
  ~dtarnTessellationInput() {
    if (handle) ZemSurfacetessellationinputFree(handle);
  }

  // Creates the host's object that tells how fine its triangles must be. It contains no limits yet.
  // Returns 0 or the host's status.
  int allocate() { return ZemSurfacetessellationinputAlloc(&handle); }

  // Sets how fine the host's triangles must be, as the recipe asks: their greatest distance from
  // the surface, and the greatest angle between them. If the host refuses these limits, that is
  // reported once for each job.
  void setLimits(dtarnFile* job);
};
