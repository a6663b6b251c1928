// Names of everything that a job writes.
//
// Names of components, textures and sources come from outside. Whatever they hold, the file ends up
// in the job's output folder. Returned texts belong to the caller.
#pragma once

#include <cstdint>

struct drcpFile;
struct dvfAssembly;
struct dvfFile;
struct dvfSource;

// The record of a model or texture file, with its output name set. Looks the file up first.
dvfSource* dvfFileAddSource(dvfFile* file, int32_t kind, const char* path, const char* workspace,
                            const char* part, const char* form, const char* outputName);

// Folder of the outputs: 1 when it is a repository, whose version and description come with it.
int dvfFileCreateOutputPath(dvfFile* file, const char* source, const char* outputLocation,
                            char** directory, char** version, char** description);

// Of the structure file of a model. `givenName` wins when there is one.
char* dvfFileCreateStructureName(dvfFile* file, const char* source, const char* part,
                                 const char* form, const char* givenName,
                                 const char* outputDirectory);

// "frame_2.ol": the next free name for the shape of a node.
char* dvfFileNameShapeFile(dvfFile* file, const dvfAssembly* node, const char* extension);

// The next name for an output of a kind of its own (0 to 10): drawings, images, author states.
char* dvfFileNameOutputShape(dvfFile* file, int32_t kind, const char* extension);

char* dvfFileNameTexture(dvfFile* file, const char* path);  // with an extension that is supported
char* dvfFileNameTextureOutput(dvfFile* file, const char* name, const char* extension);
bool dvfFileIsTextureFormatSupported(const dvfFile* file, const char* extension);

// Where source files are collected, made when missing; ends with '/'. Null when there is none.
char* dvfFileSourceOutputPath(dvfFile* file);
char* drcpFileSourceOutputPath(const drcpFile* recipe);

// The folder of a source below its search path. Null when there is none, or when `outputDirectory`
// is that folder.
char* dvfFileRelativeSourceDirectory(const dvfFile* file, const char* source,
                                     const char* outputDirectory);

// ROOT/DATABASE/PROJECT/Incoming; null when a folder is missing (reported).
char* dvfRepositoryPath(const char* root, const char* database, const char* project);

// Whether "olfiles", "texture" ... are used, and the folder below them (null for none). `unique` is
// for repositories: no sub-folders, and a name that isn't in `directory` yet.
bool dvfFileUseSubDirectories(const dvfFile* file, bool unique);
char* dvfFileCreateOutputSubDirectory(const dvfFile* file, const char* name, bool unique,
                                      const char* directory);
