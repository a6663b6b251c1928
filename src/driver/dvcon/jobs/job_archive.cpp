// Unpacks jobs that come as an archive, and overwrites the passwords in them.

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
#include "foundation/dpg/message.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"
#include "platform/plat/error.h"
#include "platform/plat/file.h"
#include "platform/plat/trees.h"
#include "structure/dvf/names/directory_list.h"

namespace {

constexpr char kJobFile[] = ".paj";

bool nameHas(const std::string& path, const char* part) {
  return strstr(dpgFileNameSkipPath(path.c_str()), part) != nullptr;
}

// Finds the ends of the passwords in a text. Call behind() for one password after the other, in the
// order in which they stand in the text.
class PasswordEnds {
 public:
  explicit PasswordEnds(const std::string& text) : text_(text) {}

  // Returns the end of the password that begins at `start`. It is the end of the value or, if the
  // closing quote is missing, the next white space or tag.
  size_t behind(size_t start) {
    char closing = closing_;
    for (; seen_ < start; seen_++) {
      const char c = text_[seen_];
      if (c == '<' || c == '>' || c == '"' || c == '\'') closing = c;
    }
    if (closing != closing_ || valueEnd_ < start) {
      closing_ = closing;
      valueEnd_ = find(closing == '"' ? "<\"" : closing == '\'' ? "<'" : "<", start);
    }
    const bool isClosed = valueEnd_ < text_.size() && text_[valueEnd_] == closing;
    if (closing == '>' || (closing != '<' && isClosed)) return valueEnd_;
    if (wordEnd_ < start) wordEnd_ = find(" \t\r\n<", start);
    return wordEnd_;
  }

 private:
  size_t find(const char* ends, size_t start) const {
    return std::min(text_.find_first_of(ends, start), text_.size());
  }

  const std::string& text_;
  size_t seen_ = 0;
  char closing_ = '<';  // last delimiter before `seen_`: a quote, '>' before a text, '<' in a tag
  size_t valueEnd_ = 0;
  size_t wordEnd_ = 0;
};

// Returns where a password begins. `mark` is the position of the text that announces it:
// ":passwd:", password="..." or <password>... Returns npos if no password follows.
size_t passwordStart(const std::string& text, size_t mark) {
  constexpr char kWorkspaceMark[] = ":passwd:";
  if (text[mark] == ':') return mark + strlen(kWorkspaceMark);
  const size_t sign = text.find_first_not_of(" \t\r\n", mark + strlen("password"));
  if (sign == std::string::npos || !strchr("=>", text[sign])) return std::string::npos;
  const size_t first = text.find_first_not_of(" \t\r\n", sign + 1);
  return first == std::string::npos || !strchr("\"'", text[first]) ? first : first + 1;
}

// Replaces every password in a text by '*'. Returns false if there was none.
bool maskPasswords(std::string* text) {
  const std::string before = *text;
  const std::string lowered = dpgLowered(before);
  for (const char* mark : {":passwd:", "password"}) {
    PasswordEnds ends(before);
    size_t masked = 0;
    for (size_t at = lowered.find(mark); at != std::string::npos; at = lowered.find(mark, at + 1)) {
      size_t start = passwordStart(before, at);
      if (start == std::string::npos) continue;
      const size_t end = ends.behind(start);
      start = std::max(start, masked);
      if (end <= start) continue;
      std::fill(text->begin() + start, text->begin() + end, '*');
      masked = end;
    }
  }
  return *text != before;
}

// A job can bring a file that asks for a thumbnail, a small picture of the product. Remembers the
// path `file` of this file if the job's output folder exists.
void keepThumbnailOrder(const std::string& file, const std::string& output) {
  if (!dpgIsDirectory(output.c_str())) {
    dpgMonitor(dvconProgramState.module, DVCON_MONITOR_REQUESTS,
               "OUtput directory [%s] not found\n", output.c_str());
    return;
  }
  dpgMonitor(dvconProgramState.module, DVCON_MONITOR_REQUESTS, "Got %s file [%s]\n",
             DVCON_THUMBNAIL_ORDER, file.c_str());
  dvconRunState.job.thumbnailOrder = file;
}

// Returns true when a file lies among the recipes, programs or libraries of the installation. An
// archive that lies in a folder above could replace them, and so start programs of its own.
bool isInstalled(const std::string& file) {
  const dpgOwned<char> root(dpgRootDirectoryGet());
  if (!root) return false;
  const std::string home = root.get();
  const std::string folders[] = {drcpDirectory(dpgProgramNameGet()), home + "/recipe",
                                 home + "/bin", home + "/x64_windows"};
  return std::any_of(std::begin(folders), std::end(folders),
                     [&](const std::string& folder) { return plat::LiesIn(file, folder); });
}

}  // namespace

bool dvconJobFileIsTooLarge(const std::string& jobFile) {
  struct stat information;
  return dpgStat(jobFile.c_str(), &information) == 0 &&
         static_cast<uint64_t>(information.st_size) > DFU_LONGEST_TEXT;
}

std::string dvconJobExtractJobFile(const std::string& archive) {
  std::string folder = archive.substr(0, archive.rfind('/') + 1);
  if (folder.empty()) folder = "./";
  dvconJobValues& job = dvconRunState.job;
  char** paths = nullptr;
  int32_t count = 0;
  const bool isWhole =
      dfuUnzip(archive.c_str(), folder.c_str(), &paths, &count, &job.earlierFiles) == 1;
  const std::vector<std::string> files(paths, paths + count);
  dvfFileFreeStringArray(count, paths);
  dpgMonitor(dvconProgramState.module, DVCON_MONITOR_REQUESTS, "Files extracted %d\n",
             static_cast<int>(files.size()));
  const auto isTooLarge = [](const std::string& file) {
    return nameHas(file, kJobFile) && dvconJobFileIsTooLarge(file);
  };
  // If the archive couldn't be unpacked completely, for example because the disk is full, or
  // contains a job file that is too large or a part of the installation, all its files are removed.
  if (!isWhole || std::any_of(files.begin(), files.end(), isTooLarge) ||
      std::any_of(files.begin(), files.end(), isInstalled)) {
    for (const std::string& file : files) {
      if (isTooLarge(file)) {
        dpgError(13035, 1, "Job file %s is too large\n", file.c_str());
      } else if (isInstalled(file)) {
        dpgError(13049, 1, "It would replace %s of the installation\n", file.c_str());
      } else if (nameHas(file, kJobFile)) {
        dvconPasswordFileMask(file);
      }
      dpgRemove(file.c_str());
    }
    dfuEarlierFilesRemoveFolders(&job.earlierFiles);
    return "";
  }
  job.unpacked = files;
  std::string jobFile;
  for (const std::string& file : files) {
    if (nameHas(file, kJobFile)) {
      dpgMonitor(dvconProgramState.module, DVCON_MONITOR_REQUESTS, "Got job file [%s]\n",
                 file.c_str());
      job.withPasswords.insert(file);
      jobFile = file;
    } else if (nameHas(file, DVCON_THUMBNAIL_ORDER)) {
      keepThumbnailOrder(file, folder + "output");
    }
  }
  dpgMonitor(dvconProgramState.module, DVCON_MONITOR_REQUESTS, "dvconJobExtractJobFile success\n");
  return jobFile;
}

// Replaces the passwords in a job file by '*'. The file isn't written anew but changed in place, so
// that no copy of the passwords is left on the disk.
void dvconPasswordFileMask(const std::string& jobFile) {
  const auto warn = [&] {
    dpgWarning(1, "Passwords stay in %s: %s\n", jobFile.c_str(), plat::ErrorText(errno).c_str());
  };
  const std::unique_ptr<FILE, int (*)(FILE*)> file(plat::FopenRegular(jobFile.c_str(), "r+b"),
                                                   fclose);
  if (!file) return errno == ENOENT ? void() : warn();
  if (dvconJobFileIsTooLarge(jobFile)) {
    errno = EFBIG;
    return warn();
  }
  std::string text;
  char block[4096];
  while (const size_t count = fread(block, 1, sizeof block, file.get())) text.append(block, count);
  if (ferror(file.get())) return warn();
  if (!maskPasswords(&text)) return;
  rewind(file.get());
  if (fwrite(text.data(), 1, text.size(), file.get()) != text.size() || fflush(file.get()) != 0) {
    warn();
  }
}

void dvconPasswordArchiveMask(const std::string& archive) {
  if (!dfuZipChangeFiles(archive.c_str(), kJobFile, maskPasswords)) {
    dpgWarning(1, "Passwords stay in %s\n", archive.c_str());
  }
}
