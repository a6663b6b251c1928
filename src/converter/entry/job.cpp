#include "converter/entry/job.h"

#include <string>

#include "converter/client/host.h"
#include "converter/client/host_array.h"
#include "converter/documents/documents.h"
#include "converter/entry/component.h"
#include "converter/entry/error.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/entry/options.h"
#include "converter/entry/session.h"
#include "converter/entry/start.h"
#include "converter/entry/workspace.h"
#include "converter/products/outputs.h"
#include "driver/ddpl/file.h"
#include "driver/dvcon/command.h"
#include "driver/dvcon/request.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/guard.h"
#include "foundation/dpg/system.h"
#include "foundation/dpg/text.h"
#include "structure/dvf/file.h"
#include "structure/dvf/names/naming.h"
#include "structure/dvf/shapes/shape.h"

namespace {

enum Pass { PASS_NEXT, PASS_LEAVE, PASS_REENTER };

bool endsTheApplication() {
  if (dtarnState.terminateOnExit == -1) {
    dtarnState.terminateOnExit = dpgGetenv("KSTEL_TARN2KS_NOEXIT") ? 0 : 1;
  }
  return dtarnState.terminateOnExit == 1;
}

// Some hosts can't erase their models at once. Makes the host erase them by macros as soon as it is
// idle, and then restart the job loop. Returns false if the host refuses the macros.
bool eraseByMacros() {
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_SESSION,
             "dtarnFileConvertMain: ZemModelErase failed, using macros\n");
  if (!dtarnMacroEraseAndReenter()) return false;
  dtarnState.firstModel = nullptr;
  return true;
}

Pass convertNext() {
  if (dtarnState.closeStatus == -1) {
    dpgError(56290, 1, "Failed to erase all models from Tarn\n");
  }
  if (dpgErrors.pendingAction != DPG_ABORT_NONE) return PASS_LEAVE;

  monitorJob("dtarnFileConvertMain: Getting next command\n");
  const char *recipe, *file, *workspace, *part, *form, *outputName, *outputPath;
  if (dvconChildMultiFileCommandGet(&recipe, &file, &workspace, &part, &form, &outputName,
                                    &outputPath) != 1) {
    monitorJob("dtarnFileConvertMain: dvconChildMultiFileCommandGet return exit\n");
    return PASS_LEAVE;
  }

  int status = 0;
  dvfFile* structureFile = nullptr;
  if (ddplFileIs(file)) {
    status = ddplFileConvert(recipe, file, workspace, part, form, outputName, outputPath,
                             &structureFile);
    if (status == -1) monitorJob("dtarnFileConvertMain: ddplFileConvert returned error\n");
  } else {
    status = dtarnFileConvertStart(recipe, file, workspace, part, form, outputName, outputPath,
                                   &structureFile);
  }
  if (dvconChildMultiFileCommandComplete(status, structureFile, dtarnFileConvertComplete) != 0) {
    monitorJob("dtarnFileConvertMain: dvconChildMultiFileCommandComplete returned error\n");
    return PASS_LEAVE;
  }

  if (dpgErrors.pendingAction != DPG_ABORT_NONE) return PASS_LEAVE;
  if (dtarnState.closeStatus != -1 || !dtarnState.useTarnMacros || dtarnState.macroCount == 0) {
    return PASS_NEXT;
  }
  dtarnState.macroCount--;
  return eraseByMacros() ? PASS_REENTER : PASS_NEXT;
}

void monitorSessionModels() {
  if (!dpgMonitorIsOn(DPG_MONITOR_APPLICATION, DTARN_MONITOR_SESSION)) return;
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_SESSION,
             "dtarnFileConvertContinue: macros can be used another %d times\n",
             dtarnState.macroCount);
  int index = 0;
  for (const int type : {ZEM_MDL_ASSEMBLY, ZEM_MDL_PART, ZEM_MDL_DRAWING}) {
    dtarnHostArray<ZemMdl> models;
    const int status = ZemSessionMdlList(type, &models.data, &models.count);
    if (status == 0) {
      dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_SESSION,
                 "%d ZemSessionMdlList returned %d\n", index, models.count);
    } else if (status == ZEM_TK_E_NOT_FOUND) {
      dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_SESSION,
                 "%d ZemSessionMdlList returned NOT_FOUND\n", index);
    } else {
      dpgWarning(2, "%d ZemSessionMdlList failed\n", index);
    }
    index++;
  }
}

// A component that the host hadn't loaded with its assembly has a request of its own, in which its
// conversion has failed. Reports this, and returns whether the job goes on without the component,
// which the recipe decides. The structure file then shows it without a shape.
bool leaveOutComponent(const dtarnFile* job) {
  if (dvconCommandIsTopLevel() || dpgErrors.jobFailed) return false;
  const std::string reason = dpgErrorGetLastText();
  dpgError(DTARN_ERROR_COMPONENT, 1, "Component %s is missing: %s", job->model->fileName.c_str(),
           reason.c_str());
  dvfAssemblyDeleteShape(job->model->node);  // the shape may be incomplete
  return !dpgErrors.jobFailed;
}

}  // namespace

// Writes the number of jobs and of failed jobs into the host's trail file (its log). The program
// that started the host can read them only there.
void dtarnResultWrite() {
  const int32_t waiting = dvconCommandsWaitingGet();
  if (waiting > 0) {
    dpgError(DTARN_ERROR_CUT_SHORT, 1, "The run was cut short: %d jobs never ran\n", waiting);
  }
  const std::string comment = "tarn2ks finished, " +
                              std::to_string(dvconJobNumberGet() - 1 + waiting) + " jobs, " +
                              std::to_string(dvconFailureCountGet() + waiting) + " failed";
  ZemTrailfileCommentWrite(dtarnWide(comment.c_str()).c_str());
}

int dtarnFileConvertContinue(int, void*) {
  static bool entered = false;
  if (entered) {
    monitorSessionModels();
    dtarnState.closeStatus = dpgGuard(-1, [] { return dtarnModelCloseAll(true); });
  }
  entered = true;
  dtarnFileConvertMain();
  return 0;
}

void dtarnFileConvertMain() {
  Pass pass = PASS_NEXT;
  while (pass == PASS_NEXT) pass = dpgGuard(PASS_LEAVE, convertNext);
  if (pass == PASS_REENTER) return;
  dtarnResultWrite();
  if (endsTheApplication()) zem_term();
}

int dtarnFileConvertStart(const char* recipe, const char* file, const char* workspace,
                          const char* part, const char* form, const char* outputName,
                          const char* outputPath, dvfFile** structureFile) {
  dtarnFile* job = dpgGuard(static_cast<dtarnFile*>(nullptr), [&] {
    return dtarnFileConvertInit(recipe, file, workspace, part, form, outputName, outputPath);
  });
  if (!job) return 0;
  // Closes the models of the previous job. They stay open while a product-link description is being
  // carried out, a file that says how to change models, because these changes exist only in the
  // host's memory.
  if (!job->model->model && dtarnState.firstModel && !dtarnDplIsAtWork()) dtarnModelCloseAll(false);
  if (dvconLevelGet() == 1) dtarnState.subAssemblySimpreps = false;
  int status = 0;
  switch (dpgGuard(dtarnDocumentResult::kFailed, [job] { return dtarnDocumentConvert(job); })) {
    case dtarnDocumentResult::kGoOn:
      status = dtarnFileConvertComponent(job);
      break;
    case dtarnDocumentResult::kDone:
      dvfFileNamePlaceholder(job->file);
      status = 1;
      break;
    case dtarnDocumentResult::kFailed:
      break;
  }
  if (status == 0 && leaveOutComponent(job)) status = 1;
  if (status == 1) {
    *structureFile = job->file;
    job->file = nullptr;
  }
  dtarnFileFree(job);
  return status;
}

int dtarnFileConvertComplete() {
  dpgMonitor(DPG_MONITOR_APPLICATION, DTARN_MONITOR_SESSION, "dtarnFileConvertComplete - %d %d\n",
             endsTheApplication(), dtarnState.displayState);
  dtarnDplRelease();
  dtarnState.subAssemblySimpreps = dtarnState.hiddenLayersAreTold = false;
  dtarnState.lostPicturesAreTold = dtarnState.lostTransparencyIsTold = false;
  dtarnState.lostDatumsAreTold = dtarnState.lostConnectionsAreTold = false;
  dtarnState.facesArePainted = dtarnState.facesLackIds = false;
  if (dtarnState.modelWindow != 0) {
    dtarnModelWindowDelete(dtarnState.modelWindow);
    dtarnState.modelWindow = 0;
  }
  if (dtarnState.displayState == 1) {
    // The models that the user has opened stay open. 0 tells the job loop that this isn't a
    // failure, so it doesn't try to erase them.
    dtarnState.closeStatus = 0;
    int window = 0;
    if (dtarnState.lastDisplayedModel) ZemMdlDisplay(dtarnState.lastDisplayedModel);
    if (ZemWindowCurrentGet(&window) == 0) ZemWindowRepaint(window);
  } else {
    dtarnState.closeStatus = dtarnModelCloseAll(true);
  }
  dtarnWorkspaceClose();
  dtarnTexturePathRestore();
  dtarnState.copyrightNotice.clear();
  if (dtarnState.simprepData) ZemSimprepdataFree(&dtarnState.simprepData);
  dtarnState.simprepNamed = false;
  dtarnState.lastDisplayedModel = nullptr;
  dtarnState.displayState = dtarnState.jobFlags & DTARN_PROCESS_COMMAND_LINE ? 1 : 0;
  return 0;
}
