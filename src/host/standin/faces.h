// Reads the lists of faces and solids in a model file, also those within quilts. `body` is 0 for
// faces of the model's solid, otherwise the id of their quilt.
#pragma once

#include "host/standin/json.h"
#include "host/standin/model.h"

namespace host {

void readFacesOf(JsonObject& json, int body, Model* model);   // reads "faces" and "points"
void readSolidsOf(JsonObject& json, int body, Model* model);  // reads "solids"

// Reads "triangles". The corners of a triangle are indices in a list of `pointCount` points.
std::vector<Triangle> readTriangles(JsonObject& json, size_t pointCount);

// Returns whether a face, quilt or set of facets is a part of the model at present. It is missing
// while the feature that made it is suppressed, and after that feature was deleted.
bool isPresent(const Model& model, int itemType, int id);

}  // namespace host
