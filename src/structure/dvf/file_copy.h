// Copies structure files. A copy can have the whole product as a single shape.
#pragma once

struct dvfFile;

// Returns a copy of the file's recipe, names, settings, sources and appearances. The product
// structure isn't copied. The field `forward` of each source and appearance in `file` then points
// to its copy. Returns null if the recipe can't be copied.
dvfFile* dvfFileCopy(dvfFile* file);

// Returns a copy of the file in which all shapes of the product are merged into a single one, each
// in its place. A shape that was already written to a file can't be merged, so it becomes a
// component that refers to the file. If `consume` is true, shapes are freed as soon as they are no
// longer needed, and `file` is deleted at the end. Returns null after an error; `file` is then
// kept.
dvfFile* dvfFileCopyCollapsed(dvfFile* file, bool consume);

// Moves all named views (view_state.h) of `source` to the end of the views of `target`.
void dvfFileMoveStates(dvfFile* target, dvfFile* source);
