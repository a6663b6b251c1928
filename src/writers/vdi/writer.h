// Scenes (.vdi): the product structure as text for viewers that walk through it, beside the files of
// its shapes (.bgf) and materials (.bmf).
#pragma once

struct dvfFile;

// `version` is 3 or 4; only 4 gives every component an id. 1 when both files were written, 0 when
// not (reported).
int dvfVdiWrite(dvfFile* file, int version);
