// Copies additional files beside the output, and writes tickets: small text files that tell a
// repository about a new version of the output.
//
// Layout of a ticket. Each line ends with CR LF:
//
//   keytype=edr
//   key=frame
//   subkey=0.0
//   description=
//   file=frame.kss
//   folder=A.0
//   disperse=true
#include "structure/dvf/output/output.h"

#include <algorithm>
#include <cerrno>
#include <cstring>
#include <memory>
#include <string>

#include "foundation/dfu/file.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/filecopy.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/hash.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/string_table.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/recipe.h"
#include "platform/plat/error.h"
#include "structure/dvf/file.h"
#include "structure/dvf/journal/job.h"
#include "structure/dvf/journal/journal.h"
#include "structure/dvf/module.h"
#include "structure/dvf/names/output_place.h"
#include "structure/dvf/output/output_selection.h"
#include "structure/dvf/source.h"

namespace {

enum : int32_t { NO_TICKET = 11992 };

constexpr uint32_t kBuckets = 97;

// Returns true if a file name contains no folder. The names of files to copy come from models, and
// only files in the model's own folder may be copied.
bool isPlainName(const char* name) {
  return *name && !strpbrk(name, "/\\:") && strcmp(name, ".") != 0 && strcmp(name, "..") != 0;
}

void copyBesideOutput(dvfFile* file, const char* sourceDirectory, const char* name) {
  if (!isPlainName(name)) {
    dpgWarning(1, "Ignored file \"%s\": it isn't beside the model.\n", name);
    return;
  }
  dpgOwned<char> source(dpgFileNameBuild(sourceDirectory, name, nullptr));
  const std::string target = dvfFileOutputPath(file, name, nullptr, DVF_FOLDER_TEXTURE);
  if (!dpgFileExists(source.get())) {
    dpgWarning(1, "File not exists at location \"%s\".\n", source.get());
  } else if (!dpgFileExists(target.c_str())) {
    dpgMonitor(dvfModule, DVF_MONITOR_OUTPUT, "Copying file [%s] to [%s]\n", source.get(),
               target.c_str());
    const std::string copy = dvfFileStartOutput(file, DVF_OUTPUT_FILE_EXTRA, target);
    if (copy.empty() || dpgFileCopy(copy.c_str(), source.get()) != 0) {
      dpgWarning(1, "Failed to copy file from \"%s\" to \"%s\" .\n", source.get(), target.c_str());
    }
  }
}

// Returns the text without line breaks. In a ticket, the text file that tells a repository about a
// new version, a line break would start another entry.
std::string oneLine(const char* text) {
  std::string line = text ? text : "";
  for (char& c : line) {
    if (c == '\r' || c == '\n') c = ' ';
  }
  return line;
}

}  // namespace

int dvfFileAddCopyFile(dvfFile* file, const char* name) {
  if (!name) return 0;
  if (!file->copyFiles) file->copyFiles = dpgHashCreate(kBuckets, dpgHashInt, dpgHashCompareInt);
  const char* shared = dpgStringShare(name);
  if (!dpgHashFindEntry(file->copyFiles, shared)) {
    dpgHashAdd(file->copyFiles, shared, const_cast<char*>(shared));
  }
  return 1;
}

int dvfFileCopyExtraFiles(dvfFile* file) {
  if (!file->copyFiles || !file->rootSource || !file->rootSource->path) return 0;
  char* directory = nullptr;
  dpgFileNameSplit(file->rootSource->path, &directory, nullptr, nullptr);
  dpgOwned<char> owned(directory);

  dpgHashIter iter;
  const void* name = nullptr;
  for (void* value = dpgHashIterFirst(&iter, file->copyFiles, &name); value;
       value = dpgHashIterNext(&iter, &name)) {
    copyBesideOutput(file, directory, static_cast<const char*>(name));
  }
  return 1;
}

bool dvfFileWriteTicket(dvfFile* file) {
  // The ticket, a text file that tells a repository about the new version, lies beside the
  // version's folder, not in it.
  std::string folder = dpgEmptyIfNull(file->outputSubDirectory);
  folder.resize(std::min(folder.find('/'), folder.size()));
  if (folder.empty()) folder = dpgEmptyIfNull(file->outputName);
  const dpgOwned<char> name(dpgFileNameBuild(file->outputDirectory, folder.c_str(), "ini"));
  dpgMonitor(dvfModule, DVF_MONITOR_OUTPUT, "Writing ticket file [%s]\n", name.get());

  const std::string key = oneLine(file->outputName);
  const std::string version = oneLine(file->repositoryVersion);
  if (file->outputs && !file->outputs->ticketKeys.insert(key + "\n" + version).second) {
    dpgWarning(1,
               "Several files of this product have the key %s in the repository. Members of a "
               "family get files of their own with edNameAddPartName=1\n",
               key.c_str());
  }
  std::string text = "keytype=edr\r\nkey=" + key + "\r\nsubkey=";
  text += version.empty() ? "0.0" : version;
  text += "\r\ndescription=" + oneLine(file->repositoryDescription);
  text += "\r\nfile=" + oneLine(dpgFileNameSkipPath(dvfFilePlannedOutput(file).c_str()));
  text += "\r\nfolder=" + oneLine(folder.c_str()) + "\r\n";
  if (dvfGetSwitch(file->recipe, "repositoryDisperse", 1)) { text += "disperse=true\r\n"; }

  const std::string started = dvfFileStartOutput(file, DVF_OUTPUT_FILE_TICKET, name.get());
  if (started.empty()) return false;
  dfuFile* stream = dfuFileOpenWrite(started.c_str(), 0);
  if (stream && dfuFileFinish(stream, dfuFileWriteString(stream, text.c_str()) == 0)) return true;
  dpgError(NO_TICKET, 1, "Failed to write ticket file [%s]: %s\n", name.get(),
           plat::ErrorText(errno).c_str());
  return false;
}
