// Turning a structure file into files.
//
// The converter calls dvfFileWriteAssemblyShapes as soon as the geometry of a part is complete: its
// shapes are optimised, written and freed, so that memory holds few parts at a time. At the end
// dvfFileGenerateOutput writes what is left and the structure file itself.
//
// Levels of detail are made in other threads, as many as there are cores, and finished files are
// compressed and written in one more: such a shape has left its node, but its file isn't there yet.
// dvfFileFinishShapes waits for all. Names and messages come in the order in which the shapes did.
//
// A shape that can't be written sets file->shapeFailed, whoever asked for it: the job has failed
// then, and ends soon.
#pragma once

#include "structure/dvf/file.h"

// 1 when everything was written, 0 when a writer gave a partial result, -1 on failure. Without all
// shapes, also those of earlier calls, there is no structure file.
int dvfFileGenerateOutput(dvfFile* file);

// ---- Shapes: 0 or -1. Nothing is written for a node without a shape or one that was written
// already.

// The first two do nothing while all shapes wait for the end (DVF_OUTPUT_SINGLE_SHAPE), and leave
// those that will become part of another one (dvfAssemblyMergeChildShapes).
int dvfFileOutputAssemblyShape(dvfFile* file, dvfAssembly* node);
int dvfFileWriteAssemblyShapes(dvfFile* file, dvfAssembly* node);  // with all below the node

int dvfFileWriteNodeShape(dvfFile* file, dvfAssembly* node);
int dvfFileWriteShapes(dvfFile* file, dvfAssembly* firstSibling);  // with all below them
int dvfFileWriteAllShapes(dvfFile* file);

// Until every shape that was to be written is in its file. Before a file is read, and before a node
// goes whose shape was to be written. False when one failed.
bool dvfFileFinishShapes(dvfFile* file);

// ---- Writers (writers.h). Each is called once, in the order of registration. False for one too
// many (reported).

bool dvfFileAddShapeWriter(dvfFile* file, dvfShapeWriter writer);
bool dvfFileAddFinishStep(dvfFile* file, dvfFinishStep step);
void dvfFileClearShapeWriters(dvfFile* file);
void dvfFileClearFinishSteps(dvfFile* file);

// ---- Beside structure and shapes

// A file beside the model that has to travel with the output. Copied once, and never over a file
// that is there. 0 for a null name, else 1.
int dvfFileAddCopyFile(dvfFile* file, const char* name);
int dvfFileCopyExtraFiles(dvfFile* file);  // 0 when there is nothing to copy, else 1

// Tells the repository what came: A.0.ini beside the folder A.0 of the new version. False when that
// fails (reported).
bool dvfFileWriteTicket(dvfFile* file);

// ---- The tree

// Every node that has the attribute, itself, in a group or by its definition, gets its value as its
// id. Siblings of one value get VALUE, VALUE_0, VALUE_1 ..., never an id that another sibling has.
// With `inStates`, author states know the components by their new ids.
void dvfFileUniquifyIds(dvfAssembly* firstSibling, const char* attributeName,
                        bool inStates = false);

// Hides components that only stand in for others, in every representation and combined state that says
// nothing about them.
void dvfFileMarkSubstituteStates(dvfFile* file);

// Appearances that nodes give to components below them, in the order in which viewers apply them:
// those of sub-assemblies, of parts, of components without a definition. Ones that lead nowhere are
// dropped.
void dvfFileOrderSubstitutes(dvfAssembly* firstSibling);

// ---- Names. The caller frees them.

// What the recipe makes of a name: single characters replaced ("fileNameFix") and, with
// "encodeFileNames", everything beyond ASCII escaped: U+00E9 as "@VQ", U+4E2D as "@4E2D".
char* dvfFileNameFix(const dvfFile* file, const char* name);

// `path` as seen from the folder of the file `base`: "a/b/c.ol" from "a/d/e.kss" is "../b/c.ol".
char* dvfFileNameRelative(const char* base, const char* path);
