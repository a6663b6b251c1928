// Definitions of models, and nodes reached by the names along a path.
#pragma once

#include <cstdint>

struct dvfAssembly;
struct dvfFile;

// The node that defines a model, made on first use; `node` (may be null) becomes an instance of it.
// A known model costs a look-up or two, however many there are. The texts are those of
// dvfFileAddSource (naming.h) and may be null. `kind` is a DVF_SOURCE_... of source.h; with
// DVF_SOURCE_SELF `node` itself stands for the model and is returned.
dvfAssembly* dvfAssemblyReferenceLibrary(dvfFile* file, dvfAssembly* node, int32_t kind,
                                         const char* path, const char* workspace, const char* part,
                                         const char* form, const char* outputName);

// The node at the end of "a/b/c" below `node`, with every missing level made.
dvfAssembly* dvfAssemblyFindOrCreatePath(dvfAssembly* node, const char* path);

// The same for the level path that the recipe builds of the file's attributes; `node` without one.
dvfAssembly* dvfAssemblyCreateLevelPath(dvfFile* file, dvfAssembly* node);

// Gives each level from below `start` down to `end` the icon that the last level path had there.
void dvfAssemblySetLevelIcons(const dvfFile* file, const dvfAssembly* start, dvfAssembly* end);

// Every node of the tree (siblings of `subtree` included) that is an instance of `from` becomes one
// of `to`.
void dvfAssemblyReplaceInstance(dvfAssembly* subtree, const dvfAssembly* from, dvfAssembly* to);

// Every node of the tree gets what its source record forwards to.
void dvfAssemblyFixSourceReferences(dvfAssembly* subtree);

// Copies a name with '/' and '\' turned into '_'. `target` may be `source`.
void dvfNameFlattenPath(char* target, const char* source);
