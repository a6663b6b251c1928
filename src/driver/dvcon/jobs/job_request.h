// Inside the library: reads job files and makes requests of them. Texts that are missing in a
// request are "".
#pragma once

#include <string>

struct dvconRequestTexts {
  std::string recipe, file, workspace, part, form, outputName, outputDirectory;
};

// Reads from a job file, or from an archive with one, which model is to be converted. If the job
// isn't a conversion, it is done at once and `request` stays empty. Returns false after an error if
// there is no model. The run then uses the recipe (the conversion's settings) and the output folder
// of the job, until dvconJobValuesClear is called.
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
