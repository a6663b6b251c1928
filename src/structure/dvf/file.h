// The structure file that one job builds: the product structure and the tables it refers to. What
// the recipe says about names, units and outputs stands in settings.h.
//
//   dvfFile* file = dvfFileInit(recipe, source, ...);  // null: reported
//   ... fill file->rootDefinition ...
//   int status = dvfFileGenerateOutput(file);          // output.h
//   dvfFileDelete(file);                               // before dpgPurge
//
// Elsewhere: file_attributes.h, coordinates.h (units and axes), tolerance.h, source.h (model
// files), naming.h, output_selection.h.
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

// Pointers are owned unless said.
struct dvfFile : dvfFileSettings {
  dvfFile() = default;
  dvfFile(const dvfFile&) = delete;  // the settings alone can be copied

  drcpFile* recipe;
  dvfSource* rootSource;  // the job's model; one of `sources`
  dvfSource* sources;     // source.h
  dvfSource* lastSource;
  dvfSourceIndex* sourceIndex;

  dpgAttrList attributeLists[DVF_ATTRIBUTES_COUNT];  // by dvfAttributeList
  dvfGeometryContext context;

  std::vector<const char*> hiddenNames;  // of layers; shared strings

  // The tree (assembly.h). `top` is an instance of `rootDefinition`, a child of `rootLibrary`.
  // After dvfFileInitSimple it is the definition itself, and there is no library.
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
  uint32_t* attributeFlags;  // bit k: values go to list k
  int32_t* attributeIcons;
  int32_t* levelIcons;  // by depth, set by dvfFileAttrListPath

  // Shapes in other threads (output.h): at their levels of detail, and at their files.
  std::shared_ptr<dpgPipeline> leveling;
  std::shared_ptr<dpgPipeline> writing;

  std::shared_ptr<dvfTextureInfo> textureInfo;  // texture_info.h; null when nobody has any

  dpgHash* copyFiles;  // files that travel with the output
  dpgHash* nameLists;  // dvfStringArray by name
};

// Starts the library once and what it stands on.
void dvfInit();

// A structure file for a job; null on failure (reported). All texts may be null, but the source and
// the output name not both.
dvfFile* dvfFileInit(const char* userRecipe, const char* sourceName, const char* workspace,
                     const char* part, const char* form, const char* outputName,
                     const char* outputLocation);

// On a recipe that stays the caller's, with fixed settings.
dvfFile* dvfFileInitSimple(drcpFile* recipe, const char* sourceName, const char* workspace,
                           const char* part, const char* form, const char* outputName,
                           const char* outputLocation);

void dvfFileDelete(dvfFile* file);

// Makes `node`, which leaves its place, the first library.
void dvfFileLibraryPush(dvfFile* file, dvfAssembly* node);

// Names of layers that aren't shown. `remove` takes a name out again.
void dvfFileSetSkipName(dvfFile* file, const char* name, bool remove);
bool dvfFileNameNotSkipped(const dvfFile* file, const char* name);

// Copies of the texts.
void dvfFileSetCopyrightNotice(dvfFile* file, const char* fileName);
void dvfFileSetOutputName(dvfFile* file, const char* name);
void dvfFileSetAlternateName(dvfFile* file, const char* name);

void dvfFileSetPackageExport(dvfFile* file, const char* sourcePath);
void dvfFileClearNameLists(dvfFile* file);
