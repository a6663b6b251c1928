// Opens the structure file of a job: reads its recipe, finds the source model and chooses the
// outputs.
#include <cassert>
#include <cctype>
#include <climits>
#include <cstdlib>
#include <cstring>
#include <string>
#include <vector>

#include "foundation/dpg/driver_hooks.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"
#include "foundation/drcp/source.h"
#include "geometry/dgl/edge_style.h"
#include "platform/plat/letters.h"
#include "platform/plat/text.h"
#include "structure/dapp/file.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/file.h"
#include "structure/dvf/journal/journal.h"
#include "structure/dvf/levels/lod_settings.h"
#include "structure/dvf/limits.h"
#include "structure/dvf/module.h"
#include "structure/dvf/names/name_cache.h"
#include "structure/dvf/names/naming.h"
#include "structure/dvf/output/library.h"
#include "structure/dvf/output/output.h"
#include "structure/dvf/output/output_selection.h"
#include "structure/dvf/output/writers.h"
#include "structure/dvf/shapes/texture_info.h"
#include "structure/dvf/source.h"
#include "structure/dvf/tolerance.h"

namespace {

enum : int32_t {
  SOURCE_NOT_FOUND = 11095,
  NOTHING_TO_OPEN = 11096,
  BAD_FILE_NAME_FIX = 11097,
};

// Lowest value of "outputKStel", the viewer's version, that allows shapes in double precision.
constexpr int kFirstDoublePrecision = 1001;

// Outputs of a file made by dvfFileInitSimple. That path skips dvfFileSelectOutputs, so the flags
// are fixed here rather than read from the recipe.
constexpr uint32_t kSimpleOutputs =
    DVF_OUTPUT_ANALYTICAL | DVF_OUTPUT_TESSELLATION | DVF_OUTPUT_TEXT_AS_LINES | DVF_OUTPUT_SOLID |
    DVF_OUTPUT_WIREFRAME | DVF_OUTPUT_CURVE | DVF_OUTPUT_DATUM_QUILT | DVF_OUTPUT_DATUM_CURVE;

// Layers on which datums and surface finishes are put. If the recipe asks for these layers, they
// are hidden until somebody shows them in the viewer.
const char* const kDatumLayers[] = {
    "ksDatumTarget",
    "ksDatumUnmachinedSurfaceFinish",
    "ksDatumMachinedSurfaceFinish",
    "ksDatumCosmetic",
    "ksDatumCsys",
    "ksDatumAxis",
    "ksDatumPoint",
    "ksDatumCurve",
    "ksDatumFace",
    "ksDatumDimension",
    "ksDatumTolerance",
    "ksDatumSurfaceFinish",
    "ksDatumSymbol",
    "ksDatumSetDatum",
    "ksDatumBalloon",
    "ksDatumNote",
};

// What a job shall convert, and where to. Opening the job fills in fields that the caller left
// empty.
struct Request {
  std::string source;
  std::string workspace;
  std::string part;
  std::string form;
  std::string outputName;
  std::string outputLocation;
  std::string sourceDirectory;  // folder to which the data management copied the source
  // Filled in by the data management and passed on to the file; stays 0 for other jobs.
  int32_t workspaceState = 0;
};

// Turns null arguments into empty texts, so later steps test for emptiness alone. The difference
// between the two is lost here, which is why dvfFileInit also looks at the original pointers
// `form` and `workspace`.
Request createRequest(const char* source, const char* workspace, const char* part, const char* form,
                      const char* outputName, const char* outputLocation) {
  return {.source = dpgEmptyIfNull(source),
          .workspace = dpgEmptyIfNull(workspace),
          .part = dpgEmptyIfNull(part),
          .form = dpgEmptyIfNull(form),
          .outputName = dpgEmptyIfNull(outputName),
          .outputLocation = dpgEmptyIfNull(outputLocation),
          .sourceDirectory = ""};
}

// Closes the recipe on the early returns of dvfFileInit, before a dvfFile has taken it over.
struct RecipeCloser {
  void operator()(drcpFile* recipe) const { drcpFileClose(recipe); }
};
using Recipe = std::unique_ptr<drcpFile, RecipeCloser>;

bool isInteractive() { return dvfDriver.runModeGet() == DVF_RUN_INTERACTIVE; }
bool isWorker() { return dvfDriver.runModeGet() == DVF_RUN_WORKER; }

const char* getText(const drcpFile* recipe, const drcpKey& key) {
  return drcpFileGetString(recipe->adapter, key, "");
}

// Returns all decimal numbers in a text, whatever separates them.
std::vector<int32_t> readNumbers(const char* text) {
  std::vector<int32_t> numbers;
  while (*text) {
    // A minus sign is a separator like a comma or a space: "7-9" gives 7 and 9, and "-5" gives 5.
    if (!isdigit(static_cast<unsigned char>(*text))) {
      text++;
      continue;
    }
    char* end;
    const long long number = strtoll(text, &end, 10);
    // Numbers beyond the 32-bit range become INT32_MAX instead of wrapping to an unrelated value.
    // strtoll starts at a digit here, so `end` is past `text` and the loop moves on.
    numbers.push_back(static_cast<int32_t>(std::min<long long>(number, INT32_MAX)));
    text = end;
  }
  return numbers;
}

// Takes from the recipe which error numbers make the job fail and which abort it. Interactive runs
// read no abort numbers and keep DPG_ABORT_NONE; workers read "abortErrorList", other runs
// "batchAbortErrorList".
void setErrorPolicy(const drcpFile* recipe) {
  dpgErrorFailListAdd(-1);
  for (int32_t code : readNumbers(getText(recipe, "failErrorList"))) dpgErrorFailListAdd(code);

  dpgErrorAbortListAdd(-1);
  dpgErrors.configuredAction = DPG_ABORT_NONE;
  if (isInteractive()) return;
  const drcpKey list = isWorker() ? drcpKey("abortErrorList") : drcpKey("batchAbortErrorList");
  for (int32_t code : readNumbers(getText(recipe, list))) dpgErrorAbortListAdd(code);
  const bool restart = isWorker() && dvfDriver.serverTypeGet() == DVF_SERVER_HELPER &&
                       dvfGetSwitch(recipe, "useHelperRestart", 1);
  dpgErrors.configuredAction = restart ? DPG_ABORT_RESTART : DPG_ABORT_EXIT;
}

// Adds the overlay recipe of a folder. A count of 0 means that nothing was merged and is no error;
// a negative one makes the job fail. After a merge, the character sets are set again for the
// changed recipe.
bool mergeOverlay(drcpFile* recipe, const std::string& directory) {
  const int merged = drcpFileOpenSourceOverlay(recipe, directory.c_str());
  if (merged > 0) drcpFileSetCharSets(recipe);
  return merged >= 0;
}

// Takes the source name apart and puts it together again without its second part, which is neither
// requested nor passed on. Returns "" if no name can be built.
std::string withoutPattern(const std::string& sourceName) {
  char *file, *workspace, *part, *form;
  dpgSourceNameParse(sourceName.c_str(), &file, nullptr, &workspace, &part, &form);
  const dpgOwned<char> owned[] = {dpgOwned<char>(file), dpgOwned<char>(workspace),
                                  dpgOwned<char>(part), dpgOwned<char>(form)};
  dpgOwned<char> name(dpgSourceNameCreate(file, nullptr, workspace, part, form));
  return name ? name.get() : "";
}

// Lets the data management resolve the request. The hook may exchange the source and workspace
// texts through the pointers, so it gets heap copies, which are freed after the results have gone
// back into `request`. A status below 1 is a failure, and so is a missing hook.
bool fetchFromWorkspace(drcpFile* recipe, Request* request) {
  if (!dvfDriver.dataManagementOpen) return dvfNotBuilt("Models of data-management workspaces");
  char* source = dpgStrdup(dpgNullIfEmpty(request->source));
  char* workspace = dpgStrdup(request->workspace.c_str());
  char* directory = nullptr;
  const int status = dvfDriver.dataManagementOpen(
      recipe, &source, &workspace, dpgNullIfEmpty(request->part), dpgNullIfEmpty(request->form),
      &directory, &request->workspaceState);
  request->source = source ? source : "";
  request->workspace = workspace ? workspace : "";
  request->sourceDirectory = directory ? directory : "";
  for (char* text : {source, workspace, directory}) free(text);
  return status >= 1;
}

// Finds the job's model file. Then reads additional recipe settings from the model's folder, if
// there are any.
bool findSource(drcpFile* recipe, Request* request) {
  if (request->source.empty() && request->outputName.empty()) {
    dpgError(NOTHING_TO_OPEN, 1, "dvfFileInit given no source or output file name\n");
    return false;
  }
  // This comes before the check for an empty source, since the data management can supply the
  // source name.
  if (request->workspace.find(":hdws:") != std::string::npos &&
      !fetchFromWorkspace(recipe, request)) {
    return false;
  }
  if (request->source.empty()) return true;
  if (request->workspace.empty()) {
    dpgOwned<char> found(drcpFileFindSourceFile(recipe, request->source.c_str(), nullptr));
    if (found) {
      request->source = found.get();
      const size_t slash = request->source.rfind('/');
      return mergeOverlay(recipe,
                          slash == std::string::npos ? "." : request->source.substr(0, slash + 1));
    }
    // An interactive run goes on with the name although no file was found; other runs stop here.
    if (!isInteractive()) {
      dpgError(SOURCE_NOT_FOUND, 1, "Failed to find source file [%s]\n", request->source.c_str());
      return false;
    }
  }
  request->source = withoutPattern(request->source);
  return true;
}

// Reads the setting "fileNameFix", which says which characters are replaced in file names.
// "a=b,c=d" replaces "a" by "b" and "c" by "d", and is returned as "abcd". Returns "" after an
// error if a pair is invalid. Characters that separate folders ("/", "\", ":") can't be a
// replacement.
std::string readFileNameFix(const drcpFile* recipe) {
  const std::string text = getText(recipe, "fileNameFix");
  if (text.empty()) return "";
  std::string pairs, shown;
  int count = 0;
  // With `<=`, the empty item after a final comma is looked at too: for "a=b," the second round
  // starts at 4, the text's size, finds no "=" and rejects the setting. For "a=b", `at` becomes 4,
  // beyond the size 3, and the loop ends.
  for (size_t at = 0; at <= text.size(); count++) {
    const size_t end = std::min(text.find(',', at), text.size());
    const std::string_view pair = std::string_view(text).substr(at, end - at);
    const size_t equals = pair.find('=');
    // Both sides need at least one character. As the first "=" separates them, "=" can't be
    // replaced itself, but "a==" is valid and replaces "a" by "=". Commas can't be mapped, because
    // they separate pairs.
    const bool good = equals != pair.npos && equals > 0 && equals + 1 < pair.size() &&
                      !strchr("/\\:", pair[equals + 1]);
    if (!good) {
      dpgError(BAD_FILE_NAME_FIX, 1, "Invalid recipe File Name Fix setting [%s]\n", text.c_str());
      return "";
    }
    // One character is taken from the front of each side and the rest is ignored, so "ab=cd"
    // counts as "a=c".
    std::string_view left = pair, right = pair.substr(equals + 1);
    const std::string from(plat::TakeCharacter(&left)), to(plat::TakeCharacter(&right));
    pairs += from + to;
    shown += "      Mapping " + std::to_string(count) + " : [" + from + "] to [" + to + "]\n";
    at = end + 1;
  }
  dpgMonitor(dvfModule, DVF_MONITOR_FILE_NAME, "File Name fix [%s] has %d values:\n%s",
             text.c_str(), count, shown.c_str());
  return pairs;
}

// Reads the numbers of items to leave out, such as "3,7-9", from the recipe's setting "skip" into
// file->skipList. If there is a setting "!skip", that is read instead, and the list contains all
// other numbers. Nothing uses this list: the items are written anyway.
void readSkipList(dvfFile* file) {
  // Null stands for a missing setting here; "" couldn't be told from an empty one. If "!skip"
  // exists, "skip" isn't read.
  const char* text = drcpFileGetString(file->recipe->adapter, "!skip", nullptr);
  file->skipList.inverted = text;
  if (!text) text = getText(file->recipe, "skip");

  // The numbers are collected first; the loop then walks through the same text to see which of
  // them form ranges. "3,7-9" gives 3, 7 and 9: a comma follows 3, so {3, 3} is added; a hyphen
  // and a digit follow 7, so 9 is taken too and {7, 9} is added.
  const std::vector<int32_t> numbers = readNumbers(text);
  size_t next = 0;
  for (const char* at = text; next < numbers.size();) {
    at += strcspn(at, "0123456789");
    const int32_t first = numbers[next++];
    int32_t last = first;
    at += strspn(at, "0123456789");
    // A hyphen makes a range only directly between two digits, so "7 - 9" gives two single
    // numbers. The digit after it also guarantees that numbers[next] exists.
    if (at[0] == '-' && isdigit(static_cast<unsigned char>(at[1]))) {
      last = numbers[next++];
      at++;
      at += strspn(at, "0123456789");
    }
    file->skipList.ranges.push_back({first, last});
  }
}

// Works out the output scale from the recipe. A unit of 0 or less means that the recipe forces
// none: the factor is then 1, and DVF_UNIT_FOLLOWS_MODEL lets the model's unit come in later. A
// unit of 0.0254 with "scale" 2 gives 0.0508, which the model's unit doesn't change.
void readUnits(dvfFile* file) {
  file->axisMode = dvfGetSwitch(file->recipe, "rot", 1);
  double unit = drcpFileGetUnitScale(file->recipe);
  if (unit <= 0) {
    unit = 1;
    file->unitFlags = DVF_UNIT_FOLLOWS_MODEL;
  }
  file->recipeScale = drcpFileGetDouble(file->recipe->adapter, "scale", 1) * unit;
  file->scale = file->recipeScale;
  file->modelUnit = file->extraScale = 1;
  if (file->scale != 1) file->unitFlags |= DVF_UNIT_SCALED;
}

// Reads file->outputFlags, so the outputs must have been selected before. `false` hides a name; a
// later call with `true` shows it again.
void hideDatumLayers(dvfFile* file) {
  if (!(file->outputFlags & DVF_OUTPUT_KS_DATUM_LAYER)) return;
  for (const char* name : kDatumLayers) dvfFileSetSkipName(file, name, false);
  if (dvfGetSwitch(file->recipe, "hideDatumAnnotation")) {
    dvfFileSetSkipName(file, "ksDatumAnnotation", false);
  }
}

// Double precision takes a setting of exactly 1 and a viewer version of at least 1001. A missing
// version counts as new enough; with 700, a warning is given and the option stays off.
void readPrecision(dvfFile* file) {
  if (dvfGetSwitch(file->recipe, "outputDoublePrecision") != 1) return;
  if (dvfGetSwitch(file->recipe, "outputKStel", INT_MAX) >= kFirstDoublePrecision) {
    file->optionFlags |= DVF_OPTION_DOUBLE_PRECISION;
    return;
  }
  dpgWarning(1,
             "Ignoring Double Precision Geometry recipe setting because of incompatible Output "
             "Lumo View version,\n\t\t set Output Lumo View version as \"Lumo 1.0\" or above to "
             "enable it.\n");
}

// Tells the driver what the job reads and writes, as far as its flags ask for it. The planned
// output depends on the selected writers, so they must be known by now.
void report(const dvfFile* file) {
  const uint32_t flags = dvfDriver.flagsGet();
  if (flags & DVF_DRIVER_REPORT_RECIPE) {
    dpgDriver.messageSend("Recipe file: %s%s\n", dpgShown(file->recipe->fileName),
                          file->recipe->sourceOverlay ? " + overlay" : "");
  }
  if ((flags & DVF_DRIVER_REPORT_SOURCE) && file->rootSource->path) {
    dpgDriver.messageSend("Source file: %s\n", file->rootSource->path);
  }
  if ((flags & DVF_DRIVER_REPORT_OUTPUT) && !dvfDriver.commandGetTop()) {
    const std::string output = dvfFilePlannedOutput(file);
    if (!output.empty()) dvfDriver.outputFileSet(output.c_str());
  }
}

// Reads the texture coordinates and settings that the conversion driver has for the model in
// addition to the model file. If these settings ask for it, the output replaces an earlier result
// in the folder of the model file. Returns false after an error.
bool readTextures(Request* request, dvfTextureInput* input) {
  if (request->source.empty()) return true;
  if (!dvfDriver.textureInfoRead(request->source.c_str(), input)) return false;
  if (input->overwrites && request->workspace.empty()) {
    const size_t slash = request->source.rfind('/');
    request->outputLocation =
        slash == std::string::npos ? "." : request->source.substr(0, slash + 1);
    request->outputName.clear();  // the output is then named after the model
  }
  return true;
}

// Marks the file for package export and chooses its source output path: the driver's sync folder
// if there is one, else the path from the recipe, else `sourceDirectory`. The recipe's path counts
// only together with a source directory, as the hook registers the two as a pair.
void setPackageExport(dvfFile* file, const std::string& sourceDirectory) {
  file->stateFlags |= DVF_STATE_PACKAGE_EXPORT;
  file->sourceOutputPath = dvfDriver.packageSyncDirGet();
  if (file->sourceOutputPath) return;
  file->sourceOutputPath = dpgNullIfEmpty(sourceDirectory);
  dpgOwned<char> path(drcpFileSourceOutputPath(file->recipe));
  if (!path || sourceDirectory.empty()) return;
  if (dvfDriver.packageExportAdd) dvfDriver.packageExportAdd(path.get(), sourceDirectory.c_str());
  file->sourceOutputPath = path.get();
}

// Creates the structure file with its output names and an empty product structure. The file then
// owns the recipe. `rootKind` is the kind of the source record for the job's model (DVF_SOURCE_...
// in source.h).
dvfFile* createFile(drcpFile* recipe, const Request& request, int32_t rootKind) {
  auto* file = new dvfFile();
  file->recipe = recipe;
  dvfNameCacheGet(file);  // created now, since copies of the file share it
  if (rootKind == DVF_SOURCE_MODEL) dvfFileJoinOutputs(file);
  file->recipeScale = file->modelUnit = file->extraScale = file->scale = 1;
  file->workspaceState = request.workspaceState;
  file->encodeFileNames = dvfGetSwitch(recipe, "encodeFileNames", 1);
  file->fileNameFix = dpgNullIfEmpty(readFileNameFix(recipe));
  file->outputLocation = dpgNullIfEmpty(request.outputLocation);
  file->outputName = dpgNullIfEmpty(request.outputName);
  file->top = dvfAssemblyCreate();
  file->top->owner = file;
  // `top` must exist and know its owner before the model is referenced from it. The model's
  // definition is either in a library, with `top` as an instance of it, or is `top` itself;
  // rootLibrary is null in the second case.
  file->rootDefinition = dvfAssemblyReferenceLibrary(
      file, file->top, rootKind, dpgNullIfEmpty(request.source), dpgNullIfEmpty(request.workspace),
      dpgNullIfEmpty(request.part), dpgNullIfEmpty(request.form), nullptr);
  file->rootLibrary = file->rootDefinition->parent;
  file->rootSource = file->rootDefinition->source;
  assert(file->rootLibrary ? file->top->instanceOf == file->rootDefinition
                           : file->top == file->rootDefinition);
  return file;
}

}  // namespace

// Opens a job in an order that matters: the recipe, the source with its overlay, the overlay of
// the output folder, then the dvfFile, its outputs and the remaining settings. Returns null on
// failure. Once createFile has run, the file holds the recipe, so later failures have to go
// through dvfFileDelete.
dvfFile* dvfFileInit(const char* userRecipe, const char* sourceName, const char* workspace,
                     const char* part, const char* form, const char* outputName,
                     const char* outputLocation) {
  if (dpgMonitorIsOn(dvfModule, DVF_MONITOR_OPEN)) {
    char masked[1024];
    dpgPasswordMask(dpgShown(workspace), masked, sizeof masked);
    dpgMonitor(dvfModule, DVF_MONITOR_OPEN, "dvfFileInit [%s] [%s] [%s] [%s] [%s] [%s] [%s]\n",
               dpgShown(userRecipe), dpgShown(sourceName), masked, dpgShown(part), dpgShown(form),
               dpgShown(outputName), dpgShown(outputLocation));
  }

  Recipe recipe(drcpFileOpen(dpgProgramNameGet(), userRecipe));
  if (!recipe) return nullptr;
  // Set here for the steps that search and fetch the model, and again once the overlays, which can
  // change the recipe, have been merged.
  if (isWorker()) dvfDriver.timeoutsSet(recipe.get());
  drcpFileSetCharSets(recipe.get());
  dvfDriver.packageSyncReset();

  Request request = createRequest(sourceName, workspace, part, form, outputName, outputLocation);
  if (workspace && outputLocation && dpgFileExists((request.outputLocation + "/pkgsync").c_str())) {
    dpgMonitor(dvfModule, DVF_MONITOR_SETUP, "Pkgsync file is present.\n");
    dvfDriver.packageSyncFlagSet();
  }
  // Errors of the next steps are already subject to this policy. It is read once, before the
  // overlays below are merged, so error lists in those have no effect.
  setErrorPolicy(recipe.get());
  dvfTextureInput input;
  if (!findSource(recipe.get(), &request) || !readTextures(&request, &input)) return nullptr;
  // Merged after the model's overlay, so settings beside the output win over those beside the
  // model. This is skipped if the output replaces an earlier result in the model's folder, whose
  // overlay findSource handles.
  if (!request.outputLocation.empty() && !input.overwrites &&
      request.outputLocation.find(":RepDB:") == std::string::npos &&
      !mergeOverlay(recipe.get(), request.outputLocation)) {
    return nullptr;
  }
  if (isWorker()) dvfDriver.timeoutsSet(recipe.get());
  // An empty form from the caller is kept; null alone asks for the recipe's. The overlays are
  // merged by now and can set it.
  if (!form) request.form = getText(recipe.get(), "formName");

  dvfFile* file = createFile(recipe.release(), request, DVF_SOURCE_MODEL);
  if (dpgErrors.jobFailed) {  // the job has no usable output folder
    dvfFileDelete(file);
    return nullptr;
  }
  const bool collaboration = dvfDriver.orientationGet() == DVF_ORIENTATION_COLLABORATION;
  if (!request.source.empty() && (!request.outputName.empty() || collaboration)) {
    dpgOwned<char> name(
        dvfFileCreateStructureName(file, request.source.c_str(), dpgNullIfEmpty(request.part),
                                   dpgNullIfEmpty(request.form), nullptr, file->outputDirectory));
    dvfAssemblySetName(file->top, name.get());
  }
  if (dvfFileSelectOutputs(file) < 0) {
    dvfFileDelete(file);
    return nullptr;
  }
  if (request.outputName.empty()) dvfFileNameBesideDrawings(file);
  std::string textureFormats = getText(file->recipe, "supportedTextureFormats");
  // Spaces go first, so that "png, jpg" becomes {"png", "jpg"} without a space in the second name.
  std::erase(textureFormats, ' ');
  file->textureFormats = plat::Split(textureFormats, ',');
  report(file);
  readUnits(file);
  dvfFileReadLodSettings(file);
  dvfFileReadTolerance(file);
  readSkipList(file);
  file->appearances = dappFileCreate();
  file->edgeStyles = dglEdgeLineStyleListCreate();
  hideDatumLayers(file);
  readPrecision(file);

  const int32_t mode = dvfDriver.runModeGet();
  // Other run modes ignore the flag, even if the pkgsync file was found.
  if (dvfDriver.packageSyncFlagGet() && (mode == DVF_RUN_CHILD || mode == DVF_RUN_WORKER)) {
    dpgMonitor(dvfModule, DVF_MONITOR_SETUP,
               "Halden Packages Export new mode (using pkgsync file).\n");
    setPackageExport(file, request.sourceDirectory);
  }
  file->textureInfo = input.textures;
  return file;
}

// Creates a file for a recipe that is already open, without a search for the model, overlays or
// textures. The recipe is borrowed, so it must outlive the file, and dvfFileCopy shares it.
// Returns null if there is no writer for ol v7b.
dvfFile* dvfFileInitSimple(drcpFile* recipe, const char* sourceName, const char* workspace,
                           const char* part, const char* form, const char* outputName,
                           const char* outputLocation) {
  const Request request =
      createRequest(sourceName, workspace, part, form, outputName, outputLocation);
  dvfFile* file = createFile(recipe, request, DVF_SOURCE_SELF);
  file->optionFlags |= DVF_OPTION_BORROWED_RECIPE;
  file->unitFlags = DVF_UNIT_FOLLOWS_MODEL;
  file->outputFlags = kSimpleOutputs;
  file->shapeExtension = ".ol";
  dvfSetTolerance(&file->limits, 0);
  file->appearances = dappFileCreate();
  file->edgeStyles = dglEdgeLineStyleListCreate();
  if (!dvfWriters.olV7b) {
    dvfNotBuilt("ol v7b shape files");
    dvfFileDelete(file);
    return nullptr;
  }
  dvfFileAddShapeWriter(file, dvfWriters.olV7b);
  report(file);
  return file;
}

void dvfFileSetPackageExport(dvfFile* file, const char* sourcePath) {
  const std::string path = sourcePath ? sourcePath : "";
  // Keeps the folder with its slash: "/jobs/frame.asm" gives "/jobs/". Without a slash, rfind
  // returns npos, npos + 1 wraps to 0, and the folder is empty.
  setPackageExport(file, path.substr(0, path.rfind('/') + 1));
}
