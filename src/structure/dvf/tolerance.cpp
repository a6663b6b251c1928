/*
 * Turns the recipe's tolerance settings into limits in metres, in two steps. dvfFileReadTolerance
 * must run first: it computes what it can from absolute lengths and records in `toleranceFlags`
 * which settings it found. Once the model's size is known, dvfFileSetSourceSize uses these flags
 * to decide whether the limits are computed again from a percentage. The getters divide by
 * `file->scale`, so it must not be zero.
 */
#include "structure/dvf/tolerance.h"

#include <algorithm>

#include "foundation/dpg/monitor.h"
#include "foundation/drcp/recipe.h"
#include "structure/dvf/file.h"
#include "structure/dvf/limits.h"
#include "structure/dvf/module.h"

namespace {

constexpr double kRadiansPerDegree = 0.017453292519943295;

// Returns a length from the recipe, converted from millimetres to metres. Returns 0 if the recipe
// doesn't contain it.
double readLength(const dvfFile* file, const drcpKey& key) {
  return 0.001 * drcpFileGetDouble(file->recipe->adapter, key, 0);
}

double readFactor(const dvfFile* file, const drcpKey& key) {
  return drcpFileGetDouble(file->recipe->adapter, key, 0);
}

}  // namespace

void dvfFileReadTolerance(dvfFile* file) {
  double limit = 0;  // metres
  const double min = readLength(file, "dglTolMin");
  if (min > 0) {
    file->toleranceFlags |= DVF_TOLERANCE_MIN;
    limit = min;
  }
  const double max = readLength(file, "dglTolMax");
  if (max > 0) {
    file->toleranceFlags |= DVF_TOLERANCE_MAX;
    // With both limits the middle is taken: 0.1 mm and 0.3 mm give 0.0002 m.
    limit = min > 0 ? (min + max) / 2 : max;
  }
  // Without an absolute limit, `limit` stays 0 until dvfFileSetSourceSize derives it from the
  // model's size.
  if (limit <= 0 || readFactor(file, "dglTolPerc") > 0) {
    file->toleranceFlags |= DVF_TOLERANCE_RELATIVE;
  }
  dvfSetTolerance(&file->limits, limit);

  const double chordHeight = readFactor(file, "chordHeight");
  if (chordHeight > 0) file->toleranceFlags |= DVF_TOLERANCE_CHORD_HEIGHT;
  // The factor multiplies the tolerance: 0.5 with a limit of 0.0002 m gives 0.0001 m.
  dvfSetMaxChordHeight(&file->limits, chordHeight > 0 ? chordHeight * limit : limit);

  const double edgeLength = readFactor(file, "edgeLength");
  if (edgeLength > 0) file->toleranceFlags |= DVF_TOLERANCE_EDGE_LENGTH;
  dvfSetMaxEdgeLength(&file->limits, edgeLength > 0 ? edgeLength * limit : 0);

  dvfSetMaxEdgeAngle(&file->limits, readFactor(file, "edgeAngle") * kRadiansPerDegree);
  file->limits.coedgePrefer = dvfGetSwitch(file->recipe, "coedgePrefer");
}

void dvfFileSetSourceSize(dvfFile* file, double size) {
  const double metres = size * file->scale;
  dpgMonitor(dvfModule, DVF_MONITOR_SETUP, "Setting source file size to %g (%gm)\n", size, metres);
  file->stateFlags |= DVF_STATE_SIZE_SET;
  if (!(file->toleranceFlags & DVF_TOLERANCE_RELATIVE)) return;

  // A size of 2000 with a scale of 0.001 is 2 m, of which the default 0.05 percent is 0.001 m.
  double limit = drcpFileGetDouble(file->recipe->adapter, "dglTolPerc", 0.05) * metres * 0.01;
  const double min = readLength(file, "dglTolMin");
  // The minimum is tested first, so it wins if it is larger than the maximum.
  if ((file->toleranceFlags & DVF_TOLERANCE_MIN) && min > limit) {
    limit = min;
  } else if (file->toleranceFlags & DVF_TOLERANCE_MAX) {
    limit = std::min(limit, readLength(file, "dglTolMax"));
  }

  dvfSetTolerance(&file->limits, limit);
  const double chordHeight = readFactor(file, "chordHeight");
  dvfSetMaxChordHeight(&file->limits, chordHeight > 0 ? chordHeight * limit : limit);
  const double edgeLength = readFactor(file, "edgeLength");
  // Without a factor, the 0 from dvfFileReadTolerance stays.
  if (edgeLength > 0) dvfSetMaxEdgeLength(&file->limits, edgeLength * limit);
}

double dvfFileGetTolerance(const dvfFile* file) {
  return file->limits.tolerance * 1000 / file->scale;
}

double dvfFileGetChordHeight(const dvfFile* file) {
  return file->limits.maxChordHeight / file->scale;
}

double dvfFileGetEdgeLength(const dvfFile* file) {
  return file->limits.maxEdgeLength / file->scale;
}
