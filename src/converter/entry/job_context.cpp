// Creates and frees the context of a job. The job's settings come from the recipe, and its model
// from the request.

#include <algorithm>
#include <cassert>
#include <cctype>
#include <cstdlib>
#include <cstring>
#include <string>

#include "converter/client/host.h"
#include "converter/entry/component.h"
#include "converter/entry/file.h"
#include "converter/entry/job.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/entry/options.h"
#include "converter/entry/session.h"
#include "converter/entry/session_model.h"
#include "converter/states/steps.h"
#include "driver/dvcon/command.h"
#include "driver/dvcon/request.h"
#include "foundation/dpg/charset.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"
#include "foundation/dreg/registry.h"
#include "platform/plat/path.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/file_attributes.h"
#include "structure/dvf/output/output_selection.h"
#include "structure/dvf/source.h"

namespace {

// ---- Switches of the recipe

struct Switch {
  drcpKey key;
  int32_t defaultValue;
  int32_t dtarnFile::*field;
};

constexpr Switch switches[] = {
    {"convSkeleton", 0, &dtarnFile::convSkeleton},
    {"convLayerState", 1, &dtarnFile::convLayerState},
    {"convInvisibleLayer", 1, &dtarnFile::convInvisibleLayer},
    {"convDrawingModels", 0, &dtarnFile::convDrawingModels},
    {"useTarnTess", 1, &dtarnFile::useTarnTess},
    {"useTarnPlanarAnnotTess", 0, &dtarnFile::useTarnPlanarAnnotTess},
    {"useTarnScreenAnnotTess", 0, &dtarnFile::useTarnScreenAnnotTess},
    {"useTarnPlanarNoteTess", 0, &dtarnFile::useTarnPlanarNoteTess},
    {"useTarnScreenNoteTess", 0, &dtarnFile::useTarnScreenNoteTess},
    {"useTarnEdge", 1, &dtarnFile::useTarnEdge},
    {"useTransparency", 0, &dtarnFile::useTransparency},
    {"convCables", 0, &dtarnFile::convCables},
    {"stripAssemblyExt", 1, &dtarnFile::stripAssemblyExt},
    {"regenerateModel", 0, &dtarnFile::regenerateModel},
    {"regenerateDrawing", 1, &dtarnFile::regenerateDrawing},
    {"drawingKeepSize", 0, &dtarnFile::drawingKeepSize},
    {"drawingSizeX", 600, &dtarnFile::drawingSizeX},
    {"drawingSizeY", 600, &dtarnFile::drawingSizeY},
    {"convPMISemantic", 0, &dtarnFile::convPMISemantic},
    {"useDefExportProfile", 0, &dtarnFile::useDefExportProfile},
};

// A yes/no setting of the recipe, and the bit that it sets in a field with flags.
struct FlagKey {
  drcpKey key;
  uint32_t flag;
};

constexpr FlagKey stateKeys[] = {
    {"convAllStates", DTARN_STATE_ALL},     {"simplifiedReps", DTARN_STATE_SIMPREPS},
    {"convExplodes", DTARN_STATE_EXPLODES}, {"convViews", DTARN_STATE_VIEWS},
    {"convXsec", DTARN_STATE_SECTIONS},     {"convZemProSeqences", DTARN_STATE_PROCESS},
};

constexpr FlagKey planarKeys[] = {
    {"convPlanarGTol", DTARN_PLANAR_GTOL},
    {"convPlanarNote", DTARN_PLANAR_NOTE},
    {"convPlanarSurfFin", DTARN_PLANAR_SURFACE_FINISH},
    {"convPlanarRefDim", DTARN_PLANAR_REF_DIMENSION},
    {"convPlanarDrvnDim", DTARN_PLANAR_DIMENSION},
    {"convPlanarSymbol", DTARN_PLANAR_SYMBOL},
    {"convPlanarSDTag", DTARN_PLANAR_SET_DATUM},
    {"convPlanarSDTarget", DTARN_PLANAR_SET_DATUM},
};

constexpr FlagKey floatKeys[] = {
    {"convFloatGTol", DTARN_FLOAT_GTOL},
    {"convFloatNote", DTARN_FLOAT_NOTE},
    {"convFloatSurfFin", DTARN_FLOAT_SURFACE_FINISH},
    {"convFloatRefDim", DTARN_FLOAT_REF_DIMENSION},
    {"convFloatDrvnDim", DTARN_FLOAT_DIMENSION},
};

constexpr FlagKey screenKeys[] = {
    {"convScreenNote", DTARN_SCREEN_NOTE},
    {"convScreenSurfFin", DTARN_SCREEN_SURFACE_FINISH},
    {"convScreenSymbol", DTARN_SCREEN_SYMBOL},
};

template <size_t count>
uint32_t readFlags(const dregNode* recipe, const FlagKey (&keys)[count]) {
  uint32_t flags = 0;
  for (const FlagKey& entry : keys) {
    if (drcpFileGetInteger(recipe, entry.key, 1) != 0) flags |= entry.flag;
  }
  return flags;
}

void readStateFlags(dtarnFile* job, const dregNode* recipe) {
  job->stateFlags = readFlags(recipe, stateKeys);
  if ((job->stateFlags & (DTARN_STATE_ALL | DTARN_STATE_SIMPREPS)) &&
      drcpFileGetInteger(recipe, "convSubstituteRep", 0) != 0) {
    job->stateFlags |= DTARN_STATE_SUBSTITUTES;
  }
}

void readAnnotationFlags(dtarnFile* job, const dregNode* recipe) {
  constexpr uint32_t kDimensions = DTARN_PLANAR_REF_DIMENSION | DTARN_PLANAR_DIMENSION |
                                   DTARN_FLOAT_REF_DIMENSION | DTARN_FLOAT_DIMENSION;
  const uint32_t outputs = job->file->outputFlags;
  uint32_t flags = 0;
  if (outputs & DVF_OUTPUT_ANNOT_PLANAR) flags |= readFlags(recipe, planarKeys);
  if (outputs & DVF_OUTPUT_ANNOT_FLOAT) flags |= readFlags(recipe, floatKeys);
  if (outputs & DVF_OUTPUT_ANNOT_SCREEN) flags |= readFlags(recipe, screenKeys);
  if ((flags & DTARN_PLANAR_ANY) && drcpFileGetInteger(recipe, "convPlanarFeatLay", 0) != 0) {
    flags |= DTARN_PLANAR_FEATURE_LAYERS;
  }
  if ((flags & kDimensions) && drcpFileGetInteger(recipe, "convFeatDimLayers", 0) != 0) {
    flags |= DTARN_FEATURE_DIMENSION_LAYERS;
  }
  job->annotationFlags = flags;
}

// Reads a list of feature types from the recipe. Each sequence of digits is one type, whatever
// stands between them.
std::vector<int32_t> readFeatureTypes(const dregNode* recipe, const drcpKey& key) {
  std::vector<int32_t> types;
  for (const char* text = drcpFileGetString(recipe, key, ""); *text;) {
    if (!isdigit(static_cast<unsigned char>(*text))) {
      text++;
      continue;
    }
    char* end;
    types.push_back(static_cast<int32_t>(strtol(text, &end, 10)));
    text = end;
  }
  return types;
}

int32_t readConversionMode(const dregNode* recipe) {
  if (dvconSingleLevelModeGet() == DVCON_LEVELS_VIEW_SINGLE) return DTARN_MODE_MINIMUM;
  const int32_t mode = drcpFileGetInteger(recipe, "conversionMode", DTARN_MODE_FULL);
  if (mode != DTARN_MODE_MINIMUM) return mode;
  if (drcpFileGetInteger(recipe, "noMinimumMemoryMode", 0) != 0) return DTARN_MODE_COMPONENT;
  if (dvconOutputTypeGet() != DVCON_CONTENT_ALTERNATE) return mode;
  dpgError(56328, 1,
           "Generation of additional outputs is not supported for Minimum Memory mode, switching "
           "back to Component mode\n");
  return DTARN_MODE_COMPONENT;
}

void readTextSettings(dtarnFile* job, const dregNode* recipe) {
  if (!drcpFileGetString(recipe, "language", nullptr) && dtarnState.languageCode != 0) {
    dpgLanguageSet(dtarnState.languageCode);
  }
  if (!drcpFileGetString(recipe, "charSet", nullptr)) dpgCharSetSetDapi(DPG_CHARSET_UTF8);
  const char* copyright = drcpFileGetString(recipe, "copyrightParamName", "");
  if (!*copyright) return;
  if (dtarnState.copyrightNotice.empty()) {
    job->copyrightParamName = copyright;
  } else {
    dvfFileSetCopyrightNotice(job->file, dtarnState.copyrightNotice.c_str());
  }
}

void readSwitches(dtarnFile* job, const dregNode* recipe) {
  for (const Switch& entry : switches) {
    job->*entry.field = drcpFileGetInteger(recipe, entry.key, entry.defaultValue);
  }
  if (job->drawingSizeX < 1) job->drawingSizeX = 600;
  if (job->drawingSizeY < 1) job->drawingSizeY = 600;
  if (job->useTarnEdge) job->file->optionFlags |= DVF_OPTION_HOST_EDGES;
  if (job->convCables) dtarnThickCablesEnable();
  // `outputKStel` is the oldest release of the viewer that must be able to open the files. Viewers
  // before release 1300 can't display text, so it is always converted to lines for them.
  job->outputTextAsLines = drcpFileGetInteger(recipe, "outputKStel", INT32_MAX) >= 1300
                               ? drcpFileGetInteger(recipe, "outputTextAsLines", 0)
                               : 1;
  if (job->file->outputFlags & DVF_OUTPUT_AUTHOR_STATE) readStateFlags(job, recipe);
  readAnnotationFlags(job, recipe);
  if (job->file->outputFlags & DVF_OUTPUT_MASS_PROPS) {
    job->convMassProperty = drcpFileGetInteger(recipe, "convMassProperty", 1);
  }
  const int32_t useTexture = drcpFileGetInteger(recipe, "useTexture", 0);
  if (dvfFileTakesTextures(job->file)) job->textureFlags = static_cast<uint32_t>(useTexture);
  const dvfLookStorage storage = dvfFileLookStorage(job->file);
  job->losesPictures = useTexture != 0 && !storage.pictures;
  job->losesTransparency = job->useTransparency != 0 && !storage.transparency;
  if (job->textureFlags && drcpFileGetInteger(recipe, "modifyTexturePath", 0) != 0) {
    job->textureFlags |= DTARN_TEXTURE_MODIFY_PATH;
  }
  job->assyFeatList = readFeatureTypes(recipe, "assyFeatList");
  job->harnessFeatList = readFeatureTypes(recipe, "harnessFeatList");
}

void readProcessSettings(const dregNode* recipe) {
  dtarnState.useTarnMacros = drcpFileGetInteger(recipe, "useTarnMacros", 1);
  dtarnState.closeRemaining = drcpFileGetInteger(recipe, "closeRemaining", 0);
  dtarnState.eraseNotDisplayed = drcpFileGetInteger(recipe, "eraseNotDisplayed", 0);
  if (dtarnState.macroCount == -1) {
    dtarnState.macroCount = std::max(drcpFileGetInteger(recipe, "maxTarnMacroCount", 250), 0);
  }
}

// Warns of attributes that the recipe asks for in vain. Each of its settings "attrFlag/NAME" says
// where an attribute is written.
void checkAttributeFlags(dregNode* recipe) {
  constexpr int kFilter = 8;
  const dregNode* flags = dregNodeGetCreateChildFromName(recipe, "attrFlag", false);
  for (const dregValue* flag = flags ? flags->firstValue : nullptr; flag; flag = flag->next) {
    const bool isKnown =
        std::any_of(std::begin(dtarnAttributeNames), std::end(dtarnAttributeNames),
                    [flag](const char* name) { return dpgStricmp(name, flag->name) == 0; });
    if (!isKnown) {
      dpgWarning(1, "There is no attribute %s: attrFlag/%s is ignored\n", flag->name, flag->name);
    } else if (atoi(dpgEmptyIfNull(flag->string)) & kFilter) {
      dpgWarning(1, "The %d in attrFlag/%s=%s has no effect: nothing is left out by attributes\n",
                 kFilter, flag->name, flag->string);
    }
  }
}

// ---- The request's names

std::string given(const char* text) { return text ? text : ""; }

struct FileName {
  std::string directory;  // with its separator
  std::string name;
  std::string extension;  // without '.' and version number
};

FileName splitName(const std::string& path) {
  std::string text = path;
  if (const char* version = dtarnStringGetTrailingNumber(text.c_str())) {
    text.resize(static_cast<size_t>(version - text.c_str()));
  }
  char *directory, *name, *extension;
  dpgFileNameSplit(text.c_str(), &directory, &name, &extension);
  const FileName parts = {given(directory), given(name), given(extension)};
  for (char* part : {directory, name, extension}) free(part);
  return parts;
}

bool endsWithExtension(const std::string& name, const std::string& extension) {
  return name.size() > extension.size() && name.ends_with("." + extension);
}

// A family table lists the variants of a model. Returns the file name of the variant `part`, in
// lower case. If `part` has no extension, `extension` is added, which is that of the model's file.
// Returns "" if `part` is empty or has an unusable extension.
std::string instanceFileName(const std::string& part, const std::string& extension) {
  std::string name = dpgLowered(part);
  if (name.empty() || endsWithExtension(name, extension)) return name;
  const size_t dot = name.rfind('.');
  if (dot == std::string::npos || dtarnFileTypeFromExt(name.c_str() + dot + 1) == -1) {
    return name + "." + extension;
  }
  dpgWarning(1, "Strange part name given [%s] - ignoring\n", name.c_str());
  return "";
}

// Converts the names of a requested model to lower case, and removes the version number of the
// file. `part` is the name of a variant if the file contains several (a family table), otherwise it
// is empty.
void spellModel(std::string* file, std::string* part) {
  const FileName name = splitName(*file);
  const std::string whole = name.name + (name.extension.empty() ? "" : "." + name.extension);
  *file = name.directory + dtarnFileNameLowered(name.directory, whole);
  *part = instanceFileName(*part, dpgLowered(name.extension));
}

// Sets all names of a model from the path of its file. If the file contains several variants (a
// family table), `part` is the name of one, otherwise it is empty.
void nameModel(dtarnModel* model, const std::string& path, const std::string& part) {
  const FileName file = splitName(path);
  const std::string whole = file.extension.empty() ? file.name : file.name + "." + file.extension;
  model->directory = file.directory;
  model->fileType = dtarnFileTypeFromExt(file.extension.c_str());
  model->fileName = whole;
  model->modelName = file.name;
  if (!part.empty() && part != dpgLowered(whole)) {
    const std::string instance = part.substr(0, part.rfind('.'));
    model->instanceFileName = model->fileName = part;
    model->modelName = instance + "<" + file.name + ">";
  }
  model->displayName = model->fileName = dtarnUppered(model->fileName);
}

// Warns if the request asks for an older version of a file. The host always loads the newest one.
void warnOfOtherVersion(const char* file, const char* found) {
  const char* asked = dtarnStringGetTrailingNumber(file);
  const char* taken = dtarnStringGetTrailingNumber(found);
  if (!asked || (taken && strcmp(asked, taken) == 0)) return;
  dpgWarning(1, "%s isn't the newest version: %s is converted\n", file, found);
}

// Warns if the recipe names a simplified representation, but the user sees his assembly in another
// one, in which it is converted. `shown` is its name, or "" if he sees the whole assembly.
void warnOfOtherForm(const dtarnFile* job, const std::string& shown) {
  const std::string asked = drcpFileGetString(job->file->recipe->adapter, "formName", "");
  if (asked.empty() || !dtarnModelIsAssembly(job->model) ||
      dpgStricmp(asked.c_str(), shown.c_str()) == 0) {
    return;
  }
  dpgWarning(1, "%s is converted as the host shows it, %s, and not in %s, which the recipe names\n",
             job->model->fileName.c_str(),
             shown.empty() ? "with all components" : ("in " + shown).c_str(), asked.c_str());
}

void nameTopNodes(const dtarnFile* job) {
  const std::string& name = job->model->fileName;
  const size_t stripped = name.size() > 4 ? name.size() - 4 : name.size();
  if (job->stripAssemblyExt == 2) {
    dvfAssemblySetName(job->file->rootDefinition, name.c_str());
    dvfAssemblySetName(job->file->top, name.c_str());
  } else if (job->stripAssemblyExt == 1) {
    dvfAssemblySetName(job->file->top, name.substr(0, stripped).c_str());
  }
}

void monitorRequest(const char* file, const char* workspace, const char* part, const char* form,
                    const char* outputName, const char* outputPath) {
  const auto shown = [](const char* text) { return text ? text : "NULL"; };
  char masked[1024];
  dpgPasswordMask(shown(workspace), masked, sizeof masked);
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_JOB,
             "dtarnFileConvertInit: file %s, work %s, part %s, form %s, outName %s outPath %s\n",
             shown(file), masked, shown(part), shown(form), shown(outputName), shown(outputPath));
}

// The host has already loaded the model `found`. Uses it as the job's model.
void takeSessionModel(dtarnFile* job, const dtarnSessionModel& found) {
  dtarnModel* model = job->model;
  model->model = found.model;
  model->path = found.path;
  int modelType = 0;
  if (ZemMdlTypeGet(found.model, &modelType) == 0) model->modelType = modelType;
}

// Prepares the conversion of a model that the host had loaded before the job: shows the model in a
// window if necessary, and looks for special features of an assembly, such as the steps in which a
// product is put together. For models that the job loads itself, load.cpp does the same.
void prepareSessionModel(dtarnFile* job) {
  dtarnModel* model = job->model;
  if (dvconLevelGet() == 1 && model->mode == DTARN_MODE_MINIMUM) model->mode = DTARN_MODE_COMPONENT;
  dtarnModelDisplay(job);
  if (!dtarnModelIsAssembly(model)) return;
  dtarnAssemblyTestForFeature(job);
  if (model->featureFlags & DTARN_FEATURE_PROCESS) dtarnProcessPrepare(job);
}

}  // namespace

void dtarnRequestNameModel(bool inWorkspace, std::string* file, std::string* part) {
  const std::string asked = *file;
  spellModel(file, part);
  const std::string found = inWorkspace ? "" : plat::ExistingVersion(*file);
  if (!found.empty()) warnOfOtherVersion(asked.c_str(), found.c_str());
}

dtarnFile* dtarnFileCreate(dvfFile* structureFile) {
  auto* job = new dtarnFile;
  job->file = structureFile;
  job->model = new dtarnModel;
  const dregNode* recipe = structureFile->recipe->adapter;
  readTextSettings(job, recipe);
  readProcessSettings(recipe);
  readSwitches(job, recipe);
  job->model->mode = readConversionMode(recipe);
  if (dvconCommandIsTopLevel()) checkAttributeFlags(structureFile->recipe->adapter);
  for (int32_t i = 0; i < DTARN_ATTR_COUNT; i++) {
    job->attributes[i] = dvfFileRegisterAttribute(structureFile, dtarnAttributeNames[i]);
  }
  dvfFileSetSkipName(structureFile, "Hidden Items", false);
  dvfFileSetSkipName(structureFile, "SHOWN ITEMS", true);
  dvfFileSetSkipName(structureFile, "ksSUPPLEMENTAL ITEMS", true);
  return job;
}

void dtarnFileFree(dtarnFile* job) {
  if (!job) return;
  assert(job->depth == 0);  // otherwise `model` belongs to a component
  dtarnModelFree(job->model);
  if (job->file) dvfFileDelete(job->file);
  delete job;
}

dtarnFile* dtarnFileConvertInit(const char* recipe, const char* file, const char* workspace,
                                const char* part, const char* form, const char* outputName,
                                const char* outputPath) {
  monitorRequest(file, workspace, part, form, outputName, outputPath);
  dtarnRequest request = {given(file), given(workspace), given(part), given(form)};
  dtarnSessionModel inSession;
  if (!dtarnSessionModelFind(&request, &inSession)) return nullptr;

  std::string path = request.file, partName = request.part;
  spellModel(&path, &partName);
  const bool isOfConversion = !dvconCommandIsTopLevel();
  if (isOfConversion && request.workspace.empty() && dtarnFileIsOlderVersion(request.file)) {
    // The drawing or assembly that shows this model asks for an older version of its file. The host
    // only loads the newest version from disk, but may still have the older one in its memory.
    if (!inSession.model && !dtarnSessionVersionFind(request, &inSession)) {
      warnOfOtherVersion(file, plat::ExistingVersion(path).c_str());
    }
    path = request.file;
  }

  // The simplified representation in the recipe, which leaves out some components, is meant for the
  // whole product. It isn't used for components that have requests of their own, nor for a model that
  // the host has already loaded: that is converted as the user sees it.
  const bool isProduct = dvconLevelGet() == 1;
  const bool takesForm = isProduct && !inSession.model;
  dvfFile* structureFile = dvfFileInit(
      recipe, path.c_str(), dpgNullIfEmpty(request.workspace), dpgNullIfEmpty(partName),
      takesForm ? dpgNullIfEmpty(request.form) : request.form.c_str(), outputName, outputPath);
  if (!structureFile) return nullptr;
  if (!dvfFileHasOutputs(structureFile)) {
    dvfFileDelete(structureFile);
    return nullptr;
  }
  dtarnFile* job = dtarnFileCreate(structureFile);
  dtarnModel* model = job->model;
  const dvfSource* source = structureFile->rootSource;
  const std::string found = source && source->path ? source->path : path;
  nameModel(model, found, partName);
  if (request.workspace.empty() && !inSession.model) warnOfOtherVersion(file, found.c_str());
  model->node = structureFile->rootDefinition;
  nameTopNodes(job);

  if (inSession.model) {
    takeSessionModel(job, inSession);
    if (isProduct) warnOfOtherForm(job, request.form);
  } else if (model->mode == DTARN_MODE_MINIMUM && dtarnModelIsPart(model)) {
    dtarnComponentFindModel(model);
  }
  if (dtarnState.displayState == 0) {
    const bool shown = model->model ? dvconLevelGet() == 1 : model->fileType == ZEM_MDL_UNUSED;
    dtarnState.displayState = shown ? 1 : -1;
  }
  if (model->model) prepareSessionModel(job);
  return job;
}
