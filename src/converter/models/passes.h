// The passes of the conversion. passes.inc lists them and tells how to add one.
#pragma once

struct dtarnFile;
struct dtarnModel;

enum dtarnStage : int {
  DTARN_STAGE_NODE,
  DTARN_STAGE_CONTENT,
  DTARN_STAGE_PART,
  DTARN_STAGE_STATES,
};

// Runs the passes of a stage over the current model. Returns false if a pass fails; the following
// passes are skipped then.
bool dtarnRunPasses(dtarnFile* job, dtarnStage stage);

// Reports a visit of the host that has ended with a general error (-1), and returns true. The whole
// model then counts as failed, so no further pass runs. Returns false for any other status.
bool dtarnVisitFailed(dtarnModel* model, const char* function, int status);

#define DTARN_PASS(stage, name) int name(dtarnFile* job);
#include "converter/models/passes.inc"
