// Layout: a line with the version, then blocks:
//
//   Header(Version=4:0) { Comment {"source=..."} ... }
//   UseLibrary (File="frame"; Type=MaterialsFile ){ }
//   DefineLibrary (Name="lib_bolt.prt"; id="O:/lib_bolt.prt") { Assembly (Name="bolt.prt" ...) }
//   Assembly (Name="vdiAmbientLight") ...
//   Assembly (Name="frame"; Template="lib_frame.asm/frame.asm"; id="O:/frame") { }
//
// The last block is the product. Components are described in component.cpp.
#include "writers/vdi/scene.h"

#include <cstdio>
#include <cstring>

#include "foundation/dpg/error.h"
#include "foundation/dpg/filecopy.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"
#include "foundation/drcp/source.h"
#include "platform/plat/file.h"
#include "structure/dapp/file.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/file.h"
#include "structure/dvf/journal/journal.h"
#include "structure/dvf/module.h"
#include "structure/dvf/names/output_place.h"
#include "structure/dvf/output/library.h"
#include "structure/dvf/output/time_stamp.h"
#include "structure/dvf/source.h"
#include "writers/shared/output_file.h"
#include "writers/shared/tree.h"
#include "writers/vdi/writer.h"
#include "writers/viz2/writer.h"

namespace vdi {
namespace {

enum : int32_t { CANT_WRITE = 11159 };

// Appended as it stands, without put(), so the text carries its own indentation. The blank line at
// its end separates the lights from whatever follows them.
constexpr char kLights[] = R"(Assembly (Name="vdiAmbientLight") {
  Light {
    Colour  {0.35, 0.35, 0.35}
    Type    {Ambient}
    State   {On}
  }
}
Assembly (Name="vdiDirectLight") {
  Orientation {-45, 2, 0}
  Light {
    Colour  {0.9, 0.9, 0.9}
    Type    {Directional}
    State   {On}
  }
}

)";

// The check for textures comes first, so a texture kind gives T before the separate and missing
// kinds are considered. Whatever is left falls into I.
char dependencyLetter(int32_t kind) {
  if (dvfIsTextureKind(kind)) return 'T';
  return kind == DVF_SOURCE_SEPARATE || kind == DVF_SOURCE_MISSING ? 'E' : 'I';
}

// A setting that is absent or empty gives no insert and no warning. A file that is named but can't
// be read gives a warning and an empty insert, and the job goes on.
std::string readInsert(const dvfFile* file, const drcpKey& key) {
  const char* name = drcpFileGetString(file->recipe->adapter, key, nullptr);
  if (!name || !*name) return "";
  const dpgOwned<char> text(plat::IsRegular(name) ? dpgFileReadContents(name, DPG_READ_TEXT)
                                                  : nullptr);
  if (!text) dpgWarning(1, "Failed to load vdi insert file [%s]\n", name);
  std::string insert = dpgEmptyIfNull(text.get());
  // The insert for the scene is appended to the text directly, so without a line end its last line
  // would run into the head of the root.
  if (!insert.empty() && !insert.ends_with('\n')) insert += '\n';
  return insert;
}

std::string flattened(std::string name) {
  dvfNameFlattenPath(name.data(), name.c_str());
  return name;
}

// The two library switches count as on unless the job turns them off, the others as off unless it
// turns them on. DVF_OUTPUT_LINK overrides an outputTopLibrary of 0.
Settings readSettings(const dvfFile* file) {
  return {.outputLibrary = dvfGetSwitch(file->recipe, "outputLibrary", 1) != 0,
          // Scenes of other products can only refer to definitions in a library.
          .outputTopLibrary = dvfGetSwitch(file->recipe, "outputTopLibrary", 1) != 0 ||
                              (file->outputFlags & DVF_OUTPUT_LINK),
          .collide = dvfGetSwitch(file->recipe, "collide") != 0,
          .constrain = dvfGetSwitch(file->recipe, "constrain") != 0,
          .serverDetails = dvfGetSwitch(file->recipe, "outputServerDetails") != 0,
          .inserts = {.scene = readInsert(file, "vdiMainIns"),
                      .library = readInsert(file, "vdiLibIns"),
                      .assembly = readInsert(file, "vdiAssIns"),
                      .instance = readInsert(file, "vdiTassIns")}};
}

}  // namespace

// Works on single bytes, so a character of several bytes turns into several codes.
std::string escaped(std::string_view text) {
  std::string result;
  for (const char c : text) {
    // Where char is signed, a byte such as 0xE9 would be negative, and the code printed below
    // would get leading f digits.
    const auto byte = static_cast<uint8_t>(c);
    char code[8];
    switch (c) {
      case '\b':
        result += "\\b";
        break;
      case '\t':
        result += "\\t";
        break;
      case '\n':
        result += "\\n";
        break;
      case '\r':
        result += "\\r";
        break;
      case '"':
        result += "\\\"";
        break;
      case '\\':
        result += "\\\\";
        break;
      default:
        if (byte >= 0x20 && byte <= 0x7E) {
          result += c;
        } else {
          snprintf(code, sizeof code, "\\0x%02x", byte);
          result += code;
        }
    }
  }
  return result;
}

// Turns M:6 "x" into M_|_6 \"x\". The search goes on behind the three characters just inserted.
std::string escapedName(std::string_view text) {
  std::string result = escaped(text);
  for (size_t at = 0; (at = result.find(':', at)) != std::string::npos; at += 3) {
    result.replace(at, 1, "_|_");
  }
  return result;
}

std::string flatName(const char* name) { return flattened(writers::languageText(name)); }

std::string sharedName(const char* name) {
  std::string shared = flattened(writers::distinctText(name));
  const char* version = dpgFileNameVersion(shared.c_str());
  // The pointer lies inside the string, so the difference is the length of what precedes the
  // version: 8 for "bolt.prt.3".
  if (version) shared.resize(static_cast<size_t>(version - shared.c_str()));
  return shared;
}

std::string Names::take(const std::string& wanted) {
  // Remembers the last number tried for this name, so that a long series of equal names doesn't
  // count from 1 again. The loop still checks each candidate: if a part is really called "bolt_1",
  // the second "bolt" becomes "bolt_2".
  int* number = &lastNumbers_[wanted];
  std::string name = wanted;
  while (!taken_.insert(name).second) name = wanted + "_" + std::to_string(++*number);
  return name;
}

// Gives unique names to libraries (groups of part definitions) and to the definitions in them,
// since the scene refers to them by name. Otherwise two files called "bolt.prt" would have the same
// name. The product itself gets its names first, because other scenes refer to it by them.
Scene::Scene(dvfFile* file, int version, const Settings& settings)
    : file_(file), version_(version), settings_(settings) {
  // Each call has its own Names, so names are unique among siblings, and two libraries may both
  // define a "bolt". Nodes without a name get no entry in names_.
  const auto giveNames = [this](const dvfAssembly* first, const dvfAssembly* own) {
    Names names;
    if (own && own->name) names_[own] = names.take(sharedName(own->name));
    for (const dvfAssembly* node = first; node; node = node->nextSibling) {
      if (node->name && node != own) names_[node] = names.take(nameOf(node));
    }
  };
  giveNames(file->libraries, file->rootLibrary);
  for (const dvfAssembly* l = file->libraries; l; l = l->nextSibling) {
    // Only the library of the product holds the definition that must get its name first. In the
    // others, names are given in the order of the list.
    giveNames(l->firstChild, l == file->rootLibrary ? file->rootDefinition : nullptr);
  }
}

void Scene::put(std::string_view lines) {
  while (!lines.empty()) {
    // find returns npos for a last line without a line end, and the minimum turns that into the
    // rest of the text. An empty text writes nothing, and a line end at the very end adds no blank
    // line.
    const size_t length = std::min(lines.find('\n'), lines.size());
    text_.append(indent_, ' ').append(lines.substr(0, length)) += '\n';
    lines.remove_prefix(std::min(length + 1, lines.size()));
  }
}

std::string Scene::pathTo(dvfOutputFolder folder, const char* name) const {
  return dvfFileOutputReference(file_, DVF_FOLDER_SCENE, dpgEmptyIfNull(file_->outputName), folder,
                                name);
}

void Scene::putHeader() {
  const dvfSource* root = file_->rootSource;
  std::string workspace;
  // Returns a pointer into the buffer above, which the next call overwrites. Use the result before
  // asking for another source. Null leaves the workspace out of the name.
  const auto workspaceOf = [this, &workspace](const dvfSource* source) -> const char* {
    if (!settings_.serverDetails || !source->workspace) return nullptr;
    // The mask *** can be longer than a short password. The four extra bytes leave room for three
    // more characters and the terminating zero.
    workspace.resize(strlen(source->workspace) + 4);
    dpgPasswordMask(source->workspace, workspace.data(), workspace.size());
    return workspace.c_str();
  };
  const auto comment = [this](const std::string& text) {
    put("Comment {\"" + escaped(writers::languageText(text.c_str())) + "\"}");
  };
  const std::string version = std::to_string(version_);
  put("KVR-VDI" + version);
  open("Header(Version=" + version + ":0) ");
  if (root && root->path) {
    const dpgOwned<char> name(drcpFileCreateSourceName(file_->recipe, root->path, workspaceOf(root),
                                                       root->part, root->form));
    comment(std::string("source=") + name.get());
  }
  comment(std::string("recipe=") + dpgEmptyIfNull(file_->recipe->fileName));
  comment("time=" + dvfTimeStampNow());
  int count = 0;
  for (const dvfSource* source = file_->sources; source; source = source->next) {
    // The root already stands in the header as "source=". Skipped sources don't use up a number,
    // since the count rises only when a line is written.
    if (source == root || !source->path) continue;
    const dpgOwned<char> name(dpgSourceNameCreate(source->path, nullptr, workspaceOf(source),
                                                  source->part, source->form));
    comment(std::string("dependency=") + dependencyLetter(source->kind) + ":" +
            std::to_string(++count) + ":" + name.get());
  }
  close();
}

// Builds the whole text in memory and stops at the first failure. Meant for one call per Scene,
// since the text is appended to and a setting is changed on the way.
bool Scene::write() {
  putHeader();
  // Without appearances, neither the reference nor the material file is written, so the scene
  // doesn't name a file that this job doesn't make.
  if (file_->appearances && file_->appearances->appearances.first) {
    const std::string name = pathTo(DVF_FOLDER_MATERIAL, dpgEmptyIfNull(file_->outputName));
    put("UseLibrary (File=\"" + escaped(name) + "\"; Type=MaterialsFile ){\n}");
    // Returns 0 on success, the reverse of the bool used here.
    if (dbgfMaterialWrite(file_, file_->appearances) != 0) return false;
  }
  // Version 3 passes no id at all down the tree, which is how its components come out without one.
  const Id prefix = version_ == 3 ? Id() : Id("");
  for (const dvfAssembly* l = file_->libraries; l; l = l->nextSibling) {
    if (!putNode(l, LIBRARIES, prefix)) return false;
  }
  // A job without a product is complete once its libraries are written. It needs neither lights
  // nor a root.
  if (!file_->top) return true;
  text_ += '\n';
  text_ += kLights;
  text_ += settings_.inserts.scene;
  // This must come after the libraries and before the root. With outputLibrary=0 and
  // outputTopLibrary=1, the libraries above are written under the original setting. Then the
  // switch goes on, so that the root refers to its definition instead of repeating the contents.
  settings_.outputLibrary = settings_.outputLibrary || settings_.outputTopLibrary;
  return putNode(file_->top, ROOT, prefix);
}

}  // namespace vdi

int dvfVdiWrite(dvfFile* file, int version) {
  const std::string name = dvfFileOutputPath(file, file->outputName, "vdi", DVF_FOLDER_SCENE);
  vdi::Scene scene(file, version, vdi::readSettings(file));
  // The file is saved only if the scene is complete, so an error halfway leaves no partial scene
  // behind. The bool becomes the 1 or 0 that callers expect.
  return scene.write() && writers::saveFile(file, DVF_OUTPUT_FILE_STRUCTURE, name, scene.text(),
                                            vdi::CANT_WRITE, vdi::CANT_WRITE);
}
