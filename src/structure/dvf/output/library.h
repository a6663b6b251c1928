// Finds or creates the definitions of models, and nodes by the names along a path.
#pragma once

#include <cstdint>

struct dvfAssembly;
struct dvfFile;

// Returns the node that defines a model, and creates it on first use. `node` becomes an instance of
// this definition; it may be null. Known models are found quickly, however many there are. The
// texts are those of dvfFileAddSource (naming.h) and may be null. `kind` is a DVF_SOURCE_... of
// source.h. With DVF_SOURCE_SELF, `node` itself represents the model and is returned.
dvfAssembly* dvfAssemblyReferenceLibrary(dvfFile* file, dvfAssembly* node, int32_t kind,
                                         const char* path, const char* workspace, const char* part,
                                         const char* form, const char* outputName);

// Returns the node at the end of a path such as "a/b/c" below `node`. Missing nodes are created.
dvfAssembly* dvfAssemblyFindOrCreatePath(dvfAssembly* node, const char* path);

// Calls dvfAssemblyFindOrCreatePath with the path of levels that the recipe makes from the file's
// attributes. Returns `node` if the path is empty.
dvfAssembly* dvfAssemblyCreateLevelPath(dvfFile* file, dvfAssembly* node);

// Sets the icons of all levels from below `start` down to `end`. They come from the last call of
// dvfFileAttrListPath.
void dvfAssemblySetLevelIcons(const dvfFile* file, const dvfAssembly* start, dvfAssembly* end);

// Turns all instances of `from` into instances of `to`, in `subtree`, its siblings and everything
// below them.
void dvfAssemblyReplaceInstance(dvfAssembly* subtree, const dvfAssembly* from, dvfAssembly* to);

// Replaces the source record of every node in the tree by the record to which it forwards.
void dvfAssemblyFixSourceReferences(dvfAssembly* subtree);

// Copies a name and replaces each '/' and '\' by '_'. `target` may be `source`.
void dvfNameFlattenPath(char* target, const char* source);
