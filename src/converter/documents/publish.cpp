/*
 * Has the host write the loaded model into the workspace as a document of another CAD system, and
 * checks it in. dtarnMixedCadPublish is the entry; requests for alternate content branch off there
 * to exportFormats and never reach the check-in. For the others, publish sets the host's options,
 * chooses a format from the requested type and the kind of model, lets the host write, and then
 * checks in. Each step reports its own error and returns false, which the entry turns into -1.
 */
#include "converter/documents/publish.h"

#include <string>

#include "converter/client/host.h"
#include "converter/client/host_handle.h"
#include "converter/documents/server.h"
#include "converter/entry/file.h"
#include "converter/entry/monitor.h"
#include "converter/entry/names.h"
#include "converter/entry/options.h"
#include "converter/entry/workspace.h"
#include "converter/products/formats.h"
#include "driver/dvcon/jobs/output_variants.h"
#include "driver/dvcon/progress.h"
#include "driver/dvcon/request.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/message.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"
#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/file.h"

namespace {

// Returns whether the job can go on, which is also the case if nothing had to be made.
bool exportFormats(dtarnFile* job) {
  const dvconOutputVariants* variants = dvconOutputVariantsGet();
  if (!variants) {
    dpgError(56328, 1, "No Options are given for Alternate Publishing\n");
    return false;
  }
  // In this mode no files are made, and the output type in the request stays as it is.
  if (dvconSingleLevelModeGet() == DVCON_LEVELS_VIEW_SINGLE) return true;
  const bool areMade = dtarnExportZemIntoAltFormats(job, *variants) == 0;
  // Reset whether or not the export succeeded, so that later steps no longer see a request for
  // alternate content.
  dvconOutputTypeSet(DVCON_CONTENT_NONE);
  return areMade;
}

// The format of the document into which the host converts the model.
struct Target {
  int format;
  // Without the dot, which publish adds.
  const char* extension;
};

// Returns false for a type that no document corresponds to. `target` is then left unset and must
// not be read.
bool chooseTarget(const dtarnModel* model, Target* target) {
  switch (dvconOutputTypeGet()) {
    // So frame.asm becomes frame.CATProduct, and a single part becomes a CATPart.
    case DVCON_CONTENT_FOREIGN:
      *target = dtarnModelIsAssembly(model) ? Target{ZEM_3D_CATPRODUCT, "CATProduct"}
                                            : Target{ZEM_3D_CATPART, "CATPart"};
      return true;
    case DVCON_CONTENT_FOREIGN_GRAPHICS:
      *target = {ZEM_3D_CGR, "cgr"};
      return true;
    default:
      return false;
  }
}

// Returns the path of a document in the workspace: "hdws://ALIAS/WORKSPACE/NAME".
std::string workspacePath(const std::string& name) {
  const std::string marker = ":hdws:";
  const std::string& aliased = dtarnAliasedWorkspaceGet();
  const size_t at = aliased.find(marker);
  const std::string workspace =
      at == std::string::npos ? "" : aliased.substr(at + marker.size()) + "/";
  return "hdws://" + dtarnServerAliasGet() + "/" + workspace + name;
}

using Representation =
    dtarnHostHandle<ZemOutputBrepRepresentation, ZemOutputBrepRepresentationFree>;

// If the document's format is CGR, which contains only graphics, makes the host write the faces of
// solids and quilts. This choice is stored in `made`. Returns false for other formats, or if the
// host doesn't support the choice.
bool chooseFaces(int format, Representation* made) {
  if (format != ZEM_3D_CGR) return false;
  // `made` holds the representation from here on, also if this function returns false later.
  int status = ZemOutputBrepRepresentationAlloc(&made->data);
  if (status != 0) {
    dpgWarning(1, "QXB: Failed in ZemOutputBrepRepresentationAlloc [err=%d]", status);
    return false;
  }
  status = ZemOutputBrepRepresentationFlagsSet(made->data, 0, 0, 0, 1);
  // Only a warning: whether the choice is used depends on the answer to the next question.
  if (status != 0) {
    dpgWarning(1, "QXB: Failed in ZemOutputBrepRepresentationFlagsSet [err=%d]", status);
  }
  // Starts at 0, so that the choice counts as unsupported if the host doesn't set the answer.
  int supported = 0;
  ZemOutputBrepRepresentationIsSupported(format, made->data, &supported);
  monitorRoute(supported ? "Using Brep Configuration  [0,0,1,1]\n"
                         : "QXB: BRep Configuration  is not supported.\n");
  return supported != 0;
}

// Returns how the host lays out an assembly in the document. Falls back to a flat one if the host
// doesn't support the wanted layout or can't answer.
int chooseConfiguration(const dtarnFile* job, int format) {
  // The recipe can force a flat layout, but only for CGR; the setting is ignored for other
  // formats.
  if (format == ZEM_3D_CGR &&
      drcpFileGetInteger(job->file->recipe->adapter, "convToFlatImportImage", 0)) {
    return ZEM_ASSEMBLY_FLAT;
  }
  int supported = 0;
  const int wanted = dtarnModelIsAssembly(job->model) ? ZEM_ASSEMBLY_MULTIPLE : ZEM_ASSEMBLY_FLAT;
  const int status = ZemOutputAssemblyConfigurationIsSupported(format, wanted, &supported);
  return status == 0 && supported ? wanted : ZEM_ASSEMBLY_FLAT;
}

// Makes the host write the model as a document at `path`. Returns the host's status.
int write(const dtarnFile* job, const Target& target, const std::string& path) {
  const std::u16string name = dtarnWide(path.c_str());
  // With the default profile, neither the layout nor the faces are chosen here.
  if (job->useDefExportProfile) {
    return ZemIntf3DFileWriteWithDefaultProfile(job->model->model, target.format, name.c_str());
  }
  const int configuration = chooseConfiguration(job, target.format);
  // Must outlive the call below, which gets a pointer to its content.
  Representation faces;
  const bool takesFaces = chooseFaces(target.format, &faces);
  // `faces` can hold a representation that the host doesn't support, so the result of chooseFaces
  // decides whether it is passed, not the pointer.
  return ZemIntf3DFileWrite(job->model->model, target.format, name.c_str(), configuration, nullptr,
                            takesFaces ? faces.data : nullptr, nullptr, nullptr);
}

// Cables are optional, so a failure there is only a warning. Without the second option the job
// fails.
bool setOptions(const dtarnFile* job) {
  if (drcpFileGetInteger(job->file->recipe->adapter, "convertMQXBCable", 1) != 0) {
    const int status = dtarnConfigoptSet("out3d_cables", "yes");
    if (status != 0) { dpgWarning(1, "Failed to set config option intf3d_out_cable [%d]", status); }
  }
  const int status = dtarnConfigoptSet("mqxb_export_v5_to_ws_enable", "yes");
  if (status == 0 && !dtarnDocumentTests(DTARN_TEST_OPTION_OR_TYPE)) return true;
  dtarnServerTell("Failed to set mqxb_export_v5_to_ws_enable config options [err = " +
                  std::to_string(status) + "]\n");
  return dtarnDocumentFail();
}

bool publish(dtarnFile* job) {
  if (!setOptions(job)) return false;
  Target target;
  if (!chooseTarget(job->model, &target)) {
    dtarnServerTell("QXB: Improper export type for MQXB Conversion [" +
                    std::to_string(dvconOutputTypeGet()) + "]\n");
    return dtarnDocumentFail();
  }
  // For example "frame" and "CATProduct" give "frame.CATProduct".
  const std::string name =
      std::string(dpgEmptyIfNull(job->file->outputName)) + "." + target.extension;
  // In this test nothing is written, and the job goes straight on to the check-in as if the host
  // had succeeded.
  const int status =
      dtarnDocumentTests(DTARN_TEST_TRANSLATION) ? 0 : write(job, target, workspacePath(name));
  // The document in the workspace is current, so there is nothing to check in.
  if (status == ZEM_TK_NO_CHANGE) {
    dtarnServerTell("CATIA Image is up to date\n");
    return true;
  }
  // The report is made only for this status, and it also returns the cause. If the host has at
  // least created a placeholder, that counts as success and is checked in. With any other cause
  // the status isn't 0 and leads to the failure below.
  if (status == ZEM_TK_CHECK_LAST_ERROR &&
      dtarnPublishingErrorReport(job) == ZEM_MQXB_DUMMY_CREATED) {
    monitorRoute("ZemIntf3DFileWrite failed but MQXB_E_DUMMY_ZRL_CREATED.\n");
  } else if (status != 0) {
    dtarnServerTell(
        "Failed to export Lumo Document in MQXB Conversion [err=" + std::to_string(status) + "]\n");
    return dtarnDocumentFail();
  }
  monitorRoute("Successfully Exported Lumo Document in MQXB Conversion.\n");
  if (!dtarnDocumentCheckIn("Failed to CheckIn workspace in MQXB Conversion With Conflict [%s]\n",
                            "Failed to CheckIn workspace in MQXB Conversion [err=%s] \n")) {
    return dtarnDocumentFail();
  }
  monitorRoute(std::string("Successfully Checked In ") + dtarnContentName(dvconOutputTypeGet()) +
               " CAD Document in MQXB Conversion [" + name + "].\n");
  return true;
}

}  // namespace

int dtarnMixedCadPublish(dtarnFile* job) {
  // Comes before the check of the model's kind, which therefore doesn't apply to alternate
  // content.
  if (dvconOutputTypeGet() == DVCON_CONTENT_ALTERNATE) return exportFormats(job) ? 0 : -1;
  const dtarnModel* model = job->model;
  // Only parts and assemblies have a matching document format.
  if (!dtarnModelIsPart(model) && !dtarnModelIsAssembly(model)) {
    dtarnDocumentFail("Improper input type for MQXB Conversion\n");
    return -1;
  }
  dvconStageReport(DVF_STAGE_LONG, ("Converting CAD Document with MQXB [" + model->fileName +
                                    " to " + dtarnContentName(dvconOutputTypeGet()) + "]")
                                       .c_str());
  if (dtarnDocumentTests(DTARN_TEST_CRASH)) {
    dpgFatal("HQN Regression: Crash while MQXB Conversion\n");
  }
  const bool isPublished = publish(job);
  // Ends the stage reported above after a failure, too. The earlier returns happen before that
  // stage begins.
  dvconProgressComplete();
  return isPublished ? 0 : -1;
}
