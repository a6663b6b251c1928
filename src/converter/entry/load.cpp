#include "converter/entry/load.h"

#include <chrono>
#include <cstdlib>
#include <cstring>
#include <string>
#include <thread>
#include <utility>

#include "converter/entry/component.h"
#include "converter/entry/error.h"
#include "converter/entry/file.h"
#include "converter/entry/host.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/entry/options.h"
#include "converter/entry/pending.h"
#include "converter/entry/session.h"
#include "converter/states/steps.h"
#include "driver/dvcon/progress.h"
#include "driver/dvcon/protocol.h"
#include "driver/dvcon/request.h"
#include "driver/dvcon/settings.h"
#include "driver/dvcon/start.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/message.h"
#include "foundation/drcp/recipe.h"
#include "platform/plat/env.h"
#include "structure/dvf/file.h"
#include "structure/dvf/source.h"

namespace {

constexpr int kReported = 1;  // in place of the host's status: the message says more

// Locales of models that don't say which language they are in.
constexpr int kLocaleMultiByte = 6;
constexpr int kLocaleSingleByte = 11;

int recipeInteger(const dtarnFile* job, const drcpKey& key, int defaultValue) {
  return drcpFileGetInteger(job->file->recipe->adapter, key, defaultValue);
}

bool isAcceptedType(int32_t fileType) {
  switch (fileType) {
    case ZEM_MDL_ASSEMBLY:
    case ZEM_MDL_PART:
    case ZEM_MDL_DRAWING:
    case ZEM_MDL_LAYOUT:
    case ZEM_MDL_DWGFORM:
    case ZEM_MDL_DIAGRAM:
      return true;
    default:
      return dtarnFileTypeIsForeign(fileType);
  }
}

// The ids of a component path, "12_7", behind `prefix`.
void parseComponentPath(const char* text, ZemAsmcomppath* path) {
  constexpr int32_t limit = sizeof path->ids / sizeof path->ids[0];
  path->count = 0;
  while (*text >= '0' && *text <= '9' && path->count < limit) {
    char* end;
    path->ids[path->count++] = static_cast<int32_t>(strtol(text, &end, 10));
    text = *end == '_' ? end + 1 : end;
  }
}

// Reads what the job says about its form: a component path, or the name of a simplified
// representation, which is answered.
const char* readForm(dtarnFile* job) {
  const char* form = job->file->rootSource ? job->file->rootSource->form : nullptr;
  if (!form || !form[0]) return nullptr;
  // The assembly walk writes the second form into the requests that it makes.
  for (const char* prefix : {":TarnCP:", ":TarnECP:"}) {
    if (strncmp(form, prefix, strlen(prefix)) == 0) {
      parseComponentPath(form + strlen(prefix), &job->model->path);
      dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_JOB,
                 "Got a Simprep Sub-component path %d deep\n", job->model->path.count);
      return nullptr;
    }
  }
  return form;
}

bool isManufacturingAssembly(const dtarnModel* model) {
  int subtype = 0;
  if (ZemFileSubtypeGet(dtarnWide(model->fileName.c_str()).c_str(), nullptr, nullptr, &subtype) !=
      0) {
    return false;
  }
  return (subtype >= 14 && subtype <= 23) || subtype == 25;
}

int retrieveOnce(dtarnModel* model) {
  const std::u16string name = dtarnWide(model->modelName.c_str());
  if (!dtarnModelIsAssembly(model) || !isManufacturingAssembly(model)) {
    return ZemMdlnameRetrieve(name.c_str(), model->fileType, &model->model);
  }
  dpgPrint("Retrieving assembly as Manufacturing assembly\n");
  ZemMdl manufacturing = nullptr;
  const int status = ZemMdlnameRetrieve(name.c_str(), ZEM_MDL_MFG, &manufacturing);
  if (status != 0) return status;
  dpgPrint("Retrieving Top assembly from Manufacturing assembly\n");
  return ZemMfgAssemGet(manufacturing, &model->model);
}

// Seconds between two attempts, read once.
double retryPause() {
  static const double pause = [] {
    const char* text = plat::GetEnv("KSTEL_RETRIEVE_SLEEP");
    const double seconds = text ? atof(text) : -1;
    if (seconds >= 0) return seconds;
    dpgPrint("Not able to get the sleep interval for retrieval retries\n");
    return 0.0;
  }();
  return pause;
}

int retrieveWithRetries(const dtarnFile* job, dtarnModel* model) {
  int status = retrieveOnce(model);
  if (status != ZEM_TK_E_NOT_FOUND && status != ZEM_TK_GENERAL_ERROR) return status;
  const int retries = recipeInteger(job, "retryOnRetrieveError", 0);
  if (retries <= 0) return status;
  dpgWarning(1, "Failure to retrieve %s name %s%s%s (err = %d): Retrying ...\n",
             model->fileName.c_str(), model->modelName.c_str(), "", "", status);
  for (int i = 1; i <= retries && status != 0; i++) {
    dpgPrint("Retrieval retry attemp t[%d] of [%d] retries\n", i, retries);
    if (retryPause() > 0) {
      dpgPrint("Sleeping for [%f] sec\n", retryPause());
      std::this_thread::sleep_for(std::chrono::duration<double>(retryPause()));
    }
    status = retrieveOnce(model);
  }
  return status;
}

// The host gives out what it has in session under that name, from whatever folder.
bool isOtherModel(dtarnFile* job, const dtarnModel* model) {
  return model->model && !model->directory.empty() && dtarnModelIsLeftOver(job, model->model) &&
         !dtarnModelIsFrom(model->model, model->directory);
}

int retrieve(dtarnFile* job, dtarnModel* model) {
  dtarnSessionNote(job);
  const int status = retrieveWithRetries(job, model);
  if (status != 0 || !isOtherModel(job, model)) return status;
  dtarnModelClose(std::exchange(model->model, nullptr), false);
  const int again = retrieveWithRetries(job, model);
  if (again != 0 || !isOtherModel(job, model)) return again;
  model->model = nullptr;
  dpgError(DTARN_ERROR_OTHER_MODEL, 1,
           "The host still holds another %s and can't load that of %s\n", model->fileName.c_str(),
           model->directory.c_str());
  return kReported;
}

// The value of the host's language variable for a locale; false when the host has none.
bool languageVariable(int locale, int* status, std::string* value) {
  char* text = nullptr;
  *status = ZemLocaleLangVariableGet(locale, &text);
  if (*status != 0 || !text) return false;
  *value = text;
  ZemStringFree(text);
  return true;
}

bool sendLine(const std::string& line) {
  return dvconServerMessageSend(static_cast<int>(line.size()), line.c_str()) == 0;
}

// Asks the helper for a worker that runs in the model's locale. True when it will come.
bool restartInLocale(const dtarnFile* job, const std::string& sessionVariable,
                     const std::string& modelVariable) {
  if (dvconRunModeGet() != DVF_RUN_WORKER || dvconServerTypeGet() != DVF_SERVER_HELPER ||
      !recipeInteger(job, "workerRestartInLocale", 0)) {
    return false;
  }
  dpgPrint("Attempting to restarting worker with ZEM_LANG set to \"%s\"\n", modelVariable.c_str());
  if (recipeInteger(job, "workerResetDefaultLocale", 0) &&
      !sendLine("$HELPER$ DEFAULTENV \"ZEM_LANG\" \"" + sessionVariable + "\"\n")) {
    dpgWarning(1, "Failed to write default locale [%s]\n", sessionVariable.c_str());
  }
  return sendLine("$HELPER$ ENV \"ZEM_LANG\" \"" + modelVariable + "\"\n") &&
         dvconServerRestart() == 0;
}

// False when a worker in the right locale takes over.
bool checkLocale(const dtarnFile* job, const dtarnModel* model) {
  const char* name = model->fileName.c_str();
  int modelLocale = 0, sessionLocale = 0;
  int status = ZemMdlLocaleGet(model->model, &modelLocale);
  if (status == 0) status = ZemSessionLocaleGet(&sessionLocale);
  if (status != 0) {
    dpgPrint("\n");
    dpgError(56306, 1, "Failed to retrieval locale information for \"%s\" (err = %d)\n", name,
             status);
  } else {
    const bool differ = modelLocale != sessionLocale;
    if (differ) {
      dpgPrint("Model locale %d different than session locale %d\n", modelLocale, sessionLocale);
    }
    if (modelLocale == kLocaleMultiByte || modelLocale == kLocaleSingleByte) {
      dpgError(56318, 1,
               "Tarn file uses generic %s-byte language locale, output may be incorrect\n",
               modelLocale == kLocaleMultiByte ? "multi" : "single");
      if (differ) modelLocale = 0;
    }
  }
  if (status == 0 && modelLocale != sessionLocale) {
    std::string sessionVariable, modelVariable = "<UNKNOWN>";
    if (!languageVariable(sessionLocale, &status, &sessionVariable)) {
      dpgWarning(1, "Call to ZemLocaleLangVariableGet failed for session locale %d [%d]\n",
                 sessionLocale, status);
    }
    const bool known = languageVariable(modelLocale, &status, &modelVariable);
    if (!known) {
      dpgError(56308, 1, "Call to ZemLocaleLangVariableGet failed %d [%s]\n", status, "<NULL>");
    } else if (restartInLocale(job, sessionVariable, modelVariable)) {
      return false;
    }
    dpgError(56307, 1,
             "Locale of component \"%s\" is not compatible with Tarn locale, set ZEM_LANG to "
             "\"%s\" (%d,%d,%d)\n",
             name, modelVariable.c_str(), modelLocale, sessionLocale, status);
  }
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_JOB, "Model locale %d, session locale %d\n",
             modelLocale, sessionLocale);
  return true;
}

// Tells what the features of the model ask for, and puts the conversion mode right.
void readFeatures(dtarnFile* job) {
  dtarnModel* model = job->model;
  if (!dtarnModelIsAssembly(model)) {
    model->featureFlags = 0;
    return;
  }
  dtarnAssemblyTestForFeature(job);
  if (model->featureFlags & DTARN_FEATURE_PROCESS) dtarnProcessPrepare(job);
  // The whole assembly is in session now.
  if (model->mode == DTARN_MODE_MINIMUM) model->mode = DTARN_MODE_COMPONENT;
}

// Loads the model and looks at what came. 0, or a status for the report that it failed.
int loadModel(dtarnFile* job) {
  dtarnModel* model = job->model;
  const int status = retrieve(job, model);
  if (status != 0) return status;
  if (!model->model) return ZEM_TK_GENERAL_ERROR;
  if (!dtarnState.firstModel) dtarnState.firstModel = model->model;

  int modelType = 0;
  if (ZemMdlTypeGet(model->model, &modelType) == 0) model->modelType = modelType;
  void* errors = nullptr;
  if (ZemSolidRetrievalErrorsGet(model->model, &errors) == 0) {
    dpgError(56125, 1, "Tarn Retrieval errors occurred while loading \"%s.%s\"\n",
             model->modelName.c_str(), dtarnFileTypeName(model->fileType));
  }
  if (dpgErrors.jobFailed || !checkLocale(job, model) || dpgErrors.jobFailed) {
    return ZEM_TK_GENERAL_ERROR;
  }
  readFeatures(job);
  return ZEM_TK_NO_ERROR;
}

}  // namespace

int dtarnFileConvertLoad(dtarnFile* job) {
  dtarnModel* model = job->model;
  model->model = nullptr;
  dtarnState.simprepNamed = false;

  if (dvconInputTypeGet() != DVCON_CONTENT_NONE) {
    return dtarnPendingReport("Documents of other systems", "the request's input type");
  }
  if (!isAcceptedType(model->fileType)) {
    return dpgError(56112, 1, "%s is not a supported file type (.asm, .prt, .drw or .lay)\n",
                    model->fileName.c_str());
  }
  const char* form = dtarnModelIsAssembly(model) ? readForm(job) : nullptr;
  if (form) return dtarnPendingReport("Simplified representations", form);

  // A model of the same name in another folder must not take its place.
  if (!model->directory.empty()) {
    if (dtarnDirectoryChange(model->directory.c_str()) != 0) return -1;
    if (job->textureFlags & DTARN_TEXTURE_MODIFY_PATH) {
      dtarnTexturePathSet(model->directory.c_str());
    }
  }

  const std::string stage =
      "Loading " + model->modelName + "." + dtarnFileTypeName(model->fileType);
  dvconStageReport(DVF_STAGE_LONG, stage.c_str());
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_JOB, "Opening %s %s %d [%s]\n",
             model->directory.empty() ? "<>" : model->directory.c_str(), model->modelName.c_str(),
             model->fileType, "<master_rep>");
  model->featureFlags = DTARN_FEATURE_UNKNOWN;

  const int status = loadModel(job);
  dtarnDirectoryRestore();
  if (status != 0) {
    model->model = nullptr;
    if (status == kReported) return -1;
    return dpgError(56127, 1, "Failure to retrieve %s name %s%s%s (err = %d)\n",
                    model->fileName.c_str(), model->modelName.c_str(), "", "", status);
  }
  dvconProgressComplete();
  model->secondModel = model->path.owner = model->model;
  model->counter = 0;
  dtarnModelDisplay(job);
  return 0;
}
