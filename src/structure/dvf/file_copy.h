// Copies of structure files, and the whole product as a single shape.
#pragma once

struct dvfFile;

// A new file with the same recipe, names, settings, sources and appearances, but without a tree.
// Sources and appearances of `file` know their copies (`forward`). Null when the recipe can't be
// copied.
dvfFile* dvfFileCopy(dvfFile* file);

// A copy whose root definition has the shapes of all occurrences in `file`, each in its place. With
// `consume`, shapes go as soon as nobody needs them any more, and `file` is deleted at the end. Null
// after a report, with `file` as it was.
dvfFile* dvfFileCopyCollapsed(dvfFile* file, bool consume);

// All views of `source`, at the end of those that `target` has.
void dvfFileMoveStates(dvfFile* target, dvfFile* source);
