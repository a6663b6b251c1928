// Lists what is in structure files (.kss) and the shape files (.ol) that they name:
//
//   out/frame.kss
//   part        placed  triangles  size in mm     file
//   plate.prt        1        432  120 x 80 x 8   frame.ol
//   post.prt         2         28  10 x 10 x 60   frame_2.ol
//   2 parts in 3 places, 488 triangles, 2 kB in 3 files
//
// With --run it first follows a run of the host that writes the file; see run.h.
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <map>
#include <stdexcept>

#include "tools/contents/product.h"
#include "tools/contents/run.h"

namespace {

namespace fs = std::filesystem;
using Row = std::array<std::string, 5>;

constexpr Row kHeads = {"part", "placed", "triangles", "size in mm", "file"};
constexpr bool kAlignedRight[] = {false, true, true, false, false};

size_t characterCount(const std::string& utf8) {
  return std::count_if(utf8.begin(), utf8.end(), [](char c) { return (c & 0xC0) != 0x80; });
}

void printTable(const std::vector<Row>& rows) {
  std::array<size_t, 5> widths = {};
  for (const Row& row : rows) {
    for (size_t i = 0; i < row.size(); i++) widths[i] = std::max(widths[i], characterCount(row[i]));
  }
  for (const Row& row : rows) {
    std::string line;
    for (size_t i = 0; i < row.size(); i++) {
      const std::string blanks(widths[i] - characterCount(row[i]), ' ');
      line += (i > 0 ? "  " : "") + (kAlignedRight[i] ? blanks + row[i] : row[i] + blanks);
    }
    printf("%s\n", line.substr(0, line.find_last_not_of(' ') + 1).c_str());
  }
}

std::string sizeOf(const Component& component) {
  if (!component.box) return "";
  const auto& box = *component.box;
  constexpr double kMillimetres = 1000;
  char text[100];
  snprintf(text, sizeof text, "%.4g x %.4g x %.4g", (box[3] - box[0]) * kMillimetres,
           (box[4] - box[1]) * kMillimetres, (box[5] - box[2]) * kMillimetres);
  return text;
}

std::string counted(uint64_t count, const char* noun) {
  return std::to_string(count) + " " + noun + (count == 1 ? "" : "s");
}

std::string kilobytes(uint64_t bytes) { return std::to_string((bytes + 999) / 1000) + " kB"; }

// What a shape file holds; each is read once.
struct Shape {
  int64_t triangles;
  uint64_t bytes;
};

// Lists one file. `ending` closes the line of totals. False when a file is missing or damaged.
bool list(const fs::path& name, const std::string& ending) {
  fs::path current = name;
  try {
    const std::string file = readFile(name);
    printf("%s\n", name.c_str());
    const std::vector<Component> components = readProduct(file);
    std::map<std::string, Shape> shapes;
    std::vector<Row> rows = {kHeads};
    uint64_t places = 0, triangles = 0, bytes = file.size(), drawings = 0;
    bool isCounted = false;  // some files don't tell
    for (const Component& component : components) {
      for (const std::string& drawing : component.drawings) {
        current = name.parent_path() / drawing;
        bytes += readFile(current).size();
        rows.push_back({component.name, "", "", "", drawing});
        drawings++;
      }
      if (component.shape.empty()) continue;
      current = name.parent_path() / component.shape;
      auto known = shapes.find(component.shape);
      if (known == shapes.end()) {
        const std::string shape = readFile(current);
        known = shapes.insert({component.shape, {countTriangles(shape), shape.size()}}).first;
        bytes += shape.size();
      }
      const int64_t count = known->second.triangles;
      places += component.places;
      if (count > 0) triangles += component.places * static_cast<uint64_t>(count);
      isCounted |= count >= 0;
      rows.push_back({component.name, std::to_string(component.places),
                      count < 0 ? "" : std::to_string(count), sizeOf(component), component.shape});
    }
    std::sort(rows.begin() + 1, rows.end());
    printTable(rows);
    const uint64_t parts = rows.size() - 1 - drawings;
    std::string totals = counted(parts, "part") + " in " + counted(places, "place");
    if (isCounted) totals += ", " + counted(triangles, "triangle");
    if (drawings > 0) { totals = counted(drawings, "drawing") + (parts > 0 ? ", " + totals : ""); }
    printf("%s, %s in %s%s\n", totals.c_str(), kilobytes(bytes).c_str(),
           counted(shapes.size() + drawings + 1, "file").c_str(), ending.c_str());
    return true;
  } catch (const std::runtime_error& error) {
    fprintf(stderr, "%s %s\n", current.c_str(), error.what());
    return false;
  }
}

bool listRun() {
  const auto start = std::chrono::steady_clock::now();
  const Run run = followRun(STDIN_FILENO);
  const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
  if (run.status != 0) {
    fprintf(stderr, "The model wasn't converted\n");
    return false;
  }
  char ending[100];
  snprintf(ending, sizeof ending, ", %.2f s, %s", time.count(),
           counted(static_cast<uint64_t>(run.warnings + run.errors), "warning").c_str());
  if (run.output.ends_with(".kss")) return list(run.output, ending);
  std::error_code error;
  const uintmax_t bytes = fs::file_size(run.output, error);
  const std::string size = error ? "" : ", " + kilobytes(bytes);
  printf("%s%s%s\n", run.output.empty() ? "The model was converted" : run.output.c_str(),
         size.c_str(), ending);
  return true;
}

}  // namespace

int main(int count, char** arguments) {
  if (count == 2 && strcmp(arguments[1], "--run") == 0) return listRun() ? 0 : 1;
  bool sound = count > 1;
  if (count < 2)
    fprintf(stderr, "usage: contents FILE.kss ...\n       HOST 2>&1 | contents --run\n");
  for (int i = 1; i < count; i++) sound = list(arguments[i], "") && sound;
  return sound ? 0 : 1;
}
