// Whole bodies, by the faces around them.
#pragma once

#include <vector>

#include "host/standin/geometry/exact_face.h"

namespace host {

// From the one key that names a form, "box" to "extrusion", with "at" and "axes".
std::vector<ExactFace> readBody(JsonObject& json);

}  // namespace host
