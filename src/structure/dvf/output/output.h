// Writes a structure file and its shapes.
//
// The converter calls dvfFileWriteAssemblyShapes as soon as the geometry of a part is complete. The
// shapes of the part are then optimised, written and freed, so that memory holds only few parts at
// a time. At the end, dvfFileGenerateOutput writes the remaining shapes and the structure file
// itself.
//
// Other threads make the levels of detail, as many as there are cores. One more thread compresses
// and writes the files. Meanwhile the node has no shape any more, but the file isn't there yet.
// dvfFileFinishShapes waits for all of them. Names and messages come in the order in which the
// shapes were handed over.
//
// If any shape can't be written, file->shapeFailed is set, and the job fails soon afterwards.
#pragma once

#include "structure/dvf/file.h"

// Writes all shapes that aren't written yet, and the structure file. Returns 1 on success, -1 on
// failure, and 0 if the structure file couldn't be written completely in one of its formats, but
// the job can go on. If a shape couldn't be written, even in an earlier call, there is no structure
// file.
int dvfFileGenerateOutput(dvfFile* file);

// ---- Shapes
//
// The functions that write shapes, from dvfFileOutputAssemblyShape to dvfFileWriteAllShapes, return
// 0 on success and -1 on failure. They ignore nodes that have no shape or whose shape was written
// already.

// These two functions write the shape of a node as soon as it is complete. Some shapes are only
// prepared now and written by dvfFileGenerateOutput: those that must first be merged with
// others (all of them with DVF_OUTPUT_SINGLE_SHAPE, else those for which an assembly asks, see
// dvfAssemblyMergeChildShapes), and those with annotations of components that get new ids.
int dvfFileOutputAssemblyShape(dvfFile* file, dvfAssembly* node);
int dvfFileWriteAssemblyShapes(dvfFile* file, dvfAssembly* node);  // also everything below the node

int dvfFileWriteNodeShape(dvfFile* file, dvfAssembly* node);
int dvfFileWriteShapes(dvfFile* file, dvfAssembly* firstSibling);  // also everything below
int dvfFileWriteAllShapes(dvfFile* file);

// Waits until other threads have written all shapes that were handed over. Call it before you read
// a shape's file, and before you delete a node whose shape may not be written yet. Returns true if
// all shapes were written, false if one failed.
bool dvfFileFinishShapes(dvfFile* file);

// ---- Writers (writers.h)
//
// A writer is a function that writes files of one format. These functions set which writers are
// called for each shape and, at the end, for the structure file. Writers are called in the order in
// which they were added. The functions that add one return false, after reporting an error, if
// there are too many.

bool dvfFileAddShapeWriter(dvfFile* file, dvfShapeWriter writer);
bool dvfFileAddFinishStep(dvfFile* file, dvfFinishStep step);
void dvfFileClearShapeWriters(dvfFile* file);
void dvfFileClearFinishSteps(dvfFile* file);

// ---- Other files of the output

// Adds `name`, a file name without a folder, to the files that are copied from the model's folder
// to the output folder at the end of the job. An existing file is never replaced. Returns 0 if
// `name` is null, else 1.
int dvfFileAddCopyFile(dvfFile* file, const char* name);
int dvfFileCopyExtraFiles(dvfFile* file);  // returns 0 if there is nothing to copy, else 1

// Writes a small text file that tells a repository (a folder with all versions of a result) about
// the new version: "A.0.ini" beside the version's folder "A.0". Returns true on success, false
// after an error.
bool dvfFileWriteTicket(dvfFile* file);

// ---- Changes of the tree before it is written

// Replaces the id of each node that has a certain attribute by the attribute's value. Changes
// `firstSibling`, the siblings after it and everything below them. The attribute can belong to the
// node, to one of its attribute groups or to its definition. If siblings have the same value, they
// get VALUE, VALUE_0, VALUE_1 and so on. Colours and annotations refer to the new ids then. If
// `inStates` is true, so do the author states (saved presentations of the model). Otherwise they
// keep the old ones, and the result is false if one of them refers to a component that has another
// id now.
bool dvfFileUniquifyIds(dvfAssembly* firstSibling, const char* attributeName,
                        bool inStates = false);

// Some components are only shown in place of others, in some author states (saved presentations of
// the model). Hides them in all author states of the kinds DVF_STATE_KIND_REPRESENTATION and
// DVF_STATE_KIND_COMBINED that don't mention them.
void dvfFileMarkSubstituteStates(dvfFile* file);

// Sorts the appearances that assemblies give to their components into the order in which viewers
// apply them: first those for sub-assemblies, then those for parts, then those for components
// without a definition. Appearances for components that don't exist are deleted.
void dvfFileOrderSubstitutes(dvfAssembly* firstSibling);

// ---- Names. The caller frees them.

// Returns a name in the form that the recipe wants for file names. "fileNameFix" replaces single
// characters. "encodeFileNames" escapes all characters beyond ASCII: U+00E9 becomes "@VQ", U+4E2D
// becomes "@4E2D". In jobs that write listings (_ps), which can't refer to such names, '_' replaces
// each '@'. A name that is too long for a disk is cut, see dvfFittingPath.
char* dvfFileNameFix(const dvfFile* file, const char* name);

// Returns `path` relative to the folder of the file `base`: "a/b/c.ol" and the base "a/d/e.kss"
// give "../b/c.ol".
char* dvfFileNameRelative(const char* base, const char* path);
