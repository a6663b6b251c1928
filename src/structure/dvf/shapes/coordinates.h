// Converts geometry from the units and axes of the model to those of the structure file. The unit
// is the metre unless the recipe says otherwise. In files with Y up, (x, y, z) becomes (x, z, -y).
//
// Everything that goes into a structure file must be converted exactly once. Records have a flag
// for this (DGL_PASS_UNITS) and are never converted again. Points, vectors and matrices have none,
// so their callers must take care.
#pragma once

struct dglCurve;
struct dglFace;
struct dglSurface;
struct dvfDatumAxis;
struct dvfDatumCsys;
struct dvfFile;
struct dvfMarkup;
struct dvfPoint;

// Sets the unit of the model. Does nothing if the recipe sets a unit itself.
void dvfFileSetUnitScale(dvfFile* file, double metresPerUnit);
void dvfFileSetExtraScale(dvfFile* file, double factor);

void dvfFileScalePoint(const dvfFile* file, double point[3]);
void dvfFileScaleVector(const dvfFile* file, float vector[3]);
void dvfFileScalePair(const dvfFile* file, double pair[2]);  // converts units, not axes
// Converts a matrix that places a component, with its translation in the fourth row. Apply the
// result to points that are in the units and axes of the file.
void dvfFileScaleMatrix(const dvfFile* file, double matrix[16]);
// Converts the matrix of a view, which transforms points of the model to the screen. Apply the
// result to points that are in the units and axes of the file.
void dvfFileScaleViewMatrix(const dvfFile* file, double matrix[16]);

// These functions turn a direction to the axes of the file. Its length isn't converted.
void dvfFileConvertDirection(const dvfFile* file, double direction[3]);
void dvfFileConvertDirectionF(const dvfFile* file, float direction[3]);

void dvfFileConvertPoint(const dvfFile* file, dvfPoint* point);
void dvfFileConvertDatumAxis(const dvfFile* file, dvfDatumAxis* axis);
void dvfFileConvertDatumCsys(const dvfFile* file, dvfDatumCsys* csys);
void dvfFileConvertCurve(const dvfFile* file, dglCurve* curve);
void dvfFileConvertFace(const dvfFile* file, dglFace* face);
void dvfFileConvertSurface(const dvfFile* file, dglSurface* surface);
void dvfFileConvertMarkup(const dvfFile* file, dvfMarkup* markup);
