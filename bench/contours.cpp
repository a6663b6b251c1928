// Measures exact faces with many edges, in whole conversions. The stand-in host runs in this
// process.
//
// Ten times as many edges should take at most twelve times as long. They take ten times as many
// instructions; the rest of the time is spent on memory that no longer fits into the caches. Times
// are processor time, without the time for reading the model files.
#include <benchmark/benchmark.h>

#include <cmath>
#include <filesystem>
#include <nlohmann/json.hpp>
#include <string>

#include "conversion.h"
#include "ratios.h"

namespace {

using nlohmann::json;

// Returns the model of a thin disc with two faces, each of which has `edges` edges. The host
// supplies only one triangle for each face, so only the contours take time.
json makeDisc(int edges) {
  const auto cornerAt = [=](int i) {
    const double angle = 2 * M_PI * (i % edges) / edges;
    return json{100 * std::cos(angle), 100 * std::sin(angle), 0};
  };
  json disc, along, against;
  for (int i = 0; i < edges; i++) {
    disc["edges"].push_back({{"id", i + 1}, {"line", {cornerAt(i), cornerAt(i + 1)}}});
    along.push_back(i + 1);
    against.push_back(i - edges);
  }
  const json mesh = {{"points", {{100, 0, 0}, {0, 100, 0}, {-100, 0, 0}}},
                     {"normals", {{0, 0, 1}, {0, 0, 1}, {0, 0, 1}}},
                     {"triangles", {{0, 1, 2}}}};
  for (const bool isReversed : {false, true}) {
    disc["faces"].push_back({{"id", isReversed ? 12 : 11},
                             {"surface", {{"plane", true}}},
                             {"reversed", isReversed},
                             {"contours", {isReversed ? against : along}},
                             {"mesh", mesh}});
  }
  return disc;
}

void contours(benchmark::State& state) {
  const TestFolder folder;
  std::filesystem::create_directory(folder.path + "output");
  folder.write("models/disc.prt", makeDisc(static_cast<int>(state.range(0))).dump());
  folder.write("models/top.asm", R"({"components": [{"id": 10, "model": "disc.prt"}]})");
  host::session.directory = folder.path + "models/";
  for (auto _ : state) {
    host::Model* top = nullptr;
    host::retrieveModel("top", ZEM_MDL_ASSEMBLY, &top);
    const double begin = processorTime();
    if (!top || !convert(folder, "-Dradapter/outputAnalytical\n1\n")) {
      state.SkipWithError("the conversion failed");
      break;
    }
    state.SetIterationTime(processorTime() - begin);
  }
}
BENCHMARK(contours)
    ->UseManualTime()
    ->Unit(benchmark::kMillisecond)
    ->Arg(1000)
    ->Arg(10000)
    ->Arg(100000);

}  // namespace

int main(int argc, char** argv) {
  return runWithRatios(argc, argv,
                       {{"contours/100000/manual_time", "contours/10000/manual_time", 12}});
}
