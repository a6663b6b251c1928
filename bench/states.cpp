// Measures whole conversions of a flat assembly with combined states, which are views that its
// author has saved. The stand-in host runs in this process.
//
// Each combined state has its own explode state (components moved apart) and its own simplified
// representation (components left out), each of which refers to `entries` components. The time must
// depend on the content of the states only: 50 states with a few components take the same
// additional time with a thousand instances as with a hundred thousand.
//
// Times are processor time, without the time for reading the model files.
#include <benchmark/benchmark.h>

#include <filesystem>
#include <nlohmann/json.hpp>
#include <string>

#include "conversion.h"

namespace {

using nlohmann::json;

json makeAssembly(int instances, int states, int entries) {
  constexpr int kFirst = 10;  // id of the first component
  json top;
  for (int i = 0; i < instances; i++) {
    top["components"].push_back(
        {{"id", kFirst + i}, {"model", "wedge.prt"}, {"at", {i % 100 * 50, i / 100 * 50, 0}}});
  }
  for (int i = 0; i < states; i++) {
    const std::string number = std::to_string(i);
    json rules = json::object(), moves = json::object();
    for (int k = 0; k < entries; k++) {  // spreads the entries over the assembly
      const std::string id = std::to_string(kFirst + (i + 7919LL * k) % instances);
      rules[id] = "exclude";
      moves[id] = {0, 0, 100};
    }
    top["representations"].push_back({{"id", i + 1}, {"name", "REP" + number}, {"rules", rules}});
    top["explodes"].push_back({{"id", i + 1}, {"name", "APART" + number}, {"moves", moves}});
    top["combined"].push_back({{"id", i + 1},
                               {"name", "ALL" + number},
                               {"representation", "REP" + number},
                               {"explode", "APART" + number}});
  }
  return top;
}

void states(benchmark::State& state, const char* byFunctions) {
  const std::string settings = "-Dradapter/outputAuthorState\n1\n-Dradapter/useViewManagerTK\n" +
                               std::string(byFunctions) + "\n";
  const TestFolder folder;
  std::filesystem::create_directory(folder.path + "output");
  folder.write("models/wedge.prt", R"({"points": [[0, 0, 0], [40, 0, 0], [0, 30, 0]],
                                       "faces": [{"id": 1, "corners": [0, 1, 2]}]})");
  folder.write("models/top.asm",
               makeAssembly(static_cast<int>(state.range(0)), static_cast<int>(state.range(1)),
                            static_cast<int>(state.range(2)))
                   .dump());
  host::session.directory = folder.path + "models/";
  for (auto _ : state) {
    host::Model* top = nullptr;
    host::retrieveModel("top", ZEM_MDL_ASSEMBLY, &top);
    const double begin = processorTime();
    if (!top || !convert(folder, settings)) {
      state.SkipWithError("the conversion failed");
      break;
    }
    state.SetIterationTime(processorTime() - begin);
  }
}

void sizes(benchmark::internal::Benchmark* benchmark) {
  benchmark->UseManualTime()
      ->Unit(benchmark::kMillisecond)
      ->ArgNames({"instances", "states", "entries"})
      ->Args({1000, 0, 0})
      ->Args({1000, 50, 20})
      ->Args({100000, 0, 0})
      ->Args({100000, 50, 20})
      ->Args({100000, 50, 2000});
}
BENCHMARK_CAPTURE(states, by_functions, "1")->Apply(sizes);
BENCHMARK_CAPTURE(states, by_neutral_data, "0")->Apply(sizes);

}  // namespace
