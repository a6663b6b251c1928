// Hands out triangles to the plug-in, for topics that make their own.
#pragma once

#include "host/standin/fineness.h"

namespace host {

const Fineness& finenessOf(ZemTessellationInput input);
ZemTessellation handOutTriangles(std::shared_ptr<const Face::Mesh> mesh);

}  // namespace host
