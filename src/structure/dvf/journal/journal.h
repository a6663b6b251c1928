// The journal of a job keeps results whole: all files of a job have hidden names first, and get
// their final names together.
//
// A writer opens its file under the name that dvfFileStartOutput returns. Nobody sees anything of
// the job until dvfFileMoveOutputs has found all of its files complete. Then the earlier structure
// file is removed, the shapes are moved into place, and last the new structure file. A job that
// fails leaves the earlier result unchanged.
//
//   OUT/.unfinished_1               list of the moves to make; locked while the job runs
//   OUT/.unfinished_1_1, _1_2 ...   the job's files
//   OUT/.unfinished_names           names of shapes that running jobs have taken
//
// When a job starts, it looks for such lists in its output folder. If the job that wrote a list has
// ended, the new job makes the moves if the list is complete, and else removes the files.
//
// The other files here are inside the library:
//
//   job.h              what the journal knows of one job
//   start.cpp          starts files; job_folder.h has those of one output folder
//   move.cpp           moves them into place, as move_plan.h decides
//   move_list.h        the list on disk, and how its moves are made
//   recovery.h         what killed jobs have left
//   signals.h          what a signal that ends the process finds
//   earlier_result.h   which files belong to an earlier result; shape_list.h if that has no
//                      structure file to tell it
//   claims.h           names that are taken; taken_names.h for jobs that run at the same time
//   user_reach.h       files as far as a user may change them
#pragma once

#include <cstdint>
#include <string>
#include <vector>

struct dvfFile;

// Files are moved into place in this order.
enum dvfOutputKind : int32_t {
  DVF_OUTPUT_FILE_SHAPE,
  DVF_OUTPUT_FILE_COMPANION,   // named after its structure file, and replaced together with it
  DVF_OUTPUT_FILE_EXTRA,       // not moved if a file of this name exists
  DVF_OUTPUT_FILE_SHAPE_LIST,  // written by dvfFileMoveOutputs itself
  DVF_OUTPUT_FILE_SOURCES,     // the archive with the models themselves
  DVF_OUTPUT_FILE_STRUCTURE,
  DVF_OUTPUT_FILE_PACKAGE,  // archive with all files of a result
  DVF_OUTPUT_FILE_TICKET,
};

// Returns the temporary name under which `path`, a full name in the output folder, must be written.
// Returns "" after an error.
std::string dvfFileStartOutput(dvfFile* file, dvfOutputKind kind, const std::string& path);

// Returns the name under which an output file can be read now: the temporary name if the job has
// written it already, else `path` itself.
std::string dvfFileWrittenOutput(const dvfFile* file, const std::string& path);

// Moves all files of the job into place. Returns false after an error: there are no files, or one
// is missing or can't be moved. `mainOutput` receives the full name of the job's own structure
// file, or else of its first shape. It is unchanged for a structure file that writes in place.
//
// A job that makes a package calls this twice. The first call gives the files in the package's
// folder their final names there. The second call moves the package and everything beside it into
// place.
bool dvfFileMoveOutputs(dvfFile* file, std::string* mainOutput);

// These functions return what dvfFileMoveOutputs has moved into place for this job: its
// `mainOutput`, and the full names of all files. Both are empty before the move and for files that
// were written in place.
std::string dvfFileMainOutput(const dvfFile* file);
std::vector<std::string> dvfFileMovedOutputs(const dvfFile* file);

// ---- Folders that the job has made

// Registers a folder that the job has made. When the job's last structure file is deleted, the
// folder is removed: with its content, or else only if there is no file in it.
void dvfFileFolderOwn(const dvfFile* file, const std::string& path, bool withContent);

// Like dpgTemporaryHold, but holds the folder until the job's last structure file is deleted.
std::string dvfFileFolderHold(const dvfFile* file, const std::string& path);

// Cancels dvfFileFolderOwn. Call it if the folder shall stay, or if it was removed and another job
// may use its name.
void dvfFileFolderDisown(const dvfFile* file, const std::string& path);

// ---- Signals

// For signal handlers that end the process: removes the files of the current job, with system calls
// only. Returns false while files are being moved. The handler must then return, and `end` is
// called with `number` after the move.
bool dvfOutputsAbandon(int number, void (*end)(int number));

// ---- Inside the library

// Makes `file` share the journal of the current job, or begins a new one. A structure file that
// never calls this writes directly to the final names.
void dvfFileJoinOutputs(dvfFile* file);

// Completes or removes what killed jobs have left in the output folder.
void dvfFileRecoverOutputs(const dvfFile* file);
