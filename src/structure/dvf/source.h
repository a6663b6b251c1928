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

// `path`, `workspace`, `part` and `form` identify the model. Never change them.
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

// Returns the record of a model. `kind` must match, and so must `outputName` unless it is null. If
// there is no such record, returns null, or a new one if `create` is true.
dvfSource* dvfFileFindSource(dvfFile* file, int32_t kind, const char* path, const char* workspace,
                             const char* part, const char* form, const char* outputName,
                             bool create);

dvfSource* dvfFileAddExternalReference(dvfFile* file, const char* name, const char* target);

// Returns the name to show to people: the part, or else the file name without its folder. The
// caller frees it.
char* dvfSourceDisplayName(const dvfSource* source);

void dvfFileFreeSources(dvfFile* file);
