// Tests all pairs of settings that determine where files are written. Every file that a structure
// file names must exist.

#include <set>

#include "converter/test_host.h"
#include "foundation/dfu/zip.h"

namespace {

namespace fs = std::filesystem;

struct Setting {
  const char* name;
  const char* lines;  // lines for the recipe
};
constexpr Setting kSettings[] = {
    {"linked", "outputLink=1"},
    {"package", "outputKsz=1"},
    {"folder for each product", "outPathAddOutName=1"},
    {"sorted", "outPathAddMockup=1"},
    {"names with folders", "edNameAddSingleSource=1"},
    {"without the models' names", "edNameAddOutName=0"},
    {"bare assemblies", "conversionMode=2"},
    {"repository", "repositoryDescription=a version"},  // chosen by the output path
};

class Places : public HostRun {
 protected:
  // Checks the files in a folder. Returns a description of all faults, or "" if there are none.
  std::string faultsIn(const std::string& folder) {
    std::vector<fs::path> files = filesBelow(folder);
    for (const fs::path& file : files) {
      if (file.extension() != ".ksz") continue;
      const std::string unpacked = file.string() + ".unpacked";
      if (dfuUnzip(file.c_str(), unpacked.c_str(), nullptr, nullptr) != 1) return "no package";
    }
    files = filesBelow(folder);
    std::set<fs::path> shapes;
    std::string faults;
    for (const fs::path& file : files) {
      if (file.filename().string()[0] == '.') faults += file.string() + " is hidden\n";
      if (file.string().find("/.unfinished_") != std::string::npos)
        faults += file.string() + " is left\n";
      if (file.extension() != ".kss") continue;
      const std::string text = folder_.read(fs::relative(file, folder_.path));
      const std::string start = "file_name=\"";
      for (size_t at = text.find(start); at != std::string::npos; at = text.find(start, at)) {
        at += start.size();
        const std::string name = text.substr(at, text.find('"', at) - at);
        const fs::path target = (file.parent_path() / name).lexically_normal();
        if (!fs::exists(target)) faults += file.string() + " names " + name + "\n";
        if (target.extension() == ".ol") shapes.insert(target);
      }
    }
    if (shapes.size() != 3) faults += std::to_string(shapes.size()) + " shapes are named\n";
    return faults;
  }

 private:
  static std::vector<fs::path> filesBelow(const std::string& folder) {
    std::vector<fs::path> files;
    if (!fs::exists(folder)) return files;
    for (const auto& entry : fs::recursive_directory_iterator(folder)) {
      if (entry.is_regular_file()) files.push_back(entry.path());
    }
    return files;
  }
};

// All requests go to one process; each names its own recipe.
TEST_F(Places, OfAnyTwoSettingsLeadToAllFiles) {
  model("late.prt", R"({"features": [{"id": 5, "type": 917}],
                        "solids": [{"id": 10, "feature": 5, "box": [10, 10, 10]}]})");
  model("frame.asm", R"({"components": [{"id": 40, "model": "wedge.prt"},
      {"id": 41, "model": "lid.prt", "at": [0, 0, 50]},
      {"id": 42, "model": "late.prt", "loaded": false, "at": [0, 50, 0]}]})");
  std::string requests;
  std::vector<std::string> names;
  for (const Setting& a : kSettings) {
    for (const Setting* b = &a; b != std::end(kSettings); b++) {
      const std::string number = std::to_string(names.size());
      names.push_back(std::string(a.name) + ", " + b->name);
      const std::string recipe =
          folder_.write(number + ".rcp",
                        std::string("file=tarn2ks-rcp\nver=5\nadapter/outputAsciiED=1\nadapter/") +
                            a.lines + "\nadapter/" + b->lines + "\n");
      std::string folder = at("out/" + number);
      for (const char* place : {"/base/project/Storage", "/base/project/Incoming"}) {
        fs::create_directories(folder + place);
      }
      if (b == std::end(kSettings) - 1) folder += ":RepDB:base:RepPrj:project";
      requests += "C\nR" + recipe + "\nF" + at("models/frame.asm") + "\nO" + folder + "\nC\n";
    }
  }
  start("-ED -CP", requests + "X\n");
  for (size_t i = 0; i < names.size(); i++) {
    EXPECT_EQ(faultsIn(at("out/" + std::to_string(i))), "") << names[i];
  }
}

}  // namespace
