// Author-state files (.ksa): each holds one document of a component, in XML, beside the structure
// file. The states there list components by their ids, and what they change about each.
#pragma once

#include <cstdint>
#include <string>

struct dvfAssembly;
struct dvfFile;
struct dvfStateItem;

// Writes the document of `item`, which has a file name and belongs to `node`. False after reporting
// why: a document that can't be written leaves no file, and a failed write fails the job.
bool dvfAuthorStateWrite(dvfFile* file, dvfAssembly* node, const dvfStateItem* item);

// ---- What all structure files do with the states of a component

// Neither a thumbnail nor empty.
bool dvfAuthorStateIsWritten(const dvfStateItem* item);

// Gives the item the names that it lacks and writes its document. False when that was reported.
bool dvfAuthorStatePrepare(dvfFile* file, dvfAssembly* node, dvfStateItem* item);

// Older structure files name the two oldest kinds of states in a text beside them (.etb).
struct dvfStateTexts {
  int32_t charSet;
  std::string lines;

  // False for other kinds. `component` is its number in the structure file, `name` in the system's
  // character set. `reference` is how the structure file names the item's file.
  bool add(int32_t component, const char* name, const dvfStateItem* item,
           const std::string& reference);
  bool write(dvfFile* file) const;  // unless there are none
};
