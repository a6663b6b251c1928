// Inside the library: reads XML files that add attributes to components of the product, or hide
// some components. component_files.cpp shows both formats. A component is found by its ids, level
// by level.
#pragma once

struct dvfFile;

// Applies the two files that the command line can name: one with attributes, and one that hides
// components. Each is used only for the first job. Returns false after an error.
bool dvconComponentFilesApply(dvfFile* file);

// dvconXmlAddAttributes adds the attributes in a file to the components of the product.
// dvconXmlFilterComp hides components according to a file. Both return 0 on success, and -1 after
// an error if the file can't be read to its end. Entries that can't be used are left out with a
// warning.
int dvconXmlAddAttributes(dvfFile* file, const char* path);
int dvconXmlFilterComp(dvfFile* file, const char* path);
