// Whole bodies, described by the faces around them.
#pragma once

#include <vector>

#include "host/standin/geometry/exact_face.h"

namespace host {

// Reads the faces of a body. One key names its form ("box", "cylinder", ... "extrusion"); "at" and
// "axes" give its place.
std::vector<ExactFace> readBody(JsonObject& json);

}  // namespace host
