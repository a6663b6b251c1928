#include "converter/models/passes.h"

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
};

}  // namespace

bool dtarnRunPasses(dtarnFile* job, dtarnStage stage) {
  for (const auto& pass : passes) {
    if (pass.stage != stage) continue;
    if (pass.run(job) != 0 || job->model->record<Visits>().haveFailed) return false;
  }
  return true;
}

bool dtarnVisitFailed(dtarnModel* model, const char* function, int status) {
  if (status != ZEM_TK_GENERAL_ERROR) return false;
  model->record<Visits>().haveFailed = true;
  dpgError(DTARN_ERROR_VISIT, 2, "%s returned a general error\n", function);
  return true;
}
