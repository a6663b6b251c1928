/*
 * Loads the job's model through the host and settles the representation in which an assembly is
 * converted. dtarnModelRetrieve first notes which models the host already holds. Then retrieve()
 * tries an assembly without components if memory is short, loads what is still needed with
 * retries, and uses the note to recognize a model of the same name from another folder. The
 * loaders put the handle into the job's model and return a status, while the active representation
 * and its rules go into dtarnState.
 */
#include "converter/entry/retrieve.h"

#include <algorithm>
#include <chrono>
#include <cstdlib>
#include <functional>
#include <string>
#include <thread>
#include <utility>

#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/entry/component.h"
#include "converter/entry/error.h"
#include "converter/entry/file.h"
#include "converter/entry/load.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/entry/options.h"
#include "converter/entry/session.h"
#include "driver/dvcon/request.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"
#include "platform/plat/env.h"
#include "structure/dvf/file.h"

namespace {

int recipeInteger(const dtarnFile* job, const drcpKey& key, int defaultValue) {
  return drcpFileGetInteger(job->file->recipe->adapter, key, defaultValue);
}

bool isManufacturingAssembly(const dtarnModel* model) {
  int subtype = 0;
  if (ZemFileSubtypeGet(dtarnWide(model->fileName.c_str()).c_str(), nullptr, nullptr, &subtype) !=
      0) {
    // If the subtype can't be read, the file is loaded like an ordinary assembly.
    return false;
  }
  return (subtype >= 14 && subtype <= 23) || subtype == 25;
}

// ---- The functions below return the host's status or DTARN_RETRIEVE_REPORTED

int retrieveWhole(dtarnModel* model) {
  const std::u16string name = dtarnWide(model->modelName.c_str());
  if (!dtarnModelIsAssembly(model) || !isManufacturingAssembly(model)) {
    return ZemMdlnameRetrieve(name.c_str(), model->fileType, &model->model);
  }
  dpgPrint("Retrieving assembly as Manufacturing assembly\n");
  ZemMdl manufacturing = nullptr;
  const int status = ZemMdlnameRetrieve(name.c_str(), ZEM_MDL_MFG, &manufacturing);
  if (status != 0) return status;
  dpgPrint("Retrieving Top assembly from Manufacturing assembly\n");
  // The job gets only the assembly inside. The manufacturing model isn't erased here.
  return ZemMfgAssemGet(manufacturing, &model->model);
}

// ---- Representations

// A simplified representation shows an assembly without some of its components, according to rules.
// Remembers in dtarnState which representation of the job's model is active, and its rules, because
// the conversion needs them later.
void keepRepresentation(const dtarnModel* model) {
  // The first rules that were fetched stay on record as long as this pointer is set. If only the
  // rules couldn't be fetched, the pointer is still null and a later call tries again.
  if (dtarnState.simprepData) return;
  int status = ZemSimprepActiveGet(model->model, &dtarnState.simprep);
  if (status != 0) {
    dpgWarning(1, "Failed to get active representation. [err=%d] \n", status);
    return;
  }
  status = ZemSimprepdataGet(&dtarnState.simprep, &dtarnState.simprepData);
  if (status != 0) {
    dpgWarning(1, "Failed to get Simprep Data from active rep. [err=%d]\n", status);
  }
}

int retrieveRepresentation(dtarnModel* model, const char* representation) {
  const std::u16string name = dtarnWide(model->modelName.c_str());
  const auto is = [=](const char* known) { return dpgStricmp(representation, known) == 0; };
  int status = 0;
  if (is("Graphics Rep")) {
    dpgPrint("Retrieving Graphics Rep for %s\n", model->modelName.c_str());
    status = ZemGraphicsSimprepRetrieve(name.c_str(), &model->model);
  } else if (is("Geometry Rep")) {
    dpgPrint("Retrieving Geometry Rep for %s\n", model->modelName.c_str());
    status = ZemGeomSimprepRetrieve(name.c_str(), &model->model);
  } else {
    // These two names differ from others only in the log. The host gets them as a name like any
    // other representation.
    if (is("Default Rep") || is("Default")) {
      dpgPrint("Retrieving Default Rep for %s\n", model->modelName.c_str());
    } else {
      dpgPrint("Retrieving SimpRep %s %s\n", model->modelName.c_str(), representation);
    }
    status = ZemAssemblySimprepMdlnameRetrieve(
        name.c_str(), model->fileType, dtarnWide(representation).c_str(), nullptr, &model->model);
  }
  if (status == 0 && model->model) keepRepresentation(model);
  return status;
}

// A representation can show components as mere graphics, which have no geometry to convert. If the
// recipe asks for it, makes the representation include these components with their full geometry.
void promoteGraphics(const dtarnFile* job) {
  if (recipeInteger(job, "promoteGraphicsRep", 0) == 0) return;
  ZemSimprep active = {};
  int type = 0;
  if (ZemSimprepActiveGet(job->model->model, &active) != 0 ||
      ZemSimprepTypeGet(&active, &type) != 0) {
    dpgWarning(1, "Failed to get Simprep type in Graphics Rep checking\n");
    return;
  }
  if (type != 1 && type != 2) return;
  ZemSimprepdata* data = nullptr;
  if (ZemSimprepdataGet(&active, &data) != 0) {
    dpgWarning(1, "Failed to get Simprep data\n");
    return;
  }
  int count = 0;
  if (data->items) ZemArraySizeGet(data->items, &count);
  // Changes are collected in `data` and handed to the host in one call after the loop, which is
  // left out if no item was changed.
  bool isChanged = false;
  for (int i = 0; i < count; i++) {
    if (data->items[i].action.type != ZEM_SIMPREP_GRAPHICS) continue;
    data->items[i].action.type = ZEM_SIMPREP_INCLUDE;
    isChanged = true;
  }
  if (isChanged && ZemSimprepdataSet(&active, data) != 0) {
    dpgWarning(1, "Failed to set Simprep data\n");
  }
  ZemSimprepdataFree(&data);
}

// ---- An assembly without its components

enum class Bare { kSuffices, kNeedsComponents, kFailed };

// Loads the assembly without components and decides from its features whether that is enough. With
// kNeedsComponents the handle stays in the model, because completeBare adds the components to that
// same assembly.
Bare retrieveBare(dtarnFile* job) {
  dtarnModel* model = job->model;
  if (dtarnAssemblyRetrieveBare(dtarnWide(model->modelName.c_str()).c_str(), model->fileType,
                                &model->model) != 0) {
    return Bare::kFailed;
  }
  uint32_t needs = DTARN_FEATURE_ASSEMBLY | DTARN_FEATURE_HARNESS | DTARN_FEATURE_FOREIGN;
  // Process features call for the components only if the job handles processes. Otherwise an
  // assembly that has no other listed feature still gives kSuffices.
  if (job->stateFlags & DTARN_STATE_PROCESS) needs |= DTARN_FEATURE_PROCESS;
  return dtarnAssemblyTestForFeature(job) & needs ? Bare::kNeedsComponents : Bare::kSuffices;
}

int refuseBare(const dtarnModel* model) {
  // If several reasons apply, only the foreign components are named. The flags are read here, so
  // retrieve() must call this before it resets them.
  const bool isForeign = model->featureFlags & DTARN_FEATURE_FOREIGN;
  dpgError(56122, 1,
           "Unable to convert assembly file %s name %s without its dependencies, because it "
           "contains %s\n",
           model->fileName.c_str(), model->modelName.c_str(),
           isForeign ? "Lumo Unite components" : "assembly level features");
  return DTARN_RETRIEVE_REPORTED;
}

// Loads the missing components of an assembly that was loaded without them, by activating its
// master representation, which contains all components. Returns 0 or the host's status.
int completeBare(dtarnModel* model) {
  ZemSimprep master = {};
  const int status = ZemSimprepInit(nullptr, -1, model->model, &master);
  return status != 0 ? status : ZemSimprepActivate(model->model, &master);
}

// ---- Attempts

// Returns the time to wait between two attempts to load a model, in seconds. An environment
// variable sets it, which is read only once.
double retryPause() {
  static const double pause = [] {
    const char* text = plat::GetEnv("KSTEL_RETRIEVE_SLEEP");
    // With "0.5" the pause is half a second. An unset variable or a negative number gives the
    // message and no pause. Text that isn't a number becomes 0 in atof, so it gives no pause and
    // no message.
    const double seconds = text ? atof(text) : -1;
    if (seconds >= 0) return seconds;
    dpgPrint("Not able to get the sleep interval for retrieval retries\n");
    return 0.0;
  }();
  return pause;
}

using Attempt = std::function<int()>;

int retrieveWithRetries(const dtarnFile* job, const char* representation, const Attempt& attempt) {
  int status = attempt();
  // Only these two statuses start the retries. Once they have started, the loop below repeats
  // after any failure.
  if (status != ZEM_TK_E_NOT_FOUND && status != ZEM_TK_GENERAL_ERROR) return status;
  // A recipe beside a stranger's model must not keep the job here forever.
  constexpr int kMostRetries = 1000;
  // The first attempt isn't counted: a setting of 3 allows up to four attempts, and 5000 is cut to
  // 1000 retries. Zero, the default, or a negative number returns the first status.
  const int retries = std::min(recipeInteger(job, "retryOnRetrieveError", 0), kMostRetries);
  if (retries <= 0) return status;
  dpgWarning(1, "Failure to retrieve %s name %s%s%s (err = %d): Retrying ...\n",
             job->model->fileName.c_str(), job->model->modelName.c_str(),
             representation ? " simp-rep " : "", dpgEmptyIfNull(representation), status);
  for (int i = 1; i <= retries && status != 0; i++) {
    dpgPrint("Retrieval retry attemp t[%d] of [%d] retries\n", i, retries);
    if (retryPause() > 0) {
      dpgPrint("Sleeping for [%f] sec\n", retryPause());
      std::this_thread::sleep_for(std::chrono::duration<double>(retryPause()));
    }
    status = attempt();
  }
  return status;
}

// Returns whether the host has given a wrong model: one with the same name from another folder,
// which it had loaded before this job.
bool isOtherModel(dtarnFile* job, const dtarnModel* model) {
  // Without a folder in the request there is nothing to compare, so any model is accepted. If the
  // host couldn't list its models before the load, each one counts as left over and the folder
  // alone decides. A folder that the host can't tell counts as a different one.
  return model->model && !model->directory.empty() && dtarnModelIsLeftOver(job, model->model) &&
         !dtarnModelIsFrom(model->model, model->directory);
}

void chooseFormatOption(const dtarnFile* job) {
  if (!dtarnFileTypeIsDrawing(job->model->fileType)) return;
  // The recipe's setting and the host's option have opposite senses: 1 means to ignore a missing
  // format, so the host gets "no". The option is also set for the default, so that the value of an
  // earlier drawing doesn't remain in force.
  const char* value = recipeInteger(job, "ignoreMissingDwgFormat", 0) != 0 ? "no" : "yes";
  const int status = dtarnConfigoptSet("fail_on_missing_dwg_format", value);
  if (status != 0) {
    dpgWarning(1, "Failed to set config option fail_on_missing_dwg_format Value[%s] err=[%d]",
               value, status);
  }
}

int retrieve(dtarnFile* job, const char* representation) {
  dtarnModel* model = job->model;
  bool isBare = false;
  // An assembly that the user has open would lose its components, with all unsaved changes.
  if (!representation && dtarnModelIsAssembly(model) && model->mode == DTARN_MODE_MINIMUM &&
      !dtarnSessionIsUsers()) {
    const Bare bare = retrieveBare(job);
    if (bare == Bare::kSuffices) return ZEM_TK_NO_ERROR;
    if (dvconSingleLevelModeGet() == DVCON_LEVELS_VIEW_SINGLE) return refuseBare(model);
    // After kFailed this stays false, and the attempts below load the whole assembly from the
    // start.
    isBare = bare == Bare::kNeedsComponents;
    // Forgets the flags, which describe the assembly as it was without its components.
    model->featureFlags = DTARN_FEATURE_UNKNOWN;
  }
  if (!representation) chooseFormatOption(job);

  // Captures by reference, so each call sees the current value of `isBare`. The change further
  // down thereby switches the second round from completeBare to retrieveWhole.
  const Attempt attempt = [&] {
    if (representation) return retrieveRepresentation(model, representation);
    return isBare ? completeBare(model) : retrieveWhole(model);
  };
  int status = retrieveWithRetries(job, representation, attempt);
  if (status == 0 && isOtherModel(job, model) && !dtarnSessionIsUsers()) {
    // The job's handle is cleared before the host erases the model, so it can't point to an erased
    // one. In a user's session this step is left out, since the model may be his.
    dtarnModelClose(std::exchange(model->model, nullptr), false);
    // The assembly that completeBare would complete has just been erased.
    isBare = false;
    status = retrieveWithRetries(job, representation, attempt);
  }
  if (status == 0 && isOtherModel(job, model)) {
    // The wrong model is only let go here, not erased: it may belong to the user, or erasing and
    // loading again has already brought no better result.
    model->model = nullptr;
    dpgError(DTARN_ERROR_OTHER_MODEL, 1,
             "The host still holds another %s and can't load that of %s\n", model->fileName.c_str(),
             model->directory.c_str());
    return DTARN_RETRIEVE_REPORTED;
  }
  // Comes after the check of the folder, so that the representation of a wrong model isn't
  // changed.
  if (status == 0 && model->model) promoteGraphics(job);
  return status;
}

}  // namespace

int dtarnAssemblyRetrieveBare(const char16_t* name, int fileType, ZemMdl* assembly) {
  ZemSimprepdata* data = nullptr;
  // The rule of this temporary representation is to exclude, so the host brings in none of the
  // components.
  if (ZemSimprepdataAlloc(u"EXCLUDETMP", 1, ZEM_SIMPREP_EXCLUDE, &data) != 0) {
    dpgError(56121, 1, "ZemSimprepdataAlloc failed\n");
    return ZEM_TK_GENERAL_ERROR;
  }
  const int status = ZemAssemblySimprepMdlnameRetrieve(name, fileType, nullptr, data, assembly);
  ZemSimprepdataFree(&data);
  // Success without a model becomes an error, so callers need to test only the status.
  return status == 0 && !*assembly ? ZEM_TK_GENERAL_ERROR : status;
}

ZemMdl dtarnModelFindOrLoad(const char16_t* name, int fileType, bool* isLoaded) {
  ZemMdl model = nullptr;
  *isLoaded = false;
  // A model that is already in memory is returned with `isLoaded` false, which keeps the caller
  // from erasing it while others use it.
  if (ZemMdlnameInit(name, fileType, &model) == 0 && model) return model;
  const int status = dtarnFileTypeIsAssembly(fileType)
                         ? dtarnAssemblyRetrieveBare(name, fileType, &model)
                         : ZemMdlnameRetrieve(name, fileType, &model);
  *isLoaded = status == 0 && model;
  return *isLoaded ? model : nullptr;
}

int dtarnRepresentationUse(const dtarnFile* job, const char* name) {
  const ZemMdl model = job->model->model;
  // The host's representations "Graphics Rep" and "Geometry Rep" contain all components, but in
  // less detail. If the job asks for one of them (`isWhole`), the complete assembly is converted
  // instead.
  const bool isWhole =
      dpgStricmp(name, "Graphics Rep") == 0 || dpgStricmp(name, "Geometry Rep") == 0;
  if (*name && !isWhole) {
    ZemSimprep wanted = {};
    int status = ZemSimprepInit(dtarnWide(name).c_str(), -1, model, &wanted);
    if (status == 0) status = ZemSimprepActivate(model, &wanted);
    // Returns before dtarnState is touched, so a representation that couldn't be activated isn't
    // recorded as the chosen one.
    if (status != 0) return status;
  }
  dtarnState.simprepNamed = true;
  // Must follow the activation, because it records whichever representation is active. It also
  // reads the rules before promoteGraphics changes them.
  keepRepresentation(job->model);
  promoteGraphics(job);
  return ZEM_TK_NO_ERROR;
}

int dtarnModelRetrieve(dtarnFile* job, const char* representation) {
  // Must come before the load. Otherwise the new models would be noted as left over too, and the
  // check of the folders below would pass over them.
  dtarnSessionNote(job);
  const int status = retrieve(job, representation);
  dtarnModel* model = job->model;
  const bool wantsFolder =
      !model->directory.empty() && !*dpgEmptyIfNull(dtarnFileWorkspaceGet(job));
  // For a job with a folder and no workspace, success also requires that the models that came with
  // this load pass the check of their origin. Models noted before the load are exempt, and a
  // user's session isn't checked.
  if (status != 0 || !wantsFolder || dtarnSessionIsUsers() || dtarnSessionIsFromFolders(job)) {
    return status;
  }
  // Drops the handle without erasing the model, so the job can't go on with it.
  model->model = nullptr;
  return DTARN_RETRIEVE_REPORTED;
}
