// Alternate representations of a part: simplified variants that have a shape file of their own.
#pragma once

struct dvfAssembly;

struct dvfAltRep {
  dvfAltRep* next;
  char* name;
  char* id;  // number of the simplified representation
  char* fileName;
  float boundingBox[6];
};

// Returns the node's alternate representation (a simplified variant of a part, with a shape file of
// its own) that has this id and file name. Creates it if there is none.
dvfAltRep* dvfAssemblyFindAltRep(dvfAssembly* node, const char* id, const char* fileName);

dvfAltRep* dvfAltRepCreate(const char* id, const char* fileName);
void dvfAltRepDelete(dvfAltRep* altRep);  // must not be in a node's list
void dvfAltRepSetName(dvfAltRep* altRep, const char* name);
void dvfAltRepSetId(dvfAltRep* altRep, const char* id);
void dvfAltRepSetFileName(dvfAltRep* altRep, const char* fileName);
void dvfAltRepSetBox(dvfAltRep* altRep, const float box[6]);

// Makes `altRep` the first in the node's list of alternate representations (simplified variants of
// a part, with shape files of their own). Returns the one that was first before, or null.
dvfAltRep* dvfAssemblyPushAltRep(dvfAssembly* node, dvfAltRep* altRep);
void dvfAssemblyFreeAltReps(dvfAssembly* node);
