// Job files: XML that describes one job, alone or in a zip with what goes with it. docs/worker.md
// tells what they look like.
#pragma once

#include <string>
#include <utility>
#include <vector>

class dvconXmlFile;

// Whether the request at work came from a job file, and which; null without one.
bool dvconJobFileKindGet();
const char* dvconJobFileGet();

// Reads the rest of a "publish" job into the run, for the driver to convert its model. 1, or 0 when the
// job file is damaged (reported).
int dvconJobFileInput(dvconXmlFile* jobFile);

// Reads the attributes of an "option" element up to its end, and adds name and value in lower case. 0,
// or -1 when one of them is missing: then nothing is added.
int dvconJobOptionRead(dvconXmlFile* jobFile,
                       std::vector<std::pair<std::string, std::string>>* options);

// ---- Inside the library

// Of jobs of other kinds than conversions (runs.h).
enum : int {
  DVCON_JOB_DONE = 2,
  DVCON_JOB_REFUSED = 3,  // this program doesn't do them
};
// Reads what a job file says into the run (dvconJobValues). 1, one of the above, 0 for a damaged file,
// -1 when there is none. All failures are reported.
int dvconjobDoJob(const char* jobFile);

// Nobody writes such a job, but a small archive can hold one.
bool dvconJobFileIsTooLarge(const std::string& jobFile);

// Unpacks a job into the folder of the archive; "" when there is no job file in it.
std::string dvconJobExtractJobFile(const std::string& archive);

// Overwrites the passwords that a job file holds, or those in an archive.
void dvconPasswordFileMask(const std::string& jobFile);
void dvconPasswordArchiveMask(const std::string& archive);
