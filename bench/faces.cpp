// Triangles for exact faces: this system's kernel beside the open-source kernel that Debian
// packages. Prints one table:
//
//   bench_faces            all shapes
//   bench_faces TEXT       those whose name contains the text
//   bench_faces --growth   this kernel alone on outlines and rows of holes of doubling size
//
// Both get the same faces and limits. Then the side with the larger measured error is given a
// smaller chord height until it comes as close as the other one. Times are the median of runs taken
// in turns, in milliseconds of processor time.
#include <time.h>

#include <algorithm>
#include <cstdio>
#include <cstring>

#include "faces/quality.h"
#include "faces/shapes.h"

double processorTime() {
  timespec now;
  clock_gettime(CLOCK_THREAD_CPUTIME_ID, &now);
  return now.tv_sec + 1e-9 * now.tv_nsec;
}

namespace {

constexpr int kRuns = 11;

using Mesher = BenchMesh (*)(const TopoDS_Shape&, double chord);

double median(std::vector<double> values) {
  std::nth_element(values.begin(), values.begin() + values.size() / 2, values.end());
  return values[values.size() / 2];
}

struct Side {
  const char* name;
  Mesher mesh;
  double chord;
  double error = 0;
  std::vector<double> seconds = {}, checkSeconds = {};

  void run(const TopoDS_Shape& shape) {
    const BenchMesh result = mesh(shape, chord);
    seconds.push_back(result.seconds);
    checkSeconds.push_back(result.checkSeconds);
  }
};

// Where the error falls in steps, as the number of triangles does, it may end a little below.
void refineTo(double error, const TopoDS_Shape& shape, Side* side) {
  constexpr double kEqual = 1.05;
  constexpr int kMostRounds = 20;
  for (int i = 0; i < kMostRounds && side->error > kEqual * error; i++) {
    side->chord *= std::clamp(error / side->error, 0.5, 0.95);
    side->error = measureError(shape, side->mesh(shape, side->chord));
  }
}

void printHeader() {
  std::printf("%-26s %5s %-10s %9s %8s %9s %8s %9s %8s %7s %6s %9s %5s %6s %6s\n", "face", "chord",
              "kernel", "error", "asked", "error", "ms", "check ms", "triang.", "longest", "angle",
              "area", "open", "faster", "triang.");
}

// The last columns: how many times the comparator's time, and its number of triangles, ours is.
void compare(const BenchShape& shape, double chord) {
  Side sides[2] = {{"this", meshWithKernel, chord}, {"comparator", meshWithComparator, chord}};
  double asGiven[2];
  for (int i = 0; i < 2; i++) {
    sides[i].error = asGiven[i] = measureError(shape.shape, sides[i].mesh(shape.shape, chord));
  }
  refineTo(std::min(asGiven[0], asGiven[1]), shape.shape, &sides[asGiven[0] < asGiven[1]]);
  for (int run = 0; run < kRuns; run++) {
    for (Side& side : sides) side.run(shape.shape);
  }
  Quality quality[2];
  for (int i = 0; i < 2; i++) {
    const Side& side = sides[i];
    quality[i] = measure(shape.shape, side.mesh(shape.shape, side.chord), kTolerance * chord);
    const Quality& q = quality[i];
    std::printf("%-26s %5g %-10s %9.5f %8.5f %9.5f %8.3f %9.3f %8zu %7.2f %6.2f %9.1e", shape.name,
                chord, side.name, asGiven[i], side.chord, q.error, 1e3 * median(side.seconds),
                1e3 * median(side.checkSeconds), q.triangles, q.longestEdge, q.smallestAngle,
                q.area);
    std::printf(shape.isSolid ? " %5zu" : "     -", q.openSides);
    if (i == 1) {
      std::printf(" %6.2f %6.2f", median(sides[1].seconds) / median(sides[0].seconds),
                  double(quality[1].triangles) / quality[0].triangles);
    }
    std::printf("\n");
  }
  std::fflush(stdout);
}

}  // namespace

int main(int argc, char** argv) {
  const char* wanted = argc > 1 ? argv[1] : "";
  printHeader();
  for (const BenchShape& shape : makeShapes()) {
    if (!std::strstr(shape.name, wanted)) continue;
    for (const double chord : {0.1, 0.01}) compare(shape, chord);
  }
}
