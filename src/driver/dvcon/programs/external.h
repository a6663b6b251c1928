// Inside the library: runs programs that process the finished output.
#pragma once

#include <cstdint>
#include <string>

struct dvfFile;

// Returns the structure file that these programs process. For a package, this is the file that will
// be packed.
std::string dvconOutputStructure(const dvfFile* file);

// Returns for how many seconds such a program may be silent. 0 means no limit.
int32_t dvconProgramPatience(const dvfFile* file);

// Runs a program that the recipe names, with the main output file as its argument. Returns 1 on
// success. Returns 0 if the program fails or can't be started, or if there is no output.
int dvconExternalProcessRun(const dvfFile* file, const char* command);

// Makes a small picture of the product with the installation's program "kssthumb", if the job wants
// one. The job succeeds even if that fails.
void dvconThumbnailCreate(const dvfFile* file);
