// The model's own files, as a part of what a job delivers: the host writes them into the folder that
// the structure file names (structure/dvf/names/naming.h), and the driver packs them.
#pragma once

struct dtarnFile;

// The job asks for nothing else: its model needs no conversion.
bool dtarnWantsSourceOnly(const dtarnFile* job);

// For a package export: the host saves the models of its list from the open workspace, before the
// job loads its own. 0 also for other jobs; -1 after a report.
int dtarnPackageSave(dtarnFile* job);

// Saves the loaded model with what it refers to. 0 also when the job doesn't ask for it; -1 after a
// report.
int dtarnSourceSave(dtarnFile* job);

// Takes them from the open workspace, where `url` names the model. 0 or -1 (reported).
int dtarnSourceExport(dtarnFile* job, const char16_t* url);
