// Inside the library: a request's texts as they are read, "" for those that are missing, and how a
// job file gives them.
#pragma once

#include <string>

struct dvconRequestTexts {
  std::string recipe, file, workspace, part, form, outputName, outputDirectory;
};

// The model that a job file asks for, or one in an archive; an empty request when the job is already
// done. False when there is none (reported).
// The run's recipe and output folder are the job's own until dvconJobValuesClear.
bool dvconJobRequestRead(const std::string& jobFile, bool isArchive, dvconRequestTexts* request);

// When a request is over, in this order, with the answer in between: whoever gets that may put new
// files into the folder.
void dvconJobFolderTidy();   // no password stays in the job file, and earlier files come back
void dvconJobValuesClear();  // forgets what the job file said

// ---- Output of a job that came in an archive

bool dvconJobIsArchive();

// Packs what the job has made. False when that fails (reported).
bool dvconJobOutputPack();
