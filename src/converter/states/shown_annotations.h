// With the option "convAllStateAnnotsOnly", only those annotations are converted that a published
// combined state shows. But if one of these states doesn't say which annotations it shows, all
// annotations are converted.
#pragma once

struct dtarnFile;

// Finds out which annotations the author's saved views (combined states) show, and stores them in
// `job->referencedAnnotations`. All other annotations ("orphans") are left out of the output. Call
// this function before the job's model is converted.
void dtarnOrphanAnnotationsCollect(dtarnFile* job);
