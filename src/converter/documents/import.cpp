/*
 * Turns a document in the workspace into a model, or has the host make an empty document, and
 * checks in the result. dtarnDocumentImport chooses between the two while the job loads its model.
 * Both ways take the document's name from the job's source, ask the server for its URL, call the
 * host and check in, in this order. Placeholders also depend on a job flag that
 * dtarnDocumentConvert sets before it loads the model. Errors are reported where they occur, and
 * the callers only pass on the failure.
 */
#include <string>

#include "converter/client/host.h"
#include "converter/client/host_handle.h"
#include "converter/documents/documents.h"
#include "converter/documents/server.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/entry/options.h"
#include "converter/entry/workspace.h"
#include "driver/dvcon/progress.h"
#include "driver/dvcon/request.h"
#include "foundation/dpg/directory.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/text.h"
#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/file.h"
#include "structure/dvf/source.h"

namespace {

// Prefers the source's part name to its path, and drops the folders.
std::string documentName(const dtarnFile* job) {
  const dvfSource* source = job->file->rootSource;
  const char* name = source->part ? source->part : source->path;
  return dpgFileNameSkipPath(dpgEmptyIfNull(name));
}

// Returns the host's number for the kind of a document. Only the extension of its name counts,
// because a document can be called "gear_model.CATPart".
ZemImportKind importKind(const std::string& name) {
  // The type in the request outranks the extension: if graphics are requested, even "gear.CATPart"
  // counts as CGR.
  if (dvconInputTypeGet() == DVCON_CONTENT_FOREIGN_GRAPHICS) return ZEM_IMPORT_CGR;
  // For "gear_model.CATPart" this gives "catpart". If the name has no dot, rfind returns npos, and
  // adding 1 wraps around to 0, so the whole name is taken as the extension.
  const std::string extension = dpgLowered(name.substr(name.rfind('.') + 1));
  if (extension == "catproduct") return ZEM_IMPORT_CATPRODUCT;
  // An unknown extension counts as a part.
  return extension == "model" ? ZEM_IMPORT_MODEL : ZEM_IMPORT_CATPART;
}

// For input types beyond the last one that can be imported. Callers return its result directly.
bool refuseInput() {
  return dtarnDocumentFail("Improper input type for MQXB conversion[" +
                           std::to_string(dvconInputTypeGet()) + "] \n");
}

// Asks the server for the URL of the document `name` and stores it in `url`. If this returns true,
// url->data isn't null, so callers use it without a check.
bool findDocument(const std::string& name, dtarnOwnedText* url) {
  const std::string& alias = dtarnServerAliasGet();
  const int status = ZemServerModelNameToAliasedURL(dtarnWide(alias.c_str()).c_str(),
                                                    dtarnWide(name.c_str()).c_str(), &url->data);
  // A status of 0 without a text counts as a failure, too.
  if (status == 0 && url->data) return true;
  dpgError(56331, 1, "Call to ZemServerModelNameToAliasedURL for [%s , %s] failed [%d]\n",
           alias.c_str(), name.c_str(), status);
  return false;
}

// ---- Documents without content

// A function in this file returns this number in place of the host's status if it has already
// reported the error.
constexpr int kReported = 1;

// Makes a placeholder for the document that the request wants as output. `dummy` receives its path
// and must have room for ZEM_PATH_SIZE characters. Returns the host's status or kReported.
int exportDummy(const dtarnFile* job, const char16_t* url, char16_t* dummy) {
  const int32_t type = dvconOutputTypeGet();
  // The comparisons rely on the numeric order of the content types: only those above HOST and up
  // to FOREIGN_GRAPHICS get past this check and the next.
  if (type <= DVCON_CONTENT_HOST) {
    dtarnDocumentFail(
        "Failed to generate Dummy ZRL nither importType or exportType set in JOB file\n");
    return kReported;
  }
  if (type > DVCON_CONTENT_FOREIGN_GRAPHICS) {
    dtarnDocumentFail("Improper export type for MQXB Conversion [" + std::to_string(type) + "]");
    return kReported;
  }
  const int status = dtarnConfigoptSet("mqxb_export_v5_to_ws_enable", "yes");
  if (status != 0) {
    dtarnDocumentFail("Failed to set config option mqxb_export_v5_to_ws_enable=yes [err = " +
                      std::to_string(status) + "]\n");
    return kReported;
  }
  // Graphics are checked first, so an assembly becomes a CATProduct only if the request doesn't
  // ask for graphics.
  const int format = type == DVCON_CONTENT_FOREIGN_GRAPHICS ? ZEM_3D_CGR
                     : dtarnModelIsAssembly(job->model)     ? ZEM_3D_CATPRODUCT
                                                            : ZEM_3D_CATPART;
  return ZemIntf3DExportToDummy(url, format, dummy);
}

// The input type decides the direction. If the input is a foreign document, the placeholder stands
// for the model to be imported from it; otherwise it stands for the document to be exported.
bool makeDummy(dtarnFile* job) {
  const std::string name = documentName(job);
  dvconStageReport(DVF_STAGE_LONG, ("Generating Dummy ZRL for " + name).c_str());
  dtarnOwnedText url;
  if (!findDocument(name, &url)) return false;
  char16_t dummy[ZEM_PATH_SIZE] = {};
  int status = 0;
  if (dvconInputTypeGet() > DVCON_CONTENT_FOREIGN_GRAPHICS) return refuseInput();
  if (dvconInputTypeGet() >= DVCON_CONTENT_FOREIGN) {
    status = ZemIntfimportToDummy(url.data, importKind(name), dummy);
  } else {
    status = exportDummy(job, url.data, dummy);
  }
  // Must come before the other checks of the status, which would report the same error a second
  // time.
  if (status == kReported) return false;
  // In this test the host has done its work, but the result is treated as a failure, so the
  // message can show the status 0.
  const bool isTest = dtarnDocumentTests(DTARN_TEST_DUMMY);
  // An unchanged placeholder counts as success and needs no check-in.
  if (status == ZEM_TK_NO_CHANGE && !isTest) {
    dtarnServerTell("Dummy ZRL is up to date\n");
    return true;
  }
  if (status != 0 || isTest) {
    if (status == ZEM_TK_CHECK_LAST_ERROR) dtarnPublishingErrorReport(job);
    return dtarnDocumentFail("Failed to generate Dummy ZRL [" + name + "], [" +
                             std::to_string(status) + "]\n");
  }
  monitorRoute("Successfully Generated Dummy [" + dtarnNarrow(dummy) + "] for [" + name + "]\n");
  if (!dtarnDocumentCheckIn("Failed to Check In Dummy ZRL With Conflict [%s]\n",
                            "Failed to Check In Dummy ZRL With Conflict [err=%s]\n")) {
    return dtarnDocumentFail("Failed to Check In Dummy ZRL\n");
  }
  monitorRoute("Successfully checked in Dummy ZRL.\n");
  return true;
}

// ---- Import

std::u16string importProfile() {
  // The handle releases the root directory's text when the function returns, by which time the
  // path has been copied into a string. Without a root directory the result is an empty text.
  const dpgOwned<char> root(dpgRootDirectoryGet());
  return root ? dtarnWide((std::string(root.get()) + "/etc/tarntools/vnq_profile.dip").c_str())
              : u"";
}

// Makes the host import the model from the document at `url`. Returns the host's status, or
// kReported if the error has been reported. A status of 0 without a model also means failure.
int importModel(dtarnFile* job, const std::string& name, const char16_t* url) {
  dtarnModel* model = job->model;
  const int kind = importKind(name);
  int type = 0;
  // Has to come before the import, which needs the type found here.
  int status = ZemIntfimportSourceTypeGet(url, kind, &type);
  if (status != 0 || dtarnDocumentTests(DTARN_TEST_OPTION_OR_TYPE)) {
    dtarnServerTell(
        "ZemIntfimportSourceTypeGet Failed to get import source info in MQXB Conversion[" +
        std::to_string(status) + "],[" + std::to_string(kind) + " , " +
        std::to_string(model->fileType) + "] \n");
    dtarnDocumentFail();
    return kReported;
  }
  // Stored only after success, so the error message above shows the file type from before.
  model->fileType = type;
  // Stands in for a failed import. The caller treats it like a status from the host.
  if (dtarnDocumentTests(DTARN_TEST_TRANSLATION)) return ZEM_TK_GENERAL_ERROR;
  return ZemIntfimportModelWithOptionsMdlnameCreate(url, importProfile().c_str(), kind, type, 0,
                                                    nullptr, nullptr, nullptr, &model->model);
}

// Leaves the imported model in the job, where the rest of the conversion finds it.
bool import(dtarnFile* job) {
  dtarnModel* model = job->model;
  const std::string name = documentName(job);
  if (dvconInputTypeGet() > DVCON_CONTENT_FOREIGN_GRAPHICS) return refuseInput();
  dtarnOwnedText url;
  if (!findDocument(name, &url)) return false;
  dvconStageReport(DVF_STAGE_LONG, ("Converting CAD Document with MQXB [" + name + " to " +
                                    dtarnContentName(dvconOutputTypeGet()) + "]")
                                       .c_str());
  if (dtarnDocumentTests(DTARN_TEST_CRASH)) {
    dpgFatal("HQN Regression: Crash while MQXB Conversion\n");
  }
  const int status = importModel(job, name, url.data);
  if (status == kReported) return false;
  if (status == ZEM_TK_NO_CHANGE) {
    dtarnServerTell("Lumo Image is up to date\n");
    // dtarnDocumentConvert takes a model that isn't null as loaded, so the pointer is cleared here
    // and after a failure.
    model->model = nullptr;
    return true;
  }
  if (status != 0 || !model->model) {
    model->model = nullptr;
    dtarnServerTell("Failed to import [" + name + "] in MQXB Conversion [], [" +
                    std::to_string(status) + "]\n");
    if (status == ZEM_TK_CHECK_LAST_ERROR) dtarnPublishingErrorReport(job);
    return dtarnDocumentFail();
  }
  // Only the first model imported is remembered; later ones leave this as it is.
  if (!dtarnState.firstModel) dtarnState.firstModel = model->model;
  int modelType = 0;
  // If the host can't tell the type, the model keeps the one it had.
  if (ZemMdlTypeGet(model->model, &modelType) == 0) model->modelType = modelType;
  monitorRoute("Successfully imported " + name + "\n");
  dtarnServerTell("Uploading Lumo CAD document [" + model->modelName + "]\n");
  if (!dtarnDocumentCheckIn(
          "Failed to Check In Lumo Documents in MQXB conversion With Conflict [%s]\n",
          "Failed to Check In Lumo CAD Document in MQXB conversion[err=%s] \n")) {
    return dtarnDocumentFail();
  }
  monitorRoute("Successfully checked in Lumo Document[" + model->modelName + "] to [" +
               dtarnAliasedWorkspaceGet() + "]\n");
  return true;
}

}  // namespace

dtarnDocumentResult dtarnDocumentImport(dtarnFile* job) {
  if ((job->jobFlags & DTARN_JOB_DUMMY_DOCUMENT) && dvconDummyZrlGet()) {
    const bool isMade = makeDummy(job);
    // Ends the stage that makeDummy has begun, also if it failed.
    dvconProgressComplete();
    if (!isMade) return dtarnDocumentResult::kFailed;
    // With host content as input, the job still has to load its model, so it goes on below and
    // ends with kGoOn. With any other type, such as NONE for a plain placeholder of wedge.prt, the
    // placeholder is all that was wanted.
    if (dvconInputTypeGet() != DVCON_CONTENT_HOST) return dtarnDocumentResult::kDone;
  }
  // Types below FOREIGN aren't documents of other systems, so the job loads the model in the usual
  // way.
  if (dvconInputTypeGet() < DVCON_CONTENT_FOREIGN) return dtarnDocumentResult::kGoOn;
  const bool isImported = import(job);
  dvconProgressComplete();
  return isImported ? dtarnDocumentResult::kDone : dtarnDocumentResult::kFailed;
}

bool dtarnDocumentWasLost(const dtarnFile* job, int status) {
  // The flag alone isn't enough, because requests for placeholders have it as well.
  const bool isDocument = (job->jobFlags & DTARN_JOB_DUMMY_DOCUMENT) && !dvconDummyZrlGet();
  // The test flag forces the report even if the status is 0.
  if (!dtarnDocumentTests(DTARN_TEST_LOAD) && (status == 0 || !isDocument)) return false;
  dtarnServerTell("Failure to retrieve " + job->model->fileName + " [" + std::to_string(status) +
                  "]\n");
  dtarnDocumentFail();
  return true;
}
