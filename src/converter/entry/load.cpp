#include "converter/entry/load.h"

#include <cstring>
#include <string>

#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/documents/documents.h"
#include "converter/entry/component.h"
#include "converter/entry/error.h"
#include "converter/entry/file.h"
#include "converter/entry/load_notice.h"
#include "converter/entry/locale.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/entry/options.h"
#include "converter/entry/regenerate.h"
#include "converter/entry/retrieve.h"
#include "converter/entry/session.h"
#include "converter/entry/session_model.h"
#include "converter/entry/source_files.h"
#include "converter/entry/workspace.h"
#include "converter/states/steps.h"
#include "driver/dvcon/command.h"
#include "driver/dvcon/progress.h"
#include "driver/dvcon/request.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/text.h"
#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/file.h"
#include "structure/dvf/source.h"

namespace {

// Reads the text with which a request chooses a part of an assembly. If it names a simplified
// representation, which contains only some components, returns that name. If it is a component
// path, stores the path in the job's model and returns null. Parts have representations as well,
// but are always loaded whole.
const char* readForm(dtarnFile* job) {
  const char* form = job->file->rootSource ? job->file->rootSource->form : nullptr;
  if (!form || !form[0]) return nullptr;
  if (!dtarnModelIsAssembly(job->model)) {
    if (job->model->fileType == ZEM_MDL_PART && dvconCommandIsTopLevel()) {
      dpgWarning(1, "%s is a part: it is converted as a whole, not in the representation %s\n",
                 job->model->fileName.c_str(), form);
    }
    return nullptr;
  }
  // A component path begins with one of these two prefixes. The second one is used when the
  // conversion of an assembly requests its components.
  for (const char* prefix : {":TarnCP:", ":TarnECP:"}) {
    if (strncmp(form, prefix, strlen(prefix)) == 0) {
      dtarnComponentPathParse(form + strlen(prefix), &job->model->path);
      dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_JOB,
                 "Got a Simprep Sub-component path %d deep\n", job->model->path.count);
      return nullptr;
    }
  }
  dtarnState.simprepNamed = true;
  return form;
}

bool hasRetrievalErrors(ZemMdl model) {
  void* errors = nullptr;
  return ZemSolidRetrievalErrorsGet(model, &errors) == 0;
}

void reportRetrievalErrors(const dtarnModel* model) {
  if (model->fileType != ZEM_MDL_DRAWING) {
    if (!hasRetrievalErrors(model->model)) return;
    dpgError(56125, 1, "Tarn Retrieval errors occurred while loading \"%s.%s\"\n",
             model->modelName.c_str(), dtarnFileTypeName(model->fileType));
    return;
  }
  dtarnHostArray<ZemMdl> solids;
  const int status = ZemDrawingSolidsCollect(model->model, &solids.data);
  if (status != 0 && status != ZEM_TK_E_NOT_FOUND) {
    dpgError(56124, 1, "Failed to collect soilds for drawing \"%s.drw\"\n",
             model->modelName.c_str());
    return;
  }
  solids.measure();
  for (int i = 0; i < solids.count; i++) {
    if (!hasRetrievalErrors(solids.data[i])) continue;
    const std::string name = dtarnModelNameExtGet(solids.data[i]);
    dpgError(56123, 1, "Tarn Retrieval errors occurred while loading drawing model \"%s\"\n",
             name.empty() ? "<UNKNOWN>" : name.c_str());
  }
}

// Looks for special features of the model, such as the steps in which a product is put together,
// and prepares the conversion for them.
void readFeatures(dtarnFile* job) {
  dtarnModel* model = job->model;
  if (!dtarnModelIsAssembly(model)) {
    model->featureFlags = 0;
    return;
  }
  if (model->featureFlags == DTARN_FEATURE_UNKNOWN) {
    dtarnAssemblyTestForFeature(job);
    // Minimum-memory mode keeps only one model in memory. But examining the features has loaded the
    // whole assembly, so this mode has no use any more.
    if (model->mode == DTARN_MODE_MINIMUM) model->mode = DTARN_MODE_COMPONENT;
  }
  if (model->featureFlags & DTARN_FEATURE_PROCESS) dtarnProcessPrepare(job);
}

// Loads the job's model and reads its type and features. Returns 0 on success, otherwise a status
// for the error message.
int loadModel(dtarnFile* job, const char* representation) {
  dtarnModel* model = job->model;
  const int status = dtarnModelRetrieve(job, representation);
  // A user may have opened the model before the job. Then it must stay open after the job.
  const bool isUsers = dtarnState.displayState == 1 && dtarnModelIsLeftOver(job, model->model);
  if (model->model && !dtarnState.firstModel && !isUsers) dtarnState.firstModel = model->model;
  if (status != 0) return status;
  if (!model->model) return ZEM_TK_GENERAL_ERROR;

  return dtarnLoadedModelRead(job) ? ZEM_TK_NO_ERROR : ZEM_TK_GENERAL_ERROR;
}

bool enterDirectory(const dtarnFile* job) {
  const std::string& directory = job->model->directory;
  if (directory.empty()) return true;
  // This failure ends the job, because otherwise the host might load a model of the same name from
  // another folder.
  if (dtarnDirectoryChange(directory.c_str()) != 0) return false;
  if (job->textureFlags & DTARN_TEXTURE_MODIFY_PATH) dtarnTexturePathSet(directory.c_str());
  return true;
}

bool retrieve(dtarnFile* job) {
  dtarnModel* model = job->model;
  const std::string stage =
      "Loading " + model->modelName + "." + dtarnFileTypeName(model->fileType);
  dvconStageReport(DVF_STAGE_LONG, stage.c_str());
  const char* representation = readForm(job);
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_JOB, "Opening %s %s %d [%s]\n",
             model->directory.empty() ? "<>" : model->directory.c_str(), model->modelName.c_str(),
             model->fileType, representation ? representation : "<master_rep>");
  model->featureFlags = DTARN_FEATURE_UNKNOWN;
  const int status = loadModel(job, representation);
  if (status == 0) return true;
  model->model = nullptr;
  if (status != DTARN_RETRIEVE_REPORTED && !dtarnDocumentWasLost(job, status)) {
    dpgError(56127, 1, "Failure to retrieve %s name %s%s%s (err = %d)\n", model->fileName.c_str(),
             model->modelName.c_str(), representation ? " simp-rep " : "",
             dpgEmptyIfNull(representation), status);
    if (representation && status == ZEM_TK_E_NOT_FOUND) {
      dpgWarning(1,
                 "%s may have no simplified representation %s, which the recipe's formName or the "
                 "job asks for\n",
                 model->fileName.c_str(), representation);
    }
  }
  return false;
}

// Loads the job's model. Before, the host's working directory must have been set to the model's
// folder.
bool loadFromDirectory(dtarnFile* job) {
  const dtarnWorkspaceResult workspace = dtarnWorkspaceOpen(job);
  if (workspace != dtarnWorkspaceResult::kReady) {
    return workspace == dtarnWorkspaceResult::kExported;
  }
  if (!dtarnPackageSave(job)) return false;
  const dtarnDocumentResult document = dtarnDocumentImport(job);
  if (document != dtarnDocumentResult::kGoOn) { return document == dtarnDocumentResult::kDone; }
  return retrieve(job);
}

}  // namespace

bool dtarnFileTypeIsLoadable(int32_t fileType) {
  return fileType == ZEM_MDL_ASSEMBLY || fileType == ZEM_MDL_PART ||
         dtarnFileTypeIsDrawing(fileType) || dtarnFileTypeIsForeign(fileType);
}

bool dtarnFileTypeIsDrawing(int32_t fileType) {
  return fileType == ZEM_MDL_DRAWING || fileType == ZEM_MDL_LAYOUT || fileType == ZEM_MDL_DWGFORM ||
         fileType == ZEM_MDL_DIAGRAM;
}

bool dtarnLoadedModelRead(dtarnFile* job) {
  dtarnModel* model = job->model;
  int modelType = 0;
  if (ZemMdlTypeGet(model->model, &modelType) == 0) model->modelType = modelType;
  reportRetrievalErrors(model);
  if (dpgErrors.jobFailed || !dtarnLocaleCheck(job) || dpgErrors.jobFailed) return false;
  readFeatures(job);
  return true;
}

bool dtarnSessionSourceSave(dtarnFile* job) {
  if (!dtarnSourceSave(job) && dpgErrors.jobFailed) return false;
  if (dtarnWantsSourceOnly(job)) job->model->model = nullptr;
  return true;
}

int dtarnFileConvertLoad(dtarnFile* job) {
  dtarnModel* model = job->model;
  model->model = nullptr;
  dtarnState.simprepNamed = false;
  if (dvconInputTypeGet() == DVCON_CONTENT_NONE && !dtarnFileTypeIsLoadable(model->fileType)) {
    return dpgError(56112, 1, "%s is not a supported file type (.asm, .prt, .drw or .lay)\n",
                    model->fileName.c_str());
  }
  if (!enterDirectory(job)) return -1;
  const bool isLoaded = loadFromDirectory(job);
  dtarnDirectoryRestore();
  if (!isLoaded) return -1;
  if (!model->model) return 0;

  job->jobFlags |= DTARN_JOB_LOADED;
  dvconProgressComplete();
  if (!dtarnSessionSourceSave(job)) return -1;
  if (!model->model) return 0;
  model->path.owner = model->model;
  dtarnModelDisplay(job);
  dtarnModelRegenerate(job);
  dtarnLoadNotify(job);
  return 0;
}
