// Whole bodies, described by the faces around them.
#pragma once

#include <vector>

#include "host/standin/geometry/exact_face.h"

namespace host {

// Reads a body from the one key that names its form ("box", "cylinder", ... "extrusion"), and its
// place from "at" and "axes".
std::vector<ExactFace> readBody(JsonObject& json);

}  // namespace host
