// Inside the library: reads XML files that add attributes to the components of a job's result, or
// hide some of them. component_files.cpp shows both formats. A component is found by its ids, level
// by level.
#pragma once

struct dvfFile;

// Applies the files that the command line names. Each is used only for the first job. Returns false
// after an error.
bool dvconComponentFilesApply(dvfFile* file);

// These functions return 0 on success and -1 after an error if the file can't be read to its end.
// Entries that can't be used are left out with a warning.
int dvconXmlAddAttributes(dvfFile* file, const char* path);
int dvconXmlFilterComp(dvfFile* file, const char* path);
