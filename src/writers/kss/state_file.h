// Author-state files (.ksa). An author state is a saved presentation of a component, such as an
// exploded view. Each file contains one XML document about a component and lies beside the
// structure file. It lists components by their ids, and what a state changes about each of them.
#pragma once

#include <cstdint>
#include <string>

struct dvfAssembly;
struct dvfFile;
struct dvfStateItem;

// Writes the XML document for `item`, a presentation of the component `node` that its author has
// saved, such as a view. The item must have a file name. Returns false after reporting an error. If
// the item itself is invalid, no file is written; if writing fails, the whole job fails.
bool dvfAuthorStateWrite(dvfFile* file, dvfAssembly* node, const dvfStateItem* item);

// ---- Used by all structure writers for the states of a component

// Returns true if an author state (a saved presentation of a component) gets a document of its own.
// Returns false for thumbnails, and for items without a file or content.
bool dvfAuthorStateIsWritten(const dvfStateItem* item);

// Writes the document for an author state (a saved presentation of `node`). Before that, gives the
// state a file name and a name if it has none. Returns false after reporting an error.
bool dvfAuthorStatePrepare(dvfFile* file, dvfAssembly* node, dvfStateItem* item);

// The text file beside an older structure file (.etb). It lists author states (saved presentations
// of components) of the oldest kinds, which that structure file can't contain.
struct dvfStateTexts {
  int32_t charSet;
  std::string lines;

  // Adds a line for an author state (a saved presentation of a component) to the list. Returns
  // false and adds nothing if the state is of a newer kind, because the structure file itself
  // contains such states. `component` is the number of the component there, `name` its name in the
  // system's character set. `reference` is the path of the state's own file.
  bool add(int32_t component, const char* name, const dvfStateItem* item,
           const std::string& reference);
  bool write(dvfFile* file) const;  // does nothing if there are no lines
};
