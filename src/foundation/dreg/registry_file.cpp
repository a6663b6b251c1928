// Reading and writing registry files, texts with a named value on each line. Such a file may
// include others.
#include <cstdio>
#include <cstring>
#include <memory>
#include <string>

#include "foundation/dpg/error.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/system.h"
#include "foundation/dpg/text.h"
#include "foundation/dreg/registry.h"
#include "foundation/dreg/registry_private.h"
#include "platform/plat/file.h"

namespace {

constexpr size_t kLineLength = 4096;  // the rest of a longer line is ignored
// The maximum depth and the maximum number of #include lines. The depth stops a file that includes
// itself once. A file that includes itself several times would still be read countless times before
// it reaches that depth, so the number is limited as well.
constexpr int kIncludeDepth = 32;
constexpr int kIncludeCount = 1000;
constexpr char kCtrlZ = 26;
constexpr char kByteOrderMark[] = "\xEF\xBB\xBF";  // some editors write this at the start of a text
constexpr char kInclude[] = "#include=";

struct Includes {
  dregNode* (*open)(const char* fileName) = nullptr;  // see dregOpen
  bool foreign = false;                               // the file may come from anybody
  int depth = 0;                                      // how deeply the current file is nested
  int count = 0;
};

struct CloseFile {
  void operator()(FILE* file) const { fclose(file); }
};
using File = std::unique_ptr<FILE, CloseFile>;

// ---- Reading

dregNode* open(dregNode* root, const char* fileName, Includes* includes);

void includeFile(dregNode* root, std::string name, Includes* includes) {
  for (size_t from = 0; (from = name.find("${", from)) != std::string::npos;) {
    size_t end = name.find('}', from);
    if (end == std::string::npos) {
      dpgError(3022, 1, "Badly formatted registry #include file name, missing '}' in \"%s\"\n",
               name.c_str());
      return;
    }
    const char* value = dpgGetenv(name.substr(from + 2, end - from - 2).c_str());
    std::string text = value ? value : "";
    name.replace(from, end + 1 - from, text);
    from += text.size();
  }
  if (name.empty()) return;
  if (includes->depth >= kIncludeDepth || ++includes->count > kIncludeCount) {
    dpgError(3021, 1, "Registry files include one another without end at \"%s\"\n", name.c_str());
    return;
  }
  dpgMonitor(dregModule, DREG_MONITOR_LINE, "Including file \"%s\"\n", name.c_str());
  if (dregNode* contents = includes->open ? includes->open(name.c_str()) : nullptr) {
    idregNodeMerge(root, contents);
    dregClose(contents);
    return;
  }
  includes->depth++;
  open(root, name.c_str(), includes);
  includes->depth--;
}

// Returns the value for which the text in a file stands: "${NAME}" is replaced by an environment
// variable, unless the file is `foreign`, and escapes by their characters.
std::string expandValue(std::string text, bool foreign) {
  size_t from = foreign ? std::string::npos : text.find("${");
  size_t end = from == std::string::npos ? from : text.find('}', from);
  if (end != std::string::npos) {
    if (const char* value = dpgGetenv(text.substr(from + 2, end - from - 2).c_str())) {
      std::string path = value;
      dpgFileNameToSlashes(path.data());
      text.replace(from, end + 1 - from, path);
    }
  }
  std::string result;
  for (size_t i = 0; i < text.size(); i++) {
    if (text[i] == '\\' && ++i == text.size()) break;
    result += text[i];
  }
  return result;
}

void readLine(dregNode* root, const std::string& line, Includes* includes) {
  dpgMonitor(dregModule, DREG_MONITOR_LINE, "Processing input line [%s]\n", line.c_str());
  if (line[0] == ';') {
    dpgMonitor(dregModule, DREG_MONITOR_LINE, "Ignoring line\n");
    return;
  }
  if (line[0] == '#') {
    if (!includes->foreign && line.compare(0, strlen(kInclude), kInclude) == 0) {
      return includeFile(root, line.substr(strlen(kInclude)), includes);
    }
    dpgMonitor(dregModule, DREG_MONITOR_LINE,
               "Ignoring line as it has unknown registry directive \"%s\"\n", line.c_str());
    return;
  }
  size_t equals = line.find('=');
  if (equals == std::string::npos) {
    dregNodeGetCreateChildFromName(root, line.c_str(), true);
    return;
  }
  std::string key = line.substr(0, equals);
  size_t slash = key.rfind('/');
  dregNode* node = root;
  if (slash != std::string::npos) {
    node = dregNodeGetCreateChildFromName(root, key.substr(0, slash).c_str(), true);
    key.erase(0, slash + 1);
  }
  if (!node) return;
  dregNodeSetCreateValue(node, key.c_str(),
                         expandValue(line.substr(equals + 1), includes->foreign).c_str());
}

void readLines(dregNode* root, FILE* file, Includes* includes) {
  std::string line;
  for (int number = 1;;) {
    int c = getc_unlocked(file);
    bool last = c == EOF || c == kCtrlZ || c == '\0';
    if (!last && c != '\n') {
      if (c != '\r' && line.size() < kLineLength) line += static_cast<char>(c);
      continue;
    }
    if (number == 1 && line.starts_with(kByteOrderMark)) line.erase(0, strlen(kByteOrderMark));
    dpgMonitor(dregModule, DREG_MONITOR_OPEN, "%04d: %s\n", number++, line.c_str());
    if (!line.empty()) readLine(root, line, includes);
    if (last) return;
    line.clear();
  }
}

dregNode* open(dregNode* root, const char* fileName, Includes* includes) {
  dpgMonitor(dregModule, DREG_MONITOR_OPEN, "dregOpen [%s]\n", fileName ? fileName : "NULL");
  bool isNew = !root;
  if (root && !dregIsRoot(root)) {
    dpgError(3001, 1, "The registry is invalid.\n");
    return nullptr;
  }
  File file(fileName ? plat::FopenRegular(fileName, "rb") : nullptr);
  if (!file && (fileName || root)) {
    dpgError(3000, 1, "Failed to open registry file \"%s\".\n", fileName ? fileName : "NULL");
    return nullptr;
  }
  if (isNew) {
    root = dregNodeCreate("");
    root->root = root;
  }
  if (file) readLines(root, file.get(), includes);
  dpgMonitor(dregModule, DREG_MONITOR_OPEN, "dregOpen finished [%s]\n",
             fileName ? fileName : "NULL");
  return root;
}

// ---- Writing

// Returns the path of a node from the root down, with a '/' after each name.
std::string pathPrefix(const dregNode* node) {
  if (!node->parent) return "";
  return pathPrefix(node->parent) + node->name + '/';
}

std::string escape(const char* text) {
  std::string result;
  for (; text && *text; text++) {
    if (strchr("/=\\", *text)) result += '\\';
    result += *text;
  }
  return result;
}

// Returns true when a text can be written as one line. Prints a warning and returns false when it
// contains a line break, as a name from a model may: the rest of the text would later be read as
// another setting.
bool fitsOnLine(const std::string& text) {
  if (text.find_first_of("\n\r\x1a") == std::string::npos) return true;
  dpgWarning(1, "A registry file can't hold a name or value with line breaks, left out [%s]\n",
             text.c_str());
  return false;
}

void writeValue(FILE* file, const std::string& prefix, const dregValue* value) {
  std::string line = prefix + escape(value->name) + '=' + escape(value->string);
  if (fitsOnLine(line)) fprintf(file, "%s\n", line.c_str());
}

bool isUnchanged(const dregValue* value, const dregNode* other) {
  const char* string = nullptr;
  return other && dregNodeGetValue(other, value->name, &string) &&
         dpgStrcmp(value->string, string) == 0;
}

void exportNode(FILE* file, const dregNode* node, std::string prefix, const dregNode* other) {
  for (const dregValue* value = node->firstValue; value; value = value->next) {
    if (!isUnchanged(value, other)) writeValue(file, prefix, value);
  }
  if (!node->firstValue && !node->firstChild && !prefix.empty() && !other && fitsOnLine(prefix)) {
    fprintf(file, "%.*s\n", static_cast<int>(prefix.size()) - 1, prefix.c_str());
  }
  for (const dregNode* child = node->firstChild; child; child = child->next) {
    exportNode(file, child, prefix + child->name + '/',
               other ? dregNodeFindChild(other, child->name) : nullptr);
  }
}

void writeAdded(FILE* file, const dregNode* node, const std::string& prefix) {
  for (const dregValue* value = node->firstValue; value; value = value->next) {
    if (value->added) writeValue(file, prefix, value);
  }
  for (const dregNode* child = node->firstChild; child; child = child->next) {
    writeAdded(file, child, prefix + child->name + '/');
  }
}

// Closes a file, or does nothing for null, which is standard output. Returns false after reporting
// error `code` when not everything was written.
bool finish(File file, const char* fileName, int code) {
  if (!file) return true;
  const bool failed = ferror(file.get());
  if (fclose(file.release()) == 0 && !failed) return true;
  dpgError(code, 1, "Failed to write file \"%s\".\n", fileName);
  return false;
}

// Adds a missing line feed at the end of the file, so that the next value gets its own line.
void endLastLine(FILE* file) {
  if (fseeko(file, -1, SEEK_END) != 0) return;  // the file is empty
  int last = getc(file);
  fseeko(file, 0, SEEK_END);
  if (last != '\n') putc('\n', file);
}

}  // namespace

dregNode* dregOpen(dregNode* root, const char* fileName,
                   dregNode* (*openIncluded)(const char* fileName)) {
  Includes includes = {.open = openIncluded};
  return open(root, fileName, &includes);
}

dregNode* dregOpenForeign(const char* fileName) {
  Includes includes = {.foreign = true};
  return open(nullptr, fileName, &includes);
}

int dregExport(const dregNode* node, const char* fileName) {
  return dregExportChanges(node, fileName, nullptr);
}

int dregExportChanges(const dregNode* node, const char* fileName, const dregNode* other) {
  if (!node) return dpgError(3005, 1, "The registry is invalid.\n");
  dpgMonitor(dregModule, DREG_MONITOR_EXPORT, "Exporting registry tree [%s] to file [%s]\n",
             node->name, fileName ? fileName : "stdout");
  File file(fileName ? plat::Fopen(fileName, "wb") : nullptr);
  if (fileName && !file) {
    return dpgError(3006, 1, "Failed to open file \"%s\" for writing.\n", fileName);
  }
  exportNode(file ? file.get() : stdout, node, pathPrefix(node), other);
  const bool written = finish(std::move(file), fileName, 3006);
  dpgMonitor(dregModule, DREG_MONITOR_EXPORT, "Done export\n");
  return written ? 0 : -1;
}

int dregAppendAddedValues(const dregNode* root, const char* fileName) {
  if (!root) return dpgError(3007, 1, "The registry is invalid.\n");
  dpgMonitor(dregModule, DREG_MONITOR_EXPORT,
             "Appending added registry values of [%s] to file [%s]\n", root->name,
             fileName ? fileName : "stdout");
  File file(fileName ? plat::Fopen(fileName, "ab+") : nullptr);
  if (fileName && !file) {
    return dpgError(3008, 1, "Failed to open file \"%s\" for appending.\n", fileName);
  }
  if (file) endLastLine(file.get());
  writeAdded(file ? file.get() : stdout, root, pathPrefix(root));
  const bool written = finish(std::move(file), fileName, 3008);
  dpgMonitor(dregModule, DREG_MONITOR_EXPORT, "Done appending\n");
  return written ? 0 : -1;
}
