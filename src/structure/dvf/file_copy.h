// Copies structure files. A copy can have the whole product as a single shape.
#pragma once

struct dvfFile;

// Returns a new file with the same recipe, names, settings, sources and appearances, but without a
// tree. `forward` of each source and appearance in `file` then points to its copy. Returns null if
// the recipe can't be copied.
dvfFile* dvfFileCopy(dvfFile* file);

// Returns a copy whose root definition has a single shape, made of all shapes in `file`, each in
// its place. Only shapes that were written to files before become components. With `consume`,
// shapes are freed as soon as they are no longer needed, and `file` is deleted at the end. Returns
// null after an error; `file` is then kept.
dvfFile* dvfFileCopyCollapsed(dvfFile* file, bool consume);

// Moves all views of `source` to the end of the views of `target`.
void dvfFileMoveStates(dvfFile* target, dvfFile* source);
