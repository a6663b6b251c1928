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

// Reads a "publish" job, which asks for a conversion, from an open job file. Stores its values for
// the run, so that the driver can convert the model. Returns 1 on success, or 0 after an error if
// the file is damaged.
int dvconJobFileInput(dvconXmlFile* jobFile);

// Reads an "option" element of a job file. Adds its name and its value to `options`, the name in
// lower case. Returns 0, or -1 without adding anything if one of the two is missing.
int dvconJobOptionRead(dvconXmlFile* jobFile,
                       std::vector<std::pair<std::string, std::string>>* options);

// ---- Inside the library

// Results of dvconjobDoJob for jobs that aren't conversions, such as a search for clashes.
enum : int {
  DVCON_JOB_DONE = 2,
  DVCON_JOB_REFUSED = 3,  // this program doesn't support such jobs
};
// Reads a job file. A conversion is only stored for the run (dvconJobValues), and the result is 1.
// Any other job is done at once, and the result is DVCON_JOB_DONE or DVCON_JOB_REFUSED. Returns 0
// if the file is damaged and -1 if it can't be opened. All failures are reported.
int dvconjobDoJob(const char* jobFile);

// Returns whether a job file is too large to read. Nobody writes such a job, but a small archive
// can contain one.
bool dvconJobFileIsTooLarge(const std::string& jobFile);

// Unpacks an archive with a job into the folder in which the archive lies. Returns the name of the
// job file, or "" if there is none.
std::string dvconJobExtractJobFile(const std::string& archive);

// dvconPasswordFileMask overwrites the passwords in a job file. dvconPasswordArchiveMask does that
// in all job files of an archive.
void dvconPasswordFileMask(const std::string& jobFile);
void dvconPasswordArchiveMask(const std::string& archive);
