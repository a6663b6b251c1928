#include "converter/products/names.h"

#include <cstdlib>

#include "converter/entry/names.h"
#include "driver/ddpl/tree.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/text.h"

const char* dtarnDplNameShown(const char* name) { return name ? name : "<UNNAMED>"; }

std::string dtarnDplBaseName(const std::string& name) {
  const std::string file = dtarnNameWithoutVersion(dpgFileNameSkipPath(name.c_str()));
  return file.substr(0, file.rfind('.'));
}

const char* dtarnDplComponentName(const ddplComponent* component) {
  return dtarnDplNameShown(component->destination ? component->destination : component->source);
}

dtarnDplSource::dtarnDplSource(const char* name) {
  char* texts[4];
  dpgSourceNameParse(name, &texts[0], nullptr, &texts[1], &texts[2], &texts[3]);
  std::string* const parts[] = {&file, &workspace, &part, &form};
  for (int i = 0; i < 4; i++) {
    *parts[i] = dpgEmptyIfNull(texts[i]);
    free(texts[i]);
  }
  const std::string plain = dtarnNameWithoutVersion(file);
  type = dtarnFileTypeFromExt(plain.c_str() + plain.rfind('.') + 1);
}

std::string dtarnDplSource::modelName() const {
  const std::string base = dtarnDplBaseName(file);
  if (part.empty()) return dpgLowered(base);
  const size_t dot = part.rfind('.');
  const bool hasExtension =
      dot != std::string::npos && dtarnFileTypeFromExt(part.c_str() + dot + 1) != -1;
  return dpgLowered((hasExtension ? part.substr(0, dot) : part) + "<" + base + ">");
}
