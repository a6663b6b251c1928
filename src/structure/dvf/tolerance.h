// Sets how finely a job tessellates: the limits in the settings of its structure file.
//
// The recipe gives absolute limits in millimetres ("dglTolMin", "dglTolMax") or a percentage of the
// model's size ("dglTolPerc"), which is only known when the model is open.
#pragma once

struct dvfFile;

void dvfFileReadTolerance(dvfFile* file);

// Tells how large the model is, and computes the tolerances that the recipe gives in percent of
// that. `size` is the diagonal of the model's bounding box, in the unit of the model.
void dvfFileSetSourceSize(dvfFile* file, double size);

// These functions return the job's tolerance for exact geometry, the largest distance between a
// surface and its triangles, and the largest length of a triangle's sides. All are in the unit of
// the model.
double dvfFileGetTolerance(const dvfFile* file);
double dvfFileGetChordHeight(const dvfFile* file);
double dvfFileGetEdgeLength(const dvfFile* file);
