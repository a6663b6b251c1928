// Author-state files (.ksa). Each contains one XML document about a component and lies beside the
// structure file. The states in it list components by their ids, and the changes to each component.
#pragma once

#include <cstdint>
#include <string>

struct dvfAssembly;
struct dvfFile;
struct dvfStateItem;

// Writes the document of `item`, which must have a file name and belong to `node`. Returns false
// after it has reported an error. If the document itself is invalid, no file is written; if writing
// fails, the whole job fails.
bool dvfAuthorStateWrite(dvfFile* file, dvfAssembly* node, const dvfStateItem* item);

// ---- Used by all structure writers for the states of a component

// False for thumbnails and for items without a file or content.
bool dvfAuthorStateIsWritten(const dvfStateItem* item);

// Gives the item a file name and a name if it has none, and writes its document. Returns false
// after it has reported an error.
bool dvfAuthorStatePrepare(dvfFile* file, dvfAssembly* node, dvfStateItem* item);

// Older structure files name the states of the oldest kinds not in the file itself, but in a text
// file beside it (.etb).
struct dvfStateTexts {
  int32_t charSet;
  std::string lines;

  // Adds a line for a state. Returns false if the state is of a newer kind. `component` is the
  // number of the component in the structure file, `name` its name in the system's character set.
  // `reference` is the path of the state's file.
  bool add(int32_t component, const char* name, const dvfStateItem* item,
           const std::string& reference);
  bool write(dvfFile* file) const;  // does nothing if there are no lines
};
