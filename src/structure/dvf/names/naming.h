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

// Searches for a model or texture file and returns its source record (source.h), which holds the
// names of the file and tells where its output goes. Creates the record if there is none. `kind` is
// a DVF_SOURCE_... of source.h.
dvfSource* dvfFileAddSource(dvfFile* file, int32_t kind, const char* path, const char* workspace,
                            const char* part, const char* form, const char* outputName);

// Tells that the picture of a texture has been written to `texture->outputName`, or can't be. Other
// structure files that will be merged into the same one then don't write it again.
void dvfFileTextureIsWritten(dvfFile* file, dvfSource* texture);

// Drawings are often called like the assembly that they show. If the result of the job's own model
// would replace that of a drawing, or the result of a drawing that of another model, gives the new
// result the next free name, such as "frame_2". The outputs of the job must be selected already.
void dvfFileNameBesideDrawings(dvfFile* file);

// A parent process expects a structure file as the result of every job, even if the job only makes
// other files. Call this if `file` is such a placeholder, which shows nothing. It keeps its name or
// gets the next free one, such as "frame_2", so that it never replaces a real result, but only an
// earlier placeholder.
void dvfFileNamePlaceholder(dvfFile* file);

// Tells that a model has no file of the name `path`, since it was renamed after the host had loaded
// it. dvfFileAddSource then doesn't look for the file, nor report that it is missing.
void dvfFileSourceIsRenamed(dvfFile* file, const char* path);

// Determines the output folder of a model and stores it in `directory`. Returns 1 if the folder is
// in a repository, which keeps several versions of a result; `version` and `description` of the new
// version are then set too. Otherwise returns 0.
int dvfFileCreateOutputPath(dvfFile* file, const char* source, const char* outputLocation,
                            char** directory, char** version, char** description);

// Returns the name of the structure file for a model. That is `givenName` or, if it is null, a name
// made from the other texts: `source` is the name of the model file, `part` that of a variant in
// the model's family table, and `form` says which part of an assembly is converted.
char* dvfFileCreateStructureName(dvfFile* file, const char* source, const char* part,
                                 const char* form, const char* givenName,
                                 const char* outputDirectory);

// Returns the next free name for a node's shape file, such as "frame_2.ol".
char* dvfFileNameShapeFile(dvfFile* file, const dvfAssembly* node, const char* extension);

// Returns the next free name for an output that isn't the shape file of a node, such as a drawing,
// an image or an author state (a saved presentation of the model). `kind`, from 0 to 10, selects
// the counter for the number in the name: each kind of output has its own.
char* dvfFileNameOutputShape(dvfFile* file, int32_t kind, const char* extension);

// Returns the name under which a texture file is written. If its format isn't supported, the name
// gets the extension of a supported one.
char* dvfFileNameTexture(dvfFile* file, const char* path);
char* dvfFileNameTextureOutput(dvfFile* file, const char* name, const char* extension);
bool dvfFileIsTextureFormatSupported(const dvfFile* file, const char* extension);

// Returns the folder into which the model files of the job are copied, with a '/' at its end.
// Creates the folder if it is missing. Returns null if the recipe doesn't ask for such copies.
char* dvfFileSourceOutputPath(dvfFile* file);
char* drcpFileSourceOutputPath(const drcpFile* recipe);

// Returns the folder of a model file relative to the search path on which it was found. Returns
// null if it is in no search path, or if that folder is `outputDirectory`.
char* dvfFileRelativeSourceDirectory(const dvfFile* file, const char* source,
                                     const char* outputDirectory);

// Returns the folder of a repository that receives new versions: ROOT/DATABASE/PROJECT/Incoming.
// Returns null after an error if one of these folders is missing.
char* dvfRepositoryPath(const char* root, const char* database, const char* project);

// dvfFileUseSubDirectories returns whether files go to a folder for each kind, such as "olfiles"
// and "texture". dvfFileCreateOutputSubDirectory returns the name of the folder in `directory` to
// which the files of a model go, or null if they go to `directory` itself. `unique` is true for
// repositories: they have no folders for kinds, but each version gets a new folder.
bool dvfFileUseSubDirectories(const dvfFile* file, bool unique);
char* dvfFileCreateOutputSubDirectory(const dvfFile* file, const char* name, bool unique,
                                      const char* directory);
