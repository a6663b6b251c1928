#include "driver/dvcon/texture.h"

#include <cstring>
#include <memory>
#include <string>

#include "driver/dvcon/state.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/file.h"
#include "foundation/dpg/filecopy.h"
#include "images/image_file.h"
#include "structure/dvf/names/output_files.h"

int dvconTextureConv(dvfFile* file, const char* source, const char* target) {
  const auto monitor = [=](const char* step) {
    dpgMonitor(dvconProgramState.module, DVCON_MONITOR_REQUESTS,
               "dvconTextureConv [%s] -> [%s] - %s\n", source, target, step);
  };
  if (strcmp(source, target) == 0) {
    monitor("Done");
    return 0;
  }
  if (dpgFileExists(target)) {
    dpgWarning(2, "Texture file \"%s\" already exists. It will NOT be overwritten.\n", target);
    return 0;
  }
  const std::string started = dvfFileStartOutput(file, DVF_OUTPUT_FILE_EXTRA, target);
  if (started.empty()) return -1;
  const int32_t type = dpiFileTypeFromExtension(target);
  if (type == dpiFileTypeFromExtension(source)) {
    monitor("Copy");
    return dpgFileCopy(started.c_str(), source);
  }
  monitor("Conv");
  std::unique_ptr<dpiImageFile> picture;
  if (dpiImageFileLoad(source, &picture, DPI_ACCEPT_ALL) != 0) {
    return dpgError(13020, 1, "Failed to read texture file \"%s\"\n", source);
  }
  if (dpiImageFileSave(started.c_str(), picture.get(), type) != 0) {
    return dpgError(13021, 1, "Failed to write texture file \"%s\"\n", target);
  }
  return 0;
}
