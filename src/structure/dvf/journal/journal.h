// The journal of a job keeps results whole: all files of a job have hidden names first, and get
// their final names together.
//
// A writer opens its file under the name that dvfFileStartOutput returns. Nobody sees anything of
// the job until dvfFileMoveOutputs has found all of its files complete. Then the earlier structure
// file is removed, the shapes are moved into place, and last the new structure file. A job that
// fails leaves the earlier result unchanged.
//
//   OUT/.unfinished_1/             hidden folder of the job, which only its user can open
//   OUT/.unfinished_1/list         the moves to make; locked while the job runs
//   OUT/.unfinished_1/1, 2 ...     the job's files
//   OUT/.unfinished_1/old0 ...     earlier files, until all new ones are in place
//   OUT/.unfinished_names          names that running jobs have taken
//
// When a job starts, it looks for such folders of its user. If the job that made one has ended, the
// new job makes the moves if the list is complete and nothing newer is in their way, and else
// removes the files. A job with several output folders has a list in each, and they refer to each
// other: the moves are made in all of these folders or in none.
//
// The other files here are inside the library:
//
//   job.h              what the journal knows of one job
//   start.cpp          starts files; job_folder.h has those of one output folder
//   move.cpp           moves them into place, as move_plan.h decides
//   move_list.h        the list on disk, and how its moves are made
//   recovery.h         what killed jobs have left
//   earlier_result.h   which files belong to an earlier result; shape_list.h if that has no
//                      structure file to tell it
//   claims.h           names that are taken; taken_names.h for jobs that run at the same time
//   user_reach.h       files as far as their names may be followed
#pragma once

#include <cstdint>
#include <string>
#include <vector>

struct dvfFile;

// Kinds of output files. They have temporary names until the end of the job, and then get their
// final names in this order: first the shapes, at last the package.
enum dvfOutputKind : int32_t {
  DVF_OUTPUT_FILE_SHAPE,
  DVF_OUTPUT_FILE_COMPANION,   // named after its structure file, and replaced together with it
  DVF_OUTPUT_FILE_EXTRA,       // not moved if a file of this name exists
  DVF_OUTPUT_FILE_SHAPE_LIST,  // written by dvfFileMoveOutputs itself
  DVF_OUTPUT_FILE_SOURCES,     // the models themselves, also packed or in other formats
  DVF_OUTPUT_FILE_STRUCTURE,
  DVF_OUTPUT_FILE_PACKAGE,  // archive with all files of a result
  DVF_OUTPUT_FILE_TICKET,
};

// Returns the temporary name under which `path`, a full name in the output folder, must be written.
// Returns "" after an error. If `path` is the structure file of a new format, such as "frame.csv",
// and a file that no job has written has this name, that one stays, and the new file is called
// "frame_2.csv" at the end.
std::string dvfFileStartOutput(dvfFile* file, dvfOutputKind kind, const std::string& path);

// Returns the name under which an output file can be read now: the temporary name if the job has
// written it already, else `path` itself.
std::string dvfFileWrittenOutput(const dvfFile* file, const std::string& path);

// Moves all files of the job into place. Returns false after an error: there are no files, or one
// is missing or can't be moved. `mainOutput` receives the full name of the job's own structure
// file, or else of its first shape. It is unchanged if the files were written directly to their
// final names.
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

// Tells the journal to remove the folder `path`, which the job has made, when the job's last
// structure file is deleted. It is removed together with its content or, if `withContent` is false,
// only if there is no file in it.
void dvfFileFolderOwn(const dvfFile* file, const std::string& path, bool withContent);

// Returns another name for the folder `path`, which leads to this folder even if others rename it
// (see dpgTemporaryHold). The name is valid until the job's last structure file is deleted.
std::string dvfFileFolderHold(const dvfFile* file, const std::string& path);

// Keeps a folder from being removed at the end of the job, although it was passed to
// dvfFileFolderOwn. Call this if the folder shall stay, or if it was removed already and another
// job may use its name.
void dvfFileFolderDisown(const dvfFile* file, const std::string& path);

// ---- Inside the library

// Makes `file` share the journal of the current job, or begins a new one. The journal gives output
// files temporary names, and their final names at the end of the job. A structure file for which
// this isn't called is written directly to its final name, and so are its shapes.
void dvfFileJoinOutputs(dvfFile* file);

// Killed jobs leave files with temporary names in the output folder. Gives these files their final
// names if the job had already listed all of these names, else removes the files.
void dvfFileRecoverOutputs(const dvfFile* file);
