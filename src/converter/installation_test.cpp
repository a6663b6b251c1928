// Tests that what "cmake --install" puts into a folder is all that a host needs.
#include "converter/test_host.h"

TEST_F(HostRun, ConvertsWithAnInstalledPlugIn) {
  const std::string home = at("home");
  ASSERT_EQ(system((CMAKE " --install " BUILD " --prefix " + home + " >/dev/null").c_str()), 0);
  const std::string command =
      "cd " + at("models") + " && KSTEL_HOME=" + home + " KSTELTARNBATCHFILE=" +
      folder_.write("jobs", "-p " + at("out") + " frame.asm -r levels.rcp") + " " HOST " " + home +
      "/lib/tarn2ks.so --models " + at("models") + " 2>" + at("errors");
  EXPECT_EQ(system(command.c_str()), 0) << folder_.read("errors");
  EXPECT_THAT(files("out"), testing::Contains("frame.kss"));
}
