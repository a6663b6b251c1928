// Writes the references from structure files to author states, which are saved presentations of a
// component, and the text file that older structure files use instead.
#include <algorithm>
#include <cerrno>

#include "foundation/dfu/file.h"
#include "foundation/dpg/charset.h"
#include "foundation/dpg/convert.h"
#include "foundation/dpg/error.h"
#include "foundation/dpg/memory.h"
#include "foundation/dpg/text.h"
#include "foundation/drcp/output_text.h"
#include "platform/plat/error.h"
#include "structure/dvf/assembly/assembly.h"
#include "structure/dvf/assembly/assembly_details.h"
#include "structure/dvf/file.h"
#include "structure/dvf/journal/journal.h"
#include "structure/dvf/names/naming.h"
#include "structure/dvf/names/output_place.h"
#include "structure/dvf/states/state_item.h"
#include "writers/kss/context.h"
#include "writers/kss/state_file.h"

bool dvfAuthorStateIsWritten(const dvfStateItem* item) {
  return item->kind != DVF_STATE_KIND_THUMBNAIL && (item->fileName || item->group);
}

bool dvfAuthorStatePrepare(dvfFile* file, dvfAssembly* node, dvfStateItem* item) {
  // Selects the counter from which the files of author states (saved presentations of a component)
  // get unique names. Drawings and documents use other counters.
  constexpr int32_t kStateNames = 0;
  if (item->kind < DVF_STATE_KIND_OLD_REPRESENTATION || item->kind > DVF_STATE_KIND_SEQUENCE) {
    dpgError(11089, 1, "dvf Author State file type has not been set\n");
    return false;
  }
  if (!item->fileName) {
    const dpgOwned<char> name(dvfFileNameOutputShape(file, kStateNames, "ksa"));
    dvfStateItemSetFileName(item, name.get());
  }
  if (item->group && !dvfAuthorStateWrite(file, node, item)) return false;
  if (item->name) return true;
  const std::string fileName = item->fileName;
  const std::string base = fileName.substr(0, fileName.rfind('.'));
  const char* name = item->group ? item->group->name : nullptr;
  dvfStateItemSetName(item, name ? name : dpgStringDapiToSystem(base.c_str()));
  return true;
}

// Adds a line about an author state, a saved presentation of a component, to the text file that old
// viewers read. Returns false if these viewers don't know this kind of state. A line that contains
// the word "model" must end with 1, and one with "ads" with 5, because the viewers search for
// these.
bool dvfStateTexts::add(int32_t component, const char* name, const dvfStateItem* item,
                        const std::string& reference) {
  if (item->kind > DVF_STATE_KIND_OLD_SEQUENCE) return false;
  const bool sequence = item->kind == DVF_STATE_KIND_OLD_SEQUENCE;
  const auto field = [](std::string text) {
    std::replace(text.begin(), text.end(), '\n', ' ');  // a line break would end the record
    return text;
  };
  const auto textField = [&](const char* text) {
    return field(dpgEmptyIfNull(drcpOutputText(charSet, dpgCharSetGetSystem(), text)));
  };
  lines += std::to_string(component) + "<@@>";
  lines += name ? textField(name) : std::string("root");
  lines += sequence ? "<@@>ads<@@><@@>" : "<@@>model<@@><@@>";
  lines.append(textField(item->name)).append("<@@>");
  // The name of the file keeps the bytes that it has on the disk.
  lines.append(field(reference)).append(sequence ? "<@@>5\n" : "<@@>1\n");
  return true;
}

bool dvfStateTexts::write(dvfFile* file) const {
  if (lines.empty()) return true;
  const std::string name = dvfFileOutputPath(file, file->outputName, "etb");
  const std::string started = dvfFileStartOutput(file, DVF_OUTPUT_FILE_COMPANION, name);
  if (started.empty()) return false;
  dfuFile* stream = dfuFileOpenWrite(started.c_str(), 0);
  if (!stream) {
    dpgError(11090, 1, "Failed to open [%s] for writing: %s\n", name.c_str(),
             plat::ErrorText(errno).c_str());
    return false;
  }
  const auto size = static_cast<int64_t>(lines.size());
  if (dfuFileFinish(stream, dfuFileWrite(stream, size, 1, lines.data()) == 0)) return true;
  dpgError(11090, 1, "Failed to write [%s]: %s\n", name.c_str(), plat::ErrorText(errno).c_str());
  return false;
}

namespace kss {
namespace {

const Tag& tagOf(uint8_t kind) {
  static constexpr Tag kTags[] = {kAlternateRep, kSequence,   kViewState, kExplodeState,
                                  kAlternateRep, kSectionCut, kSequence};
  return kTags[kind - DVF_STATE_KIND_OLD_REPRESENTATION];
}

bool writeState(Context* context, dvfAssembly* node, dvfStateItem* item) {
  if (!dvfAuthorStatePrepare(context->file, node, item)) return false;
  // Files of the oldest version come with a separate text file that lists the states. It assigns
  // all of them to component 0.
  const std::string file = reference(*context, item->fileName);
  if (context->mode == MODE_V2 && context->stateTexts.add(0, node->name, item, file)) return true;

  Element element(&context->output, tagOf(item->kind));
  element.text(1, "name", dpgStringSystemToUtf8(item->name));
  element.text(0, "file_name", dpgStringDapiToUtf8(file.c_str()));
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
  while (item && !dvfAuthorStateIsWritten(item)) item = item->next;
  return item;
}

bool writeStates(Context* context, dvfAssembly* node) {
  if (!hasStates(*context, node)) return true;
  for (dvfStateItem* item = dvfAssemblyDetailsGet(node).stateItems; item; item = item->next) {
    errno = 0;
    if (!dvfAuthorStateIsWritten(item) || writeState(context, node, item)) continue;
    const std::string cause = errno == 0 ? "" : ": " + plat::ErrorText(errno);
    dpgError(11196, 1, "Failed to write component [%s] author state%s\n", node->name,
             cause.c_str());
    if (dpgErrors.jobFailed || dfuFileWriteError(context->output.file) != 0) return false;
  }
  return true;
}

}  // namespace kss
