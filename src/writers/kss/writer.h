// The structure file (.kss): the product structure of a job, as a binary or an XML file.
#pragma once

struct dvfFile;
struct dvfStructureContents;

// Modes 2 to 8 write the versions "0202", "0202", "0301", "0301", "0302", "0303" and "0304".
// 1 when the file was written. Otherwise the failure was reported and no file is left.
int dvfEd2Write(dvfFile* file, int mode);

// Reads the top component's name and the names of all shape files. False when the file isn't one of
// these or is damaged.
bool dvfEd2ReadContents(const char* path, dvfStructureContents* contents);
