// Writes the structure text of older viewers (.ed): one record in each line, and one property for
// each attribute of a component.
#pragma once

struct dvfFile;

// Writes the structure file. `mode` is 1 for the first viewers, 2 for those that know component
// types and attribute groups. Returns 1 on success, 0 after it has reported an error.
int dvfEd1Write(dvfFile* file, int mode);
