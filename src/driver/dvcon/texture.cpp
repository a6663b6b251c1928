/*
 * Brings one texture picture into the job's output, as a plain copy if the extensions of source
 * and target map to the same file type, otherwise by loading and saving it again. dvconTextureConv
 * first rules out the cases where nothing has to be written, then obtains the name to write to and
 * passes it on. dvconTextureWrite reads the source before it touches that file.
 */
#include "driver/dvcon/texture.h"

#include <cstring>
#include <memory>
#include <string>

#include "driver/dvcon/state.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/filecopy.h"
#include "images/image_file.h"
#include "structure/dvf/journal/journal.h"

namespace {

void monitor(const char* source, const char* target, const char* step) {
  dpgMonitor(dvconProgramState.module, DVCON_MONITOR_REQUESTS,
             "dvconTextureConv [%s] -> [%s] - %s\n", source, target, step);
}

}  // namespace

int dvconTextureConv(dvfFile* file, const char* source, const char* target) {
  if (strcmp(source, target) == 0) {
    monitor(source, target, "Done");
    return 0;
  }
  if (dpgFileExists(target)) {
    dpgWarning(2, "Texture file \"%s\" already exists. It will NOT be overwritten.\n", target);
    return 0;
  }
  // An empty name means that the output couldn't be started; the write is then skipped and the
  // result is -1.
  const std::string started = dvfFileStartOutput(file, DVF_OUTPUT_FILE_EXTRA, target);
  return !started.empty() && dvconTextureWrite(source, target, started.c_str()) ? 0 : -1;
}

bool dvconTextureWrite(const char* source, const char* target, const char* started) {
  const int32_t type = dpiFileTypeFromExtension(target);
  // Types are compared instead of spellings, so different extensions of one type still lead to a
  // copy.
  const bool isCopy = type == dpiFileTypeFromExtension(source);
  monitor(source, target, isCopy ? "Copy" : "Conv");
  std::unique_ptr<dpiImageFile> picture;
  // Pictures that need no conversion are copied, but only if they are real pictures. A model from a
  // stranger could name any private file of the user as its picture.
  if (isCopy ? !dpiImageFileCheck(source)
             : dpiImageFileLoad(source, &picture, DPI_ACCEPT_ALL) != 0) {
    dpgError(13020, 1, "Failed to read texture file \"%s\"\n", source);
    return false;
  }
  if (isCopy) return dpgFileCopy(started, source) == 0;
  if (dpiImageFileSave(started, picture.get(), type) != 0) {
    dpgError(13021, 1, "Failed to write texture file \"%s\"\n", target);
    return false;
  }
  return true;
}
