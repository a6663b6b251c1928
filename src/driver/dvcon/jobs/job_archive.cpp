// Jobs that come as an archive, and the passwords in them.

#include <algorithm>
#include <cerrno>
#include <cstdio>
#include <cstring>
#include <memory>
#include <vector>

#include "driver/dvcon/jobs/job_file.h"
#include "driver/dvcon/state.h"
#include "foundation/dfu/zip.h"
#include "foundation/dpg/directory.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/temporary_folder.h"
#include "foundation/dpg/text.h"
#include "platform/plat/error.h"
#include "structure/dvf/names/directory_list.h"

namespace {

constexpr char kJobFile[] = ".paj";
constexpr char kThumbnail[] = "thumbnail.properties";

// The full names of the files that were in the archive; empty on failure (reported).
std::vector<std::string> extract(const std::string& archive, const std::string& folder,
                                 dfuEarlierFiles* earlierFiles = nullptr) {
  char** paths = nullptr;
  int32_t count = 0;
  const int status = dfuUnzip(archive.c_str(), folder.c_str(), &paths, &count, earlierFiles);
  std::vector<std::string> files(paths, paths + count);
  dvfFileFreeStringArray(count, paths);
  if (status != 1) files.clear();
  return files;
}

bool nameHas(const std::string& path, const char* part) {
  return strstr(dpgFileNameSkipPath(path.c_str()), part) != nullptr;
}

// What ends the value around `at`: the quote that began it, '<' for the text of an element, 0 when
// neither began.
char endOfValue(const std::string& text, size_t at) {
  const size_t tag = text.rfind('<', at);
  const size_t quote = text.find_last_of("\"'", at);
  const size_t bracket = text.rfind('>', at);
  const auto isBehind = [tag](size_t place, size_t other) {
    return place != std::string::npos && (other == std::string::npos || place > other) &&
           (tag == std::string::npos || place > tag);
  };
  if (isBehind(quote, bracket)) return text[quote];
  return isBehind(bracket, quote) ? '<' : '\0';
}

// Where the password ends that begins at `start`: with its value, or, when the closing quote is
// missing, where it must end at the latest.
size_t passwordEnd(const std::string& text, size_t start) {
  const char closing = start > 0 ? endOfValue(text, start - 1) : '\0';
  const char ends[] = {'<', closing, '\0'};
  const size_t end = std::min(text.find_first_of(ends, start), text.size());
  return closing == '<' || (end < text.size() && text[end] == closing)
             ? end
             : std::min(text.find_first_of(" \t\r\n<", start), text.size());
}

// The first character of the password that a mark at `mark` announces: ":passwd:", password="...",
// <password>...; npos when it is none.
size_t passwordStart(const std::string& text, size_t mark) {
  constexpr char kWorkspaceMark[] = ":passwd:";
  if (text[mark] == ':') return mark + strlen(kWorkspaceMark);
  const size_t sign = text.find_first_not_of(" \t\r\n", mark + strlen("password"));
  if (sign == std::string::npos || !strchr("=>", text[sign])) return std::string::npos;
  const size_t first = text.find_first_not_of(" \t\r\n", sign + 1);
  return first == std::string::npos || !strchr("\"'", text[first]) ? first : first + 1;
}

// Turns every password into '*'. False when there is none left to turn.
bool maskPasswords(std::string* text) {
  const std::string before = *text;
  const std::string lowered = dpgLowered(before);
  for (const char* mark : {":passwd:", "password"}) {
    for (size_t at = lowered.find(mark); at != std::string::npos; at = lowered.find(mark, at + 1)) {
      const size_t start = passwordStart(before, at);
      if (start == std::string::npos) continue;
      const size_t end = passwordEnd(before, start);
      if (end > start) std::fill(text->begin() + start, text->begin() + end, '*');
    }
  }
  return *text != before;
}

// In place, so that nothing of it stays on the disk. False when there was no password.
bool maskFile(const std::string& path) {
  const auto warn = [&path] {
    dpgWarning(1, "Passwords stay in %s: %s\n", path.c_str(), plat::ErrorText(errno).c_str());
    return true;
  };
  const std::unique_ptr<FILE, int (*)(FILE*)> file(dpgFopen(path.c_str(), "r+b"), fclose);
  if (!file) return errno == ENOENT || warn();
  std::string text;
  char block[4096];
  while (const size_t count = fread(block, 1, sizeof block, file.get())) text.append(block, count);
  if (ferror(file.get())) return warn();
  if (!maskPasswords(&text)) return false;
  rewind(file.get());
  if (fwrite(text.data(), 1, text.size(), file.get()) != text.size() || fflush(file.get()) != 0) {
    warn();
  }
  return true;
}

void maskArchive(const std::string& archive) {
  const dpgTemporaryFolder folder("ksjob");
  if (!folder) return;
  const std::vector<std::string> files = extract(archive, folder.path());
  for (const std::string& file : files) {
    if (nameHas(file, kJobFile)) maskFile(file);
  }
  if (files.empty() || dfuZipCreate(folder.path().c_str(), archive.c_str()) != 0) {
    dpgWarning(1, "Passwords stay in %s\n", archive.c_str());
  }
}

// Only for those who have made an output folder.
void keepThumbnailOrder(const std::string& file, const std::string& output) {
  if (!dpgIsDirectory(output.c_str())) {
    dpgMonitor(dvconProgramState.module, DVCON_MONITOR_REQUESTS,
               "OUtput directory [%s] not found\n", output.c_str());
    return;
  }
  dpgMonitor(dvconProgramState.module, DVCON_MONITOR_REQUESTS,
             "Got thumbnail.properties file [%s]\n", file.c_str());
  dvconRunState.job.thumbnailOrder = file;
}

}  // namespace

std::string dvconJobExtractJobFile(const std::string& archive) {
  std::string folder = archive.substr(0, archive.rfind('/') + 1);
  if (folder.empty()) folder = "./";
  const std::vector<std::string> files = extract(archive, folder, &dvconRunState.job.earlierFiles);
  dpgMonitor(dvconProgramState.module, DVCON_MONITOR_REQUESTS, "Files extracted %d\n",
             static_cast<int>(files.size()));
  std::string jobFile;
  for (const std::string& file : files) {
    if (nameHas(file, kJobFile)) {
      dpgMonitor(dvconProgramState.module, DVCON_MONITOR_REQUESTS, "Got job file [%s]\n",
                 file.c_str());
      jobFile = file;
    } else if (nameHas(file, kThumbnail)) {
      keepThumbnailOrder(file, folder + "output");
    }
  }
  return jobFile;
}

void dvconPasswordFileMask(const std::string& jobFile, const std::string& archive) {
  if (maskFile(jobFile) && !archive.empty()) maskArchive(archive);
}
