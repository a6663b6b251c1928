// Finds or creates the definitions of models, and nodes by the names along a path.
#pragma once

#include <cstdint>
#include <string>

struct dvfAssembly;
struct dvfFile;
struct dvfSource;

// Returns the node that defines a model, and creates it on first use. Makes `node` an instance of
// this definition, unless `node` is null. `path` is the model file, `part` a variant in the model's
// family table, and `form` the part of an assembly that is converted. Each text may be null. `kind`
// is a DVF_SOURCE_... of source.h. With DVF_SOURCE_SELF, `node` itself represents the model and is
// returned.
dvfAssembly* dvfAssemblyReferenceLibrary(dvfFile* file, dvfAssembly* node, int32_t kind,
                                         const char* path, const char* workspace, const char* part,
                                         const char* form, const char* outputName);

// Returns the name of the library node that contains the definition of a model, such as
// "lib_bolt.prt". It is the same in all structure files.
std::string dvfLibraryName(const dvfSource* model);

// Returns the name of the component that `definition` stands for. If another structure file defines
// the component, `definition` is a library node without children, and the name is that in the other
// file.
std::string dvfDefinitionName(const dvfAssembly* definition);

// Makes `node` an instance of `variant` and returns that. A variant is a definition for some
// occurrences of a model, which differ from all others, so dvfAssemblyReferenceLibrary never finds
// it. If `variant` is null, creates it.
dvfAssembly* dvfAssemblyReferenceVariant(dvfFile* file, dvfAssembly* node, dvfAssembly* variant);

// Returns the node at the end of a path such as "a/b/c", which leads from `node` to its child "a"
// and so on. Missing nodes are created.
dvfAssembly* dvfAssemblyFindOrCreatePath(dvfAssembly* node, const char* path);

// Creates an empty node with the name, icon and parent of `node`.
dvfAssembly* dvfAssemblyCreateNamesake(const dvfAssembly* node);

// The recipe can sort components by attributes, such as material and vendor. Returns the node below
// `node` for the attribute values that the file has now, such as "steel/vendor_x", and creates it
// if it is missing. Returns `node` itself if there are no such attributes.
dvfAssembly* dvfAssemblyCreateLevelPath(dvfFile* file, dvfAssembly* node);

// Sets the icons of the nodes by which components are sorted (dvfAssemblyCreateLevelPath), from the
// child of `start` down to `end`. Each node stands for the value of an attribute and gets the icon
// of this attribute, which the last call of dvfFileAttrListPath has found.
void dvfAssemblySetLevelIcons(const dvfFile* file, const dvfAssembly* start, dvfAssembly* end);

// Makes all nodes that are instances of `from` instances of `to`. Searches `subtree`, the siblings
// after it and everything below them.
void dvfAssemblyReplaceInstance(dvfAssembly* subtree, const dvfAssembly* from, dvfAssembly* to);

// Each model file has a source record, to which the nodes of the model refer. When two structure
// files are merged, one record of a model replaces the other (dvfSource::forward). This function
// then makes the nodes refer to the record that is left. It changes `subtree`, the siblings after
// it and everything below them.
void dvfAssemblyFixSourceReferences(dvfAssembly* subtree);

// Copies a name and replaces each '/' and '\' by '_'. `target` may be `source`.
void dvfNameFlattenPath(char* target, const char* source);
