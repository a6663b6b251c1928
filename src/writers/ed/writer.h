// Writes the structure text of older viewers (.ed): one record in each line, and one property for
// each attribute of a component.
#pragma once

struct dvfFile;

// Writes the structure file (.ed). `mode` is 1 for the oldest viewers, 2 for those that know
// component types and attribute groups. Returns 1 on success, or 0 after reporting an error.
int dvfEd1Write(dvfFile* file, int mode);
