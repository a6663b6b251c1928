// Places and sizes as the model files give them.
#pragma once

#include <vector>

#include "host/standin/geometry/matrix.h"
#include "host/standin/json.h"

namespace host {

// "at" and "axes": where the origin is, and where the x, y and z axis point.
Matrix readPlacement(JsonObject& json);
// The same for exact things, whose axes have length 1 and stand at right angles.
Matrix readFrame(JsonObject& json);

// [x, y] or [x, y, z].
Point readPoint(JsonObject& json, const char* key, const std::vector<double>& numbers);

double readSize(JsonObject& json, const char* key);  // above 0

}  // namespace host
