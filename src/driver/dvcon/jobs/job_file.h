// Job files: XML that describes one job, either alone or in a zip archive with the files that
// belong to it. docs/worker.md describes the format.
#pragma once

#include <string>
#include <utility>
#include <vector>

class dvconXmlFile;

// dvconJobFileKindGet returns whether the current request came from a job file. dvconJobFileGet
// returns the name of that file, or null.
bool dvconJobFileKindGet();
const char* dvconJobFileGet();

// Reads the rest of a "publish" job into the run's state, so that the driver can convert its model.
// Returns 1 on success, or 0 after an error if the job file is damaged.
int dvconJobFileInput(dvconXmlFile* jobFile);

// Reads the attributes of an "option" element up to its end, and adds its name and value in lower
// case to `options`. Returns 0, or -1 without adding anything if the name or the value is missing.
int dvconJobOptionRead(dvconXmlFile* jobFile,
                       std::vector<std::pair<std::string, std::string>>* options);

// ---- Inside the library

// Results for jobs that aren't conversions (runs.h).
enum : int {
  DVCON_JOB_DONE = 2,
  DVCON_JOB_REFUSED = 3,  // this program doesn't support such jobs
};
// Reads a job file into the run's state (dvconJobValues). Returns 1 on success or one of the
// results above. Returns 0 if the file is damaged and -1 if it can't be opened. All failures are
// reported.
int dvconjobDoJob(const char* jobFile);

// Returns whether a job file is too large to read. Nobody writes such a job, but a small archive
// can contain one.
bool dvconJobFileIsTooLarge(const std::string& jobFile);

// Unpacks a job into the folder of its archive. Returns the name of the job file, or "" if there is
// none.
std::string dvconJobExtractJobFile(const std::string& archive);

// These functions overwrite the passwords in a job file, or in the job files of an archive.
void dvconPasswordFileMask(const std::string& jobFile);
void dvconPasswordArchiveMask(const std::string& archive);
