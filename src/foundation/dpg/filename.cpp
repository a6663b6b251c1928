/*
 * Composes, corrects and takes apart file names and tagged names. Most functions collect their
 * result in a std::string and hand out a copy made by dpgStrdup, which the caller frees.
 * Correction turns a name into an absolute one first and resolves its dots afterwards. The folder
 * variants all end in dpgFileNameBuild, and the temporary names try numbered candidates until one
 * is unused. Source and repository names share one pair of helpers that write and read tagged
 * parts.
 */
#include "foundation/dpg/filename.h"

#include <algorithm>
#include <cstring>
#include <initializer_list>
#include <string>
#include <vector>

#include "foundation/dpg/directory.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/module.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/text.h"
#include "platform/plat/file.h"

namespace {

constexpr int kTemporaryNames = 1000;

bool isLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z'); }

// A drive needs a letter before the colon at the very start, so "rev:2" is an ordinary name.
bool hasDrive(const std::string& name) {
  return name.size() >= 2 && isLetter(name[0]) && name[1] == ':';
}

// Leaves an empty directory empty: a slash there would turn a relative name into one at the root.
void addSlash(std::string* directory) {
  if (!directory->empty() && directory->back() != '/') *directory += '/';
}

// Expects forward slashes only. A name from the root takes just the drive of the current
// directory, if it has one: "/x" becomes "c:/x" within "c:/work". "c:/x" is complete already.
// "c:a" is relative to the directory of drive c, and other names are relative to the current
// directory.
std::string absoluteName(const std::string& name) {
  std::string directory;
  std::string rest = name;
  if (name.starts_with('/')) {
    const std::string current = dpgCurrentDirectoryGet();
    return (hasDrive(current) ? current.substr(0, 2) : "") + name;
  }
  if (!hasDrive(name)) {
    directory = dpgCurrentDirectoryGet();
  } else if (name.size() > 2 && name[2] == '/') {
    return name;
  } else {
    char buffer[4096];
    dpgDriveDirectoryGet(name[0], buffer);
    directory = buffer;
    // Removes the "c:", since the drive's directory goes in front of the rest.
    rest = name.substr(2);
  }
  addSlash(&directory);
  return directory + rest;
}

// Returns an absolute name without "." and "..", repeated slashes, and slashes at its end.
std::string resolveDots(const std::string& name) {
  // The root is "c:/" or "/". It is copied as it stands and isn't among the parts, so ".." can't
  // remove it. This relies on the name being absolute.
  const size_t rootLength = hasDrive(name) ? 3 : 1;
  std::vector<std::string> parts;
  // Takes the parts between slashes one by one. For "d:/p/../q/./r/", "p" is added and removed
  // again by "..", then "q" and "r" are added, and the empty part and "." are skipped. The result
  // is "d:/q/r".
  for (size_t begin = rootLength; begin < name.size();) {
    const size_t end = std::min(name.find('/', begin), name.size());
    const std::string part = name.substr(begin, end - begin);
    if (part == "..") {
      // At the root there is nothing to go up to, so "/../x" becomes "/x".
      if (!parts.empty()) parts.pop_back();
    } else if (!part.empty() && part != ".") {
      parts.push_back(part);
    }
    begin = end + 1;
  }
  std::string result = name.substr(0, rootLength);
  for (size_t i = 0; i < parts.size(); i++) result += (i > 0 ? "/" : "") + parts[i];
  return result;
}

// Calls `build` with the numbers 0 to 999, each of which gives a file name. Returns the first name
// that doesn't exist, or null.
template <class Build>
char* firstFreeName(Build build) {
  // Nothing is created here, so a second call gives the same name until the caller has made the
  // file. The name that is returned belongs to the caller; the ones that are taken are freed on
  // the way.
  for (int number = 0; number < kTemporaryNames; number++) {
    char* name = build(std::to_string(number));
    // A link whose target is missing occupies its name all the same.
    if (!dpgFileExists(name) && !plat::ExistsAsSpelt(name)) return name;
    free(name);
  }
  return nullptr;
}

// A tagged part of a text such as "BASE:Part:NAME:Form:FORM", where ":Part:" is a tag and NAME the
// part after it. `out` receives NAME, or is null if the caller doesn't need it. Even then the tag
// ends the part before it, unless `onlyWhenAsked` is set.
struct TaggedPart {
  const char* tag;
  char** out;
  bool onlyWhenAsked;
};

// Finds each tag on its own, so the tags may come in any order. A part whose tag is missing leaves
// its `out` alone, which is why callers set all of them to null first.
void parseTagged(const std::string& name, char** base, std::initializer_list<TaggedPart> parts) {
  // Returns where the part that starts at `begin` ends: at the nearest tag after it, or at the end
  // of the name. A tag that isn't found gives npos, the largest value, so it never wins the
  // minimum.
  const auto endFrom = [&](size_t begin) {
    size_t end = name.size();
    for (const TaggedPart& part : parts) {
      if (part.out || !part.onlyWhenAsked) end = std::min(end, name.find(part.tag, begin));
    }
    return end;
  };
  if (base) *base = dpgStrdup(name.substr(0, endFrom(0)).c_str());
  for (const TaggedPart& part : parts) {
    const size_t tag = name.find(part.tag);
    if (!part.out || tag == std::string::npos) continue;
    // In "model:RpExt:prt:WkSp:ws1" the first tag is at 5 and has 7 characters, so its part begins
    // at 12. The next tag is at 15, which leaves "prt".
    const size_t begin = tag + strlen(part.tag);
    *part.out = dpgStrdup(name.substr(begin, endFrom(begin) - begin).c_str());
  }
}

// A part that is null or empty is left out with its tag, so a parser can't tell the two apart
// later: both come back as null.
char* createTagged(const char* base,
                   std::initializer_list<std::pair<const char*, const char*>> parts) {
  std::string name = dpgEmptyIfNull(base);
  for (const auto& [tag, part] : parts) {
    if (part && *part) name += std::string(tag) + part;
  }
  return name.empty() ? nullptr : dpgStrdup(name.c_str());
}

// Callers may pass null for parts that they don't need, so the pointers themselves are checked.
void clearOuts(std::initializer_list<char**> outs) {
  for (char** out : outs) {
    if (out) *out = nullptr;
  }
}

}  // namespace

char* dpgFileNameCorrect(const char* path) {
  // An empty name stands for the current directory.
  std::string name = path && *path ? path : ".";
  // Has to come first, because the two helpers below recognize only forward slashes.
  std::replace(name.begin(), name.end(), '\\', '/');
  name = resolveDots(absoluteName(name));
  dpgMonitor(dpgModule, DPG_MONITOR_FILE_NAMES, "Correcting file name [%s] -> [%s]\n",
             dpgEmptyIfNull(path), name.c_str());
  return dpgStrdup(name.c_str());
}

char* dpgFileNameBuild(const char* directory, const char* name, const char* extension) {
  std::string path;
  // A name that starts with a slash is absolute, and the directory is ignored.
  if (dpgEmptyIfNull(name)[0] != '/') path = dpgEmptyIfNull(directory);
  addSlash(&path);
  path += dpgEmptyIfNull(name);
  if (extension && *extension) path += std::string(".") + extension;
  return dpgStrdup(path.c_str());
}

// Joins the folders that aren't empty, adding a slash only where one is missing: "out/", "olfiles"
// and "x/" give "out/olfiles/x/". A name that starts with a slash still replaces them all in
// dpgFileNameBuild.
char* dpgFileNameCreateInSubDir(const char* directory, const char* subDirectory,
                                const char* furtherDirectory, const char* name,
                                const char* extension) {
  std::string joined;
  for (const char* part : {directory, subDirectory, furtherDirectory}) {
    if (!part || !*part) continue;
    addSlash(&joined);
    joined += part;
  }
  return dpgFileNameBuild(joined.c_str(), name, extension);
}

char* dpgFileNameCreateInOlfiles(const char* directory, bool inSubDirectory,
                                 const char* furtherDirectory, const char* name,
                                 const char* extension) {
  return dpgFileNameCreateInSubDir(directory, inSubDirectory ? "olfiles" : nullptr,
                                   furtherDirectory, name, extension);
}

char* dpgFileNameCreateInQavconnect(const char* directory, bool inSubDirectory,
                                    const char* furtherDirectory, const char* name,
                                    const char* extension) {
  return dpgFileNameCreateInSubDir(directory, inSubDirectory ? "qavconnect" : nullptr,
                                   furtherDirectory, name, extension);
}

char* dpgFileNameCreateInTexture(const char* directory, bool inSubDirectory,
                                 const char* furtherDirectory, const char* name,
                                 const char* extension) {
  return dpgFileNameCreateInSubDir(directory, inSubDirectory ? "texture" : nullptr,
                                   furtherDirectory, name, extension);
}

// The flag decides two things together: the extension, and whether `furtherDirectory` is used at
// all. Without it "x" is dropped, as in "out/vdifiles/p.vdi".
char* dpgFileNameCreateInVdifiles(const char* directory, bool inSubDirectory,
                                  const char* furtherDirectory, const char* name, uint32_t flags) {
  const bool library = (flags & DPG_VDI_LIBRARY) != 0;
  return dpgFileNameCreateInSubDir(directory, inSubDirectory ? "vdifiles" : nullptr,
                                   library ? furtherDirectory : nullptr, name,
                                   library ? "vdl" : "vdi");
}

char* dpgFileNameCreateBase(const char* name, int number, bool isShort) {
  constexpr size_t kShortLength = 8;
  std::string base = dpgEmptyIfNull(name);
  const std::string ending = number < 0 ? "" : "_" + std::to_string(number);
  if (isShort) {
    // Must be checked before the subtraction below, which is unsigned and would wrap to a huge
    // length. "_12345678" has 9 characters and is refused, while "_1234567" just fits and leaves
    // no room for the name.
    if (ending.size() > kShortLength) {
      dpgError(1028, 1, "dpgFileNameCreateBase numeric %d is to great for a dos name\n", number);
      return nullptr;
    }
    // "_12" leaves 5 of the 8 characters, so "assembly" becomes "assem_12". Without a number the
    // name is still cut to 8.
    base.resize(std::min(base.size(), kShortLength - ending.size()));
  }
  return dpgStrdup((base + ending).c_str());
}

char* dpgFileNameCreateTemp(const char* path) {
  char* directory;
  char* base;
  // The old extension isn't asked for, because the number takes its place: "out.kss" leads to
  // "out.0", "out.1" and so on.
  dpgFileNameSplit(path, &directory, &base, nullptr);
  // The two owners free the parts on every return. The lambda below uses the plain pointers, which
  // stay valid until then.
  const dpgOwned<char> ownedDirectory(directory);
  const dpgOwned<char> ownedBase(base);
  char* name = firstFreeName(
      [&](const std::string& number) { return dpgFileNameBuild(directory, base, number.c_str()); });
  if (!name) {
    dpgError(1027, 1,
             "dpgFileNameCreateTemp failed to create temporary file name \"%s.*\" because all "
             "sequence numbers used.\nPlease stop all adapters and delete all files of this "
             "name.\n",
             dpgEmptyIfNull(path));
  }
  return name;
}

char* dpgFileNameCreateTempInTempDir(const char* name) {
  const dpgOwned<char> directory(dpgTempDirectoryGet());
  const dpgOwned<char> path(dpgFileNameBuild(directory.get(), name, nullptr));
  return dpgFileNameCreateTemp(path.get());
}

// Here the number follows the prefix and the extension stays, as in "p0.tmp".
char* dpgFileNameCreateTempFileInDirEx(const char* directory, const char* prefix,
                                       const char* extension) {
  char* name = firstFreeName([&](const std::string& number) {
    return dpgFileNameBuild(directory, (dpgEmptyIfNull(prefix) + number).c_str(), extension);
  });
  if (!name) {
    dpgError(1027, 1,
             "dpgFileNameCreateTempFileInDirEx failed to create temporary file name with "
             "prfix\"%s*\" and extension \"%s*\" because all sequence numbers used.\nPlease stop "
             "all adapters and delete all files of this name.\n",
             dpgEmptyIfNull(prefix), dpgEmptyIfNull(extension));
  }
  return name;
}

char* dpgFileNameCreateTempFileInTempDir(const char* prefix, const char* extension) {
  const dpgOwned<char> directory(dpgTempDirectoryGet());
  return dpgFileNameCreateTempFileInDirEx(directory.get(), prefix, extension);
}

// Returns a pointer into `path`, so it is valid only as long as that text and must not be freed.
const char* dpgFileNameSkipPath(const char* path) {
  if (!path) return nullptr;
  if (isLetter(path[0]) && path[1] == ':') path += 2;
  // After the last backslash is passed, only the remainder is searched for a slash. The result
  // thus begins after whichever separator comes last, also in mixed names: "c:\a/name.prt" gives
  // "name.prt".
  for (const char separator : {'\\', '/'}) {
    if (const char* last = strrchr(path, separator)) path = last + 1;
  }
  return path;
}

const char* dpgFileNameVersion(const char* path) {
  const char* end = path + strlen(path);
  // Moves back over the digits at the end. At least one digit and a dot before them are required,
  // so "a." and a text of digits alone have no version. The result points into `path`, at the dot.
  const char* digits = end;
  while (digits > path && digits[-1] >= '0' && digits[-1] <= '9') digits--;
  return digits < end && digits > path && digits[-1] == '.' ? digits - 1 : nullptr;
}

void dpgFileNameSplit(const char* path, char** directory, char** base, char** extension) {
  path = dpgEmptyIfNull(path);
  const std::string file = dpgFileNameSkipPath(path);
  // Searches only the file name, so the dot in "a.b/name" isn't taken for the start of an
  // extension.
  const size_t dot = file.rfind('.');
  // The directory is everything before the file name, including its last separator or the colon of
  // "c:".
  if (directory) { *directory = dpgStrdup(std::string(path, strlen(path) - file.size()).c_str()); }
  // Without a dot `dot` is npos, and substr then returns the whole name.
  if (base) *base = dpgStrdup(file.substr(0, dot).c_str());
  if (extension) {
    *extension = dpgStrdup(dot == std::string::npos ? "" : file.substr(dot + 1).c_str());
  }
}

void dpgFileNameToSlashes(char* path) {
  if (path) std::replace(path, path + strlen(path), '\\', '/');
}

void dpgFileNameToBackslashes(char* path) {
  if (path) std::replace(path, path + strlen(path), '/', '\\');
}

// Builds the whole text first and copies it at the end with its final zero. The longest escapes,
// "&quot;" and "&apos;", have six characters, which is where the required size of `buffer` comes
// from.
void dpgFileNameEscapeXml(const char* name, char* buffer) {
  std::string escaped;
  for (const char* c = dpgEmptyIfNull(name); *c; c++) {
    switch (*c) {
      case '&':
        escaped += "&amp;";
        break;
      case '"':
        escaped += "&quot;";
        break;
      case '\'':
        escaped += "&apos;";
        break;
      case '<':
        escaped += "&lt;";
        break;
      case '>':
        escaped += "&gt;";
        break;
      default:
        escaped += *c;
    }
  }
  // A null name equals the empty result, so strlen below is never called with null.
  if (escaped != dpgEmptyIfNull(name)) {
    dpgMonitor(dpgModule, DPG_MONITOR_FILE_NAMES, "Correcting filename %s, length %zu\n", name,
               strlen(name));
    dpgMonitor(dpgModule, DPG_MONITOR_FILE_NAMES, "Replaced filename %s, length %zu\n",
               escaped.c_str(), escaped.size());
  }
  memcpy(buffer, escaped.c_str(), escaped.size() + 1);
}

// The order of the tags is fixed here: "model", "prt", "ws1", null and "A" give
// "model:RpExt:prt:WkSp:ws1:Form:A".
char* dpgSourceNameCreate(const char* base, const char* extension, const char* workspace,
                          const char* part, const char* form) {
  return createTagged(
      base, {{":RpExt:", extension}, {":WkSp:", workspace}, {":Part:", part}, {":Form:", form}});
}

void dpgSourceNameParse(const char* name, char** base, char** extension, char** workspace,
                        char** part, char** form) {
  clearOuts({base, extension, workspace, part, form});
  if (!name) return;
  parseTagged(name, base,
              {{":RpExt:", extension, true},
               {":WkSp:", workspace, false},
               {":Part:", part, false},
               {":Form:", form, false}});
}

char* dpgRepositoryNameCreate(const char* base, const char* database, const char* project,
                              const char* version, const char* description) {
  return createTagged(base, {{":RepDB:", database},
                             {":RepPrj:", project},
                             {":RepVer:", version},
                             {":RepDsc:", description}});
}

int dpgRepositoryNameParse(const char* name, char** base, char** database, char** project,
                           char** version, char** description) {
  // Comes before the checks, so that the parts are null after the results 0 and -1 too.
  clearOuts({base, database, project, version, description});
  const bool hasDatabase = strstr(dpgEmptyIfNull(name), ":RepDB:") != nullptr;
  const bool hasProject = strstr(dpgEmptyIfNull(name), ":RepPrj:") != nullptr;
  // Also handles a null name, which counts as empty here and so never reaches parseTagged.
  if (!hasDatabase && !hasProject) return 0;
  if (!hasDatabase || !hasProject) return -1;
  parseTagged(name, base,
              {{":RepDB:", database, false},
               {":RepPrj:", project, false},
               {":RepVer:", version, false},
               {":RepDsc:", description, false}});
  return 1;
}
