// How much longer the code's own operations take than what they are compared with.
//
//   int main(int argc, char** argv) {
//     return runWithRatios(argc, argv, {{"existence", "existenceByAccess", 2}});
//   }
//
// runs the program's benchmarks and prints such a line at the end:
//
//   existence takes 1.6 times as long as existenceByAccess (aim: 2)
//
// The comparison uses processor time and the fastest run of each benchmark, so
// --benchmark_repetitions=9 helps on a busy machine.
#pragma once

#include <benchmark/benchmark.h>

#include <algorithm>
#include <cstdio>
#include <map>
#include <string>
#include <vector>

// Two benchmarks to be compared, and the greatest ratio that their times should have. A name such
// as "list" stands for all arguments that both benchmarks have: list/10 is compared with
// listByCalls/10.
struct Comparison {
  std::string name;
  std::string peer;
  double aim;
};

class FastestRuns : public benchmark::ConsoleReporter {
 public:
  void ReportRuns(const std::vector<Run>& runs) override {
    for (const Run& run : runs) {
      if (run.run_type != Run::RT_Iteration || run.error_occurred) continue;
      const std::string name = run.benchmark_name();
      const double time =
          name.ends_with("/manual_time") ? run.GetAdjustedRealTime() : run.GetAdjustedCPUTime();
      const auto [known, isNew] = times_.try_emplace(name, time);
      if (!isNew) known->second = std::min(known->second, time);
    }
    ConsoleReporter::ReportRuns(runs);
  }

  void print(const Comparison& comparison) const {
    for (const auto& [name, time] : times_) {
      if (!name.starts_with(comparison.name)) continue;
      const std::string arguments = name.substr(comparison.name.size());
      const auto peer = times_.find(comparison.peer + arguments);
      if (peer == times_.end() || (!arguments.empty() && arguments[0] != '/')) continue;
      std::printf("%s takes %.1f times as long as %s (aim: %g)\n", name.c_str(),
                  time / peer->second, peer->first.c_str(), comparison.aim);
    }
  }

 private:
  std::map<std::string, double> times_;
};

inline int runWithRatios(int argc, char** argv, const std::vector<Comparison>& comparisons) {
  benchmark::Initialize(&argc, argv);
  if (benchmark::ReportUnrecognizedArguments(argc, argv)) return 1;
  FastestRuns runs;
  benchmark::RunSpecifiedBenchmarks(&runs);
  for (const Comparison& comparison : comparisons) runs.print(comparison);
  return 0;
}
