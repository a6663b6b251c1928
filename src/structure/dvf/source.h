// Source records: one for each model, texture or other file that a job uses.
#pragma once

#include <cstdint>

struct dvfAssembly;
struct dvfFile;

enum dvfSourceKind : int32_t {
  DVF_SOURCE_COMPONENT = 1,  // the converter asks for it; becomes MODEL or SEPARATE
  DVF_SOURCE_SELF = 2,       // the model that a node itself represents
  DVF_SOURCE_MODEL = 3,      // converted within this structure file
  DVF_SOURCE_SEPARATE = 4,   // written as a separate output
  DVF_SOURCE_MISSING = 5,    // a dependency whose file wasn't found
  DVF_SOURCE_URL = 6,        // the path is the output name
  DVF_SOURCE_TEXTURE = 8,
  DVF_SOURCE_TEXTURE_QUIET = 9,  // not reported when it is missing
  DVF_SOURCE_TEXTURE_MISSING = 10,
  DVF_SOURCE_EXTERNAL = 16,  // only a name (`path`) and its target (`outputName`)
};
constexpr int32_t DVF_SOURCE_TEXTURE_BIT = 8;
inline bool dvfIsTextureKind(int32_t kind) { return kind & DVF_SOURCE_TEXTURE_BIT; }

// A model, texture or other file that the job uses. `path`, `workspace`, `part` (a variant in the
// model's family table) and `form` (the part of an assembly that is converted) identify it, so
// never change them.
struct dvfSource {
  dvfSource* next;
  char* path;
  char* workspace;
  char* part;
  char* form;
  char* outputName;
  dvfSource* forward;    // the record that replaces this one while files are merged or copied
  dvfAssembly* library;  // the library node of this model, or null; maintained by assembly.h
  int32_t kind;
  int32_t level;   // lowest assembly level at which the model occurred
  bool converted;  // for textures: the output file was made
};

// The structure file has a source record for each model, texture or other file that the job uses.
// Returns the record for this model and `kind` that has this output name, or any output name if
// `outputName` is null. If there is none, returns a new one if `create` is true, else null.
dvfSource* dvfFileFindSource(dvfFile* file, int32_t kind, const char* path, const char* workspace,
                             const char* part, const char* form, const char* outputName,
                             bool create);

// Returns whether some models of the product are converted separately, after this structure file.
bool dvfFileHasSeparateModels(const dvfFile* file);

dvfSource* dvfFileAddExternalReference(dvfFile* file, const char* name, const char* target);

// Returns the name of a model for messages and titles: its part name or, if it has none, the file
// name without the folder. The caller frees it.
char* dvfSourceDisplayName(const dvfSource* source);

void dvfFileFreeSources(dvfFile* file);
