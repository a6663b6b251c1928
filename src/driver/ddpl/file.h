// Product-link description files: XML that says for each component of a product which model to use,
// what to make of it and where to put the results.
//
//   ddplInit(convert);                              // once, with the function that converts
//   if (ddplFileIs(name)) status = ddplFileConvert(recipe, name, ...);
//
// `convert` gets the whole description as a tree (tree.h), which is freed afterwards.
#pragma once

#include <cstdint>

struct ddplComponent;
struct dvfFile;

// Kinds of outputs. The conversion counts how many of each kind it has made.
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
  // The request. Its texts may be null and belong to the caller.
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
  bool isFaulty;         // a parameter is invalid, which was reported
  void* client;          // for the conversion's own use
  int32_t outputs[DDPL_OUTPUT_COUNT];
  // Filled by the conversion for DDPL_OUTPUT_KSTEL; owned or null.
  dvfFile* structureFile;
};

// Makes everything that the description asks for. Returns -1 on failure.
using ddplConvertFunction = int (*)(ddplFile* file);

// Registers the module on the first call, and the function that converts descriptions. A null
// function keeps the earlier one.
void ddplInit(ddplConvertFunction convert);

// Returns whether a request names a description. Always false while no function converts them.
bool ddplFileIs(const char* name);

// Converts a description. Returns 1 if something was made, 0 if nothing was made, and -1 after an
// error. A parameter that can't be read is an error too, because the result would be a different
// product.
//
// `structureFile` receives the file with which the caller completes the request. It is null if only
// other kinds of files were made, except that a parent process then gets an empty one, because it
// expects a structure file.
int ddplFileConvert(const char* recipe, const char* file, const char* workspace, const char* part,
                    const char* form, const char* outputName, const char* outputDirectory,
                    dvfFile** structureFile);

ddplFile* ddplFileRead(const char* name);  // null on failure (reported)
void ddplFileDelete(ddplFile* file);
void ddplFileDump(const ddplFile* file);  // prints the tree
