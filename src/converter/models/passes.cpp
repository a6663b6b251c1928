#include "converter/models/passes.h"

namespace {

constexpr struct {
  dtarnStage stage;
  int (*run)(dtarnFile* job);
} passes[] = {
#define DTARN_PASS(stage, name) {DTARN_STAGE_##stage, name},
#include "converter/models/passes.inc"
};

}  // namespace

bool dtarnRunPasses(dtarnFile* job, dtarnStage stage) {
  for (const auto& pass : passes) {
    if (pass.stage == stage && pass.run(job) != 0) return false;
  }
  return true;
}
