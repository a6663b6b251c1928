#include "toolkit/files/dir_cache.h"

// No listing is kept yet.
void dir_cache_invalidate_path(const char*) {}
