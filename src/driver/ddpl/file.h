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

// Kinds of output files. The conversion counts in ddplFile::outputs how many files of each kind it
// has made.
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
  // The fields from `recipe` (the name of a settings file) to `outputDirectory` are the texts of
  // the request, the order to convert this description. They may be null and belong to the caller.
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
  bool isFaulty;         // a part of it is invalid or unknown, which was reported
  void* client;          // for the conversion's own use
  int32_t outputs[DDPL_OUTPUT_COUNT];
  // The structure file, which lists the components of the product, if the product-link description
  // asks for one (DDPL_OUTPUT_KSTEL), else null. The conversion sets it; it belongs to this struct.
  dvfFile* structureFile;
};

// Type of the function that converts product-link descriptions, XML files that say of which models
// a product consists and what to make of them. It makes everything for which a description asks.
// Returns -1 on failure, and any other value on success.
using ddplConvertFunction = int (*)(ddplFile* file);

// Stores the function that converts product-link descriptions, XML files that say of which models a
// product consists and what to make of them. If `convert` is null, the earlier function is kept.
// The first call also makes it possible to switch on the debug messages of this module.
void ddplInit(ddplConvertFunction convert);

// Returns whether `name` is the name of a product-link description, an XML file that says of which
// models a product consists. Always false until ddplInit has got a function that can convert such
// files.
bool ddplFileIs(const char* name);

// Converts a product-link description, an XML file that says of which models a product consists and
// what to make of them. Returns 1 if at least one output file was made, 0 if none was made, and -1
// after an error. An unknown element or a parameter that can't be read is an error too, because the
// result would be a different product.
//
// `structureFile` receives the file that lists the components of the product, or null if only other
// kinds of files were made. But a parent process expects such a file as the result of every
// request. So if there is a parent process, `structureFile` receives an empty one instead of null.
int ddplFileConvert(const char* recipe, const char* file, const char* workspace, const char* part,
                    const char* form, const char* outputName, const char* outputDirectory,
                    dvfFile** structureFile);

ddplFile* ddplFileRead(const char* name);  // null on failure (reported)
void ddplFileDelete(ddplFile* file);
void ddplFileDump(const ddplFile* file);  // prints the tree
