// Model-file records: one for each model, texture or other file that a job touches.
#pragma once

#include <cstdint>

struct dvfAssembly;
struct dvfFile;

enum dvfSourceKind : int32_t {
  DVF_SOURCE_COMPONENT = 1,  // asked for by the converter; becomes MODEL or SEPARATE
  DVF_SOURCE_SELF = 2,       // the model that a node stands for itself
  DVF_SOURCE_MODEL = 3,      // converted within this structure file
  DVF_SOURCE_SEPARATE = 4,   // written as an output of its own
  DVF_SOURCE_MISSING = 5,    // a dependency whose file wasn't found
  DVF_SOURCE_URL = 6,        // the path is the output name
  DVF_SOURCE_TEXTURE = 8,
  DVF_SOURCE_TEXTURE_QUIET = 9,  // not reported when it is missing
  DVF_SOURCE_TEXTURE_MISSING = 10,
  DVF_SOURCE_EXTERNAL = 16,  // a name (`path`) and its target (`outputName`) only
};
constexpr int32_t DVF_SOURCE_TEXTURE_BIT = 8;
inline bool dvfIsTextureKind(int32_t kind) { return kind & DVF_SOURCE_TEXTURE_BIT; }

// The first four texts identify the model. Never change them.
struct dvfSource {
  dvfSource* next;
  char* path;
  char* workspace;
  char* part;
  char* form;
  char* outputName;
  dvfSource* forward;    // while structure files are merged or copied
  dvfAssembly* library;  // the library node of this model, or null; kept by dvfAssembly
  int32_t kind;
  int32_t level;   // the lowest assembly level at which it was met
  bool converted;  // textures: its file was made
};

// The record of a model. `kind` must fit, an output name when given too. Without `create` null when
// there is none.
dvfSource* dvfFileFindSource(dvfFile* file, int32_t kind, const char* path, const char* workspace,
                             const char* part, const char* form, const char* outputName,
                             bool create);

dvfSource* dvfFileAddExternalReference(dvfFile* file, const char* name, const char* target);

// The name that people see: the part, else the file without its folder. The caller frees it.
char* dvfSourceDisplayName(const dvfSource* source);

void dvfFileFreeSources(dvfFile* file);
