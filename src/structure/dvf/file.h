// The structure file that one job builds: the product structure and the tables it refers to. The
// recipe's settings for names, units and outputs are in settings.h.
//
//   dvfFile* file = dvfFileInit(recipe, source, ...);  // null after an error
//   ... fill file->rootDefinition ...
//   int status = dvfFileGenerateOutput(file);          // output.h
//   dvfFileDelete(file);                               // before dpgPurge
//
// See also file_attributes.h, coordinates.h (units and axes), tolerance.h, source.h (model files),
// naming.h and output_selection.h.
#pragma once

#include <memory>

#include "foundation/dpg/attributes.h"
#include "structure/dvf/file_attributes.h"
#include "structure/dvf/settings.h"
#include "structure/dvf/shapes/geometry_context.h"

struct dappFile;
struct dglEdgeLineStyleList;
struct dpgHash;
struct drcpFile;
struct dregNode;
struct dvfAssembly;
struct dvfSource;
struct dvfSourceIndex;
struct dvfTextureInfo;
struct dvfViewState;
class dpgPipeline;

// The file owns everything that its pointers refer to, unless a comment says otherwise.
struct dvfFile : dvfFileSettings {
  dvfFile() = default;
  dvfFile(const dvfFile&) = delete;  // only the settings can be copied

  drcpFile* recipe;
  dvfSource* rootSource;  // the job's model; one of `sources`
  dvfSource* sources;     // source.h
  dvfSource* lastSource;
  dvfSourceIndex* sourceIndex;

  dpgAttrList attributeLists[DVF_ATTRIBUTES_COUNT];  // index: dvfAttributeList
  dvfGeometryContext context;

  std::vector<const char*> hiddenNames;  // names of layers; shared strings

  // The product structure (assembly.h). `top` is an instance of `rootDefinition`, which is a child
  // of `rootLibrary`. After dvfFileInitSimple, `top` is the definition itself and there is no
  // library.
  dvfAssembly* libraries;
  dvfAssembly* lastLibrary;
  dvfAssembly* rootLibrary;  // one of the libraries
  dvfAssembly* rootDefinition;
  dvfAssembly* top;
  dvfViewState* views;  // view_state.h

  dappFile* appearances;
  dglEdgeLineStyleList* edgeStyles;

  int32_t attributeCount;
  const dpgAttrKey** attributeKeys;
  uint32_t* attributeFlags;  // bit k: values of the attribute go to attributeLists[k]
  int32_t* attributeIcons;
  int32_t* levelIcons;  // index: depth; set by dvfFileAttrListPath

  // Other threads work on shapes (output.h): they make levels of detail or write files.
  std::shared_ptr<dpgPipeline> leveling;
  std::shared_ptr<dpgPipeline> writing;

  std::shared_ptr<dvfTextureInfo> textureInfo;  // texture_info.h; null if the model has none

  dpgHash* copyFiles;  // names of files that are copied beside the output
  dpgHash* nameLists;  // dvfStringArray by name
};

// Initialises this library and those that it uses. Further calls do nothing.
void dvfInit();

// Creates the structure file for a job. Returns null after an error. All texts may be null, but at
// least one of the source and the output name must be given.
dvfFile* dvfFileInit(const char* userRecipe, const char* sourceName, const char* workspace,
                     const char* part, const char* form, const char* outputName,
                     const char* outputLocation);

// Like dvfFileInit, but with fixed settings, and the caller keeps the ownership of `recipe`.
dvfFile* dvfFileInitSimple(drcpFile* recipe, const char* sourceName, const char* workspace,
                           const char* part, const char* form, const char* outputName,
                           const char* outputLocation);

void dvfFileDelete(dvfFile* file);

// Moves `node` from its present place to the start of the file's libraries.
void dvfFileLibraryPush(dvfFile* file, dvfAssembly* node);

// dvfFileSetSkipName adds a name to the layers that aren't shown, or removes it if `remove` is
// true.
void dvfFileSetSkipName(dvfFile* file, const char* name, bool remove);
bool dvfFileNameNotSkipped(const dvfFile* file, const char* name);

// These functions copy the text.
void dvfFileSetCopyrightNotice(dvfFile* file, const char* fileName);
void dvfFileSetOutputName(dvfFile* file, const char* name);
void dvfFileSetAlternateName(dvfFile* file, const char* name);

void dvfFileSetPackageExport(dvfFile* file, const char* sourcePath);
void dvfFileClearNameLists(dvfFile* file);
