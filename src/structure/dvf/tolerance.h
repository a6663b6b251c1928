// Sets how finely a job tessellates: the limits in the settings of its structure file.
//
// The recipe gives absolute limits in millimetres ("dglTolMin", "dglTolMax") or a percentage of the
// model's size ("dglTolPerc"), which is only known when the model is open.
#pragma once

struct dvfFile;

void dvfFileReadTolerance(dvfFile* file);

// Sets the limits that depend on the model's size. `size` is the diagonal of the model in its own
// unit.
void dvfFileSetSourceSize(dvfFile* file, double size);

// These functions return the limits in units of the model.
double dvfFileGetTolerance(const dvfFile* file);
double dvfFileGetChordHeight(const dvfFile* file);
double dvfFileGetEdgeLength(const dvfFile* file);
