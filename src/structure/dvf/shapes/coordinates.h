// From the model's units and axes to those of the structure file: metres, unless the recipe says
// otherwise, and (x, y, z) turned into (x, z, -y) in files with Y up.
//
// Everything that goes into a structure file passes through here exactly once. Records remember it
// (DGL_PASS_UNITS) and are left alone from then on; points, vectors and matrices can't.
#pragma once

struct dglCurve;
struct dglFace;
struct dglSurface;
struct dvfDatumAxis;
struct dvfDatumCsys;
struct dvfFile;
struct dvfMarkup;
struct dvfPoint;

void dvfFileSetUnitScale(dvfFile* file, double metresPerUnit);  // unless the recipe forces one
void dvfFileSetExtraScale(dvfFile* file, double factor);

void dvfFileScalePoint(const dvfFile* file, double point[3]);
void dvfFileScaleVector(const dvfFile* file, float vector[3]);
void dvfFileScalePair(const dvfFile* file, double pair[2]);  // units only
// A placement (translation in the fourth row): converted points keep their places under it.
void dvfFileScaleMatrix(const dvfFile* file, double matrix[16]);
// The matrix of a view, which leads from the model to the screen.
void dvfFileScaleViewMatrix(const dvfFile* file, double matrix[16]);

// Axes only.
void dvfFileConvertDirection(const dvfFile* file, double direction[3]);
void dvfFileConvertDirectionF(const dvfFile* file, float direction[3]);

void dvfFileConvertPoint(const dvfFile* file, dvfPoint* point);
void dvfFileConvertDatumAxis(const dvfFile* file, dvfDatumAxis* axis);
void dvfFileConvertDatumCsys(const dvfFile* file, dvfDatumCsys* csys);
void dvfFileConvertCurve(const dvfFile* file, dglCurve* curve);
void dvfFileConvertFace(const dvfFile* file, dglFace* face);
void dvfFileConvertSurface(const dvfFile* file, dglSurface* surface);
void dvfFileConvertMarkup(const dvfFile* file, dvfMarkup* markup);
