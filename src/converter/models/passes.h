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

// Runs the passes of a stage over the current model. False when one failed; the rest is left out.
bool dtarnRunPasses(dtarnFile* job, dtarnStage stage);

// A visit of the host that ends in a general error (-1) fails the model, however deep within a pass:
// this reports it, and no pass follows. False for any other status.
bool dtarnVisitFailed(dtarnModel* model, const char* function, int status);

#define DTARN_PASS(stage, name) int name(dtarnFile* job);
#include "converter/models/passes.inc"
