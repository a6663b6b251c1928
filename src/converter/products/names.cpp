/*
 * Takes apart the names in a product-link description and builds from them the names for files,
 * models and messages. The component functions choose between new name and source, and leave the
 * splitting to dtarnDplSource. Its constructor does all parsing; the other methods only combine
 * the stored parts.
 */
#include "converter/products/names.h"

#include <algorithm>
#include <cstdlib>

#include "converter/entry/names.h"
#include "driver/ddpl/tree.h"
#include "foundation/dpg/filename.h"
#include "foundation/dpg/text.h"
#include "platform/plat/path.h"

namespace {

// A name without a dot stays whole, because rfind then gives npos.
std::string withoutExtension(const std::string& name) { return name.substr(0, name.rfind('.')); }

}  // namespace

const char* dtarnDplNameShown(const char* name) { return name ? name : "<UNNAMED>"; }

const char* dtarnDplComponentName(const ddplComponent* component) {
  return dtarnDplNameShown(component->destination ? component->destination : component->source);
}

std::string dtarnDplFileName(const ddplComponent* component) {
  const char* name = component->destination ? component->destination : component->location;
  return dtarnDplSource(dtarnDplNameShown(name)).fileName();
}

std::string dtarnDplBaseName(const ddplComponent* component) {
  return withoutExtension(dtarnDplFileName(component));
}

dtarnDplSource::dtarnDplSource(const char* name) {
  char* texts[4];
  // The order of `texts` must match `parts` below. The texts belong to the caller and are freed
  // once copied.
  dpgSourceNameParse(name, &texts[0], nullptr, &texts[1], &texts[2], &texts[3]);
  std::string* const parts[] = {&file, &workspace, &part, &form};
  for (int i = 0; i < 4; i++) {
    *parts[i] = dpgEmptyIfNull(texts[i]);
    free(texts[i]);
  }
  const std::string plain = dtarnNameWithoutVersion(file);
  // Without a dot, npos + 1 is 0 and the whole name is looked up as an extension.
  type = dtarnFileTypeFromExt(plain.c_str() + plain.rfind('.') + 1);
}

std::string dtarnDplSource::instance() const {
  const size_t dot = part.rfind('.');
  // Cuts only a known extension, so other dots stay in the instance name.
  const bool hasExtension =
      dot != std::string::npos && dtarnFileTypeFromExt(part.c_str() + dot + 1) != -1;
  return hasExtension ? part.substr(0, dot) : part;
}

std::string dtarnDplSource::path(const std::string& description) const {
  const std::string name = plat::LinuxPath(file);
  if (name.empty()) return file;  // on a drive that isn't here
  // With the description "/in/a.txt", "bolt.prt" becomes "/in/bolt.prt".
  return name.starts_with('/') ? name : description.substr(0, description.rfind('/') + 1) + name;
}

std::string dtarnDplSource::fileName() const {
  const std::string name = dtarnNameWithoutVersion(dpgFileNameSkipPath(file.c_str()));
  if (part.empty()) return name;
  // The extension comes from the file. Without a dot, min() keeps substr within range and adds
  // nothing.
  return dpgFileNameSkipPath(instance().c_str()) +
         name.substr(std::min(name.rfind('.'), name.size()));
}

std::string dtarnDplSource::modelName() const {
  const std::string name =
      withoutExtension(dtarnNameWithoutVersion(dpgFileNameSkipPath(file.c_str())));
  return dpgLowered(part.empty() ? name : instance() + "<" + name + ">");
}
