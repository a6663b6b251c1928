// Alternate representations of a part: one for each simplified representation that has a shape file
// of its own.
#pragma once

struct dvfAssembly;

struct dvfAltRep {
  dvfAltRep* next;
  char* name;
  char* id;  // the representation's number
  char* fileName;
  float boundingBox[6];
};

// The node's representation with this id and file, made when there is none.
dvfAltRep* dvfAssemblyFindAltRep(dvfAssembly* node, const char* id, const char* fileName);

dvfAltRep* dvfAltRepCreate(const char* id, const char* fileName);
void dvfAltRepDelete(dvfAltRep* altRep);  // must be in no list
void dvfAltRepSetName(dvfAltRep* altRep, const char* name);
void dvfAltRepSetId(dvfAltRep* altRep, const char* id);
void dvfAltRepSetFileName(dvfAltRep* altRep, const char* fileName);
void dvfAltRepSetBox(dvfAltRep* altRep, const float box[6]);

dvfAltRep* dvfAssemblyPushAltRep(dvfAssembly* node, dvfAltRep* altRep);  // returns the former first
void dvfAssemblyFreeAltReps(dvfAssembly* node);
