// What the host is asked to keep to when it makes triangles.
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

  // The host's status. All limits are still open.
  int allocate() { return ZemSurfacetessellationinputAlloc(&handle); }

  // As fine as the recipe wants it. What the host refuses is reported once for each job.
  void setLimits(dtarnFile* job);
};
