// Compares the tessellation of exact faces by this system's kernel with that of the open-source
// kernel in Debian (the comparator). Prints one table:
//
//   bench_faces            all shapes
//   bench_faces TEXT       shapes whose name contains the text
//   bench_faces --growth [TEXT]
//                          only this system's kernel, with faces of doubling size
//
// Both kernels get the same faces and limits, but observe the limits differently. So the comparator
// runs a second time, with the chord height at which its largest error equals that of this kernel.
// The last columns are the time and the number of triangles of this second run, divided by those of
// this kernel.
//
// Times are medians of several runs, in milliseconds of processor time. "check" is the time that
// this kernel needs beforehand if the edges of the faces are given only in space. "area" is the
// relative deviation of the area. "unequal" is the number of triangle sides in a solid without an
// exactly equal counterpart, "open" the number of those without one within the tolerance.
#include <time.h>

#include <algorithm>
#include <cmath>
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

size_t countTriangles(const BenchMesh& mesh) {
  size_t count = 0;
  for (const auto& face : mesh.faces) count += face.size();
  return count;
}

struct Row {
  const char* kernel;
  Mesher mesh;
  double chord;
  std::vector<double> seconds = {}, checkSeconds = {};

  void run(const TopoDS_Shape& shape) {
    const BenchMesh result = mesh(shape, chord);
    seconds.push_back(result.seconds);
    checkSeconds.push_back(result.checkSeconds);
  }
};

// Returns the largest chord height for the comparator (the other kernel) at which its error isn't
// greater than `error`. The chord height is the allowed distance between the triangles and the
// surface. The search starts at `chord`.
double findEqualChord(const TopoDS_Shape& shape, double chord, double error) {
  constexpr double kRange = 16, kEqual = 1.02;
  constexpr int kSteps = 8;
  const auto isFineEnough = [&](double at) {
    return measureError(shape, meshWithComparator(shape, at)) <= kEqual * error;
  };
  double low = chord / kRange, high = chord * kRange;
  for (int i = 0; i < kSteps; i++) {
    const double middle = i == 0 ? chord : std::sqrt(low * high);
    (isFineEnough(middle) ? low : high) = middle;
  }
  return low;
}

void printHeader() {
  std::printf("%-26s %-14s %8s %8s %9s %8s %9s %8s %6s %9s %7s %5s %7s %6s\n", "face", "kernel",
              "chord", "error", "ms", "check", "triangles", "longest", "angle", "area", "unequal",
              "open", "faster", "fewer");
}

void printRow(const BenchShape& shape, const Row& row, const Quality& q) {
  std::printf("%-26s %-14s %8.4g %8.5f %9.3f %8.3f %9zu %8.2f %6.2f %9.1e", shape.name, row.kernel,
              row.chord, q.error, 1e3 * median(row.seconds), 1e3 * median(row.checkSeconds),
              q.triangles, q.longestEdge, q.smallestAngle, q.area);
  if (shape.isSolid) {
    std::printf(" %7zu %5zu", q.unequalSides, q.openSides);
  } else {
    std::printf(" %7s %5s", "-", "-");
  }
}

// Divides one shape into triangles, with this system's geometry kernel and with another one, the
// comparator, and prints the results. `chord` is the allowed distance between the triangles and the
// surface. Returns how many times faster this system's kernel is when both have the same error.
double compare(const BenchShape& shape, double chord) {
  const double error = measureError(shape.shape, meshWithKernel(shape.shape, chord));
  Row rows[] = {{"this", meshWithKernel, chord},
                {"comparator", meshWithComparator, chord},
                {"at equal error", meshWithComparator, findEqualChord(shape.shape, chord, error)}};
  for (int run = 0; run < kRuns; run++) {
    for (Row& row : rows) row.run(shape.shape);
  }
  Quality quality[3];
  for (int i = 0; i < 3; i++) {
    if (i > 0) std::printf("\n");
    quality[i] = measure(shape.shape, rows[i].mesh(shape.shape, rows[i].chord), kTolerance * chord);
    printRow(shape, rows[i], quality[i]);
  }
  const double faster = median(rows[2].seconds) / median(rows[0].seconds);
  std::printf(" %7.2f %6.2f\n", faster, double(quality[2].triangles) / quality[0].triangles);
  std::fflush(stdout);
  return faster;
}

// Prints the times for faces of growing size. Each shape has twice as many corners, holes or
// triangles as the one before. `wanted` selects shapes by a part of their name.
void printGrowth(const char* wanted) {
  const auto print = [wanted](const char* what, int size, const TopoDS_Shape& shape, double chord) {
    if (!std::strstr(what, wanted)) return;
    std::vector<double> seconds, checkSeconds;
    size_t triangles = 0;
    for (int run = 0; run < kRuns; run++) {
      const BenchMesh mesh = meshWithKernel(shape, chord);
      seconds.push_back(mesh.seconds);
      checkSeconds.push_back(mesh.checkSeconds);
      triangles = countTriangles(mesh);
    }
    std::printf("%-18s %7d %9zu %10.3f %10.3f %8.3f\n", what, size, triangles,
                1e3 * median(seconds), 1e3 * median(checkSeconds),
                1e6 * median(seconds) / triangles);
    std::fflush(stdout);
  };
  std::printf("%-18s %7s %9s %10s %10s %8s\n", "face", "size", "triang.", "ms", "check ms",
              "us each");
  for (int corners = 1000; corners <= 64000; corners *= 2) {
    print("outline corners", corners, makeStar(corners), 0.1);
  }
  for (int holes = 128; holes <= 8192; holes *= 2) print("holes", holes, makeSieve(holes), 0.1);
  const TopoDS_Shape wave = makeWave();
  for (int fineness = 1; fineness <= 64; fineness *= 2) {
    print("NURB fineness", fineness, wave, 0.1 / fineness);
  }
}

}  // namespace

int main(int argc, char** argv) {
  const char* wanted = argc > 1 ? argv[1] : "";
  if (!std::strcmp(wanted, "--growth")) {
    printGrowth(argc > 2 ? argv[2] : "");
    return 0;
  }
  printHeader();
  std::vector<double> ratios;
  for (const BenchShape& shape : makeShapes()) {
    if (!std::strstr(shape.name, wanted)) continue;
    for (const double chord : shape.chords) ratios.push_back(compare(shape, chord));
  }
  if (ratios.empty()) return 1;
  std::printf("\nFaster by %.1f in the median, by %.1f at least\n", median(ratios),
              *std::min_element(ratios.begin(), ratios.end()));
}
