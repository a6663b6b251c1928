// Faces as the files list them, for whoever has some. Those of the solid belong to body 0, others to
// their quilt.
#pragma once

#include "host/standin/json.h"
#include "host/standin/model.h"

namespace host {

void readFacesOf(JsonObject& json, int body, Model* model);   // "faces" and "points"
void readSolidsOf(JsonObject& json, int body, Model* model);  // "solids"

// "triangles" between so many points.
std::vector<Triangle> readTriangles(JsonObject& json, size_t pointCount);

}  // namespace host
