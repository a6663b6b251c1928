/*
 * Stops a job that asks for content the converter can't produce. The check goes through two tables
 * and then a few single settings, and passes each through one lambda, which reports a hit and
 * clears the result. It goes on after a hit, so a single run names all the obstacles.
 */
#include "converter/entry/pending.h"

#include "converter/entry/error.h"
#include "converter/entry/file.h"
#include "foundation/dpg/error.h"
#include "foundation/drcp/recipe.h"
#include "structure/dvf/file.h"
#include "structure/dvf/source.h"

namespace {

// Switches of the structure file that ask for content of their own.
const struct {
  uint32_t flag;
  const char* key;
  const char* content;
} pendingOutputs[] = {
    {DVF_OUTPUT_SOURCE, "outputSource", "Source files"},
};

// Attributes that the converter has to collect from the model.
const struct {
  dtarnAttribute attribute;
  const char* content;
} pendingAttributes[] = {
    {DTARN_ATTR_PROCESS_STEP, "Process steps"},
    {DTARN_ATTR_CABLE, "Cables"},
    {DTARN_ATTR_PIPELINE, "Pipelines"},
};

}  // namespace

int dtarnPendingReport(const char* content, const char* reason) {
  // Marks the job itself as failed, so the failure holds even where the returned -1 is ignored, as
  // in the lambda below.
  dpgErrors.jobFailed = true;
  return dpgError(DTARN_ERROR_PENDING, 1, "%s can't be converted yet (%s)\n", content, reason);
}

bool dtarnPendingCheckRecipe(const dtarnFile* job) {
  const dvfFile* file = job->file;
  bool possible = true;
  const auto report = [&possible](bool wanted, const char* content, const char* reason) {
    if (!wanted) return;
    dtarnPendingReport(content, reason);
    possible = false;
  };
  for (const auto& output : pendingOutputs) {
    report(file->outputFlags & output.flag, output.content, output.key);
  }
  for (const auto& pending : pendingAttributes) {
    // The job translates the attribute to an index, which then selects the flag in the structure
    // file.
    report(file->attributeFlags[job->attributes[pending.attribute]] != 0, pending.content,
           dtarnAttributeNames[pending.attribute]);
  }
  // Cables can be named twice, once for their attribute and once for this setting.
  report(job->convCables != 0, "Cables", "convCables");
  report(job->regenerateModel != 0, "Regenerated models", "regenerateModel");
  const dregNode* recipe = file->recipe ? file->recipe->adapter : nullptr;
  report(drcpFileGetInteger(recipe, "convPipelines", 0) != 0, "Pipelines", "convPipelines");
  report(drcpFileGetInteger(recipe, "notifyLoad", 0) != 0, "Load notifications", "notifyLoad");

  const dvfSource* source = file->rootSource;
  // A null or empty workspace name counts as none.
  report(source && source->workspace && source->workspace[0], "Data-management workspaces",
         "the request names one");
  return possible;
}
