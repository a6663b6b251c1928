#include <cstdlib>
#include <string>

#include "converter/documents/documents.h"
#include "converter/documents/publish.h"
#include "converter/documents/server.h"
#include "converter/entry/file.h"
#include "converter/entry/load.h"
#include "converter/entry/monitor.h"
#include "converter/entry/options.h"
#include "driver/dvcon/request.h"
#include "driver/dvcon/settings.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/system.h"
#include "foundation/drcp/recipe.h"
#include "structure/dvf/file.h"

namespace {

// A request can name a document of another CAD system that is to be read or written. If the recipe
// prefers it, changes the type of this document in the request to one that contains only graphics.
void chooseGraphics(const dregNode* recipe) {
  if (drcpFileGetInteger(recipe, "convToCGR", 0) == 0) return;
  if (dvconInputTypeGet() == DVCON_CONTENT_FOREIGN) {
    dvconInputTypeSet(DVCON_CONTENT_FOREIGN_GRAPHICS);
    monitorRoute("QXB: Setting Input type as CGR\n");
  } else if (dvconOutputTypeGet() == DVCON_CONTENT_FOREIGN) {
    dvconOutputTypeSet(DVCON_CONTENT_FOREIGN_GRAPHICS);
    monitorRoute("QXB: Setting Output type as CGR\n");
  }
}

void prepare(dtarnFile* job, const dregNode* recipe) {
  dvconErrorFlagSet(false);
  if (drcpFileGetInteger(recipe, "enableMultiWorkerConfig", 1) != 0) {
    const int status = dtarnConfigoptSet("mqxb_multiple_workers", "yes");
    if (status != 0) {
      dpgWarning(1, "Failed to set config option mqxb_multiple_workers=yes, [err=%d]\n", status);
    }
  }
  if (const char* test = dpgGetenv("KSTEL_MQXB_AUTOMATED_TEST_FLAG")) {
    dvconAutomatedTestSet(atoi(test));
  }
  dtarnServerTell(std::string("Processing with MQXB, InputType[") +
                  dtarnContentName(dvconInputTypeGet()) + "], OutputType[" +
                  dtarnContentName(dvconOutputTypeGet()) + "]\n");
  job->jobFlags |= DTARN_JOB_DUMMY_DOCUMENT;
  if (dvconAutomatedTestGet() > 0) {
    monitorRoute("Using Automated Test Flags for MQXB Conversion [%d]\n", dvconAutomatedTestGet());
  }
  dtarnState.displayState = -1;
}

// Returns the result that makes the job go on and convert the model to viewable files. A request
// can also ask for documents of other CAD systems. If the model is loaded, removes that from the
// request, so that the components of the model become viewable files, too.
dtarnDocumentResult goOn(const dtarnFile* job) {
  if (job->model->model) {
    dvconInputTypeSet(DVCON_CONTENT_NONE);
    dvconOutputTypeSet(DVCON_CONTENT_NONE);
  }
  return dtarnDocumentResult::kGoOn;
}

}  // namespace

dtarnDocumentResult dtarnDocumentConvert(dtarnFile* job) {
  constexpr auto kFailed = dtarnDocumentResult::kFailed;
  const bool isWanted =
      dvconInputTypeGet() != DVCON_CONTENT_NONE || dvconOutputTypeGet() != DVCON_CONTENT_NONE;
  if (dvconRunModeGet() == DVF_RUN_INTERACTIVE || !isWanted) return dtarnDocumentResult::kGoOn;

  const dregNode* recipe = job->file->recipe->adapter;
  chooseGraphics(recipe);
  if (dvconOutputTypeGet() != DVCON_CONTENT_ALTERNATE) prepare(job, recipe);
  if (dvconInputTypeGet() == dvconOutputTypeGet()) {
    dpgError(56332, 1, "Failed to Convert in QXB, Both InputType & OutputType can not be same\n");
    return kFailed;
  }
  if (dtarnFileConvertLoad(job) != 0 || dpgErrors.jobFailed) return kFailed;
  if (dvconOutputTypeGet() == DVCON_CONTENT_HOST) return dtarnDocumentResult::kDone;
  if (dvconOutputTypeGet() == DVCON_CONTENT_NONE) return goOn(job);
  if (!job->model->model) return dvconDummyZrlGet() ? dtarnDocumentResult::kDone : kFailed;
  if (!dvconDummyZrlGet() && dtarnMixedCadPublish(job) != 0) return kFailed;
  return goOn(job);
}
