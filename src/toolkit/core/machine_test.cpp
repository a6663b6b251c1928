#include "toolkit/core/machine.h"

#include <gtest/gtest.h>
#include <unistd.h>

#include <fstream>
#include <string>

#include "toolkit/test_child.h"

namespace {

int64_t bootTimeOfTheKernel() {
  std::ifstream lines("/proc/stat");
  for (std::string word; lines >> word;) {
    int64_t time = 0;
    if (word == "btime" && lines >> time) return time;
  }
  return -1;
}

TEST(Machine, Facts) {
  EXPECT_EQ(btk_machine().facts.pageSize, sysconf(_SC_PAGESIZE));
  EXPECT_NEAR(btk_machine().bootTime, bootTimeOfTheKernel(), 2);
  EXPECT_EQ(btk_system_limit(5), 259);
  EXPECT_EQ(btk_system_limit(14), -1);
  EXPECT_EQ(btk_system_limit(-1), -1);
}

TEST(Machine, DISABLED_processors) {
  printf("%d %d", btk_num_processor_cores(), btk_num_cpu_threads());
}
TEST(Machine, SettingsForProcessors) {
  int32_t processors = 0;
  const int32_t cores = btk_count_processor_cores(&processors);
  EXPECT_GE(cores, 1);
  EXPECT_GE(processors, cores);
  const std::string found = std::to_string(cores) + " " + std::to_string(processors);
  const struct {
    const char* cores;
    const char* threads;
    std::string expected;
  } cases[] = {
      {"", "", found},
      {"0", "text", found},
      {"4", "2", "4 4"},  // there are at least as many threads as cores
      {"4", "9", "4 9"},
  };
  for (const auto& each : cases) {
    EXPECT_EQ(
        runChild("Machine.DISABLED_processors", {std::string("Z_NUM_PROCESSOR_CORES=") + each.cores,
                                                 std::string("Z_NUM_CPU_THREADS=") + each.threads})
            .output,
        each.expected);
  }
}

TEST(Machine, ProcessorsByIndex) {
  int32_t isAvailable = 0;
  EXPECT_EQ(btk_processor_available(&isAvailable, 0), BTK_E_OK);
  EXPECT_EQ(isAvailable, 1);
  EXPECT_EQ(btk_processor_available(&isAvailable, btk_machine().facts.cores), BTK_E_INVALID_ARG);
}

TEST(Machine, Types) {
  const struct {
    const char* type;
    int32_t bits;
    const char* counterpart;
  } cases[] = {
      {"x86_windows", 32, "x64_windows"},
      {"", 64, "x86_windows"},
      {"X86_WINDOWS", 0, nullptr},
      {nullptr, 0, nullptr},
      {"sun4_solaris", 32, "sun4_solaris_64"},
      {"apple_osx", 64, "apple_osx"},
  };
  for (const auto& each : cases) {
    EXPECT_EQ(btk_machine_type_bits(each.type), each.bits);
    EXPECT_STREQ(btk_machine_type_counterpart(each.type), each.counterpart);
  }
  EXPECT_EQ(btk_machine_type_bits(u"x86_linux"), 32);
  EXPECT_EQ(btk_machine_type_counterpart(u"x86_linux"), std::u16string(u"x64_linux"));
  EXPECT_STREQ(ZEM_MACHINE_TYPE, "x64_windows");
  EXPECT_STREQ(ZEM_OS_TYPE, "WIN32");
}

}  // namespace
