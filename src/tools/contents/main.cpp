// Lists the contents of structure files (.kss, .vdi, .ed) and of the shape files to which they
// refer, also in packages (.ksz):
//
//   out/frame.kss
//   part        placed  triangles  size in mm     file
//   plate.prt        1        432  120 x 80 x 8   frame.ol
//   post.prt         2         28  10 x 10 x 60   frame_2.ol
//   2 parts in 3 places, 488 triangles, 2 kB in 3 files
//
// A shape file by itself is read completely, and the reader says what is wrong with it.
//
// With --run it first starts the CAD program (the host), which writes the files, or reads the
// messages of one that is already running; see run.h.
#include <unistd.h>

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstring>
#include <map>
#include <set>
#include <stdexcept>
#include <thread>
#include <utility>

#include "foundation/dfu/zip.h"
#include "foundation/dpg/temporary_folder.h"
#include "structure/dvf/output/formats.h"
#include "tools/contents/product.h"
#include "tools/contents/run.h"
#include "tools/contents/shape.h"

namespace {

namespace fs = std::filesystem;
using Row = std::array<std::string, 5>;

constexpr Row kHeads = {"part", "placed", "triangles", "size in mm", "file"};
constexpr bool kAlignedRight[] = {false, true, true, false, false};

size_t characterCount(const std::string& utf8) {
  return std::count_if(utf8.begin(), utf8.end(), [](char c) { return (c & 0xC0) != 0x80; });
}

// Prints a table whose first row has the headings. Leaves out columns that are empty below their
// heading.
void printTable(const std::vector<Row>& rows) {
  std::array<size_t, 5> widths = {};
  for (size_t i = 0; i < widths.size(); i++) {
    const bool isUsed =
        std::any_of(rows.begin() + 1, rows.end(), [i](const Row& row) { return !row[i].empty(); });
    for (const Row& row : rows) {
      if (isUsed) widths[i] = std::max(widths[i], characterCount(row[i]));
    }
  }
  for (const Row& row : rows) {
    std::string line;
    for (size_t i = 0; i < row.size(); i++) {
      if (widths[i] == 0) continue;
      const std::string blanks(widths[i] - characterCount(row[i]), ' ');
      line += (i > 0 ? "  " : "") + (kAlignedRight[i] ? blanks + row[i] : row[i] + blanks);
    }
    printf("%s\n", line.substr(0, line.find_last_not_of(' ') + 1).c_str());
  }
}

std::string sizeOf(const std::optional<Box>& box) {
  if (!box) return "";
  constexpr double kMillimetres = 1000;
  std::string size;
  for (int axis = 0; axis < 3; axis++) {
    const double length = ((*box)[axis + 3] - (*box)[axis]) * kMillimetres;
    char text[60];  // the longest number has 42 digits in mm
    snprintf(text, sizeof text, length < 1000 ? "%.4g" : "%.0f", length);
    size += (axis > 0 ? " x " : "") + std::string(text);
  }
  return size;
}

std::string counted(uint64_t count, const char* noun) {
  return std::to_string(count) + " " + noun + (count == 1 ? "" : "s");
}

std::string kilobytes(uint64_t bytes) { return std::to_string((bytes + 999) / 1000) + " kB"; }

uint64_t sizeOnDisk(const fs::path& file) {
  std::error_code error;
  const uintmax_t size = fs::file_size(file, error);
  return error ? 0 : size;
}

// Returns the first few names, separated by commas.
std::string namesOf(const std::vector<std::string>& files) {
  constexpr size_t kShown = 5;
  std::string names;
  for (size_t i = 0; i < files.size() && i < kShown; i++) names += (i > 0 ? ", " : "") + files[i];
  return files.size() > kShown ? names + ", ..." : names;
}

constexpr const char* kStructures[] = {".kss", ".vdi", ".ed"};  // those that readProduct can read

bool isStructure(const fs::path& file) {
  return std::find(std::begin(kStructures), std::end(kStructures), file.extension()) !=
         std::end(kStructures);
}

// Calls `use(structure, file)` for all files that belong to a product's structure files but aren't
// named in them. Both names are relative to `folder`.
template <class Use>
void forListedFiles(const Product& product, const fs::path& folder, Use use) {
  for (const fs::path structure : product.files) {
    for (const std::string& file : readFileList(folder / structure)) {
      use(structure, (structure.parent_path() / file).lexically_normal());
    }
  }
}

// Returns all files of a product: its structure files, and the files that were written with them.
std::set<std::string> filesOf(const Product& product, const fs::path& folder) {
  std::set<std::string> files(product.files.begin(), product.files.end());
  forListedFiles(product, folder,
                 [&](const fs::path&, const fs::path& file) { files.insert(file); });
  return files;
}

// Returns a map from names to files. Each file can be found under its name and, because scenes
// (.vdi) refer to shapes in this way, without its extension and also as if it were in the folder of
// its scene.
std::map<std::string, std::string> indexFiles(const std::set<std::string>& files,
                                              const Product& product, const fs::path& folder) {
  std::map<std::string, std::string> index;
  for (const std::string& file : files) {
    index.emplace(file, file);
    if (!isStructure(file)) index.emplace(fs::path(file).replace_extension(), file);
  }
  forListedFiles(product, folder, [&](const fs::path& scene, const fs::path& file) {
    if (!isStructure(file)) index.emplace(scene.parent_path() / file.stem(), file);
  });
  for (const std::string& file : files) {
    if (!isStructure(file)) index.emplace(fs::path(file).stem(), file);
  }
  return index;
}

// What this tool prints for one product: a table of its parts and drawings, and the totals.
class Listing {
 public:
  // Reads a product. `name` is the file for which the user asks. `structure` is the structure file:
  // the same one or, if `name` is a package, one that was extracted from it.
  Listing(const fs::path& name, const fs::path& structure)
      : name_(name),
        structure_(structure),
        folder_(structure.parent_path()),
        product_(readProduct(structure)) {
    files_ = filesOf(product_, folder_);
    if (isPackage()) {
      for (const auto& entry : fs::directory_iterator(folder_)) {
        files_.insert(entry.path().filename());
      }
    }
    fileIndex_ = indexFiles(files_, product_, folder_);
    for (const Component& component : product_.components) {
      for (const std::string& drawing : component.drawings) addDrawing(component, drawing);
      if (!component.shape.empty()) addPart(component);
    }
    std::sort(rows_.begin() + 1, rows_.end());
  }

  // Describes a package without a structure file, which contains only shapes or listings.
  Listing(const fs::path& package, std::set<std::string> files)
      : name_(package), files_(std::move(files)) {}

  std::set<fs::path> files() const {
    if (isPackage()) return {name_};
    std::set<fs::path> paths;
    for (const std::string& file : files_) paths.insert((folder_ / file).lexically_normal());
    return paths;
  }

  bool isComplete() const { return product_.missing.empty(); }

  // Prints the table and the totals. `ending` is appended to the line with the totals.
  void print(const std::string& ending) const {
    if (structure_.empty()) {
      printf("%s, %s in %s%s\n", name_.c_str(), kilobytes(sizeOnDisk(name_)).c_str(),
             counted(files_.size(), "file").c_str(), ending.c_str());
      return;
    }
    printf("%s\n", name_.c_str());
    if (rows_.size() > 1) printTable(rows_);
    if (!isComplete()) {
      printf("Linked files that aren't there: %s\n", namesOf(product_.missing).c_str());
    } else if (rows_.size() == 1) {
      printf(
          "Cables, pipelines, datums, quilts and annotations are only written if the recipe "
          "asks for them\n");
    }
    uint64_t bytes = 0;
    for (const fs::path& file : files()) bytes += sizeOnDisk(file);
    // After a long table, the name above it has scrolled off the screen. So it is printed again
    // with the totals.
    constexpr size_t kScreen = 40;
    if (rows_.size() > kScreen) printf("%s: ", name_.c_str());
    printf("%s, %s in %s%s\n", totals().c_str(), kilobytes(bytes).c_str(),
           counted(files_.size(), "file").c_str(), ending.c_str());
  }

 private:
  bool isPackage() const { return name_ != structure_; }

  void addDrawing(const Component& component, const std::string& drawing) {
    namingFile(folder_ / drawing, [&] { return readFile(folder_ / drawing); });
    files_.insert(drawing);
    rows_.push_back({component.name, "", "", "", drawing});
    drawings_++;
  }

  void addPart(const Component& component) {
    const auto listed = fileIndex_.find(component.shape);
    const std::string shape = listed == fileIndex_.end() ? component.shape : listed->second;
    const ShapeFacts& facts = factsOf(shape);
    files_.insert(shape);
    places_ += component.places;
    const bool isCounted = facts.triangles >= 0;  // false for formats that don't contain the number
    if (isCounted) {
      triangles_ =
          triangles_.value_or(0) + component.places * static_cast<uint64_t>(facts.triangles);
    }
    rows_.push_back({component.name, std::to_string(component.places),
                     isCounted ? std::to_string(facts.triangles) : "",
                     sizeOf(facts.box ? facts.box : component.box), shape});
  }

  // Returns what is known of a shape file. Each one is read only once. Scenes (.vdi) also refer to
  // shapes of other products, which may be missing.
  const ShapeFacts& factsOf(const std::string& shape) {
    const auto [known, isNew] = facts_.try_emplace(shape);
    const fs::path file = folder_ / shape;
    if (isNew && (structure_.extension() == ".kss" || fs::exists(file))) {
      known->second = namingFile(file, [&] { return readShape(file); });
    }
    return known->second;
  }

  std::string totals() const {
    const uint64_t parts = rows_.size() - 1 - drawings_;
    std::string text = drawings_ > 0 ? counted(drawings_, "drawing") : "";
    if (parts == 0 && text.empty()) return isComplete() ? "Nothing to see" : "No part of its own";
    if (parts == 0) return text;
    if (!text.empty()) text += ", ";
    text += counted(parts, "part") + " in " + counted(places_, "place");
    return triangles_ ? text + ", " + counted(*triangles_, "triangle") : text;
  }

  const fs::path name_, structure_, folder_;
  const Product product_;
  std::set<std::string> files_;
  std::map<std::string, std::string> fileIndex_;
  std::map<std::string, ShapeFacts> facts_;
  std::vector<Row> rows_ = {kHeads};
  uint64_t places_ = 0, drawings_ = 0;
  std::optional<uint64_t> triangles_;
};

Listing listPackage(const fs::path& name) {
  const dpgTemporaryFolder folder("contents");
  if (!folder || dfuUnzip(name.c_str(), folder.path().c_str(), nullptr, nullptr) != 1) {
    throw std::runtime_error(name.string() + " can't be unpacked");
  }
  for (const char* ending : kStructures) {
    const fs::path structure = fs::path(folder.path()) / (name.stem().string() + ending);
    if (fs::exists(structure)) return {name, structure};
  }
  std::set<std::string> files;
  for (const auto& entry : fs::recursive_directory_iterator(folder.path())) {
    if (entry.is_regular_file()) files.insert(entry.path());
  }
  return {name, std::move(files)};
}

// Reads a product from a structure file or a package. If that fails, tries it again, because a
// running job may just be replacing the files. Returns nothing after an error if all tries fail.
std::optional<Listing> readListing(const fs::path& name, int tries = 3) {
  try {
    Listing listing = name.extension() == ".ksz" ? listPackage(name) : Listing(name, name);
    if (listing.isComplete() || tries == 1) return listing;
  } catch (const std::runtime_error& error) {
    if (tries == 1) {
      fprintf(stderr, "%s\n", error.what());
      return {};
    }
  }
  std::this_thread::sleep_for(std::chrono::milliseconds(200));
  return readListing(name, tries - 1);
}

// Prints the contents of one structure file, package or shape file. Returns false if a file is
// missing or damaged.
bool list(const fs::path& name) {
  if (!isStructure(name) && name.extension() != ".ksz") {
    const std::optional<ShapeContents> contents = checkShape(name);
    if (!contents) return false;
    const ShapeFacts facts = readShape(name);
    std::string text;
    const auto add = [&text](const std::string& item) {
      text += (text.empty() ? "" : ", ") + item;
    };
    const std::string levels =
        contents->levels > 1 ? " in the finest of " + counted(contents->levels, "level") : "";
    if (facts.triangles > 0) add(counted(facts.triangles, "triangle") + levels);
    if (facts.box) add(sizeOf(facts.box) + " mm");
    if (contents->surfaces > 0) add(counted(contents->surfaces, "exact surface"));
    if (contents->annotations > 0) add(counted(contents->annotations, "annotation"));
    printf("%s: %s\n", name.c_str(), text.empty() ? "empty" : text.c_str());
    return true;
  }
  const std::optional<Listing> listing = readListing(name);
  if (listing) listing->print("");
  return listing.has_value();
}

bool isWrittenSince(const fs::path& file, fs::file_time_type start) {
  std::error_code error;
  const fs::file_time_type time = fs::last_write_time(file, error);
  return !error && time >= start;
}

std::string filesAndSize(const std::set<fs::path>& files) {
  uint64_t bytes = 0;
  for (const fs::path& file : files) bytes += sizeOnDisk(file);
  return kilobytes(bytes) + (files.size() > 1 ? " in " + counted(files.size(), "file") : "");
}

std::set<fs::path> withItsFiles(const fs::path& structure) {
  std::set<fs::path> files = {structure};
  for (const std::string& file : readFileList(structure)) {
    files.insert((structure.parent_path() / file).lexically_normal());
  }
  return files;
}

// Returns the structure files, shapes and drawings of a product. Returns nothing if the product
// can't be read.
std::set<fs::path> filesOfProduct(const fs::path& structure) {
  std::set<fs::path> paths;
  try {
    const fs::path folder = structure.parent_path();
    const Product product = readProduct(structure);
    const auto add = [&](const std::string& file) {
      paths.insert((folder / file).lexically_normal());
    };
    for (const std::string& file : filesOf(product, folder)) add(file);
    for (const Component& component : product.components) {
      if (!component.shape.empty()) add(component.shape);
      for (const std::string& drawing : component.drawings) add(drawing);
    }
  } catch (const std::runtime_error&) { paths.clear(); }
  return paths;
}

// Lists the files that the CAD program has written besides the product for which the user asks: the
// same product in the formats of other viewers, and single files.
class Others {
 public:
  Others(const fs::path& output, fs::file_time_type start, const std::set<fs::path>& listed)
      : folder_(output.parent_path()), start_(start), listed_(listed) {
    const std::string stem = output.stem();
    for (const dvfFormat& format : dvfFormats()) {
      for (const std::string& ending : format.structures) {
        if (ending != ".kss") listStructure(ending[0] == '.' ? stem + ending : ending);
      }
    }
    listStructure("../qavconnect/_ps");
    skipOtherProducts();
    listSingleFiles();
  }

 private:
  // Finds files in this folder that another run has finished at the same time. They aren't listed.
  void skipOtherProducts() {
    std::error_code error;
    for (const fs::directory_entry& entry : fs::directory_iterator(folder_, error)) {
      const fs::path& file = entry.path();
      const bool isOther = file.extension() == ".kss" && listed_.count(file) == 0;
      if (isOther && isWrittenSince(file, start_)) listed_.merge(filesOfProduct(file));
    }
  }

  void listStructure(const std::string& name) {
    const fs::path file = (folder_ / name).lexically_normal();
    if (listed_.count(file) > 0 || !isWrittenSince(file, start_)) return;
    std::set<fs::path> files = withItsFiles(file);
    printf("%s, %s\n", file.c_str(), filesAndSize(files).c_str());
    listed_.merge(files);
  }

  void listSingleFiles() const {
    std::set<fs::path> files;
    std::error_code error;
    for (const fs::directory_entry& entry : fs::directory_iterator(folder_, error)) {
      const bool isHidden = entry.path().filename().string().starts_with('.');
      if (isHidden || !entry.is_regular_file(error)) continue;
      if (listed_.count(entry.path()) == 0 && isWrittenSince(entry.path(), start_)) {
        files.insert(entry.path());
      }
    }
    if (files.empty()) return;
    std::vector<std::string> names;
    for (const fs::path& file : files) names.push_back(file.filename());
    printf("Also written: %s, %s\n", namesOf(names).c_str(), filesAndSize(files).c_str());
  }

  const fs::path folder_;
  const fs::file_time_type start_;
  std::set<fs::path> listed_;
};

// Follows a run of the CAD program (the host) and lists the files that it has written. `host` is
// the command that starts it. If that is an empty list, the program is already running, and its
// messages are read from standard input. Returns false if something went wrong.
bool listRun(char** host) {
  // The run's files can seem up to 10 ms older than they are, because they get the time of the last
  // tick of the system clock.
  const fs::file_time_type begin = fs::file_time_type::clock::now() - std::chrono::milliseconds(10);
  const auto start = std::chrono::steady_clock::now();
  const Run run = *host ? followHost(host) : followRun(STDIN_FILENO);
  const std::chrono::duration<double> time = std::chrono::steady_clock::now() - start;
  if (run.status != 0) {
    if (run.failedAfterwards) {
      fprintf(stderr, "The job failed after it had written its files, so these are there: %s\n",
              run.output.c_str());
    } else if (isWrittenSince(run.output, begin)) {
      fprintf(stderr, "The run didn't come to its end, but its result is there: %s\n",
              run.output.c_str());
    } else {
      fprintf(stderr, "The model wasn't converted\n");
    }
    return false;
  }
  char duration[40];
  snprintf(duration, sizeof duration, ", %.2f s, ", time.count());
  const std::string ending = duration +
                             (run.errors > 0 ? counted(run.errors, "error") + ", " : "") +
                             counted(run.warnings, "warning");
  const bool isWhole = run.errors == 0;
  if (run.output.empty()) {
    printf("%s%s\n", isWhole ? "Done" : "Not all was done", ending.c_str());
    return isWhole;
  }
  const fs::path output = run.output;
  if (output.extension() == ".ksz" || isStructure(output)) {
    const std::optional<Listing> listing = readListing(output);
    if (!listing) return false;
    Others(output, begin, listing->files());
    listing->print(ending);
    return isWhole;
  }
  const std::set<fs::path> files = withItsFiles(output);
  Others(output, begin, files);
  printf("%s, %s%s\n", output.c_str(), filesAndSize(files).c_str(), ending.c_str());
  return isWhole;
}

}  // namespace

int main(int count, char** arguments) {
  if (count > 1 && strcmp(arguments[1], "--run") == 0) {
    const bool isWhole = listRun(arguments + 2);
    fflush(stdout);
    endBySignal();
    return isWhole ? 0 : 1;
  }
  bool sound = count > 1;
  if (count < 2) {
    fprintf(stderr,
            "usage: contents FILE.kss ...\n"
            "       contents SHAPE.ol ...\n"
            "       contents --run HOST ARGUMENT ...\n"
            "       HOST 2>&1 | contents --run\n");
  }
  for (int i = 1; i < count; i++) sound = list(arguments[i]) && sound;
  return sound ? 0 : 1;
}
