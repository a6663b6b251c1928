#include <algorithm>
#include <cassert>
#include <cmath>
#include <cstring>
#include <limits>

#include "foundation/dpg/memory.h"
#include "geometry/dmd/vector.h"
#include "geometry/dnrb/curve.h"
#include "geometry/dnrb/curve_eval.h"

namespace {

// Whether the stored sample points still lie on the curve. Only the middle one is checked.
[[maybe_unused]] bool samplesAreCurrent(const dnrbCurve* curve) {
  const dnrbCurveSampleTable* table = curve->samples;
  const int32_t middle = table->count / 2;
  double point[3];
  dnrbCurveGetPoint(curve, table->parameters[middle], point);
  return memcmp(point, table->points[middle], sizeof(point)) == 0;
}

struct Trial {
  double u;
  double derivatives[3][3];
  double measure;
};

// Searches for the nearest point by Newton's method for the zero of C'(u) * (C(u) - point), with
// steps that never increase the distance. Where the curve bends away from the point, Newton's step
// would lead to the farthest point, so a simpler step is taken. A step that is too long is halved.
class Descent {
 public:
  Descent(const dnrbCurve* curve, const double point[3], double tolerance,
          dnrbCurveDistance distance, void* data)
      : curve_(curve),
        point_(point),
        enough_(tolerance * tolerance),
        distance_(distance),
        data_(data) {
    dnrbCurveGetKnotRange(curve, range_);
  }

  bool reached(const Trial& trial) const { return trial.measure <= enough_; }
  Trial run(double start) const;

 private:
  Trial evaluate(double u) const {
    Trial trial;
    trial.u = u;
    dnrbCurveGetDerivatives(curve_, u, 2, trial.derivatives);
    trial.measure = distance_ ? distance_(curve_, point_, trial.derivatives[0], data_)
                              : squaredLength(dmdVector(trial.derivatives[0]) - point_);
    return trial;
  }
  double moved(double u, double change) const;

  const dnrbCurve* curve_;
  const double* point_;
  double enough_;
  dnrbCurveDistance distance_;
  void* data_;
  double range_[2];
};

Trial Descent::run(double start) const {
  // Largest number of steps: ten of the longest ones cross the whole curve, and as many remain for
  // the approach to the point.
  constexpr int kMaxSteps = 20;
  constexpr double kLongestStep = 0.1;  // of the parameter range
  // The search ends when a step reduces the squared distance to the point by less than this factor
  // times the squared tolerance. Outside the tolerance, such a step leads less than 1e-4 tolerances
  // nearer.
  constexpr double kSmallestGain = 1e-4;
  // The search ends when the curve is almost perpendicular to the line from it to the point. This
  // is the limit for the squared cosine of the angle between them. Less than 2e-5 of the distance
  // to the point is then left to go along the curve.
  constexpr double kRightAngle = 3e-10;
  const double longest = kLongestStep * (range_[1] - range_[0]);

  Trial best = evaluate(std::clamp(start, range_[0], range_[1]));
  double change = 0;
  bool worse = false;
  for (int step = 0; step < kMaxSteps && !reached(best); step++) {
    if (worse) {
      change /= 2;
    } else {
      const dmdVector offset = dmdVector(best.derivatives[0]) - point_;
      const double speed = squaredLength(best.derivatives[1]);
      const double slope = dot(best.derivatives[1], offset);
      if (speed * squaredLength(offset) * kRightAngle >= slope * slope) break;
      const double bend = speed + dot(best.derivatives[2], offset);
      change = std::clamp(-slope / (bend > 0 ? bend : speed), -longest, longest);
    }
    const Trial next = evaluate(moved(best.u, change));
    const double gain = best.measure - next.measure;
    worse = gain < 0;
    if (!worse) best = next;
    if (std::abs(gain) < kSmallestGain * enough_) break;
  }
  // Call the caller's function once more for the point found, as it may keep data of its last call.
  if (worse && distance_) distance_(curve_, point_, best.derivatives[0], data_);
  return best;
}

double Descent::moved(double u, double change) const {
  u += change;
  if (curve_->closure == DNRB_CLOSED) {
    if (u < range_[0]) u += range_[1] - range_[0];
    if (u > range_[1]) u -= range_[1] - range_[0];
  }
  return std::clamp(u, range_[0], range_[1]);
}

}  // namespace

dnrbCurveSampleTable* dnrbCurveSampleTableCreate(const dnrbCurve* curve) {
  const dnrbKnotVector* vector = curve->knotVector;
  const auto order = static_cast<int32_t>(vector->order);
  const double* knots = vector->knots;
  const int32_t end = vector->knotCount - order;
  int32_t spans = 0;
  for (int32_t i = order - 1; i < end; i++) spans += knots[i] != knots[i + 1];

  auto* table = static_cast<dnrbCurveSampleTable*>(dpgMalloc(sizeof(dnrbCurveSampleTable)));
  table->count = order * spans + 1;
  table->parameters = static_cast<double*>(dpgMalloc(sizeof(double) * table->count));
  table->points = static_cast<double(*)[3]>(dpgMalloc(sizeof(double[3]) * table->count));
  double* parameter = table->parameters;
  *parameter++ = knots[order - 1];
  for (int32_t i = order - 1; i < end; i++) {
    if (knots[i] == knots[i + 1]) continue;
    const double step = (knots[i + 1] - knots[i]) / order;
    for (int32_t k = order - 1; k >= 0; k--) *parameter++ = knots[i + 1] - k * step;
  }
  for (int32_t j = 0; j < table->count; j++) {
    dnrbCurveGetPoint(curve, table->parameters[j], table->points[j]);
  }
  return table;
}

void dnrbCurveSampleTableDelete(dnrbCurveSampleTable* table) {
  if (!table) return;
  free(table->parameters);
  free(table->points);
  free(table);
}

void dnrbCurveGetNearestSample(dnrbCurve* curve, const double point[3], double* parameter) {
  if (!curve->samples) curve->samples = dnrbCurveSampleTableCreate(curve);
  assert(samplesAreCurrent(curve));
  const dnrbCurveSampleTable* table = curve->samples;
  int32_t nearest = 0;
  double smallest = std::numeric_limits<double>::infinity();
  for (int32_t i = 0; i < table->count; i++) {
    const double distance = squaredLength(dmdVector(table->points[i]) - point);
    if (distance < smallest) {
      smallest = distance;
      nearest = i;
    }
  }
  *parameter = table->parameters[nearest];
}

int dnrbCurveFindParameter(dnrbCurve* curve, double tolerance, dnrbCurveDistance distance,
                           void* data, const double* start, const double point[3],
                           double* parameter, double curvePoint[3]) {
  const Descent descent(curve, point, tolerance, distance, data);
  double u;
  if (start) {
    u = *start;
  } else {
    dnrbCurveGetNearestSample(curve, point, &u);
  }
  Trial best = descent.run(u);

  // The nearest sample may be on another part of the curve than the nearest point. So each part
  // between two samples is searched if it can contain a nearer point.
  if (!start && !distance && !descent.reached(best)) {
    // Between two samples, the curve is expected to be at most this many times as long as the
    // straight line between them. An arc of 86 degrees has this ratio.
    constexpr double kArc = 1.1;
    const dnrbCurveSampleTable* table = curve->samples;
    double before = length(dmdVector(table->points[0]) - point);
    for (int32_t i = 1; i < table->count && !descent.reached(best); i++) {
      const dmdVector chord = dmdVector(table->points[i]) - table->points[i - 1];
      const dmdVector way = dmdVector(point) - table->points[i - 1];
      const double after = length(way - chord);
      const double least = (before + after - kArc * length(chord)) / 2;
      before = after;
      const double* ends = table->parameters + i - 1;
      if (least >= std::sqrt(best.measure) || (ends[0] <= best.u && best.u <= ends[1])) continue;
      const double size = squaredLength(chord);
      const double share = size == 0 ? 0 : std::clamp(dot(way, chord) / size, 0.0, 1.0);
      const Trial other = descent.run(ends[0] + share * (ends[1] - ends[0]));
      if (other.measure < best.measure) best = other;
    }
  }
  *parameter = best.u;
  std::copy_n(best.derivatives[0], 3, curvePoint);
  return 1;
}
