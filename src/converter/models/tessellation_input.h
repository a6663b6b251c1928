// The limits that the host observes when it tessellates surfaces.
#pragma once

#include "converter/client/host.h"

struct dtarnFile;

struct dtarnTessellationInput {
  ZemTessellationInput handle = nullptr;

  dtarnTessellationInput() = default;
  dtarnTessellationInput(const dtarnTessellationInput&) = delete;
  dtarnTessellationInput& operator=(const dtarnTessellationInput&) = delete;
  ~dtarnTessellationInput() {
    if (handle) ZemSurfacetessellationinputFree(handle);
  }

  // Allocates the host's object, without any limits. Returns the host's status.
  int allocate() { return ZemSurfacetessellationinputAlloc(&handle); }

  // Sets the limits that the recipe asks for. If the host refuses them, that is reported once for
  // each job.
  void setLimits(dtarnFile* job);
};
