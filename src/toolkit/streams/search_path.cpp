#include "toolkit/streams/search_path.h"

#include "toolkit/runtime/table.h"

namespace {

bool isGiven(const char* text) { return text && *text; }

btkString pathIn(const btkString& folder, const char* file) {
  btkString path;
  path.Format("%s/%s", folder.c_str(), file);
  return path;
}

bool canRead(const btkString& path) {
  FILE* stream = btk_fopen(path.c_str(), "r");
  return stream && btk_fclose(stream) == 0;
}

}  // namespace

const char* btkSearchPath::Append(const char* folder) {
  if (!isGiven(folder)) return Get();
  if (!folders_.IsEmpty()) folders_ += " ";
  folders_ += folder;
  return Get();
}

const char* btkSearchPath::Remove(const char* folder) {
  if (!isGiven(folder)) return Get();
  btkSearchPath others;
  for (int i = 0; i < folders_.WordCount(" "); i++) {
    const btkString word = folders_.GetWord(i, " ");
    if (word != folder) others.Append(word.c_str());
  }
  folders_ = others.folders_;
  return Get();
}

btkString btkSearchPath::FindDirectory(const char* file) const {
  for (int i = 0; isGiven(file) && i < folders_.WordCount(" "); i++) {
    const btkString folder = folders_.GetWord(i, " ");
    if (canRead(pathIn(folder, file))) return folder;
  }
  return {};
}

btkString btkSearchPath::FindFile(const char* file) const {
  const btkString folder = FindDirectory(file);
  return folder.IsNull() ? folder : pathIn(folder, file);
}
