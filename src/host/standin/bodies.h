// What solids and quilts are made of. Those of the solid belong to body 0, others to their quilt.
#pragma once

#include "host/standin/json.h"
#include "host/standin/model.h"

namespace host {

void readFacesOf(JsonObject& json, int body, Model* model);   // "faces" and "points"
void readSolidsOf(JsonObject& json, int body, Model* model);  // "solids"

}  // namespace host
