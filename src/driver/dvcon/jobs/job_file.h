// Job files: XML that describes one job, alone or in a zip with what goes with it. docs/worker.md
// tells what they look like.
#pragma once

#include <string>

// Whether the request at work came from a job file, and which; null without one.
bool dvconJobFileKindGet();
const char* dvconJobFileGet();

// ---- Inside the library

// Reads what a job file says into the run (dvconJobValues). 1, or DVCON_JOB_DONE when it was one of
// another kind, which this program has done (runs.h), or DVCON_JOB_REFUSED when others do those; 0 for
// a damaged file, -1 when there is none. All failures are reported.
enum : int { DVCON_JOB_DONE = 2, DVCON_JOB_REFUSED = 3 };
int dvconjobDoJob(const char* jobFile);

// Unpacks a job into the folder of the archive; "" when there is no job file in it.
std::string dvconJobExtractJobFile(const std::string& archive);

// Overwrites the passwords that a job file holds, or those in an archive.
void dvconPasswordFileMask(const std::string& jobFile);
void dvconPasswordArchiveMask(const std::string& archive);
