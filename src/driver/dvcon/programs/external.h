// Inside the library: runs programs that process the finished output.
#pragma once

#include <cstdint>
#include <string>

struct dvfFile;

// Returns the path of the structure file, which lists the product's components. It is passed to the
// programs that process the finished output. If the output is a package, this is the file that will
// be packed.
std::string dvconOutputStructure(const dvfFile* file);

// Returns for how many seconds a program that processes the finished output may print nothing
// before it is ended. 0 means no limit.
int32_t dvconProgramPatience(const dvfFile* file);

// Runs a program that the recipe (the conversion's settings) names, with the main output file as
// its argument. Returns 1 on success. Returns 0 if the program fails or can't be started, or if
// there is no output.
int dvconExternalProcessRun(const dvfFile* file, const char* command);

// Makes a small picture of the product with the installation's program "kssthumb", if the job wants
// one. The job succeeds even if that fails.
void dvconThumbnailCreate(const dvfFile* file);
