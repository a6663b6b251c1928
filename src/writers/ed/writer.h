// The structure text of older viewers (.ed): one record a line, a property each for everything that
// a component has.
#pragma once

struct dvfFile;

// `mode` is 1 for the first viewers, 2 for those that know types and attribute groups. 1 when the
// file was written, 0 after reporting why not.
int dvfEd1Write(dvfFile* file, int mode);
