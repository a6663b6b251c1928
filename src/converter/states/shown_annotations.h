// With the option "convAllStateAnnotsOnly", only annotations that a published combined state shows
// are converted. If one of these states doesn't control annotations, all annotations are converted.
#pragma once

struct dtarnFile;

// Called before the job's model is converted. Fills `job->referencedAnnotations` with the
// annotations that are shown. All others ("orphans") are left out.
void dtarnOrphanAnnotationsCollect(dtarnFile* job);
