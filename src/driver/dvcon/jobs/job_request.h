// Inside the library: turns job files into requests. Texts of a request that are missing are "".
#pragma once

#include <string>

struct dvconRequestTexts {
  std::string recipe, file, workspace, part, form, outputName, outputDirectory;
};

// Reads the model that a job file, alone or in an archive, asks to convert. `request` is empty if
// the job is already done. Returns false after an error if there is no model. The run then uses the
// recipe and the output folder of the job until dvconJobValuesClear.
bool dvconJobRequestRead(const std::string& jobFile, bool isArchive, dvconRequestTexts* request);

// At the end of a request call dvconJobFolderTidy, send the answer, and then call
// dvconJobValuesClear. The order matters, because the receiver of the answer may put new files into
// the folder.
void dvconJobFolderTidy();   // overwrites passwords and restores earlier files
void dvconJobValuesClear();  // forgets the content of the job file

// ---- Output of a job that came in an archive

bool dvconJobIsArchive();

// Packs the outputs of the job into an archive. Returns false after an error.
bool dvconJobOutputPack();
