// Author states of a component, each in a file of its own (state_file.h) that the structure file
// names.
#include "foundation/dfu/file.h"
#include "foundation/dpg/convert.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "structure/dvf/assembly.h"
#include "structure/dvf/assembly_details.h"
#include "structure/dvf/file.h"
#include "structure/dvf/names/naming.h"
#include "structure/dvf/names/output_files.h"
#include "structure/dvf/states/state_item.h"
#include "writers/kss/context.h"
#include "writers/kss/state_file.h"

namespace kss {
namespace {

constexpr int32_t kStateNames = 0;  // of dvfFileNameOutputShape: no kind of viewable has it

const Tag& tagOf(uint8_t kind) {
  static constexpr Tag kTags[] = {kAlternateRep, kSequence,   kViewState, kExplodeState,
                                  kAlternateRep, kSectionCut, kSequence};
  return kTags[kind - DVF_STATE_KIND_OLD_REPRESENTATION];
}

bool isWritten(const dvfStateItem* item) {
  return item->kind != DVF_STATE_KIND_THUMBNAIL && (item->fileName || item->group);
}

// "model" and 1, or "ads" and 5: readers of the oldest version look for these.
void addStateText(Context* context, const dvfAssembly* node, const dvfStateItem* item) {
  const bool sequence = item->kind == DVF_STATE_KIND_OLD_SEQUENCE;
  std::string* text = &context->stateTexts;
  text->append("0<@@>").append(node->name ? dpgStringSystemToUtf8(node->name) : "root");
  text->append(sequence ? "<@@>ads" : "<@@>model").append("<@@><@@>");
  text->append(dpgStringSystemToUtf8(item->name)).append("<@@>");
  text->append(dpgStringDapiToUtf8(item->fileName)).append(sequence ? "<@@>5\n" : "<@@>1\n");
}

bool writeState(Context* context, dvfAssembly* node, dvfStateItem* item) {
  if (item->kind < DVF_STATE_KIND_OLD_REPRESENTATION || item->kind > DVF_STATE_KIND_SEQUENCE) {
    dpgError(11089, 1, "dvf Author State file type has not been set\n");
    return false;
  }
  if (!item->fileName) {
    const dpgOwned<char> name(dvfFileNameOutputShape(context->file, kStateNames, "ksa"));
    dvfStateItemSetFileName(item, name.get());
  }
  if (item->group && !dvfAuthorStateWrite(context->file, node, item)) return false;
  if (!item->name) {
    const std::string file = item->fileName;
    const std::string name = item->group && item->group->name
                                 ? item->group->name
                                 : dpgStringDapiToSystem(file.substr(0, file.rfind('.')).c_str());
    dvfStateItemSetName(item, name.c_str());
  }
  if (context->mode == MODE_V2 && item->kind <= DVF_STATE_KIND_OLD_SEQUENCE) {
    addStateText(context, node, item);
    return true;
  }

  Element element(&context->output, tagOf(item->kind));
  element.text(1, "name", dpgStringSystemToUtf8(item->name));
  element.text(0, "file_name", dpgStringDapiToUtf8(relativeName(*context, item->fileName).c_str()));
  if (item->index != 0) element.integer(2, "index", item->index);
  if (context->mode >= MODE_V3B) {
    if (item->label) element.text(4, "id", dpgStringSystemToUtf8(item->label));
    if (item->isDefault && context->hasDefaultState) {
      dpgWarning(1,
                 "Default state flag is already written so not writing default flag for combined "
                 "state %s. \n",
                 item->name);
    } else if (item->isDefault) {
      element.flag(8, "default");
      context->hasDefaultState = true;
    }
  }
  return element.write();
}

}  // namespace

bool hasStates(const Context& context, const dvfAssembly* node) {
  if (!(context.file->outputFlags & DVF_OUTPUT_AUTHOR_STATE)) return false;
  const dvfStateItem* item = dvfAssemblyDetailsGet(node).stateItems;
  while (item && !isWritten(item)) item = item->next;
  return item;
}

bool writeStates(Context* context, dvfAssembly* node) {
  if (!hasStates(*context, node)) return true;
  for (dvfStateItem* item = dvfAssemblyDetailsGet(node).stateItems; item; item = item->next) {
    if (!isWritten(item) || writeState(context, node, item)) continue;
    dpgError(11196, 1, "Failed to write component [%s] author state\n", node->name);
    if (dpgErrors.jobFailed || dfuFileWriteError(context->output.file) != 0) return false;
  }
  return true;
}

bool writeStateTexts(const Context& context) {
  if (context.stateTexts.empty()) return true;
  const std::string name = dvfFileOutputPath(context.file, context.file->outputName, "etb");
  const std::string started = dvfFileStartOutput(context.file, DVF_OUTPUT_FILE_SHAPE, name);
  if (started.empty()) return false;
  dfuFile* file = dfuFileOpenWrite(started.c_str(), 0);
  if (!file) {
    dpgError(11090, 1, "Failed to open [%s] for writing\n", name.c_str());
    return false;
  }
  const std::string& text = context.stateTexts;
  const bool good = dfuFileWrite(file, static_cast<int64_t>(text.size()), 1, text.data()) == 0;
  if (dfuFileFinish(file, good)) return true;
  dpgError(11196, 1, "Failed to write [%s]\n", name.c_str());
  return false;
}

}  // namespace kss
