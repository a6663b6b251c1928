// Alternate representations of a part: one for each simplified representation that has a shape file
// of its own.
#pragma once

struct dvfAssembly;

struct dvfAltRep {
  dvfAltRep* next;
  char* name;
  char* id;  // number of the simplified representation
  char* fileName;
  float boundingBox[6];
};

// Returns the node's representation with this id and file name, and creates it if there is none.
dvfAltRep* dvfAssemblyFindAltRep(dvfAssembly* node, const char* id, const char* fileName);

dvfAltRep* dvfAltRepCreate(const char* id, const char* fileName);
void dvfAltRepDelete(dvfAltRep* altRep);  // must not be in a node's list
void dvfAltRepSetName(dvfAltRep* altRep, const char* name);
void dvfAltRepSetId(dvfAltRep* altRep, const char* id);
void dvfAltRepSetFileName(dvfAltRep* altRep, const char* fileName);
void dvfAltRepSetBox(dvfAltRep* altRep, const float box[6]);

// Puts a representation first in the node's list. Returns the one that was first before.
dvfAltRep* dvfAssemblyPushAltRep(dvfAssembly* node, dvfAltRep* altRep);
void dvfAssemblyFreeAltReps(dvfAssembly* node);
