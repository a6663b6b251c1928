// Scenes (.vdi): the product structure as text, for viewers in which users walk through the
// product. The shapes (.bgf) and materials (.bmf) are in files beside it.
#pragma once

struct dvfFile;

// Writes a scene. `version` is 3 or 4; only version 4 gives every component an id. Returns 1 on
// success, 0 after it has reported an error.
int dvfVdiWrite(dvfFile* file, int version);
