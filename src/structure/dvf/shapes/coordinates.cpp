#include "structure/dvf/shapes/coordinates.h"

#include <cassert>

#include "geometry/dgl/curve.h"
#include "geometry/dgl/transform.h"
#include "structure/dvf/file.h"
#include "structure/dvf/markup/markup.h"
#include "structure/dvf/shapes/datum.h"

namespace {

bool isScaled(const dvfFile* file) {
  const bool scaled = file->unitFlags & DVF_UNIT_SCALED;
  assert(scaled == (file->scale != 1));
  return scaled;
}
bool turnsAxes(const dvfFile* file) { return file->axisMode == DVF_AXIS_Y_UP; }

// Converts a point or vector from axes with Z up to axes with Y up: (x, y, z) becomes (x, z, -y).
template <class T>
void turn(T* vector) {
  const T y = vector[1];
  vector[1] = vector[2];
  vector[2] = -y;
}

void updateScale(dvfFile* file) {
  file->scale = file->recipeScale * file->modelUnit * file->extraScale;
  file->unitFlags &= ~DVF_UNIT_SCALED;
  if (file->scale != 1) file->unitFlags |= DVF_UNIT_SCALED;
}

// Converts a curve, a surface or another object to the units and axes of the file. `scale` is the
// function that changes the object's size. If the axes change too, `transform` is called instead,
// which applies a matrix. `fields` are the first arguments of both functions, such as the object
// itself.
template <class Scale, class Transform, class... Fields>
void convert(const dvfFile* file, Scale* scale, Transform* transform, Fields... fields) {
  const double s = isScaled(file) ? file->scale : 1;
  if (turnsAxes(file)) {
    const double matrix[16] = {s, 0, 0, 0, 0, 0, -s, 0, 0, s, 0, 0, 0, 0, 0, 1};
    transform(fields..., matrix, DGL_PASS_UNITS);
  } else if (isScaled(file)) {
    scale(fields..., s, DGL_PASS_UNITS);
  }
}

}  // namespace

void dvfFileSetUnitScale(dvfFile* file, double metresPerUnit) {
  if (!(file->unitFlags & DVF_UNIT_FOLLOWS_MODEL)) return;
  file->modelUnit = metresPerUnit;
  updateScale(file);
}

void dvfFileSetExtraScale(dvfFile* file, double factor) {
  if (file->extraScale == factor) return;
  file->extraScale = factor;
  updateScale(file);
}

void dvfFileScalePoint(const dvfFile* file, double point[3]) {
  if (isScaled(file)) {
    for (int i = 0; i < 3; i++) point[i] *= file->scale;
  }
  if (turnsAxes(file)) turn(point);
}

void dvfFileScaleVector(const dvfFile* file, float vector[3]) {
  if (isScaled(file)) {
    for (int i = 0; i < 3; i++) vector[i] *= static_cast<float>(file->scale);
  }
  if (turnsAxes(file)) turn(vector);
}

void dvfFileScalePair(const dvfFile* file, double pair[2]) {
  if (!isScaled(file)) return;
  pair[0] *= file->scale;
  pair[1] *= file->scale;
}

// Let C be the matrix that turns the axes of the model to those of the file, and C' its inverse. A
// matrix M that places a component becomes C'MC, because it leads from points of the file to points
// of the file. The matrix V of a view leads to the screen, so it becomes C'V.
void dvfFileScaleMatrix(const dvfFile* file, double matrix[16]) {
  dvfFileScaleViewMatrix(file, matrix);
  if (!turnsAxes(file)) return;
  for (int row = 0; row < 16; row += 4) turn(matrix + row);
}

void dvfFileScaleViewMatrix(const dvfFile* file, double matrix[16]) {
  if (isScaled(file)) {
    for (int i = 12; i < 15; i++) matrix[i] *= file->scale;
  }
  if (!turnsAxes(file)) return;
  for (int column = 0; column < 4; column++) {
    const double y = matrix[4 + column];
    matrix[4 + column] = matrix[8 + column];
    matrix[8 + column] = -y;
  }
}

void dvfFileConvertDirection(const dvfFile* file, double direction[3]) {
  if (turnsAxes(file)) turn(direction);
}

void dvfFileConvertDirectionF(const dvfFile* file, float direction[3]) {
  if (turnsAxes(file)) turn(direction);
}

void dvfFileConvertPoint(const dvfFile* file, dvfPoint* point) {
  convert(file, dglPointScale, dglPointTransform, point->point, &point->flags);
}

void dvfFileConvertDatumAxis(const dvfFile* file, dvfDatumAxis* axis) {
  convert(file, dglDatumAxisScale, dglDatumAxisTransform, axis->point, axis->axis, &axis->flags);
}

void dvfFileConvertDatumCsys(const dvfFile* file, dvfDatumCsys* csys) {
  convert(file, dglDatumCsysScale, dglDatumCsysTransform, csys->point, csys->axisX, csys->axisZ,
          &csys->flags);
}

void dvfFileConvertCurve(const dvfFile* file, dglCurve* curve) {
  convert(file, dglCurveScale, dglCurveTransform, curve);
}

void dvfFileConvertFace(const dvfFile* file, dglFace* face) {
  convert(file, dglFaceScale, dglFaceTransform, face);
}

void dvfFileConvertSurface(const dvfFile* file, dglSurface* surface) {
  convert(file, dglSurfaceScale, dglSurfaceTransform, surface);
}

void dvfFileConvertMarkup(const dvfFile* file, dvfMarkup* markup) {
  convert(file, dglMarkupScale, dglMarkupTransform, markup);
}
