// Names of all files that a job writes.
//
// Names of components, textures and sources come from outside. Whatever they contain, the file is
// written inside the job's output folder. The caller frees returned texts.
#pragma once

#include <cstdint>

struct drcpFile;
struct dvfAssembly;
struct dvfFile;
struct dvfSource;

// Searches for a model or texture file and returns its source record, with the output name set.
dvfSource* dvfFileAddSource(dvfFile* file, int32_t kind, const char* path, const char* workspace,
                            const char* part, const char* form, const char* outputName);

// Determines the folder of the outputs. Returns 1 if it is a repository, for which `version` and
// `description` are set as well, else 0.
int dvfFileCreateOutputPath(dvfFile* file, const char* source, const char* outputLocation,
                            char** directory, char** version, char** description);

// Returns the name of the structure file for a model. `givenName` has priority unless it is null.
char* dvfFileCreateStructureName(dvfFile* file, const char* source, const char* part,
                                 const char* form, const char* givenName,
                                 const char* outputDirectory);

// Returns the next free name for a node's shape file, such as "frame_2.ol".
char* dvfFileNameShapeFile(dvfFile* file, const dvfAssembly* node, const char* extension);

// Returns the next free name for outputs that are counted separately, such as drawings, images and
// author states. `kind` is 0 to 10.
char* dvfFileNameOutputShape(dvfFile* file, int32_t kind, const char* extension);

// Returns the output name of a texture file. An extension that isn't supported is replaced.
char* dvfFileNameTexture(dvfFile* file, const char* path);
char* dvfFileNameTextureOutput(dvfFile* file, const char* name, const char* extension);
bool dvfFileIsTextureFormatSupported(const dvfFile* file, const char* extension);

// Returns the folder in which source files are collected, with a '/' at its end, and creates it if
// it is missing. Returns null if the recipe sets none.
char* dvfFileSourceOutputPath(dvfFile* file);
char* drcpFileSourceOutputPath(const drcpFile* recipe);

// Returns the folder of a source relative to its search path. Returns null if there is none, or if
// `outputDirectory` is that folder.
char* dvfFileRelativeSourceDirectory(const dvfFile* file, const char* source,
                                     const char* outputDirectory);

// Returns ROOT/DATABASE/PROJECT/Incoming, or null after an error if one of the folders is missing.
char* dvfRepositoryPath(const char* root, const char* database, const char* project);

// dvfFileUseSubDirectories returns whether outputs go to sub-folders such as "olfiles" and
// "texture". dvfFileCreateOutputSubDirectory returns the folder in which these are, or null for
// none. `unique` is true for repositories, which have no sub-folders but need a folder name that
// isn't in `directory` yet.
bool dvfFileUseSubDirectories(const dvfFile* file, bool unique);
char* dvfFileCreateOutputSubDirectory(const dvfFile* file, const char* name, bool unique,
                                      const char* directory);
