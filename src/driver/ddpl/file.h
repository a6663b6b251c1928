// Product-link description files: XML that says for each component of a product which model to
// take, what to make of it and where the results go.
//
//   ddplInit(convert);                              // whoever does the work, once
//   if (ddplFileIs(name)) status = ddplFileConvert(recipe, name, ...);
//
// The conversion gets the whole description as a tree (tree.h), which is gone afterwards.
#pragma once

#include <cstdint>

struct ddplComponent;
struct dvfFile;

// Outputs that succeeded, counted by the conversion.
enum ddplOutput : int32_t {
  DDPL_OUTPUT_CAD_FILES = 0,
  DDPL_OUTPUT_KSTEL = 1,
  DDPL_OUTPUT_IGES = 2,
  DDPL_OUTPUT_VRML = 3,
  DDPL_OUTPUT_DWG = 4,
  DDPL_OUTPUT_DRAWINGS = 5,  // DXF and TIFF
  DDPL_OUTPUT_OTHER = 6,
  DDPL_OUTPUT_COUNT = 7,
};

struct ddplFile {
  // The request. Texts may be null and are the caller's.
  const char* recipe;
  const char* file;  // the description
  const char* workspace;
  const char* part;
  const char* form;
  const char* outputName;
  const char* outputDirectory;

  char* generatorInfo;   // owned or null
  uint32_t actions;      // DDPL_ACTION_... of all components together
  ddplComponent* model;  // the root
  bool isFaulty;         // a parameter isn't what the file says (reported)
  void* client;          // the conversion's own
  int32_t outputs[DDPL_OUTPUT_COUNT];
  dvfFile* structureFile;  // that the conversion has filled for DDPL_OUTPUT_KSTEL; owned or null
};

// -1 when it failed.
using ddplConvertFunction = int (*)(ddplFile* file);

// Registers the module once. A null function leaves the one that is there.
void ddplInit(ddplConvertFunction convert);

// Whether a request names a description. Never before there is a function to convert them.
bool ddplFileIs(const char* name);

// 1 when something was made, 0 when nothing was, -1 on failure (reported), also for a description with
// a parameter that can't be read: the product would be another one. The caller completes the request
// with the result and with `structureFile`: that of the conversion, null when only other files were
// made, or then an empty one for a parent that expects it.
int ddplFileConvert(const char* recipe, const char* file, const char* workspace, const char* part,
                    const char* form, const char* outputName, const char* outputDirectory,
                    dvfFile** structureFile);

ddplFile* ddplFileRead(const char* name);  // null on failure (reported)
void ddplFileDelete(ddplFile* file);
void ddplFileDump(const ddplFile* file);  // prints the tree
