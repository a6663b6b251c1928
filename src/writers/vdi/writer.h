// Scenes (.vdi): the product structure as text, for viewers in which users walk through the
// product. The shapes (.bgf) and materials (.bmf) are in files beside it.
#pragma once

struct dvfFile;

// Writes the scene file. `version` is 3 or 4; only in version 4 every component has an id. Returns
// 1 on success, or 0 after reporting an error.
int dvfVdiWrite(dvfFile* file, int version);
