// The structure file (.kss): the product structure of a job, as a binary or an XML file.
#pragma once

struct dvfFile;

// Modes 2 to 8 write the versions "0202", "0202", "0301", "0301", "0302", "0303" and "0304".
// 1 when the file was written. Otherwise the failure was reported and no file is left.
int dvfEd2Write(dvfFile* file, int mode);
