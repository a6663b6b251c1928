// A divided product (outputLink) consists of many files that refer to one another. These tests
// follow the references as viewers do: they must lead to the same parts at the same places as in
// the undivided product, and to the materials of scenes.

#include <fstream>
#include <map>
#include <set>

#include "converter/test_host.h"
#include "foundation/dfu/zip.h"
#include "platform/plat/ascii.h"
#include "platform/plat/text.h"

namespace {

namespace fs = std::filesystem;

struct Component {
  std::string place = "";       // as the file writes it
  std::string shape = "";       // name of the shape file
  std::string link = "";        // name of the structure file that describes the component
  std::string definition = "";  // key in Structure::definitions
  std::vector<size_t> children = {};
};

struct Structure {
  fs::path file;
  std::vector<Component> components;
  size_t root = 0;
  std::map<std::string, size_t> definitions;
  std::vector<std::string> libraries;  // names of scenes whose definitions this one uses
  std::string materials;               // name of the material library
};

// Returns the text between `start` and `end` in a line, or "" if the line doesn't contain them.
std::string between(const std::string& line, const std::string& start, const std::string& end) {
  const size_t at = line.find(start);
  if (at == std::string::npos) return "";
  const size_t from = at + start.size();
  return line.substr(from, line.find(end, from) - from);
}

std::vector<std::string> linesOf(const std::string& text) {
  std::vector<std::string> lines;
  std::istringstream stream(text);
  for (std::string line; std::getline(stream, line);) {
    lines.push_back(line.substr(std::min(line.find_first_not_of(' '), line.size())));
  }
  return lines;
}

// ---- Readers, one for each format

void readXml(const std::string& text, Structure* structure) {
  std::vector<Component>& all = structure->components;
  for (const std::string& line : linesOf(text)) {
    if (line.starts_with("<component ") || line.starts_with("<component_proxy ")) {
      structure->root = all.size();
      structure->definitions.emplace(std::to_string(structure->definitions.size()), all.size());
      all.push_back({.link = between(line, " file_name=\"", "\"")});
    } else if (line.starts_with("<component_instance ")) {
      all[structure->root].children.push_back(all.size());
      all.push_back({.place = between(line, " translation=\"", "\"") + " " +
                              between(line, " orientation=\"", "\""),
                     .definition = between(line, " index=\"", "\"")});
    } else if (line.starts_with("<shape_source ")) {
      all[structure->root].shape = between(line, " file_name=\"", "\"");
    }
  }
}

void readRecords(const std::string& text, Structure* structure) {
  std::vector<Component>& all = structure->components;
  std::map<std::string, size_t> numbers;
  std::string property;
  for (const std::string& line : linesOf(text)) {
    std::istringstream fields(line);
    std::string letter, number, owner, value;
    fields >> letter >> number >> owner;
    if (letter == "C") {
      if (owner != "0") all[numbers.at(owner)].children.push_back(all.size());
      numbers[number] = all.size();
      all.emplace_back();
      continue;
    }
    fields >> value >> value >> std::ws;
    std::getline(fields, value);
    if (letter == "L") all.back().link = value;
    if (letter == "N") property = value;
    if (letter != "V") continue;
    if (property == "shapesource") all.back().shape = value;
    if (property == "scale" || property == "location") all.back().place += value + " ";
  }
}

// Replaces the codes by which scenes write bytes beyond ASCII, such as "\0xc3", by these bytes.
std::string decoded(std::string text) {
  for (size_t at = 0; (at = text.find("\\0x", at)) != std::string::npos; at++) {
    text.replace(at, 5, 1, static_cast<char>(std::stoi(text.substr(at + 3, 2), nullptr, 16)));
  }
  return text;
}

void readScene(const std::string& text, Structure* structure) {
  std::vector<Component>& all = structure->components;
  std::vector<std::pair<std::string, size_t>> open;  // blocks, with their components
  for (const std::string& line : linesOf(decoded(text))) {
    const std::string block = line.substr(0, line.find(' '));
    const std::string name = between(line, "Name=\"", "\"");
    if (line.ends_with("{") && block == "Assembly") {
      if (open.empty()) structure->root = all.size();
      if (!open.empty() && open.back().first == "Assembly") {
        all[open.back().second].children.push_back(all.size());
      } else if (!open.empty()) {
        structure->definitions[open.back().first + "/" + name] = all.size();
      }
      open.emplace_back(block, all.size());
      all.push_back({.definition = between(line, "Template=\"", "\"")});
    } else if (line.ends_with("{")) {
      open.emplace_back(block == "DefineLibrary" ? name : block, all.size() - 1);
    } else if (line == "}") {
      open.pop_back();
    }
    const std::string file = between(line, "UseLibrary (File=\"", "\"");
    if (line.find("Type=MaterialsFile") != std::string::npos) {
      structure->materials = file;
    } else if (!file.empty()) {
      structure->libraries.push_back(file);
    }
    if (block == "Geometry") all.back().shape = between(line, "\"", "\"");
    if (block == "Position" || block == "Orientation" || block == "Scale") {
      all[open.back().second].place += line;
    }
  }
}

void readListing(const std::string& text, Structure* structure) {
  std::vector<Component>& all = structure->components;
  std::map<std::string, size_t> names;
  bool isLinked = false;
  for (const std::string& line : linesOf(text)) {
    const size_t keyword = line.find(' ') + 1;
    const size_t end = std::min(line.find(' ', keyword), line.size());
    const std::string key = line.substr(keyword, end - keyword);
    const std::string value = line.substr(std::min(end + 1, line.size()));
    if (key == "COMPONENT-NAME") {
      names[value] = all.size();
      all.emplace_back();
      isLinked = false;
    }
    if (key == "PARENT-NAME" && value != "NULL") {
      all[names.at(value)].children.push_back(all.size() - 1);
    }
    if (key == "ORIENTATION") all.back().place = value;
    if (key == "TYPE") isLinked = true;
    if (key == "ITEM-NAME") (isLinked ? all.back().link : all.back().shape) = value;
  }
}

// ---- The viewer

// Returns the name by which a listing refers to a file or folder, or "" if it can't do that.
std::string itemOf(std::string name) {
  if (name.find('@') != std::string::npos) return "";  // it stands for a full stop
  for (char& c : name) { c = c == '.' ? '@' : c == '/' ? '.' : plat::ToUpper(c); }
  return name;
}

// Shows a product: notes for each part what it looks like and where it stands, and collects the
// references that lead nowhere.
class Viewer {
 public:
  void show(const fs::path& file) { place(read(file), read(file).root, ""); }

  std::multiset<std::string> parts;
  std::string faults;

 private:
  const Structure& read(const fs::path& file) {
    const auto [known, isNew] = structures_.try_emplace(file);
    Structure& structure = known->second;
    if (!isNew) return structure;
    structure.file = file;
    const std::string text = contentOf(file);
    const auto reader = text.starts_with("KVR-VDI")             ? readScene
                        : text.starts_with("C 1 0")             ? readRecords
                        : text.starts_with("1 COMPONENT-NAME ") ? readListing
                                                                : readXml;
    reader(text, &structure);
    if (structure.components.empty()) structure.components.emplace_back();
    return structure;
  }

  static std::string contentOf(const fs::path& file) {
    std::ifstream stream(file, std::ios::binary);
    return {std::istreambuf_iterator<char>(stream), {}};
  }

  void place(const Structure& structure, size_t index, std::string at) {
    const Component& component = structure.components[index];
    if (component.place.find_first_of("123456789") != std::string::npos) {
      at += "[" + component.place + "]";
    }
    if (!component.shape.empty()) {
      parts.insert(at + " " + lookOf(structure, find(structure.file, component.shape, SHAPE)));
    }
    for (const size_t child : component.children) place(structure, child, at);
    if (!component.link.empty()) {
      const Structure& linked = read(find(structure.file, component.link, STRUCTURE));
      place(linked, linked.root, at);
    }
    if (!component.definition.empty()) placeDefinition(structure, component.definition, at);
  }

  void placeDefinition(const Structure& structure, const std::string& name, const std::string& at) {
    std::vector<const Structure*> places = {&structure};
    for (const std::string& library : structure.libraries) {
      places.push_back(&read(find(structure.file, library, STRUCTURE)));
    }
    for (const Structure* s : places) {
      const auto definition = s->definitions.find(name);
      if (definition != s->definitions.end()) return place(*s, definition->second, at);
    }
    faults += structure.file.string() + " has no definition of " + name + "\n";
  }

  // Returns the content of a shape file. The names of materials lose that of their library, which
  // differs between products, after a check that the library has them.
  std::string lookOf(const Structure& structure, const fs::path& shape) {
    std::string look = contentOf(shape);
    if (look.starts_with("KVR-OL")) {
      // Shapes of linked files also contain ids, so only points and colours are compared.
      const std::vector<std::string> lines = linesOf(std::exchange(look, ""));
      for (const std::string& line : lines) {
        if (line.starts_with("vertex (") || line.starts_with("diffuseColor")) look += line;
      }
    }
    if (structure.materials.empty()) return look;
    const std::string library = fs::path(structure.materials).filename().string() + ":";
    const std::string materials = contentOf(find(structure.file, structure.materials, MATERIALS));
    const std::string start = "F_MATERIAL=\"";
    for (size_t at = 0; (at = look.find(start, at)) != std::string::npos;) {
      at += start.size();
      const std::string name = look.substr(at, look.find('"', at) - at);
      if (!name.starts_with(library) ||
          materials.find("\"" + name.substr(library.size()) + "\"") == std::string::npos) {
        faults += shape.string() + " has the unknown material " + name + "\n";
      }
      look.erase(at, name.find(':') + 1);
    }
    return look;
  }

  enum Kind { STRUCTURE, SHAPE, MATERIALS };

  // Returns the full name of the file to which the structure file `by` refers as `name`.
  fs::path find(const fs::path& by, const std::string& name, Kind kind) {
    const fs::path folder = by.parent_path();
    std::vector<fs::path> places = {folder / name};
    if (by.extension() == ".vdi") {
      constexpr const char* kEndings[] = {".vdi", ".vgf", ".vmf"};
      places[0] += kEndings[kind];
      // Viewers of scenes search the folders of all kinds of files.
      const size_t sorted = by.string().rfind("/vdifiles/");
      for (const char* other : {"vdifiles", "geometry", "material"}) {
        if (sorted == std::string::npos) break;
        places.push_back(fs::path(by.string().substr(0, sorted)) / other / (name + kEndings[kind]));
      }
    } else if (by.filename() == "_ps") {
      places = itemsBelow(folder, name, kind);
      // The name of another listing may begin in one of the three folders around this one.
      fs::path outer = folder;
      for (int i = 0; i < 3 && kind == STRUCTURE && places.empty(); i++) {
        outer = outer.parent_path();
        places = itemsBelow(outer, name, kind);
      }
    }
    for (const fs::path& place : places) {
      if (fs::is_regular_file(place)) return place.lexically_normal();
    }
    faults += by.string() + " names " + name + "\n";
    return {};
  }

  // Returns the shapes or listings in a folder, and below it, that a listing calls `item`. The name
  // of a shape follows that of its product.
  static std::vector<fs::path> itemsBelow(const fs::path& folder, const std::string& item,
                                          Kind kind) {
    std::vector<fs::path> found;
    for (const auto& entry : fs::recursive_directory_iterator(folder)) {
      const std::string name = fs::relative(entry.path(), folder);
      if (kind == SHAPE && entry.path().extension() == ".gbf" &&
          itemOf(name.substr(0, name.size() - 4)) == item.substr(item.find('.') + 1)) {
        found.push_back(entry.path());
      }
      if (kind == STRUCTURE && itemOf(name) == item) found.push_back(entry.path() / "_ps");
    }
    return found;
  }

  std::map<fs::path, Structure> structures_;
};

// ---- The tests

struct Links : HostRun {
  // Returns the file in a folder, or below it, whose full name ends with `name`. It can also be in
  // a package, which is unpacked.
  static fs::path fileBelow(const std::string& folder, const std::string& name) {
    for (const auto& entry : fs::recursive_directory_iterator(folder)) {
      if (entry.path().filename() == "rig.ksz") {
        const std::string unpacked = folder + "/unpacked";
        EXPECT_EQ(dfuUnzip(entry.path().c_str(), unpacked.c_str(), nullptr, nullptr), 1);
        return fileBelow(unpacked, name);
      }
      if (entry.path().string().ends_with(name)) return entry.path();
    }
    return {};
  }

  // Models with families, parts in several folders, equal names, and assemblies that occur twice.
  void writeModels() const {
    const auto box = [](const char* sizes, const char* colour) {
      return std::string(R"("features": [{"id": 5, "type": 917}], "solids": [{"id": 10,
          "feature": 5, "box": )") +
             sizes + R"(, "colour": )" + colour + "}]";
    };
    model("rig.prt", "{" + box("[1, 1, 1]", "[1, 0, 0]") + "}");
    model("Größe.prt", "{" + box("[2, 1, 1]", "[1, 0, 0]") + "}");
    model("Räder 图/Screw.prt", "{" + box("[3, 1, 1]", "[0, 1, 0]") + "}");
    model("bolt.prt", "{" + box("[4, 1, 1]", "[0, 0, 1]") + R"(, "instances": {
        "BOLT_L": {)" + box("[5, 1, 1]", "[0, 0, 1]") +
                          R"(},
        "BOLT_M": {)" + box("[6, 1, 1]", "[0, 1, 1]") +
                          "}}}");
    model("pair.asm.1", R"({"components": [{"id": 1, "model": "Größe.prt"},
        {"id": 2, "model": "bolt.prt", "instance": "BOLT_L", "at": [0, 0, 9]}],
        "instances": {"PAIR_M": {"components": [{"id": 1, "model": "bolt.prt", "at": [0, 8, 0]},
            {"id": 2, "model": "bolt.prt", "instance": "BOLT_M"}]}}})");
    model("Räder 图/nest.asm",
          R"({"components": [{"id": 1, "model": "Screw.prt", "at": [0, 0, 5]}]})");
    model("rig.asm", R"({"components": [{"id": 1, "model": "rig.prt"},
        {"id": 2, "model": "pair.asm", "at": [7, 0, 0]},
        {"id": 3, "model": "pair.asm", "at": [0, 7, 0], "axes": [[0, 1, 0], [-1, 0, 0], [0, 0, 1]]},
        {"id": 4, "model": "pair.asm", "instance": "PAIR_M", "at": [0, 0, 7]},
        {"id": 5, "model": "Screw.prt", "at": [6, 0, 0], "loaded": false},
        {"id": 6, "model": "nest.asm", "at": [0, 6, 0], "loaded": false}]})");
    model("yard.asm", R"({"components": [{"id": 1, "model": "bolt.prt", "instance": "BOLT_M"},
        {"id": 2, "model": "pair.asm", "instance": "PAIR_M"},
        {"id": 3, "model": "nest.asm", "loaded": false}]})");
  }
};

// The product is converted as a whole and, in another folder, as linked files. There, a second
// product follows later that uses the same models in another order, one of them in a new version.
TEST_F(Links, LeadToAllPartsOfADividedProduct) {
  const char* const layouts[] = {"",
                                 "outputKsz=1",
                                 "outPathAddMockup=1",
                                 "outPathAddOutName=1",
                                 "outPathAddSingleSource=1",
                                 "outPathAddSingleSource=1,outPathAddMockup=1",
                                 "edNameAddSingleSource=1",
                                 "edNameAddSingleSource=1,outPathAddMockup=1",
                                 "encodeFileNames=0"};
  const struct {
    const char* file;
    const char* settings;
    size_t layouts;  // how many of them are tried
  } formats[] = {
      {"/rig.kss", "", 9},
      {"/rig.kss", "outputKStel=1010", 1},
      {"/rig.kss", "outputKStel=900", 1},
      {"/rig.ed", "outputKStel=800", 9},
      {"/rig.ed", "outputKStel=500", 1},
      {"/rig.vdi", "outputKStel=0,outputMockup=700", 9},
      {"/rig.vdi", "outputKStel=0,outputMockup=600", 1},
      {"/rig.vdi", "outputKStel=0,outputMockup=700,outputLibrary=0", 1},
      {"/rig.vdi", "outputKStel=0,outputMockup=700,outputLibrary=0,outputTopLibrary=0", 1},
      {"/rig/_ps", "outputKStel=0,outputQAVConnect=1,outPathAddOutName=1", 9},
  };
  writeModels();
  const auto request = [&](const std::string& model, const std::string& folder,
                           const std::string& settings) {
    std::string recipe = "file=tarn2ks-rcp\nver=5\n";
    for (const std::string& line : plat::Split(settings, ',')) recipe += "adapter/" + line + "\n";
    fs::create_directories(at(folder));
    return "C\nR" + folder_.write(folder + ".rcp", recipe) + "\nF" + at("models/" + model) + "\nO" +
           at(folder) + "\nC\n";
  };
  struct Case {
    std::string settings, folder, file;
  };
  std::vector<Case> cases;
  std::string requests, laterRequests;
  for (const auto& format : formats) {
    for (size_t layout = 0; layout < format.layouts; layout++) {
      const std::string folder = "out/" + std::to_string(cases.size());
      const std::string settings = std::string(format.settings) + "," + layouts[layout];
      const std::string all =
          settings + ",outputAsciiED=1,outputAsciiOL=1,srcPath/0=" + at("models/...");
      requests += request("rig.asm", folder + "/whole", all) +
                  request("rig.asm", folder + "/linked", all + ",outputLink=1");
      laterRequests += request("yard.asm", folder + "/linked", all + ",outputLink=1");
      cases.push_back({settings, at(folder), format.file});
    }
  }
  start("-ED -CP", requests + "X\n");
  EXPECT_THAT(errors_, testing::Not(testing::HasSubstr("Error")));
  fs::copy(at("models/pair.asm.1"), at("models/pair.asm.2"));
  start("-ED -CP", laterRequests + "X\n");
  EXPECT_THAT(errors_, testing::Not(testing::HasSubstr("Error")));
  for (const Case& c : cases) {
    SCOPED_TRACE(c.settings);
    Viewer whole, linked;
    whole.show(fileBelow(c.folder + "/whole", c.file));
    linked.show(fileBelow(c.folder + "/linked", c.file));
    EXPECT_EQ(whole.faults + linked.faults, "");
    EXPECT_EQ(whole.parts.size(), 9);
    EXPECT_TRUE(whole.parts == linked.parts);
  }
}

}  // namespace
