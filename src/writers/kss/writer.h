// The structure file (.kss): the product structure of a job, as a binary or an XML file.
#pragma once

struct dvfFile;
struct dvfStructureContents;

// Writes the structure file. `mode` chooses its version: 2 to 8 stand for "0202", "0202", "0301",
// "0301", "0302", "0303" and "0304". Returns 1 on success. Otherwise reports an error and leaves no
// file.
int dvfEd2Write(dvfFile* file, int mode);

// Reads the name of the top component in a structure file, and the names of all files to which it
// refers. Returns false if the file isn't a structure file or is damaged.
bool dvfEd2ReadContents(const char* path, dvfStructureContents* contents);
