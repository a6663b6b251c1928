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

// Runs the passes (steps of the conversion) that belong to a stage over the current model. Returns
// false as soon as one of them fails, and leaves out those that follow.
bool dtarnRunPasses(dtarnFile* job, dtarnStage stage);

// Must be called with the `status` of a host function that visits all `items` of a model, such as
// "notes". Returns true if it is a general error (-1). The caller then reports the error, and the
// conversion of the model fails. Returns false for any other status. If that one is a failure, too,
// prints a warning that the items are missing, but only once for each model.
bool dtarnVisitIsBroken(dtarnModel* model, const char* items, int status);

// Must be called with the `status` of a host function that visits all items of a model. If it is a
// general error (-1), reports it with the name of the `function` and returns true. The whole model
// then counts as failed, so no further step of its conversion runs. Returns false for any other
// status. If that one is a failure, too, prints a warning that the `items`, such as "notes", are
// missing. Without `items`, the caller must report such a failure.
bool dtarnVisitFailed(dtarnModel* model, const char* function, int status,
                      const char* items = nullptr);

#define DTARN_PASS(stage, name) int name(dtarnFile* job);
#include "converter/models/passes.inc"
