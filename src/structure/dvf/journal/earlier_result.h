// Inside the library: which files belong to an earlier result, so that a new one may replace them.
//
// Structure files and lists may come from anybody who can write to the output folder. What they
// name is checked here.
#pragma once

#include <string>

#include "structure/dvf/journal/disk.h"

struct dvfStructureContents;

namespace journal {

// Reads which model and which shapes a structure file or a list of shapes describes. Returns false
// if the file can't be read or can't be trusted.
bool readStructure(const std::string& path, dvfStructureContents* contents);

// Returns the full names of the shapes that belong to the structure file or list of shapes
// `structure`. `contents` is what readStructure has read from it. Leaves out shapes that somebody
// who may write the file `structure` could neither remove nor overwrite himself.
Names shapesOf(const std::string& structure, const dvfStructureContents& contents);

// Returns the model of an earlier package, according to the structure file in it, or "" if there is
// none. `name` is the package's name relative to the output folder.
std::string packageRoot(const std::string& path, const std::string& name);

}  // namespace journal
