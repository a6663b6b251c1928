// The model's own files, as a part of what a job delivers: the host writes them into the folder that
// the structure file names (structure/dvf/names/naming.h), and the driver packs them.
#pragma once

#include "host/interface/zem.h"

struct dtarnFile;

// The job asks for nothing else: its model needs no conversion.
bool dtarnWantsSourceOnly(const dtarnFile* job);

// For a package export: the host saves the models of its list from the open workspace, before the
// job loads its own. True also for other jobs; false after a report.
bool dtarnPackageSave(dtarnFile* job);

// Saves the loaded model with what it refers to. True also when the job doesn't ask for it; false
// after a report.
bool dtarnSourceSave(dtarnFile* job);

// Lets the host save a model with what it refers to. 0, or -1 after a report.
int dtarnModelSave(ZemMdl model, const char* folder);

// Takes them from the open workspace, where `url` names the model. False after a report.
bool dtarnSourceExport(dtarnFile* job, const char16_t* url);
