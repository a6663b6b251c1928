// With "convAllStateAnnotsOnly" annotations are converted only when a published combined state shows
// them; without such states all are.
#pragma once

struct dtarnFile;

// Before the job's model is converted: fills `job->referencedAnnotations`.
void dtarnShownAnnotationsCollect(dtarnFile* job);
