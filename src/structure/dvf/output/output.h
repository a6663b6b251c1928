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

// Writes everything that isn't written yet. Returns 1 if all was written, 0 if a writer gave a
// partial result, -1 on failure. If a shape is missing, even from an earlier call, no structure
// file is written.
int dvfFileGenerateOutput(dvfFile* file);

// ---- Shapes
//
// These functions return 0 on success and -1 on failure. They ignore nodes that have no shape or
// whose shape was written already.

// dvfFileOutputAssemblyShape and dvfFileWriteAssemblyShapes write nothing if all shapes are joined
// at the end (DVF_OUTPUT_SINGLE_SHAPE). They also leave out shapes that will be merged into another
// one (dvfAssemblyMergeChildShapes).
int dvfFileOutputAssemblyShape(dvfFile* file, dvfAssembly* node);
int dvfFileWriteAssemblyShapes(dvfFile* file, dvfAssembly* node);  // also everything below the node

int dvfFileWriteNodeShape(dvfFile* file, dvfAssembly* node);
int dvfFileWriteShapes(dvfFile* file, dvfAssembly* firstSibling);  // also everything below
int dvfFileWriteAllShapes(dvfFile* file);

// Waits until all shapes are in their files. Call it before you read such a file, and before you
// delete a node whose shape is being written. Returns false if a shape failed.
bool dvfFileFinishShapes(dvfFile* file);

// ---- Writers (writers.h)
//
// Every registered function is called once, in the order of registration. Registration returns
// false after an error if there are too many.

bool dvfFileAddShapeWriter(dvfFile* file, dvfShapeWriter writer);
bool dvfFileAddFinishStep(dvfFile* file, dvfFinishStep step);
void dvfFileClearShapeWriters(dvfFile* file);
void dvfFileClearFinishSteps(dvfFile* file);

// ---- Other files of the output

// Registers a file in the model's folder that must be copied beside the output. It is copied once
// and never replaces an existing file. Returns 0 if `name` is null, else 1.
int dvfFileAddCopyFile(dvfFile* file, const char* name);
int dvfFileCopyExtraFiles(dvfFile* file);  // returns 0 if there is nothing to copy, else 1

// Writes the ticket that tells a repository about the new version: A.0.ini beside the folder A.0.
// Returns false after an error.
bool dvfFileWriteTicket(dvfFile* file);

// ---- Changes of the tree before it is written

// Gives every node that has the attribute its value as id. The attribute can belong to the node, to
// one of its groups or to its definition. Siblings with the same value get VALUE, VALUE_0, VALUE_1
// and so on, but never an id that another sibling has. With `inStates`, author states refer to the
// new ids as well.
void dvfFileUniquifyIds(dvfAssembly* firstSibling, const char* attributeName,
                        bool inStates = false);

// Hides components that only substitute others, in every representation and combined state that
// doesn't mention them.
void dvfFileMarkSubstituteStates(dvfFile* file);

// Sorts the appearances that nodes give to components below them into the order in which viewers
// apply them: first those of sub-assemblies, then of parts, then of components without a
// definition. Appearances whose path leads to no component are deleted.
void dvfFileOrderSubstitutes(dvfAssembly* firstSibling);

// ---- Names. The caller frees them.

// Returns a name as the recipe wants it: with single characters replaced ("fileNameFix") and, with
// "encodeFileNames", everything beyond ASCII escaped: U+00E9 as "@VQ", U+4E2D as "@4E2D".
char* dvfFileNameFix(const dvfFile* file, const char* name);

// Returns `path` relative to the folder of the file `base`: "a/b/c.ol" and the base "a/d/e.kss"
// give "../b/c.ol".
char* dvfFileNameRelative(const char* base, const char* path);
