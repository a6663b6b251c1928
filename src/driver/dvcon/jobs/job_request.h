// Inside the library: a request's texts as they are read, "" for those that are missing, and how a
// job file gives them.
#pragma once

#include <string>

struct dvconRequestTexts {
  std::string recipe, file, workspace, part, form, outputName, outputDirectory;
};

// The model that a job file asks for, or one in an archive. False when there is none (reported).
// The run's recipe and output folder are the job's own until dvconJobValuesClear.
bool dvconJobRequestRead(const std::string& jobFile, bool isArchive, dvconRequestTexts* request);

// After every request: cleans the passwords out of its job file and forgets what that said.
void dvconJobValuesClear();

// ---- Output of a job that came in an archive

bool dvconJobIsArchive();

// Before files come into the output folder: what is there now will stay.
void dvconJobOutputWatch(const std::string& folder);

// Packs the folder, when the job succeeded, and removes what has come. False when that fails
// (reported).
bool dvconJobOutputPack(const std::string& folder, bool succeeded);
