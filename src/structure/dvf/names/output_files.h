// The files that a job writes: under temporary names first, and into place together.
//
// A writer opens its file under the name that dvfFileStartOutput gives for it. Nobody sees anything
// of the job until dvfFileMoveOutputs has found all of its files complete. Then the earlier
// structure file goes, the shapes come, and last the new structure file. A job that ends in another
// way leaves what was there.
//
//   OUT/.unfinished_1               what the move will do; locked while the job lives
//   OUT/.unfinished_1_1, _1_2 ...   the job's files
//   OUT/.unfinished_names           names of shapes that jobs at work have taken
//
// Whoever finds such a list whose job is gone completes the move when the list is whole, and else
// removes the files. Every job does so in its output folder when it starts.
#pragma once

#include <cstdint>
#include <memory>
#include <string>
#include <vector>

#include "structure/dvf/names/output_place.h"

// In the order in which they come into place.
enum dvfOutputKind : int32_t {
  DVF_OUTPUT_FILE_SHAPE,
  DVF_OUTPUT_FILE_COMPANION,   // named after its structure file, and replaced with it
  DVF_OUTPUT_FILE_EXTRA,       // left away when there is a file of its name
  DVF_OUTPUT_FILE_SHAPE_LIST,  // begun by dvfFileMoveOutputs
  DVF_OUTPUT_FILE_SOURCES,     // the archive with the models themselves
  DVF_OUTPUT_FILE_STRUCTURE,
  DVF_OUTPUT_FILE_PACKAGE,  // with all that belongs to it
  DVF_OUTPUT_FILE_TICKET,
};

// What an older structure file says of itself (dvfWriterTable::structureContents).
struct dvfStructureContents {
  std::string root;                 // name of the top component: its model
  std::vector<std::string> shapes;  // files of shapes and states as seen from its folder
};

// The files of one job. Structure files of the same job share it; when the last one goes, what wasn't
// moved is removed.
class dvfOutputFiles;

// Joins the job at work, or begins one. A structure file without this writes in place.
void dvfFileJoinOutputs(dvfFile* file);

// Completes or clears away what jobs that were killed left in the output folder.
void dvfFileRecoverOutputs(const dvfFile* file);

// The name under which `path`, a full name in the output folder, is to be written. "" when there
// can't be one (reported).
std::string dvfFileStartOutput(dvfFile* file, dvfOutputKind kind, const std::string& path);

// Where a file of the output folder is to be read: what the job has written under this name so far,
// else `path` itself.
std::string dvfFileWrittenOutput(const dvfFile* file, const std::string& path);

// Puts all files of the job into place. False when there are none, or one is missing or can't be
// moved (reported). `mainOutput` gets the full name of the job's own structure file, or else of its
// first shape; it stays for a structure file that writes in place.
//
// A job that makes a package calls it twice: first the files in the package's folder get their names
// there, then the package comes into place with whatever lies beside it.
bool dvfFileMoveOutputs(dvfFile* file, std::string* mainOutput);

// What dvfFileMoveOutputs has put into place for this job: `mainOutput`, and full names of all files.
// Empty before, and for files that were written in place.
std::string dvfFileMainOutput(const dvfFile* file);
std::vector<std::string> dvfFileMovedOutputs(const dvfFile* file);

// ---- Names

// Keeps the name of a shape file for this structure file. False when another model has it, in this
// job, from an earlier one or in one that runs at the same time.
bool dvfFileClaimShapeName(dvfFile* file, const std::string& name);

// Keeps a place for the structure file of this model. False when another model of the job has it. For a
// model that `file` links to also when an earlier job has left another model's structure file there.
bool dvfFilePlaceTake(dvfFile* file, const dvfSource* model, const dvfOutputPlace& place);

// The place that the model has in this job; null when nobody has given it one.
const dvfOutputPlace* dvfFilePlaceFind(const dvfFile* file, const dvfSource* model);

// The job has made the folder. When the job's last structure file goes, so does the folder: as a whole,
// or only if there is no file in it.
void dvfFileFolderOwn(const dvfFile* file, const std::string& path, bool withContent);

// As dpgTemporaryHold, until the job's last structure file goes.
std::string dvfFileFolderHold(const dvfFile* file, const std::string& path);

// Ends dvfFileFolderOwn: the folder shall stay after all, or it is gone and its name may soon be another job's.
void dvfFileFolderDisown(const dvfFile* file, const std::string& path);

// ---- Signals

// For handlers that end the process: removes the files of the job at work, by system calls alone.
// False while files are being moved: `end` is called with `number` after the move, and the handler
// must return.
bool dvfOutputsAbandon(int number, void (*end)(int number));
