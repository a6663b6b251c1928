// Inside the library: XML files that add attributes to the components of a job's result, or hide
// some of them. component_files.cpp shows both. A component is found by its ids, level by level.
#pragma once

struct dvfFile;

// Applies the files that the command line named, each to the first job. False when one is no good.
bool dvconComponentFilesApply(dvfFile* file);

// -1 when the file can't be read to its end (reported), else 0. What doesn't fit is warned of and left
// out.
int dvconXmlAddAttributes(dvfFile* file, const char* path);
int dvconXmlFilterComp(dvfFile* file, const char* path);
