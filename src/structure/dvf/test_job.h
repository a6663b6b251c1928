// For tests: a folder with a recipe, models and an output folder, and structure files opened there.
#pragma once

#include <algorithm>
#include <string>

#include "foundation/dpg/message.h"
#include "foundation/dpg/system.h"
#include "platform/plat/test_folder.h"
#include "structure/dvf/file.h"

class dvfTestJob {
 public:
  // Creates the folders and the recipe. `settings` are lines for its "adapter" section, such as
  // "outputShape=1\nrot=2".
  explicit dvfTestJob(const std::string& settings = "") {
    dvfInit();
    dpgProgramNameSet("dvftest");
    std::filesystem::create_directory(folder + "/out");
    dpgPutenv(("KSTEL_DVFTEST_RECIPE=" + folder).c_str());
    std::string recipe = "file=dvftest-ksr\nver=5\n";
    for (size_t at = 0; at < settings.size();) {
      const size_t end = std::min(settings.find('\n', at), settings.size());
      recipe += "adapter/" + settings.substr(at, end - at) + "\n";
      at = end + 1;
    }
    write("dvftest.ksr", recipe);
  }
  ~dvfTestJob() { dvfFileDelete(file); }
  dvfTestJob(const dvfTestJob&) = delete;
  dvfTestJob& operator=(const dvfTestJob&) = delete;

  void write(const std::string& name, const std::string& content) {
    temporary.write(name, content);
  }

  // Creates the model file if it is missing, and returns a structure file for a job that converts
  // this model. Returns null if that fails.
  dvfFile* open(const std::string& model, const char* part = nullptr, const char* form = nullptr,
                const char* outputName = nullptr) {
    if (!temporary.has(model)) write(model, "");
    dvfFileDelete(file);
    file = dvfFileInit(nullptr, (folder + "/" + model).c_str(), nullptr, part, form, outputName,
                       (folder + "/out").c_str());
    return file;
  }

  std::string read(const std::string& name) const { return temporary.read(name); }

  const TestFolder temporary;
  const std::string folder = temporary.path.substr(0, temporary.path.size() - 1);
  dvfFile* file = nullptr;
};
