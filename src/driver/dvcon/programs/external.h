// Inside the library: programs that work on the finished output.
#pragma once

#include <cstdint>
#include <string>

struct dvfFile;

// The structure file that programs work on. Of a package it is the one that will be packed.
std::string dvconOutputStructure(const dvfFile* file);

// Seconds that such a program may be silent for; 0 for as long as it likes.
int32_t dvconProgramPatience(const dvfFile* file);

// Runs a program that the recipe names with the main file of the output. 1 when it said nothing of
// a failure, also when there is no such program (with a warning); 0 when it failed or there is no
// output.
int dvconExternalProcessRun(const dvfFile* file, const char* command);

// A small picture of the product, made by the installation's "kssthumb" when the job wants one. A
// missing one never fails a job.
void dvconThumbnailCreate(const dvfFile* file);
