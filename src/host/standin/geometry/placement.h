// Reads places and sizes in model files.
#pragma once

#include <vector>

#include "host/standin/geometry/matrix.h"
#include "host/standin/json.h"

namespace host {

// Reads "at", the place of the origin, and "axes", the directions of the x, y and z axis.
Matrix readPlacement(JsonObject& json);
// Reads "at" and "axes" like readPlacement, for exact curves and surfaces: their axes must have
// length 1 and stand at right angles.
Matrix readFrame(JsonObject& json);

// Makes a point of its coordinates [x, y] or [x, y, z]; a missing z is 0. With any other number of
// coordinates, it fails with a message that names `key`, the key in the model file.
Point readPoint(JsonObject& json, const char* key, const std::vector<double>& numbers);

double readSize(JsonObject& json, const char* key);  // fails unless it is above 0

}  // namespace host
