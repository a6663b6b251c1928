// Inside the library: names of models, by which the journal knows whose an earlier result is.
#pragma once

#include <string>

struct dvfFile;

namespace journal {

// Returns the name of the top component as it is written in the structure file.
std::string rootName(const dvfFile* file);

// Returns the name of a model without its version: "bolt.prt" for "bolt.prt.3".
std::string modelOf(const std::string& root);

// Returns the part before the first dot: "frame" for "frame.asm".
std::string stemOf(const std::string& root);

// Returns whether two names differ only in their versions and in capitals.
bool isSameModel(const std::string& a, const std::string& b);

// Returns whether a model consists of sheets that show other models: "frame.drw".
bool isDrawing(const std::string& root);

}  // namespace journal
