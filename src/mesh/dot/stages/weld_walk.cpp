#include "mesh/dot/stages/weld_walk.h"

#include <algorithm>
#include <cmath>

#include "mesh/dot/stages/boundary.h"
#include "mesh/dot/stages/coord_edit.h"
#include "mesh/dot/stages/near_search.h"
#include "mesh/dot/stages/stage.h"

namespace {

// Positions are merged if they are closer than the join distance, multiplied by this. Without this
// factor, some of the remaining triangles would be slightly thinner than the join distance.
constexpr double kJoinSlack = 1.1;

// Cosine of 110 degrees; a boundary that turns by more isn't followed.
constexpr double kCosBack = -0.34;

// Bits in dotCoord::mark for positions that ZipWalk has already passed on its way along the two
// boundaries of a crack: kPassedA on the first boundary, kPassedB on the second one.
constexpr uint64_t kPassedA = uint64_t{1} << 62;
constexpr uint64_t kPassedB = uint64_t{1} << 63;

double cosineOf(const dmdVector& a, const dmdVector& b) {
  return dot(a, b) / std::sqrt(squaredLength(a) * squaredLength(b));
}

class ZipWalk {
 public:
  ZipWalk(dotOctree* octree, float distance, dotCoord* p, dotCoord* a, dotCoord* q, dotCoord* b,
          const dotWeldParameters& parameters, std::vector<dotWeldOperation>* operations)
      : octree_(octree),
        distance_(distance),
        p_(p),
        q_(q),
        a_(a),
        b_(b),
        firstQ_(q),
        firstB_(b),
        parameters_(parameters),
        operations_(operations) {
    for (const dotWeldOperation& o : *operations) pass(o);
  }
  ~ZipWalk() {
    for (const dotWeldOperation& o : *operations_) {
      o.a->mark &= ~kPassedA;
      o.b->mark &= ~kPassedB;
    }
  }

  bool run() {
    while (step_ == kGoOn && q_ != b_) {
      dotWeldOperation operation = {DOT_WELD_INSERT, q_, b_, {}};
      if (!choose(&operation)) break;
      const bool isLast = state_ == kLast;
      if (operation.type == DOT_WELD_INSERT ? q_->mark & kPassedA : b_->mark & kPassedB) {
        return true;
      }
      operations_->push_back(operation);
      pass(operation);
      if (isLast) break;
      if (operation.type == DOT_WELD_INSERT) {
        state_ = kZip;
        advanceFirst();
      } else {
        advanceSecond(operation.type == DOT_WELD_JOIN_END);
      }
    }
    return step_ == kReturned;
  }

 private:
  enum State { kZip, kLast, kPassJoined };
  enum Step { kGoOn, kStop, kReturned };

  static void pass(const dotWeldOperation& o) {
    if (o.type == DOT_WELD_INSERT) {
      o.a->mark |= kPassedA;
    } else {
      o.b->mark |= kPassedB;
    }
  }

  // Chooses what to do with the next positions of the two boundaries: insert, move or merge them.
  // Returns false if the boundaries diverge here.
  bool choose(dotWeldOperation* operation) const {
    if (dotTriangleExists(distance_, p_, q_, b_) || dotTriangleExists(distance_, q_, a_, b_)) {
      return false;
    }
    const double weldDist = parameters_.weldDist, joinDist = kJoinSlack * parameters_.joinDist;
    const dmdVector p = dotCoordPosition(p_), q = dotCoordPosition(q_), b = dotCoordPosition(b_);
    const dmdVector d = q - p, e = b - dotCoordPosition(a_);
    const double dd = squaredLength(d), ee = squaredLength(e);
    if (!(dd > 0) || !(ee > 0)) return false;

    const double t = dot(b - p, d) / dd;
    const dmdVector foot = p + t * d;
    const bool reachesP = length(b - p) <= weldDist, reachesQ = length(b - q) <= weldDist;
    const bool nearQ =
        reachesQ && (length(q - foot) <= joinDist || (turnsAt(p_, q_) && turnsAt(a_, b_)));
    if (state_ == kPassJoined || (t > 1 && !nearQ && state_ != kLast)) {
      const dmdVector off = state_ == kPassJoined ? d : q - dotCoordPosition(a_);
      const double along = dot(off, e);
      operation->type = DOT_WELD_INSERT;
      return squaredLength(off) - along * along / ee <= weldDist * weldDist;
    }

    if (!(length(b - foot) <= weldDist)) return false;
    if (t < 0) {
      operation->type = DOT_WELD_JOIN_START;
      return reachesP;
    }
    if (t < 0.5 && length(p - foot) <= joinDist && reachesP) {
      operation->type = DOT_WELD_JOIN_START;
      return true;
    }
    if (t >= 0.5 && nearQ) {
      operation->type = DOT_WELD_JOIN_END;
      return cosineOf(d, e) >= parameters_.cosFollow;
    }
    if (state_ == kLast) return false;
    operation->type = DOT_WELD_MOVE;
    operation->pos[0] = static_cast<float>(foot.x);
    operation->pos[1] = static_cast<float>(foot.y);
    operation->pos[2] = static_cast<float>(foot.z);
    return t <= 0.1 || cosineOf(d, e) >= parameters_.cosFollow;
  }

  // Whether the boundary that runs from p to q has a corner or its end at q.
  bool turnsAt(const dotCoord* p, dotCoord* q) const {
    const dotCoord* next = dotCoordNextBoundary(distance_, p, q, q, false, parameters_);
    return !next || !(cosineOf(dotCoordPosition(next) - dotCoordPosition(q),
                               dotCoordPosition(q) - dotCoordPosition(p)) >= parameters_.cosFollow);
  }

  void advanceFirst() {
    dotCoord* next = dotCoordNextBoundary(distance_, p_, q_, q_, false, parameters_);
    if (!next) {
      state_ = kLast;
    } else if (next == a_) {
      step_ = kStop;
    } else if (next == firstQ_ && b_ == firstB_) {
      step_ = kReturned;
    } else {
      p_ = q_;
      q_ = next;
      check();
    }
  }

  void advanceSecond(bool joinedEnd) {
    dotCoord* next = dotCoordNextBoundary(distance_, a_, b_, b_, false, parameters_);
    if (!next) {
      step_ = kStop;
    } else if (next == p_) {
      operations_->back().type = DOT_WELD_JOIN_START;
      step_ = kStop;
    } else if (next == firstB_ && q_ == firstQ_) {
      step_ = kReturned;
    } else {
      a_ = b_;
      b_ = next;
      if (joinedEnd) {
        state_ = kPassJoined;
      } else {
        check();
      }
    }
  }

  // Decides whether the walk along the two boundaries of a crack goes on. It stops if the
  // boundaries diverge, or if a third boundary is nearer to the second one than the first one is.
  void check() {
    const dmdVector a = dotCoordPosition(a_), e = dotCoordPosition(b_) - a;
    const dmdVector p = dotCoordPosition(p_), q = dotCoordPosition(q_);
    step_ = kStop;
    if (!(cosineOf(q - p, e) >= parameters_.cosFollow)) return;
    step_ = kGoOn;

    const double from = std::max(0.0, dot(p - a, e) / squaredLength(e));
    const double to = std::min(1.0, dot(q - a, e) / squaredLength(e));
    dotCoord* r = dotOctreeFindNearSegment(octree_, distance_, a_, b_, from, to,
                                           parameters_.weldDist, nullptr);
    if (!r || r == p_ || r == q_) return;
    dotCoord* s = dotCoordNextBoundary(distance_, a_, b_, r, true, parameters_);
    if (!s) return;
    const dotTriangle* second = dotCoordFindEdgeTriangle(distance_, a_, b_);
    const dotTriangle* third = dotCoordFindEdgeTriangle(distance_, r, s);
    if (second && third && !dotTriangleLiesBetween(second, a_, b_, r, s, e) &&
        !dotTriangleLiesBetween(third, a_, b_, r, s, e)) {
      step_ = kStop;
    }
  }

  dotOctree* octree_;
  float distance_;
  dotCoord* p_;  // the edge p-q on the first boundary
  dotCoord* q_;
  dotCoord* a_;  // the edge a-b on the second boundary
  dotCoord* b_;
  dotCoord* firstQ_;
  dotCoord* firstB_;
  const dotWeldParameters& parameters_;
  State state_ = kZip;
  Step step_ = kGoOn;
  std::vector<dotWeldOperation>* operations_;
};

}  // namespace

bool dotWeldZipWalk(dotOctree* octree, float distance, dotCoord* p, dotCoord* a, dotCoord* q,
                    dotCoord* b, const dotWeldParameters& parameters,
                    std::vector<dotWeldOperation>* operations) {
  return ZipWalk(octree, distance, p, a, q, b, parameters, operations).run();
}

dotCoord* dotCoordNextBoundary(float distance, const dotCoord* p, const dotCoord* q, dotCoord* at,
                               bool eitherWay, const dotWeldParameters& parameters) {
  const dmdVector direction = dotCoordPosition(q) - dotCoordPosition(p);
  const dmdVector from = dotCoordPosition(at);
  double best = eitherWay ? parameters.cosAlign : kCosBack;
  dotCoord* result = nullptr;
  for (const dotBoundaryEdge& edge : dotCoordGetBoundary(distance, at)) {
    const double cosine = cosineOf(dotCoordPosition(edge.end) - from, direction);
    if (!((eitherWay ? std::fabs(cosine) : cosine) > best)) continue;
    best = eitherWay ? std::fabs(cosine) : cosine;
    result = edge.end;
  }
  return result;
}

namespace {

// Returns the offset of a point from the edge p-q, perpendicular to `direction`. It is measured
// from the end of the edge that is nearer along this direction.
dmdVector offset(const dmdVector& from, const dotCoord* p, const dotCoord* q,
                 const dmdVector& direction) {
  const dmdVector toP = from - dotCoordPosition(p), toQ = from - dotCoordPosition(q);
  const bool useP = std::fabs(dot(toP, direction)) <= std::fabs(dot(toQ, direction));
  return cross(useP ? toP : toQ, direction);
}

}  // namespace

bool dotTriangleLiesBetween(const dotTriangle* triangle, const dotCoord* p, const dotCoord* q,
                            const dotCoord* a, const dotCoord* b, const dmdVector& direction) {
  const dmdVector centre = (1.0 / 3) * (dotCoordPosition(triangle->corners[0]->coord) +
                                        dotCoordPosition(triangle->corners[1]->coord) +
                                        dotCoordPosition(triangle->corners[2]->coord));
  return dot(offset(centre, p, q, direction), offset(centre, a, b, direction)) < 0;
}
