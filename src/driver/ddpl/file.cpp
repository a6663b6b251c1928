#include "driver/ddpl/file.h"

#include <cstdlib>
#include <memory>
#include <string>
#include <utility>

#include "driver/ddpl/module.h"
#include "driver/ddpl/tree.h"
#include "foundation/dfu/file.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/monitor.h"
#include "foundation/dpg/text.h"
#include "structure/dvf/driver_hooks.h"
#include "structure/dvf/file.h"
#include "structure/dvf/names/naming.h"

int32_t ddplModule;

namespace {

ddplConvertFunction conversion;

struct DeleteFile {
  void operator()(ddplFile* file) const { ddplFileDelete(file); }
};

// Creates a structure file, the file that lists the components of a product, without any component.
// A parent process expects such a file as the result of every request, even if only other files
// were made. Returns null on failure.
dvfFile* createEmptyStructure(const ddplFile* request) {
  dvfDriver.outputFileSet(nullptr);
  dvfFile* file = dvfFileInit(request->recipe, request->file, request->workspace, request->part,
                              request->form, request->outputName, request->outputDirectory);
  if (file) dvfFileNamePlaceholder(file);
  return file;
}

}  // namespace

void ddplInit(ddplConvertFunction convert) {
  if (convert) conversion = convert;
  if (ddplModule) return;
  dfuInit();
  ddplModule = dpgMonitorModuleRegister("ddpl");
  dpgMonitorModuleSetInfo(ddplModule, "Dynamic Product Link Library", DPG_VERSION,
                          "1 the tree of an order, 4 what is visited, 8 details");
}

bool ddplFileIs(const char* name) {
  return conversion && name && dpgLowered(name).ends_with(".xml");
}

int ddplFileConvert(const char* recipe, const char* file, const char* workspace, const char* part,
                    const char* form, const char* outputName, const char* outputDirectory,
                    dvfFile** structureFile) {
  *structureFile = nullptr;
  const std::unique_ptr<ddplFile, DeleteFile> description(ddplFileRead(file));
  if (!description || description->isFaulty) {
    // What is wrong with the file has been reported, unless it can't be read at all. That stays the
    // reason, because dpgErrorGetReason ignores errors after the failure.
    dpgErrors.jobFailed |= *dpgErrorGetReason() != '\0';
    return dpgError(12004, 1, "Failed to parse DPL XML file [%s]\n", file);
  }
  description->recipe = recipe;
  description->file = file;
  description->workspace = workspace;
  description->part = part;
  description->form = form;
  description->outputName = outputName;
  description->outputDirectory = outputDirectory;
  if (conversion(description.get()) == -1) {
    return dpgError(12005, 1, "Failed to convert DPL file [%s]\n", file);
  }
  int32_t count = 0;
  for (const int32_t outputs : description->outputs) count += outputs;
  if (count == 0) {
    if (!description->actions) {
      dpgError(12009, 1, "Nothing is made of [%s]: it has no known <reqaction>\n", file);
    }
    return 0;
  }
  if (description->outputs[DDPL_OUTPUT_KSTEL] > 0) {
    *structureFile = std::exchange(description->structureFile, nullptr);
    return 1;
  }
  if (description->actions & DDPL_ACTION_KSTEL) {  // an empty one would look like the product
    return dpgError(12005, 1, "Failed to convert DPL file [%s]\n", file);
  }
  // No structure file (the list of a product's components) was made. But if there is a parent
  // process, it expects one as the answer, so it gets one without components.
  const int32_t mode = dvfDriver.runModeGet();
  if (mode == DVF_RUN_NONE || mode == DVF_RUN_INTERACTIVE) return 1;
  *structureFile = createEmptyStructure(description.get());
  if (*structureFile) return 1;
  return dpgError(12006, 1, "Failed to create dummy ed file\n");
}

void ddplFileDelete(ddplFile* file) {
  if (!file) return;
  ddplComponentDelete(file, file->model);
  if (file->structureFile) dvfFileDelete(file->structureFile);
  free(file->generatorInfo);
  free(file);
}
