#include "converter/models/passes.h"

#include <set>
#include <string>

#include "converter/client/host.h"
#include "converter/entry/error.h"
#include "converter/entry/file.h"
#include "foundation/dpg/error.h"

namespace {

constexpr struct {
  dtarnStage stage;
  int (*run)(dtarnFile* job);
} passes[] = {
#define DTARN_PASS(stage, name) {DTARN_STAGE_##stage, name},
#include "converter/models/passes.inc"
};

struct Visits {
  bool haveFailed = false;
  std::set<std::string> missing;  // the items that a warning has named
};

// Returns whether a visit has left out items. It hasn't if the model has none, or can't have any
// because it is of another type, or if the plug-in has found what it was looking for.
bool hasLostItems(int status) {
  return status != ZEM_TK_NO_ERROR && status != ZEM_TK_E_NOT_FOUND && status != ZEM_TK_E_FOUND &&
         status != ZEM_TK_INVALID_TYPE;
}

}  // namespace

bool dtarnRunPasses(dtarnFile* job, dtarnStage stage) {
  for (const auto& pass : passes) {
    if (pass.stage != stage) continue;
    if (pass.run(job) != 0 || job->model->record<Visits>().haveFailed) return false;
  }
  return true;
}

bool dtarnVisitIsBroken(dtarnModel* model, const char* items, int status) {
  if (status == ZEM_TK_GENERAL_ERROR) return true;
  if (items && hasLostItems(status) && model->record<Visits>().missing.insert(items).second) {
    dpgWarning(1, "The %s of %s are missing (err = %d)\n", items, model->fileName.c_str(), status);
  }
  return false;
}

bool dtarnVisitFailed(dtarnModel* model, const char* function, int status, const char* items) {
  if (!dtarnVisitIsBroken(model, items, status)) return false;
  model->record<Visits>().haveFailed = true;
  dpgError(DTARN_ERROR_VISIT, 2, "%s returned a general error\n", function);
  return true;
}
