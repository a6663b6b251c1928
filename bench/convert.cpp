// Measures whole conversions. The stand-in host and the plug-in run in this process, and the models
// are created in memory.
//
// Times are compared with zlib: `per_deflate` is the time of the conversion divided by the time
// that zlib alone needs to compress the same sections on one core. So the result hardly depends on
// the load of the machine. `cpu_per_deflate` is the same ratio for the processor time of all cores.
// Aims:
//   per_deflate at most 1.5 for 40 parts; ten times as many parts take ten times as long but
//   need no more memory; a further instance of a known part takes some microseconds
//
// `memory` is the peak of memory use minus the memory that the models take in the host.
#include <benchmark/benchmark.h>
#include <malloc.h>
#include <zlib.h>

#include <chrono>
#include <cmath>
#include <filesystem>
#include <fstream>
#include <iterator>
#include <memory>
#include <random>
#include <string>
#include <vector>

#include "conversion.h"
#include "host/standin/appearances.h"

namespace {

namespace fs = std::filesystem;
using host::Point;

// ---- Models

// The size of a test shape: a closed ring with waves. Its faces form a square pattern, and
// neighbouring faces share the points of their borders.
struct Shape {
  int faces;    // number of faces in each direction
  int squares;  // squares of a face in each direction; a square has two triangles

  int triangles() const { return faces * faces * squares * squares * 2; }
};

class Ring {
 public:
  Ring(unsigned seed, const Shape& shape) : shape_(shape), around_(shape.faces * shape.squares) {
    std::mt19937 random(seed);
    std::uniform_real_distribution<double> number(0, 1);
    phase_ = 6 * number(random);
    depth_ = 1 + number(random);
    waves_ = 3 + static_cast<int>(random() % 5);
  }

  std::shared_ptr<const host::Face::Mesh> face(int row, int column) const {
    const int squares = shape_.squares;
    auto mesh = std::make_shared<host::Face::Mesh>();
    for (int i = 0; i <= squares; i++) {
      for (int j = 0; j <= squares; j++) {
        mesh->points.push_back(at(row * squares + i, column * squares + j));
        mesh->normals.push_back(normal(row * squares + i, column * squares + j));
        if (i == squares || j == squares) continue;
        const int a = i * (squares + 1) + j, b = a + squares + 1;
        mesh->triangles.push_back({a, b, b + 1});
        mesh->triangles.push_back({a, b + 1, a + 1});
      }
    }
    return mesh;
  }

 private:
  Point at(int i, int j) const {
    const double u = 2 * M_PI * (i % around_) / around_, v = 2 * M_PI * (j % around_) / around_;
    const double radius = 12 + depth_ * std::sin(waves_ * u + phase_) * std::cos(2 * v);
    const double distance = 40 + radius * std::cos(v);
    return {distance * std::cos(u), distance * std::sin(u), radius * std::sin(v)};
  }

  Point normal(int i, int j) const {
    const Point a = at(i + 1, j), b = at(i + around_ - 1, j);
    const Point c = at(i, j + 1), d = at(i, j + around_ - 1);
    const Point u = {a[0] - b[0], a[1] - b[1], a[2] - b[2]};
    const Point v = {c[0] - d[0], c[1] - d[1], c[2] - d[2]};
    Point n = {u[1] * v[2] - u[2] * v[1], u[2] * v[0] - u[0] * v[2], u[0] * v[1] - u[1] * v[0]};
    const double length = std::hypot(n[0], n[1], n[2]);
    for (double& value : n) value /= length;
    return n;
  }

  Shape shape_;
  int around_;  // number of squares around the ring
  double phase_, depth_;
  int waves_;
};

// The triangles of a part: one mesh for each of its faces. Only four different sets of meshes
// exist, and the parts share them, so that many parts need little memory in the host.
using Meshes = std::vector<std::shared_ptr<const host::Face::Mesh>>;

std::vector<Meshes> makeMeshes(const Shape& shape) {
  std::vector<Meshes> made(4);
  for (unsigned i = 0; i < made.size(); i++) {
    const Ring ring(i + 1, shape);
    for (int row = 0; row < shape.faces; row++) {
      for (int column = 0; column < shape.faces; column++) {
        made[i].push_back(ring.face(row, column));
      }
    }
  }
  return made;
}

// Adds a model to those that the stand-in host has loaded. Also creates the model's file, which may
// be empty because nothing reads it.
host::Model* addModel(const TestFolder& folder, const std::string& fileName) {
  auto model = std::make_unique<host::Model>();
  host::readName(folder.write("models/" + fileName, ""), model.get());
  model->key = fileName;
  return (host::session.models[fileName] = std::move(model)).get();
}

std::string partName(int number) { return "part" + std::to_string(number) + ".prt"; }

host::Feature& addFeature(host::Model* model, int id, int type) {
  model->items[ZEM_ITEM_FEATURE][id].index = model->features.size();
  host::Feature& feature = model->features.emplace_back();
  feature.id = id;
  feature.type = type;
  return feature;
}

void addPart(const TestFolder& folder, int number, const Meshes& meshes) {
  host::Model* model = addModel(folder, partName(number));
  model->record<host::Appearances>().model = {
      host::appearanceOf({0.5, number % 100 / 100.0, number / 100 % 100 / 100.0}), {}};
  addFeature(model, 5, ZEM_FEAT_PROTRUSION);
  model->items[ZEM_ITEM_FEATURE][5].name = "BODY";
  for (const auto& mesh : meshes) {
    const int id = static_cast<int>(model->faces.size()) + 1;
    host::Item& item = model->items[ZEM_ITEM_SURFACE][id];
    item.feature = 5;
    item.index = model->faces.size();
    model->faces.push_back({model, id, mesh});
  }
}

// Adds an assembly with `parts` different parts and `instances` components, which use the parts in
// turn. Every tenth component gets a colour of its own.
void addAssembly(const TestFolder& folder, const std::vector<Meshes>& meshes, int parts,
                 int instances) {
  for (int i = 0; i < parts; i++) addPart(folder, i, meshes[i % meshes.size()]);
  host::Model* model = addModel(folder, "top.asm");
  for (int i = 0; i < instances; i++) {
    auto component = std::make_unique<host::Component>();
    component->file = partName(i % parts);
    component->model = host::session.models[component->file].get();
    component->model->users++;
    component->placement[12] = 110 * (i % 100);
    component->placement[13] = 110 * (i / 100);
    const int id = 10 + i;
    if (i % 10 == 0) {
      model->record<host::Appearances>().components[id] = {
          host::appearanceOf({1, i / 10 % 100 / 100.0, i / 1000 % 100 / 100.0}), {}};
    }
    addFeature(model, id, ZEM_FEAT_COMPONENT).component = std::move(component);
  }
}

// ---- Memory

// Returns the memory use of this process in megabytes: "VmRSS" is the current value, "VmHWM" the
// peak since resetPeak.
double memory(const std::string& key) {
  std::ifstream status("/proc/self/status");
  for (std::string word; status >> word;) {
    double kilobytes;
    if (word == key + ":" && status >> kilobytes) return kilobytes / 1024;
  }
  return 0;
}

void resetPeak() { std::ofstream("/proc/self/clear_refs") << 5; }

// ---- Comparison with zlib

// Decompresses the gzip data that begins at position `start` of `file`, the content of a file. Then
// compresses the result again and adds the time for that to `seconds`. Returns the length of the
// gzip data, or 0 if there is none.
size_t measureMember(const std::string& file, size_t start, double* seconds) {
  z_stream in = {}, out = {};
  in.next_in = reinterpret_cast<Bytef*>(const_cast<char*>(file.data() + start));
  in.avail_in = static_cast<uInt>(file.size() - start);
  if (inflateInit2(&in, 16 + MAX_WBITS) != Z_OK) return 0;
  std::string content;
  std::vector<Bytef> block(1 << 16);
  int status = Z_OK;
  while (status == Z_OK) {
    in.next_out = block.data();
    in.avail_out = static_cast<uInt>(block.size());
    status = inflate(&in, Z_NO_FLUSH);
    content.append(reinterpret_cast<char*>(block.data()), block.size() - in.avail_out);
  }
  const size_t length = in.total_in;
  inflateEnd(&in);
  if (status != Z_STREAM_END) return 0;

  const double begin = processorTime();
  deflateInit2(&out, Z_DEFAULT_COMPRESSION, Z_DEFLATED, 16 + MAX_WBITS, 8, Z_DEFAULT_STRATEGY);
  out.next_in = reinterpret_cast<Bytef*>(content.data());
  out.avail_in = static_cast<uInt>(content.size());
  do {
    out.next_out = block.data();
    out.avail_out = static_cast<uInt>(block.size());
  } while (deflate(&out, Z_FINISH) == Z_OK);
  deflateEnd(&out);
  *seconds += processorTime() - begin;
  return length;
}

// Returns the seconds that zlib needs to compress all files in the output folder, then empties the
// folder.
double measureDeflate(const std::string& folder) {
  double total = 0;
  for (const auto& entry : fs::recursive_directory_iterator(folder)) {
    if (!entry.is_regular_file()) continue;
    std::ifstream stream(entry.path(), std::ios::binary);
    const std::string file((std::istreambuf_iterator<char>(stream)), {});
    for (size_t at = file.find("\x1f\x8b\x08"); at != std::string::npos;
         at = file.find("\x1f\x8b\x08", at)) {
      const size_t length = measureMember(file, at, &total);
      at += length > 0 ? length : 1;
    }
  }
  fs::remove_all(folder);
  fs::create_directory(folder);
  return total;
}

// ---- Benchmarks

double now() {
  return std::chrono::duration<double>(std::chrono::steady_clock::now().time_since_epoch()).count();
}

void measure(benchmark::State& state, const std::string& settings) {
  const auto parts = static_cast<int>(state.range(0)), instances = static_cast<int>(state.range(1));
  const Shape shape = {static_cast<int>(state.range(2)), static_cast<int>(state.range(3))};
  const std::vector<Meshes> meshes = makeMeshes(shape);
  const TestFolder folder;
  fs::create_directory(folder.path + "output");
  double seconds = 0, processor = 0, deflated = 0, peak = 0;
  for (auto _ : state) {
    addAssembly(folder, meshes, parts, instances);
    malloc_trim(0);
    const double before = memory("VmRSS");
    resetPeak();
    const double begin = now(), processorBegin = processorTime();
    const bool isGood = convert(folder, settings);
    const double time = now() - begin;
    processor += processorTime() - processorBegin;
    peak = std::max(peak, memory("VmHWM") - before);
    state.SetIterationTime(time);
    seconds += time;
    if (!isGood) {
      state.SkipWithError("the conversion failed");
      break;
    }
    deflated += measureDeflate(folder.path + "output");
  }
  const auto passes = static_cast<double>(state.iterations());
  state.counters["triangles"] =
      benchmark::Counter(passes * parts * shape.triangles(), benchmark::Counter::kIsRate);
  state.counters["per_deflate"] = seconds / deflated;
  state.counters["cpu_per_deflate"] = processor / deflated;
  state.counters["cpu_ms"] = processor / passes * 1000;
  state.counters["memory"] = benchmark::Counter(peak * 1024 * 1024, benchmark::Counter::kDefaults,
                                                benchmark::Counter::kIs1024);
}

void assembly(benchmark::State& state) { measure(state, ""); }
BENCHMARK(assembly)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->ArgNames({"parts", "instances", "faces", "squares"})
    ->Args({4, 4, 20, 5})
    ->Args({40, 40, 20, 5})
    // The arguments are the number of different parts, the number of instances, the faces of a part
    // in each direction, and the squares of a face in each direction. First measure one part with a
    // growing number of instances.
    ->Args({1, 1, 20, 5})
    ->Args({1, 100000, 20, 5})
    // Measure many small parts, each with 4 x 4 faces, and then a single part with 63 x 63 faces.
    ->Args({200, 200, 4, 1})
    ->Args({2000, 2000, 4, 1})
    ->Args({1, 1, 63, 5});

void levels(benchmark::State& state) { measure(state, "-r" INSTALLATION "/recipe/levels.rcp\n"); }
BENCHMARK(levels)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->ArgNames({"parts", "instances", "faces", "squares"})
    ->Args({40, 40, 20, 5})
    ->Args({1, 1, 63, 5});

}  // namespace
