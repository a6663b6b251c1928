// With "convAllStateAnnotsOnly" annotations are converted only when a published combined state shows
// them; without such states all are.
#pragma once

struct dtarnFile;

// Before the job's model is converted: `job->referencedAnnotations` gets those that are shown.
// The rest are orphans, which are left out.
void dtarnOrphanAnnotationsCollect(dtarnFile* job);
