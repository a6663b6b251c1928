// Triangles for the plug-in, for topics that make some themselves.
#pragma once

#include "host/standin/fineness.h"

namespace host {

const Fineness& finenessOf(ZemTessellationInput input);
ZemTessellation handOutTriangles(std::shared_ptr<const Face::Mesh> mesh);

}  // namespace host
