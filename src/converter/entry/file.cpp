/*
 * Holds the state that outlives single jobs and the attribute names, and finds a job's workspace
 * through its structure file.
 */
#include "converter/entry/file.h"

#include "structure/dvf/file.h"
#include "structure/dvf/source.h"

dtarnProcess dtarnState;

// Must follow the order of dtarnAttribute; a name missing at the end compiles as a null pointer.
const char* const dtarnAttributeNames[DTARN_ATTR_COUNT] = {
    "TARN_MODEL",
    "Instance_Name",
    "TARN_DRAWING",
    "shapetype",
    "Parameter",
    "Feature_Id",
    "Feature_Name",
    "Layer",
    "Quilt",
    "Weld_Info",
    "Model_RevNum",
    "CableParameters",
    "AnnotationParameters",
    "MassPropertyParameters",
    "AltMassPropertyParameters",
    "ProcStep",
    "Cable",
    "Pipeline",
};

const char* dtarnFileWorkspaceGet(const dtarnFile* job) {
  // `job->file` must be set, but a null `rootSource` just gives null.
  return job->file->rootSource ? job->file->rootSource->workspace : nullptr;
}
