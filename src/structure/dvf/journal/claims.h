// Inside the library: the names that a job has taken for its files, so that no file replaces that
// of another model.
#pragma once

#include <string>

struct dvfFile;
struct dvfOutputPlace;
struct dvfSource;

// Reserves the name of a shape file for this structure file. Returns false if another model uses
// the name: in this job, in an earlier result or in a job that runs at the same time.
bool dvfFileClaimShapeName(dvfFile* file, const std::string& name);

// Reserves `place`, a folder and a name, for the structure file of `model`. Returns false if
// another model of the job has this place. If `model` isn't the model of `file` but one to which
// `file` refers, also returns false if the structure file of another model is there, or will be
// there after a job that runs at the same time.
bool dvfFilePlaceTake(dvfFile* file, const dvfSource* model, const dvfOutputPlace& place);

// Moves the result of the job's own model to `place`, before the job refers to other models.
// Returns false if that would replace the result of a drawing, or if the model is a drawing and
// would replace the result of another model. That includes the results of running jobs.
// `isNumbered` says that the name has a number, since the model's own name isn't free. Then the
// result of no other model is replaced.
bool dvfFileResultTake(dvfFile* file, const dvfOutputPlace& place, bool isNumbered);

// Moves the result of a job to `place` if that is a placeholder, a structure file that shows nothing.
// Its top component is called `root`. Returns false if there is any other result.
bool dvfFilePlaceholderTake(dvfFile* file, const dvfOutputPlace& place, const std::string& root);

// Returns the folder and name of the model's structure file in this job, or null if they haven't
// been chosen yet.
const dvfOutputPlace* dvfFilePlaceFind(const dvfFile* file, const dvfSource* model);
