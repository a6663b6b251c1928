/*
 * Holds the table of output formats and finds the one to which a file name belongs. The table is
 * built from formats.inc on the first call of dvfFormats(), and both lookups search it from the
 * start through findFormat() and hasEnding(). So where two formats share an ending, the earlier
 * line of the list wins.
 */
#include "structure/dvf/output/formats.h"

#include <algorithm>
#include <climits>

#include "platform/plat/text.h"
#include "structure/dvf/file.h"
#include "structure/dvf/module.h"

namespace {

bool hasEnding(std::string_view path, const std::vector<std::string>& endings) {
  return std::any_of(endings.begin(), endings.end(), [path](const std::string& ending) {
    // An ending with a dot fits the end of the path, as ".ol" fits "shop/frame.ol". Without a dot
    // it must equal everything after the last '/', so "_ps" wouldn't fit "shop/my_ps".
    return ending[0] == '.' ? path.ends_with(ending)
                            : path.substr(path.rfind('/') + 1) == ending;  // a whole name
  });
}

template <class Has>
const dvfFormat* findFormat(Has has) {
  const auto found = std::find_if(dvfFormats().begin(), dvfFormats().end(), has);
  // The pointer leads into the static vector, so adding a format can make it invalid.
  return found == dvfFormats().end() ? nullptr : &*found;
}

}  // namespace

const std::vector<dvfFormat>& dvfFormats() {
  // Not constant, so that tests can add a format.
  static std::vector<dvfFormat> formats = {
#define FORMAT(id, setting, kind, values, byDefault, meaning, structures, shapes, others, folder, \
               geometry)                                                                          \
  {DVF_FORMAT_##id,                                                                               \
   setting,                                                                                       \
   plat::Split(structures, ' '),                                                                  \
   plat::Split(shapes, ' '),                                                                      \
   plat::Split(others, ' '),                                                                      \
   DVF_FOLDER_##folder,                                                                           \
   geometry},
#include "foundation/drcp/formats.inc"
#undef FORMAT
  };
  return formats;
}

// The viewer's format goes with INT_MAX where the others go with 0, the value that means "not
// written".
int dvfFormatRelease(const dvfFile* file, const dvfFormat& format) {
  constexpr int kNewest = INT_MAX;
  return dvfGetSwitch(file->recipe, format.setting, format.id == DVF_FORMAT_VIEWER ? kNewest : 0);
}

const dvfFormat* dvfFormatOfStructure(std::string_view path) {
  return findFormat([path](const dvfFormat& format) { return hasEnding(path, format.structures); });
}

const dvfFormat* dvfFormatOfShape(std::string_view path) {
  return findFormat([path](const dvfFormat& format) {
    return hasEnding(path, format.shapes) || hasEnding(path, format.others);
  });
}
