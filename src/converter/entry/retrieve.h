// Inside the entry: gets the job's model from the host.
#pragma once

struct dtarnFile;

// In place of the host's status: the message says more.
constexpr int DTARN_RETRIEVE_REPORTED = 1;

// 0 with the model in `job->model`, or the host's status. Without a representation the model comes as a
// whole; only in minimum-memory mode it comes without its components, when their assembly has nothing
// that needs them.
int dtarnModelRetrieve(dtarnFile* job, const char* representation);
