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

// The structure file of a job while it is in memory. It owns everything that its pointers refer to,
// unless a comment says otherwise.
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

  // The product structure (assembly.h). Models are defined by children of library nodes, and
  // components are instances of these definitions. `top` is the whole product, an instance of
  // `rootDefinition`, which is a child of `rootLibrary`. After dvfFileInitSimple there is no
  // library, and `top` is the definition itself.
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

  // Threads that work on finished shapes: some make levels of detail, one writes files (output.h).
  // Null while there are none.
  std::shared_ptr<dpgPipeline> leveling;
  std::shared_ptr<dpgPipeline> writing;

  std::shared_ptr<dvfTextureInfo> textureInfo;  // texture_info.h; null if the model has none

  dpgHash* copyFiles;  // names of files that are copied beside the output
  dpgHash* nameLists;  // dvfStringArray by name
};

// Initialises structure/dvf and the libraries that it uses. Calling it again does nothing.
void dvfInit();

// Creates the structure file for a job. Each text may be null, but the job needs `sourceName` (the
// model file) or `outputName`. `part` is a variant in the model's family table, and `form` the part
// of an assembly that is converted. Returns null after an error.
dvfFile* dvfFileInit(const char* userRecipe, const char* sourceName, const char* workspace,
                     const char* part, const char* form, const char* outputName,
                     const char* outputLocation);

// Creates a structure file for shapes that are written without optimisation, with fixed settings
// instead of those of the recipe. `recipe` is an open recipe, which the caller must close.
// `sourceName` is the model file, `part` a variant in the model's family table, and `form` the part
// of an assembly that is converted. Texts may be null, but `sourceName` or `outputName` is needed.
dvfFile* dvfFileInitSimple(drcpFile* recipe, const char* sourceName, const char* workspace,
                           const char* part, const char* form, const char* outputName,
                           const char* outputLocation);

void dvfFileDelete(dvfFile* file);

// Makes `node` the first library node of the file and removes it from its former place. A library
// node contains the definition of a model, to which components refer.
void dvfFileLibraryPush(dvfFile* file, dvfAssembly* node);

// dvfFileSetSkipName hides the layer `name` in all shapes, or shows it again if `remove` is true.
// dvfFileNameNotSkipped returns whether the layer is shown.
void dvfFileSetSkipName(dvfFile* file, const char* name, bool remove);
bool dvfFileNameNotSkipped(const dvfFile* file, const char* name);

// These functions store a copy of a name. dvfFileSetCopyrightNotice takes the name of the file that
// contains the notice.
void dvfFileSetCopyrightNotice(dvfFile* file, const char* fileName);
void dvfFileSetOutputName(dvfFile* file, const char* name);
void dvfFileSetAlternateName(dvfFile* file, const char* name);

void dvfFileSetPackageExport(dvfFile* file, const char* sourcePath);
void dvfFileClearNameLists(dvfFile* file);
