// Drops the cached listing of a folder in which a file has changed. The function has a source file
// of its own, so that tests of other modules can replace it.
#include "platform/plat/text.h"
#include "toolkit/files/dir_cache.h"

void dir_cache_invalidate_path(const char* path) {
  if (path) dir_cache_invalidate_path_w(plat::ToUtf16(path).c_str());
}
